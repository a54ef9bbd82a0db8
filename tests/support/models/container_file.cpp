/*
 * Builds a small binary model and packs it into one file. Banner fills a buffer for each section;
 * its records refer to DATA by offset in the file and to STRS by string number. Pack joins header,
 * section table and contents, then leaves the size and checksums to Mend.
 */
#include "support/models/container_file.h"

#include "runtime/compression.h"
#include "support/hex.h"

namespace support {
namespace {

using namespace runtime;

// Appends each number without padding, so an argument's type decides the layout: Byte{0} takes one
// byte, a plain 0 takes four.
template <class... N>
void Put(Bytes& to, N... numbers) {
  ((to.resize(to.size() + sizeof numbers), WriteLittle(to, to.size() - sizeof numbers, numbers)), ...);
}

void Align(Bytes& bytes) { bytes.resize((bytes.size() + 15) / 16 * 16); }

Bytes StringTable(const std::vector<std::string>& strings) {
  Bytes table, text;
  Put(table, int(strings.size()));
  for (const std::string& one : strings) {
    // Offsets count from the table's start: 4 bytes for the count, 8 for each string, then the
    // text. With ten strings "hip" lies at 84 and "tip" at 87.
    Put(table, int(4 + 8 * strings.size() + text.size()), int(one.size()));
    text.insert(text.end(), one.begin(), one.end());
  }
  table.insert(table.end(), text.begin(), text.end());
  return table;
}

}  // namespace

ContainerFile ContainerFile::Banner() {
  ContainerFile file;
  auto& s = file.sections;
  // These values are positions in the list below, so both must keep the same order.
  enum : int { Hip, Tip, Cape, Plate, Dyed, Wave, Rest, TipPath, Hand, Hash };
  s["STRS"] = StringTable({"hip", "tip", "cape", "plate", "dyed", "wave", "rest", "hip/tip", "hand", TextureHash});
  const auto block = [&](auto... numbers) {
    Align(s["DATA"]);
    // An offset in the finished file, which holds only because Pack puts DATA at DataStart.
    const int at = int(DataStart + s["DATA"].size());
    Put(s["DATA"], numbers...);
    return at;
  };
  using Half = std::uint16_t;
  const int vertices =
      block(0.f, 0.f, 0.f, 0.f, 0.f, 1.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 0.f, 0.f, 1.f);   // at 0
  const int uvs = block(0, 0, 0), indices = block(Half{0}, Half{1}, Half{2});                            // at 80, 96
  // The counts split the four pairs of weight and joint among the vertices: the first follows
  // joint 0, the second joint 1, the third both by half.
  const int counts = block(Byte{1}, Byte{1}, Byte{2}), weights = block(1.f, 0, 1.f, 1, .5f, 0, .5f, 1);  // at 112, 128
  const int joints = block(0, 1), keys = block(0.f, 0.f, 2.f, 2.f, 1.f, 2.f, 2.f, 2.f);                  // at 160, 176
  const auto identity = [&] {
    return block(1.f, 0.f, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 0.f, 1.f);
  };
  const int poses = identity();
  // The second joint's matrix. A matrix fills 64 bytes, so alignment leaves no gap between the
  // two.
  identity();

  Put(s["NODE"], Hip + 0, -1, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f, .6f, 1.f, 1.f, 1.f);
  Put(s["NODE"], Tip + 0, 0, 3.f, 0.f, 0.f, 0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 1.f);
  Put(s["SKIN"], 2, joints, poses, 0);
  Put(s["MATL"], Dyed + 0, Byte{0}, Byte{2}, Byte{0}, Byte{3}, .5f, 1.f, 1.f, 1.f, 1.f, -1, -1, Hash + 0, Half{12},
      Half{12}, Byte{1}, Byte{6});
  // The fields take 46 bytes; zeros fill the record up to 64.
  s["MATL"].resize(64);
  Put(s["SUBM"], 0, 3, 0, 0);
  for (const bool skinned : {true, false}) {
    // The three calls write 32, 64 and 32 bytes, together one record of 128.
    Put(s["MESH"], int(skinned ? Cape : Plate), 0, skinned ? 0 : -1, 3, 3, Byte(!skinned), Byte{0}, Byte{2}, Byte{0}, 0,
        1);
    Put(s["MESH"], .5f, .5f, 0.f, .5f, .5f, 0.f, vertices, 72, uvs, skinned ? 12 : 0, indices, 6, counts, weights, 4,
        -1);
    Put(s["MESH"], 0.f, 0.f, 0.f, 4.f, 4.f, 4.f, 0, 0);
  }
  Put(s["CURV"], TipPath + 0, Half{0}, Byte{1}, Byte{0}, 2, keys);
  Put(s["CLIP"], Wave + 0, 1.f, 30.f, 1, 0, 1, poses, 1, /* second */ Rest + 0, 0.f, 30.f, 0, 1, 0, 0, 0);
  Put(s["SOCK"], Hand + 0, 0, 1, 0, /* second */ Hand + 0, 1, 0, 0);
  s["META"].resize(64);
  return file;
}

Bytes ContainerFile::Pack() const {
  const std::map<std::string, int> recordBytes{{"NODE", 48}, {"MESH", 128}, {"MATL", 64}, {"CLIP", 32}, {"META", 64}};
  Bytes file = FromHex("4F564D31 0100 4000 03000000");
  Put(file, int(sections.size()), 0, 64);
  file.resize(DataStart);
  std::size_t entry = 64;
  const auto add = [&](const std::string& kind, const Bytes& content) {
    const int size = int(content.size());
    const int count =
        kind == "STRS" ? ReadLittle<int>(content, 0) : size / (recordBytes.contains(kind) ? recordBytes.at(kind) : 16);
    // Must come before the row is made, which records the file's size as the section's offset.
    Align(file);
    Bytes row = ToBytes(kind);
    Put(row, 1, int(file.size()), size, count, 0);
    std::ranges::copy(row, file.begin() + std::exchange(entry, entry + 24));
    file.insert(file.end(), content.begin(), content.end());
  };
  add("DATA", sections.at("DATA"));
  for (const auto& [kind, content] : sections)
    if (kind != "DATA") add(kind, content);
  Mend(file);
  return file;
}

void ContainerFile::Mend(Bytes& file) {
  if (file.size() < DataStart) return;
  const ByteSpan all = file;
  const auto word = [&](std::size_t at) -> std::size_t { return ReadLittle<std::uint32_t>(all, at); };
  // At most 16 rows are covered, which end at 64 + 384 = 448, so a damaged count cannot lead past
  // the 512 bytes checked above.
  const std::size_t tableBytes = 24 * std::min<std::size_t>(word(12), 16);
  WriteLittle<std::uint32_t>(file, 16, file.size());
  for (std::size_t at = 64; at < 64 + tableBytes; at += 24)
    if (word(at + 8) + word(at + 12) <= all.size())
      WriteLittle(file, at + 20, Crc32(all.subspan(word(at + 8), word(at + 12))));
  // Comes last, because it covers the size and the rows' checksums written above.
  WriteLittle(file, 56, Crc32(all.subspan(64, tableBytes), Crc32(all.first(56))));
}

}  // namespace support
