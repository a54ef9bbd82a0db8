#pragma once

namespace orvessa {

// How many seconds ago the player may have done what this frame brings. With few frames a second it matters: a press is
// heard one frame late, and one that soon follows another by the same finger two.
double LongestPressDelay();
// The same for the beginning of a press that ends in this frame.
double LongestPress();

}  // namespace orvessa
