/*
 * Binds the keys of unsup.toml to the members of structs through tables of fields, and
 * read_unsup_toml hands the text to read_document for the outermost of them. Two codecs accept a
 * shorthand beside the full form: they try one form after the other and throw json::Error when
 * neither fits.
 */
#include "packwiz/unsup/unsup_toml.h"

#include "packwiz/format/read.h"

namespace packwiz::unsup {

json::Fields RawChoice::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&RawChoice::id>("id"),
        json::optional<&RawChoice::name>("name"),
        json::optional<&RawChoice::description>("description"),
    };
    return {"RawChoice", fields};
}

json::Fields RawFlavorGroup::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&RawFlavorGroup::name>("name"),
        json::optional<&RawFlavorGroup::description>("description"),
        json::optional<&RawFlavorGroup::side>("side"),
        json::optional<&RawFlavorGroup::choices>("choices"),
    };
    return {"RawFlavorGroup", fields, json::Surplus::ignored};
}

json::Fields RawMetafile::json_fields() {
    static constexpr json::Field fields[] = {json::optional<&RawMetafile::flavors>("flavors")};
    return {"RawMetafile", fields, json::Surplus::ignored};
}

json::Fields Features::json_fields() {
    static constexpr json::Field fields[] = {json::optional<&Features::metafiles_zip>("metafiles_zip")};
    return {"Features", fields, json::Surplus::ignored};
}

json::Fields UnsupToml::json_fields() {
    static constexpr json::Field fields[] = {
        json::sparse<&UnsupToml::flavor_groups>("flavor_groups"),
        json::sparse<&UnsupToml::metafile>("metafile"),
        json::sparse<&UnsupToml::features>("features"),
    };
    return {"UnsupToml", fields};
}

UnsupToml read_unsup_toml(std::string_view text) { return read_document<UnsupToml>(text, "unsup.toml"); }

}  // namespace packwiz::unsup

namespace json {
namespace {

// Whether `value` holds a T; else `out` is undefined.
template <class T>
bool reads_as(const Value& value, T& out) {
    // A misfit shows as an exception, which is caught here so that the caller can try another
    // form; exceptions of other kinds go on.
    try {
        json::read(value, out);
        return true;
    } catch (const Error&) { return false; }
}

[[noreturn]] void no_form_fits(const char* type) {
    throw Error(std::string("data did not match any variant of untagged enum ") + type);
}

}  // namespace

// One form has to fit the entire value: ["a", "b"] gives two choices that have only their ids.
void Codec<packwiz::unsup::Choices>::read(const Value& value, packwiz::unsup::Choices& out) {
    if (reads_as(value, out.list)) return;
    std::vector<std::string> ids;
    if (!reads_as(value, ids)) no_form_fits("Choices");
    // The failed first try may have left choices behind, and they would stand before the ids.
    out.list.clear();
    for (std::string& id : ids) out.list.push_back({std::move(id), {}, {}});
}

void Codec<packwiz::unsup::Flavors>::read(const Value& value, packwiz::unsup::Flavors& out) {
    if (reads_as(value, out.ids)) return;
    // Whatever the failed try left, there is now one slot for the single text: "a" gives {"a"}.
    out.ids.resize(1);
    if (!reads_as(value, out.ids[0])) no_form_fits("StringOrVec");
}

}  // namespace json
