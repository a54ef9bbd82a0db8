/*
 * Holds the effect layers on show and shares a limited pool of emitters, particles and vertices
 * among them. Begin stores the inputs that the other methods read, so it has to come first in a
 * frame; requests then go through Add, and End drops what was not requested again, completes late
 * emitters and draws. A request passes admission, asset and budget checks before Start takes its
 * slots, and may push out less important layers. Slots return to the pool through RemoveIf, or
 * through Start when a layer fails before joining groups.
 */
#include "effects/skills/effect_layers.h"

#include <algorithm>

#include "measure/game_performance.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr std::size_t MaximumDeferred = 256, MaximumBroken = 512, MaximumReported = 256;
constexpr int ThinningVertices = EffectLayers::MaximumVertices * 3 / 4;
constexpr float ViewLift = 0.5f, ViewMargin = 0.25f;

EffectLayers::Reject Refuse(EffectLayers::Reject reason, std::string_view counter) {
  GamePerformance::Increment(counter);
  return reason;
}

// Expected duration of an emitter that cannot be configured yet.
float ExpectedDuration(const EffectData::Emitter& record) {
  // Without a rate, all particles are born within one life. A capacity of 10, if below the cap,
  // and a longest life of 2 give a rate of 5, so the last is born after 9 / 5 = 1.8 and, with no
  // delay, the result is 3.8.
  const auto count = float(std::clamp(record.capacity, 1, EffectLayers::ParticleCap));
  const float rate = record.rate > 0 ? record.rate : count / std::max(record.life.max, 0.01f);
  return (count - 1) / rate + record.delay.max + record.life.max;
}

// Order in which layers are removed, lowest first; nothing when `layer` must not make room for `wanting`.
std::optional<std::pair<int, double>> Dispensability(const EffectLayer& layer, const EffectLayer& wanting) {
  // Fading layers go first, even important ones, with bystanders ahead because their larger enum
  // value is negated.
  if (layer.Releasing()) return {{0, -layer.priority}};
  if (layer.priority > wanting.priority) return {{1, -layer.priority}};
  // Among equals only a timed layer may displace others: abnormal effects first, then layers from
  // an older cue. The strict comparison of origins also keeps a layer from displacing itself when
  // Configure runs for one already in groups.
  if (layer.priority != wanting.priority || wanting.kind != LayerKind::Timed) return {};
  if (layer.kind == LayerKind::Abnormal) return {{2, 0}};
  if (layer.origin && wanting.origin && *layer.origin < *wanting.origin) return {{3, layer.started}};
  return {};
}

}  // namespace

EffectLayers::EffectLayers(EffectAssets& assets, bool enabled)
    : assets(assets),
      enabled(enabled),
      pool(assets, {MaximumEmitters, MaximumParticles, MaximumVertices}, ParticleCap) {
  if (enabled) assets.Preload();
}

void EffectLayers::RemoveIf(auto gone) {
  // Evict can lead here while End loops over groups, so removing one element must leave the others
  // in place.
  groups.remove_if([&](EffectLayer& layer) {
    if (!gone(layer)) return false;
    pool.Release(layer.slots);
    return true;
  });
}

void EffectLayers::Begin(const EffectFrame& inputs) {
  if (!inputs.world || !inputs.actors || !std::isfinite(inputs.now)) throw ArgumentError("Source VFX frame");
  frame = inputs;
  ++frameNumber;
  viewport.Set(frame.camera);
  if (Ready()) assets.Pump();
}

void EffectLayers::Expire() {
  // A newer hit between the same two actors replaces the older, but not before it starts: with
  // hits at 5.0 and 5.3, the first remains at 5.2 if it still lives.
  RemoveIf([this](EffectLayer& layer) {
    const auto replaces = [&](const EffectLayer& other) {
      return other.code == layer.code && other.source == layer.source && other.target == layer.target &&
             other.started > layer.started && other.started <= frame.now;
    };
    return (layer.code == LayerRequest::ShotHitCode && std::ranges::any_of(groups, replaces)) || !layer.Outlives(frame);
  });
}

