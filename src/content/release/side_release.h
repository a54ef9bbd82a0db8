#pragma once

#include <memory>
#include <string>

#include "content/cache/ui_blob.h"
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
  FilePath stateRoot;                      // narrowed here by origin and key
  std::shared_ptr<HttpTransport> network;  // none: the system's own
  double transferTimeout = 60;             // seconds
};

// A signed release beside the game, whose blobs are fetched one by one. Immutable, any thread.
class SideRelease {
 public:
  // The origin's latest; when that cannot be had, the one that the device has kept. None when there is neither.
  static Task<std::shared_ptr<SideRelease>> Open(SideReleaseOptions options, CancelToken token);
  // Asks the same origin again. None when it still does not answer.
  Task<std::shared_ptr<SideRelease>> Latest(CancelToken token) const;

  ByteSpan Manifest() const { return manifest; }
  const std::string& Source() const { return source; }  // "worldmap#12"
  // It is the kept one: only what is in the cache can be read.
  bool IsOffline() const { return offline; }
  Task<Bytes> Read(const UIBlob& blob, CancelToken token) const;
  // The verified file, for what is opened rather than read.
  Task<FilePath> Fetch(const UIBlob& blob, CancelToken token) const;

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
