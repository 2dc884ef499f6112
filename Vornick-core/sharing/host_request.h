// What the requests to both Git hosts have in common.
#pragma once

#include "Vornick-core/sharing/git_host.h"
#include "base/http.h"
#include "base/json.h"

#include <functional>
#include <vector>

namespace Vornick_core {

// A value of any type, as compact JSON.
struct AnyJson {
    std::string text;
};

struct HostRequest {
    std::string_view label;
    http::Request request;
    // What an error's body says; the body itself when it throws json::Error.
    std::function<std::string(const std::string& body)> message;
};

// The reply, unless it says "404 Not Found". Throws RemoteError for every other error.
std::optional<std::string> ask_host(HostRequest, const std::stop_token&);

template <class T>
T read_reply(std::string_view label, const std::string& reply) {
    try {
        return json::from_text<T>(reply);
    } catch (const json::Error& error) { throw SerializationError(std::string(label) + " response", error.what()); }
}

// The segments of the path behind the first of these hosts' addresses in a text, or of the whole text.
std::vector<std::string> path_behind(std::string_view text, const std::vector<std::string>& hosts);
bool names_host(std::string_view text, const std::vector<std::string>& hosts);
std::string without_scheme(const std::string& address);

}  // namespace Vornick_core

template <>
struct json::Codec<Vornick_core::AnyJson> {
    static void read(const Value& value, Vornick_core::AnyJson& out) { out.text = json::compact(value); }
    static void write(const Vornick_core::AnyJson& in, Value& out) { json::write(in.text, out); }
};
