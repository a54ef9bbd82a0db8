/*
 * Keeps baked crowd poses on disk, so that a later run can load them instead of sampling the clips
 * again. A signature of the skeleton and clips stands in both the file name and the header, so a
 * changed template does not pick up an old bake. Encode and Decode must agree on every field and
 * its order. Reading a file renews its write time, and after each write Trim deletes from the
 * oldest file on.
 */
#include "actors/crowd/crowd_bake_cache.h"

#include <bit>
#include <cmath>

#include "actors/crowd/crowd_mesh.h"
#include "actors/templates/template_rules.h"
#include "engine/animation/clip_player.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::string_view Magic = "OVCB", Extension = ".ovcb";
// Both numbers enter the signature, so changing either one leaves the earlier files unmatched.
constexpr std::int32_t Version = 1, FramesPerSecond = 10;
// Decode rejects counts above these limits before it relies on them, and Read derives its largest
// file size from the rows.
constexpr int MostRows = 4096, MostClips = 1024, LongestName = 80;
constexpr std::size_t LongestClipTable = 1 << 20;
constexpr ByMemory CapacityMegabytes{64, 150, 256};
constexpr float PoseSteps = 4096;  // finer differences of a bind pose do not count

class Mixer {
 public:
  void Mix(std::int64_t value) { hash = Fnv64Hash::Step(hash, std::uint64_t(value)); }
  void MixFloat(float value) { Mix(std::bit_cast<std::int32_t>(value)); }
  void MixText(std::string_view text) {
    for (const char16_t unit : ToUtf16(text)) Mix(unit);
    // Marks the end of a text, so that "ab", "c" feeds other values into the hash than "a", "bc".
    Mix(255);
  }

  std::uint64_t hash = Fnv64Hash::Start;
};

// Reads the values of a file. Throws DataError beyond the end.
class Reader {
 public:
  explicit Reader(ByteSpan bytes) : rest(bytes) {}

  ByteSpan Take(std::size_t count) {
    if (count > rest.size()) throw DataError("Crowd bake ends early");
    // Moves rest past the bytes and returns them as a view into the file, without a copy.
    return std::exchange(rest, rest.subspan(count)).first(count);
  }
  template <class N>
  N Number() {
    return ReadLittle<N>(Take(sizeof(N)), 0);
  }
  // The length is stored in groups of seven bits, the lowest first.
  std::string Text() {
    std::size_t length = 0;
    for (int shift = 0; shift < 32; shift += 7) {
      const Byte group = Number<Byte>();
      length |= std::size_t(group & 0x7F) << shift;
      if (group < 0x80) return std::string(AsText(Take(length)));
    }
    throw DataError("Crowd bake has a malformed text");
  }

  ByteSpan rest;
};

template <class N>
void Put(Bytes& bytes, N value) {
  bytes.resize(bytes.size() + sizeof value);
  WriteLittle(bytes, bytes.size() - sizeof value, value);
}

// Returns nothing for a file of another version, signature or slot count and for values out of
// range. A file that ends early throws instead.
std::optional<CrowdBake> Decode(ByteSpan file, std::uint64_t signature, int slots) {
  Reader in(file);
  if (AsText(in.Take(Magic.size())) != Magic || in.Number<std::int32_t>() != Version ||
      in.Number<std::uint64_t>() != signature || in.Number<std::int32_t>() != slots)
    return {};
  const int rows = in.Number<std::int32_t>();
  const bool hasBounds = in.Number<Byte>() != 0;
  // Braces evaluate their elements from left to right, which these reads rely on. The four numbers
  // are read even if there are no bounds, because Encode writes zeros in their place.
  const Vec4 bounds{in.Number<float>(), in.Number<float>(), in.Number<float>(), in.Number<float>()};
  const int clipCount = in.Number<std::int32_t>();
  if (rows < 1 || rows > MostRows || clipCount < 0 || clipCount > MostClips) return {};

  CrowdBake bake{.slots = slots, .bounds = hasBounds ? std::optional(bounds) : std::nullopt};
  for (int i = 0; i < clipCount; ++i) {
    std::string name = in.Text();
    const CrowdClip clip{in.Number<std::int32_t>(), in.Number<std::int32_t>(), in.Number<float>()};
    // Compared by subtraction, because start + frames could overflow with a damaged file.
    if (clip.start < 0 || clip.frames < 1 || clip.frames > rows - clip.start) return {};
    bake.clips.emplace_back(std::move(name), clip);
  }
  // The rest must be exactly the pixels of all rows, which is checked before memory is taken for
  // them.
  if (in.rest.size() != std::size_t(slots) * rows * CrowdBake::BytesInSlot) return {};
  bake.pixels.resize(in.rest.size() / 2);
  std::memcpy(bake.pixels.data(), in.rest.data(), in.rest.size());
  return bake;
}

