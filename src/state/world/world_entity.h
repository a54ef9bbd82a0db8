#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>

#include "state/combat/actor_combat_presentation.h"
#include "state/id_list.h"
#include "state/world/character_stats.h"
#include "state/world/clan_authority.h"
#include "state/world/door.h"
#include "state/world/equipment_appearance.h"
#include "state/world/vehicle.h"
#include "state/world/world_position.h"

namespace orvessa {

// In packets an NPC's id is its template id plus this offset. Template ids go up to the same number.
inline constexpr std::int32_t NpcIdOffset = 1000000;
constexpr bool IsWireNpcId(std::int32_t id) { return id > NpcIdOffset && id <= 2 * NpcIdOffset; }

enum class ActorSpecialAction : std::int32_t { None, Revive, Knockback, PickUp };

// The values of WorldEntity::postureAction.
struct Posture {
  enum : std::int32_t { None = -1, Sit, Stand, FakeDeath, FakeDeathEnds };
};

// The values of WorldEntity::operationType.
struct StoreOperation {
  enum : std::int32_t {
    None,
    Sell,
    SellSetup,
    Buy,
    BuySetup,
    Manufacture,
    ManufactureSetup,
    PackageSell = 8,
    Last = 9,
  };
};

struct WorldRotationState {
  bool active = false;
  std::int32_t side = 0, speed = 0;
  std::int64_t revision = 0;

  void Start(std::int32_t newSide, std::int32_t newSpeed) { *this = {true, newSide, newSpeed, revision + 1}; }
  void Stop(std::int32_t newSpeed) { *this = {false, 0, newSpeed, revision + 1}; }
  bool operator==(const WorldRotationState&) const = default;
};

// One actor: a player, an NPC, a summon, a door. Only the packet decoders change it; all others read it, and detect
// changes by its revisions and by the identity of its snapshots. Times are seconds at which a packet arrived.
struct WorldEntity {
  static constexpr double PostureTransitionSeconds = 2.5;
  static constexpr double DefaultRunSpeed = 120, DefaultWalkSpeed = 60;
  static constexpr int MaximumCubics = 256;
  static constexpr std::int32_t FlyingMountType = 2, LastMountType = 3;
  static constexpr std::int32_t WaterMedium = 1, LastMedium = 2;
  static constexpr std::int32_t LastPvpFlag = 2;

  explicit WorldEntity(std::int32_t objectId = 0) : objectId(objectId) {}

  // Identity
  std::int32_t objectId;
  std::int32_t templateId = 0;  // 0 for players
  bool isNpc = false;           // also summons, server objects and doors
  std::string name, title;
  std::int32_t race = 0, sex = 0, classId = 0, level = 0;
  std::int32_t summonType = 0, summonOwnerId = 0;
  std::int32_t serverObjectType = 0, serverObjectEffect = 0;
  std::optional<DoorState> door;

  // Position and movement
  WorldPosition position;     // the last one that the server gave
  WorldPosition destination;  // where it is heading while it moves
  std::int32_t heading = 0;
  std::int32_t positionRevision = 0, headingRevision = 0, routeRevision = 0;
  bool moving = false, running = true;
  std::int32_t movementMedium = 0;
  double runSpeed = DefaultRunSpeed, walkSpeed = DefaultWalkSpeed, swimRunSpeed = 50, swimWalkSpeed = 50;
  double moveMultiplier = 1;
  bool npcSpeedBaseKnown = false;
  double collisionRadius = 0, collisionHeight = 0;
  WorldRotationState rotation;
  std::optional<PassengerState> passenger;

  // Combat
  double hp = 0, mp = 0, cp = 0, maxHp = 0, maxMp = 0, maxCp = 0;
  bool dead = false;
  bool attackable = false;  // can be attacked without forcing it
  std::int32_t physicalAttackSpeed = 0, magicAttackSpeed = 0;
  double attackMultiplier = 1;
  std::optional<ActorCombatPresentation> combatVisuals;
  CharacterStatsState characterStats;

