/*
 * Turns taps, button presses and server events into commands for the session. Request and Send let
 * one command run at a time, and a selection also stays pending until TakeAnswer or the time limit
 * in Observe clears it. An action that needs another target first waits as a companion: SelectFor
 * stores it, TakeAnswer confirms it, and FollowCompanion carries it out from Observe.
 * ObservePacket notices server events by comparing store revisions with those it saw last. Nearly
 * all of this state sits in turn, which Reset replaces as a whole.
 */
#include "controls/targeting/combat_interaction.h"

#include <algorithm>

#include "controls/targeting/nearby_target_selection.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/senders/action_senders.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_skill_cooldowns.h"
#include "state/combat/combat_store.h"

namespace orvessa {
namespace {

// All of these are spans in seconds, added to c.Now() to give a moment at which something ends or
// may happen again.
constexpr double AnswerSeconds = 3, NoticeSeconds = 2.5, EngagedAfterPress = 8, EngagedAfterHit = 3;
constexpr double AutoTargetSeconds = 0.5, AutoTargetSkipSeconds = 3, PruneSeconds = 1, UnknownAttackSeconds = 0.65;
constexpr float SmallestTapScale = 0.5f;
constexpr int ToggleRunAction = 1;

// Accepts null. A Manufacture actor counts even without a private store, so InteractWithStore asks
// HasPrivateStore() again to choose how to open it.
bool IsStoreActor(const WorldEntity* actor) {
  return actor && !actor->isNpc && !actor->dead &&
         (actor->HasPrivateStore() || actor->operationType == StoreOperation::Manufacture);
}

}  // namespace

// ---- How it stands

int CombatInteraction::TargetId() const { return Combat() ? Combat()->target.ObjectId() : 0; }

// Returns the living target of a living character. Null if the character is its own target.
const WorldEntity* CombatInteraction::LivingTarget() const {
  const WorldEntity* target = World().Find(TargetId());
  // Death is looked up in both the world entity and the combat store; either one is enough to rule
  // the target out.
  const bool lives = target && c.LivingPlayer() && target != c.Player() && !target->dead && !Combat()->target.Dead();
  return lives ? target : nullptr;
}

bool CombatInteraction::IsActive(int id) const {
  const SceneObject* avatar = c.actors.Avatar(id);
  return avatar && avatar->IsActiveInScene();
}

bool CombatInteraction::CanAttack() const {
  const WorldEntity* target = LivingTarget();
  // A character of another player needs no forceAttack here. An NPC that is not attackable does.
  return target && !Selecting() && c.actors.Avatar(TargetId()) && (!target->isNpc || target->attackable || forceAttack);
}

bool CombatInteraction::FriendlyNpc() const {
  const WorldEntity* target = LivingTarget();
  return target && !forceAttack && target->isNpc && !target->attackable;
}

bool CombatInteraction::StoreTarget() const { return !forceAttack && !Selecting() && IsStoreActor(LivingTarget()); }

// Nothing has to end an engagement explicitly: it lapses with time, with a change of target or
// with the target's death.
bool CombatInteraction::Engaged(int id) const {
  return id == TargetId() && turn.engaged.Holds(id, c.Now()) && LivingTarget();
}

bool CombatInteraction::IsAttacking(int id) const {
  const auto found = turn.attackUntil.find(id);
  // Observe removes old entries only about once a second, so the time has to be compared here too.
  return found != turn.attackUntil.end() && c.Now() < found->second;
}

// The result points into turn.casting. Adding other casts does not move it, but it dangles once
// this entry is erased or turn is replaced.
const CombatInteraction::CastVisual* CombatInteraction::Casting(int id) const {
  const auto found = turn.casting.find(id);
  const WorldEntity* actor = found != turn.casting.end() ? World().Find(id) : nullptr;
  return actor && !actor->dead && c.Now() < found->second.ends ? &found->second : nullptr;
}

double CombatInteraction::AttackSeconds(int id) const {
  const WorldEntity* actor = World().Find(id);
  return actor ? CombatPresentation::AttackSeconds(*actor) : UnknownAttackSeconds;
}

bool CombatInteraction::CanInteractWithNearbyNpc(int id, Companion::Kind kind) const {
  const WorldEntity* actor = World().Find(id);
  // InRange rejects a null actor, so it must stay ahead of actor->isNpc. The last test pairs
  // Attack with attackable NPCs and Talk with the others.
  return c.Entered() && NearbyTargetSelection::InRange(c.Player(), actor) && actor->isNpc && IsActive(id) &&
         actor->attackable == (kind == Companion::Kind::Attack);
}

void CombatInteraction::Notice(std::string text) {
  turn.notice = std::move(text);
  turn.noticeUntil = c.Now() + NoticeSeconds;
}

void CombatInteraction::Engage(int id, double seconds) {
  const double until = c.Now() + seconds;
  // An engagement with the same actor is only ever lengthened. A press at 100 lasts until 108; a
  // hit at 101 with a 0.65 s attack would give 104.65 and changes nothing, while one at 106
  // extends it to 109.65. Another actor replaces it at once.
  if (id != 0 && id != World().PlayerId() && !turn.engaged.Holds(id, until)) turn.engaged = {id, until};
}

// ---- Sending

void CombatInteraction::Request(AsyncAction send) {
  // A command that comes while another is under way is dropped, not queued.
  if (!CommandPending() && c.Entered()) Send(std::move(send)).Detach();
}

Task<> CombatInteraction::Send(AsyncAction send) {
  turn.commandPending = true;
  try {
    co_await send();
  } catch (const std::exception& error) {
    // Reads the pending id, so it must come before the reset below.
    if (const ShownActor* chosen = c.actors.Find(turn.pending.id); chosen && chosen->IsLogicalAnchor())
      LogWarning("[NpcPresence] target request failed: ", ErrorName(error));
    // Nothing will answer a request that failed, so the selection and its companion are dropped
    // now instead of blocking Idle() until their time runs out.
    turn.pending = {};
    turn.companion.reset();
    Notice(L::T("Не удалось отправить действие"));
  }
  turn.commandPending = false;
}

// Leaves pending alone, so unlike SelectCore it does not wait for a change of target.
void CombatInteraction::SendAction(int id) {
  Request([this, id] { return senders::SelectTarget(*c.client.session, id, c.Player()->position); });
}

void CombatInteraction::SelectCore(int id, bool selectOnly) {
  if (!c.LivingPlayer() || !Idle() || !c.Entered() || !c.actors.Avatar(id) || !World().Find(id)) return;
  // Set before the request, so that Selecting() already holds while the command is being sent.
  // Idle() was checked above, so Request does not drop it for a pending command.
  turn.pending = {id, c.Now() + AnswerSeconds};
  if (!selectOnly) return SendAction(id);
  Request([this, id] { return senders::SelectTargetOnly(*c.client.session, id); });
}

void CombatInteraction::SelectFor(int id, Companion::Kind kind) {
  // The companion is stored even if SelectCore then sends nothing. Select relies on this for a
  // second tap.
  turn.companion = {{id, c.Now() + AnswerSeconds}, kind};
  SelectCore(id);
}

// ---- What the player asks for

void CombatInteraction::Select(int id) {
  turn.companion.reset();
  const WorldEntity* actor = World().Find(id);
  if (!actor) return;
  const bool store = privateStoreInteraction && c.LivingPlayer() && actor->HasPrivateStore() && c.actors.Avatar(id);
  // A second tap before the answer arrives. SelectCore sends nothing, as a selection is pending;
  // only the companion is added, and the answer to the first tap confirms it.
  if (id == turn.pending.id && store) return SelectFor(id, Companion::Kind::Store);
  if (id == turn.pending.id && actor != c.Player() && !actor->isNpc && !actor->HasPrivateStore())
    return SelectFor(id, Companion::Kind::Follow);
  // The store's owner is already the confirmed target, so no selection has to come first.
  if (store && !Selecting() && id == TargetId()) return Request([this, id] { return privateStoreInteraction(id); });
  SelectCore(id);
}

void CombatInteraction::AutoSelect(int id) {
  // Selecting the current target again would act on it, so that case is left out.
  if (id != TargetId()) SelectCore(id);
}

void CombatInteraction::AutoTarget(const NearbyTargetSelection& selection) {
  const double now = c.Now();
  if (TargetId() != 0 || !Idle() || now < turn.nextAutoTarget || !c.LivingPlayer() || !AutoTargetAllowed()) return;
  // Moved on even when no monster is found, so the search with its sight tests runs at most twice
  // a second.
  turn.nextAutoTarget = now + AutoTargetSeconds;
  // The candidates date from the last time the selection was built, so each is checked again
  // against the present world. The skip keeps a target the player has just cleared from being
  // chosen again for 3 seconds.
  const int id = selection.FirstMonster([this](int id) {
    return !turn.autoTargetSkip.Holds(id, c.Now()) && NearbyTargetSelection::Monster(World().Find(id)) &&
           picking.InSight(id);
  });
  SelectCore(id, /*selectOnly=*/true);
}

void CombatInteraction::NextTarget() {
  const int id = CombatTargeting::Next(World(), c.actors, TargetId(), [this](int id) { return picking.InSight(id); });
  id != 0 ? Select(id) : Notice(L::T("Рядом нет доступных целей"));
}

void CombatInteraction::Attack() {
  turn.companion.reset();
  // Comes before the attack: a living store owner gets the store opened unless forceAttack is set.
  if (StoreTarget()) return InteractWithStore();
  if (!CanAttack()) return;
  Engage(TargetId(), EngagedAfterPress);
  Request([this] { return senders::AttackTarget(*c.client.session, TargetId(), c.Player()->position); });
}

void CombatInteraction::InteractWithNpc(int id) {
  turn.companion.reset();
  if (!Idle() || !IsActive(id)) return;
  // The present target needs no selection and no range check; any other NPC must be near and goes
  // through a companion.
  if (id == TargetId() && FriendlyNpc()) return SendAction(id);
  if (CanInteractWithNearbyNpc(id, Companion::Kind::Talk)) SelectFor(id, Companion::Kind::Talk);
}

void CombatInteraction::AttackNearbyNpc(int id) {
  turn.companion.reset();
  if (!Idle() || !CanInteractWithNearbyNpc(id, Companion::Kind::Attack)) return;
  if (id == TargetId() && LivingTarget()) return Attack();
  // Engaged() stays false until this actor is the target. TakeAnswer keeps the engagement if the
  // answer names the same id and drops it otherwise.
  Engage(id, EngagedAfterPress);
  SelectFor(id, Companion::Kind::Attack);
}

void CombatInteraction::InteractWithStore() {
  turn.companion.reset();
  const WorldEntity* actor = LivingTarget();
  if (!IsStoreActor(actor) || !Idle() || !IsActive(TargetId())) return;
  turn.engaged = {};
  // Manufacture actors without a private store, and any store while the callback is unset, get the
  // ordinary action.
  if (!actor->HasPrivateStore() || !privateStoreInteraction) return SendAction(TargetId());
  Request([this] { return privateStoreInteraction(TargetId()); });
}

void CombatInteraction::Clear() {
  turn.companion.reset();
  // TargetId() still gives the old target here, because the store changes only with the server's
  // answer.
  turn.autoTargetSkip = {TargetId(), c.Now() + AutoTargetSkipSeconds};
  turn.engaged = {};
  Request([this] { return senders::ClearTarget(*c.client.session); });
}

void CombatInteraction::CancelCast() {
  // The cast itself stays in turn.casting until ObservePacket sees the cancellation or the entry
  // expires.
  if (CastingOwn()) Request([this] { return senders::CancelAction(*c.client.session); });
}

void CombatInteraction::ToggleRun() {
  Request(
      [this] { return senders::UseAction(*c.client.session, ToggleRunAction, /*control=*/false, /*shift=*/false); });
}

void CombatInteraction::HandlePointer(const MobileJoystick& joystick, bool modal) {
  if (modal || !c.LivingPlayer()) return taps.Cancel();
  if (const std::optional<Vec2> point = taps.Read(joystick, TapScale())) Tap(*point);
}

int CombatInteraction::ActorAt(Vec2 point) {
  const int id = picking.PickTarget(c.RayThrough(point));
  // An exact hit wins over a near one. The tolerance grows with the interface scale but never
  // falls below half: a scale of 0.3 counts as 0.5, a scale of 2 as 2.
  return id != 0 ? id : picking.PickNearTap(point, std::max(TapScale(), SmallestTapScale) * ActorPicking::NearTapSlop);
}

void CombatInteraction::Tap(Vec2 point) {
  if (const int id = ActorAt(point)) return Select(id);
  // The target stays, and so does what was chosen from the list of those nearby.
  if (turn.companion && !turn.companion->IsNearby()) turn.companion.reset();
  turn.engaged = {};
  if (groundTap) groundTap(point);
}

// ---- What the server says

void CombatInteraction::ObservePacket(const WorldPacket& packet) {
  if (!Combat()) return;
  const CombatStore& store = *Combat();
  const SkillEvents& skills = store.skills;
  const Revisions now{store.target.Revision(), store.target.FailureRevision(), store.AttackRevision(),
                      skills.UseRevision(),    skills.LaunchRevision(),        skills.CancelRevision()};
  // Remembers the new revisions while fetching the old ones, so a change is handled in one call
  // only. Several events of one kind between two calls count as one.
  const Revisions before = std::exchange(turn.seen, now);
  // A negative, infinite or NaN age counts as zero, which keeps it out of the times computed
  // below.
  const double age = std::isfinite(packet.age) && packet.age > 0 ? packet.age : 0;
  CombatSkillCooldowns& cooldowns = c.client.stores.cooldowns;

  const bool refused = now.failure != before.failure;
  if (refused || now.target != before.target) TakeAnswer(refused);
  if (refused) cooldowns.CastRefused(packet.now);
  if (now.attack != before.attack) TakeAttack(*store.LastAttack(), age);
  if (now.use != before.use) TakeSkillUse(*skills.LastUse(), packet.now - age);
  if (now.launch != before.launch) {
    const auto cast = turn.casting.find(skills.LastLaunch()->casterId);
    // A launch ends the cast only if the skill matches, so a launch of an earlier skill does not
    // remove a newer cast. A cancellation below ends whatever the caster has.
    if (cast != turn.casting.end() && cast->second.skillId == skills.LastLaunch()->skillId) turn.casting.erase(cast);
  }
  if (now.cancel != before.cancel) {
    turn.casting.erase(skills.LastCancelledCaster());
    if (skills.LastCancelledCaster() == World().PlayerId()) cooldowns.CastEnded();
  }
}

// Any change of target or any refusal counts as the answer, whichever actor it names. The
// companion is only marked here; FollowCompanion acts later, when the command itself has finished.
void CombatInteraction::TakeAnswer(bool refused) {
  turn.pending = {};
  if (turn.engaged.id != TargetId()) turn.engaged = {};
  if (!turn.companion) return;
  if (refused || turn.companion->id != TargetId() || Combat()->target.Dead()) return turn.companion.reset();
  turn.companion->confirmed = true;
}

void CombatInteraction::TakeAttack(const ServerAttack& attack, double age) {
  const int attacker = attack.attackerId, own = World().PlayerId();
  const double seconds = AttackSeconds(attacker);
  // The attack began age seconds ago: with 0.65 s and an age of 0.2, 0.45 s remain. An attack
  // older than its length ends in the past and is not shown.
  if (c.actors.Avatar(attacker)) turn.attackUntil[attacker] = c.Now() + seconds - age;
  const auto hits = [&](int id) { return std::ranges::count(attack.hits, id, &AttackHit::objectId) > 0; };
  if (attacker == own) {
    if (hits(TargetId())) Engage(TargetId(), seconds + EngagedAfterHit);
    return;
  }
  // An actor that strikes the character becomes its target, if it has none.
  const WorldEntity* foe = World().Find(attacker);
  // An attack that is already over no longer picks a target, and neither does one that missed the
  // character.
  if (age > seconds || TargetId() != 0 || Selecting() || !foe || foe->dead || !hits(own) || AutoFarmRunning()) return;
  NearbyTargetSelection::Monster(foe) ? SelectCore(attacker, /*selectOnly=*/true) : Select(attacker);
}

void CombatInteraction::TakeSkillUse(const ServerSkillUse& use, double at) {
  CombatSkillCooldowns& cooldowns = c.client.stores.cooldowns;
  const bool own = use.casterId == World().PlayerId();
  const double seconds = use.hitMilliseconds / 1000.0;
  cooldowns.Observe(use, World().PlayerId(), at);
  if (own && use.targetId == TargetId() && NearbyTargetSelection::Monster(World().Find(use.targetId)))
    Engage(use.targetId, seconds + EngagedAfterHit);
  // An instant skill on the caster itself that has a shot visual is no cast: CastStarted is not
  // called, and an earlier entry in turn.casting stays.
  if (use.targetId == use.casterId && use.hitMilliseconds == 0 &&
      ShotVisuals::FromSkill(use.skillId) != ShotVisualKind::None)
    return;
  if (own) cooldowns.CastStarted(use.skillId, at + seconds);
  // With a start at 49.8 and 1500 ms, the cast ends at 51.3. A new cast replaces the actor's
  // previous one.
  if (c.actors.Avatar(use.casterId)) turn.casting[use.casterId] = {use.skillId, use.level, at, at + seconds};
}

// ---- Each frame

void CombatInteraction::Observe() {
  if (!Combat()) return;
  c.client.stores.combat->Observe(World());
  turn.seen.target = Combat()->target.Revision();  // the loss of a target is no answer to a request

  const double now = c.Now();
  // A selection whose actor has vanished is dropped without a notice; only running out of time
  // tells the player.
  if (!c.LivingPlayer() || !World().Find(turn.pending.id) || !c.actors.Avatar(turn.pending.id)) turn.pending = {};
  if (Selecting() && now >= turn.pending.until) {
    turn.pending = {};
    Notice(L::T("Нет подтверждения выбора цели"));
  }
  // Runs after pending has been brought up to date, since FollowCompanion gives up while a
  // selection is pending.
  if (turn.companion) FollowCompanion();
  CloseOnKill();
  picking.RefreshParts();

  // Whatever has to happen every frame belongs above this return.
  if (now < turn.nextPrune) return;
  turn.nextPrune = now + PruneSeconds;
  std::erase_if(turn.attackUntil,
                [&](const auto& entry) { return entry.second < now || !c.actors.Avatar(entry.first); });
  std::erase_if(turn.casting,
                [&](const auto& entry) { return !IsCasting(entry.first) || !c.actors.Avatar(entry.first); });
}

void CombatInteraction::FollowCompanion() {
  using enum Companion::Kind;
  const Companion companion = *turn.companion;
  const int id = companion.id;
  const WorldEntity* actor = World().Find(id);
  const bool possible = actor && c.LivingPlayer() && c.Now() < companion.until &&
                        (!companion.IsNearby() || CanInteractWithNearbyNpc(id, companion.kind)) &&
                        (companion.kind != Store || (actor->HasPrivateStore() && IsActive(id)));
  // Still waiting for the answer, or for the command to finish: Request would drop the action
  // while one is pending.
  if (possible && (!companion.confirmed || CommandPending())) return;
  // Cleared before acting, so that the action happens once; the copy above keeps its kind.
  turn.companion.reset();
  // Observe can register the loss of a target without calling TakeAnswer, so a confirmed companion
  // still has to match the target.
  if (!possible || Selecting() || id != TargetId() || !LivingTarget()) return;
  switch (companion.kind) {
    case Follow: return SelectCore(id);
    case Store: return Request([this, id] { return privateStoreInteraction(id); });
    case Talk: return SendAction(id);
    case Attack: return this->Attack();
  }
}

void CombatInteraction::CloseOnKill() {
  const WorldEntity* target = World().Find(TargetId());
  if (!target || !target->isNpc || target->IsDoor()) return;
  if (!target->dead && !Combat()->target.Dead()) {
    // Remembers that this target was seen alive, so that a target selected when already dead is
    // not closed.
    if (target->attackable) turn.aliveTarget = TargetId();
    return;
  }
  // While a command or selection is pending, aliveTarget is kept and the closing is tried again
  // next frame.
  if (turn.aliveTarget != TargetId() || !Idle() || !CloseTargetOnKill() || AutoFarmRunning()) return;
  if (target->combatVisuals && !target->combatVisuals->DeathShown(c.Now())) return;
  turn.engaged = {};
  turn.aliveTarget = 0;
  // Sent directly and not through Clear, which would also drop the companion and set the
  // auto-target skip.
  Request([this] { return senders::ClearTarget(*c.client.session); });
}

void CombatInteraction::Reset() {
  // Send writes to turn after its await, so tasks are stopped before turn is replaced.
  StopTasks();
  taps.Cancel();
  turn = {};
  forceAttack = false;
}

}  // namespace orvessa
