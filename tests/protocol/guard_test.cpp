#include <gmock/gmock.h>

#include "protocol/development_keys.h"
#include "protocol/guard/guard_connection_factory.h"
#include "runtime/socket.h"
#include "runtime/tls_identity.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Await;
using support::Thrown;

const std::string Ticket(64, 'a');

std::string ObjectWithMembers(int count) {
  std::string json = "{";
  for (int i = 0; i < count; ++i) json += Concat(i ? "," : "", "\"m", i, "\":0");
  return json + "}";
}

TEST(GuardJson, ReadsFlatObjectsAndWritesThemBack) {
  const std::string longest = "{\"a\":\"" + std::string(4096, 'x') + "\"}";
  const std::string cases[][2] = {
      {" { } ", "{}"},
      {"\t{ \"a\" :\r\n-0 , \"b\":9223372036854775807}\n", R"({"a":0,"b":9223372036854775807})"},
      {R"({"a":"\u0041\/\n\"\\я\ud83d\ude00"})", R"({"a":"A/\u000a\"\\я😀"})"},
      {longest, longest},
      {ObjectWithMembers(32), ObjectWithMembers(32)},
  };
  for (const auto& [text, compact] : cases) {
    const Bytes written = GuardJson::Encode(GuardJson::Decode(AsBytes(text)));
    EXPECT_EQ(AsText(written), compact);
  }
}

TEST(GuardJson, RefusesEverythingElse) {
  const std::string cases[] = {"",
                               "{",
                               R"({"a":1,})",
                               R"({,"a":1})",
                               R"({"a":1 "b":2})",
                               R"({"a":01})",
                               R"({"a":1.5})",
                               R"({"a":+1})",
                               R"({"a":-})",
                               R"({"a":true})",
                               R"({"a":{}})",
                               R"({"a":1}x)",
                               R"({"a":1,"a":2})",
                               R"({"a":9223372036854775808})",
                               "\xEF\xBB\xBF{}",
                               "{\"a\":\"\t\"}",
                               R"({"a":"\x"})",
                               R"({"a":"\u00g1"})",
                               R"({"a":"\u-001"})",
                               R"({"a":"open)",
                               "{\"a\":\"" + std::string(4097, 'x') + "\"}",
                               ObjectWithMembers(33)};
  for (const std::string& text : cases) {
    EXPECT_EQ(Thrown([&] { GuardJson::Decode(AsBytes(text)); }), "DataError: Invalid bounded Guard JSON") << text;
  }
  EXPECT_EQ(Thrown([] { GuardJson::Decode(Bytes(16385, ' ')); }), "DataError: Guard JSON size");
}

// An opened tunnel, with the service's end both as frames and as bytes.
struct Tunnel {
  explicit Tunnel(const char* role = GuardOpening::LoginRole) {
    std::shared_ptr<Stream> near;
    std::tie(near, raw) = StreamPair();
    client = std::make_shared<GuardStream>(near);
    service = std::make_shared<GuardStream>(raw);
    const Task<> opened = client->Open({role, "1", Ticket}, {});
    Await(service->Admit(Await(service->Accept({})), {}));
    Await(opened);
  }

  void Arrive(const Bytes& bytes) { Await(raw->Write(bytes, {})); }
  std::string Read(std::size_t most) {
    Bytes bytes(most);
    bytes.resize(Await(client->Read(bytes, {})));
    return std::string(AsText(bytes));
  }

  std::shared_ptr<Stream> raw;
  std::shared_ptr<GuardStream> client, service;
};

Bytes Frame(int type, std::string_view payload) { return GuardFrame::Encode(type, AsBytes(payload)); }

TEST(GuardStream, HandsOutDataInPiecesAndControlsInBetween) {
  Tunnel tunnel;
  std::vector<std::string> notices;
  const Subscription listener = tunnel.client->LoginNotice().Subscribe([&](auto& text) { notices.push_back(text); });
  Await(tunnel.service->SendNotice("Скоро", {}));
  Await(tunnel.service->SendTicket(Ticket, "1", 1000, {}));
  tunnel.Arrive({5, 0, 0, 0, 3, 'a', 'b', 'c'});
  EXPECT_EQ(tunnel.Read(2), "ab");
  EXPECT_EQ(tunnel.Read(2), "c");
  EXPECT_THAT(notices, testing::ElementsAre("Скоро"));

  const auto refused = [&](const char* world) {
    return Thrown([&] { tunnel.client->TakeTicket(world); }) == "DataError: Guard transfer ticket missing or expired";
  };
  EXPECT_TRUE(refused("2"));
  EXPECT_EQ(tunnel.client->TakeTicket("1"), Ticket);
  EXPECT_TRUE(refused("1"));
}

