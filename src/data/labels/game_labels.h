#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <tuple>

#include "measure/base.h"

namespace orvessa {

// A name, and whether it may improve when asked for again.
struct GameLabel {
  std::string name;
  bool isFinal = true;
  bool operator==(const GameLabel&) const = default;
};

// The names of items and skills: from the catalog, else from the built-in labels, else a word and the number. So there
// is always a name, and it may improve later. Names are plain text, titles are markup (ItemTitleText). Main thread.
class MobileGameLabels {
 public:
  GameLabel TryItem(int id);
  std::string Item(int id) { return TryItem(id).name; }
  // Returns the item's grade or variant, which is mostly empty.
  std::string ItemAdditional(int id);
  std::string ItemTitle(int id, int enchant = 0);
  std::string ItemTitle(int id, std::string_view name);

  GameLabel TrySkill(int id, int level, int sublevel = 0);
  std::string Skill(int id, int level, int sublevel = 0) { return TrySkill(id, level, sublevel).name; }

  // Both use only the built-in labels. Empty when these have no name.
  std::string BundledItem(int id) { return Bundled("item", id, 0, 0).name; }
  std::string BundledSkill(int id, int level, int sublevel);

 private:
  struct Names {
    std::string name, additional;
  };
  const Names& Bundled(std::string_view kind, int id, int level, int sublevel);
  void Load(std::string_view kind, int shard);

  std::string_view locale;  // language of the loaded labels
  std::set<std::pair<std::string_view, int>> loaded;
  std::map<std::tuple<std::string_view, int, int, int>, Names> bundled;
};

}  // namespace orvessa
