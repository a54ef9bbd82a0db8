#pragma once

#include <memory>
#include <string>

#include "content/cache/delivered_file.h"
#include "content/trust/asset_manifest_verifier.h"
#include "runtime/files.h"
#include "runtime/task.h"
#include "runtime/uri.h"

namespace runtime {
class HttpTransport;
}

namespace orvessa {

class AssetBlobDownloader;

struct SideReleaseOptions {
  std::string kind;
  Uri origin;
  AssetReleaseKey key;
  FilePath cacheRoot;
  FilePath stateRoot;                      // a subfolder for the origin and the key is used
  std::shared_ptr<HttpTransport> network;  // null for the system's own
  double transferTimeout = 60;             // seconds
};

// A signed release beside the game, whose blobs are fetched one by one. Immutable, any thread.
class SideRelease {
 public:
  // Opens the origin's latest release or, when that is unavailable, the one kept on the device. None when there is
  // neither.
  static Task<std::shared_ptr<SideRelease>> Open(SideReleaseOptions options, CancelToken token);
  // Requests the latest release from the same origin again. None when it is still unavailable.
  Task<std::shared_ptr<SideRelease>> Latest(CancelToken token) const;

  ByteSpan Manifest() const { return manifest; }
  const std::string& Source() const { return source; }  // for example "worldmap#12"
  // True for a release kept on the device: only cached blobs can be read.
  bool IsOffline() const { return offline; }
  Task<Bytes> Read(const DeliveredFile& blob, CancelToken token) const;
  // Returns the path of the verified file, for content that is opened rather than read.
  Task<FilePath> Fetch(const DeliveredFile& blob, CancelToken token) const;

 private:
  struct Origin;
  SideRelease(std::shared_ptr<const Origin> from, const AcceptedAssetRelease& release, bool offline);
  static Task<std::shared_ptr<SideRelease>> Ask(std::shared_ptr<const Origin> from, CancelToken token);

  const std::shared_ptr<const Origin> from;
  const Bytes manifest;
  const std::string source;
  const bool offline;
};

}  // namespace orvessa
