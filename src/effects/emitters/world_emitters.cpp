/*
 * Keeps endless effects running at fixed places and on NPCs, with emitters from a pool of limited
 * size. Npc must be called for every NPC still present before each Tick, because Tick drops those
 * not reported since the last one. Tick then collects the sites in range, sorts them by distance,
 * starts idle ones from the nearest outward and samples those in view. The sorted list points into
 * the site containers, so it is only good within one Tick.
 */
#include "effects/emitters/world_emitters.h"

#include <algorithm>

#include "data/tables/built_in_table.h"
#include "effects/skills/effect_assets.h"
#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr float RotatorTurn = 65536, HighestNpcEffect = 1000;

WorldEmitterTables::Document Read(std::string_view path) {
  auto document = ReadTableOrEmpty<WorldEmitterTables::Document>(path);
  // A table with another schema counts as empty, so its rows are not misread.
  return document.schema == 1 ? document : WorldEmitterTables::Document();
}

}  // namespace

WorldEmitterTables WorldEmitterTables::BuiltIn() {
  return {Read("SkillEffects/world-emitters").placements, Read("SkillEffects/npc-emitters").npcs};
}

WorldEmitters::WorldEmitters(EffectAssets& assets, const WorldEmitterTables& tables)
    : assets(assets), pool(assets, {MaximumEmitters, MaximumParticles, MaximumVertices}, LayerCap) {
  for (const WorldEmitterTables::Placement& placed : tables.placements) {
    // Written as a negated comparison so that a NaN scale is skipped too.
    if (placed.component.empty() || !(placed.drawScale > 0) || !std::isfinite(placed.drawScale) ||
        !IsFinite(placed.location))
      continue;
    // A yaw of 16384 gives 0.25 turns, the unit that Turn expects.
    const Vec3 turns = Vec3(placed.rotation.pitch, placed.rotation.yaw, placed.rotation.roll) / RotatorTurn;
    sites.push_back({placed.component, EffectData::Position(placed.location),
                     SourceSkillEmitter::Turn(turns.x, turns.y, turns.z), placed.drawScale,
                     std::max(1u, TextHash32(placed.object))});
  }
  // If an NPC has several usable rows, the last one wins.
  for (const WorldEmitterTables::NpcEmitter& row : tables.npcs) {
    if (row.npc >= 1 && !row.component.empty() && std::isfinite(row.height))
      npcComponents[row.npc] = {row.npc, row.component, std::clamp(row.height, 0.f, HighestNpcEffect)};
  }
}

void WorldEmitters::Npc(int objectId, int templateId, Vec3 feet) {
  const WorldEmitterTables::NpcEmitter* row = FindRow(npcComponents, templateId);
  if (!row) return;
  // A known object keeps its component and its running emitters; only the anchor and the report
  // change.
  const auto [known, added] = npcSites.try_emplace(objectId);
  Site& site = known->second;
  if (added) {
    // Marked as prefetched because the call below does it, so Consider does not ask again.
    site = {
        .component = row->component, .seed = std::max(1u, std::uint32_t(objectId) * 2654435761u), .prefetched = true};
    assets.Prefetch(site.component);
  }
  site.anchor = feet + EffectData::Position({0, 0, row->height});
  site.reported = true;
}

