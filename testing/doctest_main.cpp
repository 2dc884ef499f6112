#include "base/file.h"

#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>

#include <cstdlib>

// Tests have a home folder of their own, and see neither the user's keyring nor a proxy.
int main(int count, char** arguments) {
    const base::PrivateFolder home(base::fs::temp_directory_path());
    ::setenv("HOME", home.path().c_str(), 1);
    for (const char* name : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR",
                             "VORNICK_SERVICES", "http_proxy", "https_proxy", "all_proxy", "HTTPS_PROXY", "ALL_PROXY"})
        ::unsetenv(name);
    ::setenv("DBUS_SESSION_BUS_ADDRESS", "", 1);
    return doctest::Context(count, arguments).run();
}
