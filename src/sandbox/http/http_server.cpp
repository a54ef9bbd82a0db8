/*
 * Serves HTTP/1.1 with blocking calls. One thread accepts connections and starts another for each;
 * there Serve reads a request, calls the handler with the connection itself as the exchange, and
 * repeats this while keepAlive holds. Accepting, reading and writing all wait with the server's
 * stop token, so cancelling it unblocks them, and ConnectionOver then carries the end of a
 * connection up through the handler.
 */
#include "sandbox/http/http_server.h"

#include <atomic>
#include <future>
#include <list>
#include <thread>

#include "runtime/errors.h"
#include "runtime/log.h"
#include "runtime/socket.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {

using namespace runtime;

namespace {

// Thrown to unwind a handler whose connection has ended. Not an Error, so that a handler does not catch it by accident.
struct ConnectionOver {};

// Without the mark the whole text is returned and text becomes empty, which also ends the loop in
// ParseHead.
std::string_view TakeUntil(std::string_view& text, std::string_view mark) {
  const std::string_view front = text.substr(0, text.find(mark));
  text.remove_prefix(std::min(front.size() + mark.size(), text.size()));
  return front;
}

ReceivedRequest ParseHead(std::string_view head) {
  std::string_view first = TakeUntil(head, "\r\n");
  // Initializers in braces run in order, so the method is cut off before the target.
  ReceivedRequest request{.method = std::string(TakeUntil(first, " ")), .target = std::string(TakeUntil(first, " "))};
  while (!head.empty()) {
    std::string_view line = TakeUntil(head, "\r\n");
    const std::string name(TakeUntil(line, ":"));
    request.headers.Add(name, std::string(Trim(line)));
  }
  return request;
}

}  // namespace

void HttpExchange::Reply(int status, ByteSpan body, HttpHeaders headers) {
  if (!headers.Has("Content-Length")) headers.Add("Content-Length", std::to_string(body.size()));
  SendHead(status, headers);
  if (Request().method != "HEAD") Send(body);
}

void HttpExchange::Reply(int status, std::string_view body, HttpHeaders headers) {
  Reply(status, AsBytes(body), std::move(headers));
}

void HttpExchange::Send(std::string_view text) { Send(AsBytes(text)); }

void HttpExchange::SendChunk(std::string_view piece) {
  char digits[16];
  // The size is hexadecimal: 26 bytes give 1a. An empty piece gives 0 and two line ends, which
  // marks the last chunk.
  const std::string size(digits, std::to_chars(digits, std::end(digits), piece.size(), 16).ptr);
  Send(size + "\r\n" + std::string(piece) + "\r\n");
}

struct HttpServer::State {
  void Start();

  // HttpServer's constructor fills handler and listener by position, so they must stay the first
  // two members.
  Handler handler;
  std::unique_ptr<Listener> listener;
  CancelSource stop;
  std::atomic<int> accepted = 0, open = 0;
  std::thread acceptor;
  std::list<std::future<void>> connections;  // used only by the acceptor until it has ended
};

class HttpServer::Connection final : public HttpExchange {
 public:
  Connection(State& server, std::shared_ptr<Stream> stream) : server(server), stream(std::move(stream)) {}

  void Serve() {
    try {
      do {
        ReceiveRequest();
        // Only SendHead can set this again, so a handler that sends nothing ends the loop and with
        // it the connection.
        keepAlive = false;
        server.handler(*this);
      } while (keepAlive);
    } catch (const ConnectionOver&) {
    } catch (const std::exception& error) {
      LogException("[HttpServer] A handler failed", error);
    }
    stream->Close();
    --server.open;
  }

  const ReceivedRequest& Request() const override { return request; }

