/*
 * Runs the HTTP transport against a scripted server and checks what goes over the wire, what comes
 * back and which error ends a transfer. In the Http tests, Serve replaces the server and builds a
 * transport for it, Send starts a request, and the body is then read from the response as a
 * stream. The HttpTransport tests set up their own transport, since they need other certificates
 * or a port where nobody listens.
 */
#include "runtime/http.h"

#include <gmock/gmock.h>

#include "runtime/socket_address.h"
#include "runtime/text_numbers.h"
#include "support/await.h"
#include "support/http_server.h"

namespace runtime {
namespace {

using namespace testing;
using support::Await;
using support::HttpExchange;
using support::HttpServer;

// Returns the types of an error and of its cause, such as "HttpError<TimeoutError".
std::string KindsOf(const std::function<void()>& step) {
  try {
    step();
    return "none";
  } catch (const Error& error) {
    // The second name is that of the root cause, so causes in between are left out. An exception
    // that is no Error passes through.
    return ErrorName(error) + (error.Cause() ? "<" + ErrorName(RootCause(error)) : "");
  }
}

std::string BodyOf(const HttpResponse& response) {
  return std::string(AsText(Await(ReadToEnd(response.body, 1 << 26, {}))));
}

class Http : public TestWithParam<HttpServer::Security> {
 protected:
  void Serve(HttpServer::Handler handler, int connections = 10) {
    server.emplace(std::move(handler), GetParam());
    HttpOptions options = server->ClientOptions();
    options.connections = connections;
    transport = MakeHttpTransport(options);
  }

  Task<HttpResponse> Send(HttpRequest request = {}, CancelToken token = {}) {
    // A request without an address goes to the root of the current server, so Serve must have run
    // first.
    if (request.uri == Uri()) request.uri = server->UriOf("/");
    return transport->Send(std::move(request), token);
  }

  void WaitForHangUp() {
    MainThread::RunUntil([&] { return server->ConnectionsOpen() == 0; });
  }

