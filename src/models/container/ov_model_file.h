#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/math.h"
#include "runtime/bytes.h"
#include "settings/base.h"

namespace orvessa {

// Throws DataError with the container's prefix unless `holds`.
void DemandOfContainer(bool holds, std::string_view message);

// Structure of a model container: validates the header, the sections, which must not overlap, and the strings. The
// bytes must outlive it.
class OVModelFile {
 public:
  static constexpr std::size_t HeaderBytes = 64, EntryBytes = 24, MaximumFileBytes = 256 << 20;
  static constexpr double LargestCoordinate = 1e7;

  enum Kind { Strings, Nodes, Meshes, Submeshes, Skins, Materials, Clips, Curves, Sockets, Meta, Data, KindCount };

  // A place in the file; its fields are named by their offset.
  class Record {
   public:
    Record(const OVModelFile& file, std::size_t start) : file(&file), start(start) {}

    template <class N = std::uint32_t>
    N At(std::size_t offset) const {
      return ReadLittle<N>(file->bytes, start + offset);
    }
    float Finite(std::size_t offset, double limit = LargestCoordinate) const;
    Vec3 Vector(std::size_t offset) const { return {Finite(offset), Finite(offset + 4), Finite(offset + 8)}; }
    Vec4 Vector4(std::size_t offset, double limit) const;
    Bounds Box(std::size_t offset) const { return {Vector(offset), Vector(offset + 12)}; }
    const std::string& String(std::size_t offset) const;
    std::string OptionalString(std::size_t offset) const { return At(offset) == UINT32_MAX ? "" : String(offset); }
    // Returns `size` bytes of the section DATA, starting where the field points.
    ByteSpan Block(std::size_t offset, std::uint64_t size, std::string_view name) const;
    Record Target(std::size_t offset) const { return {*file, At(offset)}; }

   private:
    const OVModelFile* file;
    std::size_t start;
  };

  explicit OVModelFile(ByteSpan bytes);
  OVModelFile(const OVModelFile&) = delete;

  Record Header() const { return {*this, 0}; }
  // Number of records; never above the limit for the kind.
  std::size_t Count(Kind kind) const;
  Record RecordOf(Kind kind, std::size_t index) const;

 private:
  struct Section {
    bool present = false;
    std::uint64_t offset = 0, length = 0, count = 0;

    std::uint64_t End() const { return offset + length; }
  };

  void AddSection(const Record& entry, std::size_t tableEnd);
  void ReadStrings();

  ByteSpan bytes;
  std::array<Section, KindCount> sections;
  std::vector<std::string> strings;
  mutable std::uint64_t blockBytes = 0;  // total size of the blocks returned so far
};

}  // namespace orvessa
