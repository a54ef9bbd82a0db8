#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/ui_blob.h"

namespace orvessa {

struct PackagedPreview;

// One file of a job, below the job's root.
using Output = ProfileMipFile;

// The unit of 3D content: a model, a region or a set of collision shapes.
struct Job {
  static constexpr const char *Models = "models", *Maps = "maps", *Collisions = "collisions";
  static constexpr const char* Converted = "converted";

  bool IsUsable(const char* wantedKind) const { return kind == wantedKind && status == Converted; }

  // Null when it has none of that path.
  const Output* FindOutput(std::string_view path) const {
    const auto found = std::ranges::find(outputs, path, &Output::path);
    return found == outputs.end() ? nullptr : &*found;
  }

  std::string id, kind, status;
  std::vector<Output> outputs;  // of a delivered job: empty until it is bound
  // Empty: the host's content root. Only the host sets it, so that no manifest can lead out of its folder.
  std::string localRoot;
  bool verifiedCatalog = false;                      // a pinned catalog names its files
  std::shared_ptr<const PackagedPreview> preview{};  // of a packaged model with clips or materials of its own
};
void Fields(auto& json, Job& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("status", job.status);
  json("outputs", job.outputs);
}

// Jobs in their order, found by id. Each is shared, so that a loader can keep it over a wait.
class JobList {
 public:
  // False when its id is taken.
  bool Add(Job job);
  // Null when there is none.
  std::shared_ptr<Job> Find(const std::string& id) const;
  std::optional<int> IndexOf(const std::string& id) const;
  bool Contains(const std::string& id) const { return places.contains(id); }
  std::vector<std::string> IDs() const;

  const std::shared_ptr<Job>& operator[](int index) const { return jobs[index]; }
  int size() const { return static_cast<int>(jobs.size()); }
  bool empty() const { return jobs.empty(); }
  auto begin() const { return jobs.begin(); }
  auto end() const { return jobs.end(); }

 private:
  std::vector<std::shared_ptr<Job>> jobs;
  std::unordered_map<std::string, int> places;
};

// The file manifest.json of a packaged folder.
struct Manifest {
  int schemaVersion = 0;
  std::vector<Job> jobs;
};
void Fields(auto& json, Manifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("jobs", manifest.jobs);
}

}  // namespace orvessa
