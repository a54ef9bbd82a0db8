#pragma once

namespace orvessa {

// Plays rounds of typical player actions for that time, and prints the memory of the process after each.
void PlayForMinutes(double minutes);

}  // namespace orvessa
