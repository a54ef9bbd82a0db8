#include "host/packaged_manifests.h"

#include <algorithm>
#include <unordered_set>

#include "content/local/local_asset_reader.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {

Task<Manifest> ReadManifest(std::string root, CancelToken token, std::int64_t largest, std::string pin) {
  co_await ToWorker();
  const Bytes bytes = co_await LocalAssetReader::Read(root, "manifest.json", largest, false, token);
  if (!pin.empty()) VerifyBytes(bytes, UIBlob::Of(pin, std::ssize(bytes)));
  co_return FromJson<Manifest>(SkipMark(DecodeUtf8(bytes)));
}

std::vector<Job> UsableJobs(const Manifest& manifest, const char* kind) {
  std::vector<Job> jobs;
  std::ranges::copy_if(manifest.jobs, std::back_inserter(jobs), [&](const Job& job) { return job.IsUsable(kind); });
  return jobs;
}

void AppendModels(std::vector<Job>& models, Manifest manifest, const std::string& root, const ModelFolderRules& rules) {
  Demand(manifest.schemaVersion == 1 && !manifest.jobs.empty() && manifest.jobs.size() <= rules.mostJobs,
         rules.invalidManifest);
  std::unordered_set<std::string> taken;
  for (const Job& job : models) taken.insert(job.id);
  for (Job& job : manifest.jobs) {
    Demand(job.IsUsable(Job::Models) && !job.outputs.empty() && job.id.starts_with(rules.idPrefix) &&
               taken.insert(job.id).second,
           rules.invalidEntry);
    job.localRoot = root;
  }
  std::ranges::move(manifest.jobs, std::back_inserter(models));
}

}  // namespace orvessa
