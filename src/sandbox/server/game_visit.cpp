/*
 * Plays the game server's side of one client's connection. A request is looked up by the visit's
 * stage and its opcode; the matching row names the fault step and the handler, and handlers move
 * the stage on from key exchange to admission, lobby, entering and world. Requests without a row
 * go to the shared world while the player is in it. The admissions and tickets checked here are
 * left in the realm by the login server. When the player leaves, the world's copy of the character
 * is written back to the roster.
 */
#include "sandbox/server/game_visit.h"

#include <algorithm>

#include "protocol/credential_cipher.h"
#include "protocol/game_packet_crypt.h"
#include "runtime/text_numbers.h"
#include "sample_game/items.h"
#include "sandbox/inventory/outfits.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "session/conversation/session_requests.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"

namespace orvessa::sandbox {
namespace {

constexpr int GameRevision = 520;
constexpr int MaxTextLength = WireWriter::MaxStringLength;
constexpr int NotLetIn = 4, AccountInUse = 7;
// The only reason for refusing a deletion that is not followed by a list.
constexpr int DeletionFailed = 1;

}  // namespace

// One accepted request. It matches only in its own stage, so the same opcode in another stage
// finds no row.
struct GameVisit::Route {
  Stage stage;
  int opcode;
  SandboxStep step;
  void (GameVisit::*handler)(WireReader&);
};

// Returns null unless stage and opcode both match. For example, 0x0D deletes a character in the
// lobby, but has no row in the world and is passed on there by Handle.
const GameVisit::Route* GameVisit::RouteOf(ByteSpan request) const {
  using enum Stage;
  using Step = SandboxStep;
  static constexpr Route Routes[] = {
      {Arrived, 0x0E, Step::GameKey, &GameVisit::SendKey},
      {Keyed, 0x2B, Step::Admission, &GameVisit::Admit},
      {Lobby, 0x13, Step::Templates, &GameVisit::ListTemplates},
      {Lobby, 0x0C, Step::Create, &GameVisit::Create},
      {Lobby, 0x0D, Step::Delete, &GameVisit::Delete},
      {Lobby, 0x7B, Step::Restore, &GameVisit::Restore},
      {Lobby, Extended(0x0033), Step::Refresh, &GameVisit::Refresh},
      {Lobby, 0x12, Step::Select, &GameVisit::Select},
      {Lobby, MessageRequestOpcode::Bypass, Step::Other, &GameVisit::AnswerQuestion},
      {Entering, 0x11, Step::Enter, &GameVisit::Enter},
      {InWorld, 0xB1, Step::Ping, &GameVisit::Ping},
      {InWorld, 0x57, Step::Return, &GameVisit::Return},
  };
  WireReader reader(request);
  const int opcode = ReadRequestOpcode(reader);
  const auto* found = std::ranges::find_if(Routes, [&](auto& r) { return r.stage == stage && r.opcode == opcode; });
  return found == std::end(Routes) ? nullptr : found;
}

GameVisit::GameVisit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road)
    : Visit(std::move(realm), std::move(stream), road, SandboxStep::GameTunnel) {}

bool GameVisit::AcceptsTunnel(const GuardOpening& opening) {
  const std::int64_t now = ToUnix(realm->clock.Utc());
  // Expired tickets go first: one that expires at second 1060 still works at 1059 and is gone at
  // 1060.
  std::erase_if(realm->tickets, [&](const auto& issued) { return now >= issued.second.expiresAt; });
  const auto isShown = [&](const auto& issued) {
    return EqualSecretly(AsBytes(issued.second.value), AsBytes(opening.ticket));
  };
  // The match is erased as it is found, so a ticket opens one tunnel. The role is tested before
  // that, so an opening for another role does not use the ticket up.
  return opening.role == GuardOpening::GameRole && std::erase_if(realm->tickets, isShown) > 0;
}

// Before admission there is no account, so a request without a row is refused here. Afterwards it
// counts as Other and is left to Handle.
SandboxStep GameVisit::StepOf(ByteSpan request) const {
  const Route* route = RouteOf(request);
  // A request for the world may still arrive when the player is back in the lobby.
  Demand(route || account, "Game request out of turn");
  return route ? route->step : SandboxStep::Other;
}

// Looks the route up again, because StepOf hands on only the step. Without a route, a request in
// the world goes to the interceptor first and reaches the world only if that is empty or returns
// false; in the lobby or while entering it is dropped.
void GameVisit::Handle(SandboxStep, ByteSpan request) {
  WireReader body(request);
  ReadRequestOpcode(body);
  if (const Route* route = RouteOf(request)) {
    (this->*route->handler)(body);
  } else if (stage == Stage::InWorld && !(realm->intercept && realm->intercept(request))) {
    realm->world.Answer(*realm->world.Find(chosenId), request);
  }
}

