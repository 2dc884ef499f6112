// The least that shows a page of its own in a WebKitGTK window and answers its calls: what the launcher is measured
// against. Prints a line when the page calls.
#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <cstdio>
#include <filesystem>

namespace {

// Starting the application builds one window, whose web view loads an address of the custom scheme
// "page". WebKit asks serve for it and gets this constant; the script in it posts a message, which
// ready answers and reports on stdout. So the printed line proves the whole way from the window to
// the page's script and back.
constexpr char page[] = R"(<!doctype html>
<title>Bare window</title>
<p>Nothing else
<script type="module">await window.webkit.messageHandlers.native.postMessage('ready')</script>)";

void serve(WebKitURISchemeRequest* request, gpointer) {
    // The stream reads the array in place and frees nothing, which works because the page is
    // static. The size leaves out the zero that ends the literal.
    g_autoptr(GInputStream) stream = g_memory_input_stream_new_from_data(page, sizeof page - 1, nullptr);
    webkit_uri_scheme_request_finish(request, stream, sizeof page - 1, "text/html");
}

gboolean ready(WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply, gpointer) {
    // Sends the message itself back, which settles the promise that the page awaits.
    webkit_script_message_reply_return_value(reply, message);
    std::puts("the page is ready");
    // The program keeps running, so a reader at the other end of a pipe would otherwise not see
    // the line.
    std::fflush(stdout);
    return TRUE;
}

void show(GtkApplication* application, gpointer folder) {
    // Null when the program got no argument; WebKit then uses its default folders.
    const auto* data = static_cast<const char*>(folder);
    WebKitWebsiteDataManager* storage =
        webkit_website_data_manager_new("base-data-directory", data, "base-cache-directory", data, nullptr);
    WebKitWebContext* context = webkit_web_context_new_with_website_data_manager(storage);
    webkit_web_context_set_cache_model(context, WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
    // Has to come before the load below, which could not resolve the address otherwise.
    webkit_web_context_register_uri_scheme(context, "page", serve, nullptr, nullptr);
    webkit_security_manager_register_uri_scheme_as_secure(webkit_web_context_get_security_manager(context), "page");
    webkit_security_manager_register_uri_scheme_as_cors_enabled(webkit_web_context_get_security_manager(context),
                                                                "page");
    WebKitUserContentManager* manager = webkit_user_content_manager_new();
    // Connected before the handler is registered, so that no message can be missed. The name after
    // the colons must be the one registered and the one that the page's script uses.
    g_signal_connect(manager, "script-message-with-reply-received::native", G_CALLBACK(ready), nullptr);
    webkit_user_content_manager_register_script_message_handler_with_reply(manager, "native", nullptr);
    // Both properties can be set only at construction.
    auto* view = GTK_WIDGET(
        g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager", manager, nullptr));
    if (!std::filesystem::exists("/dev/dri"))  // as the launcher does
        webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(WEBKIT_WEB_VIEW(view)),
                                                         WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    GtkWidget* window = gtk_application_window_new(application);
    gtk_window_set_default_size(GTK_WINDOW(window), 1200, 780);
    gtk_container_add(GTK_CONTAINER(window), view);
    webkit_web_view_load_uri(WEBKIT_WEB_VIEW(view), "page://bare/");
    gtk_widget_show_all(window);
}

}  // namespace

int main(int, char** argv) {
    GtkApplication* application = gtk_application_new("org.vornick.Bare", G_APPLICATION_DEFAULT_FLAGS);
    g_signal_connect(application, "activate", G_CALLBACK(show), argv[1]);
    // Passes a count of 1 to hide the folder from GApplication, which would take it for a file to
    // open and refuse it.
    return g_application_run(G_APPLICATION(application), 1, argv);
}
