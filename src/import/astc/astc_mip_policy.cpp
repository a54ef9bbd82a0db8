/*
 * Keeps a process-wide list of chunks with reduced textures and sharpens them one at a time.
 * Register adds a chunk. Pump picks the nearest one that can gain levels, moves it out of the list
 * and starts a detached Upgrade, which puts it back if levels are still left out. While an upgrade
 * runs, the `upgrading` flag keeps Pump from starting another.
 */
#include "import/astc/astc_mip_policy.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "import/astc/astc_profile_import_addon.h"
#include "import/pacing/level_gap.h"
#include "runtime/process_wide.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

constinit FlowLocal<int> skip;

struct Entry {
  bool IsGone() const { return !parent || addOn.expired(); }

  std::weak_ptr<ASTCProfileImportAddon> addOn;
  Ref<SceneObject> parent;
  // Measured when Pump first needs it and then kept, so the renderers are not collected each
  // frame.
  std::optional<Bounds> bounds{};
  // Frame time in seconds before which Pump passes over this entry.
  double notBefore = 0;
};

struct Policy {
  std::vector<Entry> reduced;
  bool upgrading = false;
};

// Removes dead entries on each call, so iterators from an earlier call must not be used
// afterwards.
std::vector<Entry>& LiveEntries() {
  std::vector<Entry>& entries = ProcessWide<Policy>().reduced;
  std::erase_if(entries, std::mem_fn(&Entry::IsGone));
  return entries;
}

// Disabled renderers count only if none is enabled. Without renderers the result is empty, and
// Pump tries again on a later frame.
std::optional<Bounds> BoundsBelow(const SceneObject& parent) {
  std::vector<Renderer*> renderers;
  parent.Collect(renderers, Include::Everything);
  BoundsOfPoints enabled, all;
  for (const Renderer* renderer : renderers) {
    all.Add(renderer->WorldBounds());
    if (renderer->IsEnabled()) enabled.Add(renderer->WorldBounds());
  }
  if (all.IsEmpty()) return {};
  return (enabled.IsEmpty() ? all : enabled).Box();
}

// On x and z, a position within the box adds nothing. With center 10, extent 4 and position 20 the
// distance is 10 - 4 = 6, which adds 36. Height counts through the weighted level gap instead.
double WeightedSqrDistance(const Bounds& bounds, Vec3 position) {
  const Vec3 outside = glm::max(glm::abs(position - bounds.center) - bounds.extents, Vec3(0));
  const double gap =
      LevelGapWeight * LevelGap(bounds.center.y - bounds.extents.y, bounds.center.y + bounds.extents.y, position.y);
  return double(outside.x) * outside.x + double(outside.z) * outside.z + gap * gap;
}

Task<> Upgrade(Entry entry) {
  ProcessWide<Policy>().upgrading = true;
  AtExit ended([] { ProcessWide<Policy>().upgrading = false; });
  try {
    const Task<> upgrade = entry.addOn.lock()->UpgradeTextures(entry.parent);  // waiting must not keep the add-on alive
    co_await upgrade;
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    LogException("[Import] A texture could not be made sharper", error);
    // A failure at 100 s makes the chunk eligible again at 105 s. Cancellation sets no such delay.
    if (!entry.IsGone()) entry.notBefore = Engine::Current().frame.now + ASTCMipPolicy::SecondsAfterFailure;
  }
  // Measured against the full chain, not the player's setting, so a chunk stays listed and can
  // profit when the setting is raised later.
  if (!entry.addOn.expired() && entry.addOn.lock()->HasReducedTextures())
    ProcessWide<Policy>().reduced.push_back(std::move(entry));
}

}  // namespace

FlowLocal<int>::Scope ASTCMipPolicy::Use(int levels) { return skip.Set(std::max(levels, 0)); }

int ASTCMipPolicy::CurrentSkip() { return skip.Get(); }

void ASTCMipPolicy::Register(std::weak_ptr<ASTCProfileImportAddon> addOn, Ref<SceneObject> parent) {
  std::vector<Entry>& entries = LiveEntries();
  if (std::ranges::none_of(entries, [&](const Entry& entry) { return entry.addOn.lock() == addOn.lock(); }))
    entries.push_back({std::move(addOn), parent});
}

int ASTCMipPolicy::ReducedChunks() { return static_cast<int>(LiveEntries().size()); }

void ASTCMipPolicy::Pump(Vec3 position, float radius, bool memoryPressure) {
  std::vector<Entry>& entries = LiveEntries();
  if (ProcessWide<Policy>().upgrading || entries.empty()) return;
  const int targetSkip = GameGraphicsSettings::TextureMipSkip();
  // With a radius of 100 m, chunks up to 124 m away qualify; under memory pressure the limit is 20
  // m whatever the radius.
  const double now = Engine::Current().frame.now, limit = memoryPressure ? CloseRadius : radius + UpgradeLead;
  double best = limit * limit;
  auto chosen = entries.end();
  // Iterates backwards, so that the older of two chunks at the same distance wins.
  for (auto entry = entries.end(); entry != entries.begin();) {
    --entry;
    if (now < entry->notBefore || !entry->parent->IsActiveInScene() || !entry->addOn.lock()->CanUpgrade(targetSkip))
      continue;
    // Done after the cheaper checks, so that renderers are collected only for chunks that could be
    // upgraded now.
    if (!entry->bounds) entry->bounds = BoundsBelow(*entry->parent);
    if (!entry->bounds || WeightedSqrDistance(*entry->bounds, position) > best) continue;
    best = WeightedSqrDistance(*entry->bounds, position);
    chosen = entry;
  }
  if (chosen == entries.end()) return;
  Entry entry = std::move(*chosen);
  entries.erase(chosen);
  // UpgradeTextures reads the current priority for its loads, so this scope must be open when the
  // task starts.
  const auto priority = WorldLoadPriority::Use(WorldLoadPriority::Upgrade);
  Upgrade(std::move(entry)).Detach();
}

}  // namespace orvessa
