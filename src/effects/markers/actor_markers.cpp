/*
 * Decides which visible actors get an ActorEventVisual and steps those that have one each frame.
 * The visuals live on the avatars and share a single stock, from which MakeCubic also builds its
 * effects. An entry goes when its actor is removed or its avatar is destroyed.
 */
#include "effects/markers/actor_markers.h"

#include "actors/actor_state.h"
#include "effects/markers/actor_event_visual.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

// Limits only the creation of a visual; an existing one judges the age of a level-up itself.
constexpr double FreshLevelSeconds = 2;

// A start time slightly in the future also counts, because the difference is then negative.
bool HasSomethingToShow(const WorldEntity& actor, double now) {
  if (actor.isNpc) return ActorEventVisual::SpoilWanted(actor);
  return now - actor.levelUpStarted < FreshLevelSeconds || now - actor.diceStarted < ActorEventVisual::DiceSeconds ||
         ActorEventVisual::Wanted(actor);
}

}  // namespace

ActorMarkers::ActorMarkers(ActorState& actors, std::shared_ptr<EffectAssets> assets)
    : actors(actors),
      stock(std::make_shared<MarkerStock>(std::move(assets))),
      removals(actors.ActorRemoved.Subscribe([this](int id) { visuals.erase(id); })) {}

ActorMarkers::~ActorMarkers() = default;

void ActorMarkers::Update(const WorldState& world, double now) {
  std::erase_if(visuals, [](const auto& row) { return !row.second; });  // destroyed with its avatar
  for (const auto& [id, shown] : actors.visible) {
    const WorldEntity* actor = world.Find(id);
    // An actor that already has a visual is stepped even with nothing left to show, since that
    // step is what hides or releases its effects.
    if (!actor || !shown.avatar || !(visuals.contains(id) || HasSomethingToShow(*actor, now))) continue;
    Owned<ActorEventVisual>& visual = visuals[id];
    // Also reached when an avatar was replaced: the emptied entry was erased above and the new
    // avatar gets its own visual.
    if (!visual) visual = Owned<ActorEventVisual>(shown.avatar->Add<ActorEventVisual>(stock));
    actor->isNpc ? visual->StepCorpse(*actor, now) : visual->Step(*actor, now);
  }
}

std::unique_ptr<CubicVisual> ActorMarkers::MakeCubic(int cubicId, int index) const {
  return SourceCubicVisual::For(stock, cubicId, index);
}

const ActorEventVisual* ActorMarkers::Of(int id) const {
  const auto found = visuals.find(id);
  return found == visuals.end() ? nullptr : found->second.Get();
}

int ActorMarkers::ActiveEmitters() const { return stock->pool.Used().emitters; }

}  // namespace orvessa
