#include "base/record_file.h"

#include <doctest/doctest.h>

#include <thread>

namespace {

struct Count {
    std::uint32_t value = 0;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Count::value>("value")};
        return {"Count", fields};
    }
    void complete() const {
        if (value == 13) throw json::Error("unlucky");
    }
};

}  // namespace

TEST_CASE("changes of a record wait for each other") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const auto file = folder.path() / "new/count.json";
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                for (int n = 0; n < 25; ++n) base::change_record<Count>(file, [](Count& count) { count.value += 2; });
            });
    }
    CHECK(base::read_record<Count>(file).value == 200);
}

TEST_CASE("a damaged record is refused, or set aside by a change that may replace it") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const auto file = folder.path() / "count.json";
    for (const std::string text : {"", R"({"value":13})"}) {
        CAPTURE(text);
        base::replace_file(file, text);
        const auto add = [](Count& count) { return ++count.value; };
        CHECK_THROWS_AS(base::read_record<Count>(file), base::DamagedRecord);
        CHECK_THROWS_AS(base::change_record<Count>(file, add, {.replace_damaged = false}), base::DamagedRecord);
        CHECK_THROWS_AS(base::change_record<Count>(file, [](Count&) { throw 1; }), int);
        CHECK(base::read_file(file) == text);

        CHECK(base::change_record<Count>(file, add, {.mode = 0600}) == 1);
        CHECK(base::read_record<Count>(file).value == 1);
        CHECK((base::fs::status(file).permissions() & base::fs::perms::others_read) == base::fs::perms::none);
        CHECK(base::read_file(file.string() + ".damaged") == text);
        base::fs::remove(file.string() + ".damaged");
    }
}
