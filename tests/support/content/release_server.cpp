/*
 * Serves a release tree over TLS and spoils chosen answers. For each request the handler prepares
 * the honest answer, then asks FaultFor whether a rule applies; a fault takes over the whole
 * exchange, and without one the answer goes out unchanged. The functions in `faults` only build
 * such faults, and Misbehave ties them to a part of the address. A lock guards the rules, which
 * tests may change while requests arrive.
 */
#include "support/content/release_server.h"

#include "runtime/text_numbers.h"

namespace support {
namespace {

using namespace runtime;

constexpr std::string_view Directory = "/android/";

// Sends the head unchanged but only half of the body, rounded down: 2 bytes of 5.
void SendHalf(HttpExchange& exchange, const HonestAnswer& answer) {
  exchange.SendHead(answer.status, answer.headers);
  exchange.Send(ByteSpan(answer.body).first(answer.body.size() / 2));
}

Fault ForEver(std::size_t pieceBytes, double pause) {
  return [=](HttpExchange& exchange, HonestAnswer answer) {
    // Without a length the client cannot tell from the head that the body will never end.
    answer.headers.Remove("Content-Length");
    exchange.SendHead(answer.status, answer.headers);
    // The loop has no exit of its own; only an exception from the exchange can end it.
    for (const Bytes piece(pieceBytes, ' ');;) {
      exchange.Send(piece);
      if (pause > 0) exchange.Stall(pause);
    }
  };
}

}  // namespace

Fault faults::Cut() {
  return CutAfter([] {});
}

Fault faults::Stall() {
  return [](HttpExchange& exchange, HonestAnswer answer) {
    SendHalf(exchange, answer);
    exchange.Stall();
  };
}

Fault faults::CutAfter(std::function<void()> action) {
  return [=](HttpExchange& exchange, HonestAnswer answer) {
    SendHalf(exchange, answer);
    // Runs between the first half and the cut, so a test can change something in the middle of a
    // transfer.
    action();
    exchange.Cut();
  };
}

Fault faults::Nothing() {
  return [](HttpExchange& exchange, HonestAnswer) { exchange.Cut(); };
}

Fault faults::Silence() {
  return [](HttpExchange& exchange, HonestAnswer) { exchange.Stall(); };
}

// One byte every 0.02 seconds, at most 50 bytes a second: the transfer never falls silent, yet
// hardly advances.
Fault faults::Trickle() { return ForEver(1, 0.02); }

Fault faults::Endless() { return ForEver(64 * 1024, 0); }

Fault faults::WrongLength(std::int64_t by) {
  return [=](HttpExchange& exchange, HonestAnswer answer) {
    // Only the announced length changes: with `by` 10, a body of 100 bytes is announced as 110.
    // The cut below then keeps the client from waiting for the missing 10.
    answer.headers.Set("Content-Length", Concat(std::ssize(answer.body) + by));
    answer.Send(exchange);
    exchange.Cut();
  };
}

Fault faults::WrongSize(std::int64_t by) {
  return [=](HttpExchange& exchange, HonestAnswer answer) {
    // Chunks carry no total length, so the transfer itself is well-formed and only the size of the
    // content is wrong.
    answer.headers.Set("Transfer-Encoding", "chunked");
    answer.headers.Remove("Content-Length");
    // A negative `by` shortens the body and a positive one pads it with spaces. It must not take
    // away more than the body has.
    answer.body.resize(std::ssize(answer.body) + by, ' ');
    exchange.SendHead(answer.status, answer.headers);
    // An empty chunk marks the end of the body, so an empty body must not be sent as a chunk of
    // its own.
    if (!answer.body.empty()) exchange.SendChunk(AsText(answer.body));
    exchange.SendChunk({});
  };
}

Fault faults::WrongHash() {
  return [](HttpExchange& exchange, HonestAnswer answer) {
    // Flips one bit in the middle, which keeps the size and changes the hash. An empty body makes
    // at() throw.
    answer.body.at(answer.body.size() / 2) ^= 1;
    answer.Send(exchange);
  };
}

Fault faults::Redirect() {
  return [](HttpExchange& exchange, HonestAnswer) { exchange.Reply(302, "", {{"Location", "/elsewhere"}}); };
}

Fault faults::Status(int status) {
  return [=](HttpExchange& exchange, HonestAnswer) { exchange.Reply(status); };
}

Fault faults::Instead(Bytes body) {
  return [=](HttpExchange& exchange, HonestAnswer) { exchange.Reply(200, body); };
}

Fault faults::Header(std::string name, std::string value) {
  return [=](HttpExchange& exchange, HonestAnswer answer) {
    // An empty value removes the header instead of setting it.
    value.empty() ? answer.headers.Remove(name) : answer.headers.Set(name, value);
    answer.Send(exchange);
  };
}

ReleaseServer::ReleaseServer(FilePath tree)
    : tree(std::move(tree)),
      server(
          [this](HttpExchange& exchange) {
            HonestAnswer answer = AnswerTo(exchange.Request());
            // FaultFor returns a copy and releases the lock, so a fault that stalls does not block
            // other requests or Misbehave.
            const Fault fault = FaultFor(exchange.Request().target);
            fault ? fault(exchange, std::move(answer)) : answer.Send(exchange);
          },
          HttpServer::Security::Tls) {}

Uri ReleaseServer::Origin() const { return server.UriOf(Directory); }

void ReleaseServer::Misbehave(std::string part, Fault fault, int times, int spared) {
  const std::lock_guard lock(gate);
  rules.push_back({std::move(part), std::move(fault), times, spared});
}

void ReleaseServer::Behave() {
  const std::lock_guard lock(gate);
  rules.clear();
}

std::vector<ReceivedRequest> ReleaseServer::Requests(std::string_view part) const {
  std::vector<ReceivedRequest> requests = server.Requests();
  // `forgotten` counts requests of every address, so these are dropped before the filter by
  // `part`.
  requests.erase(requests.begin(), requests.begin() + forgotten);
  std::erase_if(requests,
                [&](const ReceivedRequest& request) { return request.target.find(part) == std::string::npos; });
  return requests;
}

HonestAnswer ReleaseServer::AnswerTo(const ReceivedRequest& request) const {
  const std::string relative = request.target.starts_with(Directory) ? request.target.substr(Directory.size()) : "";
  return HonestAnswer::To(request, tree, relative);
}

Fault ReleaseServer::FaultFor(const std::string& target) {
  const std::lock_guard lock(gate);
  for (Rule& rule : rules) {
    // A negative `times` does not reach zero by counting down, so such a rule stays in force.
    if (rule.times == 0 || target.find(rule.part) == std::string::npos) continue;
    // A spared request still goes on to the later rules. With `spared` 2 and `times` 1, a lone
    // rule spoils the third matching request only.
    if (rule.spared > 0) {
      --rule.spared;
      continue;
    }
    --rule.times;
    return rule.fault;
  }
  return {};
}

}  // namespace support
