#include "desktop/open.h"

#include "base/process.h"

namespace desktop {

void open_with_system(const std::filesystem::path& path) {
    base::Process({{"xdg-open", path.string()}}, base::Process::Output::drop);
}

}  // namespace desktop
