/*
 * Sends one client's packets in order through a queue of jobs, which a single pump works off on a
 * worker. Changing the cipher is a job too, so it falls exactly between the packets queued before
 * and after it.
 */
#include "sandbox/server/outbox.h"

#include "runtime/workers.h"

namespace orvessa::sandbox {

Outbox::Outbox(std::shared_ptr<Stream> stream) : connection(std::make_shared<PacketConnection>(std::move(stream))) {}

void Outbox::Send(Bytes packet) {
  Add([this, packet = std::move(packet)](CancelToken token) mutable {
    return connection->Send(std::move(packet), token);
  });
}

void Outbox::SetCrypt(std::shared_ptr<IPacketCrypt> crypt) {
  Add([this, crypt = std::move(crypt)](CancelToken) {
    connection->SetCrypt(crypt);
    return Task<>::Done();
  });
}

// Queues a marker and waits until the pump reaches it. If Close drops the marker, the cancelled
// lifetime ends the wait.
Task<> Outbox::Flush() {
  TaskSource<> reached;
  Add([reached](CancelToken) mutable {
    reached.SetResult();
    return Task<>::Done();
  });
  return reached.Task().Until(Lifetime());
}

void Outbox::Add(Job job) {
  std::unique_lock lock(gate);
  if (closed) return;
  jobs.push_back(std::move(job));
  StartPump();
  if (jobs.size() < MaximumJobs) return;
  // Close locks the same mutex, which is not recursive.
  lock.unlock();
  Close();
}

void Outbox::Silence() {
  std::lock_guard lock(gate);
  silent = true;
}

void Outbox::Resume() {
  std::lock_guard lock(gate);
  silent = false;
  StartPump();
}

void Outbox::Close() {
  std::lock_guard lock(gate);
  if (std::exchange(closed, true)) return;
  jobs.clear();
  PostToWorker([self = Shared(this)] {
    self->connection->Dispose();
    self->lifetime.Cancel();
  });
}

void Outbox::StartPump() {
  if (silent || jobs.empty() || std::exchange(pumping, true)) return;
  PostToWorker([self = Shared(this)] { self->Pump().Detach(); });
}

Task<> Outbox::Pump() {
  try {
    while (const Job job = TakeJob()) co_await job(Lifetime());
  } catch (const Error&) {
    Close();
  }
}

Outbox::Job Outbox::TakeJob() {
  std::lock_guard lock(gate);
  // Cleared under the same lock that finds the queue empty, so a job added right afterwards starts
  // a new pump.
  pumping = !silent && !jobs.empty();
  if (!pumping) return {};
  Job job = std::move(jobs.front());
  jobs.pop_front();
  return job;
}

}  // namespace orvessa::sandbox
