#include "Vornick-core/launch/log_upload.h"

#include "Vornick-core/error.h"
#include "Vornick-core/remote.h"
#include "base/http.h"
#include "base/json_rows.h"
#include "base/services.h"
#include "base/text.h"

namespace Vornick_core {
namespace {

struct LogPasteResponse {
    bool success = false;
    LogUpload upload;
    std::optional<std::string> error;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&LogPasteResponse::success>("success"),
            json::merged<&LogPasteResponse::upload>(),
            json::if_readable<&LogPasteResponse::error>("error"),
        };
        return {"LogPasteResponse", fields};
    }
};

constexpr std::string_view stars = "*****";

void replace_all(std::string& text, std::string_view what) {
    for (std::size_t at = 0; !what.empty() && (at = text.find(what, at)) != std::string::npos; at += stars.size())
        text.replace(at, what.size(), stars);
}

bool in_token(char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-' || c == '_' ||
           c == '.';
}

// The service cuts a longer text at its end, and refuses a longer form.
constexpr std::size_t longest_text = 10 << 20, longest_form = 19 << 20;
constexpr int most_lines = 25'000;

// The last lines that fit, with room for three bytes in the form for whatever is no letter or digit.
std::string_view last_lines(std::string_view log) {
    std::size_t start = log.size(), form = 0;
    for (int line_ends = 0; start > 0; --start) {
        const char c = log[start - 1];
        form += in_token(c) || c == ' ' ? 1 : 3;
        line_ends += c == '\n';
        if (form > longest_form || log.size() - start == longest_text || line_ends == most_lines) break;
    }
    if (start == 0) return log;
    const std::size_t line_end = log.find('\n', start - 1);
    if (line_end < log.size() - 1) return log.substr(line_end + 1);
    while (start < log.size() && base::continues_letter(log[start]))
        ++start;  // one endless line begins with a whole letter
    return log.substr(start);
}

}  // namespace

json::Fields LogUpload::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&LogUpload::id>("id"),
        json::if_readable<&LogUpload::url>("url"),
        json::if_readable<&LogUpload::raw>("raw"),
        json::if_readable<&LogUpload::shortened>("shortened"),
    };
    return {"LogUpload", fields};
}

std::vector<std::string_view> find_tokens(std::string_view text) {
    // The text may hold an older token than the stored one, and that one may still be good. All of them are JSON Web
    // Tokens: {"... in base64, and two dots.
    std::vector<std::string_view> out;
    for (std::size_t at = 0; (at = text.find("eyJ", at)) != text.npos;) {
        const std::size_t start = at;
        int dots = 0;
        while (at < text.size() && in_token(text[at])) dots += text[at++] == '.';
        const std::string_view found = text.substr(start, at - start);
        // "MonkeyJungle.entity.Monkey" has all that, but no second {"...
        const bool in_name = start > 0 && in_token(text[start - 1]) && found.find(".eyJ") == found.npos;
        if (dots >= 2 && !in_name) out.push_back(found);
    }
    return out;
}

std::string mask_tokens(std::string_view log, const std::vector<std::string>& secrets) {
    std::string masked;
    masked.reserve(log.size());
    const char* rest = log.begin();
    for (const std::string_view token : find_tokens(log)) {
        masked.append(rest, token.begin()) += stars;
        rest = token.end();
    }
    masked.append(rest, log.end());
    for (const std::string& secret : secrets) replace_all(masked, secret);
    return masked;
}

LogUpload upload_log(const fs::path& file, const Accounts& accounts, std::stop_token stop) {
    if (!fs::exists(file))
        throw CoreError(IoError(file, std::make_error_code(std::errc::no_such_file_or_directory)).what(), "no-log");
    const std::string log = with_io_errors([&] { return base::read_file(file); });
    if (!base::is_utf8(log)) throw IoError(file, "stream did not contain valid UTF-8");
    const std::string masked = mask_tokens(log, accounts.tokens());
    const std::string_view sent = last_lines(masked);

    http::Response reply;
    try {
        http::Request request = remote_request(base::service("log-paste") + "/1/log");
        request.method = "POST";
        request.total_limit = std::chrono::minutes(10);  // logs are long
        request.headers = {{"Content-Type", "application/x-www-form-urlencoded"}};
        request.body = http::form({{"content", std::string(sent)}});
        reply = http::send(request, stop);
    } catch (const http::Error& error) { throw RemoteError(error.what()); }

    // Only an answer of the service itself is JSON; a full or broken server in front of it sends a page.
    const std::string service = base::service("log-paste-name");
    LogPasteResponse answer;
    try {
        answer = json::from_text<LogPasteResponse>(reply.body);
    } catch (const json::Error&) {
        if (!reply.ok())
            throw RemoteError(service + " answered " + http::reason(reply.status), http::refusal_code(reply.status));
        throw RemoteError(service + " gave no readable answer");
    }
    if (!answer.success) throw RemoteError(answer.error.value_or(service + " upload failed"));
    answer.upload.shortened = sent.size() < masked.size();
    return answer.upload;
}

}  // namespace Vornick_core