// Plays out a planned fault in place of Handle. A refused creation, deletion or return leaves the
// client connected where it was, while a fault at the key, the selection or a step not listed here
// ends the visit, unless it brings its own packet or asks a question.
void GameVisit::Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan request) {
  if (fault.kind == SandboxFault::Kind::Answer) return out->Send(fault.packet);
  switch (step) {
    case SandboxStep::GameKey: return Dismiss(packets::VersionRefused());
    case SandboxStep::Create: return out->Send(packets::CreationRefused(fault.reason));
    case SandboxStep::Delete: return RefuseDeletion(fault.reason);
    case SandboxStep::Return: return out->Send(packets::ReturnAnswer(false));
    case SandboxStep::Select:
      // The slot follows the one-byte opcode, hence offset 1.
      if (fault.kind == SandboxFault::Kind::Ask) return AskToTakeOver(WirePacket::Int32At(request, 1));
      return Dismiss(packets::SelectionRefused(fault.reason));
    default: return Dismiss(packets::Kick(fault.reason));
  }
}

// Saving the character needs the account, so the world is left before the pointer is cleared. This
// may run more than once for a visit; the second time LeaveWorld returns at once, because the
// stage is no longer InWorld.
void GameVisit::Leave() {
  LeaveWorld();
  account = nullptr;
}

void GameVisit::SendKey(WireReader& request) {
  if (request.D() != GameRevision) return Dismiss(packets::VersionRefused());
  const Bytes prefix = RandomKey(GamePacketCrypt::PrefixSize);
  out->Send(packets::GameKey(prefix));
  // Queued after the key packet, so the key itself goes out before this cipher is in place.
  out->SetCrypt(std::make_shared<GamePacketCrypt>(prefix, true));
  stage = Stage::Keyed;
}

void GameVisit::Admit(WireReader& request) {
  Account* named = realm->roster.Find(request.S(CredentialCipher::MaxLoginLength));
  Admission shown;
  // The wire order is play second, play first, login first, login second. Reading in another order
  // would make the right keys look foreign.
  for (std::int32_t* key : {&shown.play.second, &shown.play.first, &shown.login.first, &shown.login.second}) {
    *key = request.D();
  }
  // An unknown login gives a null account, which is not found here because AllowPlay enters only
  // accounts that have logged in.
  const auto promised = realm->admissions.find(named);
  if (promised == realm->admissions.end() || promised->second != shown) return Dismiss(packets::Kick(NotLetIn));
  realm->admissions.erase(promised);
  // The newer connection wins: the older one may be dead without the server's knowledge.
  for (Visit* other : realm->visits) {
    if (other->Admitted() == named) other->Dismiss(packets::Kick(AccountInUse));
  }
  // Set only after the loop: this visit is in realm->visits too and would otherwise dismiss
  // itself. Dismissing the older visit also takes its character out of the world, so the list
  // below shows the saved state.
  account = named;
  out->Send(packets::Admitted());
  ListCharacters();
}

// Forgets a pending question as well. Making the list drops characters whose deletion is due and
// renumbers the rest, so the slots in later requests refer to this packet.
void GameVisit::ListCharacters() {
  stage = Stage::Lobby;
  askedSlot = -1;
  out->Send(realm->roster.ListPacket(*account));
}

void GameVisit::ListTemplates(WireReader&) { out->Send(packets::Templates(Roster::Templates())); }

void GameVisit::Create(WireReader& request) {
  std::string name = request.S(MaxTextLength);
  const int race = request.D(), sex = request.Count(1), classId = request.D();
  CharacterSlot character = SandboxCharacter(std::move(name), 1, race, sex, classId);
  // The stats in the request are not used; they are skipped to reach the appearance fields behind
  // them.
  request.Skip(CharacterTemplate::StatCount * sizeof(std::int32_t));
  for (int* part : {&character.hairStyle, &character.hairColor, &character.face}) *part = request.D();
  character.equipment =
      Wearing(OutfitOf(sample::Outfit::Traveller, -1, {sample::item::HarbourSword, sample::item::Lantern}));
  const std::optional<Roster::Refusal> refusal = realm->roster.Create(*account, std::move(character));
  out->Send(refusal ? packets::CreationRefused(*refusal) : packets::CreationAccepted());
}