Bytes Encode(const CrowdBake& bake, std::uint64_t signature) {
  Bytes out = ToBytes(Magic);
  Put(out, Version);
  Put(out, signature);
  Put(out, bake.slots);
  Put(out, bake.Rows());
  Put(out, Byte(bake.bounds.has_value()));
  for (int i = 0; i < 4; ++i) Put(out, bake.bounds.value_or(Vec4(0))[i]);
  Put(out, std::int32_t(bake.clips.size()));
  for (const auto& [name, clip] : bake.clips) {
    std::size_t length = name.size();
    // Writes seven bits at a time, with the top bit set while more follow. A length of 300 gives
    // 0xAC and then 0x02, which Text reads back as 44 + 2 * 128.
    for (; length >= 0x80; length >>= 7) out.push_back(Byte(length | 0x80));
    out.push_back(Byte(length));
    out.insert(out.end(), name.begin(), name.end());
    Put(out, clip.start);
    Put(out, clip.frames);
    Put(out, clip.length);
  }
  for (const std::uint16_t half : bake.pixels) Put(out, half);
  return out;
}

// Counts the capacity down from the newest file to the oldest. With room for 100 and files of 60,
// 30 and 20, the remainder goes 40, 10, -10, and the last file is deleted; once below zero, all
// older files go too.
void Trim(const FilePath& directory, std::int64_t capacity) {
  std::vector<FileInfo> files = ListFolder(directory);
  std::erase_if(files, [](const FileInfo& file) { return file.folder || file.path.extension() != Extension; });
  std::ranges::sort(files, std::greater(), &FileInfo::written);
  for (const FileInfo& file : files) {
    if ((capacity -= file.size) < 0) DeleteFile(file.path);
  }
}

}  // namespace

Vec3 CrowdClip::Frame(float time) const {
  // A single row has no neighbour to blend with. The negated comparison also catches a length that
  // is NaN.
  if (frames < 2 || !(length > 0)) return Vec3(start, start, 0);
  const float place = std::clamp(time / length, 0.f, 1.f) * float(frames - 1);
  // With start 10, 11 frames and a length of 1, the time 0.25 gives place 2.5 and thus rows 12 and
  // 13 with 0.5 between them. At the end of the clip the limit keeps the last pair, 19 and 20 with
  // 1, instead of a row beyond it.
  const int row = std::min(int(place), frames - 2);
  return Vec3(start + row, start + row + 1, place - float(row));
}

CrowdBakeCache::CrowdBakeCache(const FilePath& dataFolder, int memoryMegabytes)
    : capacityBytes(std::int64_t(CapacityMegabytes.For(memoryMegabytes)) << 20), directory(dataFolder / "CrowdBake") {}

std::uint64_t CrowdBakeCache::Signature(std::span<const CrowdSlot> slots, const ClipPlayer* player) {
  Mixer mixer;
  mixer.Mix(Version);
  mixer.Mix(FramesPerSecond);
  mixer.Mix(std::ssize(slots));
  for (const CrowdSlot& slot : slots) {
    mixer.MixText(slot.bone->name);
    for (int i = 0; i < 16; ++i) mixer.MixFloat(std::rint(slot.bindPose[i / 4][i % 4] * PoseSteps) / PoseSteps);
  }
  if (!player) return mixer.hash;
  for (const ClipState* state : player->States()) {
    if (!state->clip) continue;
    mixer.MixText(state->clip->name);
    mixer.MixFloat(state->clip->Length());
  }
  return mixer.hash;
}

FilePath CrowdBakeCache::PathFor(std::string_view name, std::uint64_t signature) const {
  std::u16string units = ToUtf16(name).substr(0, LongestName);
  std::ranges::replace_if(units, [](char16_t unit) { return !IsLetter(unit) && !IsDigit(unit) && unit != u'-'; }, u'_');
  Bytes digits;
  Put(digits, signature);
  // Put stores the lowest byte first; reversed, the digits read like the number itself.
  std::ranges::reverse(digits);
  return directory / Concat(FromUtf16(units), '-', Hex(digits), Extension);
}

Task<std::optional<CrowdBake>> CrowdBakeCache::Read(std::string_view name, std::uint64_t signature, int slots) const {
  // The path and the numbers are captured by value, so the task does not depend on the caller's
  // text or on this object.
  return RunOnWorker([path = PathFor(name, signature), signature, slots]() -> std::optional<CrowdBake> {
    try {
      const std::size_t longest = std::size_t(slots) * MostRows * CrowdBake::BytesInSlot + LongestClipTable;
      std::optional<CrowdBake> bake = Decode(ReadFile(path, longest), signature, slots);
      // A bake that was used counts as new, which makes the order in Trim one of last use.
      if (bake) SetWritten(path, Clock::System().Utc());
      return bake;
    } catch (const Error& error) {  // it is baked again, and the file replaced
      // Only malformed data is worth a warning. Other errors count as a plain miss.
      if (dynamic_cast<const DataError*>(&error)) LogWarning("OVCrowd cache ignored · ", error.what());
      return {};
    }
  });
}

Task<> CrowdBakeCache::Write(std::string_view name, std::uint64_t signature, CrowdBake bake) const {
  return RunOnWorker([path = PathFor(name, signature), signature, bake = std::move(bake), capacity = capacityBytes] {
    MakeFolders(path.parent_path());
    WriteFileSafely(path, Encode(bake, signature));
    // Runs after the write, so that the new file counts towards the limit as well.
    Trim(path.parent_path(), capacity);
  });
}

}  // namespace orvessa
