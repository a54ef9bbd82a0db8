#include "actors/templates/avatar_template_load_gate.h"

#include <algorithm>

namespace orvessa {

std::optional<AvatarTemplateLoadGate::Lease> AvatarTemplateLoadGate::TryAcquireBody(std::string job) {
  if (BodyOutstanding() >= BodyCapacity && !requests.contains(job)) return {};
  return Enqueue(std::move(job), bodies);
}

AvatarTemplateLoadGate::Lease AvatarTemplateLoadGate::Enqueue(std::string job, Queue& queue) {
  if (job.empty()) throw ArgumentError("Template job required", "job");
  const auto [request, isNew] = requests.try_emplace(job, Request{.body = &queue == &bodies});
  if (!isNew) throw InvalidOperationError("Template job already admitted: " + job);
  queue.push_back(job);
  Pump();
  return {*this, std::move(job), request->second.granted.Task()};
}

int AvatarTemplateLoadGate::BodyOutstanding() const {
  return int(std::ranges::count_if(requests, [](const auto& request) { return request.second.body; }));
}

bool AvatarTemplateLoadGate::CanPromoteQueued(std::string_view job) const {
  return std::ranges::count(appearances, job) > 0 && BodyOutstanding() < BodyCapacity;
}

bool AvatarTemplateLoadGate::TryPromoteQueued(std::string_view job) {
  if (!CanPromoteQueued(job)) return false;
  requests.find(job)->second.body = true;
  bodies.emplace_back(job);
  std::erase(appearances, bodies.back());
  return true;
}

void AvatarTemplateLoadGate::Release(const std::string& job) {
  requests.at(job).granted.SetCancelled();
  requests.erase(job);
  std::erase(bodies, job);
  std::erase(appearances, job);
  Pump();
}

void AvatarTemplateLoadGate::Pump() {
  while (CurrentCount() > 0 && PendingCount() > 0) {
    const bool body = appearances.empty() || (!bodies.empty() && contestedBodies < BodyBurst);
    contestedBodies = body && !appearances.empty() ? contestedBodies + 1 : 0;
    Queue& queue = body ? bodies : appearances;
    requests.at(queue.front()).granted.SetResult();
    queue.pop_front();
  }
}

}  // namespace orvessa
