/*
 * Builds the packets with which the client asks the server about abilities. Most are a bare
 * opcode; Acquire writes the whole wanted state, tree by tree, in the order of
 * AbilityTree::Nodes(). Nothing here checks the rules of the trees, which is the work of
 * AbilityTree::IsValid.
 */
#pragma once

#include "state/abilities/ability_tree.h"
#include "state/requests.h"

namespace orvessa {

struct AbilityRequest {
  enum : int {
    Acquire = Extended(0x00EA),
    List = Extended(0x00EB),
    Reset = Extended(0x00EC),
    Open = Extended(0x00EF),
    Close = Extended(0x00F0),
    Preset = Extended(0x0280),
  };
};

struct AbilityRequests {
  static Bytes List() { return BeginRequest(AbilityRequest::List).Bytes(); }
  static Bytes Open() { return BeginRequest(AbilityRequest::Open).Bytes(); }
  static Bytes Close() { return BeginRequest(AbilityRequest::Close).Bytes(); }
  static Bytes Reset() { return BeginRequest(AbilityRequest::Reset).Bytes(); }
  static Bytes Preset(int preset) {
    // There are just two presets, numbered 0 and 1.
    RequireArgument(Between(preset, 0, 1), "preset");
    return BeginRequest(AbilityRequest::Preset).C(preset).Bytes();
  }
  // `levels` holds all wanted levels, not only the new ones.
  static Bytes Acquire(const AbilityTree::Levels& levels, std::int32_t addedPoints) {
    // A negative number of added points is sent as 0.
    WireWriter writer = BeginRequest(AbilityRequest::Acquire).D(std::max(0, addedPoints));
    for (int tree = 1; tree <= AbilityTree::TreeCount; ++tree) {
      // The count goes before the entries but is known only after the loop, so the entries are
      // collected apart.
      WireWriter chosen;
      int count = 0;
      for (int i = 0; i < AbilityTree::Count; ++i) {
        const AbilityNode& node = AbilityTree::Nodes()[i];
        if (node.tree != tree || levels[i] <= 0) continue;
        chosen.D(node.id).D(levels[i]);
        ++count;
      }
      // Written even for a tree without chosen nodes, as a count of 0, so the packet always has
      // three groups.
      writer.D(count).B(chosen.Bytes());
    }
    return writer.Bytes();
  }
};

}  // namespace orvessa
