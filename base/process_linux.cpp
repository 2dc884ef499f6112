#include "base/process.h"

#include "base/cancelled.h"
#include "base/descriptor.h"

#include <algorithm>
#include <cerrno>
#include <functional>
#include <mutex>
#include <string_view>
#include <system_error>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

extern "C" {
#include <sys/pidfd.h>  // glibc 2.36 forgets to say so itself
}

namespace base {

namespace fs = std::filesystem;
namespace {

using Clock = std::chrono::steady_clock;

[[noreturn]] void fail(int code, const std::string& what) {
    throw std::system_error(code, std::generic_category(), what);
}

struct Pipe {
    Descriptor read, write;
};

Pipe make_pipe() {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) fail(errno, "pipe");
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

std::vector<std::string> environment_with(const std::map<std::string, std::optional<std::string>>& changes) {
    std::vector<std::string> out;
    for (char** variable = environ; *variable; ++variable) {
        const std::string_view text = *variable;
        if (!changes.contains(std::string(text.substr(0, text.find('='))))) out.emplace_back(text);
    }
    for (const auto& [name, value] : changes)
        if (value) out.push_back(name + "=" + *value);
    return out;
}

std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> out;
    for (std::string& text : texts) out.push_back(text.data());
    out.push_back(nullptr);
    return out;
}

// Has no name. Who opens it anew reads all of it; who reads on, as from standard input, is at its end.
Descriptor private_file(std::string_view text) {
    if (text.empty()) return Descriptor();
    Descriptor file(::memfd_create("private", MFD_CLOEXEC));
    if (::write(file.get(), text.data(), text.size()) != static_cast<ssize_t>(text.size())) fail(errno, "memory");
    return file;
}

// What posix_spawn is to do in the child before the program begins.
class Preparation {
public:
    Preparation() {
        posix_spawn_file_actions_init(&actions_);
        posix_spawnattr_init(&attributes_);
        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_setsigmask(&attributes_, &none);
        posix_spawnattr_setsigdefault(&attributes_, &all);
        posix_spawnattr_setpgroup(&attributes_, 0);
        posix_spawnattr_setflags(&attributes_, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETPGROUP);
        open_nothing(STDIN_FILENO, O_RDONLY);
    }
    ~Preparation() {
        posix_spawn_file_actions_destroy(&actions_);
        posix_spawnattr_destroy(&attributes_);
    }
    Preparation(const Preparation&) = delete;

    void open_nothing(int stream, int mode) {
        posix_spawn_file_actions_addopen(&actions_, stream, "/dev/null", mode, 0);
    }
    void connect(int stream, int to) { posix_spawn_file_actions_adddup2(&actions_, to, stream); }

    pid_t spawn(const Command& command) {
        if (!command.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions_, command.folder.c_str());
        const Descriptor file = private_file(command.private_file);
        if (file.get() >= 0) connect(STDIN_FILENO, file.get());
        posix_spawn_file_actions_addclosefrom_np(&actions_, STDERR_FILENO + 1);
        auto arguments = command.arguments, environment = environment_with(command.environment);
        pid_t id = -1;
        const int error = ::posix_spawnp(&id, arguments.at(0).c_str(), &actions_, &attributes_,
                                         pointers(arguments).data(), pointers(environment).data());
        if (error != 0) fail(error, arguments[0]);
        return id;
    }

private:
    posix_spawn_file_actions_t actions_;
    posix_spawnattr_t attributes_;
};

// Becomes readable on a stop request.
class StopSignal {
public:
    explicit StopSignal(const std::stop_token& stop)
        : event_(::eventfd(0, EFD_CLOEXEC)), on_stop_(stop, [this] { ::eventfd_write(event_.get(), 1); }) {}
    int get() const { return event_.get(); }

private:
    const Descriptor event_;
    const std::stop_callback<std::function<void()>> on_stop_;
};

int exit_code(int status) { return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status); }

// Milliseconds for poll(2), rounded up; -1 for ever.
int time_left(std::optional<Clock::time_point> end) {
    if (!end) return -1;
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(*end - Clock::now()).count();
    return static_cast<int>(std::clamp<std::int64_t>(left, 0, 1 << 30));
}

}  // namespace

struct Process::Child {
    explicit Child(pid_t id) : id(id), ended(::pidfd_open(id, 0)) {}

    const pid_t id;
    const Descriptor ended;  // readable once the child has ended
    Descriptor out, err;

    std::mutex mutex;  // the id stands for this child only until its end has been collected
    std::optional<int> code;

    std::optional<int> collect() {
        const std::lock_guard lock(mutex);
        int status = 0;
        if (code) return code;
        const pid_t found = ::waitpid(id, &status, WNOHANG);
        if (found == id) code = exit_code(status);
        else if (found < 0 && has_ended()) code = -1;  // somebody else's child
        return code;
    }

    void signal_group(int signal) {
        const std::lock_guard lock(mutex);
        if (!code && !has_ended() && ::kill(-id, signal) != 0) ::kill(id, signal);
    }

    bool has_ended() const {
        pollfd watched{ended.get(), POLLIN, 0};
        return ::poll(&watched, 1, 0) > 0;
    }

    // Also ends once `stop` is readable.
    std::optional<int> wait(std::optional<Clock::time_point> end, int stop = -1) {
        pollfd watched[] = {{ended.get(), POLLIN, 0}, {stop, POLLIN, 0}};
        for (;;) {
            const int ready = ::poll(watched, std::size(watched), time_left(end));
            if (ready < 0 && errno == EINTR) continue;
            const auto collected = collect();
            // A busy system shows the end a moment before it lets it be collected.
            if (collected || ready <= 0 || !watched[0].revents) return collected;
            std::this_thread::yield();
        }
    }
};

