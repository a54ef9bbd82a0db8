#pragma once

#include <functional>
#include <memory>
#include <string>

#include "host/host_state.h"
#include "runtime/files.h"

namespace orvessa {

// From a job to its files. A null session means packaged content; the host's end cancels whatever the token says.
class ContentJobs final : public MainTasks {
 public:
  explicit ContentJobs(HostState& host) : host(host) {}
  ~ContentJobs() { StopTasks(); }

  // The session's jobs of one kind, not yet bound.
  static RoleContent RoleJobs(std::shared_ptr<ContentDeliverySession> session, const char* kind);

  // Fills in the job's outputs, unless it has them.
  Task<> BindJob(std::shared_ptr<ContentDeliverySession> session, std::shared_ptr<Job> job, CancelToken token = {});
  // Where the file lies on the device, once it does. A packaged one is neither read nor checked.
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
