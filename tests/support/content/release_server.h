#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <mutex>
#include <string>
#include <vector>

#include "runtime/files.h"
#include "sandbox/http/file_answer.h"
#include "support/http_server.h"

namespace support {

// The answer that an honest server would give to a request.
using HonestAnswer = orvessa::FileAnswer;

// Answers a request in place of the honest server.
using Fault = std::function<void(HttpExchange&, HonestAnswer)>;

namespace faults {

// Send half the body. Then Cut closes the connection, Stall falls silent, and CutAfter runs `action` and closes it.
Fault Cut();
Fault Stall();
Fault CutAfter(std::function<void()> action);
// Send nothing. Nothing closes the connection, Silence keeps it open.
Fault Nothing();
Fault Silence();
// Sends a byte every 20 ms for ever, without a length.
Fault Trickle();
// Sends bytes as fast as possible for ever, without a length.
Fault Endless();
// Declares a Content-Length that is `by` bytes too large.
Fault WrongLength(std::int64_t by);
// Sends a body that is `by` bytes too long, without a length.
Fault WrongSize(std::int64_t by);
// Flips one bit of the body.
Fault WrongHash();
Fault Redirect();
Fault Status(int status);
// Sends another file, such as an older release.
Fault Instead(runtime::Bytes body);
// Sends the honest answer with this header set, or removed when `value` is empty.
Fault Header(std::string name, std::string value);

}  // namespace faults

// Serves the tree of a content server over HTTPS on loopback, with ranges and entity tags, and misbehaves on request.
class ReleaseServer {
 public:
  static constexpr int Always = std::numeric_limits<int>::max();

  explicit ReleaseServer(runtime::FilePath tree);

  // Address of the content directory.
  runtime::Uri Origin() const;
  runtime::HttpOptions ClientOptions() const { return server.ClientOptions(); }

  // Applies the fault to `times` requests whose path contains `part`, after sparing the first `spared` of them. Earlier
  // rules take precedence.
  void Misbehave(std::string part, Fault fault, int times = Always, int spared = 0);
  void Behave();

  // Requests whose path contains `part`, since the last ForgetRequests.
  std::vector<ReceivedRequest> Requests(std::string_view part = {}) const;
  int Count(std::string_view part = {}) const { return static_cast<int>(Requests(part).size()); }
  void ForgetRequests() { forgotten = server.Requests().size(); }

 private:
  struct Rule {
    std::string part;
    Fault fault;
    int times, spared;
  };

  HonestAnswer AnswerTo(const ReceivedRequest& request) const;
  Fault FaultFor(const std::string& target);

  const runtime::FilePath tree;
  std::mutex gate;
  std::vector<Rule> rules;
  std::size_t forgotten = 0;
  HttpServer server;  // last, so that its handlers end before the other members go
};

}  // namespace support
