/*
 * Fixes the JSON form of an instance: the order of members, the defaults and the wording of
 * errors. Most cases add members to the same small record, read it with from_text, and compare
 * what to_text writes or what the error says. Records on disk depend on this form, so a change
 * that breaks one of these cases may also change how existing records are read.
 */
#include "Vornick-core/instance.h"

#include <doctest/doctest.h>

#include <string>

using namespace Vornick_core;

namespace {

// Enough for a record to be read. The closing brace is left out, so that a case can add members
// and then close it.
const std::string five_keys =
    R"({"created_at":"2024-05-01T12:00:00+02:00","loader":"fabric","minecraft_version":"1.20.1","name":"Ä","id":"a")";

// Returns the message instead of throwing, so that a check can print it; "none" means that the
// text was read without an error.
std::string failure(const std::string& text) {
    try {
        json::from_text<Instance>(text);
        return "none";
    } catch (const json::Error& error) { return error.what(); }
}

}  // namespace

TEST_CASE("an instance is written whole, whatever was read") {
    // The unknown member "future" is no error, but it is gone once the record is written.
    const auto instance = json::from_text<Instance>(five_keys + R"(,"future":{"x":[1]}})");
    // The order is the type's own and not that of the input, which began with created_at. The time
    // comes out in UTC: 12:00 at +02:00 is 10:00Z. Options without a value are written as null.
    // These are 38 members, while Instance has 41 elements: installing, behind_share and
    // unconfirmed_share do not appear here.
    CHECK(json::to_text(instance, true) == R"({
  "id": "a",
  "name": "Ä",
  "minecraft_version": "1.20.1",
  "loader": "fabric",
  "loader_version": {
    "channel": "stable"
  },
  "max_memory_mb": null,
  "min_memory_mb": null,
  "java_path": null,
  "java_policy": null,
  "extra_jvm_args": [],
  "resolution": null,
  "pre_launch_command": null,
  "post_exit_command": null,
  "pack": {
    "kind": "none"
  },
  "featured": false,
  "pinned": false,
  "icon": null,
  "banner": null,
  "logo": null,
  "modpack_locked": true,
  "news_url": null,
  "playercount_url": null,
  "show_news": true,
  "show_playercount": true,
  "created_at": "2024-05-01T10:00:00Z",
  "last_played": null,
  "playtime_seconds": 0,
  "notes": null,
  "tags": [],
  "folder_id": null,
  "optional_mods": null,
  "unsup_flavors": null,
  "unsup_public_key": null,
  "pinned_settings": [],
  "account_override": null,
  "auto_join": null,
  "share": null,
  "shared_by": null
})");
}

TEST_CASE("every value of an instance survives") {
    // Laid out just as to_text writes it, in order and without spaces, so that the result can be
    // compared as text. It goes to the limits: 4294967295 is the largest number of 32 bits and
    // 18446744073709551615 the largest of 64. The times have fractions of three, six and nine
    // digits, which must keep their length.
    const std::string text =
        R"({"id":"a","name":"A","minecraft_version":"1.21.1","loader":"neo_forge",)"
        R"("loader_version":{"channel":"exact","value":"21.1.5"},"max_memory_mb":4294967295,"min_memory_mb":512,)"
        R"("java_path":"/java","java_policy":"custom","extra_jvm_args":["-Xss1M"],"resolution":[1920,1080],)"
        R"("pre_launch_command":"a","post_exit_command":"b","pack":{"kind":"packwiz","url":"https://x/pack.toml",)"
        R"("unsup":true},"featured":true,"pinned":true,"icon":"i","banner":"b","logo":"l","modpack_locked":false,)"
        R"("news_url":"","playercount_url":"p","show_news":false,"show_playercount":false,)"
        R"("created_at":"2025-03-01T18:04:05.250Z","last_played":"2025-03-01T18:04:05.001500Z",)"
        R"("playtime_seconds":18446744073709551615,"notes":"n\n\"","tags":["t"],"folder_id":"f","optional_mods":[],)"
        R"("unsup_flavors":["x_on"],"unsup_public_key":"k","pinned_settings":["java"],"account_override":"u",)"
        R"("auto_join":{"kind":"world","folder":"New World"},"share":{"repo_owner":"o","repo_name":"r",)"
        R"("repo_url":"u","branch":"dev","pack_url":"p","config_id":"c","created_at":"2025-03-01T18:04:05.000000100Z",)"
        R"("last_published":"2025-03-02T00:00:00Z","published_version":"1","published_index_hash":"",)"
        R"("published_signature":"s","incomplete":true,"provider":"gitlab","params":{"author":"me",)"
        R"("description":null,"min_memory_mb":1,"max_memory_mb":2,"jvm_args":["-a","-b"],"news_url":null,)"
        R"("playercount_url":null,"news":{"title":"","body":"b"}},"published_params":{"author":null,)"
        R"("description":null,"min_memory_mb":null,"max_memory_mb":null,"jvm_args":[],"news_url":null,)"
        R"("playercount_url":null,"news":null}},"shared_by":"me"})";
    const auto instance = json::from_text<Instance>(text);
    CHECK(json::to_text(instance) == text);
    // The indented form has to read back as the same value too.
    CHECK(json::from_text<Instance>(json::to_text(instance, true)) == instance);
}

