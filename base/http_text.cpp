#include "base/http.h"

#include "base/number.h"
#include "base/text.h"

#include <algorithm>
#include <ctime>

#include <curl/curl.h>

namespace http {
namespace {

constexpr std::string_view letters_and_digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

void encode(std::string_view text, std::string_view kept, std::string& out) {
    constexpr char digits[] = "0123456789ABCDEF";
    for (const unsigned char c : text) {
        if (letters_and_digits.find(static_cast<char>(c)) != std::string_view::npos ||
            kept.find(static_cast<char>(c)) != std::string_view::npos) {
            out += static_cast<char>(c);
        } else {
            out += {'%', digits[c >> 4], digits[c & 15]};
        }
    }
}

int hex_value(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

constexpr std::pair<int, std::string_view> reasons[] = {
    {100, "Continue"},
    {101, "Switching Protocols"},
    {102, "Processing"},
    {200, "OK"},
    {201, "Created"},
    {202, "Accepted"},
    {203, "Non Authoritative Information"},
    {204, "No Content"},
    {205, "Reset Content"},
    {206, "Partial Content"},
    {207, "Multi-Status"},
    {208, "Already Reported"},
    {226, "IM Used"},
    {300, "Multiple Choices"},
    {301, "Moved Permanently"},
    {302, "Found"},
    {303, "See Other"},
    {304, "Not Modified"},
    {305, "Use Proxy"},
    {307, "Temporary Redirect"},
    {308, "Permanent Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {402, "Payment Required"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {406, "Not Acceptable"},
    {407, "Proxy Authentication Required"},
    {408, "Request Timeout"},
    {409, "Conflict"},
    {410, "Gone"},
    {411, "Length Required"},
    {412, "Precondition Failed"},
    {413, "Payload Too Large"},
    {414, "URI Too Long"},
    {415, "Unsupported Media Type"},
    {416, "Range Not Satisfiable"},
    {417, "Expectation Failed"},
    {418, "I'm a teapot"},
    {421, "Misdirected Request"},
    {422, "Unprocessable Entity"},
    {423, "Locked"},
    {424, "Failed Dependency"},
    {426, "Upgrade Required"},
    {428, "Precondition Required"},
    {429, "Too Many Requests"},
    {431, "Request Header Fields Too Large"},
    {451, "Unavailable For Legal Reasons"},
    {500, "Internal Server Error"},
    {501, "Not Implemented"},
    {502, "Bad Gateway"},
    {503, "Service Unavailable"},
    {504, "Gateway Timeout"},
    {505, "HTTP Version Not Supported"},
    {506, "Variant Also Negotiates"},
    {507, "Insufficient Storage"},
    {508, "Loop Detected"},
    {510, "Not Extended"},
    {511, "Network Authentication Required"},
};

}  // namespace

std::optional<std::string> Response::header(std::string_view lower_case_name) const {
    for (const auto& [name, value] : headers)
        if (name == lower_case_name) return value;
    return std::nullopt;
}

std::string Response::etag() const { return header("etag").value_or(header("last-modified").value_or("")); }

std::optional<std::chrono::seconds> retry_after(const Response& response) {
    const auto text = response.header("retry-after");
    if (!text) return std::nullopt;
    if (const auto seconds = base::whole_number<std::uint32_t>(*text)) return std::chrono::seconds(*seconds);
    const std::time_t date = curl_getdate(text->c_str(), nullptr);
    if (date == -1) return std::nullopt;
    const std::time_t sent = curl_getdate(response.header("date").value_or("").c_str(), nullptr);
    const std::time_t now = sent == -1 ? std::time(nullptr) : sent;  // this computer's clock may be wrong
    return std::chrono::seconds(std::max<std::time_t>(date - now, 0));
}

bool is_web_address(std::string_view address) {
    const std::string start = base::ascii_lower(address.substr(0, 8));
    return start.starts_with("http://") || start == "https://";
}

std::string percent_encode(std::string_view text) {
    std::string out;
    encode(text, "-._~", out);
    return out;
}

std::string form(const std::vector<Header>& fields) {
    std::string out;
    for (const auto& [name, value] : fields) {
        if (!out.empty()) out += '&';
        const std::size_t begin = out.size();
        encode(name, "*-._ ", out);
        out += '=';
        encode(value, "*-._ ", out);
        std::replace(out.begin() + static_cast<std::ptrdiff_t>(begin), out.end(), ' ', '+');
    }
    return out;
}

std::string percent_decode(std::string_view text) {
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const int high = text[i] == '%' && i + 2 < text.size() ? hex_value(text[i + 1]) : -1;
        const int low = high < 0 ? -1 : hex_value(text[i + 2]);
        if (low < 0) {
            out += text[i];
        } else {
            out += static_cast<char>(high * 16 + low);
            i += 2;
        }
    }
    return out;
}

std::vector<Header> parse_form(std::string_view text) {
    std::vector<Header> fields;
    const auto decode = [](std::string_view part) {
        std::string plain(part);
        std::replace(plain.begin(), plain.end(), '+', ' ');
        return percent_decode(plain);
    };
    while (!text.empty()) {
        const std::string_view field = text.substr(0, text.find('&'));
        text.remove_prefix(std::min(text.size(), field.size() + 1));
        const std::size_t equals = std::min(field.find('='), field.size());
        if (!field.empty())
            fields.emplace_back(decode(field.substr(0, equals)),
                                decode(field.substr(std::min(field.size(), equals + 1))));
    }
    return fields;
}

std::string_view refusal_code(int status) {
    if (status == 401) return "unauthorized";
    if (status == 404 || status == 410) return "not-found";
    return status == 429 || status >= 500 ? "busy" : "";
}

std::string reason(int status) {
    const auto known = std::ranges::find(reasons, status, &std::pair<int, std::string_view>::first);
    const std::string_view text = known == std::end(reasons) ? "<unknown status code>" : known->second;
    return std::to_string(status) + " " + std::string(text);
}

}  // namespace http
