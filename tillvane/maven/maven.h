// Maven coordinates: "group:artifact:version[:classifier][@extension]".
#pragma once

#include "base/json.h"

#include <compare>
#include <optional>
#include <string>
#include <string_view>

namespace tillvane::maven {

// Names one file of a repository. Its parts hold only letters, digits and a few signs, so that file() is a safe path.
class Gav {
public:
    Gav() = default;  // names nothing

    // Nothing when a part is empty or holds a character that coordinates may not have.
    static std::optional<Gav> make(std::string group, std::string artifact, std::string version,
                                   std::string classifier = {}, std::string extension = "jar");
    static std::optional<Gav> parse(std::string_view text);

    const std::string& group() const { return group_; }
    const std::string& artifact() const { return artifact_; }
    const std::string& version() const { return version_; }
    const std::string& classifier() const { return classifier_; }  // empty: none
    const std::string& extension() const { return extension_; }

    std::optional<Gav> with_classifier(std::string classifier) const;

    std::string text() const;  // without the extension when that is "jar"
    std::string file() const;  // "org/lwjgl/lwjgl/3.3.1/lwjgl-3.3.1-natives-linux.jar", in folders and addresses alike

    auto operator<=>(const Gav&) const = default;

private:
    std::string group_, artifact_, version_, classifier_, extension_;
};

}  // namespace tillvane::maven

template <>
struct json::Codec<tillvane::maven::Gav> {
    static void read(const Value&, tillvane::maven::Gav&);
    static void write(const tillvane::maven::Gav& in, Value& out) { write_text(in.text(), out); }
};
