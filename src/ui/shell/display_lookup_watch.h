#pragma once

#include <cstdint>
#include <memory>

namespace orvessa {

class MobileDisplayDataProvider;

// Tells a builder when to build again for the sake of names: when the provider is another, and when the catalog has
// answered something after a build that had to do without. Answers that nobody waited for change nothing.
class DisplayLookupWatch {
 public:
  // Around a build.
  void Begin();
  void End();
  // For a state key.
  std::int64_t Key();

 private:
  std::weak_ptr<MobileDisplayDataProvider> provider;
  int loadingBefore = 0, revisionSeen = 0;
  bool awaits = false;
  std::int64_t key = 0;
};

}  // namespace orvessa
