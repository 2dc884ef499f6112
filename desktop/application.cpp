#include "desktop/application.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launch/crash_reports.h"
#include "Vornick-core/packs/featured.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "base/folders.h"
#include "base/secrets.h"
#include "base/services.h"
#include "desktop/app_state.h"
#include "desktop/desktop_entry.h"
#include "desktop/end_signals.h"
#include "desktop/launch.h"
#include "desktop/window/backdrop.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/page_files.h"
#include "desktop/window/tray.h"
#include "desktop/window/window.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <stdexcept>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <glib-unix.h>
#include <langinfo.h>
#include <sys/file.h>
#include <unistd.h>

namespace desktop {

namespace fs = std::filesystem;

namespace {

constexpr int failed_start = 101;
constexpr int not_taken = 1;  // a start that came too late for the running launcher; GApplication's answer as well

fs::path program;
GtkWidget* failure = nullptr;  // the message that this launcher cannot start
bool is_handed_over = false;   // to the running launcher, whatever this start asks for

int fail(const std::string& message) {
    std::fprintf(stderr, "%s\n", message.c_str());
    return failed_start;
}

// Who started the launcher from a menu sees no terminal.
[[noreturn]] void end_start(const std::string& message) {
    const int code = fail(message);
    failure = gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR, GTK_BUTTONS_CLOSE,
                                     "Vornick Launcher cannot start");
    gtk_window_set_title(GTK_WINDOW(failure), "Vornick Launcher");
    gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(failure), "%s", message.c_str());
    gtk_dialog_run(GTK_DIALOG(failure));
    std::_Exit(code);  // else the window, if there is one by now, would keep the process running
}

// Keeps the data folder for this process. A launcher of the same session has been found over the bus before; this one
// runs in another session, or is about to end.
void lock_data(const fs::path& root) {
    const int file = ::open((root / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);  // stays open
    for (int tries = 0; ::flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; ++tries) {
        if (tries == 50) end_start("It is already running, in another session, with the data folder " + root.string());
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}

fs::path open_data_root() {
    try {
        const auto data = base::data_home();
        if (!data) throw Vornick_core::NoDataDir();
        const Vornick_core::Paths paths(*data / "VornickLauncher");
        paths.ensure_base();
        lock_data(paths.root());
        return paths.root();
    } catch (const Vornick_core::CoreError& error) { end_start("init launcher: " + std::string(error.what())); }
}

void seed_instances(Vornick_core::InstanceManager& instances) {
    try {
        Vornick_core::seed_featured(instances, Vornick_core::featured_packs());
    } catch (const Vornick_core::CoreError& error) { end_start("bootstrap: " + std::string(error.what())); }
}

GdkPixbuf* load_icon() {
    const auto logo = page_file("/Vornick-logo.png");
    g_autoptr(GdkPixbufLoader) loader = gdk_pixbuf_loader_new();
    gdk_pixbuf_loader_set_size(loader, 64, 64);
    gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(logo->data()), logo->size(), nullptr);
    gdk_pixbuf_loader_close(loader, nullptr);
    return GDK_PIXBUF(g_object_ref(gdk_pixbuf_loader_get_pixbuf(loader)));
}

// All that lives as long as the first start.
class Launcher {
public:
    Launcher(GtkApplication* application, bool automation)
        : state_{.launcher = {open_data_root()}}, window_(application, state_, settings().theme, automation),
          icon_(load_icon()), tray_(g_application_get_dbus_connection(G_APPLICATION(application)), icon_,
                                    "Vornick Launcher", [this] { window_.show(); },
                                    {{"Open Vornick", [this] { window_.show(); }},
                                     {"Hide to tray", [this] { window_.hide(); }},
                                     {},
                                     {"Quit", [this] { window_.quit(); }}}) {
        follow_dark_style(g_application_get_dbus_connection(G_APPLICATION(application)));
        seed_instances(state_.launcher.instances);
        quietly([this] {  // before any command works on instances
            Vornick_core::find_moved_packs(state_.launcher);
            Vornick_core::finish_installations(state_.launcher);
        });
        gtk_window_set_icon(window_.gtk(), icon_);
        window_.on_close([this] { return tray_.visible() && settings().close_to_tray; });
        state_.in_order.post([this] { follow_running_games(state_); });
        state_.side_by_side.post(base::open_keyring);
        state_.side_by_side.post([] { quietly(install_desktop_entry); });
        state_.side_by_side.post([this] {
            quietly([this] {  // of games that went on without the launcher
                for (const Vornick_core::Instance& instance : state_.launcher.instances.list().instances)
                    hide_tokens_in_reports(state_.launcher.paths, instance);
            });
        });
        state_.side_by_side.post([this] {
            quietly([this] {
                state_.launcher.instances.finish_removals();
                Vornick_core::remove_unused_packs(state_.launcher);
                Vornick_core::remove_leftovers(state_.launcher);
            });
        });
        state_.discord.allow(settings().discord_rpc);
    }

    void start(std::span<const std::string> arguments, const fs::path& folder) {
        if (auto input = read_startup(arguments, folder)) state_.startup_input.add(std::move(*input));
    }
    bool show(bool allowed) { return window_.show(allowed); }
    void close(Ending ending) { window_.quit(ending); }
    bool restarts() const { return window_.restarts(); }
    void end() { state_.background.quit(); }  // after the window has gone

private:
    Vornick_core::LauncherSettings settings() const {
        try {
            return state_.launcher.settings();
        } catch (const std::exception&) { return {}; }
    }
    // Housekeeping that fails keeps nobody from playing; the page tells of a folder that cannot be read.
    template <class Work>
    static void quietly(const Work& work) {
        try {
            work();
        } catch (const std::exception&) {}
    }

    AppState state_;
    Window window_;  // first, since the page loads while the rest is made
    GdkPixbuf* icon_;
    Tray tray_;
};

std::optional<Launcher> launcher;

// Whether the desktop allows this start to bring the window to the front. One from a terminal has no token for that.
bool may_take_focus(GApplicationCommandLine* line) {
    g_autoptr(GVariant) start = g_application_command_line_get_platform_data(line);
    return g_variant_lookup(start, "desktop-startup-id", "&s", nullptr);
}

// One start's arguments: the first one's own, or those of a later start that found this one running.
int command_line(GApplication* application, GApplicationCommandLine* line, gpointer automation) {
    int count = 0;
    g_auto(GStrv) raw = g_application_command_line_get_arguments(line, &count);
    const std::vector<std::string> arguments(raw, raw + count);
    if (failure) {
        gtk_window_present(GTK_WINDOW(failure));
        return failed_start;
    }
    try {
        if (launcher) {
            if (!launcher->show(may_take_focus(line))) return not_taken;
            launcher->start(arguments, g_application_command_line_get_cwd(line));
        } else {
            launcher.emplace(GTK_APPLICATION(application), *static_cast<bool*>(automation));
            launcher->start(arguments, {});
        }
        return 0;
    } catch (const std::exception& error) {
        const int code = fail(error.what());
        if (!launcher) std::_Exit(code);  // else the window that it has made so far would keep the process running
        return code;
    }
}

// The first request to end lets the page save what the user has typed. Nobody is there to be asked.
gboolean end_on_signal(gpointer) {
    static bool asked = false;
    if (launcher && !std::exchange(asked, true)) launcher->close({.asks = false});
    else g_application_quit(g_application_get_default());
    return G_SOURCE_CONTINUE;
}

void heed_end_signals() {
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) g_unix_signal_add(signal, end_on_signal, nullptr);
    std::thread([] {
        block_end_signals(false);  // as they are after a restart
        for (;;) ::pause();        // the one thread that they reach
    }).detach();
    block_end_signals(true);
}

