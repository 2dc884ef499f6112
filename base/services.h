// Addresses, ids and keys of the outside world: services.json as built in, or the file that VORNICK_SERVICES names.
#pragma once

#include <string>
#include <string_view>

namespace base {

// The text under a name of services.json; an unknown name is a programming error and throws.
// Empty: the deployer has not supplied it.
std::string service(std::string_view name);

// The whole document, for what is more than one text, such as the list of featured packs.
std::string services_document();

// Takes the place of the document, until the next call. Tests point the addresses at their stand-in.
void use_services(std::string document);

}  // namespace base
