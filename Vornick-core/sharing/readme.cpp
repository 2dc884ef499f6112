#include "Vornick-core/sharing/readme.h"

#include "base/services.h"

#include <string_view>

#include <fmt/format.h>

namespace Vornick_core {
namespace {

// Names mean nothing in HTML or Markdown.
std::string escaped(std::string_view text) {
    std::string out;
    for (const char c : text) {
        if (static_cast<unsigned char>(c) < ' ') out += ' ';
        else if (std::string_view("&<>\"|`*_[]\\~").find(c) != std::string_view::npos)
            out += fmt::format("&#{};", static_cast<int>(c));
        else out += c;
    }
    return out;
}

// What is shown as code cannot be escaped there.
std::string code(std::string_view text) {
    std::string out;
    for (const char c : text)
        if (static_cast<unsigned char>(c) >= ' ' && c != '`' && c != '|') out += c;
    return "`" + out + "`";
}

}  // namespace

std::string share_readme(const Instance& instance, const PackwizShare& share, const std::string& link) {
    const std::string name = escaped(instance.name), loader(display_name(instance.loader));
    const std::string project = base::service("project-page");
    const std::string launcher = project.empty() ? "Vornick Launcher" : "[Vornick Launcher](" + project + ")";
    const std::string launcher_html =
        project.empty() ? "Vornick Launcher" : "<a href=\"" + project + "\">Vornick Launcher</a>";
    std::string out;
    if (share.icon)
        out += fmt::format(
            "<p align=\"center\">\n  <img src=\"./icon.png\" width=\"96\" height=\"96\" alt=\"{} icon\" />\n"
            "</p>\n\n",
            name);
    out += fmt::format(
        "<h1 align=\"center\">{}</h1>\n\n<p align=\"center\">\n"
        "  A <strong>{} {}</strong> Minecraft modpack, shared with the\n  {}.\n</p>\n\n",
        name, loader, escaped(instance.minecraft_version), launcher_html);
    if (share.shared_by)
        out += fmt::format("<p align=\"center\">\n  Put together and shared by <strong>{}</strong>.\n</p>\n\n",
                           escaped(*share.shared_by));
    out += "## Play this pack\n\n";
    // Git hosts show no links of other schemes.
    const bool has_page = link.starts_with("http");
    if (has_page)
        out += fmt::format(
            "The quickest way is one click: open [this install link]({}) and Vornick sets everything up "
            "for you, then keeps it up to date on its own.\n\nRather do it by hand? ",
            link);
    out += fmt::format(
        "Install the {}, choose **Add Instance**, pick **packwiz**, and paste in this manifest URL:\n\n"
        "> {}\n\n",
        launcher, share.pack_url);
    out += fmt::format(
        "## About this pack\n\n| | |\n|---|---|\n| Minecraft | {} |\n| Loader | {} |\n| Shared by | {} |\n"
        "| Pack manifest | [`pack.toml`](./pack.toml) |\n| Branch | {} |\n\n---\n\n",
        code(instance.minecraft_version), code(loader), share.shared_by ? escaped(*share.shared_by) : "the pack author",
        code(instance.share->branch));
    out +=
        "This repository is kept up to date automatically by the Vornick Launcher, so anything you change here by "
        "hand may be overwritten the next time the author publishes an update.\n\n";
    out += fmt::format("[Browse the repository]({})", instance.share->repo_url);
    if (!project.empty()) out += " · [Get the Vornick Launcher](" + project + ")";
    return out + "\n";
}

}  // namespace Vornick_core
