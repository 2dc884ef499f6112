// Addresses, ids and keys of the outside world: services.json, or the file that VORNICK_SERVICES names.
#pragma once

#include <string>
#include <string_view>

namespace base {

// The value under a name of services.json; an unknown name is a programming error and throws.
// Empty: the deployer has not supplied it.
const std::string& service(std::string_view name);

// The whole document, for what is more than one text, such as the list of featured packs.
const std::string& services_document();

}  // namespace base