  // Activity
  bool sitting = false, fakeDeath = false;
  std::int32_t postureAction = Posture::None;
  std::int32_t chairId = 0;
  bool actionFromChair = false;
  std::int32_t socialActionId = 0;
  std::int32_t socialEchoes = 0;  // counts gestures and level-ups
  ActorSpecialAction specialAction = ActorSpecialAction::None;
  double actionStarted = 0;
  std::int64_t actionRevision = 0;
  double levelUpStarted = -std::numeric_limits<double>::infinity();
  std::int64_t levelUpRevision = 0;
  double diceStarted = -std::numeric_limits<double>::infinity();
  std::int64_t diceRevision = 0;
  std::int32_t diceItemId = 0, diceNumber = 0;
  WorldPosition dicePosition;
  std::int32_t operationType = StoreOperation::None;
  std::string privateStoreSellTitle, privateStoreBuyTitle, privateStoreManufactureTitle;

  // Appearance
  std::int32_t hairStyle = 0, hairColor = 0, face = 0;
  Snapshot<EquipmentAppearance> equipment;
  Snapshot<NpcEquipmentAppearance> npcEquipment;
  std::int32_t weaponEnchant = 0, weaponVariation1 = 0, weaponVariation2 = 0;
  std::int32_t mountNpcId = 0, mountType = 0;
  std::int64_t mountRevision = 0;
  Snapshot<IdList> cubics = EmptyIdList();
  std::int32_t agathionId = 0;
  std::int64_t cubicRevision = 0;
  std::uint32_t nameColorBgr = 0xFFFFFF, titleColorBgr = 0xFFFFFF;
  bool nameColorKnown = false, titleColorKnown = false, npcNameHidden = false, hero = false;

  // Clan, reputation and relation to others
  std::int64_t relation = 0;
  std::int32_t reputation = 0;
  std::int32_t pvpFlag = 0;  // 1 flagged, 2 flagged and blinking
  bool relationKnown = false;
  std::int32_t clanId = 0, clanCrestId = 0, allyId = 0, allyCrestId = 0;
  bool clanMembershipKnown = false;
  Snapshot<ClanAuthority> clanAuthority;
  std::int32_t npcPledgeId = 0, npcLargeCrestId = 0;

  bool HasCombatVisuals() const { return combatVisuals.has_value(); }
  ActorCombatPresentation& CombatVisuals() { return combatVisuals ? *combatVisuals : combatVisuals.emplace(); }
  bool Mounted() const { return mountNpcId > 0; }
  bool FlyingMounted() const { return Mounted() && mountType == FlyingMountType; }
  bool IsSummon() const { return summonType != 0; }
  bool IsDoor() const { return door.has_value(); }
  bool HasStoreSign() const;
  bool HasWorkshop() const { return HasStoreSign() && operationType == StoreOperation::Manufacture; }
  bool HasPrivateStore() const { return HasStoreSign() && operationType != StoreOperation::Manufacture; }
  const std::string& PrivateStoreTitle() const;
  std::string PrivateStoreLabel() const;
  double MovementSpeed() const;  // units per second

  // For the packet decoders. Functions that can refuse a value do so before they change anything.
  void RequireIdentity(std::int32_t id, const char* message) const;
  void SetPosition(WorldPosition value);
  void SetHeading(std::int32_t value);
  void StopAt(WorldPosition value);
  void ObserveStoreOperation(std::int32_t type);
  void ObserveStoreEnded();
  void ObserveClan(std::int32_t clan, std::int32_t clanCrest, std::int32_t ally, std::int32_t allyCrest);
  void ObserveClanAuthority(std::int32_t clan, std::int32_t pledgeType, std::int32_t privileges, bool leader);
  void ObserveNameColors(std::uint32_t nameColor, std::uint32_t titleColor);
  void ApplyNpcSpeedBase();
  void ApplySummonSpeedBase(double run, double walk);
  void ObserveSittingSnapshot(bool isSitting, double now);
  void ClearActorAction();
  void InterruptCombatAction();
  void BeginSpecialAction(ActorSpecialAction action, double now);
  void ObserveMount(std::int32_t type, std::int32_t npc);
  void ObserveCubics(std::span<const std::uint16_t> values, std::int32_t agathion);

  bool operator==(const WorldEntity&) const = default;
};

}  // namespace orvessa
