#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "protocol/game_server_entry.h"
#include "runtime/cancel.h"
#include "session/game_session.h"
#include "session/transport.h"
#include "session/world_stores.h"
#include "state/lobby/character_slot.h"

namespace orvessa {

struct Keep {
  bool session = false, world = false;
};
// Drops everything that belongs to one sign-in, except what is kept. The controller passes it to the features.
using DisconnectFunction = std::function<void(Keep)>;

// Data about the sign-in and its world that several features of the client read or write. Data that only one feature
// needs stay in that feature. Main thread.
struct ClientState {
  explicit ClientState(Clock& clock = Clock::System()) : clock(clock), stores(clock) { transport.clock = &clock; }

  Clock& clock;  // used by sessions, stores and everything that waits
  bool applicationPaused = false, applicationQuitting = false;

  // ---- The sign-in
  std::shared_ptr<GameSession> session;
  TransportOptions transport;
  std::string host = Deployment::Current().defaultHost;
  std::string port = Concat(Deployment::Current().defaultPort);
  std::string login, password;  // as typed; the password is wiped when a sign-in starts
  std::string message;          // the one status or error line, translated
  bool busy = false;            // a sign-in, world choice, reconnection or entry runs: no other may start
  bool reconnecting = false;
  int selectedAccountWorld = 0;  // the id of the game world that was chosen; 0: none yet

  // ---- The lobby
  Snapshot<std::vector<GameServerEntry>> servers = std::make_shared<const std::vector<GameServerEntry>>();
  Snapshot<std::vector<CharacterSlot>> characters = std::make_shared<const std::vector<CharacterSlot>>();
  int selected = 0;  // a row of `characters`

  // ---- Loading the world
  bool preparingWorld = false;
  std::string worldLoadError;
  float worldLoadProgress = 0;
  std::optional<CancelSource> worldEntry;  // cancels the preparation that is currently in charge
  bool regionRetryOnResume = false;

  WorldStores stores;

  SessionStage Stage() const { return session ? session->Stage() : SessionStage::Disconnected; }
  bool InWorld() const { return Stage() == SessionStage::InWorld && !preparingWorld && worldLoadError.empty(); }
};

}  // namespace orvessa
