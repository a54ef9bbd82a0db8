/*
 * Plays the game as a client that a program steers. SignIn, ChooseWorld, Create, Enter and the
 * actions in the world send requests and wait until the state shows the effect. Live runs beside
 * them, once per frame, and drains the session into the stores, Observe and Narrate, which update
 * the fields that the waiting calls test. SignIn comes first, since it creates the usable session,
 * then ChooseWorld, then Enter. When a session fails, Reconnect tries to replace it or stopped is
 * set, which makes the waits in Until throw.
 */
#include "sandbox/player/sandbox_player.h"

#include <algorithm>

#include "runtime/log.h"
#include "session/senders/action_senders.h"
#include "session/senders/inventory_senders.h"
#include "session/senders/message_senders.h"
#include "session/senders/movement_senders.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_store.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/messages/chat.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

template <class... V>
void Note(const V&... values) {
  LogInfo("[SandboxPlayer] ", values...);
}

std::string Place(WorldPosition position) { return Concat("(", position.x, ", ", position.y, ")"); }

}  // namespace

// clock and stores are built from other members, so transport must be declared before clock, and
// clock before stores. The route function owns copies of its three values, while the callbacks
// capture this. The first session gives Live something to drain before SignIn.
SandboxPlayer::SandboxPlayer(TransportOptions options, std::string loginHost, int loginPort)
    : transport(std::move(options)),
      host(std::move(loginHost)),
      port(loginPort),
      clock(*transport.clock),
      stores(clock),
      drain(chain,
            {.showMessage = [this](const std::string& text) { Show(text); },
             .observeEvent = [this](GameSession&, const SessionEvent& event) { Observe(event); },
             .prepareWorld = [this](GameSession&, ByteSpan confirmation) { PrepareWorld(confirmation); }},
            clock),
      reconnector(std::make_shared<SessionReconnector>(
          [way = transport, to = host, at = port](CancelToken token) { return OpenRoute(way, to, at, token); }, clock)),
      session(std::make_shared<GameSession>(nullptr, clock)) {
  stores.Join(chain);
  stores.JoinChat(chain);
  chain.Set(PacketObserver::WorldActions, [this](const WorldPacket& packet) { Narrate(packet); });
  Live().Detach();
}

SandboxPlayer::~SandboxPlayer() {
  // Live uses the reconnector in each frame, so the tasks stop before it is disposed.
  StopTasks();
  reconnector->Dispose();
}

Task<> SandboxPlayer::Live() {
  while (true) {
    drain.Drain(session);
    stores.FollowOwnEquipment();
    reconnector->Observe(session.get());
    if (const std::optional<std::string> notice = reconnector->Notice()) Show(*notice);
    co_await NextFrame();
  }
}

// Tests stopped before the condition, so a wait on a stopped player throws, with the last status,
// even if its condition already holds. Otherwise a condition that holds at the start costs no
// frame.
Task<> SandboxPlayer::Until(std::function<bool()> condition) {
  while (true) {
    if (stopped) throw PlayerStoppedError(status);
    if (condition()) co_return;
    co_await NextFrame();
  }
}

Task<> SandboxPlayer::Settle(Task<> operation) {
  co_await operation;
  // An empty queue means that Live has drained the session's events, so the caller can rely on
  // what Observe stored.
  co_await Until([this] { return session->ReadQueueMetrics().count == 0; });
}

// Both directions keep their order, so the answer to any request shows that everything before it has arrived.
Task<> SandboxPlayer::CatchUp() {
  const int before = skillLists;
  senders::RequestSkills(*session).Ignore();
  while (InWorld() && skillLists == before) co_await NextFrame();
}

Task<> SandboxPlayer::SignIn(std::string login, Secret password) {
  Note("signs in as ", login);
  const ReconnectRoute route = co_await OpenRoute(transport, host, port);
  session = std::make_shared<GameSession>(route.factory, clock);
  // Cleared before the wait below, because Until would otherwise throw at once after an earlier
  // failure.
  stopped = false;
  // The reconnector gets its own copy, since Login takes the password over.
  reconnector->Remember(login, password.Clone());
  co_await Settle(session->Login(route.host, route.port, login, std::move(password)));
}

