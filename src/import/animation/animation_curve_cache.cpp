/*
 * Turns reduced animation curves into a binary file and back, and treats that file as disposable.
 * Decode walks the bytes through a Cursor that checks each length before it reads, and throws on a
 * wrong header, count, index or key order and on leftover bytes. Encode writes the same fields in
 * the same order, so a change to one needs the matching change in the other and a new Version.
 * Read and Write add the disk access and turn an Error into a warning in the log.
 */
#include "import/animation/animation_curve_cache.h"

#include <algorithm>
#include <cmath>

#include "content/byte_sizes.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr int MostClips = 4096, MostCurves = 1 << 20, MostKeys = 1 << 20;
constexpr std::size_t LargestFile = 512 * Mebibyte;

// Keys are copied as raw bytes in both directions, so a field added to ClipKey would change the
// file format. This stops the build when the size changes.
static_assert(sizeof(ClipKey) == 16, "Keys stand in the file as they do in memory");

class Cursor {
 public:
  explicit Cursor(ByteSpan file) : rest(file) {}

  bool AtEnd() const { return rest.empty(); }

  ByteSpan Take(std::size_t bytes) {
    Demand(bytes <= rest.size(), "Truncated animation cache");
    // exchange returns the old span, whose first bytes are the result, while rest already starts
    // behind them.
    return std::exchange(rest, rest.subspan(bytes)).first(bytes);
  }

  template <class N>
  N Number() {
    return ReadLittle<N>(Take(sizeof(N)), 0);
  }

  int Count(int most) {
    const int count = Number<std::int32_t>();
    // Checked before use, so that a damaged negative count cannot turn into a huge size.
    Demand(count >= 0 && count <= most, "Animation cache count out of range");
    return count;
  }

  std::string Text() { return std::string(AsText(Take(Number<std::uint16_t>()))); }

 private:
  ByteSpan rest;
};

AnimationCurveCache::Curve ReadCurve(Cursor& from, std::size_t clips) {
  AnimationCurveCache::Curve curve;
  curve.clip = from.Number<std::uint16_t>();
  curve.path = from.Text();
  const Byte property = from.Number<Byte>();
  // The clip index is compared with the names read earlier, which is why Decode reads all clips
  // first. The property is checked as a byte, before the cast to the enum.
  Demand(std::size_t(curve.clip) < clips && property < AnimationCurveCache::PropertyCount,
         "Animation cache curve out of range");
  curve.property = static_cast<ClipProperty>(property);
  const ByteSpan keys = from.Take(from.Count(MostKeys) * sizeof(ClipKey));
  curve.keys.resize(keys.size() / sizeof(ClipKey));
  // Copied, not viewed in place: the path before the keys can have any length, so they may not be
  // aligned for ClipKey.
  std::ranges::copy(keys, reinterpret_cast<Byte*>(curve.keys.data()));
  Demand(AreUsableKeys(curve.keys), "Animation cache curve out of range");
  return curve;
}

template <class N>
void Put(Bytes& to, N value) {
  to.resize(to.size() + sizeof value);
  WriteLittle(to, to.size() - sizeof value, value);
}

void PutText(Bytes& to, std::string_view text) {
  Demand(text.size() <= UINT16_MAX, "Animation path too long");
  Put<std::uint16_t>(to, text.size());
  to.insert(to.end(), text.begin(), text.end());
}

}  // namespace

// Infinite slopes pass, since stepped keys use them, but NaN does not. Equal times pass too, and
// so does an empty span.
bool AreUsableKeys(std::span<const ClipKey> keys) {
  const auto isNumber = [](const ClipKey& key) {
    return std::isfinite(key.time) && std::isfinite(key.value) && !std::isnan(key.slopeIn) && !std::isnan(key.slopeOut);
  };
  return std::ranges::all_of(keys, isNumber) && std::ranges::is_sorted(keys, {}, &ClipKey::time);
}

std::optional<FilePath> AnimationCurveCache::PathFor(const FilePath& persistentRoot, std::string_view sha256) {
  if (!IsHash(sha256)) return {};
  return persistentRoot / Folder / Concat(sha256, ".ovac");
}

AnimationCurveCache::Data AnimationCurveCache::Decode(ByteSpan file) {
  Cursor from(file);
  Demand(from.Number<std::uint32_t>() == Magic && from.Number<std::uint32_t>() == Version, "Unknown animation cache");
  Data data;
  for (int left = from.Count(MostClips); left > 0; --left) data.clips.push_back(from.Text());
  for (int left = from.Count(MostCurves); left > 0; --left) data.curves.push_back(ReadCurve(from, data.clips.size()));
  Demand(from.AtEnd(), "Animation cache has trailing bytes");
  return data;
}

Bytes AnimationCurveCache::Encode(const Data& data) {
  // With at most 4096 clips, an index into them fits in the 16 bits that ReadCurve expects.
  Demand(data.clips.size() <= MostClips && data.curves.size() <= MostCurves, "Animation cache count out of range");
  Bytes file;
  Put(file, Magic);
  Put(file, Version);
  Put<std::int32_t>(file, data.clips.size());
  for (const std::string& name : data.clips) PutText(file, name);
  Put<std::int32_t>(file, data.curves.size());
  for (const Curve& curve : data.curves) {
    Put<std::uint16_t>(file, curve.clip);
    PutText(file, curve.path);
    Put(file, static_cast<Byte>(curve.property));
    Put<std::int32_t>(file, curve.keys.size());
    const auto* keys = reinterpret_cast<const Byte*>(curve.keys.data());
    file.insert(file.end(), keys, keys + std::span(curve.keys).size_bytes());
  }
  return file;
}

std::optional<AnimationCurveCache::Data> AnimationCurveCache::Read(const FilePath& path) {
  try {
    if (InfoOf(path)) return Decode(ReadFile(path, LargestFile));
  } catch (const Error& error) {
    LogWarning("OVAnimationImport cache ignored: ", error.Message());
    // With the error_code overload a failed removal does not throw, so Read still returns an empty
    // result.
    std::error_code ignored;
    std::filesystem::remove(path, ignored);
  }
  return {};
}

void AnimationCurveCache::Write(const FilePath& path, const Data& data) {
  try {
    MakeFolders(path.parent_path());
    WriteFileSafely(path, Encode(data));
  } catch (const Error& error) {
    LogWarning("OVAnimationImport cache write failed: ", error.Message());
  }
}

}  // namespace orvessa
