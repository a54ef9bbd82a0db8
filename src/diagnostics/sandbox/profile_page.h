#pragma once

#include <string>

#include "diagnostics/sandbox/sandbox_profile.h"

namespace orvessa {

// The report as one HTML file that needs nothing beside it, in the language of the game. Any thread.
std::string ProfilePage(const ProfileData& profile);

}  // namespace orvessa
