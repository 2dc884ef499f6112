/*
 * Teaches libgit2 to speak Git's smart protocol through http::receive. Exchange::callbacks() names
 * HttpTransport as the transport, which opens an HttpStream for each request of a fetch or push.
 * libgit2 writes the request into a file, and its first read sends that and waits for the whole
 * reply. The streams share the Exchange: a redirect found while asking for the refs sets the
 * address of later requests, and an exception waits there until Exchange::check() throws it again
 * outside libgit2. Beside it are the functions that turn a failure or a host's remarks into one
 * message.
 */
#include "Vornick-core/sharing/git_exchange.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/file.h"
#include "base/http.h"
#include "base/text.h"

#include <algorithm>
#include <utility>

#include <git2/sys/transport.h>

namespace Vornick_core::git {
namespace {

// Carries libgit2's requests over the launcher's own HTTP: with its limits, proxies, certificates and cancelling, and
// with a token that is sent at once and never a second time. Both ways lead through files, since there may be a whole
// modpack in them.
struct HttpStream : git_smart_subtransport_stream {
    Exchange& exchange;
    const git_smart_service_t service;
    base::PendingFile request{exchange.folder / "request"}, reply{exchange.folder / "reply"};
    // Empty until the whole reply is on disk, so it also tells read_reply() whether the request
    // has been sent.
    std::optional<base::OpenFile> received = {};

    HttpStream(git_smart_subtransport* owner, Exchange& of, git_smart_service_t wanted)
        : git_smart_subtransport_stream{owner, read_reply, write_request, free_stream}, exchange(of), service(wanted) {}

    // Runs from the first read, when libgit2 has written all of the request. The two LS services
    // ask for the refs with a GET; the other two post the request file.
    void send() {
        const bool pushes = service == GIT_SERVICE_RECEIVEPACK_LS || service == GIT_SERVICE_RECEIVEPACK;
        const bool asks = service == GIT_SERVICE_UPLOADPACK_LS || service == GIT_SERVICE_RECEIVEPACK_LS;
        const std::string name = pushes ? "git-receive-pack" : "git-upload-pack";
        http::Request wanted{.user_agent = "git/2.0 (VornickLauncher)",
                             .stall_limit = std::chrono::minutes(2),
                             .least_progress = 1};  // a host that is busy with a push says so in a few bytes
        // exchange.url may be where a redirect led, so the origin is compared for each request.
        // After a redirect to another host, the next one goes out without the token.
        if (!exchange.remote.token.empty() && http::same_origin(exchange.url, exchange.remote.url))
            wanted.secret_headers = {
                {"Authorization", "Basic " + base::base64(exchange.remote.user + ":" + exchange.remote.token)}};
        const std::string refs = "/info/refs?service=" + name;
        if (asks) {
            wanted.url = exchange.url + refs;
        } else {
            wanted.url = exchange.url + "/" + name;
            wanted.method = "POST";
            wanted.headers = {{"Content-Type", "application/x-" + name + "-request"},
                              {"Accept", "application/x-" + name + "-result"}};
            wanted.body_file = request.path();
            if (pushes) wanted.patience = std::chrono::seconds(3);
        }
        http::Response answer;
        try {
            answer = http::receive(
                std::move(wanted), [&](const http::Response&, std::string_view bytes) { reply.write(bytes); },
                exchange.stop);
        } catch (const http::Unanswered& error) { throw Unanswered(error.what()); } catch (const http::Error& error) {
            throw HostError(error.what());
        }
        // Opened before the status is looked at, since the body of a refusal is in the same file.
        received.emplace(reply.path());
        // A 404 names the address that was asked for. Other bodies are quoted if they are plain
        // text: a 401 with "Invalid username or token." becomes "401 Unauthorized: Invalid
        // username or token."
        if (!answer.ok()) {
            const bool is_text = answer.header("content-type").value_or("").starts_with("text/plain");
            const std::string why = answer.status == 404 ? exchange.url
                                    : is_text            ? one_line(base::read_file(reply.path()))
                                                         : "";
            const std::string reason = http::reason(answer.status) + (why.empty() ? "" : ": " + why);
            // A gateway that did not wait for the host knows no more than this one.
            if (pushes && !asks && answer.status > 501) throw Unanswered(reason);
            // A 500 or 501 ends here even for a push, and so does a 502 for a fetch or for the
            // refs, because no branch can have changed by asking.
            throw HostError(reason, http::refusal_code(answer.status));
        }
        // Says that the host took the request, not that it moved the branch: a refusal of the
        // branch comes inside a successful answer.
        exchange.has_pushed = pushes && !asks;
        if (asks && answer.url.ends_with(refs)) exchange.url = answer.url.substr(0, answer.url.size() - refs.size());
    }

