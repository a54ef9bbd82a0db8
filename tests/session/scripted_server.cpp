/*
 * Plays the login and game servers against a real GameSession inside the test process. Each
 * connection the client opens leaves its far end in a queue, from which Accept takes it and makes
 * it current. The sign-in steps share fixed keys and ids, so a value sent in one step is expected
 * back in a later one. The SessionTest helpers start a client operation, play the steps it waits
 * for, and only then await it.
 */
#include "scripted_server.h"

#include "protocol/credential_cipher.h"
#include "protocol/game_packet_crypt.h"
#include "protocol/guard/guard_stream.h"
#include "protocol/login_packet_crypt.h"

namespace orvessa {
namespace {

using testing::StartsWith;

constexpr int SessionId = 0x11223344;
const Bytes LoginKey(16, 0x5A);
const Bytes GameKey(8, 0xC3);
const Bytes Filler(60'000, 0xEE);

// Generated on first use and then shared, because Greet sends the modulus and AcceptCredentials
// must decode with the matching private key.
const RsaPrivateKey& ServerKey() {
  static const RsaPrivateKey key = RsaPrivateKey::Generate(1024);
  return key;
}

Task<std::shared_ptr<Stream>> OpenTunnel(std::shared_ptr<Stream> stream) {
  const auto tunnel = std::make_shared<GuardStream>(stream);
  co_await tunnel->Open({GuardOpening::LoginRole, "1", ""}, {});
  co_return tunnel;
}

}  // namespace

// World 9 is down whatever `up` says, which applies to WorldId alone.
Bytes ScriptedServer::WorldList(bool up) {
  WireWriter writer;
  writer.C(0x04).C(2).C(0);
  writer.C(9).B(Bytes{127, 0, 0, 9}).D(7778).H(0).H(0).H(10).C(0).Zeros(5);
  writer.C(WorldId).B(Bytes{127, 0, 0, 1}).D(7777).H(0).H(12).H(5000).C(up).Zeros(5);
  return writer.H(0xA4).C(WorldId).C(2).C(77).C(6).Bytes();
}

Bytes ScriptedServer::CharacterList(const std::vector<Character>& characters) {
  WireWriter writer;
  writer.C(0x09).D(static_cast<int>(characters.size())).D(2).C(0).Zeros(7);
  for (const Character& character : characters) {
    writer.S("Hero").D(character.objectId).S("").Zeros(12 + 16 + 12 + 16 + 24).D(1).Zeros(48 + 69 * 4 + 10 + 12 + 16);
    writer.D(character.deleteSeconds).Zeros(9 + 60).D(1).Zeros(60);
  }
  return writer.Bytes();
}

// The 501 in the confirm link equals HeroId but is spelled out, so a change of the constant does
// not reach it.
Bytes ScriptedServer::Prompt(bool withActions) {
  const std::string actions = R"(<a action="bypass -h char_login confirm 7 501">Yes</a>)"
                              R"(<a action="bypass -h char_login cancel 7">No</a>)";
  return WireWriter()
      .C(0x19)
      .D(0)
      .S("<html><body>Busy" + (withActions ? actions : "") + "</body></html>")
      .Zeros(9)
      .Bytes();
}

// Reads `tunnelled` when the client connects, so a test has to set it before that.
Task<std::shared_ptr<Stream>> ScriptedServer::Open() {
  auto [near, far] = StreamPair();
  std::lock_guard lock(gate);
  waiting.push_back(far);
  return tunnelled ? OpenTunnel(near) : Task<std::shared_ptr<Stream>>::Done(near);
}

void ScriptedServer::Accept() {
  std::shared_ptr<Stream> stream;
  // The condition itself takes the connection; testing `stream` first keeps a further call from
  // taking a second one.
  WaitUntil([&] {
    std::lock_guard lock(gate);
    if (!stream && !waiting.empty()) {
      stream = waiting.front();
      waiting.pop_front();
    }
    return stream != nullptr;
  });
  if (tunnelled) {
    stream = tunnel = std::make_shared<GuardStream>(stream);
    Await(tunnel->Admit(Await(tunnel->Accept({})), {}));
  }
  // `previous` keeps the replaced connection alive until the next Accept, so the login connection
  // is not dropped here when the game connection arrives.
  previous = std::exchange(connection, std::make_shared<PacketConnection>(stream));
}

void ScriptedServer::Greet(int revision) {
  Accept();
  const Bytes modulus = CredentialCipher::Scramble(ServerKey().Public().modulus);
  Send(LoginPacketCrypt::EncodeInit(WireWriter().C(0).D(SessionId).D(revision).B(modulus).Zeros(16).B(LoginKey).Bytes(),
                                    5));
  // Set only after the init packet has left: that packet carries the key and is already encoded by
  // EncodeInit.
  connection->SetCrypt(std::make_shared<LoginPacketCrypt>(LoginKey));
}

void ScriptedServer::CheckSession() {
  EXPECT_THAT(Hex(Receive()), StartsWith("0744332211" + std::string(32, '0')));
  Send(WireWriter().C(0x0B).D(SessionId).Bytes());
}

// BeginLogin signs in as Player, so expecting player checks that the login is lower-cased while
// the password keeps its case. The 256 bytes after the opcode are two 128-byte blocks of the
// 1024-bit key.
void ScriptedServer::AcceptCredentials() {
  const Bytes request = Receive();
  EXPECT_EQ(request[0], 0x00);
  const auto credentials = CredentialCipher::Decode(ByteSpan(request).subspan(1, 256), ServerKey());
  EXPECT_EQ(credentials.login, "player");
  EXPECT_EQ(credentials.password.View(), "PassWord");
  Send(WireWriter().C(0x03).D(0xA1).D(0xA2).Bytes());
}

void ScriptedServer::ListWorlds(bool up) {
  EXPECT_THAT(Hex(Receive()), StartsWith("05a1000000a2000000"));
  Send(WorldList(up));
}

// The client answers this by opening a second connection, so Accept comes last. Later steps talk
// over that one, with no crypt until SendGameKey sets it.
void ScriptedServer::AllowPlay() {
  EXPECT_THAT(Hex(Receive()), StartsWith("02a1000000a200000003"));
  Send(WireWriter().C(0x07).D(0xB1).D(0xB2).Bytes());
  Accept();
}

void ScriptedServer::SendGameKey() {
  EXPECT_EQ(Hex(Receive()), "0e08020000");
  Send(WireWriter().C(0x2E).C(1).B(GameKey).D(1).Bytes());
  connection->SetCrypt(std::make_shared<GamePacketCrypt>(GameKey, true));
}

// Expects the AllowPlay pair swapped, B2 before B1, but the login pair in order.
void ScriptedServer::ListCharacters(const std::vector<Character>& characters) {
  EXPECT_EQ(Receive(), WireWriter().C(0x2B).S("player").D(0xB2).D(0xB1).D(0xA1).D(0xA2).Bytes());
  Send(WireWriter().C(0x0A).D(-1).D(0).Bytes());
  Send(CharacterList(characters));
}

void ScriptedServer::ConfirmSelection() {
  EXPECT_EQ(Hex(Receive()), "12" + std::string(36, '0'));
  Send({0x0B, 0x42});
}

// `count` may not exceed the eight steps. Login needs the first four; the fifth waits for a
// SelectServer call and the eighth for SelectCharacter.
void ScriptedServer::Play(int count) {
  const std::function<void()> steps[] = {
      [&] { Greet(); },     [&] { CheckSession(); }, [&] { AcceptCredentials(); }, [&] { ListWorlds(); },
      [&] { AllowPlay(); }, [&] { SendGameKey(); },  [&] { ListCharacters(); },    [&] { ConfirmSelection(); }};
  for (int i = 0; i < count; ++i) steps[i]();
}

SessionTest::~SessionTest() { EndSession(); }

// Waits for the end of the session's work, which uses the clock and holds the server.
void SessionTest::EndSession() {
  session.reset();
  // Counts on the fixture's reference being the last, so a test that keeps its own copy of the
  // server would stall here.
  WaitUntil([&] { return server.use_count() == 1; });
  std::weak_ptr(server).lock();  // unlike reading the count, changing it orders us after the last holder
}

// The clock is not set back, and `tunnelled` is false again on the new server.
void SessionTest::Restart() {
  EndSession();
  server = std::make_shared<ScriptedServer>();
  session = std::make_shared<GameSession>(server, clock);
}

void SessionTest::ReachServers() {
  const Task<> login = BeginLogin();
  server->Play(4);
  Await(login);
  TakeEvents();
}

void SessionTest::ReachLobby() {
  if (session->Stage() < SessionStage::Servers) ReachServers();
  const Task<> selection = BeginSelectServer();
  server->AllowPlay();
  server->SendGameKey();
  server->ListCharacters();
  Await(selection);
  TakeEvents();
}

void SessionTest::ReachEntering() {
  if (session->Stage() < SessionStage::Characters) ReachLobby();
  const Task<> selection = session->SelectCharacter(0);
  server->ConfirmSelection();
  Await(selection);
  TakeEvents();
}

// Reads both packets that entering sends, so that Requests later returns the test's own alone.
void SessionTest::ReachWorld() {
  if (session->Stage() < SessionStage::Entering) ReachEntering();
  Await(session->EnterWorld());
  EXPECT_EQ(Hex(server->Receive()), "11");
  EXPECT_THAT(Hex(server->Receive()), StartsWith("d0000f"));
  TakeEvents();
}

std::vector<std::string> SessionTest::TakeEvents() {
  std::vector<std::string> events;
  for (SessionEvent event; session->TryEvent(event);) {
    const std::string content = event.servers      ? Concat(event.servers->size(), " servers")
                                : event.characters ? Concat(event.characters->size(), " characters")
                                                   : event.message.value_or(Hex(event.packet));
    events.push_back(Concat(StageName(event.stage), ": ", content));
  }
  return events;
}

std::string SessionTest::Failure() {
  WaitUntil([&] { return session->Stage() == SessionStage::Failed; });
  return session->LastFailure();
}

Task<bool> SessionTest::Clog() {
  while (true) {
    const Task<bool> write = session->SendWorld(Filler);
    if (!write.IsCompleted()) return write;
  }
}

// Sends a one-byte end marker and reads up to it, relying on packets arriving in order. The marker
// is detached because after Clog it cannot leave until this loop reads.
std::vector<std::string> SessionTest::Requests() {
  const Bytes end{0xFF};
  session->SendWorld(end).Detach();
  std::vector<std::string> requests;
  for (Bytes next; (next = server->Receive()) != end;) {
    if (next != Filler) requests.push_back(Hex(next));
  }
  return requests;
}

void SessionTest::WaitForEvents(int count) {
  WaitUntil([&] { return session->ReadQueueMetrics().count >= count; });
}

}  // namespace orvessa
