/*
 * Signs the player in, in two steps that the session's stage keeps in order. `Login` opens the
 * login connection, agrees on keys, sends the credentials and leaves the first pair of admission
 * keys in `admission`, together with a published list of worlds. `SelectServer` takes those keys,
 * gets a second pair over the same login connection, and presents both pairs to the game server.
 * The character list that comes back fills the lobby, and only then does the receiver take over
 * the game connection. Once a step has passed its stage check, an error ends the session through
 * `Fail` instead of reaching the caller.
 */
#include "session/conversation/sign_in_conversation.h"

#include "protocol/credential_cipher.h"
#include "protocol/game_packet_crypt.h"
#include "protocol/guard/guard_stream.h"
#include "protocol/localization.h"
#include "protocol/login_packet_crypt.h"
#include "protocol/wire_packet.h"
#include "protocol/wire_writer.h"
#include "runtime/workers.h"
#include "session/conversation/handshake_replies.h"
#include "session/session_errors.h"
#include "session/transport.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

// These limits cover a whole step from connecting to the last reply, not each exchange.
constexpr double LoginSeconds = 20;
constexpr double GameHandshakeSeconds = 25;
constexpr int LoginRevision = 0xC621;
constexpr int GameRevision = 520;

// Requests and replies are numbered separately: 0x07 is CheckSession when sent and PlayAccepted
// when received.
enum LoginRequest { SendCredentials = 0x00, AskToPlay = 0x02, AskForServers = 0x05, CheckSession = 0x07 };
enum LoginReply { Init = 0x00, LoginAccepted = 0x03, ServerList = 0x04, PlayAccepted = 0x07, SessionChecked = 0x0B };
enum GameRequest { SendRevision = 0x0E, SendAdmission = 0x2B };
enum GameReply { GameKey = 0x2E };

Bytes CredentialsRequest(std::string_view user, Secret password, ByteSpan modulus) {
  Bytes block = CredentialCipher::Encode(user, password.View(), modulus);
  // The buffer starts filled with the opcode, and the copy then overwrites everything after the
  // first byte, so a block of n bytes gives a request of n + 1.
  Bytes request(1 + block.size(), SendCredentials);
  std::ranges::copy(block, request.begin() + 1);
  Wipe(block);
  return request;
}

}  // namespace

