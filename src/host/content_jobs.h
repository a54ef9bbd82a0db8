#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace orvessa {

// One file of a job, below the job's root.
struct Output {
  std::string path, sha256;
  std::int64_t bytes = 0;
};
void Fields(auto& json, Output& output) {
  json("path", output.path);
  json("sha256", output.sha256);
  json("bytes", output.bytes);
}

// The unit of 3D content: a model, a region or a set of collision shapes.
struct Job {
  static constexpr const char *Models = "models", *Maps = "maps", *Collisions = "collisions";
  static constexpr const char* Converted = "converted";

  bool IsUsable(const char* wantedKind) const { return kind == wantedKind && status == Converted; }

  std::string id, kind, status;
  std::vector<Output> outputs;  // of a delivered job: empty until it is bound
  // Empty: the host's content root. Only the host sets it, so that no manifest can lead out of its folder.
  std::string localRoot;
};
void Fields(auto& json, Job& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("status", job.status);
  json("outputs", job.outputs);
}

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