  // Members are destroyed in reverse order, so the transport goes before the server it talks to.
  std::optional<HttpServer> server;
  std::shared_ptr<HttpTransport> transport;
};

TEST_P(Http, SendsOnlyWhatWasAskedAndTakesEveryStatusAsItComes) {
  // These would tempt a client into acting by itself: a redirect, cookies and an encoding that the
  // text does not have. The transport must hand them over in order, duplicates included, and leave
  // the body as it is.
  const HttpHeaders answered = {{"Set-Cookie", "a=1"},
                                {"Location", "/other"},
                                {"Set-Cookie", "b=2"},
                                {"Content-Encoding", "gzip"},
                                {"Content-Length", "5"}};
  Serve([&](HttpExchange& exchange) {
    exchange.Send("HTTP/1.1 103 Early\r\nLink: x\r\n\r\n");
    exchange.Reply(*ParseDigits<int>(exchange.Request().target.substr(1, 3)), "plain", answered);
  });
  for (const int status : {200, 302, 401, 503}) {
    const HttpResponse response = Await(Send({.uri = server->UriOf(Concat("/", status, "?a=b#c"))}));
    EXPECT_EQ(response.status, status);
    EXPECT_EQ(response.headers, answered);
    EXPECT_EQ(response.headers.Find("set-COOKIE"), "a=1");
    EXPECT_EQ(response.length, 5);
    EXPECT_EQ(BodyOf(response), "plain");
  }
  const Uri uri = server->UriOf("/200");
  const Bytes large(2'000'000, 0);
  // The answer to HEAD announces 5 bytes as well, yet no body may be expected.
  EXPECT_EQ(BodyOf(Await(Send({"HEAD", uri}))), "");
  // Bodies are read to the end even where nobody checks them, which frees the connection for the
  // next request.
  BodyOf(Await(Send({"PUT", uri, {{"X-A", "1"}, {"X-Empty", ""}, {"X-A", "2"}}, Share(large)})));
  BodyOf(Await(Send({"POST", uri})));

  const auto requests = server->Requests();
  const HttpHeader host{"Host", uri.Authority()};
  ASSERT_EQ(requests.size(), 7u);
  // Index 3 is the last GET, after 200, 302 and 401. The fragment stays behind, and Host is the
  // only header, so no cookie was returned either.
  EXPECT_THAT(requests[3], FieldsAre("GET", "/503?a=b", HttpHeaders{host}, IsEmpty()));
  EXPECT_EQ(requests[5].method, "PUT");
  EXPECT_EQ(requests[5].headers,
            (HttpHeaders{host, {"X-A", "1"}, {"X-Empty", ""}, {"X-A", "2"}, {"Content-Length", "2000000"}}));
  EXPECT_TRUE(requests[5].body == large);
  EXPECT_EQ(requests[6].headers, (HttpHeaders{host, {"Content-Length", "0"}}));
  EXPECT_EQ(server->ConnectionsAccepted(), 1);
}

TEST_P(Http, BodiesEndWellOrTellWhy) {
  const std::string ok = "HTTP/1.1 200 OK\r\n", chunked = ok + "Transfer-Encoding: chunked\r\n\r\n2\r\nab\r\n";
  // Failures before the head is complete come out of Send, wrapped in an HttpError. Once the head
  // has arrived they come bare from the body's Read: of ten announced bytes, "short" delivers five
  // and then an EndOfStreamError.
  const struct {
    std::string answer;
    const char *body, *error;
  } cases[] = {
      {ok + "\r\nuntil the end", "until the end", "none"},
      {chunked + "1\r\nc\r\n0\r\nLate: x\r\n\r\n", "abc", "none"},
      {chunked, "ab", "EndOfStreamError"},
      {ok + "Content-Length: 10\r\n\r\nshort", "short", "EndOfStreamError"},
      {"", "", "HttpError<SocketError"},
      {ok + "Content-Le", "", "HttpError<SocketError"},
      {"nonsense\r\n\r\n", "", "HttpError<FormatError"},
      {ok + "Content-Length: 1\r\nContent-Length: 2\r\n\r\nab", "", "HttpError<FormatError"},
  };
  for (const auto& [answer, body, error] : cases) {
    Serve([&](HttpExchange& exchange) { exchange.Send(answer); });
    // Kept outside the step and filled byte by byte, so that it still holds what came before an
    // error.
    std::string arrived;
    EXPECT_EQ(KindsOf([&] {
                const HttpResponse response = Await(Send());
                for (Byte byte; Await(response.body->Read({&byte, 1}, {})) > 0;) arrived += byte;
              }),
              error)
        << answer;
    EXPECT_EQ(arrived, body);
    server.reset();
  }
}

TEST_P(Http, ASlowReaderHoldsTheServerBackAndMissesNothing) {
  constexpr int pieces = 48;
  Bytes piece(1 << 20);
  RandomBytes(piece);
  std::atomic<int> sent = 0;
  Serve([&](HttpExchange& exchange) {
    exchange.SendHead(200, {{"Content-Length", Concat(pieces * piece.size())}});
    for (; sent < pieces; ++sent) exchange.Send(piece);
  });
  const HttpResponse response = Await(Send({.timeout = INFINITY}));
  transport.reset();
  Await(Delay(0.3));
  EXPECT_LT(sent, pieces / 2) << "the rest would not fit into the buffers of the system";

  Bytes arrived(piece.size());
  for (int i = 0; i < pieces; ++i) {
    Await(ReadExactly(response.body, arrived, {}));
    ASSERT_TRUE(arrived == piece);
  }
  EXPECT_EQ(BodyOf(response), "");
  // The handler refers to piece and sent, which are gone before the fixture destroys its server,
  // so the server ends here.
  server.reset();
}

TEST_P(Http, ABodyThatEndsWhileItIsHeldBackArrivesWhole) {
  for (const std::size_t size : {900 << 10, 960 << 10, 1100 << 10}) {  // around the size that is read ahead
    const std::string body(size, 'x');
    Serve([body](HttpExchange& exchange) {
      const std::string& framing = exchange.Request().target;
      if (framing == "/length") exchange.Reply(200, body);
      if (framing == "/close") exchange.Send("HTTP/1.1 200 OK\r\n\r\n" + body);
      if (framing == "/chunks") {
        exchange.SendHead(200, {{"Transfer-Encoding", "chunked"}});
        exchange.SendChunk(body);
        exchange.SendChunk("");
      }
      // The connection ends right behind the body. For "/close" this is the only sign that the
      // body is complete.
      exchange.Cut();
    });
    std::vector<HttpResponse> responses;
    for (const char* framing : {"/length", "/close", "/chunks"}) {
      responses.push_back(Await(Send({.uri = server->UriOf(framing)})));
    }
    Await(Delay(0.1));
    for (const HttpResponse& response : responses) EXPECT_EQ(BodyOf(response).size(), size);
  }
}

TEST_P(Http, TimeOutCancelAndCloseEndATransferWhateverItWaitsFor) {
  enum class Waiting { ForHead, ForBody, ForReader };
  enum class End { TimeOut, CancelSend, CancelRead, Close, Drop };
  // Indexed by End. Drop has no entry, so it must be handled before the lookup.
  const char* const errors[] = {"HttpError<TimeoutError", "CancelledError", "CancelledError", "DisposedError"};
  for (const Waiting waiting : {Waiting::ForHead, Waiting::ForBody, Waiting::ForReader}) {
    for (const End end : {End::TimeOut, End::CancelSend, End::CancelRead, End::Close, End::Drop}) {
      // Cancelling a read, closing and dropping need a body, which does not exist before the head.
      // This leaves 12 of the 15 combinations.
      if (waiting == Waiting::ForHead && end > End::CancelSend) continue;
      SCOPED_TRACE(Concat("waiting ", waiting, ", end ", end));
      Serve([waiting](HttpExchange& exchange) {
        if (waiting != Waiting::ForHead) exchange.SendHead(200, {{"Content-Length", "99999999999"}});
        while (waiting == Waiting::ForReader) exchange.Send(Bytes(1 << 16));
        exchange.Stall();
      });
      const CancelSource send, read;
      Task<HttpResponse> answer = Send({.timeout = end == End::TimeOut ? 0.3 : INFINITY}, send.Token());
      Bytes room(16);
      const std::string error = KindsOf([&] {
        std::shared_ptr<Reader> body;
        if (waiting != Waiting::ForHead) body = Await(std::move(answer)).body;
        // Leaving the step releases the last handle to the body, and that alone must make the
        // client hang up.
        if (end == End::Drop) return;
        Task<std::size_t> reading;
        if (waiting == Waiting::ForBody) reading = body->Read(room, read.Token());
        if (end != End::TimeOut) MainThread::RunUntil([&] { return !server->Requests().empty(); });
        Await(Delay(0.02));

        // The token given to Send also governs the body, so it must end a transfer whose head has
        // already arrived.
        if (end == End::CancelSend) send.Cancel();
        if (end == End::CancelRead) read.Cancel();
        if (end == End::Close) body->Close();
        if (waiting == Waiting::ForHead) Await(answer);
        // While the server keeps sending, an earlier read would find data and succeed, so the read
        // waits until the time-out has struck.
        if (end == End::TimeOut) WaitForHangUp();
        // Without a pending read a new one is made, and it must report the end rather than hand
        // out bytes that were read ahead.
        Await(reading ? reading : body->Read(room, read.Token()));
      });
      EXPECT_EQ(error, end == End::Drop ? "none" : errors[static_cast<int>(end)]);
      WaitForHangUp();
    }
  }
}

TEST_P(Http, ATrickleDoesNotExtendTheTimeOut) {
  Serve([](HttpExchange& exchange) {
    // The head has no length and a byte follows about every 10 ms, so a limit on silence would
    // never strike. Only a limit on the whole transfer can end this.
    for (exchange.SendHead(200, {});; exchange.Stall(0.01)) exchange.Send("x");
  });
  EXPECT_EQ(KindsOf([&] { BodyOf(Await(Send({.timeout = 0.3}))); }), "HttpError<TimeoutError");
}

TEST_P(Http, RequestsBeyondTheConnectionsWaitAndTimeOutToo) {
  Serve(
      [](HttpExchange& exchange) {
        exchange.SendHead(200, {});
        exchange.Stall();
      },
      2);
  const HttpResponse first = Await(Send()), second = Await(Send());
  // Both connections are held by answers that do not end, so this request has to queue.
  const Task<HttpResponse> patient = Send();
  // Time spent in the queue counts: this request runs out without having had a connection.
  EXPECT_EQ(KindsOf([&] { Await(Send({.timeout = 0.1})); }), "HttpError<TimeoutError");
  EXPECT_FALSE(patient.IsCompleted());
  first.body->Close();
  EXPECT_EQ(Await(patient).status, 200);
}

INSTANTIATE_TEST_SUITE_P(, Http, Values(HttpServer::Security::Plain, HttpServer::Security::Tls),
                         [](auto info) { return info.param == HttpServer::Security::Tls ? "Tls" : "Plain"; });

TEST(HttpTransport, RefusesACertificateThatIsForeignMisnamedOrExpired) {
  const TlsIdentity root = TlsIdentity::MakeRoot();
  // Each identity has a single flaw: a root the client does not know, another name, or a date that
  // has passed.
  for (const TlsIdentity& identity : {TlsIdentity::MakeRoot().Issue({"127.0.0.1"}), root.Issue({"other.test"}),
                                      root.Issue({"127.0.0.1"}, TlsIdentity::Validity::Expired)}) {
    const HttpServer server([](HttpExchange& exchange) { exchange.Reply(200); }, identity, root.certificate);
    const auto transport = MakeHttpTransport(server.ClientOptions());
    EXPECT_EQ(KindsOf([&] { Await(transport->Send({.uri = server.UriOf("/")}, {})); }), "HttpError<CryptoError");
    EXPECT_THAT(server.Requests(), IsEmpty());
  }
}

TEST(HttpTransport, SendsNothingUnsafeAndNamesARefusedConnection) {
  // Bound but never listening: the port stays taken by this test, and connecting to it is refused.
  const detail::Descriptor notListening = detail::BindToLoopback(SOCK_STREAM, 0);
  const std::string authority = Concat("127.0.0.1:", detail::LocalPort(notListening));
  const Uri uri = *Uri::Parse("http://" + authority);
  // Plain http is allowed only to the origins listed here. The same host with port 1 is another
  // origin, hence the first ArgumentError below.
  const auto transport = MakeHttpTransport({.plainOrigins = {uri.Text()}});
  // These fail before anything is sent, so no HttpError wraps them. A line break in a method or a
  // value would otherwise start a header line of its own.
  const std::pair<HttpRequest, const char*> cases[] = {
      {{"GET", *Uri::Parse("http://127.0.0.1:1")}, "ArgumentError"},
      {{"GET", *Uri::Parse("file:///etc/hosts")}, "ArgumentError"},
      {{"GET", *Uri::Parse("https://me:secret@" + authority)}, "ArgumentError"},
      {{"GET / HTTP/1.1\r\n", uri}, "FormatError"},
      {{"GET", uri, {{"A", "1\r\nB: 2"}}}, "FormatError"},
      {{"GET", uri, {{"A: 1", "2"}}}, "FormatError"},
  };
  for (const auto& [request, error] : cases) EXPECT_EQ(KindsOf([&] { Await(transport->Send(request, {})); }), error);

  const Task<HttpResponse> refused = transport->Send({"GET", uri}, {});
  EXPECT_EQ(KindsOf([&] { Await(refused); }), "HttpError<SocketError");
  EXPECT_EQ(ErrorAs<SocketError>(ErrorAs<Error>(refused.Error())->Cause())->reason, SocketError::Reason::Refused);
}

}  // namespace
}  // namespace runtime
