#include "base/secrets.h"

#include "base/digest.h"
#include "base/file.h"
#include "base/folders.h"
#include "base/keyring.h"

#include <mutex>
#include <stdexcept>

#include <sodium.h>

namespace base {
namespace {

constexpr std::string_view mark = "enc1:";

const unsigned char* raw(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

fs::path key_file() {
    const auto folder = config_home();
    if (!folder) throw std::runtime_error("there is no home folder to keep the key of stored secrets in");
    return *folder / "VornickLauncher" / "key";
}

std::optional<std::string> key_from_file() {
    auto key = read_file_if_present(key_file());
    if (key && key->size() != crypto_secretbox_KEYBYTES) key.reset();
    return key;
}

std::string key_from_new_file() {
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    if (auto key = key_from_file()) return *key;
    const fs::path path = key_file();
    if (fs::exists(path)) set_aside(path);
    create_folders(path.parent_path());
    const std::string key = random_bytes(crypto_secretbox_KEYBYTES);
    replace_file(path, key, 0600);
    return key;
}

std::optional<std::string> open_box(std::string_view box, const std::optional<std::string>& key) {
    if (!key || box.size() < crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES) return std::nullopt;
    const std::string_view nonce = box.substr(0, crypto_secretbox_NONCEBYTES);
    box.remove_prefix(nonce.size());
    std::string secret(box.size() - crypto_secretbox_MACBYTES, '\0');
    if (crypto_secretbox_open_easy(reinterpret_cast<unsigned char*>(secret.data()), raw(box), box.size(), raw(nonce),
                                   raw(*key)) != 0)
        return std::nullopt;
    return secret;
}

}  // namespace

void open_keyring() { keyring_key(KeyringSearch::quiet); }

void prepare_keyring() { keyring_key(KeyringSearch::or_make); }

void ask_owner_again() { ask_keyring_owner_again(); }

bool is_keyring_closed() { return keyring_withholds_key(); }

std::string protect(std::string_view secret) {
    auto key = known_keyring_key();
    if (!key) key = key_from_new_file();
    std::string box = random_bytes(crypto_secretbox_NONCEBYTES);
    const std::string nonce = box;
    box.resize(nonce.size() + crypto_secretbox_MACBYTES + secret.size());
    crypto_secretbox_easy(reinterpret_cast<unsigned char*>(box.data() + nonce.size()), raw(secret), secret.size(),
                          raw(nonce), raw(*key));
    return std::string(mark) + base64(box);
}

bool is_protected(std::string_view stored) { return stored.starts_with(mark); }

std::optional<std::string> reveal(std::string_view stored, Keyring keyring, const std::stop_token& stop) {
    if (!is_protected(stored)) return std::string(stored);
    const auto box = from_base64(stored.substr(mark.size()));
    if (!box) return std::nullopt;
    // The file first: it costs nothing, and the key may lie there from a day without a keyring.
    try {
        if (auto secret = open_box(*box, key_from_file())) return secret;
    } catch (const std::runtime_error&) {  // no such key, then
    }
    return open_box(*box,
                    keyring == Keyring::ask_owner ? keyring_key(KeyringSearch::with_owner, stop) : known_keyring_key());
}

}  // namespace base
