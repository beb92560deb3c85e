#pragma once

#include <string>

// Passwords in the keeping of the system's credential service, which encrypts them. Where there is
// no such service, nothing is kept.
namespace Credentials {

std::string load(const std::string& name);                        // empty when there is none
void save(const std::string& name, const std::string& password);  // an empty one removes it

}  // namespace Credentials
