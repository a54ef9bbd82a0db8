#pragma once

#include <functional>
#include <memory>
#include <string>

#include "host/host_state.h"
#include "runtime/files.h"

namespace orvessa {

// Finds the files of a job. A null session means packaged content. Work is cancelled when the host ends, regardless of
// the token.
class ContentJobs final : public MainTasks {
 public:
  explicit ContentJobs(HostState& host) : host(host) {}
  ~ContentJobs() { StopTasks(); }

  // The session's jobs of one kind, not yet bound.
  static RoleContent RoleJobs(std::shared_ptr<ContentDeliverySession> session, const char* kind);

  // Fills in the job's outputs, unless it has them.
  Task<> BindJob(std::shared_ptr<ContentDeliverySession> session, std::shared_ptr<Job> job, CancelToken token = {});
  // Downloads the file if necessary, and returns its path on the device. Packaged files are neither read nor verified.
  Task<std::string> ContentFile(std::shared_ptr<ContentDeliverySession> session, std::shared_ptr<Job> job, Output file,
                                CancelToken token = {});
  // The folder of a packaged job.
  const std::string& LocalRoot(const Job& job) const {
    return job.localRoot.empty() ? host.contentRoot : job.localRoot;
  }

  // Called with the id of a delivered map job that is about to be used. Unset, the metadata of all regions stays.
  std::function<void(const std::string& job)> trimWorldRegionMetadata;

 private:
  HostState& host;
};

}  // namespace orvessa
