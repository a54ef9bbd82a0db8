/*
 * Turns the server's ability packets into a snapshot and into requests to show or close the
 * window. Apply picks the branch by the packet's key, and a new snapshot replaces the old one as a
 * whole. Each accepted packet raises the revision.
 */
#include "state/abilities/ability_store.h"

#include <algorithm>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

AbilitySnapshot ReadSnapshot(WireReader& reader) {
  // The order of these reads is the layout of the packet, so they can't be rearranged.
  AbilitySnapshot next{.result = reader.C()};
  next.remainingA = reader.D();
  next.remainingB = reader.D();
  next.preset = reader.C();
  next.resetSp = reader.Q();
  next.totalPoints = reader.D();
  next.usedPoints = reader.D();
  Demand(next.result <= AbilitySnapshot::PresetChanged && next.preset <= 1 && next.resetSp >= 0 &&
             next.totalPoints >= 0 && next.usedPoints >= 0,
         "Invalid ability snapshot");
  for (int left = reader.Count(AbilityStore::MaximumSkills); left > 0; --left) {
    const int index = AbilityTree::IndexOf(reader.D());
    // Read even when the skill is unknown, or the next entry would start in the wrong place.
    const std::int32_t level = reader.D();
    // Unknown skills and levels below 1 are skipped, and a level above the node's maximum is cut
    // to it. Of repeated entries the last usable one counts.
    if (index >= 0 && level > 0) next.levels[index] = std::min(level, AbilityTree::Nodes()[index].maxLevel);
  }
  reader.End();
  return next;
}

}  // namespace

bool AbilityStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (key == AbilityOpcode::List) {
    WireReader reader = BodyOf(packet);
    // Assigned only after the whole packet has been read, so an exception keeps the old snapshot
    // and revision.
    snapshot = ReadSnapshot(reader);
  } else if (key == AbilityOpcode::Show || key == AbilityOpcode::Close) {
    Demand(BodyOf(packet).Remaining() == 0, "Ability window command has payload");
    (key == AbilityOpcode::Show ? showRequested : closeRequested) = true;
  } else {
    return false;
  }
  ++revision;
  return true;
}

void AbilityStore::Reset() {
  // Carries the revision past the clearing below, since starting again from 0 could repeat a
  // number that a watcher has already seen.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
