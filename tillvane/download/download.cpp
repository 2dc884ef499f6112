#include "tillvane/download/download.h"

#include "tillvane/download/cache.h"

#include "base/cancelled.h"
#include "base/download.h"
#include "base/stop_scope.h"
#include "base/threads.h"

#include <algorithm>
#include <condition_variable>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <utility>

#include <fmt/format.h>

namespace tillvane::download {
namespace {

constexpr std::size_t most_at_once = 40;
constexpr std::size_t most_unwritten = 4 * most_at_once;
constexpr std::size_t most_writers = 2;

using Clock = std::chrono::steady_clock;

std::uint32_t saturated(std::uint64_t number) {
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(number, std::numeric_limits<std::uint32_t>::max()));
}

// One attempt at an entry. Its reply arrives on the HTTP thread; a writer brings the file into place.
class Transfer {
public:
    Transfer(const Entry& entry, std::size_t number, unsigned tries_before)
        : entry(entry), number(number), tries_before(tries_before) {}

    http::Request request() {
        http::Request request{.url = entry.url, .user_agent = std::string(user_agent)};
        has_copy_ = entry.cached && is_cached(entry.file, request.headers);
        if (has_copy_) request.connect_limit = request.stall_limit = std::chrono::seconds(5);  // the copy will do
        return request;
    }

    void begin(const http::Response& head) {
        head_ = head;
        if (entry.size) file_.expect(*entry.size);
    }

    void add(std::string_view bytes) {
        if (!head_.ok()) return;
        if (entry.size && file_.size() + bytes.size() > *entry.size)
            throw http::Error(fmt::format("it is longer than {} bytes", *entry.size));
        file_.add(bytes);
    }

    void finish(std::exception_ptr failure) {
        try {
            if (failure) std::rethrow_exception(failure);
            bring_into_place();
        } catch (const http::Error& error) {
            if (!has_copy_) fail(error.what(), true, error.code());
        } catch (const std::exception& error) {
            fail(error.what(), false, base::error_code(error));
            this->error->of_disk = dynamic_cast<const base::FileError*>(&error);
        }
    }

    const Entry& entry;
    const std::size_t number;  // the entry's in the batch
    const unsigned tries_before;

    // The outcome.
    std::optional<EntryError> error;
    std::chrono::milliseconds asked_pause() const { return http::retry_after(head_).value_or(std::chrono::seconds()); }
    bool worth_retrying() const {
        return is_passing_ && tries_before < entry.retries && asked_pause() <= http::longest_pause;
    }

private:
    void bring_into_place() {
        const int status = head_.status;
        if (status == 304 && has_copy_) return;
        if (!head_.ok())
            return fail("the server answered " + http::reason(status), status == 408 || status == 429 || status >= 500);
        if (!entry.sha1 && head_.header("content-type").value_or("").starts_with("text/html"))
            throw http::Error("a web page came in its place", "web-page");  // nothing else would tell
        if (entry.size && file_.size() != *entry.size)
            return fail(fmt::format("it has {} bytes instead of {}", file_.size(), *entry.size), true);
        auto [sha1, file, etag] = file_.finish();
        if (entry.sha1 && sha1 != *entry.sha1) return fail("its SHA-1 is " + sha1 + " instead of " + *entry.sha1, true);
        // Whoever looks for the file again sees by its size whether a power cut spoiled it.
        file.commit(entry.size ? base::Flush::no : base::Flush::yes);
        if (entry.cached) remember(entry.file, entry.url, file_.size(), sha1, head_);
    }

    void fail(std::string reason, bool passing, std::string_view code = {}) {
        error = {entry.url, entry.file, head_.ok() ? 0 : head_.status, std::move(reason), code};
        is_passing_ = passing;
    }

    http::Response head_;
    bool is_passing_ = false;
    bool has_copy_ = false;  // the cache's, in order
    http::IncomingFile file_{entry.file, base::DigestKind::sha1};
};

// A batch on its way. When a transfer ends, the HTTP thread begins the next and the writers bring the file into place;
// the caller's thread only reports.
class Run {
public:
    Run(const std::deque<Entry>& entries, const std::stop_token& stop)
        : entries_(entries), stop_(stop), writers_(std::min(entries.size(), most_writers)) {
        std::uint64_t total_size = 0;
        for (const Entry& entry : entries) total_size += entry.size.value_or(0);
        progress_ = {0, saturated(entries.size()), 0, saturated(total_size)};
    }

    ~Run() {
        stop_.end();
        std::unique_lock lock(mutex_);
        ended_.wait(lock, [&] { return unsettled_ == 0; });
    }

