#include "Vornick-core/packs/packwiz/share.h"

#include "Vornick-core/error.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

std::string resolved(const std::string& input) {
    try {
        return json::to_text(resolve_share(input));
    } catch (const CoreError& error) { return error.what(); }
}

const std::string missing = "modpack error: packwiz share is missing pack_url";

}  // namespace

TEST_CASE("an install link carries a shared pack in its query") {
    CHECK(resolved("VORNICK://any/where?pack_url=https%3A%2F%2Fa.b%2Fpack.toml&name=My+P%C3%A4ck&unsup=yes&ram=%2B4096"
                   "&author=x&shared_by=Ann&min_memory_mb=-1&jvm_args=-Xmx2G+-XX%3A%2BUseG1GC&icon=&&other=1#end") ==
          R"({"pack_url":"https://a.b/pack.toml","name":"My Päck","description":null,"unsup":true,"shared_by":"Ann",)"
          R"("icon":"","banner":null,"signing_key":null,"news_url":null,"playercount_url":null,"min_memory_mb":null,)"
          R"("max_memory_mb":4096,"jvm_args":["-Xmx2G","-XX:+UseG1GC"]})");
    const PackwizShare share = resolve_share(
        "vornick://install?pack_url=http://a&unsup=TRUE&max_memory_mb=1&max_memory_mb=4294967296&jvm_args=%20");
    CHECK(resolve_share("vornick://install?pack_url=http://a&icon=data:image/svg%2Bxml,x&banner=/home/me/a.png") ==
          PackwizShare{.pack_url = "http://a"});
    CHECK(!share.unsup);
    CHECK(!share.max_memory_mb);
    CHECK(!share.jvm_args);
    for (const char* link : {"vornick://", "vornick://install", "vornick://install?", "vornick://install?pack_url=+"})
        CHECK(resolved(link) == missing);
}

TEST_CASE("a shared pack comes from the web") {
    for (const char* address : {"file:///dev/zero", "/dev/zero", "ftp://a.b/pack.toml", "pack.toml"})
        CHECK(resolved(std::string("vornick://install?pack_url=") + address) ==
              "modpack error: a shared modpack's address must begin with https:// or http://");
}

TEST_CASE("a share file is read, by either name of its fields") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string file = (folder.path() / "a.packwiz").string();
    const std::string unreadable = "failed to (de)serialize " + file + ": ";
    const auto read = [&](const char* text) {
        base::replace_file(file, text);
        return resolved(file);
    };
    base::replace_file(file,
                       R"( {"pack_url":"https://a","author":"Ann","unsup_public_key":"k","iconUrl":"i","ram":1} )");
    PackwizShare expected{.pack_url = "https://a"};
    expected.shared_by = "Ann";
    expected.signing_key = "k";
    CHECK(resolve_share(file) == expected);

    CHECK(read(R"({"pack_url":"  "})") == missing);
    CHECK(read(R"({"pack_url":"https://a","author":"a","shared_by":"b"})") ==
          unreadable + "shared_by: duplicate field `shared_by` at line 1 column 52");
    CHECK(read("") == unreadable + "EOF while parsing a value at line 1 column 0");
    CHECK(read("{}") == unreadable + "missing field `pack_url` at line 1 column 2");
    try {
        resolve_share(file);
    } catch (const CoreError& error) { CHECK(error.code() == "bad-share"); }  // the page has words for it

    for (const std::string& input :
         {std::string("https://a.b/?pack_url=c"), std::string("vornick:install"), file + "x"})
        CHECK(resolved(input).starts_with("i/o error on " + input + ": "));
}
