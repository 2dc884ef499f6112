#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

namespace tillvane::maven {

// Hands out the versions that a repository's maven-metadata.xml lists, in document order and exactly as written:
// each a slice of `document`, which must outlive it. Ends silently at the first thing that is not XML, so that
// what stands before it can still be used.
class MetadataParser {
public:
    explicit MetadataParser(std::string_view document);
    std::optional<std::string_view> next();

private:
    enum class Token { end, open, empty_end, close, text, other };
    Token take();  // sets `value_` for names and text
    Token skip_past(std::string_view end);
    Token stop();

    std::string_view rest_, value_;
    bool in_tag_ = false;
};

}  // namespace tillvane::maven
