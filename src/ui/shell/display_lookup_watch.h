#pragma once

#include <cstdint>
#include <memory>

namespace orvessa {

class MobileDisplayDataProvider;

// Tells when something has to be rebuilt because of its names: when the provider was replaced, or when the catalog has
// answered a look-up that the last build had to do without. Other answers change nothing.
class DisplayLookupWatch {
 public:
  // Call both around a build.
  void Begin();
  void End();
  // Part of a state key; changes when a rebuild is needed.
  std::int64_t Key();

 private:
  std::weak_ptr<MobileDisplayDataProvider> provider;
  int loadingBefore = 0, revisionSeen = 0;
  bool awaits = false;
  std::int64_t key = 0;
};

}  // namespace orvessa