Task<> SignInConversation::Login(std::string host, int port, std::string user, Secret password) {
  // Thrown outside the try block, so a call at the wrong time does not end a session that is
  // already running.
  if (core->Stage() != SessionStage::Disconnected) throw InvalidOperationError("Session already started");
  const CancelSource deadline = core->Deadline(LoginSeconds);
  const CancelToken token = deadline.Token();
  try {
    core->Set(SessionStage::LoginHandshake, L::T("Подключение к серверу входа…"));
    co_await ToWorker();
    std::shared_ptr<Stream> stream;
    if (core->streamFactory) stream = co_await core->streamFactory->Login(host, port, token);
    // Subscribed before the connection opens and held until the try block ends, so a notice that
    // arrives during the handshake can still explain its failure.
    const Subscription notices = ListenForNotices(stream);
    const Connection login = co_await Open(stream, host, port, /*isLogin=*/true, token);
    const Bytes modulus = co_await ExchangeLoginKeys(login, token);

    core->Set(SessionStage::LoggingIn, L::T("Проверка учётной записи…"));
    Bytes request = CredentialsRequest(user, std::move(password), modulus);
    Bytes reply = co_await Exchange(login, std::move(request), token);
    WireReader accepted = Expect(reply, LoginAccepted, Peer::LoginServer);
    // Each `D()` moves the reader on. Braced initialisers run from left to right, so `login1` gets
    // the first number and `login2` the second.
    Admission keys{.account = ToLower(user), .login1 = accepted.D(), .login2 = accepted.D()};

    reply = co_await Exchange(login, WireWriter().C(AskForServers).D(keys.login1).D(keys.login2).Bytes(), token);
    auto servers = ReadServerList(Expect(reply, ServerList, Peer::LoginServer));
    // Stored before the stage becomes Servers, because from that moment `SelectServer` accepts a
    // call and takes these keys.
    admission = std::move(keys);
    core->Set(SessionStage::Servers, L::T("Выбери игровой мир"));
    // The event from `Set` carries only the stage and the text, so the list needs an event of its
    // own.
    core->queue.Publish({.stage = SessionStage::Servers,
                         .servers = std::make_shared<std::vector<GameServerEntry>>(std::move(servers))});
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

Task<> SignInConversation::SelectServer(GameServerEntry server) {
  if (core->Stage() != SessionStage::Servers || !server.up) throw InvalidOperationError("Server unavailable");
  const CancelSource deadline = core->Deadline(GameHandshakeSeconds);
  const CancelToken token = deadline.Token();
  // Moves the keys out and leaves an empty admission behind, so they cannot be presented a second
  // time.
  Admission keys = std::exchange(admission, {});
  try {
    core->Set(SessionStage::GameHandshake, L::T("Подключение к игровому миру…"));
    co_await ToWorker();
    Bytes request = WireWriter().C(AskToPlay).D(keys.login1).D(keys.login2).C(server.id).Bytes();
    const Bytes reply = co_await Exchange(core->LoginConnection(), std::move(request), token);
    WireReader accepted = Expect(reply, PlayAccepted, Peer::LoginServer);
    keys.play1 = accepted.D();
    keys.play2 = accepted.D();
    voiceHost.Set(server.host);

    std::shared_ptr<Stream> stream;
    if (core->streamFactory) stream = co_await core->streamFactory->Game(server, token);
    const Connection game = co_await Open(stream, server.host, server.port, /*isLogin=*/false, token);
    co_await ExchangeGameKeys(game, token);
    const Bytes characters = co_await Authenticate(game, std::move(keys), token);
    // The order matters: the lobby is filled before `Open` shows it, and the receiver starts last.
    // `Authenticate` reads the same connection directly, so an earlier receiver would compete with
    // it for packets.
    lobby->Apply(characters);
    if (core->streamFactory) core->streamFactory->GameAdmitted();
    lobby->Open();
    // Runs on another worker: many packets may have arrived already, and the caller need not wait until they are read.
    PostToWorker([receiver = receiver] { receiver->ReceiveGame().Detach(); });
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

Task<SignInConversation::Connection> SignInConversation::Open(std::shared_ptr<Stream> stream, std::string host,
                                                              int port, bool isLogin, CancelToken token) {
  // Without a factory there is no ready stream, so the connection is made here, and only to a host
  // that `RequireLoopback` accepts.
  const bool direct = !core->streamFactory;
  // Checked here too, because the address of a game world comes from the server.
  if (direct) RequireLoopback(host);
  auto connection = direct ? std::make_shared<PacketConnection>() : std::make_shared<PacketConnection>(stream);
  // Handed over before connecting, so that a session that ends during `Connect` also closes this
  // connection.
  core->AdoptConnection(connection, isLogin);
  if (direct) co_await connection->Connect(std::move(host), port, token);
  co_return connection;
}

// Gives an empty subscription when the stream is null or of another type. Blank notices are
// skipped so that they don't erase an earlier one; otherwise the latest replaces it.
Subscription SignInConversation::ListenForNotices(const std::shared_ptr<Stream>& stream) {
  const auto tunnel = std::dynamic_pointer_cast<GuardStream>(stream);
  if (!tunnel) return {};
  return tunnel->LoginNotice().Subscribe([this](const std::string& notice) {
    if (!IsBlank(notice)) core->SetServerNotice(std::string(Trim(notice)));
  });
}

// Takes the next packet as the answer without matching it to the request, so it must not be used
// while another reader is active on the connection.
Task<Bytes> SignInConversation::Exchange(Connection connection, Bytes request, CancelToken token) {
  co_await connection->Send(std::move(request), token);
  co_return co_await connection->Receive(token);
}

// The server speaks first, and its first packet is decoded before a cipher is set. The fields must
// be read in this order, since each read moves on to the next. The cipher has to be in place
// before the session check is sent, and the server must return the same session number.
Task<Bytes> SignInConversation::ExchangeLoginKeys(Connection login, CancelToken token) {
  const Bytes init = LoginPacketCrypt::DecodeInit(co_await login->Receive(token));
  WireReader reader = Expect(init, Init, Peer::LoginServer);
  const int sessionId = reader.D();
  Demand(reader.D() == LoginRevision, "Unsupported login protocol");
  Bytes modulus = reader.B(CredentialCipher::ModulusSize);
  reader.Skip(16);
  login->SetCrypt(std::make_shared<LoginPacketCrypt>(reader.View(LoginPacketCrypt::KeySize)));

  const Bytes reply = co_await Exchange(login, WireWriter().C(CheckSession).D(sessionId).Zeros(16).Bytes(), token);
  Demand(Expect(reply, SessionChecked, Peer::LoginServer).D() == sessionId, "GG session mismatch");
  co_return modulus;
}

Task<> SignInConversation::ExchangeGameKeys(Connection game, CancelToken token) {
  const Bytes reply = co_await Exchange(game, WireWriter().C(SendRevision).D(GameRevision).Bytes(), token);
  WireReader reader = Expect(reply, GameKey, Peer::GameServer);
  Demand(reader.C() == 1, "Game version rejected");
  // Read in a statement of its own: C++ does not fix the order in which arguments are evaluated,
  // and the prefix comes before the number in the packet.
  const ByteSpan prefix = reader.View(GamePacketCrypt::PrefixSize);
  game->SetCrypt(std::make_shared<GamePacketCrypt>(prefix, reader.D() != 0));
}

// Accepts two sequences: the character list at once, or a result packet followed by the list. A
// result of -1 leads to a second read; any other throws with the code that follows it. The list is
// returned whole, with its opcode.
Task<Bytes> SignInConversation::Authenticate(Connection game, Admission keys, CancelToken token) {
  constexpr int Accepted = -1;
  // The second pair goes first and in reverse: login keys 1 and 2 with play keys 10 and 20 are
  // written as 20, 10, 1, 2.
  Bytes request =
      WireWriter().C(SendAdmission).S(keys.account).D(keys.play2).D(keys.play1).D(keys.login1).D(keys.login2).Bytes();
  Bytes reply = co_await Exchange(game, std::move(request), token);
  if (WirePacket::Opcode(reply) == GameAuthResult) {
    WireReader reader = Expect(reply, GameAuthResult, Peer::GameServer);
    const int result = reader.D();
    const int code = reader.D();
    reader.End();
    if (result != Accepted) throw LoginRejectedError(code, false, GameAuthFailure(code));
    reply = co_await game->Receive(token);
  }
  Expect(reply, CharacterLobby::CharacterList, Peer::GameServer);
  co_return reply;
}

}  // namespace orvessa
