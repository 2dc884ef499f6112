#include "desktop/open.h"

#include "base/process.h"

namespace desktop {

void open_with_system(const std::string& what) { base::Process({{"xdg-open", what}}, base::Process::Output::drop); }

}  // namespace desktop
