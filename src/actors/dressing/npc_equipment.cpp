/*
 * Keeps the models in an NPC's hands in step with the appearance last given to Observe. A change
 * releases the old models and starts a coroutine, which plans the parts, loads and attaches them
 * hidden one by one, and shows them together at the end. A failure that may pass sets a time after
 * which Observe starts again. Release cancels the token, by which a running coroutine knows that
 * its result is no longer wanted.
 */
#include "actors/dressing/npc_equipment.h"

#include <algorithm>
#include <cmath>

#include "actors/dressing/npc_hands.h"
#include "engine/collision/collider.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "measure/game_performance.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MostNodes = 8192, MostColliders = 64, MostReports = 1024;
constexpr int MostRetryDoublings = 4;

void Report(const std::string& problem) {
  if (FirstTimeSaid("npc gear", problem, MostReports)) LogWarning("OVNpcEquipment · ", problem);
}

// Held items must not collide with anything.
void DisableColliders(const SceneObject& instance) {
  std::vector<SceneObject*> nodes;
  std::vector<Collider*> colliders;
  instance.Collect(nodes, Include::Everything);
  instance.Collect(colliders, Include::Everything);
  if (nodes.size() > MostNodes || colliders.size() > MostColliders) throw DataError("NPC gear node/collider cap");
  for (Collider* collider : colliders) collider->SetEnabled(false);
}

// Only these two kinds of failure lead to a retry; others, such as DataError, are reported and
// left.
bool MayPass(const std::exception& failure) {
  return dynamic_cast<const IoError*>(&failure) || dynamic_cast<const TimeoutError*>(&failure);
}

}  // namespace

NpcEquipment::NpcEquipment(Clock& clock) : clock(clock) {}

// Defined here because NpcHands is incomplete in the header, and unique_ptr needs the whole type
// to delete it.
NpcEquipment::~NpcEquipment() = default;

void NpcEquipment::Initialize(SceneObject& model, LoadPartTemplate loader, WeaponLookup bindings,
                              const WorldNPCBinding* binding, std::function<bool()> contentOwner) {
  if (!loader) throw NullArgumentError("loader");
  if (!bindings) throw NullArgumentError("bindings");
  if (!contentOwner) throw NullArgumentError("contentOwner");
  Release();
  rig = model;
  load = std::move(loader);
  hands = std::make_unique<NpcHands>(model, std::move(bindings), binding);
  ownerCurrent = std::move(contentOwner);
}

void NpcEquipment::Observe(const NpcEquipmentAppearance& appearance) {
  const auto scope = GamePerformance::Measure("Actors.NpcEquipmentObserve");
  if (!rig || !IsRunning() || !ownerCurrent()) return Release();
  const bool same = current && current->SameHands(&appearance);
  if (same && !RetryPending()) return;
  GamePerformance::Increment("Actors.NpcEquipmentChanges");
  if (!same) {
    lastReported.clear();
    retryCount = 0;
  }
  // Clears `current` and replaces the cancel source, so it must come before the two lines that set
  // the one and take a token from the other.
  Release();
  current = appearance;
  Equip(appearance, pending.Token()).Detach();
}

void NpcEquipment::Release() {
  ++generation;
  current.reset();
  nextRetry.reset();
  loading = false;
  std::exchange(pending, CancelSource()).Cancel();
  attached.ReleaseAll();
}

// Takes the appearance by value, since the coroutine may run on after Observe has returned and the
// caller's object is gone.
Task<> NpcEquipment::Equip(NpcEquipmentAppearance appearance, CancelToken token) {
  error.clear();
  loading = true;
  try {
    const NpcHands::Plan plan = hands->PlanFor(appearance.rightHandItemId, appearance.leftHandItemId);
    std::ranges::for_each(plan.problems, Report);
    for (const NpcHands::Planned& part : plan.parts) {
      GamePerformance::Increment("Actors.NpcEquipmentLoadRequests");
      const Ref<SceneObject> original = co_await load(part.modelId, token);
      const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
      // Much can change during the two waits, so this is checked right before attaching; no other
      // wait follows until the next part.
      if (token.IsCancelled() || !ownerCurrent()) throw CancelledError(token);
      const auto scope = GamePerformance::Measure("Actors.NpcEquipmentAttach");
      SceneObject& instance =
          attached.Stage(original, *part.anchor, Concat("NPC equipment ", part.item), part.left, rig->Layer());
      DisableColliders(instance);
      instance.SetLocalScale(instance.LocalScale() * part.scale);
    }
    GamePerformance::Increment("Actors.NpcEquipmentAttached", attached.Publish());
    error = Join(plan.problems, "; ");
    retryCount = 0;
  } catch (const std::exception& failure) {
    // Release has already removed the models, and a newer run may have staged its own and set
    // `loading`, so a cancelled run must touch neither.
    if (token.IsCancelled()) co_return;
    attached.ReleaseStaged();
    if (!dynamic_cast<const CancelledError*>(&failure) && ownerCurrent()) Fail(failure);
  }
  loading = false;
}

void NpcEquipment::Fail(const std::exception& failure) {
  error = failure.what();
  if (!MayPass(failure)) return Report(error);
  // The waits are 1, 2, 4 and 8 by the clock, and stay at 8 from the fourth failure on.
  retryCount = std::min(retryCount + 1, MostRetryDoublings);
  nextRetry = clock.Now() + std::ldexp(1.0, retryCount - 1);
  if (std::exchange(lastReported, error) != error) LogWarning("OVNpcEquipment · ", error);
}

}  // namespace orvessa
