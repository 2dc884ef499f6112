/*
 * Scans XML for the text of "version" elements without building a tree or copying anything. next()
 * asks take() for one token after another; take() cuts each off the front of `rest_` and leaves a
 * name or text in `value_`. `in_tag_` carries over between calls that the scan stands behind a
 * tag's name, where attributes or the end of the tag follow. stop() empties `rest_`, so that the
 * scan stays ended.
 */
#include "tillvane/maven/metadata.h"

#include <algorithm>

namespace tillvane::maven {

static constexpr std::string_view blanks = " \t\r\n";

MetadataParser::MetadataParser(std::string_view document) : rest_(document) {
    if (rest_.starts_with("\xEF\xBB\xBF")) rest_.remove_prefix(3);
}

std::optional<std::string_view> MetadataParser::next() {
    // Starts as false on each call, so after a version is returned, the rest of its element is
    // passed over: "1<!-- x -->9" yields "1" and never "9".
    bool inside = false;
    while (true) {
        switch (take()) {
            case Token::end: return std::nullopt;
            case Token::open:
                if (!inside && value_ == "version") inside = true;
                else if (inside) stop();
                break;
            case Token::close:
                if (inside && value_ != "version") stop();
                inside = false;
                break;
            case Token::empty_end:
                // "<version/>" arrives as an open token and then this one, which ends the scan;
                // other empty elements are harmless.
                if (inside) stop();
                break;
            case Token::text:
                if (inside) return value_;
                break;
            case Token::other: break;
        }
    }
}

MetadataParser::Token MetadataParser::stop() {
    rest_ = {};
    in_tag_ = false;
    return Token::end;
}

MetadataParser::Token MetadataParser::skip_past(std::string_view end) {
    const std::size_t at = rest_.find(end);
    if (at == rest_.npos) return stop();
    rest_.remove_prefix(at + end.size());
    return Token::other;
}

MetadataParser::Token MetadataParser::take() {
    if (in_tag_) {
        // find_first_not_of gives npos when only blanks are left, and remove_prefix must not go
        // beyond the end.
        rest_.remove_prefix(std::min(rest_.find_first_not_of(blanks), rest_.size()));
        if (rest_.starts_with('>') || rest_.starts_with("/>")) {
            const bool empty = rest_.front() == '/';
            rest_.remove_prefix(empty ? 2 : 1);
            in_tag_ = false;
            return empty ? Token::empty_end : Token::other;
        }
        // An attribute, whose value may hold a ">".
        const std::size_t quote = rest_.find_first_of("\"'<>");
        // A bracket before any quote means an attribute without a quoted value, as in "<version
        // a>", and ends the scan.
        if (quote == rest_.npos || rest_[quote] == '<' || rest_[quote] == '>') return stop();
        const char mark = rest_[quote];
        rest_.remove_prefix(quote + 1);
        return skip_past({&mark, 1});
    }
    if (rest_.empty()) return Token::end;
    // Comments and CDATA must be tried before the plain "<!", which would end at the first ">"
    // inside them.
    if (rest_.starts_with("<!--")) return skip_past("-->");
    if (rest_.starts_with("<![CDATA[")) return skip_past("]]>");
    if (rest_.starts_with("<?")) return skip_past("?>");
    if (rest_.starts_with("<!")) return skip_past(">");

    if (rest_.front() != '<') {
        const std::size_t end = rest_.find('<');
        if (end == rest_.npos) return stop();  // cut off: the text may lack its end
        value_ = rest_.substr(0, end);
        rest_.remove_prefix(end);
        return Token::text;
    }
    const bool closes = rest_.starts_with("</");
    rest_.remove_prefix(closes ? 2 : 1);
    const std::size_t end = rest_.find_first_of(" \t\r\n/><");
    if (end == 0 || end == rest_.npos || rest_[end] == '<') return stop();
    value_ = rest_.substr(0, end);
    rest_.remove_prefix(end);
    // skip_past leaves `value_` alone, so next() still finds the closing tag's name there.
    if (closes) return skip_past(">") == Token::end ? Token::end : Token::close;
    in_tag_ = true;
    return Token::open;
}

}  // namespace tillvane::maven