Task<> SandboxPlayer::ChooseWorld(int id) {
  const auto world = std::ranges::find(worlds, id, &GameServerEntry::id);
  if (world == worlds.end()) throw ArgumentError("No such world", "id");
  worldId = id;
  co_await Settle(session->SelectServer(*world));
}

Task<bool> SandboxPlayer::Create(std::string name) {
  const std::size_t before = characters.size();
  co_await Settle(session->RequestCharacterTemplates());
  co_await Settle(session->CreateCharacter(name, session->Lobby()->Templates()->at(0), 0, 0, 0, 0));
  // Success is recognized only by a longer list, so a refusal that leaves the list as it was gives
  // false.
  co_return characters.size() > before;
}

Task<> SandboxPlayer::Enter(std::string name) {
  const CharacterSlot* character = FindCharacter(name);
  if (!character) throw ArgumentError("No such character", "name");
  // Observe may replace the list while this waits, so character is not used after this line.
  co_await Settle(session->SelectCharacter(character->slot));
  // The server may also send the character back to the lobby, or ask a question.
  co_await Until([this] { return inWorld || session->Stage() == SessionStage::Characters; });
  co_await CatchUp();
}

Task<> SandboxPlayer::WalkTo(WorldPosition destination) {
  Note("walks from ", Place(Self().position), " to ", Place(destination));
  co_await senders::Move(*session, destination, Self().position);
  co_await Until([&] { return Self().destination == destination; });
  // Estimates the arrival: 300 units at a speed of 120 add 300 / 120 = 2.5 to the clock's value.
  const double arrival = clock.Now() + HorizontalDistance(Self().position, destination) / Self().MovementSpeed();
  co_await Until([&] { return clock.Now() > arrival; });
  co_await senders::ReportPosition(*session, destination, Self().heading);
  // The answer to this request tells where the server places the character.
  co_await senders::StopMoving(*session);
  co_await Until([this] { return !Self().moving; });
  Note("stands at ", Place(Self().position));
}

Task<> SandboxPlayer::Say(std::string text) {
  // Read before sending, so that the line counted by Narrate makes the difference.
  const int before = ownLines;
  co_await senders::Say(*session, text, ChatChannel::Say);
  co_await Until([&] { return ownLines > before; });
}

Task<std::int32_t> SandboxPlayer::AttackBeast() {
  // Repeat, because a guard may kill the beast first.
  for (struckId = 0; struckId == 0;) {
    co_await Until([this] { return NearestBeast() != nullptr; });
    // Keeps the id and not the pointer, because the beast may leave the world during the waits.
    const std::int32_t id = NearestBeast()->objectId;
    Note("goes for ", NameOf(id));
    co_await senders::AttackTarget(*session, id, Self().position);
    // Narrate sets struckId when a hit of the player's lands. If the beast dies or disappears
    // first, struckId is still 0 and the loop picks another one.
    co_await Until([&] { return struckId != 0 || !stores.world.Find(id) || stores.world.Find(id)->dead; });
  }
  co_return struckId;
}

Task<bool> SandboxPlayer::ReturnToLobby() {
  const Task<bool> answer = session->ReturnToCharacters();
  answer.Ignore();  // a failure also ends the session, which may be noticed first
  co_await Until([&] { return answer.IsCompleted(); });
  co_await Settle(Task<>::Done());
  co_return co_await answer;
}

void SandboxPlayer::Leave() {
  Note("leaves");
  reconnector->Wipe();
  // Replace the session with an unused one, which has no events to report.
  std::exchange(session, std::make_shared<GameSession>(nullptr, clock))->Dispose();
  inWorld = false;
}

Task<> SandboxPlayer::Reconnect() {
  try {
    const ReconnectResult result = co_await reconnector->Reconnect();
    Note("is back at attempt ", result.attempts);
    ++reconnections;
    // PrepareWorld sends EnterWorld on session, so the new one must be in place first.
    session = result.session;
    PrepareWorld(result.selected);
  } catch (const Error& error) {
    if (reconnector->State() == ReconnectState::Idle) co_return;  // the player has left meanwhile
    // The message goes to status before stopped is set, because Until puts status into its error.
    Show(reconnector->FailureMessage().value_or(error.Message()));
    stopped = true;
  }
}

void SandboxPlayer::Show(const std::string& text) {
  if (std::exchange(status, text) != text) Note("status: ", text);
}

