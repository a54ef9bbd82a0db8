#pragma once

#include <memory>
#include <string>

#include "runtime/crypto.h"
#include "session/conversation/game_receiver.h"
#include "session/conversation/lobby_operations.h"
#include "session/conversation/session_core.h"

namespace orvessa {

// The two handshakes: with the login server up to the list of worlds, and with a game server up to the character list.
class SignInConversation final : public WorkerTasks {
 public:
  SignInConversation(std::shared_ptr<SessionCore> core, std::shared_ptr<LobbyOperations> lobby,
                     std::shared_ptr<GameReceiver> receiver)
      : core(std::move(core)), lobby(std::move(lobby)), receiver(std::move(receiver)) {}

  Task<> Login(std::string host, int port, std::string user, Secret password);
  Task<> SelectServer(GameServerEntry server);
  std::string VoiceHost() const { return *voiceHost.Get(); }

 private:
  using Connection = std::shared_ptr<PacketConnection>;

  // The credentials for a game server. They are used only once.
  struct Admission {
    std::string account;
    int login1 = 0;
    int login2 = 0;
    int play1 = 0;
    int play2 = 0;
  };

  Task<Connection> Open(std::shared_ptr<Stream> stream, std::string host, int port, bool isLogin, CancelToken token);
  Subscription ListenForNotices(const std::shared_ptr<Stream>& stream);
  Task<Bytes> Exchange(Connection connection, Bytes request, CancelToken token);
  // Returns the server's scrambled modulus.
  Task<Bytes> ExchangeLoginKeys(Connection login, CancelToken token);
  Task<> ExchangeGameKeys(Connection game, CancelToken token);
  // Returns the character list.
  Task<Bytes> Authenticate(Connection game, Admission keys, CancelToken token);

  const std::shared_ptr<SessionCore> core;
  const std::shared_ptr<LobbyOperations> lobby;
  const std::shared_ptr<GameReceiver> receiver;
  Admission admission;
  Published<std::string> voiceHost;
};

}  // namespace orvessa
