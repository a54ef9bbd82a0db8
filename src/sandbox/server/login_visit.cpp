/*
 * Plays the login server's side of one client's connection, from the greeting to the leave to
 * play. Requests must come in order: the session check sets `checked`, good credentials set
 * `account`, and the world list and play need that account and the keys given at login. Leave to
 * play puts an admission, and on a tunnelled road also a ticket, into the realm, where the game
 * server looks for them; then the visit ends.
 */
#include "sandbox/server/login_visit.h"

#include <algorithm>

#include "protocol/credential_cipher.h"
#include "protocol/login_packet_crypt.h"
#include "protocol/wire_packet.h"
#include "runtime/numbers.h"
#include "state/packet_checks.h"

namespace orvessa::sandbox {
namespace {

enum Request { SendCredentials = 0x00, AskToPlay = 0x02, AskForWorlds = 0x05, CheckTheSession = 0x07 };
enum Reason { WrongCredentials = 3, WorldClosed = 4, WorldFull = 15, WorldDown = 16 };

constexpr int TicketBytes = 32;
constexpr int TicketSeconds = 60;

// Generating the key takes tens of milliseconds, so the first client's worker does it, once per process.
const RsaPrivateKey& ServerKey() {
  // A local static is initialised once even if several threads arrive together; the others wait.
  // The factor 8 turns bytes into bits: a modulus of 128 bytes would need a 1024-bit key.
  static const RsaPrivateKey key = RsaPrivateKey::Generate(8 * CredentialCipher::ModulusSize);
  return key;
}

}  // namespace

LoginVisit::LoginVisit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road, int gamePort)
    : Visit(std::move(realm), std::move(stream), road, SandboxStep::LoginTunnel),
      gamePort(gamePort),
      cipherKey(RandomKey(LoginPacketCrypt::KeySize)) {}

Task<> LoginVisit::Begin() {
  // Greet needs the key while the realm's gate is held. Making it beforehand on a worker keeps the
  // first client from blocking the others for that time.
  co_await RunOnWorker([] { ServerKey(); });
  {
    std::lock_guard lock(realm->gate);
    if (tunnel && !realm->loginNotice.empty()) {
      out->Add([tunnel = tunnel, text = realm->loginNotice](CancelToken t) { return tunnel->SendNotice(text, t); });
    }
  }
  co_await out->Flush();
  // The greeting answers no request, but goes through Take so that a planned fault can replace it.
  co_await Take(SandboxStep::Greeting, {});
}

// The opcode alone does not decide: credentials sent before the session check, or again after a
// successful login, throw, and Visit::Run then ends the visit.
SandboxStep LoginVisit::StepOf(ByteSpan request) const {
  const int opcode = WirePacket::Opcode(request);
  if (opcode == CheckTheSession && !checked) return SandboxStep::SessionCheck;
  if (opcode == SendCredentials && checked && !account) return SandboxStep::Credentials;
  if (opcode == AskForWorlds && account) return SandboxStep::WorldList;
  if (opcode == AskToPlay && account) return SandboxStep::Play;
  throw DataError("Login request out of turn");
}

void LoginVisit::Handle(SandboxStep step, ByteSpan request) {
  // The greeting comes with an empty request, so it must return before the opcode byte is cut off
  // below.
  if (step == SandboxStep::Greeting) {
    return Greet(
        packets::LoginGreeting(sessionId, CredentialCipher::Scramble(ServerKey().Public().modulus), cipherKey));
  }
  WireReader body(request.subspan(1));
  if (step == SandboxStep::SessionCheck) CheckSession(body);
  if (step == SandboxStep::Credentials) CheckCredentials(body);
  if (step == SandboxStep::WorldList) ListWorlds(body);
  if (step == SandboxStep::Play) AllowPlay(body);
}

// Unlike the refusals in the handlers, these leave the visit open, so the client can send the
// request again. A fault at the greeting still goes through Greet, because the first packet has an
// encoding of its own.
void LoginVisit::Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan) {
  const auto refusal = step == SandboxStep::Play ? packets::PlayRefused : packets::LoginRefused;
  Bytes packet = fault.kind == SandboxFault::Kind::Answer ? fault.packet : refusal(fault.reason);
  if (step == SandboxStep::Greeting) return Greet(packet);
  out->Send(std::move(packet));
}

void LoginVisit::Greet(ByteSpan packet) {
  out->Send(LoginPacketCrypt::EncodeInit(packet, RandomKeyPair().first));
  // Queued behind the greeting, so it applies from the next packet on.
  out->SetCrypt(std::make_shared<LoginPacketCrypt>(cipherKey));
}

void LoginVisit::CheckSession(WireReader& request) {
  Demand(request.D() == sessionId, "Foreign session id");
  checked = true;
  out->Send(packets::SessionChecked(sessionId));
}

void LoginVisit::CheckCredentials(WireReader& request) {
  const auto given = CredentialCipher::Decode(request.View(CredentialCipher::BlockSize), ServerKey());
  Account* named = realm->roster.Find(given.login);
  // An unknown login and a wrong password get the same answer.
  if (!named || !EqualSecretly(AsBytes(given.password.View()), AsBytes(named->password))) {
    return Dismiss(packets::LoginRefused(WrongCredentials));
  }
  account = named;
  out->Send(packets::LoginAccepted(keys));
}

void LoginVisit::ListWorlds(WireReader& request) {
  RequireKeys(request);
  std::vector<GameServerEntry> rows;
  for (const SandboxWorld& world : realm->worlds) {
    rows.push_back({.id = world.id,
                    .port = gamePort,
                    .players = world.players,
                    .maximumPlayers = world.maximumPlayers,
                    .characterCount = static_cast<int>(account->characters.size()),
                    .host = SandboxServers::Host(),
                    .up = world.up});
  }
  out->Send(packets::WorldList(rows));
}

void LoginVisit::AllowPlay(WireReader& request) {
  RequireKeys(request);
  const auto world = std::ranges::find(realm->worlds, request.C(), &SandboxWorld::id);
  if (world == realm->worlds.end()) return Dismiss(packets::PlayRefused(WorldClosed));
  if (!world->up) return Dismiss(packets::PlayRefused(WorldDown));
  // With room for 100, the hundredth player still gets in and the next is refused.
  if (world->players >= world->maximumPlayers) return Dismiss(packets::PlayRefused(WorldFull));
  // Overwrites an admission that was not used, so only the newest keys work. The reference stays
  // valid below, because SendTicket changes a different map.
  const Admission& admission = realm->admissions[account] = {keys, RandomKeyPair()};
  // Send the ticket first: the client reads it before the answer.
  if (tunnel) SendTicket();
  Dismiss(packets::PlayAccepted(admission.play));
}

void LoginVisit::RequireKeys(WireReader& request) const {
  // Braces make the two reads run from left to right; as function arguments their order would be
  // unspecified.
  Demand(packets::KeyPair{request.D(), request.D()} == keys, "Foreign login keys");
}

void LoginVisit::SendTicket() {
  // Replaces the account's earlier ticket. The 32 random bytes become 64 hex digits, and a ticket
  // issued at second 1000 expires at 1060.
  const Ticket& ticket =
      realm->tickets[account] = {Hex(RandomKey(TicketBytes)), ToUnix(realm->clock.Utc()) + TicketSeconds};
  // The job runs later without the gate, so it takes copies of the ticket and the world's name.
  out->Add([tunnel = tunnel, ticket, world = realm->tunnelWorld](CancelToken token) {
    return tunnel->SendTicket(ticket.value, world, ticket.expiresAt, token);
  });
}

}  // namespace orvessa::sandbox
