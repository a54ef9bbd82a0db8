#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "protocol/packet_connection.h"

namespace orvessa::sandbox {

// The sending side of one client's connection. Its functions only add to the queue and run no foreign code, so they may
// be called under the realm's lock. Create it with make_shared.
class Outbox final : public WorkerTasks {
 public:
  using Job = std::function<Task<>(CancelToken)>;

  explicit Outbox(std::shared_ptr<Stream> stream);

  PacketConnection& Connection() const { return *connection; }
  // Cancelled soon after Close.
  CancelToken Lifetime() const { return lifetime.Token(); }

  // All of these take effect in the order of the calls.
  void Send(Bytes packet);
  void SetCrypt(std::shared_ptr<IPacketCrypt> crypt);  // do not receive anything until the next Flush has completed
  void Add(Job job);
  Task<> Flush();

  // Holds back everything until Resume.
  void Silence();
  void Resume();
  // Drops everything that is still queued.
  void Close();

 private:
  // A client that falls this far behind is disconnected.
  static constexpr std::size_t MaximumJobs = 100'000;

  void StartPump();
  Task<> Pump();
  Job TakeJob();

  const std::shared_ptr<PacketConnection> connection;
  CancelSource lifetime;

  std::mutex gate;
  std::deque<Job> jobs;
  bool pumping = false, silent = false, closed = false;
};

}  // namespace orvessa::sandbox
