#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <tuple>

#include "measure/base.h"

namespace orvessa {

// A name, and whether asking again might bring a better one.
struct GameLabel {
  std::string name;
  bool isFinal = true;
  bool operator==(const GameLabel&) const = default;
};

// The names of items and skills: from the catalog, else from the built-in labels, else a word and the number. So there
// is always one, and it improves by itself. Names are plain text, titles are markup (ItemTitleText). Main thread.
class MobileGameLabels {
 public:
  GameLabel TryItem(int id);
  std::string Item(int id) { return TryItem(id).name; }
  // Its grade or variant; mostly empty.
  std::string ItemAdditional(int id);
  std::string ItemTitle(int id, int enchant = 0);
  std::string ItemTitle(int id, std::string_view name);

  GameLabel TrySkill(int id, int level, int sublevel = 0);
  std::string Skill(int id, int level, int sublevel = 0) { return TrySkill(id, level, sublevel).name; }

  // From the built-in labels alone; empty where they have none.
  std::string BundledItem(int id) { return Bundled("item", id, 0, 0).name; }
  std::string BundledSkill(int id, int level, int sublevel);

 private:
  struct Names {
    std::string name, additional;
  };
  const Names& Bundled(std::string_view kind, int id, int level, int sublevel);
  void Load(std::string_view kind, int shard);

  std::string_view locale;  // of what was loaded
  std::set<std::pair<std::string_view, int>> loaded;
  std::map<std::tuple<std::string_view, int, int, int>, Names> bundled;
};

}  // namespace orvessa
