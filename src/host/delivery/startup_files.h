#pragma once

#include <memory>
#include <string>

#include "content/release/game_content_coordinator.h"
#include "content/update/game_startup_download.h"

namespace orvessa {

// Adds to `files` everything that must be on the device before the game can be entered: the index jobs, and all of the
// catalog, the interface and the materials. Other files are downloaded on demand. `mobileVariant` is "astc" or "etc2"
// on a phone. For a worker.
Task<> PrepareStartupFiles(std::shared_ptr<GameContentCoordinator> coordinator, std::string mobileVariant,
                           GameSnapshot release, std::shared_ptr<GameStartupDownload> files, CancelToken token,
                           GameProgressSink progress);

// Checks the manifest of a role by the rules of its own format, and gives the version that it declares.
std::string GameRoleVersion(const std::string& role, ByteSpan manifest);

}  // namespace orvessa
