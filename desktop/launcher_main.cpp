#include "desktop/application.h"
#include "desktop/help.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>

#include <malloc.h>

int main(int argc, char** argv) {
    const std::string_view first = argc > 1 ? argv[1] : "";
    if (first == "help" || first == "-h" || first == "--help") {
        std::fputs(desktop::help_text().c_str(), stdout);
        return 0;
    }
    if (first == "version" || first == "-V" || first == "--version") {
        std::fputs(desktop::version_text().c_str(), stdout);
        return 0;
    }
    ::mallopt(M_ARENA_MAX, 4);  // dozens of threads mostly wait: each would keep memory of its own
    // Operations still under way end with the process: files are only ever replaced whole.
    std::_Exit(desktop::run(argc, argv));
}
