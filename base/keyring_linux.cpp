#include "base/keyring.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/threads.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <stop_token>
#include <utility>

#define SECRET_API_SUBJECT_TO_CHANGE  // for asking whether the keyring is locked
#include <libsecret/secret.h>

namespace base {
namespace {

using namespace std::chrono_literals;

constexpr auto for_an_answer = 15s;  // it may have to start
constexpr auto for_the_owner = 60s;  // who may have to type a password

const SecretSchema* schema() {
    static const SecretSchema schema = {
        "org.vornick.Launcher.Key", SECRET_SCHEMA_NONE, {{"purpose", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
    return &schema;
}

// Calls something that takes a GCancellable and a GError. Throws Cancelled after `limit`, or earlier with `stop`.
template <class Call>
auto limited(std::chrono::seconds limit, const std::stop_token& stop, Call call) {
    const std::unique_ptr<GCancellable, decltype(&g_object_unref)> cancellable(g_cancellable_new(), g_object_unref);
    const TimeLimit time(limit, stop);
    const std::stop_callback give_up(time.token(), [&] { g_cancellable_cancel(cancellable.get()); });
    GError* error = nullptr;
    auto result = call(cancellable.get(), &error);
    if (!error) return result;
    const std::runtime_error failure(error->message);
    g_error_free(error);
    throw_if_cancelled(time.token());
    throw failure;
}

template <class T>
using Object = std::unique_ptr<T, decltype(&g_object_unref)>;

// The item that holds the key, whether or not its secret can be read now.
Object<SecretRetrievable> find_item(const std::stop_token& stop) {
    GList* items = limited(for_an_answer, stop, [](GCancellable* cancellable, GError** error) {
        return secret_password_search_sync(schema(), SECRET_SEARCH_NONE, cancellable, error, "purpose", "secrets",
                                           nullptr);
    });
    auto* first = items ? SECRET_RETRIEVABLE(g_object_ref(items->data)) : nullptr;
    g_list_free_full(items, g_object_unref);
    return {first, g_object_unref};
}

bool can_store_now() {
    const auto get_service = [](GCancellable* cancellable, GError** error) {
        return secret_service_get_sync(SECRET_SERVICE_NONE, cancellable, error);
    };
    const Object<SecretService> service(limited(for_an_answer, {}, get_service), g_object_unref);
    const auto get_keyring = [&](GCancellable* cancellable, GError** error) {
        return secret_collection_for_alias_sync(service.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE,
                                                cancellable, error);
    };
    const Object<SecretCollection> keyring(limited(for_an_answer, {}, get_keyring), g_object_unref);
    return keyring && !secret_collection_get_locked(keyring.get());
}

void store_new_key() {
    limited(for_an_answer, {}, [](GCancellable* cancellable, GError** error) {
        return secret_password_store_sync(schema(), SECRET_COLLECTION_DEFAULT, "Vornick Launcher",
                                          base64(random_bytes(32)).c_str(), cancellable, error, "purpose", "secrets",
                                          nullptr);
    });
}

std::string decode(const char* text) {
    const auto key = from_base64(text ? text : "");
    if (!key || key->size() != 32) throw std::runtime_error("the keyring gave no key");
    return *key;
}

// None while it is locked.
std::optional<std::string> read_now(SecretRetrievable* item, const std::stop_token& stop) try {
    const std::unique_ptr<SecretValue, void (*)(gpointer)> value(
        limited(for_an_answer, stop,
                [&](GCancellable* cancellable, GError** error) {
                    return secret_retrievable_retrieve_secret_sync(item, cancellable, error);
                }),
        secret_value_unref);
    return value ? std::optional(decode(secret_value_get_text(value.get()))) : std::nullopt;
} catch (const std::runtime_error&) { return std::nullopt; }

// None when they do not unlock it.
std::optional<std::string> read_with_owner(const std::stop_token& stop) try {
    char* text = limited(for_the_owner, stop, [](GCancellable* cancellable, GError** error) {
        return secret_password_lookup_sync(schema(), cancellable, error, "purpose", "secrets", nullptr);
    });
    const std::unique_ptr<char, void (*)(char*)> owner(text, secret_password_free);
    return decode(text);
} catch (const std::exception&) {
    throw_if_cancelled(stop);
    return std::nullopt;
}

// Asking without one would start a bus of our own.
bool has_session_bus() {
    if (const char* address = std::getenv("DBUS_SESSION_BUS_ADDRESS")) return *address;
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    std::error_code not_ours;  // it may still be that of the user who was logged in before
    return folder && std::filesystem::exists(std::filesystem::path(folder) / "bus", not_ours);
}

// Has a lock of its own, so that nobody who must not wait stands behind a question.
class Known {
public:
    std::optional<std::string> key() const {
        const std::lock_guard lock(mutex_);
        return key_;
    }
    std::optional<std::string> keep(std::string key) {
        const std::lock_guard lock(mutex_);
        return key_ = std::move(key);
    }

private:
    mutable std::mutex mutex_;
    std::optional<std::string> key_;
} known;

std::atomic<bool> owner_was_asked = false;
std::atomic<bool> is_silent = false;  // it has left a question unanswered
std::atomic<bool> may_have_key = false;

}  // namespace

std::optional<std::string> known_keyring_key() { return known.key(); }

bool keyring_withholds_key() { return may_have_key && !known.key(); }

void ask_keyring_owner_again() { owner_was_asked = is_silent = false; }

std::optional<std::string> keyring_key(KeyringSearch search, const std::stop_token& stop) {
    static const bool may_be_there = has_session_bus();
    const Turn turn("keyring", stop);
    if (auto key = known.key()) return key;
    if (!may_be_there || is_silent) return std::nullopt;
    try {
        auto item = find_item(stop);
        if (!item && search == KeyringSearch::or_make && can_store_now()) {
            store_new_key();
            item = find_item(stop);
        }
        may_have_key = item != nullptr;
        if (!item) return std::nullopt;
        auto key = read_now(item.get(), stop);
        if (!key && search == KeyringSearch::with_owner && !owner_was_asked.exchange(true)) key = read_with_owner(stop);
        return key ? known.keep(*std::move(key)) : std::nullopt;
    } catch (const Cancelled&) {
        throw_if_cancelled(stop);
        is_silent = may_have_key = true;
    } catch (const std::runtime_error&) {}  // there is none
    return std::nullopt;
}

}  // namespace base
