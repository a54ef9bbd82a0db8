/*
 * Gives callers on other threads control over the running servers. The state lives in a Realm
 * shared with the Doors, which turn connections into visits. Most functions take the realm's lock,
 * then change its settings or act on its visits; opening ports is left to the Doors, which have a
 * lock of their own.
 */
#include "sandbox/sandbox_servers.h"

#include "sandbox/audio/voices.h"
#include "sandbox/packets/handshake_packets.h"
#include "sandbox/server/doors.h"
#include "sandbox/server/realm.h"
#include "sandbox/server/visit.h"

namespace orvessa {
namespace {

using sandbox::Visit;

// The lock is held during the whole walk, so the action runs under it and should be short. Visits
// not yet admitted are passed over, unlike in Stop, which cuts them too.
void ForEachAdmitted(sandbox::Realm& realm, const std::function<void(Visit&)>& action) {
  std::lock_guard lock(realm.gate);
  for (Visit* visit : realm.visits) {
    if (visit->Admitted()) action(*visit);
  }
}

}  // namespace

// The doors are built from the realm, so realm must stay declared before doors in the class.
SandboxServers::SandboxServers(SandboxOptions options)
    : realm(std::make_shared<sandbox::Realm>(std::move(options))), doors(std::make_shared<sandbox::Doors>(realm)) {}

SandboxServers::~SandboxServers() { Stop(); }

void SandboxServers::Stop() {
  // The doors close first, so that their listeners take no new connections while the existing ones
  // are cut. Close has released the doors' lock before the realm's is taken.
  doors->Close();
  std::lock_guard lock(realm->gate);
  realm->stopped = true;
  for (Visit* visit : realm->visits) visit->Cut();
}

// After Stop, this throws DisposedError for a road that was not opened before.
int SandboxServers::Port(SandboxRoad road) const { return doors->Open(road).login; }

TransportOptions SandboxServers::Transport(SandboxRoad road) const {
  TransportOptions options{.clock = &realm->clock};
  // The direct road needs nothing but the clock, and returns before any port is opened.
  if (road == SandboxRoad::Direct) return options;
  const sandbox::Ports ports = doors->Open(road);
  options.profile.host = Host();
  options.profile.loginPort = ports.login;
  options.profile.gamePort = ports.game;
  options.profile.serverId = realm->tunnelWorld;
  return options;
}

std::string SandboxServers::Login() const { return realm->roster.First().login; }

std::string SandboxServers::Password() const { return realm->roster.First().password; }

std::vector<CharacterSlot> SandboxServers::Characters() const {
  std::lock_guard lock(realm->gate);
  return realm->roster.List(realm->roster.First());
}

// Each client that reaches the step uses up one of the times; with Always the number is never
// reduced.
void SandboxServers::Fail(SandboxStep step, SandboxFault fault, int times) {
  std::lock_guard lock(realm->gate);
  realm->faults.Plan(step, std::move(fault), times);
}

void SandboxServers::Resume() {
  std::lock_guard lock(realm->gate);
  // The plan is emptied before the visits resume, so that a resumed one does not meet an old fault
  // again. The counts behind Reached are kept.
  realm->faults.Clear();
  for (Visit* visit : realm->visits) visit->Out().Resume();
}

int SandboxServers::Reached(SandboxStep step) const {
  std::lock_guard lock(realm->gate);
  return realm->faults.Reached(step);
}

void SandboxServers::Intercept(std::function<bool(ByteSpan)> intercept) {
  std::lock_guard lock(realm->gate);
  realm->intercept = std::move(intercept);
}

void SandboxServers::SetLoginNotice(std::string text) {
  std::lock_guard lock(realm->gate);
  realm->loginNotice = std::move(text);
}

void SandboxServers::SetWorlds(std::vector<SandboxWorld> worlds) {
  std::lock_guard lock(realm->gate);
  realm->worlds = std::move(worlds);
}

void SandboxServers::CutConnections() {
  ForEachAdmitted(*realm, [](Visit& visit) { visit.Cut(); });
}

void SandboxServers::SilenceConnections() {
  ForEachAdmitted(*realm, [](Visit& visit) { visit.Out().Silence(); });
}

void SandboxServers::Kick(int reason) {
  // Dismiss is given a packet for the client, whereas CutConnections ends the visit without one.
  ForEachAdmitted(*realm, [reason](Visit& visit) { visit.Dismiss(packets::Kick(reason)); });
}

void SandboxServers::CloseConnections() {
  ForEachAdmitted(*realm, [](Visit& visit) { visit.Dismiss(packets::Farewell()); });
}

void SandboxServers::Send(const Bytes& packet) {
  ForEachAdmitted(*realm, [&packet](Visit& visit) { visit.Out().Send(packet); });
}

int SandboxServers::VoicePort() const {
  std::lock_guard lock(realm->gate);
  return realm->world.Get<sandbox::Voices>().Port();
}

void SandboxServers::RunCommand(std::string_view line) {
  // If the line is invalid, the exception leaves through the guard, which releases the lock.
  std::lock_guard lock(realm->gate);
  realm->world.RunCommand(line);
}

int SandboxServers::Connections() const {
  std::lock_guard lock(realm->gate);
  // Counts visits that are not yet admitted as well.
  return static_cast<int>(realm->visits.size());
}

int SandboxServers::PlayersInWorld() const {
  std::lock_guard lock(realm->gate);
  return realm->world.Players();
}

}  // namespace orvessa
