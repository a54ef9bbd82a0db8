/*
 * Builds the sandbox's own store keepers, and opens and closes the stall of a keeper, be he one of
 * those or a player. A stall is described by the keeper's body: the operation type gives its kind,
 * and one of three titles holds its sign. OpenStall fills in both, shows the body and sends the
 * sign to all. SignOf reads the body, so that must be filled in first. CloseStall clears the type
 * and lets the keeper rise a moment later.
 */
#include "sandbox/trade/keepers.h"

#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/population.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/route.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t FirstKeeperId = 700'001, North = 49152;
constexpr int Spacing = 70, LooksApart = 5;
constexpr double GetsUpAfter = 0.3;
// Places on both sides of the way to the pier. The signs can be read from the street, and Kort's name from the ferry.
constexpr int OnTheQuay[] = {82230, 82390, 82840, 83000}, RowY = 149870;

// Chooses the title by the operation type, which must therefore be set before this is called. A
// package sale shares the title of an ordinary sale, and SignOf reads it from there.
std::string& SignPlace(WorldEntity& body) {
  if (body.operationType == StoreOperation::Manufacture) return body.privateStoreManufactureTitle;
  return body.operationType == StoreOperation::Buy ? body.privateStoreBuyTitle : body.privateStoreSellTitle;
}

}  // namespace

Actor Keeper(int number, std::string_view name, std::int32_t operation, const Actor* near) {
  Actor keeper = CrowdMember(number * LooksApart);
  WorldEntity& body = keeper.body;
  body.objectId = FirstKeeperId + number;
  body.name = packets::Spoken(name);
  // Without an actor to sit near, the number picks a place on the quay and must be 0 to 3.
  // Otherwise numbers 0, 1, 2 and 3 are placed at x offsets of -140, -70, 0 and 70 from him, in
  // one row.
  keeper.home = near
                    ? FootingAt(near->body.position.x - 2 * Spacing + number * Spacing, near->body.position.y - Spacing)
                    : FootingAt(OnTheQuay[number], RowY);
  body.position = keeper.home;
  body.heading = near ? North / 3 : North;
  body.operationType = operation;
  body.sitting = true;
  return keeper;
}

Bytes SignOf(const Actor& keeper) {
  const WorldEntity& body = keeper.body;
  if (body.operationType == StoreOperation::PackageSell)
    return packets::Begin(WorldOpcode::PackageSign).D(body.objectId).S(body.privateStoreSellTitle).Bytes();
  return packets::StoreSign({.ownerId = body.objectId,
                             .buy = body.operationType == StoreOperation::Buy,
                             .manufacture = body.operationType == StoreOperation::Manufacture,
                             .title = body.PrivateStoreTitle()});
}

bool MaySetUpStall(const Actor& player) {
  const WorldEntity& body = player.body;
  if (body.dead || !IsAtPeace(player)) return false;
  // The first reason that holds is the one told, so a mounted player in the water hears about the
  // mount.
  const char* reason = body.Mounted()              ? "Сначала нужно спешиться"
                       : IsSwimming(body.position) ? "В воде лавку не открыть"
                       : body.HasStoreSign()       ? "Лавка уже открыта"
                                                   : nullptr;
  if (reason) player.Tell(packets::ScreenText({.text = reason}));
  return !reason;
}

void OpenStall(World& world, Actor& keeper, std::int32_t operation, std::string sign) {
  world.Stop(keeper);
  keeper.body.operationType = operation;
  keeper.body.sitting = true;
  SignPlace(keeper.body) = packets::Spoken(sign);
  world.Show(keeper);
  world.TellAll(SignOf(keeper));
}

void CloseStall(World& world, Actor& keeper) {
  keeper.body.operationType = StoreOperation::None;
  world.Show(keeper);
  world.After(GetsUpAfter, keeper, [&world](Actor& actor) {
    // The type is checked again because the keeper may have begun another stall in the meantime,
    // and must then stay seated.
    if (actor.body.operationType == StoreOperation::None) StandUp(world, actor);
  });
}

// Takes the first suitable actor in the world's order, at whatever distance from the keeper.
const Actor* Customer(World& world, const Actor& keeper) {
  for (const auto& [id, actor] : world.Actors()) {
    if (!actor.body.isNpc && id != keeper.Id()) return &actor;
  }
  return nullptr;
}

}  // namespace orvessa::sandbox
