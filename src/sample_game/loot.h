#pragma once

#include <vector>

namespace orvessa::sample {

// What a fallen beast may leave. Each row is rolled for itself.
struct Drop {
  int templateId, itemId;
  int least, most;
  int percent;
};

std::vector<Drop> DropsOf(int templateId);

}  // namespace orvessa::sample