    // A count of 0 at the end of the file tells libgit2 that the reply is over.
    static int read_reply(git_smart_subtransport_stream* stream, char* buffer, std::size_t size, std::size_t* count) {
        auto& self = *static_cast<HttpStream*>(stream);
        return self.exchange.guard([&] {
            if (!self.received) self.send();
            *count = self.received->read({buffer, size}).size();
        });
    }

    // Comes once or many times for one request and just collects, so cancelling here stops before
    // the host has any of it.
    static int write_request(git_smart_subtransport_stream* stream, const char* bytes, std::size_t size) {
        auto& self = *static_cast<HttpStream*>(stream);
        return self.exchange.guard([&] {
            base::throw_if_cancelled(self.exchange.stop);
            self.request.write({bytes, size});
        });
    }

    // The libgit2 struct has no virtual destructor; the cast back is what closes the files and
    // frees the strings.
    static void free_stream(git_smart_subtransport_stream* stream) { delete static_cast<HttpStream*>(stream); }
};

struct HttpTransport : git_smart_subtransport {
    Exchange& exchange;

    explicit HttpTransport(Exchange& of) : git_smart_subtransport{open, close, free_transport}, exchange(of) {}

    // The address that libgit2 passes is ignored in favour of exchange.url, which knows of
    // redirects. Creating the stream is guarded because an exception must not pass through C code.
    static int open(git_smart_subtransport_stream** out, git_smart_subtransport* transport, const char*,
                    git_smart_service_t service) {
        auto& self = *static_cast<HttpTransport*>(transport);
        return self.exchange.guard([&] { *out = new HttpStream(transport, self.exchange, service); });
    }
    static int close(git_smart_subtransport*) { return 0; }
    static void free_transport(git_smart_subtransport* transport) { delete static_cast<HttpTransport*>(transport); }

    static int make(git_smart_subtransport** out, git_transport*, void* exchange) {
        *out = new HttpTransport(*static_cast<Exchange*>(exchange));
        return 0;
    }
};

}  // namespace

// Positive results are answers, not errors. libgit2 keeps one last error per thread, so call this
// before anything else in libgit2 can replace it.
void check(int result) {
    if (result >= 0) return;
    const git_error* const error = git_error_last();
    throw Error(error && error->message ? error->message : "unknown error");
}

std::string one_line(const std::string& text) {
    std::string out;
    std::string_view step;  // "Resolving deltas:", whose last line stays in a terminal
    for (std::string_view rest = base::trim(text); !rest.empty();) {
        const std::size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
        const std::string_view line = base::trim(rest.substr(0, end));
        // A lone carriage return means that the line will be overwritten; one before a line feed
        // is an ordinary line end.
        const bool is_progress = rest.substr(end).starts_with('\r') && !rest.substr(end).starts_with("\r\n");
        // Also true of an empty line, such as the one found between the two characters of "\r\n".
        const bool is_rule = line.find_first_not_of("—") == line.npos;
        // Without a colon, npos + 1 wraps to 0 and the step is empty. The next line checks for
        // that, as every line starts with an empty text.
        if (is_progress) step = line.substr(0, line.find(':') + 1);
        const bool ends_step = !step.empty() && line.starts_with(step);
        if (!is_progress && !ends_step && !is_rule) out += (out.empty() ? "" : " ") + std::string(line);
        // The last line may have no line end, and removing more than is left would be undefined.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return std::string(base::first_bytes(base::as_utf8(out), 3000));
}

git_remote_callbacks Exchange::callbacks() {
    git_remote_callbacks out = GIT_REMOTE_CALLBACKS_INIT;
    // The callbacks find their way back through this pointer, so the Exchange must not move while
    // libgit2 holds them.
    out.payload = this;
    out.transport = [](git_transport** transport, git_remote* owner, void* data) {
        // The 1 declares the protocol stateless, as HTTP is: libgit2 then opens a new stream for
        // each request.
        git_smart_subtransport_definition http{HttpTransport::make, 1, data};
        return git_transport_smart(transport, owner, &http);
    };
    out.sideband_progress = [](const char* text, int length, void* data) {
        auto& self = *static_cast<Exchange*>(data);
        return self.guard([&] { self.remarks.append(text, static_cast<std::size_t>(length)); });
    };
    // Building a pack sends nothing over HTTP, so a cancel has to be noticed here.
    out.pack_progress = [](int, std::uint32_t, std::uint32_t, void* data) {
        auto& self = *static_cast<Exchange*>(data);
        return self.guard([&] { base::throw_if_cancelled(self.stop); });
    };
    out.push_update_reference = [](const char*, const char* refusal, void* data) {
        // A null refusal means that the branch was accepted. A refusal still returns 0, so that
        // libgit2 reads the rest of the answer.
        if (refusal) static_cast<Exchange*>(data)->refusal = refusal;
        return 0;
    };
    return out;
}

}  // namespace Vornick_core::git
