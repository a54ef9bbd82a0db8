#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

struct PackagedPreview;

// One file of a job, below the job's root.
using Output = DeclaredFile;

// The unit of 3D content: a model, a region or a set of collision shapes.
struct Job {
  static constexpr const char *Models = "models", *Maps = "maps", *Collisions = "collisions";
  static constexpr const char* Converted = "converted";

  bool IsUsable(const char* wantedKind) const { return kind == wantedKind && status == Converted; }

  // Returns null when there is no file with that path.
  const Output* FindOutput(std::string_view path) const {
    const auto found = std::ranges::find(outputs, path, &Output::path);
    return found == outputs.end() ? nullptr : &*found;
  }

  std::string id, kind, status;
  std::vector<Output> outputs;  // empty for a delivered job until it is bound
  // Empty for the host's content root. Set only by the host, so that no manifest can refer to files outside its folder.
  std::string localRoot;
  bool verifiedCatalog = false;                      // the files are listed by a pinned catalog
  std::shared_ptr<const PackagedPreview> preview{};  // for packaged models with their own clips or materials
};
void Fields(auto& json, Job& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("status", job.status);
  json("outputs", job.outputs);
}

// Ordered list of jobs with a lookup by id. Jobs are shared, so that a loader can keep one while it waits.
class JobList {
 public:
  // Returns false when the id already exists.
  bool Add(Job job);
  // Returns null when there is no such job.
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
