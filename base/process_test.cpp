#include "base/process.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "testing/wait.h"

#include <doctest/doctest.h>

#include <system_error>
#include <thread>

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

using namespace std::literals;
using base::Process;

namespace {

bool exists(pid_t id) { return ::kill(id, 0) == 0; }

// A process that ended may stay listed until its parent, here the system's first process, collects it.
bool runs(pid_t id) {
    const auto status = base::read_file_if_present("/proc/" + std::to_string(id) + "/stat");
    return status && status->find(") Z ") == std::string::npos;
}

}  // namespace

TEST_CASE("output, exit code, folder and environment") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    ::setenv("BASE_TEST_GONE", "1", 1);
    base::Command command = base::shell_command("pwd; echo \"$ADDED$BASE_TEST_GONE\"; cat; echo wrong >&2; exit 3");
    command.folder = folder.path();
    command.environment = {{"ADDED", "a b"}, {"BASE_TEST_GONE", std::nullopt}};
    const base::Finished finished = base::run(command);
    CHECK(finished.code == 3);
    CHECK(finished.out == folder.path().string() + "\na b\n");
    CHECK(finished.err == "wrong\n");
    CHECK(base::run(base::shell_command("kill -9 $$")).code == 128 + SIGKILL);
    CHECK(base::run(base::shell_command("head -c 1000000 /dev/zero")).out.size() == 1'000'000);
}

TEST_CASE("a program that cannot be started is an error") {
    CHECK_THROWS_WITH_AS(Process({{"/no/such/program"}}), "/no/such/program: No such file or directory",
                         std::system_error);
    CHECK_THROWS_AS(Process({{"true"}, "/no/such/folder"}), std::system_error);
}

TEST_CASE("a child gets none of the launcher's files") {
    const int inheritable = ::open("/dev/null", O_RDONLY);
    const Process other(base::shell_command("sleep 60"), Process::Output::capture);
    CHECK(base::run(base::shell_command("ls /proc/$$/fd; exit")).out == "0\n1\n2\n");
    ::close(inheritable);
    ::kill(-other.id(), SIGKILL);
}

TEST_CASE("a stop request or a time limit ends the whole group") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const base::fs::path file = folder.path() / "id";
    const base::Command command = base::shell_command("sleep 60 & echo $! > '" + file.string() + ".new'; mv '" +
                                                      file.string() + ".new' '" + file.string() + "'; wait");
    const auto grandchild = [&] { return std::stoi(base::read_file(file)); };

    std::stop_source stop;
    std::jthread stopper([&] {
        testing::wait_until([&] { return base::fs::exists(file); });
        stop.request_stop();
    });
    CHECK_THROWS_AS(base::run(command, stop.get_token()), base::Cancelled);
    testing::wait_until([&] { return !runs(grandchild()); });

    const base::Finished finished = base::run(base::shell_command("echo begun; sleep 60"), {}, 200ms);
    CHECK(finished.timed_out);
    CHECK(finished.code == 128 + SIGKILL);
}

TEST_CASE("what a child leaves running is not waited for") {
    const base::Finished finished = base::run(base::shell_command("sleep 60 & echo $!"));
    CHECK(finished.code == 0);
    CHECK(!finished.timed_out);
    const pid_t left = std::stoi(finished.out);
    CHECK(runs(left));
    ::kill(left, SIGKILL);
}

TEST_CASE("both streams can go to one file, whole lines of each") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    base::PendingFile log(folder.path() / "log");
    const std::string line(200, 'x');
    const std::string lines = "for i in $(seq 2000); do echo " + line + "; done";
    CHECK(Process(base::shell_command("(" + lines + ") & (" + lines + ") >&2; wait"), log.descriptor()).wait() == 0);
    std::string expected;
    for (int i = 0; i < 4000; ++i) expected += line + '\n';
    CHECK((base::read_file(log.path()) == expected));
}

TEST_CASE("waiting ends on a stop request, and leaves the child alone") {
    Process process(base::shell_command("sleep 60"), Process::Output::drop);
    std::stop_source stop;
    std::jthread stopper([&] { stop.request_stop(); });
    CHECK(!process.wait(stop.get_token()));
    process.kill();
    CHECK(process.wait({}) == 128 + SIGKILL);
}

TEST_CASE("a child can be asked, ended and left alone") {
    pid_t left = 0;
    {
        Process process(base::shell_command("sleep 60"), Process::Output::drop);
        CHECK(!process.wait_for(1ms));
        std::jthread other([&] { process.terminate(); });
        CHECK(process.wait() == 128 + SIGTERM);
        left = Process(base::shell_command("sleep 60")).id();
    }
    CHECK(exists(left));
    ::kill(-left, SIGKILL);
    testing::wait_until([&] { return !exists(left); });  // collected, though nobody waits for it
}

TEST_CASE("it can be told whether a program of a folder runs") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    base::fs::copy_file("/bin/sleep", folder.path() / "sleep");
    CHECK(!base::runs_from(folder.path()));
    Process process({{folder.path() / "sleep", "60"}, folder.path()});
    CHECK(base::runs_from(folder.path()));
    process.kill();
    process.wait();
    CHECK(!base::runs_from(folder.path()));
}

TEST_CASE("a process that somebody else has started can be found, followed and ended") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    base::fs::copy_file("/bin/sleep", folder.path() / "my-sleep");
    Process shell(base::shell_command("cd '" + folder.path().string() + "'; ./my-sleep 60 & wait"));
    std::vector<base::Running> found;
    testing::wait_until([&] { return !(found = base::find_running("my-sleep")).empty(); });
    CHECK(found.size() == 1);
    CHECK(found[0].folder == base::fs::canonical(folder.path()));

    Process process(found[0].id);
    CHECK(!process.wait_for(1ms));
    process.terminate();
    CHECK(process.wait() == -1);
    CHECK(shell.wait() == 0);
    CHECK(base::find_running("my-sleep").empty());
}