TEST_CASE("nested records take their defaults") {
    // `given` is added to the small record, and `written` must occur in the output. The kind may
    // come after other members but is written first; members left out appear with their defaults,
    // and a pack of kind "none" drops a url it was given.
    struct {
        const char* given;
        const char* written;
    } cases[] = {
        {R"("pack":{"url":"u","kind":"packwiz"})", R"("pack":{"kind":"packwiz","url":"u","unsup":false})"},
        {R"("pack":{"version_id":"v","kind":"modrinth"})",
         R"("pack":{"kind":"modrinth","project_id":null,"version_id":"v"})"},
        {R"("pack":{"kind":"none","url":7})", R"("pack":{"kind":"none"})"},
        {R"("loader_version":{"value":null,"channel":"stable"})", R"("loader_version":{"channel":"stable"})"},
        {R"("share":{"repo_owner":"","repo_name":"","repo_url":"","pack_url":"","config_id":"","created_at":"2025-01-01T00:00:00Z"})",
         R"("branch":"main","pack_url":"","config_id":"","created_at":"2025-01-01T00:00:00Z","last_published":null,)"
         R"("published_version":null,"published_index_hash":null,"published_signature":null,"incomplete":false,"provider":"github","params":{"author":null,)"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.given);
        // The whole output is shown on failure, since the search alone would not tell what
        // differs.
        const std::string written = json::to_text(json::from_text<Instance>(five_keys + "," + c.given + "}"));
        CHECK_MESSAGE(written.find(c.written) != std::string::npos, written);
    }
}

TEST_CASE("a bad instance says what is wrong") {
    // `error` need only be part of the message. Variant names are matched by case, null does not
    // stand for a default where a member is no option, and numbers must fit their type: 70000 is
    // more than the 65535 that 16 bits hold. The last case repeats the id that the small record
    // has already.
    struct {
        const char* member;
        const char* error;
    } cases[] = {
        {R"("pack":{})", "missing field `kind`"},
        {R"("pack":{"kind":"packwiz"})", "missing field `url`"},
        {R"("pack":{"kind":"Packwiz","url":""})",
         "unknown variant `Packwiz`, expected one of `none`, `packwiz`, `modrinth`, `curseforge`"},
        {R"("pack":{"kind":"curseforge","project_id":1,"file_id":"2"})", "expected a string"},
        {R"("pack":7)", "expected internally tagged enum PackSource"},
        {R"("pack":["packwiz"])", "expected struct variant PackSource::Packwiz with 2 elements"},
        {R"("pack":["modrinth"])", "invalid length 0, expected struct variant PackSource::Modrinth with 2 elements"},
        {R"("loader_version":{"channel":"exact"})", "missing field `value`"},
        {R"("loader_version":{"channel":"Stable"})",
         "unknown variant `Stable`, expected one of `stable`, `unstable`, `exact`"},
        {R"("loader_version":{"channel":"stable","value":"1"})", "expected unit variant LoaderVersion::Stable"},
        {R"("loader_version":"stable")", "expected adjacently tagged enum LoaderVersion"},
        {R"("auto_join":{"kind":"server"})", "missing field `ip`"},
        {R"("auto_join":"x")", "expected internally tagged enum QuickPlay"},
        {R"("share":{"repo_owner":""})", "missing field `repo_name`"},
        {R"("share":["a","b","c"])", "invalid length 4, expected struct PackShare with 15 elements"},
        {R"("featured":null)", "invalid type: null"},
        {R"("max_memory_mb":-1)", "-1"},
        {R"("max_memory_mb":4096.5)", "4096.5"},
        {R"("resolution":[70000,1080])", "70000"},
        {R"("resolution":[1920])", "invalid length 1"},
        {R"("id":"b")", "duplicate field `id`"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.member);
        const std::string error = failure(five_keys + "," + c.member + "}");
        CHECK_MESSAGE(error.find(c.error) != std::string::npos, error);
    }
    // A missing member is noticed at the closing brace, which is the 18th character.
    CHECK(failure(R"({"loader":"quilt"})") == "missing field `id` at line 1 column 18");
    // A record may also be a list of its members in order, and the length in the error is the
    // place of the first one that is missing and has no default. Four are given and the next
    // twenty have defaults, so it is created_at, at 24 counted from 0. Likewise, the share above
    // with three values passes over branch and stops at 4, pack_url.
    CHECK(failure(R"(["a","A","1.20.1","quilt"])")
              .starts_with("invalid length 24, expected struct Instance with 41 elements"));
}

TEST_CASE("news of white space is no news") {
    // U+3000 is the wide space of East Asian text and counts as white space too. Both title and
    // body must be blank.
    CHECK(SharedNews{" \u3000", "\n"}.is_empty());
    // One visible character in either of them makes it news.
    CHECK_FALSE(SharedNews{"", "."}.is_empty());
}
