#include "desktop/window/bridge.h"

#include "desktop/window/main_thread.h"
#include "desktop/window/page_files.h"
#include "desktop/window/page_scheme.h"

#include <memory>

namespace desktop {

namespace {

constexpr unsigned frame = 16;  // milliseconds; the page gets events no more often than it can draw

std::string text_at(JSCValue* list, guint index) {
    g_autoptr(JSCValue) item = jsc_value_object_get_property_at_index(list, index);
    g_autoptr(GBytes) bytes = jsc_value_to_string_as_bytes(item);
    gsize size = 0;
    const auto* text = static_cast<const char*>(g_bytes_get_data(bytes, &size));
    return {text, size};
}

// The promise of one call in the page. Used on the window's thread only. It keeps nothing of the page's JavaScript,
// which WebKit may drop long before the answer: so every answer goes back as the text of an error, which needs none.
class Promise {
public:
    explicit Promise(WebKitScriptMessageReply* reply) : reply_(webkit_script_message_reply_ref(reply)) {}
    Promise(const Promise&) = delete;
    Promise& operator=(const Promise&) = delete;
    ~Promise() { webkit_script_message_reply_unref(reply_); }

    // A list of the result alone, or of what failed and its code.
    void settle(const Outcome& outcome) {
        const std::string text =
            outcome.ok ? "[" + outcome.text + "]" : json::to_text(std::array{outcome.text, std::string(outcome.code)});
        webkit_script_message_reply_return_error_message(reply_, text.c_str());
    }

private:
    WebKitScriptMessageReply* reply_;
};

}  // namespace

bool is_page(std::string_view address) { return address.substr(0, address.find('#')) == page_address; }

Bridge::Bridge(Dispatcher& dispatcher, Events& events) : dispatcher_(dispatcher), events_(events) {}

void Bridge::install(WebKitUserContentManager* manager) {
    const char* const pages[] = {"page://launcher/*", nullptr};
    WebKitUserScript* script = webkit_user_script_new(bridge_script(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                                      WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, pages, nullptr);
    webkit_user_content_manager_add_script(manager, script);
    webkit_user_script_unref(script);

    const auto received =
        +[](WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply, gpointer self) {
            static_cast<Bridge*>(self)->receive(message, reply);
            return TRUE;
        };
    g_signal_connect(manager, "script-message-with-reply-received::native", G_CALLBACK(received), this);
    webkit_user_content_manager_register_script_message_handler_with_reply(manager, "native", nullptr);
}

void Bridge::connect(WebKitWebView* view) {
    g_set_weak_pointer(&view_, view);
    events_.on_added([this] { on_main_thread([this] { send_events(); }); });
}

void Bridge::receive(JSCValue* message, WebKitScriptMessageReply* reply) {
    // Whoever lets go of it last, it is released on this thread.
    const std::shared_ptr<Promise> promise(new Promise(reply),
                                           [](Promise* last) { on_main_thread([last] { delete last; }); });
    const char* address = view_ ? webkit_web_view_get_uri(view_) : nullptr;
    if (!address || !is_page(address) || !jsc_value_is_array(message))
        return promise->settle({false, "only the launcher's own page may call it"});
    dispatcher_.call(text_at(message, 0), text_at(message, 1), [promise](Outcome outcome) {
        on_main_thread([promise, outcome = std::move(outcome)] { promise->settle(outcome); });
    });
}

void Bridge::send_events() {
    if (sending_ || !view_) return;
    const std::string batch = events_.take();
    if (batch.empty()) return;
    sending_ = true;
    GVariantBuilder arguments;
    g_variant_builder_init(&arguments, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&arguments, "{sv}", "batch", g_variant_new_string(batch.c_str()));
    const auto sent = [](GObject*, GAsyncResult*, gpointer self) {
        on_main_thread_after(frame, [bridge = static_cast<Bridge*>(self)] {
            bridge->sending_ = false;
            bridge->send_events();
        });
    };
    webkit_web_view_call_async_javascript_function(view_, "receiveNativeEvents(batch)", -1,
                                                   g_variant_builder_end(&arguments), nullptr, nullptr, nullptr, sent,
                                                   this);
}

}  // namespace desktop
