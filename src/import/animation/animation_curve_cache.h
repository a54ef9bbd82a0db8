#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/animation/clip_track.h"
#include "runtime/bytes.h"
#include "runtime/files.h"
#include "settings/base.h"

namespace orvessa {

// True when all keys are valid numbers in the order of their times, as a clip requires.
bool AreUsableKeys(std::span<const ClipKey> keys);

// The reduced curves of a model on disk, one file for each GLB. Since all of it can be recreated, no function here
// throws: a damaged file is deleted, and a failed write is logged. Any thread; all functions block.
struct AnimationCurveCache {
  static constexpr std::uint32_t Magic = 0x43413243, Version = 1;
  static constexpr std::string_view Folder = "AnimationCurveCache";
  static constexpr int PropertyCount = 10;

  struct Curve {
    int clip = 0;
    std::string path;
    ClipProperty property{};
    std::vector<ClipKey> keys;
  };

  struct Data {
    std::vector<std::string> clips;
    std::vector<Curve> curves;
    // Statistics of the reduction; not stored.
    std::int64_t sourceKeys = 0, keptKeys = 0, droppedCurves = 0, reduceMilliseconds = 0;
  };

  // Returns nothing for an invalid hash.
  static std::optional<FilePath> PathFor(const FilePath& persistentRoot, std::string_view sha256);
  static std::optional<Data> Read(const FilePath& path);
  static void Write(const FilePath& path, const Data& data);

  // Reads the content of a file. DataError for an invalid one.
  static Data Decode(ByteSpan file);
  static Bytes Encode(const Data& data);
};

}  // namespace orvessa
