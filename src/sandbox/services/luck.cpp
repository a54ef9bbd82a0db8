/*
 * Fixed results are used up in the order given, one for each question, and only then does the
 * world's roll decide.
 */
#include "sandbox/services/luck.h"

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

Luck::Luck(World& world) : Feature(world) {
  world.OnCommand("luck", [this](const Command& c) {
    // A new command replaces what is left of the old one; without words it returns to chance.
    settled.clear();
    for (const std::string_view word : c.words) settled.push_back(word == "good");
  });
}

bool Luck::Smiles(int chance) {
  if (settled.empty()) return world.Roll(Certain) < chance;
  const bool good = settled.front();
  settled.pop_front();
  return good;
}

void AddLuck(World& world) { world.Add<Luck>(); }

}  // namespace orvessa::sandbox
