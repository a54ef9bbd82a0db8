/*
 * Hands import slots to queued template jobs. Enqueue registers a job and queues its id, Pump
 * grants free slots, and Release, called by the lease's destructor, withdraws the job and pumps
 * again. `requests` holds waiting and granted jobs, the queues only waiting ones; the difference
 * is the number of slots in use.
 */
#include "actors/templates/avatar_template_load_gate.h"

#include <algorithm>

namespace orvessa {

std::optional<AvatarTemplateLoadGate::Lease> AvatarTemplateLoadGate::TryAcquireBody(std::string modelId) {
  // An id that is already admitted passes even at capacity, so that Enqueue throws for the
  // duplicate.
  if (BodyOutstanding() >= BodyCapacity && !requests.contains(modelId)) return {};
  return Enqueue(std::move(modelId), bodies);
}

AvatarTemplateLoadGate::Lease AvatarTemplateLoadGate::Enqueue(std::string modelId, Queue& queue) {
  if (modelId.empty()) throw ArgumentError("Template job required", "job");
  const auto [request, isNew] = requests.try_emplace(modelId, Request{.body = &queue == &bodies});
  if (!isNew) throw InvalidOperationError("Template job already admitted: " + modelId);
  queue.push_back(modelId);
  Pump();
  return {*this, std::move(modelId), request->second.granted.Task()};
}

int AvatarTemplateLoadGate::BodyOutstanding() const {
  return int(std::ranges::count_if(requests, [](const auto& request) { return request.second.body; }));
}

bool AvatarTemplateLoadGate::CanPromoteQueued(std::string_view modelId) const {
  return std::ranges::count(appearances, modelId) > 0 && BodyOutstanding() < BodyCapacity;
}

bool AvatarTemplateLoadGate::TryPromoteQueued(std::string_view modelId) {
  if (!CanPromoteQueued(modelId)) return false;
  requests.find(modelId)->second.body = true;
  bodies.emplace_back(modelId);
  // The job only changes queues and frees no slot, so Pump is not needed.
  std::erase(appearances, bodies.back());
  return true;
}

void AvatarTemplateLoadGate::Release(const std::string& modelId) {
  requests.at(modelId).granted.SetCancelled();
  requests.erase(modelId);
  std::erase(bodies, modelId);
  std::erase(appearances, modelId);
  Pump();
}

void AvatarTemplateLoadGate::Pump() {
  while (CurrentCount() > 0 && PendingCount() > 0) {
    // While both kinds wait, the count goes 0, 1, 2: two bodies, then one equipment job, which
    // resets it.
    const bool body = appearances.empty() || (!bodies.empty() && contestedBodies < BodyBurst);
    contestedBodies = body && !appearances.empty() ? contestedBodies + 1 : 0;
    Queue& queue = body ? bodies : appearances;
    requests.at(queue.front()).granted.SetResult();
    queue.pop_front();
  }
}

}  // namespace orvessa
