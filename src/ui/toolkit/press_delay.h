#pragma once

namespace orvessa {

// Returns how many seconds ago the player may have done what is reported in this frame. This matters at a low frame
// rate: a press is reported one frame late, and one that soon follows another by the same finger two.
double LongestPressDelay();
// Returns the same for the beginning of a press that ends in this frame.
double LongestPress();

}  // namespace orvessa
