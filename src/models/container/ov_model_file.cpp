/*
 * Checks the outer structure of a model container and gives access to its records by kind and
 * index. The constructor goes from the header to the section table and then to the strings, and
 * each step relies on the ranges that the one before has proved. Afterwards a caller asks Count
 * for the number of records and RecordOf for one of them, then reads fields through Record, which
 * resolves strings and blocks of the DATA section. A broken rule ends in a DataError from
 * DemandOfContainer.
 */
#include "models/container/ov_model_file.h"

#include <algorithm>

#include "runtime/compression.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MostSections = 16, Alignment = 16, HeaderCrcAt = 56, MaxStrings = 65'536, MaxStringBytes = 1024;

struct KindRule {
  std::string_view name;
  std::size_t recordBytes, mostRecords;  // no size for sections without records of a fixed size
};

// The order must match Kind, because AddSection turns a position in this table into an index of
// sections.
constexpr KindRule Kinds[OVModelFile::KindCount] = {{"STRS", 0, MaxStrings}, {"NODE", 48, 4096},    {"MESH", 128, 256},
                                                    {"SUBM", 16, 1024},      {"SKIN", 16, 256},     {"MATL", 64, 256},
                                                    {"CLIP", 32, 4096},      {"CURV", 16, 1 << 20}, {"SOCK", 16, 4096},
                                                    {"META", 64, 1},         {"DATA", 0, 0}};

}  // namespace

void DemandOfContainer(bool holds, std::string_view message) {
  if (!holds) throw DataError(Concat("OVM: ", message));
}

float OVModelFile::Record::Finite(std::size_t offset, double limit) const {
  const float value = At<float>(offset);
  // The comparison is negated so that NaN fails too. The message is built only on failure.
  if (!(std::abs(value) <= limit)) DemandOfContainer(false, Concat("Non-finite or huge value at ", start + offset));
  return value;
}

Vec4 OVModelFile::Record::Vector4(std::size_t offset, double limit) const {
  return {Finite(offset, limit), Finite(offset + 4, limit), Finite(offset + 8, limit), Finite(offset + 12, limit)};
}

const std::string& OVModelFile::Record::String(std::size_t offset) const {
  DemandOfContainer(At(offset) < file->strings.size(), "String index out of range");
  return file->strings[At(offset)];
}

ByteSpan OVModelFile::Record::Block(std::size_t offset, std::uint64_t size, std::string_view name) const {
  // An empty block is valid whatever its offset field holds.
  if (size == 0) return {};
  const Section& data = file->sections[Data];
  const std::uint64_t from = At(offset);
  // An offset of 40 fails, since 40 % 16 is 8. The 32-bit offset is widened first, so that adding
  // the size does not wrap.
  if (from % Alignment != 0 || from < data.offset || from + size > data.End())
    DemandOfContainer(false, Concat(name, " outside the DATA section"));
  // Records may share a block, and so a small file could unpack to any size.
  DemandOfContainer((file->blockBytes += size) <= 2 * MaximumFileBytes, "Shared blocks too large");
  return file->bytes.subspan(from, size);
}

OVModelFile::OVModelFile(ByteSpan bytes) : bytes(bytes) {
  DemandOfContainer(bytes.size() >= HeaderBytes && bytes.size() <= MaximumFileBytes, "File size out of range");
  const Record header = Header();
  DemandOfContainer(AsText(bytes).starts_with("OVM1") && header.At<std::uint16_t>(4) == 1 &&
                        header.At<std::uint16_t>(6) == HeaderBytes && header.At(20) == HeaderBytes,
                    "Not an OVM1 v1 container");
  DemandOfContainer(header.At(16) == bytes.size(), "Declared length differs from the file length");
  // With 5 sections the table ends at 64 + 5 * 24 = 184.
  const std::size_t count = header.At(12), tableEnd = HeaderBytes + count * EntryBytes;
  DemandOfContainer(count >= 1 && count <= MostSections && tableEnd <= bytes.size(), "Section count out of range");
  // The checksum runs over the first 56 bytes and continues over the table, so its own field is
  // left out.
  DemandOfContainer(
      header.At(HeaderCrcAt) == Crc32(bytes.subspan(HeaderBytes, count * EntryBytes), Crc32(bytes.first(HeaderCrcAt))),
      "Header CRC mismatch");

  for (std::size_t at = HeaderBytes; at < tableEnd; at += EntryBytes) AddSection({*this, at}, tableEnd);
  // Two ranges are apart when the later start is not below the earlier end: 64..112 and 112..160
  // pass with 112 >= 112. Absent sections are 0..0 and pass as well.
  for (const Section& a : sections)
    for (const Section& b : sections)
      DemandOfContainer(&a == &b || std::max(a.offset, b.offset) >= std::min(a.End(), b.End()), "Sections overlap");
  DemandOfContainer(
      sections[Strings].present && sections[Nodes].present && sections[Data].present && sections[Meta].count == 1,
      "Required section missing");
  ReadStrings();
}

void OVModelFile::AddSection(const Record& entry, std::size_t tableEnd) {
  const std::uint32_t name = entry.At(0);
  const KindRule* rule = std::ranges::find(
      Kinds, name, [](const KindRule& kind) { return ReadLittle<std::uint32_t>(AsBytes(kind.name), 0); });
  DemandOfContainer(rule != std::end(Kinds), "Unknown section kind");
  // Stored by kind, so the order of the entries in the file does not matter.
  Section& section = sections[rule - Kinds];
  DemandOfContainer(!section.present, "Duplicate section");
  DemandOfContainer(entry.At(4) == 1, "Unsupported section record version");
  section = {true, entry.At(8), entry.At(12), entry.At(16)};
  DemandOfContainer(section.offset % Alignment == 0 && section.offset >= tableEnd && section.End() <= bytes.size(),
                    "Section outside the file");
  DemandOfContainer(rule->recordBytes == 0 || section.length == rule->recordBytes * section.count,
                    "Section length differs from its record count");
  // Comes after the range check, which keeps subspan inside the file.
  DemandOfContainer(entry.At(20) == Crc32(bytes.subspan(section.offset, section.length)), "Section CRC mismatch");
}

void OVModelFile::ReadStrings() {
  const Section& section = sections[Strings];
  const Record table(*this, section.offset);
  // A count of 4 bytes, then 8 bytes for the offset and length of each string: with 3 strings the
  // text starts at 28.
  const std::uint64_t textStart = 8 * section.count + 4;
  DemandOfContainer(section.count <= MaxStrings && section.length >= textStart && table.At(0) == section.count,
                    "String table header invalid");
  for (std::size_t at = 4; at < textStart; at += 8) {
    const std::uint64_t offset = table.At(at), length = table.At(at + 4);
    DemandOfContainer(offset >= textStart && length <= MaxStringBytes && offset + length <= section.length,
                      "String outside the table");
    strings.emplace_back(AsText(bytes.subspan(section.offset + offset, length)));
    DemandOfContainer(IsWellFormed(strings.back()), "Invalid UTF-8 string");
  }
}

std::size_t OVModelFile::Count(Kind kind) const {
  DemandOfContainer(sections[kind].count <= Kinds[kind].mostRecords, "Record count above limit");
  return sections[kind].count;
}

// Does not check the index, which must be below Count. For kinds with a fixed record size
// AddSection has tied the section's length to its count, so such a record lies inside the section.
OVModelFile::Record OVModelFile::RecordOf(Kind kind, std::size_t index) const {
  return {*this, sections[kind].offset + index * Kinds[kind].recordBytes};
}

}  // namespace orvessa
