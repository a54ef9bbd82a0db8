/*
 * Reads manifest.json of a packaged folder on a worker, and turns its jobs into lists: UsableJobs
 * skips entries that do not fit, while AppendModels treats them as errors.
 */
#include "host/packaged_manifests.h"

#include "content/local/local_asset_reader.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {

Task<Manifest> ReadManifest(std::string root, CancelToken token, std::int64_t largest, std::string pin) {
  co_await ToWorker();
  const Bytes bytes = co_await LocalAssetReader::Read(root, "manifest.json", largest, false, token);
  // The size comes from the bytes just read, so only the hash is really tested, and before
  // anything is parsed.
  if (!pin.empty()) VerifyBytes(bytes, DeliveredFile::Of(pin, std::ssize(bytes)));
  co_return FromJson<Manifest>(SkipMark(DecodeUtf8(bytes)));
}

JobList UsableJobs(const Manifest& manifest, const char* kind) {
  JobList jobs;
  for (const Job& job : manifest.jobs) {
    if (job.IsUsable(kind)) jobs.Add(job);
  }
  return jobs;
}

void AppendModels(JobList& models, Manifest manifest, const std::string& root, const ModelFolderRules& rules) {
  // With CharacterModelRules, 1 to 32 jobs pass and 33 fail.
  Demand(manifest.schemaVersion == 1 && !manifest.jobs.empty() && manifest.jobs.size() <= rules.mostJobs,
         rules.invalidManifest);
  for (Job& job : manifest.jobs) {
    job.localRoot = root;
    Demand(job.IsUsable(Job::Models) && !job.outputs.empty() && job.id.starts_with(rules.idPrefix) && models.Add(job),
           rules.invalidEntry);
  }
}

}  // namespace orvessa