void EffectLayers::RemoveEarlier(const WorldEntity& source, int code, double before) {
  RemoveIf([&](const EffectLayer& layer) {
    return layer.kind == LayerKind::Timed && layer.code == code && layer.source.get() == &source &&
           layer.started < before;
  });
}

EffectLayers::LayerKey EffectLayers::KeyOf(const LayerRequest& request) {
  // Only timed layers are told apart by start time. Other kinds are requested again in each frame
  // and must match the layer they keep alive, whatever start they give.
  return {request.source->objectId, request.kind, request.code, request.revision,
          request.kind == LayerKind::Timed ? request.started : 0};
}

bool EffectLayers::Touch(const LayerRequest& request) {
  // The source is compared as a pointer too, because the key holds just its id. A fading layer
  // doesn't match, so a renewed cause gets a fresh layer.
  const auto same = std::ranges::find_if(groups, [&](const EffectLayer& layer) {
    return layer.source == request.source && !layer.Releasing() && KeyOf(layer) == KeyOf(request);
  });
  if (same != groups.end()) same->touched = frameNumber;
  return same != groups.end();
}

bool EffectLayers::Admitted(const WorldEntity& source, const WorldEntity& target) const {
  const EffectsQuality quality = GameGraphicsSettings::EffectiveEffects();
  const EffectFrame::Priority priority = frame.PriorityOf(source.objectId, target.objectId);
  const WorldEntity* player = frame.world->Player();
  // Without a player, distances count from the origin. One of the two actors within reach is
  // enough: 64 for a bystanders' fight, 96 for one that involves the player or the selected actor.
  const Vec3 centre = player ? frame.Body(*player) : Vec3(0);
  const auto near = [&](const WorldEntity& actor) {
    return glm::distance(frame.Body(actor), centre) < EffectFrame::Reach(priority);
  };
  const bool wanted =
      quality == EffectsQuality::All || (quality == EffectsQuality::Mine && priority != EffectFrame::Bystander);
  if (wanted && (near(source) || near(target))) return true;
  GamePerformance::Increment("Combat.SourceReject.Admission");
  return false;
}

EffectLayers::Reject EffectLayers::Add(const LayerRequest& request, const EffectData::Binding& stage) {
  // Comes before the checks, so a layer already shown is kept even when a new one would be
  // refused. An empty result means success.
  if (Touch(request)) return {};
  const auto waiting = deferred.find(KeyOf(request));
  if (waiting != deferred.end() && frame.now < waiting->second)
    return Refuse(RejectBudget, "Combat.SourceReject.Deferred");
  if (!Ready()) return Refuse(RejectNotReady, "Combat.SourceReject.NotReady");
  if (!Admitted(*request.source, *request.target)) return RejectAdmission;
  if (stage.scale == 0 || !std::isfinite(stage.scale) || broken.contains(stage.component))
    return Refuse(RejectBroken, "Combat.SourceReject.Broken");
  Snapshot<EffectData::Component> component = assets.GetComponent(stage.component);
  if (!component) return Refuse(RejectLoading, "Combat.SourceReject.Loading");

  const int sourceId = request.source->objectId;
  EffectLayer layer{request};
  layer.component = std::move(component);
  layer.priority = frame.PriorityOf(sourceId, request.target->objectId);
  // Ranks the layer by its priority and measures its component, so both must be set by now.
  if (!MakeRoom(layer)) return Defer(request);
  layer.stage = stage;
  layer.sourceLife = LifetimeOf(*request.source);
  layer.targetLife = LifetimeOf(*request.target);
  // At least 1, because the xorshift in Random never leaves a seed of 0.
  layer.seed =
      std::max(1u, std::uint32_t(sourceId) * 397 ^ std::uint32_t(request.code) ^ std::uint32_t(request.revision));
  layer.touched = frameNumber;
  const Reject reject = Start(layer);
  if (reject.empty()) groups.push_back(std::move(layer));
  return reject;
}