void GameVisit::Delete(WireReader& request) {
  Character* character = Roster::At(*account, request.D());
  // A character already being deleted is refused, or a second request would start its waiting time
  // again.
  if (!character || character->deleteAt) return RefuseDeletion(DeletionFailed);
  realm->roster.BeginDeletion(*character);
  out->Send(packets::DeletionAccepted());
  ListCharacters();
}

void GameVisit::RefuseDeletion(int reason) {
  out->Send(packets::DeletionRefused(reason));
  if (reason != DeletionFailed) ListCharacters();
}

// A slot that holds no character changes nothing, and the list is sent either way.
void GameVisit::Restore(WireReader& request) {
  if (Character* character = Roster::At(*account, request.D())) character->deleteAt.reset();
  ListCharacters();
}

void GameVisit::Refresh(WireReader&) { ListCharacters(); }

void GameVisit::Select(WireReader& request) { Choose(request.D()); }

void GameVisit::AskToTakeOver(int slot) {
  const Character* character = Roster::At(*account, slot);
  if (!character) return ListCharacters();
  // The stage stays at Lobby, where the bypass answer has its route, and the slot is kept for that
  // answer.
  askedSlot = slot;
  out->Send(packets::NpcPage(
      0, Concat("<html><body>", packets::Spoken("Персонаж {0} ещё в игре. Войти?", character->record.name), "<br>",
                "<a action=\"bypass -h char_login confirm 1 ", character->record.objectId,
                "\">Войти</a><a action=\"bypass -h char_login cancel 1\">Отмена</a>", "</body></html>")));
}

// Only the start of the command counts: the id in the link is ignored and the slot comes from
// askedSlot. With no question pending that is -1, which Choose answers with a list.
void GameVisit::AnswerQuestion(WireReader& request) {
  const std::string command = request.S(MaxTextLength);
  if (command.starts_with("char_login confirm ")) Choose(askedSlot);
  if (command.starts_with("char_login cancel ")) ListCharacters();
}

// A slot that is out of range, in deletion or inactive gives a new list instead of a refusal.
void GameVisit::Choose(int slot) {
  const Character* character = Roster::At(*account, slot);
  if (!character || character->deleteAt || !character->record.active) return ListCharacters();
  stage = Stage::Entering;
  // Kept as an id, since slots can shift when a list is made.
  chosenId = character->record.objectId;
  for (Character& each : account->characters) each.record.highlighted = &each == character;
  out->Send(packets::CharacterSelected(PlayerFrom(character->record).body, realm->world.GameMinute()));
}

void GameVisit::Enter(WireReader&) {
  Actor player = PlayerFrom(Chosen());
  // The function shares ownership of the outbox, so it stays usable for as long as the world holds
  // it. Sending only queues, so the world may call it under the realm's gate.
  player.tell = [out = out](const Bytes& packet) { out->Send(packet); };
  for (const Character& other : account->characters) {
    if (other.record.objectId != chosenId) player.siblings.emplace_back(other.record.objectId, other.record.name);
  }
  realm->world.Enter(std::move(player));
  stage = Stage::InWorld;
  // KeepTime counts the players, so it must run after this one has entered.
  realm->KeepTime();
}

// Having a row of its own, this request bypasses the interceptor, and the world is given a
// SessionRequests::Ping() instead of the client's bytes.
void GameVisit::Ping(WireReader&) { realm->world.Answer(*realm->world.Find(chosenId), SessionRequests::Ping()); }

void GameVisit::Return(WireReader&) {
  // The world is left first, so that the list carries the position, level and health just saved.
  LeaveWorld();
  out->Send(packets::ReturnAnswer(true));
  ListCharacters();
}

void GameVisit::LeaveWorld() {
  if (stage != Stage::InWorld) return;
  stage = Stage::Lobby;
  const WorldEntity body = realm->world.Leave(chosenId);
  // Counts the players after the departure; with none left, no further tick is set.
  realm->KeepTime();
  CharacterSlot& record = Chosen();
  // The dead come back at SandboxSquare with full health: with maxHp 500, a dead player is saved
  // with hp 500, while a living one at 120 keeps 120.
  record.position = body.dead ? SandboxSquare : body.position;
  record.level = body.level;
  record.classId = body.classId;
  record.equipment = body.equipment;
  record.maxHp = body.maxHp;
  record.maxMp = body.maxMp;
  record.hp = body.dead ? body.maxHp : body.hp;
  record.mp = body.dead ? body.maxMp : body.mp;
}

// The chosen character is always found: one that is being deleted cannot be chosen.
CharacterSlot& GameVisit::Chosen() const {
  return std::ranges::find(account->characters, chosenId, [](Character& c) { return c.record.objectId; })->record;
}

}  // namespace orvessa::sandbox
