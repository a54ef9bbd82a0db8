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

// What an honest server would say to a request.
using HonestAnswer = orvessa::FileAnswer;

// Answers in its place.
using Fault = std::function<void(HttpExchange&, HonestAnswer)>;

namespace faults {

// Half the body, and then: the connection closes; silence; `action`, and it closes.
Fault Cut();
Fault Stall();
Fault CutAfter(std::function<void()> action);
// Not a word: the connection closes, or stays open.
Fault Nothing();
Fault Silence();
// A byte every 20 ms, without a length, for ever.
Fault Trickle();
// Without a length, as fast as it goes, for ever.
Fault Endless();
// Content-Length is so much too large.
Fault WrongLength(std::int64_t by);
// The body is so much too long, without a length.
Fault WrongSize(std::int64_t by);
// One bit of the body is another.
Fault WrongHash();
Fault Redirect();
Fault Status(int status);
// Another file, such as an older release.
Fault Instead(runtime::Bytes body);
// The honest answer with a header set, or with an empty value removed.
Fault Header(std::string name, std::string value);

}  // namespace faults

// Serves the tree of a content server over HTTPS on loopback, with ranges and entity tags, and misbehaves on request.
class ReleaseServer {
 public:
  static constexpr int Always = std::numeric_limits<int>::max();

  explicit ReleaseServer(runtime::FilePath tree);

  // The content directory.
  runtime::Uri Origin() const;
  runtime::HttpOptions ClientOptions() const { return server.ClientOptions(); }

  // For so many requests whose path contains `part`, after `spared` such have been answered. Earlier rules come first.
  void Misbehave(std::string part, Fault fault, int times = Always, int spared = 0);
  void Behave();

  // Those whose path contains `part`, since the last ForgetRequests.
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
  HttpServer server;  // last: its handlers end before the rest goes
};

}  // namespace support