EffectLayers::Reject EffectLayers::Defer(const LayerRequest& request) {
  // Forgetting the waiting times costs no more than some early retries.
  if (deferred.size() >= MaximumDeferred) deferred.clear();
  deferred[KeyOf(request)] = frame.now + BudgetRetrySeconds;
  return Refuse(RejectBudget, "Combat.SourceReject.Budget");
}

// Removes nothing for a layer that would not fit an empty pool either.
bool EffectLayers::MakeRoom(const EffectLayer& layer) {
  const EmitterPool::Amount wanted{int(layer.component->emitters.size()), pool.ParticlesWanted(*layer.component)};
  if (wanted.particles > MaximumParticles || !pool.Need(*layer.component)) return false;
  while (!pool.HasRoomFor(wanted)) {
    if (!Evict(layer)) return false;
  }
  return true;
}

bool EffectLayers::Evict(const EffectLayer& wanting) {
  const EffectLayer* victim = nullptr;
  std::optional<std::pair<int, double>> lowest;
  for (const EffectLayer& layer : groups) {
    if (const auto rank = Dispensability(layer, wanting); rank && (!lowest || rank < lowest))
      std::tie(victim, lowest) = std::pair(&layer, rank);
  }
  if (victim) RemoveIf([victim](const EffectLayer& layer) { return &layer == victim; });
  return victim != nullptr;
}

EffectLayers::Outcome EffectLayers::Configure(EffectLayer& layer, int index) {
  Outcome outcome;
  // The free slot is asked for again after each eviction, as the seed depends on it.
  do {
    const std::optional<int> slot = pool.FreeSlot();
    if (!slot) return Outcome::OverBudget;
    outcome = pool.Take(layer.component, index, layer.seed + std::uint32_t(*slot) * EffectData::SeedStep, layer.slots);
  } while (outcome == Outcome::OverBudget && Evict(layer));
  if (outcome != Outcome::Ready) return outcome;
  const SourceSkillEmitter& emitter = pool[layer.slots.back()];
  // A flying layer lasts as long as its flight, which Start applies, so its emitters don't count.
  if (!layer.Flies()) layer.duration = std::min(layer.longest, std::max(layer.duration, emitter.Duration()));
  layer.linger = std::max(layer.linger, emitter.MaxLife());
  return outcome;
}

// Takes slots for the emitters that are ready and lists those still loading, so the layer can
// appear in part. A single emitter over budget refuses the whole layer.
EffectLayers::Reject EffectLayers::Start(EffectLayer& layer) {
  const std::vector<EffectData::Emitter>& records = layer.component->emitters;
  for (int index = 0; index < std::ssize(records); ++index) {
    const Outcome outcome = Configure(layer, index);
    if (outcome == Outcome::OverBudget) {
      // The layer isn't in groups yet, so RemoveIf would never return these slots.
      pool.Release(layer.slots);
      return Defer(layer);
    }
    if (!SourceSkillEmitter::Loading(outcome)) continue;
    layer.missing.push_back(index);
    // Counts the absent emitter by estimate; otherwise a layer with nothing ready yet would have a
    // duration of 0.
    layer.duration = std::max(layer.duration, ExpectedDuration(records[index]));
    layer.linger = std::max(layer.linger, records[index].life.max);
    ++losses.layersDeferred;
    GamePerformance::Increment("Combat.SourceLayerDeferred");
  }
  // Here every emitter proved unusable. Marking the component spares later requests the attempt,
  // as Add refuses it early.
  if (layer.slots.empty() && layer.missing.empty()) {
    if (broken.size() >= MaximumBroken) broken.clear();
    broken.insert(layer.stage.component);
    return RejectUnusable;
  }
  layer.duration = std::min(layer.longest, layer.Flies() ? layer.flight : layer.duration);
  return {};
}

