// The connections to all servers. For http.cpp alone, on its thread.
#pragma once

#include <set>
#include <vector>

#include <curl/curl.h>

namespace http {

// Kept open for the next requests.
class Connections {
public:
    void serve(CURL*);  // for its next request
    // After a request has failed the next ones get new connections: with HTTP/2 they would join it on the same one, and
    // after a change of network all are dead. What is under way goes on with those that are left.
    void leave(CURL* failed);
    void release(CURL*);  // once it is done
    // Ends those on which nobody is there any more, as after a change of network: for 20 s nothing has been
    // acknowledged. A server that is too busy to read or to answer still does that.
    void end_dead() const;

private:
    CURLSH* current_ = nullptr;
    std::vector<CURLSH*> left_;
    std::set<curl_socket_t> sockets_;
};

}  // namespace http