TEST(GuardStream, SplitsALongWrite) {
  Tunnel tunnel;
  const Bytes bytes(70'000);
  const Task<> write = tunnel.client->Write(bytes, {});
  GuardFrame frame;
  for (const std::size_t size : {65535, 4465}) {
    Await(GuardFrame::Read(tunnel.raw, &frame, {}));
    EXPECT_EQ(frame.payload.size(), size);
  }
  Await(write);
}

TEST(GuardStream, FailsOnWhatTheServiceMustNotSend) {
  const std::string badFrame = "DataError: Invalid TavrinKestrow frame";
  const std::string unexpected = "DataError: Unexpected Guard control in admitted stream";
  const struct {
    Bytes bytes;
    std::string error;
    const char* role = GuardOpening::LoginRole;
  } cases[] = {
      {{0, 0, 0, 0, 0}, badFrame},
      {{13, 0, 0, 0, 0}, badFrame},
      {{5, 0, 1, 0, 0}, badFrame},
      {{8, 0, 0, 0x40, 1}, badFrame},
      {{5, 255, 255, 255, 255}, badFrame},
      {{5, 0, 0, 0, 0}, "DataError: Empty Guard DATA"},
      {{5, 0, 0, 0, 2, 1}, "EndOfStreamError: Server disconnected"},
      {{12, 0, 0, 0, 1, 0xFF}, "FormatError: "},
      {Frame(7, R"({"code":"ABC"})"), "GuardRejectedError: Защита отклонила соединение: ABC"},
      {Frame(7, R"({"code":5})"), "DataError: Missing or invalid Guard field: code"},
      {Frame(8, R"({"ticket":"AB"})"), "DataError: Invalid Guard ticket"},
      {Frame(12, R"({"version":2,"message":"m"})"), "DataError: Invalid Guard number: version"},
      {Frame(12, R"({"version":1,"message":"m"})"), unexpected, GuardOpening::GameRole},
      {Frame(3, "{}"), unexpected},
  };
  for (const auto& c : cases) {
    Tunnel tunnel(c.role);
    tunnel.Arrive(c.bytes);
    tunnel.raw->Close();
    EXPECT_THAT(Thrown([&] { tunnel.Read(8); }), testing::StartsWith(c.error));
  }
}

class GuardRoute : public testing::Test {
 protected:
  void SetUp() override {
    if (DevelopmentKeys::ServerKey().empty()) GTEST_SKIP() << "This deployment has a root of its own";
  }

  static TlsIdentity DevelopmentServer() {
    return TlsIdentity::FromPem(Concat(DevelopmentKeys::ServerCertificate(), DevelopmentKeys::ServerKey()));
  }

  static std::shared_ptr<GuardConnectionFactory> FactoryFor(const Listener& listener) {
    GuardProfile profile = Deployment::Current().guard;
    profile.host = "127.0.0.1";
    profile.loginPort = profile.gamePort = listener.Port();
    profile.serverId = "1";
    return GuardConnectionFactory::Create(profile);
  }
};

TEST_F(GuardRoute, CarriesTheTicketFromTheLoginTunnelToThePinnedGameEndpoint) {
  Listener listener(DevelopmentServer());
  const auto factory = FactoryFor(listener);
  EXPECT_EQ(Thrown([&] { Await(factory->Login("localhost", listener.Port(), {})); }),
            "InvalidOperationError: Protected endpoint must match the pinned profile");

  const auto opening = factory->Login("127.0.0.1", listener.Port(), {});
  const auto loginService = std::make_shared<GuardStream>(Await(listener.Accept({})));
  Await(loginService->Admit(Await(loginService->Accept({})), {}));
  const std::shared_ptr<Stream> login = Await(opening);
  Await(loginService->SendTicket(Ticket, "1", INT64_MAX, {}));
  Bytes byte{1};
  Await(loginService->Write(byte, {}));
  Await(login->Read(byte, {}));

  EXPECT_EQ(Thrown([&] { Await(factory->Game({.id = 2}, {})); }),
            "InvalidOperationError: World is absent from the protected route profile");
  const auto game = factory->Game({.id = 1, .port = 1, .host = "elsewhere.invalid"}, {});
  const auto gameService = std::make_shared<GuardStream>(Await(listener.Accept({})));
  EXPECT_EQ(Await(gameService->Accept({})).ticket, Ticket);
  Await(gameService->Reject("FULL", {}));
  EXPECT_THROW(Await(game), GuardRejectedError);

  factory->Dispose();
  EXPECT_THROW(Await(login->Read(byte, {})), DisposedError);
}

TEST_F(GuardRoute, TrustsNoOtherRoot) {
  Listener listener(TlsIdentity::MakeRoot().Issue({"127.0.0.1"}));
  listener.Accept({}).Ignore();
  EXPECT_THROW(Await(FactoryFor(listener)->Login("127.0.0.1", listener.Port(), {})), CryptoError);

  GuardProfile profile = Deployment::Current().guard;
  profile.root = TlsIdentity::MakeRoot().certificate;
  EXPECT_THROW(GuardConnectionFactory::Create(profile), DataError);
  profile.root.clear();
  EXPECT_EQ(Thrown([&] { GuardConnectionFactory::Create(profile); }), "DataError: Guard trust anchor absent");
}

}  // namespace
}  // namespace orvessa