void EffectLayers::FillLate(EffectLayer& layer) {
  std::erase_if(layer.missing, [&](int index) {
    const Outcome outcome = Configure(layer, index);
    // Emitters still loading or over budget stay listed for the next frame, while unusable ones
    // are dropped.
    if (outcome != Outcome::Ready) return outcome == Outcome::Unusable;
    ++losses.layersLate;
    GamePerformance::Increment("Combat.SourceLayerLate");
    return true;
  });
}

void EffectLayers::End() {
  activeEmitters = visibleParticles = 0;
  const bool thinFar = pool.Used().vertices >= ThinningVertices;
  // Cast and abnormal layers need a request in each frame and vanish at once without one, unless
  // they are already fading.
  RemoveIf([this](const EffectLayer& layer) {
    return layer.kind != LayerKind::Timed && layer.touched != frameNumber && !layer.Releasing();
  });
  for (EffectLayer& layer : groups) {
    if (!layer.Releasing()) FillLate(layer);  // may remove other layers, but never itself
  }
  // A separate loop, because FillLate above may remove layers that would otherwise have been drawn
  // and counted already.
  for (EffectLayer& layer : groups) Draw(layer, thinFar);
  GamePerformance::Counter("Combat.SourceEmitters", activeEmitters);
  GamePerformance::Counter("Combat.SourceParticles", visibleParticles);
  GamePerformance::Counter("Combat.SourceAdmittedParticles", pool.Used().particles);
  GamePerformance::Counter("Combat.SourceVertices", pool.Used().vertices);
}

void EffectLayers::Draw(EffectLayer& layer, bool thinFar) {
  // Placed even when off screen, since Place also records where a projectile or a stationary
  // effect began.
  const EffectAnchors::Placement at = layer.Place(anchors, frame);
  if (!viewport.Contains(at.position + Vec3(0, ViewLift, 0), ViewMargin) && !viewport.Contains(at.position, ViewMargin))
    return pool.Hide(layer.slots);
  EmitterMoment moment{.age = float(frame.now - layer.started),
                       .looping = layer.kind != LayerKind::Timed,
                       .anchor = at.position,
                       .orientation = at.rotation,
                       .scale = std::abs(layer.stage.scale),
                       .camera = frame.camera,
                       .layer = at.layer,
                       .thinFar = thinFar};
  if (layer.stopAt) moment.stopAge = float(*layer.stopAt - layer.started);
  visibleParticles += pool.Sample(layer.slots, moment);
  activeEmitters += std::ranges::count_if(layer.slots, [this](int slot) { return pool[slot].Enabled(); });
}

void EffectLayers::Report(int skill, const std::string& component, std::string_view reason,
                          EffectFrame::Priority priority) {
  if (component.empty()) return;
  ++losses.layersLost;
  // Without a slash, rfind gives npos, which wraps to 0 here and keeps the whole name.
  losses.lastLost = Concat(skill, " · ", component.substr(component.rfind('/') + 1));
  if (reason == RejectBudget && priority == EffectFrame::Bystander)
    return GamePerformance::Increment("Combat.SourceLostBystander");
  // Logs each pair of skill and component once, and nothing more when the set is full.
  if (reported.size() >= MaximumReported || !reported.emplace(skill, component).second) return;
  LogWarning("OVSkillFx layer not shown · skill=", skill, " · ", component, " · reason=", reason,
             " broken=", broken.contains(component), " groups=", groups.size(), " particles=", pool.Used().particles,
             " vertices=", pool.Used().vertices, " admission=", GameGraphicsSettings::EffectiveEffects(),
             " priority=", priority);
}

// A layer that isn't fading shows an infinite stopAt.
std::string EffectLayers::DescribeGroups() const {
  std::string text;
  for (const EffectLayer& layer : groups) {
    text +=
        Format(Culture::Invariant(),
               "kind={0} code={1} started={2:0.###} duration={3:0.###} stopAt={4:0.###} linger={5:0.###} slots={6};",
               int(layer.kind), layer.code, layer.started, layer.duration,
               layer.stopAt.value_or(std::numeric_limits<double>::infinity()), layer.linger, layer.slots.size());
  }
  return text;
}

}  // namespace orvessa
