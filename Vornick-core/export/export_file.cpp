/*
 * Chooses where exported files go and what they are called, and writes small documents there. A
 * name is first reduced to letters, digits and dashes, then joined to the folder and handed to
 * base::NewFile, which finds a free name and needs a commit at the end.
 */
#include "Vornick-core/export/export_file.h"

#include "Vornick-core/error.h"
#include "base/folders.h"
#include "base/text.h"

#include <algorithm>
#include <cstdint>

#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace Vornick_core {

fs::path export_folder(const Paths& paths) {
    const auto downloads = base::downloads();
    // With an error code, a downloads folder that cannot be examined counts as missing and does
    // not throw.
    std::error_code ignored;
    return downloads && fs::is_directory(*downloads, ignored) ? *downloads : paths.root();
}

std::string export_stem(std::string_view name, std::string_view otherwise) {
    std::string stem;
    const auto length = static_cast<std::int32_t>(name.size());
    // U8_NEXT moves `next` past one whole character, so begin to next are its bytes. Malformed
    // bytes give a negative value and become "-".
    for (std::int32_t begin = 0, next = 0; next < length; begin = next) {
        UChar32 character;
        U8_NEXT(name.data(), next, length, character);
        const bool keeps = character >= 0 && (u_hasBinaryProperty(character, UCHAR_ALPHABETIC) ||
                                              (U_GET_GC_MASK(character) & U_GC_N_MASK) != 0);
        if (keeps) stem += name.substr(begin, next - begin);
        else stem += '-';
    }
    // Without any other character the search gives npos, which is capped so that everything goes.
    stem.erase(0, std::min(stem.find_first_not_of('-'), stem.size()));
    // On an empty stem, npos + 1 wraps to 0, which is still a valid position.
    stem.erase(stem.find_last_not_of('-') + 1);
    return stem.empty() ? std::string(otherwise) : std::string(base::first_bytes(stem, longest_stem));
}

base::NewFile new_export(const Paths& paths, std::string_view name, std::string_view extension) {
    return base::NewFile(export_folder(paths) / (export_stem(name, "modpack") + '.' + std::string(extension)), 1);
}

fs::path write_export_file(const Paths& paths, std::string_view name, std::string_view extension,
                           std::string_view contents) {
    const auto plain = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
    // Unlike the name, the extension is not rewritten by new_export(), so anything but a-z and
    // 0-9, such as a slash or a dot, is refused before a file is made.
    if (!std::ranges::all_of(extension, plain)) throw ModpackError("unsafe file extension");
    return with_io_errors([&] {
        base::NewFile file = new_export(paths, name, extension);
        file.write(contents);
        return file.commit();
    });
}

}  // namespace Vornick_core
