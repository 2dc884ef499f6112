#include "Vornick-core/export/signing_key.h"

#include "Vornick-core/error.h"
#include "base/json.h"
#include "base/secrets.h"
#include "base/threads.h"

#include <algorithm>

namespace Vornick_core {
namespace {

using packwiz::unsup::SigningKey;

struct StoredKey {
    std::string seed;  // protected
    std::uint64_t id = 0;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&StoredKey::seed>("seed"),
                                                 json::required<&StoredKey::id>("key_id")};
        return {"StoredUnsupKey", fields};
    }
};

// As older files have it.
struct PlainKey {
    std::array<unsigned char, 32> seed;
    std::uint64_t id = 0;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&PlainKey::seed>("seed"),
                                                 json::required<&PlainKey::id>("key_id")};
        return {"StoredUnsupKey", fields};
    }
};

SigningKey reveal(const StoredKey& stored) {
    const std::optional<std::string> seed = base::reveal(stored.seed);
    SigningKey key{.id = stored.id};
    if (!seed || seed->size() != key.seed.size())
        throw ModpackError("the pack's signing key cannot be decrypted on this computer, or the keyring is locked");
    std::copy(seed->begin(), seed->end(), key.seed.begin());
    return key;
}

// None without a file, or when it holds no key at all.
std::optional<SigningKey> load(const fs::path& file) {
    const auto text = base::read_file_if_present(file);
    if (!text) return std::nullopt;
    try {
        return reveal(json::from_text<StoredKey>(*text));
    } catch (const json::Error&) {}
    try {
        const auto plain = json::from_text<PlainKey>(*text);
        return SigningKey{plain.seed, plain.id};
    } catch (const json::Error&) { return std::nullopt; }
}

SigningKey make(const fs::path& file) {
    const SigningKey key = SigningKey::make();
    const std::string seed(key.seed.begin(), key.seed.end());
    base::create_folders(file.parent_path());
    base::replace_file(file, json::to_text(StoredKey{base::protect(seed), key.id}, true), 0600);
    return key;
}

}  // namespace

SigningKey signing_key(const Paths& paths, std::string_view instance_id) {
    const fs::path file = paths.unsup_signing(instance_id);
    const base::Turn turn(file.string(), {});
    return with_io_errors([&] {
        if (const auto key = load(file)) return *key;
        if (fs::exists(file)) base::set_aside(file);
        return make(file);
    });
}

SigningKey replace_signing_key(const Paths& paths, std::string_view instance_id) {
    const fs::path file = paths.unsup_signing(instance_id);
    const base::Turn turn(file.string(), {});
    return with_io_errors([&] { return make(file); });
}

}  // namespace Vornick_core
