#pragma once

#include "base/json.h"

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace packwiz {

// What a provider answered earlier: one JSON file for each key, for good. A file that does not read counts as none,
// and a key that is no plain name is never stored. Nothing here fails.
class ReplyCache {
public:
    ReplyCache(std::filesystem::path folder, std::string suffix)
        : folder_(std::move(folder)), suffix_(std::move(suffix)) {}

    template <class T>
    std::optional<T> read(std::string_view key) const {
        const auto text = load(key);
        if (!text) return std::nullopt;
        try {
            return json::from_text<T>(*text);
        } catch (const json::Error&) { return std::nullopt; }
    }
    template <class T>
    void write(std::string_view key, const T& value) const {
        store(key, json::to_text(value));
    }
    bool younger_than(std::chrono::seconds, std::string_view key) const;

    // One answer for each key. The keys without one are given to `fetch`, `most` at a time, as positions; it answers
    // one value or none for each of them, and the values are stored.
    template <class T>
    std::vector<std::optional<T>> read_or_fetch(
        const std::vector<std::string>& keys, std::size_t most,
        const std::function<std::vector<std::optional<T>>(std::span<const std::size_t>)>& fetch) const {
        std::vector<std::optional<T>> out(keys.size());
        std::vector<std::size_t> missing;
        for (std::size_t i = 0; i < keys.size(); ++i)
            if (!(out[i] = read<T>(keys[i]))) missing.push_back(i);
        for (std::span<const std::size_t> rest = missing; !rest.empty();) {
            const auto batch = rest.first(std::min(most, rest.size()));
            rest = rest.subspan(batch.size());
            std::vector<std::optional<T>> fetched = fetch(batch);
            for (std::size_t i = 0; i < batch.size(); ++i) {
                if (fetched[i]) write(keys[batch[i]], *fetched[i]);
                out[batch[i]] = std::move(fetched[i]);
            }
        }
        return out;
    }

private:
    std::filesystem::path file(std::string_view key) const;  // empty for a key that is no plain name
    std::optional<std::string> load(std::string_view key) const;
    void store(std::string_view key, std::string_view text) const;

    const std::filesystem::path folder_;
    const std::string suffix_;
};

}  // namespace packwiz
