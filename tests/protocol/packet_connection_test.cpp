#include "protocol/packet_connection.h"

#include <gmock/gmock.h>

#include "protocol/game_packet_crypt.h"
#include "protocol/login_packet_crypt.h"
#include "runtime/socket.h"
#include "runtime/wait.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Await;
using support::Thrown;

class Connection : public testing::Test {
 protected:
  Connection() {
    std::shared_ptr<Stream> near;
    std::tie(near, raw) = StreamPair();
    connection = std::make_shared<PacketConnection>(near);
    peer = std::make_shared<PacketConnection>(raw);
  }

  void Arrive(const Bytes& bytes) { Await(raw->Write(bytes, {})); }
  std::string ReceiveError() {
    return Thrown([&] { Await(connection->Receive({})); });
  }
  std::string SendError(Bytes packet) {
    return Thrown([&] { Await(connection->Send(packet, {})); });
  }

  // Sends more than the stream holds, so that a write stays pending until the peer reads.
  std::vector<Task<>> Clog() {
    std::vector<Task<>> sends;
    for (int i = 0; i < 64; ++i) sends.push_back(connection->Send(Bytes(PacketConnection::MaxPacketSize, 1), {}));
    return sends;
  }

  static constexpr const char* Closed = "DisposedError: PacketConnection is closed";
  std::shared_ptr<Stream> raw;
  std::shared_ptr<PacketConnection> connection, peer;
};

TEST_F(Connection, FindsFramesHoweverTheyAreCutAndDeciphersThemOnlyWhenTaken) {
  const Bytes key(8, 5);
  const Bytes secret = GamePacketCrypt(key, true).Encrypt(Bytes{7, 8});
  Arrive({3, 0, 0x2E, 4, 0, secret[0], secret[1], 4});
  EXPECT_EQ(Await(connection->Receive({})), Bytes{0x2E});

  connection->SetCrypt(std::make_shared<GamePacketCrypt>(key, true));
  Bytes packet;
  ASSERT_TRUE(connection->TryReceive(packet));
  EXPECT_EQ(packet, (Bytes{7, 8}));
  EXPECT_FALSE(connection->TryReceive(packet));

  connection->SetCrypt(nullptr);
  const Task<Bytes> last = connection->Receive({});
  EXPECT_EQ(ReceiveError(), "InvalidOperationError: Only one packet reader is allowed");
  for (const Byte byte : {0, 9, 10}) Arrive({byte});
  EXPECT_EQ(Await(last), (Bytes{9, 10}));
}

TEST_F(Connection, FramesOfRacingSendersStayWholeAndKeepTheCipherInStep) {
  connection->SetCrypt(std::make_shared<GamePacketCrypt>(Bytes(8, 1), true));
  peer->SetCrypt(std::make_shared<GamePacketCrypt>(Bytes(8, 1), true));
  constexpr int Senders = 4, Each = 40;
  const auto packetOf = [](int sender, int n) { return Bytes(n == 7 ? 65533 : 1 + n * 97, static_cast<Byte>(sender)); };
  std::vector<Task<>> senders;
  for (int sender = 0; sender < Senders; ++sender) {
    senders.push_back(RunOnWorker([=, this] {
      for (int n = 0; n < Each; ++n) connection->Send(packetOf(sender, n), {}).Detach();
    }));
  }
  int next[Senders] = {};
  for (int i = 0; i < Senders * Each; ++i) {
    const Bytes packet = Await(peer->Receive({}));
    ASSERT_LT(packet[0], Senders);
    ASSERT_TRUE(packet == packetOf(packet[0], next[packet[0]]++));
  }
  Await(WhenAll(senders));
}

TEST_F(Connection, ABadLengthClosesIt) {
  Arrive({2, 0});
  EXPECT_EQ(ReceiveError(), "DataError: Invalid frame length");
  EXPECT_EQ(SendError({1}), Closed);
  EXPECT_TRUE(ErrorAs<DataError>(connection->Failure()));
}

TEST_F(Connection, APeerThatLeavesInsideAFrameClosesIt) {
  Arrive({9});
  raw->Close();
  EXPECT_EQ(ReceiveError(), "EndOfStreamError: Server disconnected");
  EXPECT_EQ(ReceiveError(), Closed);
}

TEST_F(Connection, APacketOfTheWrongSizeClosesItOnlyAfterTheCipherHasRun) {
  EXPECT_EQ(SendError({}), "DataError: Invalid packet size");
  EXPECT_EQ(SendError(Bytes(65534)), "DataError: Invalid packet size");
  EXPECT_EQ(SendError({1}), "");
  connection->SetCrypt(std::make_shared<LoginPacketCrypt>(Bytes(16)));
  EXPECT_EQ(SendError(Bytes(65530)), "DataError: Encrypted packet exceeds frame limit");
  EXPECT_EQ(SendError({1}), Closed);
}

TEST_F(Connection, AWithdrawnPacketIsNotSentAndHarmsNothing) {
  const std::vector<Task<>> ahead = Clog();
  const CancelSource intent;
  const Task<> withdrawn = connection->Send({2}, {}, intent.Token());
  const Task<> after = connection->Send({3}, {});
  intent.Cancel();
  EXPECT_THROW(Await(withdrawn), CancelledError);

  for (std::size_t i = 0; i < ahead.size(); ++i) Await(peer->Receive({}));
  EXPECT_EQ(Await(peer->Receive({})), Bytes{3});
  Await(after);
}

TEST_F(Connection, AWriteThatIsBrokenOffClosesItAndEndsAllThatIsPending) {
  const CancelSource cancel;
  Task<> write;
  do {
    write = connection->Send(Bytes(PacketConnection::MaxPacketSize), cancel.Token());
  } while (write.IsCompleted());
  const Task<> waiting = connection->Send({1}, {});
  const Task<Bytes> receive = connection->Receive({});
  cancel.Cancel();
  EXPECT_THROW(Await(write), CancelledError);
  EXPECT_THROW(Await(waiting), DisposedError);
  EXPECT_THROW(Await(receive), DisposedError);
}

TEST(DirectConnection, ConnectsOnceItHasASoundEndpoint) {
  Listener listener;
  const auto connection = std::make_shared<PacketConnection>();
  EXPECT_EQ(Thrown([&] { Await(connection->Send({1}, {})); }), "InvalidOperationError: Connection is not open");
  EXPECT_EQ(Thrown([&] { Await(connection->Connect(" ", 1, {})); }), "ArgumentError: Invalid server endpoint");
  EXPECT_EQ(Thrown([&] { Await(connection->Connect("a", 65536, {})); }), "ArgumentError: Invalid server endpoint");

  Await(connection->Connect("127.0.0.1", listener.Port(), {}));
  const auto server = std::make_shared<PacketConnection>(Await(listener.Accept({})));
  Await(connection->Send({4, 2}, {}));
  EXPECT_EQ(Await(server->Receive({})), (Bytes{4, 2}));
}

}  // namespace
}  // namespace orvessa
