#pragma once

#include <vector>

namespace orvessa {

// Returns one of the chat's six sounds, as one channel that peaks at 0.8 and ends in silence.
std::vector<float> SynthesizeChime(int choice, int rate);

}  // namespace orvessa
