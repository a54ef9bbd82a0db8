/*
 * Finds the head bone of a body and moves hair chains that hang elsewhere under it. Attach looks
 * only at bones that skins use, and returns 0 when there is no head.
 */
#include "models/templates/avatar_hair_attachment.h"

#include <vector>

#include "engine/render/renderer.h"
#include "measure/game_performance.h"
#include "models/templates/bone_names.h"
#include "runtime/text.h"

namespace orvessa::AvatarHairAttachment {
namespace {

bool IsHead(const SceneObject& node) {
  const std::string_view leaf = BoneLeaf(node.name);
  return EqualsNoCase(leaf, "Bip01_head") || EqualsNoCase(leaf, "Bip01 Head");
}

// The name must begin with "hair": "rig:Hair_01" matches, "LongHair" does not.
bool IsHair(const SceneObject& node) { return FindNoCase(BoneLeaf(node.name), "hair") == 0; }

bool HasHeadAncestor(const SceneObject* node) {
  while (node && !IsHead(*node)) node = node->Parent();
  return node;
}

}  // namespace

SceneObject* FindHead(SceneObject& root) {
  std::vector<SceneObject*> ahead{&root};
  for (int expanded = 0; expanded < MaximumNodes && !ahead.empty(); ++expanded) {
    SceneObject* node = ahead.back();
    ahead.pop_back();
    if (IsHead(*node)) return node;
    // Children go onto the stack in reverse, so the first child is visited first.
    ahead.insert(ahead.end(), node->Children().rbegin(), node->Children().rend());
  }
  return nullptr;
}

int Attach(SceneObject& original) {
  const auto scope = GamePerformance::Measure("Actors.HairAttach");
  SceneObject* head = FindHead(original);
  if (!head) return 0;
  std::vector<SkinnedRenderer*> skins;
  original.Collect(skins, Include::Everything);
  int moved = 0;
  for (const SkinnedRenderer* skin : skins) {
    for (const Ref<SceneObject>& bone : skin->bones) {
      const SceneObject* parent = bone ? bone->Parent() : nullptr;
      // Only the top bone of a chain moves; the rest follow it. A bone above the head is skipped,
      // as moving it would form a cycle. A bone shared by several skins counts once, because after
      // its move it has a head ancestor.
      if (!parent || !IsHair(*bone) || IsHair(*parent) || HasHeadAncestor(parent) || head->IsUnder(*bone)) continue;
      bone->SetParent(head, Keep::WorldPose);
      ++moved;
    }
  }
  if (moved > 0) GamePerformance::Increment("Actors.HairRootsAttached", moved);
  return moved;
}

}  // namespace orvessa::AvatarHairAttachment
