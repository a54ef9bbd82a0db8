#pragma once

#include <string>

#include "diagnostics/sandbox/sandbox_profile.h"

namespace orvessa {

// Returns the report as one self-contained HTML file, in the language of the game. Any thread.
std::string ProfilePage(const ProfileData& profile);

}  // namespace orvessa
