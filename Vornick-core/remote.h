#pragma once

#include "Vornick-core/error.h"
#include "base/http.h"
#include "base/json.h"

#include <stop_token>
#include <string>

namespace Vornick_core {

// A request to one of the small services: news, player counts, log pastes. Some of them turn away what is no browser.
http::Request remote_request(std::string url);

// A small document, JSON unless `accept` asks for something else. Throws RemoteError.
std::string fetch_document(const std::string& url, const std::stop_token&, const char* accept = "application/json");

template <class T>
T fetch_record(const std::string& url, const std::stop_token& stop) {
    const std::string document = fetch_document(url, stop);
    try {
        return json::from_text<T>(document);
    } catch (const json::Error& error) { throw RemoteError("decode " + url + ": " + error.what()); }
}

}  // namespace Vornick_core