    std::vector<EntryError> run(const OnProgress& on_progress) {
        std::unique_lock lock(mutex_);
        begin_more();
        for (bool ended = false; !ended;) {
            // Waking this thread for each of thousands of files would slow them down.
            ended = ended_.wait_for(lock, std::chrono::milliseconds(50), [&] { return is_over(); });
            begin_retries();
            begin_more();
            const std::vector<const Entry*> done = std::exchange(done_, {});
            lock.unlock();
            for (const Entry* entry : done) report(*entry, on_progress);
            lock.lock();
        }
        if (stop_.token().stop_requested()) throw base::Cancelled();
        std::vector<EntryError> errors;
        for (auto& [number, error] : errors_) errors.push_back(std::move(error));
        return errors;
    }

private:
    void report(const Entry& entry, const OnProgress& on_progress) {
        ++progress_.count;
        done_size_ += entry.size.value_or(0);
        progress_.size = saturated(done_size_);
        if (on_progress) on_progress(progress_);
    }

    // The functions below are called with the lock held.

    void begin_more() {
        while (under_way_ < most_at_once && unsettled_ < most_unwritten && next_ < entries_.size() && goes_on() &&
               quiet_until_ <= Clock::now())
            begin(next_++, 0);
    }

    bool goes_on() const { return errors_.empty() && !stop_.token().stop_requested(); }
    bool is_over() const { return unsettled_ == 0 && (!goes_on() || (retries_.empty() && next_ == entries_.size())); }

    void retry(const Transfer& failed) {
        const auto now = Clock::now();
        quiet_until_ = std::max(quiet_until_, now + failed.asked_pause());
        const auto own_pause = failed.entry.pause * (1 << (2 * std::min(failed.tries_before, 8u)));
        retries_.emplace(std::max(quiet_until_, now + own_pause), Retry{failed.number, failed.tries_before + 1});
    }

    void begin_retries() {
        while (!retries_.empty() && retries_.begin()->first <= Clock::now() && goes_on()) {
            const Retry retry = retries_.extract(retries_.begin()).mapped();
            begin(retry.number, retry.tries_before);
        }
    }

    void begin(std::size_t number, unsigned tries_before) {
        auto owned = std::make_unique<Transfer>(entries_[number], number, tries_before);
        Transfer* const transfer = owned.get();
        http::Stream stream;
        stream.head = [transfer](const http::Response& head) { transfer->begin(head); };
        stream.bytes = [transfer](std::string_view bytes) { transfer->add(bytes); };
        stream.done = [this, transfer](std::exception_ptr failure) {
            const std::lock_guard lock(mutex_);  // held to the end, since the last writer ends it all
            --under_way_;
            begin_more();
            writers_.post([this, transfer, failure] {
                transfer->finish(failure);
                settle(std::unique_ptr<Transfer>(transfer));
            });
        };
        http::start(transfer->request(), std::move(stream), stop_.token());
        owned.release();  // until it is settled
        ++under_way_;
        ++unsettled_;
    }

    void settle(std::unique_ptr<Transfer> transfer) {
        const std::lock_guard lock(mutex_);
        --unsettled_;
        if (!transfer->error) done_.push_back(&transfer->entry);
        else if (transfer->worth_retrying()) retry(*transfer);
        else errors_.emplace(transfer->number, *std::move(transfer->error));
        begin_more();
        if (is_over()) ended_.notify_one();
    }

    const std::deque<Entry>& entries_;
    Progress progress_ = {};
    std::uint64_t done_size_ = 0;

    std::mutex mutex_;
    std::condition_variable ended_;
    std::size_t next_ = 0;
    std::size_t under_way_ = 0, unsettled_ = 0;  // the latter with those whose files are not in place yet
    std::vector<const Entry*> done_;             // not reported yet
    std::map<std::size_t, EntryError> errors_;

    struct Retry {
        std::size_t number;
        unsigned tries_before;
    };
    std::multimap<Clock::time_point, Retry> retries_;  // by when they are due
    Clock::time_point quiet_until_ = {};               // a server asked for it

    base::StopScope stop_;
    base::Workers writers_;
};

}  // namespace

Entry& Batch::push(std::string url, std::filesystem::path file) {
    return entries_.emplace_back(Entry{.url = std::move(url), .file = std::move(file)});
}

Entry& Batch::push_cached(std::string url) {
    std::filesystem::path file = cache_file(url);
    Entry& entry = push(std::move(url), std::move(file));
    entry.cached = true;
    return entry;
}

std::vector<EntryError> Batch::download(const OnProgress& on_progress, std::stop_token stop) const {
    std::set<std::filesystem::path> folders;
    for (const Entry& entry : entries_)
        if (!entry.cached) folders.insert(entry.file.parent_path());
    for (const auto& folder : folders) base::remove_leftovers(folder);  // this may be what a killed process began
    return Run(entries_, stop).run(on_progress);
}

}  // namespace tillvane::download