// GTK ends the process by itself when there is no display; this says why, with the code of a failed start.
void (*gtk_startup)(GApplication*);
void startup(GApplication* application) {
    if (!gtk_init_check(nullptr, nullptr)) std::_Exit(fail("error while building Vornick Launcher: no display"));
    gtk_startup(application);
}

// Every argument belongs to the launcher's own commands: GTK would take some options out, such as --name. Registers as
// GTK would, but more than once: a running launcher that is about to end may leave without an answer.
gboolean leave_arguments(GApplication* application, char***, int*) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);  // it may hang
    while (!g_application_register(application, nullptr, nullptr) && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    is_handed_over = g_application_get_is_registered(application) && g_application_get_is_remote(application);
    return FALSE;
}

// File names are UTF-8: in archives, and for Java, which else finds none that has more than ASCII letters.
void ensure_utf8() {
    std::setlocale(LC_CTYPE, "");
    if (std::string_view(nl_langinfo(CODESET)) == "UTF-8") return;
    ::unsetenv("LC_ALL");  // it would overrule the next one
    ::setenv("LC_CTYPE", "C.UTF-8", 1);
}

}  // namespace

int run(int argc, char** argv) {
    heed_end_signals();
    program = fs::read_symlink("/proc/self/exe");
    ensure_utf8();  // GTK takes the locale from the environment
    bool automation = std::find(argv, argv + argc, std::string_view("--automation")) != argv + argc;
    const std::string id = base::service("application-id");
    g_set_prgname(id.c_str());  // by which desktops find the entry, and so name and icon, that belong to a window
    GtkApplication* application = gtk_application_new(id.c_str(), G_APPLICATION_HANDLES_COMMAND_LINE);
    GApplicationClass* functions = G_APPLICATION_GET_CLASS(application);
    gtk_startup = std::exchange(functions->startup, startup);
    functions->local_command_line = leave_arguments;
    g_signal_connect(application, "command-line", G_CALLBACK(command_line), &automation);
    const int code = g_application_run(G_APPLICATION(application), argc, argv);
    if (launcher) {
        launcher->end();
        if (!launcher->restarts()) return code;
        // With the same options, but without what the first start asked for.
        *std::find_if(argv + 1, argv + argc, [](const char* argument) { return *argument != '-'; }) = nullptr;
    } else if (!is_handed_over || code != not_taken) {
        return code;
    }
    execv(program.c_str(), argv);
    return fail("could not start again");
}

const fs::path& program_path() { return program; }

void restart() {
    on_main_thread([] { launcher->close({.restarts = true}); });
}

}  // namespace desktop
