/*
 * Builds the arguments for Java and for the game from a version's metadata. jvm_arguments and
 * game_arguments each gather their arguments with the placeholders still in them, using add() to
 * apply the rules, and then fill them from the map that placeholders() makes. Filling comes after
 * gathering for two reasons: the class path is recognised by its placeholder, and a value with
 * blanks must stay within one argument.
 */
#include "tillvane/moj/arguments.h"

#include "tillvane/error.h"
#include "tillvane/platform.h"
#include "tillvane/rules.h"

#include <algorithm>
#include <sstream>

namespace tillvane::moj {
namespace {

// The separator cannot be escaped in a class path: with ":" as separator, "/a:b/x.jar" would be
// read as "/a" and "b/x.jar". Such a path is refused here, and since both argument lists use
// placeholders(), either of them can fail this way.
std::string joined(const std::vector<std::filesystem::path>& paths) {
    std::string out;
    for (const auto& path : paths) {
        if (path.native().find(platform::path_separator) != std::string::npos)
            throw Internal("Java cannot load files from a folder with this name", path.string());
        if (!out.empty()) out += platform::path_separator;
        out += path.string();
    }
    return out;
}

Placeholders placeholders(const VersionMetadata& version, const Installer& installer, const Parts& parts) {
    const Player& player = installer.player;
    // An empty access token is what marks an offline player.
    const bool offline = player.access_token.empty();
    std::string uuid = player.uuid;
    // The id is passed on without hyphens, both by itself and inside the session.
    std::erase(uuid, '-');
    Placeholders out{
        {"auth_player_name", player.name},
        {"auth_uuid", uuid},
        {"auth_access_token", offline ? "0" : player.access_token},  // some versions refuse an empty one
        {"auth_session", offline ? "-" : "token:" + player.access_token + ":" + uuid},
        {"auth_xuid", player.xuid},
        {"clientid", ""},
        {"user_type", player.user_type.empty() ? "legacy" : player.user_type},
        {"user_properties", "{}"},
        {"version_name", installer.version},
        {"version_type",
         version.type ? std::string(json_names(*version.type)[static_cast<std::size_t>(*version.type)]) : ""},
        {"game_directory", installer.game_folder.string()},
        {"assets_root", installer.assets.string()},
        {"assets_index_name", version.asset_index ? version.asset_index->id : ""},
        {"game_assets", parts.game_assets.string()},
        {"natives_directory", parts.natives.string()},
        {"launcher_name", installer.launcher_name},
        {"launcher_version", installer.launcher_version},
        {"classpath", joined(parts.class_path)},
        {"classpath_separator", std::string(platform::path_separator)},
        {"library_directory", installer.libraries.string()},
    };
    // Without a window these two names stay unknown, and fill() would leave them in the text. The
    // arguments that use them are therefore tied to the same condition, through the feature in
    // add() and the check in game_arguments.
    if (installer.window) {
        out["resolution_width"] = std::to_string(installer.window->width);
        out["resolution_height"] = std::to_string(installer.window->height);
    }
    return out;
}

void add(std::vector<std::string>& out, const std::vector<VersionArgument>& arguments, const Installer& installer) {
    // The one feature that is ever reported; rules that ask for another see it as not set.
    const Features features = installer.window ? Features{"has_custom_resolution"} : Features{};
    for (const VersionArgument& argument : arguments) {
        if (const auto* text = std::get_if<std::string>(&argument)) {
            out.push_back(*text);
        } else if (const auto& conditional = std::get<VersionConditionalArgument>(argument);
                   allowed(conditional.rules, features)) {
            // A conditional argument may stand for several, such as an option and its value; they
            // are added together or not at all.
            std::ranges::copy(conditional.value.values, std::back_inserter(out));
        }
    }
}

std::vector<std::string> filled(std::vector<std::string> arguments, const Placeholders& values) {
    for (std::string& argument : arguments) argument = fill(argument, values);
    return arguments;
}

}  // namespace

std::string fill(std::string_view text, const Placeholders& values) {
    std::string out;
    for (;;) {
        // When there is no "${", `begin` is npos, the search for "}" from there finds nothing
        // either, and the rest is appended as it is. The same happens to a "${" that is never
        // closed.
        const std::size_t begin = text.find("${");
        const std::size_t end = text.find('}', begin);
        if (end == text.npos) return out.append(text);
        // For "${ab}", `begin` is 0 and `end` is 4, so the name is the 2 characters from position
        // 2.
        const auto value = values.find(text.substr(begin + 2, end - begin - 2));
        out += text.substr(0, begin);
        out += value == values.end() ? text.substr(begin, end + 1 - begin) : value->second;
        // The scan goes on behind the placeholder and never looks at `out` again. With a = "${b}"
        // and b = "x", "${a}/${b}" becomes "${b}/x".
        text.remove_prefix(end + 1);
    }
}

std::vector<std::string> jvm_arguments(const VersionMetadata& version, const Installer& installer, const Parts& parts) {
    std::vector<std::string> out;
    if (version.arguments) add(out, version.arguments->jvm, installer);
    const auto has_class_path = [](const std::string& argument) {
        return argument.find("${classpath}") != argument.npos;
    };
    // Must look at the unfilled arguments, since the placeholder is gone afterwards. The defaults
    // go to the front and are filled with the others below.
    if (std::ranges::none_of(out, has_class_path)) {  // versions that leave this to the launcher
        out.insert(out.begin(),
                   {"-Djava.library.path=${natives_directory}", "-Dminecraft.launcher.brand=${launcher_name}",
                    "-Dminecraft.launcher.version=${launcher_version}", "-cp", "${classpath}"});
    }
    // A version without a type equals neither of these, so it gets no such argument.
    if (version.type == VersionType::old_alpha || version.type == VersionType::old_beta)
        out.push_back(
            "-Djava.util.Arrays.useLegacyMergeSort=true");  // their sorting breaks the newer algorithm's rules
    out = filled(std::move(out), placeholders(version, installer, parts));
    // Added after the other arguments were filled, because "${path}" has a meaning only here. It
    // is filled from a map of its own, so any other placeholder in it stays as it is.
    if (const auto logging = version.logging.find("client"); logging != version.logging.end())
        out.push_back(fill(logging->second.argument, {{"path", parts.logging_configuration.string()}}));
    return out;
}

std::vector<std::string> game_arguments(const VersionMetadata& version, const Installer& installer,
                                        const Parts& parts) {
    std::vector<std::string> out;
    if (version.minecraft_arguments) {
        std::istringstream words(*version.minecraft_arguments);
        // Splits at any run of blanks while the placeholders are still in place, so a game folder
        // such as "/home/me/My Games" remains one argument.
        for (std::string word; words >> word;) out.push_back(word);
        // Options for the size are added only next to "--username"; a line without it gets none,
        // even when a window is set.
        if (installer.window && std::ranges::count(out, "--username"))
            out.insert(out.end(), {"--width", "${resolution_width}", "--height", "${resolution_height}"});
    }
    // A version may have both forms; the words of the single line then come first.
    if (version.arguments) add(out, version.arguments->game, installer);
    return filled(std::move(out), placeholders(version, installer, parts));
}

// Compares whole arguments before they are filled: "--width" is found, but neither part of an
// argument nor a filled-in value is. A version without structured arguments gives false.
bool knows_argument(const VersionMetadata& version, std::string_view argument) {
    return version.arguments && std::ranges::any_of(version.arguments->game, [&](const VersionArgument& one) {
               const auto* text = std::get_if<std::string>(&one);
               return text ? *text == argument
                           : std::ranges::count(std::get<VersionConditionalArgument>(one).value.values, argument) > 0;
           });
}

}  // namespace tillvane::moj