void SandboxPlayer::Observe(const SessionEvent& event) {
  if (event.stage != SessionStage::InWorld) inWorld = false;
  if (event.servers) {
    worlds = *event.servers;
    for (const GameServerEntry& w : worlds) {
      Note("  world ", w.id, ": ", w.up ? Concat(w.players, " of ", w.maximumPlayers, " players") : "down");
    }
  }
  if (event.characters) {
    characters = *event.characters;
    for (const CharacterSlot& c : characters) {
      Note("  ", c.name, ", level ", c.level, c.deleteSeconds > 0 ? ", being deleted" : "");
    }
  }
  if (event.stage != SessionStage::Failed) return;
  lastFailure = status;
  // During recovery stopped stays false, so pending waits go on and can succeed in the new
  // session.
  if (reconnector->ShouldRecover(session.get())) return Reconnect().Detach();
  reconnector->Wipe();
  stopped = true;
}

void SandboxPlayer::PrepareWorld(ByteSpan confirmation) {
  // Reset drops the state of the earlier world. Selected then has to read the confirmation before
  // PlayerId is used for the combat store and the reconnector.
  stores.Reset();
  // Skips the opcode byte, so confirmation must not be empty.
  WireReader reader(confirmation.subspan(1));
  stores.world.Selected(reader);
  stores.combat = std::make_unique<CombatStore>(stores.world.PlayerId());
  reconnector->Bind(worldId, stores.world.PlayerId());
  // Ignored: if the session has just failed, its event follows.
  session->EnterWorld().Ignore();
}

// Logs what the player would see. For chat only the speaker is logged, never the text.
void SandboxPlayer::Narrate(const WorldPacket& packet) {
  const std::int32_t self = stores.world.PlayerId(), subject = WirePacket::Int32At(packet.bytes, 1);
  switch (PacketKey(packet.bytes)) {
    case InventoryOpcode::Currency:
      // The first Currency packet marks the arrival in the world; later ones are ignored until
      // inWorld is cleared again.
      if (std::exchange(inWorld, true)) return;
      return Note(Self().name, " is in the world at ", Place(Self().position), " with ",
                  stores.inventorySkills.Items()->size(), " items");
    case CombatOpcode::Attack: {
      // Only the first hit is looked at. The store must have handled this packet already, as
      // LastAttack is read from there.
      const AttackHit& hit = stores.combat->LastAttack()->hits.front();
      if (subject == self && !hit.Miss()) struckId = hit.objectId;
      if (subject != self && hit.objectId != self) return;
      if (hit.Miss()) return Note(NameOf(subject), " misses ", NameOf(hit.objectId));
      return Note(NameOf(subject), " hits ", NameOf(hit.objectId), " for ", hit.damage);
    }
    // The comparison adds 1 for the player's own line, which ends the wait in Say.
    case MessageOpcode::Chat: ownLines += subject == self; return Note(NameOf(subject), " speaks");
    case InventoryOpcode::SkillList: ++skillLists; return;
    case WorldOpcode::Die: return Note(NameOf(subject), " falls");
    case WorldOpcode::Revive: return Note(NameOf(subject), " rises again");
    case WorldOpcode::ValidateLocation: return Note("is put back to ", Place(Self().position));
  }
}

std::string SandboxPlayer::NameOf(std::int32_t id) const {
  const WorldEntity* actor = stores.world.Find(id);
  return actor ? actor->name : Concat("#", id);
}

// The pointer leads into characters and is valid until Observe replaces that list.
const CharacterSlot* SandboxPlayer::FindCharacter(std::string_view name) const {
  const auto found = std::ranges::find(characters, name, &CharacterSlot::name);
  return found == characters.end() ? nullptr : &*found;
}

const WorldEntity* SandboxPlayer::NearestBeast() const {
  const auto distance = [this](const WorldEntity& other) { return SquaredDistance(Self().position, other.position); };
  const WorldEntity* nearest = nullptr;
  for (const auto& [id, actor] : stores.world.Entities()) {
    // Squared distances order the actors as real ones do. With 900, 400 and 400 the second is
    // kept, as an equal distance does not replace it.
    if (actor->attackable && !actor->dead && (!nearest || distance(*actor) < distance(*nearest))) nearest = &*actor;
  }
  return nearest;
}

}  // namespace orvessa
