#pragma once

#include <vector>

namespace orvessa::sample {

// An item that a killed beast may leave. The chance of each row is independent.
struct Drop {
  int templateId, itemId;
  int least, most;
  int percent;
};

std::vector<Drop> DropsOf(int templateId);

}  // namespace orvessa::sample
