#pragma once

#include <memory>

#include "content/update/content_update.h"

namespace support {

// Options of a downloader that retries without a pause, and trusts the roots in `http`.
orvessa::DownloaderOptions ImpatientDownloads(runtime::HttpOptions http, double transferTimeout = 120);

// One run of a program that keeps content: all that it knows of earlier runs is in its storage folder. It pins the
// development key, and every blob of a release belongs to its start-up set.
class ContentClient {
 public:
  ContentClient(const runtime::Uri& origin, const runtime::FilePath& storage, orvessa::DownloaderOptions options);

  runtime::Task<orvessa::ContentUpdate::Result> Start(orvessa::ContentUpdate::Options options = {},
                                                      runtime::CancelToken token = {}) const;
  // Starts an update and runs frames until it has ended.
  orvessa::ContentUpdate::Result Update(orvessa::ContentUpdate::Options options = {}) const;

  std::shared_ptr<orvessa::AssetBlobDownloader> downloader;
  std::shared_ptr<orvessa::GameContentCoordinator> coordinator;
};

}  // namespace support
