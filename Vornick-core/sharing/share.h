// What an instance keeps of its publication in a Git repository.
#pragma once

#include "base/json.h"
#include "base/time.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// A Git host.
enum class GitHost { github, gitlab };

std::span<const std::string_view> json_names(GitHost);

struct SharedNews {
    std::string title, body;

    bool is_empty() const;  // nothing but white space

    static json::Fields json_fields();
    bool operator==(const SharedNews&) const = default;
};

// What a sharer publishes beside the pack's files. Its compact JSON goes into the pack's signature.
struct SharePackParams {
    std::optional<std::string> author, description;
    std::optional<std::uint32_t> min_memory_mb, max_memory_mb;
    std::vector<std::string> jvm_args;
    std::optional<std::string> news_url, playercount_url;
    std::optional<SharedNews> news;

    static json::Fields json_fields();
    bool operator==(const SharePackParams&) const = default;
};

// The setup of an instance that was never published. Nobody else's has this id, whatever it is called.
constexpr std::string_view first_share_config = "share";

struct PackShare {
    std::string repo_owner, repo_name, repo_url;
    std::string branch = "main";
    std::string pack_url;   // of the published pack.toml
    std::string config_id;  // the export configuration that publishing uses
    base::Instant created_at;

    // Of the last publication.
    std::optional<base::Instant> last_published;
    std::optional<std::string> published_version, published_index_hash, published_signature;

    bool incomplete = false;  // the first push has not succeeded yet
    GitHost host = GitHost::github;
    SharePackParams params;            // as the user has set them now
    SharePackParams published_params;  // as last published

    static json::Fields json_fields();
    bool operator==(const PackShare&) const = default;
};

}  // namespace Vornick_core
