#include "desktop/window/sign_in_window.h"

#include "base/descriptor.h"
#include "base/file.h"
#include "base/folders.h"
#include "base/services.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/web_view.h"

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <filesystem>
#include <memory>
#include <optional>
#include <string_view>
#include <system_error>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace desktop {

namespace fs = std::filesystem;

namespace {

GtkWidget* window = nullptr;
// Stays when the window has closed: only through it can WebKit's process be told to forget what it still has in memory.
WebKitWebContext* context = nullptr;

// The page builds its form by itself, so the field may appear late.
constexpr std::string_view enter_code = R"(
const find = (...selectors) => selectors.map((s) => document.querySelector(s)).find((found) => found)
let tries = 0
const timer = setInterval(() => {
  const field = find('#otc', 'input[name="otc"]', 'input[type="tel"]')
  const submit = find('#idSIButton9', 'input[type="submit"]', 'button[type="submit"]')
  if (field && submit) {
    field.value = code
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
    setTimeout(() => submit.click(), 400)
  }
  if ((field && submit) || ++tries > 60) clearInterval(timer)
}, 250)
)";

std::optional<fs::path> data_folder() {
    const auto cache = base::cache_home();
    if (!cache) return std::nullopt;
    return *cache / base::service("application-id") / "ms-login-webview";
}

// Whoever reads the cookies is signed in. WebKit would make the file readable for all.
void keep_private(const fs::path& folder) {
    base::create_folders(folder);
    fs::permissions(folder, fs::perms::owner_all);
    const fs::path cookies = folder / "cookies";
    const base::Descriptor file(::open(cookies.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
    if (file.get() < 0) throw base::FileError(cookies, {errno, std::generic_category()});
    ::fchmod(file.get(), 0600);
}

std::optional<fs::path> private_folder() {
    const auto folder = data_folder();
    try {
        if (folder) keep_private(*folder);
        return folder;
    } catch (const std::system_error&) { return std::nullopt; }
}

WebKitWebContext* make_context() {
    const auto folder = private_folder();
    g_autoptr(WebKitWebsiteDataManager) storage =
        folder ? webkit_website_data_manager_new("base-data-directory", folder->c_str(), "base-cache-directory",
                                                 folder->c_str(), nullptr)
               : webkit_website_data_manager_new_ephemeral();
    WebKitWebContext* made = make_web_context(storage);
    if (folder) {
        WebKitCookieManager* cookies = webkit_web_context_get_cookie_manager(made);
        webkit_cookie_manager_set_persistent_storage(cookies, (*folder / "cookies").c_str(),
                                                     WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
    }
    return made;
}

// Only the first page is the one that asks for the code: a later one may ask for a code of the user's own.
void enter_code_on_first_page(WebKitWebView* view, const std::string& code) {
    const auto loaded = +[](WebKitWebView* self, WebKitLoadEvent event, gpointer own) {
        if (event != WEBKIT_LOAD_FINISHED) return;
        GVariantDict arguments;
        g_variant_dict_init(&arguments, nullptr);
        g_variant_dict_insert(&arguments, "code", "s", static_cast<std::string*>(own)->c_str());
        // In a world of its own, where the page's scripts neither see nor change anything.
        webkit_web_view_call_async_javascript_function(self, enter_code.data(), static_cast<gssize>(enter_code.size()),
                                                       g_variant_dict_end(&arguments), "sign-in", nullptr, nullptr,
                                                       nullptr, nullptr);
        g_signal_handlers_disconnect_by_data(self, own);
    };
    const auto forget = +[](gpointer own, GClosure*) { delete static_cast<std::string*>(own); };
    g_signal_connect_data(view, "load-changed", G_CALLBACK(loaded), new std::string(code), forget, GConnectFlags(0));
}

// WebKit's process goes on writing there for a while.
void remove_folder(const Forgotten& done, int tries = 50) {
    std::error_code error;
    if (const auto folder = data_folder(); folder && !context) fs::remove_all(*folder, error);
    if (!error || tries == 0) return done(error ? error.message() : "");
    on_main_thread_after(100, [=] { remove_folder(done, tries - 1); });
}

}  // namespace

void open_sign_in_window(const std::string& address, const std::string& code) {
    close_sign_in_window();
    g_autofree char* scheme = g_uri_parse_scheme(address.c_str());
    if (g_strcmp0(scheme, "https") != 0 && g_strcmp0(scheme, "http") != 0) return;

    if (!context) context = make_context();
    auto* view = WEBKIT_WEB_VIEW(webkit_web_view_new_with_context(context));
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(window), "Sign in to Microsoft");
    gtk_window_set_default_size(GTK_WINDOW(window), 480, 720);
    gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
    gtk_widget_set_size_request(GTK_WIDGET(view), 380, 560);
    gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
    g_signal_connect(window, "destroy", G_CALLBACK(+[](GtkWidget* self) {
                         if (self == window) window = nullptr;
                     }),
                     nullptr);
    enter_code_on_first_page(view, code);
    webkit_web_view_load_uri(view, address.c_str());
    gtk_widget_show_all(window);
}

void close_sign_in_window() {
    if (window) gtk_widget_destroy(window);
}

void forget_sign_ins(Forgotten done) {
    if (!context) return remove_folder(done);
    const auto cleared = +[](GObject* storage, GAsyncResult* result, gpointer own) {
        const std::unique_ptr<Forgotten> answer(static_cast<Forgotten*>(own));
        g_autoptr(GError) error = nullptr;
        webkit_website_data_manager_clear_finish(WEBKIT_WEBSITE_DATA_MANAGER(storage), result, &error);
        if (error || window) return (*answer)(error ? error->message : "");
        g_clear_object(&context);
        remove_folder(*answer);
    };
    // What else there is goes with the folder, in far less time.
    constexpr auto in_memory = static_cast<WebKitWebsiteDataTypes>(
        WEBKIT_WEBSITE_DATA_COOKIES | WEBKIT_WEBSITE_DATA_LOCAL_STORAGE | WEBKIT_WEBSITE_DATA_SESSION_STORAGE);
    webkit_website_data_manager_clear(webkit_web_context_get_website_data_manager(context),
                                      window ? WEBKIT_WEBSITE_DATA_ALL : in_memory, 0, nullptr, cleared,
                                      new Forgotten(std::move(done)));
}

}  // namespace desktop
