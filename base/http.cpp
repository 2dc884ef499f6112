#include "base/http.h"

#include "base/http_connections.h"
#include "base/http_transfer.h"

#include <atomic>
#include <climits>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <unordered_map>

#include <pthread.h>
#include <signal.h>

namespace http {
namespace {

bool is_unreachable(const std::exception_ptr& failure) {
    if (!failure) return false;
    try {
        std::rethrow_exception(failure);
    } catch (const Error& error) { return error.code() == "unreachable"; } catch (...) {
        return false;
    }
}

// The thread that drives every transfer. Others only put transfers into its queue and wake it.
class Engine {
public:
    Engine() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        multi_ = curl_multi_init();
        curl_multi_setopt(multi_, CURLMOPT_MAXCONNECTS, 100L);  // kept open for later requests
        thread_ = std::thread([this] { run(); });
    }

    void start(Request request, Stream stream, std::stop_token stop, bool compressed) {
        auto transfer = std::make_unique<Transfer>(
            std::move(request), std::move(stream), std::move(stop), [this] { stop_requested(); }, compressed);
        {
            const std::lock_guard lock(mutex_);
            if (!ending_) {
                queued_.push_back(std::move(transfer));
                if (queued_.size() == 1 && !is_current_thread()) curl_multi_wakeup(multi_);
                return;
            }
        }
        // Not on this thread, which may hold what `done` waits for.
        std::thread([transfer = std::move(transfer)] {
            transfer->done(std::make_exception_ptr(base::Cancelled()));
        }).detach();
    }

    void end() {
        {
            const std::lock_guard lock(mutex_);
            ending_ = true;
        }
        curl_multi_wakeup(multi_);
        if (is_current_thread()) thread_.detach();  // one of the callers' functions ends the process
        else thread_.join();
    }

    bool is_current_thread() const { return std::this_thread::get_id() == thread_.get_id(); }

private:
    void stop_requested() {
        stop_requested_ = true;
        curl_multi_wakeup(multi_);
    }

    void run() {
        pthread_setname_np(pthread_self(), "http");
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_SETMASK, &all, nullptr);  // above all SIGPIPE, from connections that a server closed
        while (take_queued()) {
            int running = 0;
            curl_multi_perform(multi_, &running);
            finish_transfers();
            if (const auto now = Clock::now(); stop_requested_.exchange(false) || now >= next_check_) check_all(now);
            if (has_queued()) continue;  // what a finished transfer's caller began next
            curl_multi_poll(multi_, nullptr, 0, active_.empty() ? INT_MAX : check_every.count(), nullptr);
        }
        while (!active_.empty()) finish(active_.begin()->first, std::make_exception_ptr(base::Cancelled()));
        for (CURL* easy : idle_) curl_easy_cleanup(easy);
    }

    bool has_queued() {
        const std::lock_guard lock(mutex_);
        return !queued_.empty();
    }

    // False once the process ends.
    bool take_queued() {
        std::vector<std::unique_ptr<Transfer>> queued;
        bool ending = false;
        {
            const std::lock_guard lock(mutex_);
            queued.swap(queued_);
            ending = ending_;
        }
        for (auto& transfer : queued) {
            CURL* easy = nullptr;
            if (idle_.empty()) {
                easy = curl_easy_init();
            } else {
                easy = idle_.back();
                idle_.pop_back();
            }
            active_.emplace(easy, std::move(transfer));
            send(easy);
        }
        return !ending;
    }

    void send(CURL* easy) {
        Transfer& transfer = *active_.at(easy);
        try {
            transfer.prepare(easy);
            transfer.share_progress(heard_from_[transfer.server()]);
            transfer.check(Clock::now());
        } catch (...) { return finish(easy, std::current_exception()); }
        connections_.serve(easy);
        curl_multi_add_handle(multi_, easy);
    }

