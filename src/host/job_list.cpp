/*
 * Keeps jobs in the order they were added and finds them by id through a map of positions.
 */
#include "host/job_list.h"

namespace orvessa {

bool JobList::Add(Job job) {
  // The position is the size before the push, so the third job gets 2. A duplicate id changes
  // neither container.
  if (!places.try_emplace(job.id, size()).second) return false;
  jobs.push_back(std::make_shared<Job>(std::move(job)));
  return true;
}

std::shared_ptr<Job> JobList::Find(const std::string& id) const {
  const std::optional<int> place = IndexOf(id);
  return place ? jobs[*place] : nullptr;
}

std::optional<int> JobList::IndexOf(const std::string& id) const {
  const auto found = places.find(id);
  return found == places.end() ? std::nullopt : std::optional(found->second);
}

std::vector<std::string> JobList::IDs() const {
  std::vector<std::string> ids;
  for (const auto& job : jobs) ids.push_back(job->id);
  return ids;
}

}  // namespace orvessa
