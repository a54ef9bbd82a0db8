#pragma once

#include <memory>
#include <string>

#include "measure/base.h"
#include "protocol/game_server_entry.h"
#include "runtime/stream.h"

namespace orvessa {

// Opens the two byte streams of one sign-in, when they are not plain TCP.
class IPacketStreamFactory {
 public:
  virtual ~IPacketStreamFactory() = default;

  virtual Task<std::shared_ptr<Stream>> Login(std::string host, int port, CancelToken token) = 0;
  virtual Task<std::shared_ptr<Stream>> Game(GameServerEntry server, CancelToken token) = 0;
  // Called when the game server has accepted the session.
  virtual void GameAdmitted() {}
  // Called when the session is over, on any thread and perhaps more than once.
  virtual void Dispose() {}
};

}  // namespace orvessa
