#pragma once

#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/text.h"

namespace orvessa {

struct UIAtlasSelection;
struct UIAtlasSprite;

// The place of each icon in the delivered atlases. Names ignore case.
class MobileIconIndex {
 public:
  struct Binding {
    Snapshot<UIAtlasSelection> atlas;
    const UIAtlasSprite* sprite;
    int pageIndex;
  };

  // Throws DataError for a name that is already bound, and for more than 100,000 names.
  void Add(const Snapshot<UIAtlasSelection>& atlas);
  const Binding* TryBinding(std::string_view reference) const;
  const std::vector<Snapshot<UIAtlasSelection>>& Atlases() const { return atlases; }

 private:
  std::vector<Snapshot<UIAtlasSelection>> atlases;
  std::unordered_map<std::string_view, Binding, HashNoCase, EqualNoCase> bindings;  // keys point into the atlases
};

}  // namespace orvessa
