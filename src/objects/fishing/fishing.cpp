/*
 * Tracks one pending request to fish or stop, and turns the store's fishing records into clips and
 * lines. RequestFishing sets sending and awaitedSince, and either one blocks the next request. The
 * wait ends when a packet changes the own line's revision, when the player dies, when the send
 * fails or when patience runs out. In a frame, TryAnimateFishing chooses an actor's clip from his
 * record, and UpdateFishingVisuals then checks the wait and steps the line pool.
 */
#include "objects/fishing/fishing.h"

#include "actors/animation/avatar_animation.h"
#include "actors/animation/clip_choice.h"
#include "controls/targeting/combat_interaction.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

using Motion = FishingMotion;

// Counted from just before the send begins, so a slow send uses up part of it.
constexpr double AnswerPatienceSeconds = 8;

// The motion's numeric value indexes Prefixes, so their order must follow the enum. The first
// state with a matching name wins; nullptr if the avatar has none.
ClipState* ClipOf(const AvatarAnimation& animation, Motion motion) {
  constexpr std::array Prefixes{"Fishing_Fly_", "Fishing_wait_", "Fishing_pull_", "Fishing_control_", "Fishing_end_"};
  for (ClipState* state : animation.Player()->States()) {
    if (NameStarts(state->name, Prefixes[int(motion)])) return state;
  }
  return nullptr;
}

}  // namespace

bool Fishing::ApplyFishingPacket(const WorldPacket& packet) {
  // An accepted packet that leaves this revision unchanged does not count as the answer, and the
  // wait goes on.
  const std::int64_t before = store.OwnLineRevision();
  if (!store.Apply(packet.bytes, c.client.stores.world.PlayerId(), packet.age)) return false;
  if (store.OwnLineRevision() != before) {
    awaitedSince.reset();
    notice = nullptr;
  }
  return true;
}

Task<> Fishing::RequestFishing(bool start) {
  // Only starting needs water; a stop may be requested anywhere.
  if (Asking() || !MayAsk() || (start && !store.AtFishingWater())) co_return;
  const std::shared_ptr<GameSession> owner = c.client.session;
  sending = true;
  awaitedSince = c.Now();
  notice = start ? L::N("Запрос на рыбалку отправлен серверу") : L::N("Запрос остановки отправлен серверу");
  bool sent = false;
  try {
    sent = co_await owner->SendWorld(FishingRequests::AutoFish(start));
  } catch (const std::exception&) {
    // The notice below reports the failure.
  }
  // Once the session has changed during the await, the request state may belong to the new one, so
  // it is left alone. Reset clears sending for this case.
  if (c.client.session != owner) co_return;
  sending = false;
  // awaitedSince stays set after a successful send, so Asking() holds until the answer or the time
  // limit.
  if (sent) co_return;
  awaitedSince.reset();
  notice = L::N("Не удалось отправить запрос рыбалки");
}

void Fishing::WatchRequest() {
  if (c.Player() && c.Player()->dead) {
    store.Forget(c.Player()->objectId);
    if (store.WaterProbe().known) store.InvalidateWater();
    awaitedSince.reset();
  } else if (awaitedSince && c.Now() - *awaitedSince > AnswerPatienceSeconds) {
    awaitedSince.reset();
    notice = L::N("Подтверждение не получено");
  }
}

std::string Fishing::Status() const {
  if (notice) return L::T(notice);
  if (Own() && Own()->lineCast) return L::T("Леска заброшена");
  if (!Observed()) return L::T("Место для рыбалки");
  // Own() is not null here, because Observed() has checked it.
  return Own()->outcome == FishingOutcome::Caught ? L::T("Сервер: улов. Ожидаем следующий заброс")
                                                  : L::T("Заброс завершён. Ожидаем сервер");
}

bool Fishing::TryAnimateFishing(const WorldEntity& actor, ShownActor& shown) {
  const int id = actor.objectId;
  if (actor.dead) ForgetFishingActor(id);
  const FishingActor* record = store.Actor(id);
  if (!record || actor.moving || combat.IsCasting(id) || combat.IsAttacking(id)) return false;
  AvatarAnimation& animation = *shown.view.animation;
  // The end motion is shown although the line is out of the water; the others need a cast line.
  if ((!record->lineCast && record->motion != Motion::End) || !animation.Player()) return false;

  // A motion plays once. While the line is in the water, the actor then plays the waiting clip.
  const auto elapsed = float(std::max(0.0, store.Now() - record->motionSeconds));
  // A missing clip counts as over, a looping one never does.
  const auto isOver = [&](const ClipState* state) {
    return !state || (state->wrap != ClipWrap::Loop && elapsed >= state->clip->Length());
  };
  Playing& last = playing[id];
  const bool known = last.revision == record->revision;
  // The clip still runs and nothing has replaced it. Otherwise the code below chooses again and
  // resumes at the elapsed time.
  if (known && !isOver(last.clip.Get()) && !shown.clip && animation.LastState() == last.clip.Get()) return true;
  // Nothing was left to play for this revision, so wait for a new one.
  if (known && !last.clip) return false;

  ClipState* state = record->motion == Motion::Wait ? nullptr : ClipOf(animation, record->motion);
  if (state) state->wrap = ClipWrap::HoldLast;
  if (!isOver(state)) {
    // Joins a motion already under way: seen 1.2 s after its start, the clip begins at 1.2 s.
    state->time = elapsed;
  } else if ((state = record->lineCast ? ClipOf(animation, Motion::Wait) : nullptr)) {
    state->wrap = ClipWrap::Loop;
  }
  last = {state, record->revision};
  if (!state) return false;
  state->speed = 1;
  animation.activeLocomotion = {};
  // The early return above needs this to be empty on the next frame.
  shown.clip.reset();
  animation.PlayVisualClip(*state, ClipChoice::CrossFadeSeconds);
  return true;
}

void Fishing::UpdateFishingVisuals() {
  WatchRequest();
  if (!c.client.InWorld() || c.Halted()) return lines ? lines->Hide() : void();
  if (!lines && !store.IsEmpty()) lines.emplace();
  if (lines) lines->Step(c.client.stores.world, c.actors, store);
}

// A living actor loses only his clip memory; his record goes only if he is dead or no longer in
// the world.
void Fishing::ForgetFishingActor(int id) {
  playing.erase(id);
  if (const WorldEntity* actor = c.client.stores.world.Find(id); !actor || actor->dead) store.Forget(id);
}

void Fishing::InvalidateFishingWater() {
  lines.reset();
  store.InvalidateWater();
}

void Fishing::Reset() {
  lines.reset();
  playing.clear();
  store.Reset();
  sending = false;
  awaitedSince.reset();
  notice = nullptr;
}

}  // namespace orvessa
