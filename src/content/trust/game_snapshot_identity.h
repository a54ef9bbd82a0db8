/*
 * Pairs a manifest hash with a sequence as a comparable value, and its constructor refuses a
 * malformed hash or a zero sequence, so ToString yields exactly two path parts.
 */
#pragma once

#include <cstdint>
#include <string>

#include "content/trust/asset_release.h"
#include "runtime/demand.h"

namespace orvessa {

// Names one accepted game release.
class GameSnapshotIdentity {
 public:
  GameSnapshotIdentity(std::string manifestSha256, std::uint64_t sequence)
      : manifestSha256(std::move(manifestSha256)), sequence(sequence) {
    // The parameter has been moved from by now, so the check must name the member through this.
    Demand(IsHash(this->manifestSha256) && sequence != 0, "Invalid game snapshot identity");
  }
  explicit GameSnapshotIdentity(const AcceptedAssetRelease& game)
      : GameSnapshotIdentity(game.ManifestHash(), game.Sequence()) {}

  const std::string& ManifestSHA256() const { return manifestSha256; }
  std::uint64_t Sequence() const { return sequence; }
  // "HASH/SEQUENCE": in pointer files and receipts, and as a relative folder.
  std::string ToString() const { return manifestSha256 + "/" + std::to_string(sequence); }
  friend bool operator==(const GameSnapshotIdentity&, const GameSnapshotIdentity&) = default;

 private:
  std::string manifestSha256;
  std::uint64_t sequence;
};

}  // namespace orvessa
