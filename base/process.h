// Child processes, each in a process group of its own and without the launcher's open files.
#pragma once

#include <chrono>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include <sys/types.h>

namespace base {

struct Command {
    std::vector<std::string> arguments;  // the program first: a path, or a name looked up in PATH
    std::filesystem::path folder = {};
    std::map<std::string, std::optional<std::string>> environment = {};  // changes to the launcher's own; none removes
    std::string private_file = {};  // what the program finds in "/proc/self/fd/0", and no other user
};

// While one thread waits, others may ask or end the process.
class Process {
public:
    // What becomes of the child's output. `capture` gives a pipe for each stream; standard input is always empty.
    enum class Output { inherit, drop, capture };

    explicit Process(const Command&, Output = Output::inherit);  // throws std::system_error when it cannot be started
    Process(const Command&, int both_streams);                   // output and errors go to this descriptor
    explicit Process(pid_t running);                             // whoever started it
    Process(Process&&) noexcept;
    ~Process();  // leaves a running child alone

    pid_t id() const;
    int take_stdout();  // the caller closes it
    int take_stderr();
    int end_descriptor() const;  // readable once the child has ended

    int wait();  // the exit code; 128 + n after signal n, -1 for somebody else's child
    // Nothing when the time was up or the stop came first; the child goes on.
    std::optional<int> wait(std::stop_token);
    std::optional<int> wait_for(std::chrono::milliseconds, std::stop_token = {});
    void terminate();  // asks the whole group to end; nothing once the process has ended
    void kill();       // ends the whole group; likewise

private:
    struct Child;
    std::unique_ptr<Child> child_;
};

// Runs to the end, killing the group on a stop request (then throws Cancelled) or after `limit`. Output of processes
// that it leaves behind is not waited for.
struct Finished {
    int code = 0;
    std::string out, err;
    bool timed_out = false;
};
Finished run(const Command&, std::stop_token = {}, std::optional<std::chrono::milliseconds> limit = {});

bool is_executable(const std::filesystem::path&);  // a file that may be run

// Whether a program that lies below the folder is running, whoever started it.
bool runs_from(const std::filesystem::path& folder);

// The programs of that name that run, whoever started them.
struct Running {
    pid_t id;
    std::filesystem::path folder;  // in which it works
};
std::vector<Running> find_running(std::string_view program);

// A text typed by the user, as the shell would run it.
Command shell_command(std::string text);

}  // namespace base
