#include "tillvane/error.h"

namespace tillvane {

std::string quoted(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) {
        switch (c) {
            case '"': out += "\\\""; break;
            case '\\': out += "\\\\"; break;
            case '\n': out += "\\n"; break;
            case '\r': out += "\\r"; break;
            case '\t': out += "\\t"; break;
            default: out += c;
        }
    }
    return out + '"';
}

Internal::Internal(std::string_view error, std::string_view origin)
    : Error("Internal { error: " + quoted(error) + ", origin: " + quoted(origin) + " }") {}

}  // namespace tillvane