    void finish_transfers() {
        int left = 0;
        while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
            CURL* const easy = message->easy_handle;
            std::exception_ptr failure = active_.at(easy)->failure(message->data.result);
            curl_multi_remove_handle(multi_, easy);
            bool again = false;
            try {
                again = failure ? active_.at(easy)->may_repeat() : active_.at(easy)->follow_redirect();
            } catch (...) { failure = std::current_exception(); }
            if (again && failure) connections_.leave(easy);
            if (again) send(easy);
            else finish(easy, std::move(failure));
        }
    }

    void finish(CURL* easy, std::exception_ptr failure) {
        curl_multi_remove_handle(multi_, easy);
        const auto transfer = std::move(active_.extract(easy).mapped());
        idle_.push_back(easy);
        if (transfer->connected() && is_unreachable(failure)) connections_.leave(easy);
        connections_.release(easy);
        if (active_.empty()) heard_from_.clear();
        transfer->done(std::move(failure));
    }

    void check_all(Clock::time_point now) {
        next_check_ = now + check_every;
        std::vector<std::pair<CURL*, std::exception_ptr>> ended;
        for (const auto& [easy, transfer] : active_) {
            try {
                transfer->check(now);
            } catch (...) { ended.emplace_back(easy, std::current_exception()); }
        }
        for (auto& [easy, failure] : ended) finish(easy, std::move(failure));
        connections_.end_dead();
    }

    static constexpr std::chrono::milliseconds check_every{200};

    CURLM* multi_ = nullptr;
    std::atomic<bool> stop_requested_ = false;

    std::mutex mutex_;
    std::vector<std::unique_ptr<Transfer>> queued_;
    bool ending_ = false;

    // Of the thread alone.
    std::unordered_map<CURL*, std::unique_ptr<Transfer>> active_;
    std::vector<CURL*> idle_;
    Connections connections_;
    std::unordered_map<std::string, Clock::time_point> heard_from_;  // each server under way, when last
    Clock::time_point next_check_ = {};

    std::thread thread_;
};

// Never destroyed, since other threads may still ask it for something while the process ends.
Engine& engine() {
    static Engine& engine = *new Engine;
    static const struct AtExit {
        ~AtExit() { engine.end(); }
    } at_exit;
    return engine;
}

}  // namespace

void start(Request request, Stream stream, std::stop_token stop) {
    engine().start(std::move(request), std::move(stream), std::move(stop), false);
}

namespace {

Response wait_for_reply(Request request, const OnBody& on_body, std::stop_token stop, bool compressed) {
    if (engine().is_current_thread()) throw std::logic_error("a request on the HTTP thread would wait for itself");
    struct Waiting {
        std::mutex mutex;
        std::condition_variable changed;
        bool done = false;
        std::exception_ptr failure;
        Response response;
    };
    // Shared, since the HTTP thread may still be leaving `done` when the wait is over.
    const auto waiting = std::make_shared<Waiting>();
    Stream stream;
    stream.head = [waiting](const Response& head) { waiting->response = head; };
    stream.bytes = [&, waiting](std::string_view bytes) { on_body(waiting->response, bytes); };
    stream.done = [waiting](std::exception_ptr failure) {
        const std::lock_guard lock(waiting->mutex);
        waiting->failure = std::move(failure);
        waiting->done = true;
        waiting->changed.notify_one();
    };
    engine().start(std::move(request), std::move(stream), std::move(stop), compressed);
    std::unique_lock lock(waiting->mutex);
    waiting->changed.wait(lock, [&] { return waiting->done; });
    if (waiting->failure) std::rethrow_exception(waiting->failure);
    return std::move(waiting->response);
}

}  // namespace

Response send(const Request& request, std::stop_token stop) {
    std::string body;
    const auto add = [&](const Response&, std::string_view bytes) {
        if (bytes.size() > request.max_body - body.size()) throw Error("the reply is too long");
        body += bytes;
    };
    Request limited = request;
    if (!limited.total_limit) limited.total_limit = std::chrono::minutes(2);
    Response response = wait_for_reply(std::move(limited), add, std::move(stop), true);
    response.body = std::move(body);
    return response;
}

Response receive(Request request, const OnBody& on_body, std::stop_token stop) {
    return wait_for_reply(std::move(request), on_body, std::move(stop), false);
}

}  // namespace http
