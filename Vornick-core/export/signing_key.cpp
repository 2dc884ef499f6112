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

void store(const SigningKey& key, const fs::path& file) {
    const std::string seed(key.seed.begin(), key.seed.end());
    base::create_folders(file.parent_path());
    base::replace_file(file, json::to_text(StoredKey{base::protect(seed), key.id}, true), 0600);
}

SigningKey make(const fs::path& file) {
    const SigningKey key = SigningKey::make();
    store(key, file);
    return key;
}

bool is_known_as(const SigningKey& key, std::string_view public_key) {
    using packwiz::unsup::SignFormat;
    return public_key_text(key, SignFormat::signify) == public_key ||
           public_key_text(key, SignFormat::ed25519) == public_key;
}

// Also among those that find_signing_key() has kept.
std::optional<SigningKey> find_anywhere(const Paths& paths, std::string_view public_key) {
    const std::string name = paths.unsup_signing("any").filename();
    std::error_code error;
    for (fs::directory_iterator instance(paths.instances_dir(), error), end; !error && instance != end;
         instance.increment(error)) {
        std::error_code unreadable;
        for (fs::directory_iterator file(*instance, unreadable); !unreadable && file != end; file.increment(unreadable))
            if (file->path().filename().string().starts_with(name)) try {
                    if (const auto key = load(*file); key && is_known_as(*key, public_key)) return key;
                } catch (const std::exception&) {}  // nobody can sign with that one
    }
    return std::nullopt;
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

bool find_signing_key(const Paths& paths, std::string_view instance_id, std::string_view public_key) {
    const fs::path file = paths.unsup_signing(instance_id);
    const base::Turn turn(file.string(), {});
    return with_io_errors([&] {
        const auto own = load(file);
        if (own && is_known_as(*own, public_key)) return true;
        const auto key = find_anywhere(paths, public_key);
        if (!key) return false;
        if (own) fs::copy_file(file, file.string() + '.' + std::to_string(own->id), fs::copy_options::skip_existing);
        store(*key, file);
        return true;
    });
}

}  // namespace Vornick_core
