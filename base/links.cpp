#include "base/links.h"

#include "base/file.h"

#include <algorithm>
#include <map>

namespace base {
namespace {

bool says_that_there_are_none(const std::error_code& error) {
    return error == std::errc::operation_not_permitted || error == std::errc::function_not_supported ||
           error == std::errc::operation_not_supported;
}

bool holds(const fs::path& folder, const fs::path& path) {
    return std::ranges::mismatch(folder, path).in1 == folder.end();
}

// Copies of what links name.
class Copies {
public:
    void add(const Link& link) {
        fs::path from = (link.place.parent_path() / link.target).lexically_normal();
        if (!from.has_filename()) from = from.parent_path();
        waiting_.emplace(link.place.lexically_normal(), std::move(from));
    }

    void make_all() {
        while (!waiting_.empty()) make_next(waiting_.begin());
    }

private:
    using Waiting = std::map<fs::path, fs::path>;  // by place

    // What a link names can lie behind other links or hold some, and these come first. Links that lead in a circle name
    // nothing.
    void make_next(Waiting::iterator next) {
        const auto copy = waiting_.extract(next);
        const fs::path &to = copy.key(), &from = copy.mapped();
        for (;;) {
            const auto needed = std::ranges::find_if(
                waiting_, [&](const auto& other) { return holds(from, other.first) || holds(other.first, from); });
            if (needed == waiting_.end()) break;
            make_next(needed);
        }
        std::error_code error;
        if (!fs::exists(from, error) || holds(from, to)) return;
        const StagingFolder staging(to.string() + ".part");  // so that a copy is whole or absent
        fs::copy(from, staging.path() / "copy", fs::copy_options::recursive, error);
        if (!error) fs::rename(staging.path() / "copy", to, error);
        if (error) throw FileError(to, error);
    }

    Waiting waiting_;
};

}  // namespace

void make_links(const std::vector<Link>& links) {
    Copies copies;
    for (const Link& link : links) {
        std::error_code error;
        fs::create_symlink(link.target, link.place, error);
        if (says_that_there_are_none(error)) copies.add(link);
        else if (error) throw FileError(link.place, error);
    }
    copies.make_all();
}

}  // namespace base