  void SendHead(int status, const HttpHeaders& headers) override {
    std::string head = "HTTP/1.1 " + std::to_string(status) + " Status\r\n";
    for (const auto& [name, value] : headers) head += name + ": " + value + "\r\n";
    keepAlive = (headers.Has("Content-Length") || headers.Has("Transfer-Encoding")) &&
                !EqualsNoCase(headers.Find("Connection").value_or(""), "close");
    // The override of Send in this class hides the one for text, so the conversion is made here.
    Send(AsBytes(head + "\r\n"));
  }

  void Send(ByteSpan bytes) override {
    try {
      stream->Write(bytes, server.stop.Token()).Wait();
    } catch (const Error&) {
      throw ConnectionOver();
    }
  }

  void Stall(double seconds) override {
    // Ends with the server as well as after the given time. The loop reads in order to notice a
    // disconnect, and what arrives meanwhile stays in unread for the next request.
    CancelSource over(server.stop.Token());
    over.CancelAfter(seconds);
    while (Receive(over.Token())) {
    }
  }

  void Cut() override { stream->Close(); }

 private:
  // Returns false when only the token ended the wait. A cancelled read takes no bytes from the socket.
  bool Receive(const CancelToken& token) {
    std::size_t count = 0;
    try {
      count = stream->Read(piece, token).Wait();
    } catch (const Error&) {
      // Never true for the server's own token, so the loops in ReceiveRequest can ignore the
      // result. Other failures leave count at 0 and end the connection, just as a stream closed by
      // the client does.
      if (token.IsCancelled() && !server.stop.Token().IsCancelled()) return false;
    }
    if (count == 0) throw ConnectionOver();
    unread += AsText(ByteSpan(piece).first(count));
    return true;
  }

  void ReceiveRequest() {
    constexpr std::string_view headEnd = "\r\n\r\n";
    while (unread.find(headEnd) == unread.npos) Receive(server.stop.Token());
    const std::size_t headSize = unread.find(headEnd);
    request = ParseHead(std::string_view(unread).substr(0, headSize));
    // Erased only now, because ParseHead reads the head through a view of unread. Bytes after the
    // head and the body stay for the next request.
    unread.erase(0, headSize + headEnd.size());

    // A missing or unreadable length counts as no body.
    const auto size = ParseDigits<std::uint64_t>(request.headers.Find("Content-Length").value_or("")).value_or(0);
    while (unread.size() < size) Receive(server.stop.Token());
    request.body.assign(unread.data(), unread.data() + size);
    unread.erase(0, size);
  }

  State& server;
  const std::shared_ptr<Stream> stream;
  Bytes piece = Bytes(16 * 1024);
  std::string unread;
  ReceivedRequest request;
  bool keepAlive = false;
};

void HttpServer::State::Start() {
  acceptor = std::thread([this] {
    try {
      for (;;) {
        std::shared_ptr<Stream> stream = listener->Accept(stop.Token()).Wait();
        ++accepted;
        ++open;
        // Drops the futures of connections that have ended, which would otherwise pile up. Waiting
        // for zero seconds only asks for the state.
        connections.remove_if([](const std::future<void>& served) {
          return served.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        });
        connections.push_back(std::async(std::launch::async, [this, stream] { Connection(*this, stream).Serve(); }));
      }
    } catch (const CancelledError&) {
    }
  });
}

HttpServer::HttpServer(Handler handler, const std::optional<TlsIdentity>& identity)
    : state(std::make_unique<State>(std::move(handler),
                                    identity ? std::make_unique<Listener>(*identity) : std::make_unique<Listener>())) {
  state->Start();
}

HttpServer::~HttpServer() {
  // The order matters. Cancelling ends Accept and the waits of the connections, after the join
  // this thread alone uses the list, and clearing it waits for the handlers, since the destructor
  // of a future from std::async blocks. The connections refer to state until then.
  state->stop.Cancel();
  state->acceptor.join();
  state->listener->Close();
  state->connections.clear();
}

int HttpServer::Port() const { return state->listener->Port(); }

int HttpServer::ConnectionsAccepted() const { return state->accepted; }

int HttpServer::ConnectionsOpen() const { return state->open; }

}  // namespace orvessa
