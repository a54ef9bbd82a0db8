/*
 * Compares the overlay's look-up count and revision around a build, and raises a key when the
 * names shown may be out of date.
 */
#include "ui/shell/display_lookup_watch.h"

#include "data/catalog/display_data_provider.h"

namespace orvessa {

void DisplayLookupWatch::Begin() {
  const auto current = MobileDisplayOverlay::Current();
  loadingBefore = current ? current->LoadingLookups() : 0;
  revisionSeen = current ? current->Revision() : 0;
}

void DisplayLookupWatch::End() {
  const auto current = MobileDisplayOverlay::Current();
  awaits = current && current->LoadingLookups() != loadingBefore;
}

std::int64_t DisplayLookupWatch::Key() {
  const auto current = MobileDisplayOverlay::Current();
  // Compares ownership in both directions, so an expired provider still differs from its successor
  // or from none.
  const bool replaced = provider.owner_before(current) || current.owner_before(provider);
  if (replaced || (awaits && current && current->Revision() != revisionSeen)) {
    provider = current;
    awaits = false;
    ++key;
  }
  return key;
}

}  // namespace orvessa
