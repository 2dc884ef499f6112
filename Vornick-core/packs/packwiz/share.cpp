#include "Vornick-core/packs/packwiz/share.h"

#include "Vornick-core/error.h"
#include "Vornick-core/settings.h"
#include "base/http.h"
#include "base/number.h"
#include "base/text.h"

namespace Vornick_core {

json::Fields PackwizShare::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PackwizShare::pack_url>("pack_url"),
        json::optional<&PackwizShare::name>("name"),
        json::optional<&PackwizShare::description>("description"),
        json::optional<&PackwizShare::unsup>("unsup"),
        json::alias(json::optional<&PackwizShare::shared_by>("shared_by"), "author"),
        json::optional<&PackwizShare::icon>("icon"),
        json::optional<&PackwizShare::banner>("banner"),
        json::alias(json::optional<&PackwizShare::signing_key>("signing_key"), "unsup_public_key"),
        json::optional<&PackwizShare::news_url>("news_url"),
        json::optional<&PackwizShare::playercount_url>("playercount_url"),
        json::optional<&PackwizShare::min_memory_mb>("min_memory_mb"),
        json::optional<&PackwizShare::max_memory_mb>("max_memory_mb"),
        json::optional<&PackwizShare::jvm_args>("jvm_args"),
    };
    return {"PackwizShare", fields};
}

json::Fields PackInstallMeta::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&PackInstallMeta::icon>("icon"),
        json::optional<&PackInstallMeta::banner>("banner"),
        json::optional<&PackInstallMeta::description>("description"),
        json::optional<&PackInstallMeta::news_url>("newsUrl"),
        json::optional<&PackInstallMeta::playercount_url>("playercountUrl"),
        json::optional<&PackInstallMeta::min_memory_mb>("minMemoryMb"),
        json::optional<&PackInstallMeta::max_memory_mb>("maxMemoryMb"),
        json::optional<&PackInstallMeta::jvm_args>("jvmArgs"),
        json::optional<&PackInstallMeta::shared_by>("sharedBy"),
    };
    return {"PackInstallMeta", fields};
}

namespace {

std::vector<std::string> words(std::string_view text) {
    std::vector<std::string> list;
    while (!(text = base::trim(text)).empty()) {
        list.emplace_back(base::first_word(text));
        text.remove_prefix(list.back().size());
    }
    return list;
}

void take(PackwizShare& share, const std::string& key, const std::string& value) {
    static constexpr std::pair<std::string_view, std::optional<std::string> PackwizShare::*> texts[] = {
        {"name", &PackwizShare::name},
        {"description", &PackwizShare::description},
        {"shared_by", &PackwizShare::shared_by},
        {"author", &PackwizShare::shared_by},
        {"icon", &PackwizShare::icon},
        {"banner", &PackwizShare::banner},
        {"signing_key", &PackwizShare::signing_key},
        {"unsup_public_key", &PackwizShare::signing_key},
        {"news_url", &PackwizShare::news_url},
        {"playercount_url", &PackwizShare::playercount_url},
    };
    for (const auto& [name, member] : texts)
        if (name == key) share.*member = value;
    if (key == "pack_url") share.pack_url = value;
    else if (key == "unsup") share.unsup = value == "1" || value == "yes" || value == "true";
    else if (key == "min_memory_mb") share.min_memory_mb = base::whole_number<std::uint32_t>(value);
    else if (key == "max_memory_mb" || key == "ram") share.max_memory_mb = base::whole_number<std::uint32_t>(value);
    else if (key == "jvm_args" && !base::trim(value).empty()) share.jvm_args = words(value);
}

PackwizShare from_file(const std::string& path) {
    const std::string text = with_io_errors([&] { return base::read_file(path); });
    try {
        return json::from_text<PackwizShare>(text);
    } catch (const json::Error& error) { throw SerializationError(path, error.with_path(), "bad-share"); }
}

}  // namespace

PackwizShare share_in_link(std::string_view link) {
    link = link.substr(0, link.find('#'));
    const std::size_t query = std::min(link.find('?'), link.size() - 1);
    PackwizShare share;
    for (const auto& [key, value] : http::parse_form(link.substr(query + 1))) take(share, key, value);
    return share;
}

std::optional<std::string> image_of_link(const std::optional<std::string>& image) {
    const std::string address = image.value_or("");
    const bool is_public = http::is_web_address(address) || base::ascii_lower(address).starts_with("builtin:");
    return is_public ? image : std::nullopt;
}

PackwizShare resolve_share(const std::string& input) {
    const bool is_link = base::ascii_lower(input.substr(0, input.find("://") + 3)) == "vornick://";
    PackwizShare share = is_link ? share_in_link(input) : from_file(input);
    if (base::trim(share.pack_url).empty()) throw ModpackError("packwiz share is missing pack_url", "bad-share");
    if (!http::is_web_address(share.pack_url))
        throw ModpackError("a shared modpack's address must begin with https:// or http://");
    for (auto* image : {&share.icon, &share.banner})
        if (is_set(*image)) *image = image_of_link(*image);
    return share;
}

}  // namespace Vornick_core
