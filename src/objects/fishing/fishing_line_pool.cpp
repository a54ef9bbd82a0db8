/*
 * Keeps one line renderer per fishing actor, keyed by object id, and refills them at each step.
 * Step hides them all, erases those whose actor no longer qualifies, and lets Draw enable the ones
 * that can be seen now. If the shader is unavailable there is no material, and Step draws nothing.
 */
#include "objects/fishing/fishing_line_pool.h"

#include "actors/actor_state.h"
#include "actors/dressing/avatar_equipment.h"
#include "state/fishing/fishing_store.h"
#include "state/world/world_state.h"
#include "world/engine_position.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

constexpr int BaitSegments = 12;
constexpr float LineWidth = 0.008f, BaitRadius = 0.035f, LongestLine = 12;
constexpr Color LineColor{0.85f, 0.85f, 0.7f, 0.8f};

}  // namespace

FishingLinePool::FishingLinePool() {
  Shader* shader = shading::UsableShader("Mobile/TargetRing");
  if (!shader) return;
  material = Material::Create(*shader, "Confirmed fishing line retained material");
  material->values.Set(shading::BaseColor, LineColor);
}

void FishingLinePool::Step(const WorldState& world, const ActorState& actors, const FishingStore& fishing) {
  // Moving, dying or putting the rod away ends the line even while the record still says it is
  // cast.
  const auto fishes = [&](int id) {
    const FishingActor* record = fishing.Actor(id);
    if (!record || !record->lineCast) return false;
    const WorldEntity* actor = world.Find(id);
    const ShownActor* shown = actors.Find(id);
    return actor && !actor->dead && !actor->moving && shown && shown->view.equipment &&
           shown->view.equipment->HasFishingRod();
  };
  Hide();
  std::erase_if(lines, [&](const auto& line) { return !fishes(line.first); });
  if (!material) return;
  for (const auto& [id, shown] : actors.visible) {
    if (fishes(id)) Draw(id, shown, EnginePosition(fishing.Actor(id)->bait), id == world.PlayerId());
  }
}

void FishingLinePool::Draw(int id, const ShownActor& shown, Vec3 bait, bool own) {
  const std::optional<Vec3> tip = shown.view.equipment->TryFishingLineOrigin();
  // Written as a negated <= so that a distance that is not a number is rejected too.
  if (!tip || !shown.avatar->IsActiveInScene() || !(glm::distance(*tip, bait) <= LongestLine)) return;
  if (!lines.contains(id)) {
    // When the pool is full, a new line is refused unless it is the player's own. His replaces the
    // one with the lowest id, which is first in the map.
    if (lines.size() == MaximumActors && !own) return;
    if (lines.size() == MaximumActors) lines.erase(lines.begin());
    lines[id] = Owned<SceneObject>(SceneObject::Create(Concat("Confirmed fishing line ", id)));
    auto& made = lines[id]->Add<LineRenderer>();
    made.materials = {material};
    made.startWidth = made.endWidth = LineWidth;
    made.castsShadows = made.receivesShadows = false;
  }
  lines[id]->SetLayer(shown.avatar->Layer());
  LineRenderer& line = *lines[id]->Find<LineRenderer>();
  line.SetEnabled(true);
  line.points = {*tip, bait};
  // Steps of 30 degrees. The last step, 12, repeats the angle of step 0 and closes the ring, which
  // lies level round the bait.
  for (int i = 0; i <= BaitSegments; ++i) {
    const float angle = glm::radians(360.0f * float(i) / BaitSegments);
    line.points.push_back(bait + BaitRadius * Vec3(std::cos(angle), 0, std::sin(angle)));
  }
  line.points.push_back(bait);
  ++active;
}

void FishingLinePool::Hide() {
  // Objects are kept for reuse; active then counts the lines drawn since this call.
  for (const auto& [id, line] : lines) line->Find<LineRenderer>()->SetEnabled(false);
  active = 0;
}

}  // namespace orvessa
