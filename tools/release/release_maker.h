#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "content/archives/download_archive_catalog.h"
#include "content/trust/game_release_json.h"
#include "release/release_content.h"
#include "release/release_signer.h"

namespace orvessa {

struct ReleaseOptions {
  enum class Shape {
    Ordinary,  // roles and blobs are fetched singly
    Indexed,   // the same, with archives and a separately signed list of them beside it
    Channel,   // one plain release that carries its roles, and all blobs come in archives
  };

  Shape shape = Shape::Ordinary;
  std::optional<std::uint64_t> sequence;      // none: the next one
  std::int64_t archiveBytes = 32 * Mebibyte;  // unpacked; a single larger blob gets an archive of its own
  int rendererAbi = 3;
  std::uint64_t leastSequence = 1;
  bool onlyIfChanged = false;  // else the same content is published once more, under a new sequence
};

using SourceFolders = std::map<std::string, std::vector<FilePath>>;  // by kind

// Writes releases into the tree that a content server offers. Everything that a release refers to is written before the
// release itself. README.md describes the layout of a source folder.
class ReleaseMaker {
 public:
  ReleaseMaker(FilePath tree, ReleaseSigner signer) : tree(std::move(tree)), signer(std::move(signer)) {}

  // Releases everything that `source` has a folder for, and gives the sequences by kind.
  std::map<std::string, std::uint64_t> PublishAll(const FilePath& source, const ReleaseOptions& options = {}) const;
  // A game release of the roles that `source` has folders for.
  GameSnapshotIdentity PublishGame(const FilePath& source, const ReleaseOptions& options = {}) const;
  GameSnapshotIdentity PublishGame(const SourceFolders& roles, const ReleaseOptions& options = {}) const;
  // A release of its own, at the root of the tree. Gives its sequence.
  std::uint64_t PublishStandalone(const std::string& kind, const std::vector<FilePath>& folders,
                                  const ReleaseOptions& options = {}) const;
  // Deletes the roles that only earlier game releases name. Clients that still run on one of those lose its files.
  void DeleteOldScopes() const;

 private:
  struct Role {
    GameReleaseRole reference;
    Bytes envelope;
  };

  std::optional<SignedAssetEnvelope> Published(std::string_view kind) const;
  // The sequence of the last release of the kind, if that has this manifest and our signature.
  std::optional<std::uint64_t> PublishedAs(std::string_view kind, std::string_view manifest) const;
  std::vector<GameReleaseRole> PublishedRoles() const;
  std::uint64_t SequenceFor(std::string_view kind, const ReleaseOptions& options) const;
  std::optional<Role> Unchanged(const std::string& name, const ReleaseContent& content) const;
  Role PublishRole(const std::string& name, const ReleaseContent& content, std::uint64_t sequence) const;
  void PutFiles(const std::string& name, const ReleaseContent& content, const std::string& scope) const;
  std::vector<DownloadArchive> PackArchives(const BlobSources& blobs, const ReleaseOptions& options) const;
  void PutBlobs(const std::string& folder, const BlobSources& blobs) const;
  void Put(const std::string& relative, ByteSpan content) const;

  FilePath tree;
  ReleaseSigner signer;
};

}  // namespace orvessa
