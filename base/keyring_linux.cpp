#include "base/keyring.h"

#include "base/digest.h"
#include "base/threads.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <stop_token>

#include <libsecret/secret.h>

namespace base {
namespace {

using namespace std::chrono_literals;

constexpr auto for_an_answer = 5s;
constexpr auto for_the_owner = 60s;  // who may have to type a password

const SecretSchema* schema() {
    static const SecretSchema schema = {
        "org.vornick.Launcher.Key", SECRET_SCHEMA_NONE, {{"purpose", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
    return &schema;
}

// Calls something that takes a GCancellable and a GError, and gives up after `limit`.
template <class Call>
auto limited(std::chrono::seconds limit, Call call) {
    const std::unique_ptr<GCancellable, decltype(&g_object_unref)> cancellable(g_cancellable_new(), g_object_unref);
    const TimeLimit time(limit);
    const std::stop_callback give_up(time.token(), [&] { g_cancellable_cancel(cancellable.get()); });
    GError* error = nullptr;
    auto result = call(cancellable.get(), &error);
    if (!error) return result;
    const std::runtime_error failure(error->message);
    g_error_free(error);
    throw failure;
}

bool holds_key() {
    GList* items = limited(for_an_answer, [](GCancellable* cancellable, GError** error) {
        return secret_password_search_sync(schema(), SECRET_SEARCH_NONE, cancellable, error, "purpose", "secrets",
                                           nullptr);
    });
    const bool found = items;
    g_list_free_full(items, g_object_unref);
    return found;
}

void store_new_key() {
    limited(for_the_owner, [](GCancellable* cancellable, GError** error) {
        return secret_password_store_sync(schema(), SECRET_COLLECTION_DEFAULT, "Vornick Launcher",
                                          base64(random_bytes(32)).c_str(), cancellable, error, "purpose", "secrets",
                                          nullptr);
    });
}

std::string load_key() {
    char* text = limited(for_the_owner, [](GCancellable* cancellable, GError** error) {
        return secret_password_lookup_sync(schema(), cancellable, error, "purpose", "secrets", nullptr);
    });
    const auto key = from_base64(text ? text : "");
    secret_password_free(text);
    if (!key || key->size() != 32) throw std::runtime_error("the keyring gave no key");
    return *key;
}

// Asking without one would start a bus of our own.
bool has_session_bus() {
    if (const char* address = std::getenv("DBUS_SESSION_BUS_ADDRESS")) return *address;
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    return folder && std::filesystem::exists(std::filesystem::path(folder) / "bus");
}

}  // namespace

std::optional<std::string> keyring_key(bool create) {
    static std::mutex mutex;
    static std::optional<std::string> key;
    static bool given_up = !has_session_bus();
    const std::lock_guard lock(mutex);
    if (key || given_up) return key;
    try {
        if (!holds_key()) {
            if (!create) return std::nullopt;
            store_new_key();
        }
        key = load_key();
    } catch (const std::runtime_error&) {
        given_up = true;  // the key file serves instead
    }
    return key;
}

}  // namespace base
