/*
 * Keeps the fields of one actor consistent while packets report its movement, store, posture,
 * speed, mount and cubics. Values that can be refused are checked first, then the fields are
 * written; position, heading, actions, mount and cubics also raise a revision that readers
 * compare. Gestures, postures and special actions share actionRevision. An open store joins in
 * there too, because its owner stops and sits down.
 */
#include "state/world/world_entity.h"

#include <algorithm>

#include "protocol/localization.h"
#include "state/packet_checks.h"
#include "state/world/npc_speed_table.h"

namespace orvessa {

namespace {

// ObserveMount gives this template FlyingMountType when the reported type is 0.
constexpr std::int32_t FlyingMountNpc = 12621;

// The setup values do not count as open, so an actor that still prepares a store has no sign.
bool IsOpenStore(std::int32_t type) {
  return type == StoreOperation::Sell || type == StoreOperation::Buy || type == StoreOperation::Manufacture ||
         type == StoreOperation::PackageSell;
}

}  // namespace

bool WorldEntity::HasStoreSign() const { return !isNpc && !dead && IsOpenStore(operationType); }

// Sell, PackageSell and every value not named here share the sell title.
const std::string& WorldEntity::PrivateStoreTitle() const {
  if (operationType == StoreOperation::Buy) return privateStoreBuyTitle;
  return operationType == StoreOperation::Manufacture ? privateStoreManufactureTitle : privateStoreSellTitle;
}

std::string WorldEntity::PrivateStoreLabel() const {
  if (operationType == StoreOperation::Manufacture) return L::T("Мастерская");
  if (operationType == StoreOperation::Buy) return L::T("Покупка");
  return operationType == StoreOperation::PackageSell ? L::T("Оптовая продажа") : L::T("Продажа");
}

double WorldEntity::MovementSpeed() const {
  const bool swims = movementMedium == WaterMedium;
  // Only WaterMedium selects the swim speeds; any other medium uses the ground speeds.
  const double base = running ? (swims ? swimRunSpeed : runSpeed) : (swims ? swimWalkSpeed : walkSpeed);
  const double speed = base * moveMultiplier;
  // A run speed of 120 with a multiplier of 1.1 gives 132. A product that IsMagnitude refuses
  // becomes 0, so callers never get it.
  return IsMagnitude(speed) ? speed : 0;
}

void WorldEntity::RequireIdentity(std::int32_t id, const char* message) const {
  if (id != objectId) throw ArgumentError(message, "actor");
}

void WorldEntity::SetPosition(WorldPosition value) {
  position = value;
  // Rises even when the value is the same, so a repeated position still counts as news.
  ++positionRevision;
}

void WorldEntity::SetHeading(std::int32_t value) {
  heading = value;
  ++headingRevision;
}

void WorldEntity::StopAt(WorldPosition value) {
  // The destination is set to the same point, so no old target is left for a later reader.
  SetPosition(value);
  destination = value;
  moving = false;
}

void WorldEntity::ObserveStoreOperation(std::int32_t type) {
  using S = StoreOperation;
  Demand(Between(type, S::None, S::Last), "Invalid private store operation");
  // A new operation drops the titles of the other store kinds but keeps its own. Going from
  // SellSetup to Sell keeps the sell title, while going from Sell to Buy clears it. A repeated
  // operation leaves all titles alone.
  if (type != operationType) {
    if (type != S::Sell && type != S::SellSetup && type != S::PackageSell) privateStoreSellTitle.clear();
    if (type != S::Buy && type != S::BuySetup) privateStoreBuyTitle.clear();
    if (type != S::Manufacture && type != S::ManufactureSetup) privateStoreManufactureTitle.clear();
  }
  operationType = type;
  // HasStoreSign reads operationType, so this test must follow the assignment. NPCs and dead
  // actors keep the operation but are not made to sit.
  if (!HasStoreSign()) return;
  moving = false;
  // An owner who already sits keeps the current action, and actionRevision does not rise again.
  if (sitting) return;
  sitting = true;
  socialActionId = 0;
  postureAction = Posture::None;
  ++actionRevision;
}

void WorldEntity::ObserveStoreEnded() {
  // A store that is only being set up is left as it is.
  if (IsOpenStore(operationType)) ObserveStoreOperation(StoreOperation::None);
}

void WorldEntity::ObserveClan(std::int32_t clan, std::int32_t clanCrest, std::int32_t ally, std::int32_t allyCrest) {
  clanId = clan;
  // A crest is kept only together with its clan or alliance. A negative alliance id becomes 0 and
  // so drops its crest as well; the clan id is stored as given.
  clanCrestId = clanId != 0 ? std::max(0, clanCrest) : 0;
  allyId = std::max(0, ally);
  allyCrestId = allyId != 0 ? std::max(0, allyCrest) : 0;
  clanMembershipKnown = true;
}

void WorldEntity::ObserveClanAuthority(std::int32_t clan, std::int32_t pledgeType, std::int32_t privileges,
                                       bool leader) {
  const ClanAuthority next{objectId, clan, pledgeType, privileges, leader};
  // The snapshot is replaced only when its content differs, so readers may compare pointers to
  // detect a change.
  if (!next.Same(clanAuthority.get())) clanAuthority = std::make_shared<const ClanAuthority>(next);
}

void WorldEntity::ObserveNameColors(std::uint32_t nameColor, std::uint32_t titleColor) {
  nameColorBgr = nameColor;
  titleColorBgr = titleColor;
  nameColorKnown = titleColorKnown = true;
}

void WorldEntity::ApplyNpcSpeedBase() {
  npcSpeedBaseKnown = false;
  // For other actors only the flag is cleared; their speeds stay.
  if (!isNpc) return;
  const auto speeds = NpcSpeedTable::BuiltIn().TryGet(templateId, name);
  npcSpeedBaseKnown = speeds.has_value();
  runSpeed = speeds ? speeds->run : DefaultRunSpeed;
  walkSpeed = speeds ? speeds->walk : DefaultWalkSpeed;
}

void WorldEntity::ApplySummonSpeedBase(double run, double walk) {
  // One bad value rejects the pair: run 150 with walk 0 uses the table or the defaults for both.
  if (run < 1 || walk < 1) return ApplyNpcSpeedBase();
  runSpeed = run;
  walkSpeed = walk;
  npcSpeedBaseKnown = true;
}

void WorldEntity::ObserveSittingSnapshot(bool isSitting, double now) {
  // A dead actor never sits, whatever the snapshot says.
  if (dead) return ClearActorAction();
  // A snapshot may still show the old posture while the actor sits down or gets up.
  const bool changing = (postureAction == Posture::Sit || postureAction == Posture::Stand) && !actionFromChair &&
                        now >= actionStarted && now < actionStarted + PostureTransitionSeconds;
  // With actionStarted at 100, snapshots are ignored from 100 until just before 102.5. Chair
  // actions have no such window.
  if (changing) return;
  // ClearActorAction also resets sitting, so the new value must be written after it.
  if (isSitting != sitting) ClearActorAction();
  sitting = isSitting;
}

void WorldEntity::ClearActorAction() {
  socialActionId = 0;
  postureAction = Posture::None;
  actionFromChair = sitting = fakeDeath = false;
  chairId = 0;
  specialAction = ActorSpecialAction::None;
  ++actionRevision;
}

void WorldEntity::InterruptCombatAction() {
  // CombatVisuals() would create the state, so the optional is tested directly: without it there
  // is nothing to interrupt.
  if (!combatVisuals) return;
  combatVisuals->StopAttack();
  combatVisuals->CancelCast(ActorCombatPresentation::AnySkill);
}

// Unlike ClearActorAction, this leaves sitting, fakeDeath and the chair untouched.
void WorldEntity::BeginSpecialAction(ActorSpecialAction action, double now) {
  socialActionId = 0;
  postureAction = Posture::None;
  specialAction = action;
  actionStarted = now;
  ++actionRevision;
}

void WorldEntity::ObserveMount(std::int32_t type, std::int32_t npc) {
  Demand(Between(type, 0, LastMountType) && Between(npc, 0, NpcIdOffset), "Mount identity");
  // The NPC id decides whether there is a mount: without one any type becomes 0, and with one a
  // missing type is filled in. A type other than 0 is kept.
  if (npc == 0) {
    type = 0;
  } else if (type == 0) {
    type = npc == FlyingMountNpc ? FlyingMountType : 1;
  }
  if (npc == mountNpcId && type == mountType) return;
  mountNpcId = npc;
  mountType = type;
  ++mountRevision;
}

void WorldEntity::ObserveCubics(std::span<const std::uint16_t> values, std::int32_t agathion) {
  Demand(agathion >= 0 && values.size() <= MaximumCubics, "Cubic snapshot");
  Demand(!HasDuplicates(values), "Duplicate cubic");
  // ReplaceIfDifferent must stand first. After the || it would be skipped whenever the agathion
  // had changed, and the old cubics would remain.
  if (ReplaceIfDifferent(cubics, values) || agathion != agathionId) ++cubicRevision;
  agathionId = agathion;
}

}  // namespace orvessa
