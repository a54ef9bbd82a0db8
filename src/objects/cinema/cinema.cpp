/*
 * Runs an in-world screen: packets feed the store, and playback shows what the store holds.
 * UpdateCinema drives the regular sync requests, a pending selection and the playback while the
 * player is near, and suspends them otherwise. A tap on the screen selects its object through the
 * session.
 */
#include "objects/cinema/cinema.h"

#include "host/host_configuration.h"
#include "runtime/http.h"
#include "runtime/log.h"
#include "session/senders/action_senders.h"
#include "session/senders/world_senders.h"
#include "state/combat/combat_store.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

constexpr double NearbyRange = 3000, SyncSeconds = 1, SelectionSeconds = 4, RetrySeconds = 15;
constexpr std::size_t DeletePacketSize = 6;

}  // namespace

bool Cinema::CinemaNearby() const {
  return c.Player() && CinemaStore::InRange(c.Player()->position, CinemaStore::ScreenPosition, NearbyRange);
}

// Returns true only for cinema frames, which are thereby consumed. Other packets are merely
// observed and return false.
bool Cinema::ApplyCinemaPacket(const WorldPacket& packet) {
  if (CinemaFrame::HasControlMarker(packet.bytes)) {
    try {
      CinemaFrame frame = CinemaFrame::TryRead(packet.bytes).value();
      // The frame is parsed even when paused or far away, so a malformed one clears the playback
      // in any case.
      if (!c.client.applicationPaused && CinemaNearby()) store.Accept(std::move(frame), c.Now(), packet.age);
    } catch (const DataError&) {
      store.ClearPlayback();
    }
    return true;
  }
  const int key = PacketKey(packet.bytes);
  if (key == MessageOpcode::NpcPage) selection.reset();
  if (key == WorldOpcode::StaticObject) store.ObserveStatic(DoorPacket::TryRead(packet.bytes).value());
  if (key == WorldOpcode::DeleteObject && packet.bytes.size() == DeletePacketSize)
    store.Removed(BodyOf(packet.bytes).D());
  return false;
}

void Cinema::UpdateCinema() {
  if (c.client.applicationPaused || !c.client.InWorld() || !CinemaNearby()) return SuspendCinema();
  // The polling flag prevents a second request while a slow one is still running, even when the
  // next sync is due.
  if (c.Now() >= nextSync && !polling) PollCinema().Detach();
  if (selection) FollowSelection();
  if (c.Now() >= retryAt) Play();
}

void Cinema::Play() {
  try {
    if (!playback) {
      const std::shared_ptr<HttpTransport>& network = host.Settings().network;
      playback.emplace(store, c.client.clock, network ? network : MakeHttpTransport());
    }
    playback->Tick();
  } catch (const std::exception& error) {
    // A failed playback is dropped and built afresh after the pause, so no broken state is carried
    // over.
    playback.reset();
    LogWarning("Tavrin TV: ", ErrorName(error));
    retryAt = c.Now() + RetrySeconds;
  }
}

Task<> Cinema::PollCinema() {
  // Keeps the session alive during the wait. If another has replaced it by then, its error no
  // longer matters and is not logged.
  const std::shared_ptr<GameSession> owner = c.client.session;
  nextSync = c.Now() + SyncSeconds;
  polling = true;
  const AtExit done([this] { polling = false; });
  try {
    co_await senders::SyncCinema(*owner);
  } catch (const std::exception& error) {
    if (c.client.session == owner) LogWarning("Tavrin TV sync: ", ErrorName(error));
  }
}

bool Cinema::TryTap(Vec2 pixels) {
  // A hit consumes the tap, even when OpenCinema then declines to act.
  if (!playback || !playback->Hit(c.RayThrough(pixels))) return false;
  OpenCinema();
  return true;
}

void Cinema::OpenCinema() {
  const WorldStores& stores = c.client.stores;
  if (c.Halted() || !c.Entered() || !c.LivingPlayer() || !store.CanInteract(c.Player()->position) || selection) return;
  // When the object is not yet the target, two requests are needed: this one makes it the target,
  // and FollowSelection sends the second once that is confirmed. A tap at second 10 waits until
  // 14.
  if (stores.TargetId() != store.ObjectId())
    selection = {store.ObjectId(), c.Now() + SelectionSeconds,
                 stores.combat ? stores.combat->target.FailureRevision() : 0};
  Select();
}

void Cinema::FollowSelection() {
  const WorldStores& stores = c.client.stores;
  // A changed failure revision means that a targeting attempt has failed since the tap, so the
  // wait ends without a second request.
  const bool holds = c.Now() < selection->until && selection->objectId == store.ObjectId() &&
                     store.CanInteract(c.Player()->position) && stores.combat &&
                     stores.combat->target.FailureRevision() == selection->failures;
  if (holds && stores.TargetId() != selection->objectId) return;
  // Cleared before sending, so the second request goes out only once.
  selection.reset();
  if (holds) Select();
}

void Cinema::Select() { senders::SelectTarget(*c.client.session, store.ObjectId(), c.Player()->position).Detach(); }

void Cinema::SuspendCinema() {
  playback.reset();
  store.ClearPlayback();
  selection.reset();
  // Zero makes both the sync and the playback due at once when the player returns.
  nextSync = retryAt = 0;
}

void Cinema::ResetCinema() {
  SuspendCinema();
  store.Reset();
}

}  // namespace orvessa
