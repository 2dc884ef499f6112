// The page's side of window.native: its calls go to the dispatcher, the launcher's events to the page.
#pragma once

#include "desktop/dispatcher.h"
#include "desktop/events.h"

#include <webkit2/webkit2.h>

namespace desktop {

class Bridge {
public:
    Bridge(Dispatcher&, Events&);

    // Once each, in this order: the first before the view exists.
    void install(WebKitUserContentManager*);
    void connect(WebKitWebView*);

private:
    void receive(JSCValue* message, WebKitScriptMessageReply*);
    void send_events();

    Dispatcher& dispatcher_;
    Events& events_;
    WebKitWebView* view_ = nullptr;  // again once it is gone: events go on until the launcher has ended
    bool sending_ = false;           // the page has not taken the last events yet
};

// Whether an address is that of the page itself, with or without a fragment.
bool is_page(std::string_view address);

}  // namespace desktop
