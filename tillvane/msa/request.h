// One request of the sign-in, with what all its steps share. Only for the msa files.
#pragma once

#include "base/http.h"
#include "base/json.h"
#include "tillvane/msa/error.h"

namespace tillvane::msa {

// Any status is an answer; without one this throws AuthError (internal).
http::Response exchange(http::Request, std::stop_token);
http::Response post_form(std::string url, const std::vector<http::Header>& fields, std::stop_token);
http::Response post_json(std::string url, std::string body, std::stop_token);

template <class T>
T decode(const http::Response& reply) {
    try {
        return json::from_text<T>(reply.body);
    } catch (const json::Error& error) {
        throw AuthError(AuthError::Kind::internal, "error decoding response body: " + std::string(error.what()));
    }
}

}  // namespace tillvane::msa
