#pragma once

namespace orvessa {

// Plays rounds of what a player does for so long, and prints after each what the process holds.
void PlayForMinutes(double minutes);

}  // namespace orvessa