void WorldEmitters::Tick(Vec3 focus, const Camera* camera, double now) {
  // The emitters go back to the pool before the erase, which would lose the list of them.
  for (auto& [id, site] : npcSites) {
    if (!site.reported) pool.Release(site.emitters);
  }
  std::erase_if(npcSites, [](const auto& row) { return !row.second.reported; });
  // Done before the early return below, so that reports do not pile up while the shader or shared
  // data is not there.
  for (auto& [id, site] : npcSites) site.reported = false;
  activeSites = visibleParticles = 0;
  if ((sites.empty() && npcSites.empty()) || !assets.ParticleShader() || !assets.Shared()) return;
  assets.Pump();

  order.clear();
  for (Site& site : sites) Consider(site, focus);
  for (auto& [id, site] : npcSites) Consider(site, focus);
  std::ranges::sort(order, {}, &Site::distance);

  const std::array<Plane, 6> frustum = camera ? camera->Frustum() : std::array<Plane, 6>();
  for (std::size_t rank = 0; rank < order.size(); ++rank) {
    Site& site = *order[rank];
    // Rank order matters: near sites take from the pool first, and Build may take emitters back
    // from sites that come later.
    if (!site.Active() && !site.broken && site.retryAt <= now) Build(rank, now);
    if (!site.Active()) continue;
    ++activeSites;
    // A site out of view keeps its emitters and still counts as active. Its age comes from the
    // clock, so it goes on at the right point when it is seen again. Without a camera no site is
    // hidden.
    if (camera && !IsInside(frustum, {site.anchor, Vec3(ViewRadiusMetres)})) {
      pool.Hide(site.emitters);
      continue;
    }
    visibleParticles += pool.Sample(site.emitters, {.age = float(now - site.started),
                                                    .looping = true,
                                                    .anchor = site.anchor,
                                                    .orientation = site.orientation,
                                                    .scale = site.scale,
                                                    .camera = camera});
  }
  GamePerformance::Counter("World.EmitterSites", activeSites);
  GamePerformance::Counter("World.EmitterParticles", visibleParticles);
}

void WorldEmitters::Consider(Site& site, Vec3 focus) {
  site.distance = glm::distance(focus, site.anchor);
  // The distance is tested first, so the flag is set only once the site has come into range.
  if (site.distance <= PrefetchMetres && !std::exchange(site.prefetched, true)) assets.Prefetch(site.component);
  // The limit depends on whether the site is running. A gap between the two limits keeps a site at
  // the edge from starting and stopping in turn.
  if (site.distance <= (site.Active() ? ReleaseMetres : ActivateMetres))
    order.push_back(&site);
  else
    pool.Release(site.emitters);
}

// Starts all emitters of the site or none.
void WorldEmitters::Build(std::size_t rank, double now) {
  Site& site = *order[rank];
  const Snapshot<EffectData::Component> component = assets.GetComponent(site.component);
  // The site is not marked as broken here, so the next Tick tries again while things load.
  if (!component || !assets.Warm(site.component)) return;
  const std::optional<EmitterPool::Amount> need = pool.Need(*component);
  // Tick skips a broken site from now on; for placed sites Reset lifts this.
  site.broken = !need;
  if (site.broken) return;
  ReleaseFarther(rank, *need);
  for (int index = 0; index < need->emitters; ++index) {
    // Each emitter gets its own seed, a fixed step from the one before, so that they do not move
    // alike.
    const EmitterPool::Outcome outcome =
        pool.Take(component, index, site.seed + std::uint32_t(index) * EffectData::SeedStep, site.emitters);
    if (outcome == EmitterPool::Outcome::Ready) continue;
    site.broken = outcome == EmitterPool::Outcome::Unusable;
    if (outcome == EmitterPool::Outcome::OverBudget) site.retryAt = now + RetrySeconds;
    // One failure gives back the emitters already taken. An unusable one breaks the site, a full
    // pool delays the next try by RetrySeconds, and a pending resource is tried again in the next
    // Tick.
    return pool.Release(site.emitters);
  }
  // The first age is the duration of the emitters, but at most PrewarmSeconds.
  site.started = now - std::min(pool.Duration(site.emitters), PrewarmSeconds);  // as if it had always run
}

// Frees the farthest sites first and stops as soon as there is room. The site at rank and nearer
// ones are not touched, so room may still be short, which Take then reports. A site freed here has
// its turn later in the same Tick and may start again with what is left.
void WorldEmitters::ReleaseFarther(std::size_t rank, const EmitterPool::Amount& need) {
  for (std::size_t farther = order.size() - 1; farther > rank && !pool.HasRoomFor(need); --farther)
    pool.Release(order[farther]->emitters);
}

// Placed sites stay and can start again in the next Tick, while NPC sites are dropped and return
// when Npc reports them.
void WorldEmitters::Reset() {
  for (Site& site : sites) {
    pool.Release(site.emitters);
    site.broken = false;
  }
  for (auto& [id, site] : npcSites) pool.Release(site.emitters);
  npcSites.clear();
  activeSites = visibleParticles = 0;
}

}  // namespace orvessa
