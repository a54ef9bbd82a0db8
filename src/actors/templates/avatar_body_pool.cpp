/*
 * Hands out clones of avatar templates and takes them back for reuse. A miss in Rent clones the
 * original and records its nodes and renderers; Return uses that record to undo what the wearer
 * changed, parks the body below an inactive object and trims the surplus. `entries` knows rented
 * and idle bodies alike, while `idle` lists just those waiting. Each body in `idle` needs an
 * entry, since the lookups use at(), which throws without one.
 */
#include "actors/templates/avatar_body_pool.h"

#include <algorithm>

#include "actors/dressing/equipment_part_pool.h"
#include "engine/animation/clip_player.h"
#include "engine/render/renderer.h"
#include "measure/game_performance.h"
#include "models/templates/avatar_template_resources.h"

namespace orvessa {

AvatarBodyPool::AvatarBodyPool(SceneObject& parent) : storage(SceneObject::Create("Idle avatar bodies", &parent)) {
  storage->SetActive(false);
}

AvatarBodyPool::~AvatarBodyPool() { TrimUnused(); }

SceneObject& AvatarBodyPool::Rent(SceneObject& original, SceneObject& parent) {
  const auto found = std::ranges::find_if(
      idle, [&](Ref<SceneObject> body) { return body && entries.at(body).original.Get() == &original; });
  if (found == idle.end()) {
    SceneObject& body = AvatarTemplateResources::Clone(original, &parent);
    body.SetActive(false);
    entries.emplace(body, Describe(body, original));
    GamePerformance::Increment("Actors.BodyPoolMisses");
    return body;
  }
  // Taken before the erase, which invalidates `found`. Return has already deactivated the body, so
  // a hit and a miss both give an inactive one.
  SceneObject& body = **found;
  idle.erase(found);
  entries.at(body).idle = false;
  body.SetParent(&parent);
  GamePerformance::Increment("Actors.BodyPoolHits");
  return body;
}

AvatarBodyPool::Entry AvatarBodyPool::Describe(SceneObject& body, SceneObject& original) {
  Entry entry{.original = original, .nodes = {}, .skins = {}};
  std::vector<SceneObject*> nodes;
  body.Collect(nodes, Include::Everything);
  entry.nodes.reserve(nodes.size());
  for (SceneObject* node : nodes) {
    entry.nodes.push_back({node, node->Parent(), node->Local(), node->IsActive()});
    // Example: a body with id 100 whose newest node is 140 owns the ids 100 to 140. Restore treats
    // a child with id 141 or 57 as attached later.
    entry.newestNode = std::max(entry.newestNode, node->Id());
  }
  std::vector<Renderer*> renderers;
  body.Collect(renderers, Include::Everything);
  for (Renderer* renderer : renderers) entry.skins.emplace_back(renderer, renderer->IsEnabled());
  return entry;
}

bool AvatarBodyPool::Return(Ref<SceneObject> body) {
  const auto found = entries.find(body);
  if (found == entries.end()) return false;
  Entry& entry = found->second;
  if (body && entry.idle) throw InvalidOperationError("Body returned twice");
  // A destroyed body, a missing original or a lost node ends the reuse. A destroyed body may still
  // be in `idle`, because the check above throws only for a live one.
  if (!body || !entry.original || !Restore(*body, entry)) {
    std::erase(idle, body);
    entries.erase(found);
    return false;
  }
  body->SetParent(storage.Get());
  entry.idle = true;
  idle.push_back(body);

  const auto sameKind = [&, original = entry.original](Ref<SceneObject> one) {
    return entries.at(one).original == original;
  };
  // With five idle bodies of this template the surplus is 1, so the oldest goes. sameKind is
  // tested first, so that other bodies do not use up the countdown; a surplus of zero or less
  // drops nothing.
  auto surplus = std::ranges::count_if(idle, sameKind) - IdlePerTemplate;
  DropIdle([&](Ref<SceneObject> one) { return sameKind(one) && surplus-- > 0; });
  surplus = IdleCount() - IdleLimit;
  DropIdle([&](Ref<SceneObject>) { return surplus-- > 0; });
  GamePerformance::Counter("Actors.IdleBodies", IdleCount());
  return true;
}

bool AvatarBodyPool::Restore(SceneObject& body, const Entry& entry) {
  if (!std::ranges::all_of(entry.nodes, [](const Node& node) { return bool(node.object); })) return false;
  body.SetActive(false);
  // Original nodes return to their parents first, so that none is destroyed together with an object that it was
  // attached to.
  for (const Node& node : entry.nodes) {
    node.object->SetLocal(node.pose);
    // The body itself stays inactive, and Return gives it its parent.
    if (node.object.Get() == &body) continue;
    if (node.object->Parent() != node.parent.Get()) node.object->SetParent(node.parent.Get());
    node.object->SetActive(node.active);
  }
  for (const Node& node : entry.nodes) {
    if (ClipPlayer* player = node.object->Find<ClipPlayer>()) player->Stop();
    // Runs backwards, since a child that leaves would shift the indices of those after it.
    for (int i = node.object->ChildCount() - 1; i >= 0; --i) {
      if (i >= node.object->ChildCount()) continue;  // a part has taken its joints along
      SceneObject& child = node.object->Child(i);
      if (child.Id() >= body.Id() && child.Id() <= entry.newestNode) continue;
      if (!child.IsActive() || !EquipmentPartPool::Return(child)) Destroy(child);
    }
  }
  // The wearer may have had other materials, for example with an emblem, which may be destroyed by now.
  std::vector<Renderer*> models;
  entry.original->Collect(models, Include::Everything);
  for (std::size_t i = 0; i < entry.skins.size(); ++i) {
    const auto& [renderer, enabled] = entry.skins[i];
    if (!renderer) continue;
    renderer->SetEnabled(enabled);
    // Renderers are paired by index, so the counts must match; otherwise the body keeps the
    // materials it has.
    if (models.size() == entry.skins.size()) renderer->materials = models[i]->materials;
  }
  return true;
}

// Checks the oldest first.
template <class F>
void AvatarBodyPool::DropIdle(F unwanted) {
  for (auto body = idle.begin(); body != idle.end();) {
    if (!unwanted(*body)) {
      ++body;
      continue;
    }
    // The entry goes only after the test, which may read it. `unwanted` runs once for each body,
    // and the countdowns in Return rely on that.
    entries.erase(*body);
    Destroy(*body);
    body = idle.erase(body);
  }
}

void AvatarBodyPool::TrimUnused() {
  DropIdle([](Ref<SceneObject>) { return true; });
  EquipmentPartPool::TrimUnused();
}

void AvatarBodyPool::DropRetired() {
  DropIdle([&](Ref<SceneObject> body) { return !body || !entries.at(body).original; });
  EquipmentPartPool::DropRetired();
}

bool AvatarBodyPool::HasIdle(const SceneObject& original) const {
  return std::ranges::any_of(
      idle, [&](Ref<SceneObject> body) { return body && entries.at(body).original.Get() == &original; });
}

}  // namespace orvessa
