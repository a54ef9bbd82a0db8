/*
 * Opens TCP, TLS and UDP sockets on the local machine and checks how connects, accepts and
 * handshakes end. A Listener plays the server, with an identity when it is to speak TLS. Connects
 * and accepts are tasks that are awaited later, which lets a test cancel, close or answer while
 * they are under way.
 */
#include "runtime/socket.h"

#include <gmock/gmock.h>

#include "runtime/reset.h"
#include "runtime/socket_address.h"
#include "runtime/tls.h"
#include "runtime/tls_identity.h"
#include "support/await.h"

namespace runtime {
namespace {

using support::Await;
using Reason = SocketError::Reason;

std::optional<Reason> ReasonOf(const Task<std::shared_ptr<Stream>>& connect) {
  MainThread::RunUntil(connect);
  // Waiting with RunUntil does not throw, so the error can be looked at. A failure other than a
  // SocketError gives nullopt.
  const auto* error = ErrorAs<SocketError>(connect.Error());
  return error ? std::optional(error->reason) : std::nullopt;
}

TEST(Tcp, SaysWhyAConnectFailed) {
  const detail::Descriptor notListening = detail::BindToLoopback(SOCK_STREAM, 0);
  EXPECT_EQ(ReasonOf(ConnectTcp("127.0.0.1", detail::LocalPort(notListening), {})), Reason::Refused);
  EXPECT_EQ(ReasonOf(ConnectTcp("", 80, {})), Reason::Unresolved);
  EXPECT_THROW(Await(ConnectTcp("127.0.0.1", 65536, {})), RangeError);
}

TEST(Tcp, ACancelEndsAConnectAtAnyMoment) {
  Listener listener;
  for (int i = 0; i < 50; ++i) {
    const CancelSource cancel;
    if (i == 0) cancel.Cancel();
    const auto connect = ConnectTcp("127.0.0.1", listener.Port(), cancel.Token());
    // The cancel is set for 0 to 980 microseconds after the start, so it may also come too late. A
    // connect may succeed, but one that fails must have failed by the cancel.
    cancel.CancelAfter(i * 20e-6);
    MainThread::RunUntil(connect);
    if (i == 0 || connect.Error()) EXPECT_THROW(connect.Wait(), CancelledError);
  }
}

TEST(Tcp, ACancelledAcceptLosesNothingAndCloseEndsTheNext) {
  Listener listener;
  const CancelSource cancel;
  const auto cancelled = listener.Accept(cancel.Token());
  cancel.Cancel();
  EXPECT_THROW(Await(cancelled), CancelledError);
  // This client comes after the cancelled accept, which must not swallow it: the next accept has
  // to return it.
  const auto client = Await(ConnectTcp("127.0.0.1", listener.Port(), {}));
  EXPECT_TRUE(Await(listener.Accept({})));

  const auto pending = listener.Accept({});
  listener.Close();
  EXPECT_THROW(Await(pending), DisposedError);
}

TEST(Tls, ChecksChainNameAndDate) {
  const TlsIdentity root = TlsIdentity::MakeRoot(), foreign = TlsIdentity::MakeRoot();
  const TlsIdentity good = TlsIdentity::FromPem(root.Issue({"game.test", "127.0.0.1"}).ToPem());
  const std::vector<Bytes> trusted = {root.certificate};
  // A null refusal means that the connect succeeds; otherwise it is a part of the error's text.
  // GAME.test shows that case does not matter. The text with two certificates has the right root
  // second, so reading only the first would fail.
  const struct {
    TlsIdentity server;
    TlsOptions options;
    const char* refusal;
  } cases[] = {
      {good, {"", trusted}, nullptr},
      {good, {"GAME.test", {ToBytes(foreign.CertificatePem() + root.CertificatePem())}}, nullptr},
      {good, {"", {foreign.certificate}}, "issuer"},
      {good, {"", {}}, "issuer"},
      {good, {"other.test", trusted}, "mismatch"},
      {good, {".test", trusted}, "name"},
      {root.Issue({"game.test"}), {"", trusted}, "mismatch"},
      {root.Issue({"127.0.0.1"}, TlsIdentity::Validity::Expired), {"", trusted}, "expired"},
  };
  for (const auto& [server, options, refusal] : cases) {
    Listener listener(server);
    const std::string error = support::Thrown([&] { Await(ConnectTls("127.0.0.1", listener.Port(), options, {})); });
    if (refusal) {
      EXPECT_THAT(error, testing::AllOf(testing::StartsWith("CryptoError"), testing::HasSubstr(refusal)));
    } else {
      EXPECT_EQ(error, "");
    }
  }
  // A foreign certificate comes before the key of the root, and the two do not belong together.
  EXPECT_THROW(TlsIdentity::FromPem(foreign.CertificatePem() + root.ToPem()), CryptoError);
}

TEST(Tls, ASilentClientHoldsUpNobody) {
  const TlsIdentity root = TlsIdentity::MakeRoot();
  Listener listener(root.Issue({"127.0.0.1"}));
  const auto silent = Await(ConnectTcp("127.0.0.1", listener.Port(), {}));
  // This connects before anyone accepts, so the listener must do handshakes on its own. The accept
  // below must then yield this client, although the silent one came first.
  const auto client = Await(ConnectTls("127.0.0.1", listener.Port(), {.onlyRoots = {root.certificate}}, {}));
  Await(client->Write(AsBytes("hi"), {}));
  client->Close();
  EXPECT_EQ(Await(ReadToEnd(Await(listener.Accept({})), 2, {})), ToBytes("hi"));
}

TEST(Tls, AHandshakeEndsWithACancelAHangUpOrNonsense) {
  const std::pair<const char*, std::function<void(const CancelSource&, Stream&)>> cases[] = {
      {"CancelledError", [](auto& cancel, auto&) { cancel.Cancel(); }},
      {"SocketError", [](auto&, auto& server) { server.Close(); }},
      {"CryptoError", [](auto&, auto& server) { Await(server.Write(AsBytes("HTTP/1.1 400 No\r\n\r\n"), {})); }},
  };
  for (const auto& [error, act] : cases) {
    Listener plain;
    const CancelSource cancel;
    const auto connect = ConnectTls("127.0.0.1", plain.Port(), {}, cancel.Token());
    const auto server = Await(plain.Accept({}));
    Bytes hello(9000);
    // Once the client's first message is here, the handshake is under way and cannot finish, as
    // this side speaks no TLS.
    Await(server->Read(hello, {}));
    act(cancel, *server);
    EXPECT_THAT(support::Thrown([&] { Await(connect); }), testing::StartsWith(error));
  }
}

TEST(Tls, ADeviceMayBringItsOwn) {
  const auto own = StreamPair().first;
  SetTlsConnector([&](auto...) { return Task<std::shared_ptr<Stream>>::Done(own); });
  EXPECT_EQ(Await(ConnectTls("", 1, {}, {})), own);
  // Puts the built-in connector back. The one set above refers to a local variable and would
  // otherwise outlive it.
  ResetRuntime();
  EXPECT_EQ(ReasonOf(ConnectTls("", 1, {}, {})), Reason::Unresolved);
}

TEST(Udp, AServerAnswersWhoeverWroteLast) {
  UdpSocket server = UdpSocket::Bind(), first("localhost", server.Port()), second("127.0.0.1", server.Port());
  Bytes room(4);
  EXPECT_THROW(server.Send(room), InvalidOperationError);
  // Eight bytes for a room of four: the rest of the datagram is dropped and does not show up in
  // the next receive.
  first.Send(AsBytes("too long"));
  EXPECT_EQ(server.Receive(room, 20), 4u);
  second.Send({});
  // An empty datagram counts as a message of 0 bytes, while nullopt means that none came in time.
  EXPECT_EQ(server.Receive(room, 20), 0u);

  server.Send(AsBytes("pong"));
  EXPECT_EQ(second.Receive(room, 20), 4u);
  EXPECT_EQ(AsText(room), "pong");
  EXPECT_EQ(first.Receive(room, 0.01), std::nullopt);

  const auto waiting = RunOnWorker([&] { return first.Receive(room, INFINITY); });
  Await(Delay(0.01));
  first.Close();
  EXPECT_THROW(Await(waiting), DisposedError);
}

}  // namespace
}  // namespace runtime