Process::Process(const Command& command, Output output) {
    Preparation preparation;
    Pipe out, err;
    if (output == Output::capture) {
        out = make_pipe();
        err = make_pipe();
        preparation.connect(STDOUT_FILENO, out.write.get());
        preparation.connect(STDERR_FILENO, err.write.get());
    } else if (output == Output::drop) {
        preparation.open_nothing(STDOUT_FILENO, O_WRONLY);
        preparation.open_nothing(STDERR_FILENO, O_WRONLY);
    }
    child_ = std::make_unique<Child>(preparation.spawn(command));
    child_->out = std::move(out.read);
    child_->err = std::move(err.read);
}

Process::Process(const Command& command, int both_streams) {
    Preparation preparation;
    preparation.connect(STDOUT_FILENO, both_streams);
    preparation.connect(STDERR_FILENO, both_streams);
    child_ = std::make_unique<Child>(preparation.spawn(command));
}

Process::Process(pid_t running) : child_(std::make_unique<Child>(running)) {
    if (child_->ended.get() < 0) fail(errno, "process " + std::to_string(running));
}

Process::Process(Process&&) noexcept = default;

Process::~Process() {
    if (!child_ || child_->collect()) return;
    // Somebody has to collect its end, or it stays in the system's list.
    std::thread([id = child_->id] { ::waitpid(id, nullptr, 0); }).detach();
}

pid_t Process::id() const { return child_->id; }
int Process::take_stdout() { return child_->out.release(); }
int Process::take_stderr() { return child_->err.release(); }
int Process::end_descriptor() const { return child_->ended.get(); }

int Process::wait() { return child_->wait(std::nullopt).value(); }
std::optional<int> Process::wait(std::stop_token stop) { return child_->wait(std::nullopt, StopSignal(stop).get()); }
std::optional<int> Process::wait_for(std::chrono::milliseconds time, std::stop_token stop) {
    return child_->wait(Clock::now() + time, StopSignal(stop).get());
}
void Process::terminate() { child_->signal_group(SIGTERM); }
void Process::kill() { child_->signal_group(SIGKILL); }

namespace {

// Takes what lies in the pipe, at most as much as a pipe holds; false at its end.
bool read_some(const Descriptor& pipe, std::string& out) {
    char bytes[65536];
    const ssize_t count = ::read(pipe.get(), bytes, sizeof bytes);
    if (count > 0) out.append(bytes, static_cast<std::size_t>(count));
    return count > 0 || (count < 0 && (errno == EINTR || errno == EAGAIN));
}

// Reads until the child has ended. False when `end` came first or `stop` became readable.
bool read_output(Process& process, const StopSignal& stop, std::optional<Clock::time_point> end, Finished& finished) {
    const Descriptor out(process.take_stdout()), err(process.take_stderr());
    for (const Descriptor* pipe : {&out, &err}) ::fcntl(pipe->get(), F_SETFL, O_NONBLOCK);
    pollfd watched[] = {
        {out.get(), POLLIN, 0}, {err.get(), POLLIN, 0}, {process.end_descriptor(), POLLIN, 0}, {stop.get(), POLLIN, 0}};
    for (;;) {
        const int ready = ::poll(watched, std::size(watched), time_left(end));
        if (ready < 0) continue;
        if (ready == 0 || watched[3].revents) return false;
        const bool ended = watched[2].revents;  // its last words may have come after the look at the pipes
        if ((ended || watched[0].revents) && !read_some(out, finished.out)) watched[0].fd = -1;
        if ((ended || watched[1].revents) && !read_some(err, finished.err)) watched[1].fd = -1;
        if (ended) return true;
    }
}

}  // namespace

Finished run(const Command& command, std::stop_token stop, std::optional<std::chrono::milliseconds> limit) {
    throw_if_cancelled(stop);
    std::optional<Clock::time_point> end;
    if (limit) end = Clock::now() + *limit;
    const StopSignal stopped(stop);

    Process process(command, Process::Output::capture);
    Finished finished;
    if (!read_output(process, stopped, end, finished)) {
        process.kill();
        finished.timed_out = true;
    }
    finished.code = process.wait();
    throw_if_cancelled(stop);
    return finished;
}

bool is_executable(const std::filesystem::path& path) {
    std::error_code error;
    return std::filesystem::is_regular_file(path, error) && ::access(path.c_str(), X_OK) == 0;
}

// Calls `found(process, its program)` for each process that the user may look into, until it answers true.
template <class Found>
static bool any_process(Found found) {
    std::error_code error;
    for (fs::directory_iterator process("/proc", error), end; !error && process != end; process.increment(error)) {
        std::error_code not_ours;
        const fs::path program = fs::read_symlink(process->path() / "exe", not_ours);
        if (!not_ours && found(process->path(), program)) return true;
    }
    return false;
}

bool runs_from(const fs::path& folder) {
    std::error_code error;
    const fs::path real = fs::canonical(folder, error);
    return !error && any_process([&](const fs::path&, const fs::path& program) {
        return program.native().starts_with(real.native() + '/');
    });
}

std::vector<Running> find_running(std::string_view name) {
    std::vector<Running> out;
    any_process([&](const fs::path& process, const fs::path& program) {
        std::error_code ended;
        if (program.filename() != name) return false;
        const fs::path folder = fs::read_symlink(process / "cwd", ended);
        if (!ended) out.push_back({std::stoi(process.filename()), folder});
        return false;
    });
    return out;
}

Command shell_command(std::string text) { return {{"/bin/sh", "-c", std::move(text)}}; }

}  // namespace base
