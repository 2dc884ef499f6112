#include "desktop/window/web_view.h"

#include "base/process.h"

#include <optional>

namespace desktop {

namespace {

void allow_automation(WebKitWebContext* context, WebKitWebView* view) {
    const auto started = +[](WebKitWebContext*, WebKitAutomationSession* session, gpointer shown) {
        const auto wanted = +[](WebKitAutomationSession*, gpointer own) { return static_cast<WebKitWebView*>(own); };
        g_signal_connect(session, "create-web-view", G_CALLBACK(wanted), shown);
    };
    g_signal_connect(context, "automation-started", G_CALLBACK(started), view);
}

// Called for every address that a link, a form, a script or a redirect leads to, in any frame.
gboolean decide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, gpointer) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
    WebKitNavigationAction* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const char* address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && is_page(address)) return FALSE;
    webkit_policy_decision_ignore(decision);
    return TRUE;
}

// WebKit ends the launcher when it cannot make its sandbox: without a session bus, and on systems that forbid it.
// The process answers 0 where it can.
std::optional<base::Process> try_sandbox() {
    if (!g_application_get_dbus_connection(g_application_get_default())) return {};
    try {
        return base::Process({{"bwrap", "--unshare-all", "--ro-bind", "/", "/", "true"}}, base::Process::Output::drop);
    } catch (const std::system_error&) { return {}; }
}

gboolean hide_context_menu(WebKitWebView*, WebKitContextMenu*, GdkEvent*, WebKitHitTestResult* hit, gpointer) {
    return !webkit_hit_test_result_context_is_editable(hit);
}

}  // namespace

WebKitWebContext* make_web_context(WebKitWebsiteDataManager* storage) {
    auto trial = try_sandbox();  // goes on meanwhile
    WebKitWebContext* context = webkit_web_context_new_with_website_data_manager(storage);
    webkit_web_context_set_sandbox_enabled(context, trial && trial->wait() == 0);
    webkit_web_context_set_cache_model(context, WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
    return context;
}

WebKitWebView* make_web_view(PageScheme& scheme, Bridge& bridge, const std::filesystem::path& data, bool automation) {
    g_autoptr(WebKitWebsiteDataManager) storage = webkit_website_data_manager_new(
        "base-data-directory", data.c_str(), "base-cache-directory", data.c_str(), nullptr);
    WebKitWebContext* context = make_web_context(storage);  // lives as long as the view
    webkit_web_context_set_automation_allowed(context, automation);
    scheme.serve(context);

    g_autoptr(WebKitUserContentManager) manager = webkit_user_content_manager_new();
    bridge.install(manager);
    auto* view =
        WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager", manager,
                                     "is-controlled-by-automation", static_cast<gboolean>(automation), nullptr));
    bridge.connect(view);
    if (automation) allow_automation(context, view);
    WebKitSettings* settings = webkit_web_view_get_settings(view);
    webkit_settings_set_enable_write_console_messages_to_stdout(settings, TRUE);
    webkit_settings_set_javascript_can_access_clipboard(settings,
                                                        TRUE);  // also when what to copy takes a moment to get
    // Without a graphics card WebKit would draw through an emulation of one, which is many times slower.
    if (!std::filesystem::exists("/dev/dri"))
        webkit_settings_set_hardware_acceleration_policy(settings, WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    g_signal_connect(view, "decide-policy", G_CALLBACK(decide), nullptr);
    g_signal_connect(view, "context-menu", G_CALLBACK(hide_context_menu), nullptr);
    return view;
}

}  // namespace desktop
