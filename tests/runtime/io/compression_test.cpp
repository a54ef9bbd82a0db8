/*
 * Checks packing and unpacking in three formats, and ZIP archives built on them, against damaged
 * and dishonest input. Streams are read both from whole memory and through a source that yields
 * single bytes. The declared size acts as a limit and as a promise: a stream has to hit it
 * exactly, and one that is cut short fails differently from one that lies.
 */
#include "runtime/compression.h"

#include <gmock/gmock.h>

#include <random>

#include "runtime/base64.h"
#include "runtime/zip.h"
#include "support/await.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

using namespace testing;

constexpr Packing packings[] = {Packing::Raw, Packing::Zlib, Packing::Gzip};

// The default seed makes the content the same on every run, and three letters keep it
// compressible.
Bytes Sample(std::size_t size) {
  Bytes bytes(size);
  std::minstd_rand random;
  for (Byte& byte : bytes) byte = 'a' + random() % 3;
  return bytes;
}

// Hands out one byte per call, so the reader must be able to pause anywhere, even inside a header;
// 0 means the end. It keeps a view only, so the bytes must outlive it, and the target must have
// room for at least one.
ByteSource ByteByByte(ByteSpan bytes) {
  return [bytes](std::span<Byte> into) mutable -> std::size_t {
    if (bytes.empty()) return 0;
    into[0] = std::exchange(bytes, bytes.subspan(1))[0];
    return 1;
  };
}

TEST(Compression, ReadsWhatOthersWrote) {
  EXPECT_EQ(Unpack(FromBase64("eJzLSM3JyQcABiwCFQ=="), Packing::Zlib, 5), ToBytes("hello"));
  EXPECT_EQ(Unpack(FromBase64("H4sIAAAAAAAAA8tIzcnJBwCGphA2BQAAAA=="), Packing::Gzip, 5), ToBytes("hello"));
  // The second argument carries the checksum so far, and empty input leaves it unchanged, so the
  // parts add up to that of "123456789".
  EXPECT_EQ(Crc32({}, Crc32(AsBytes("56789"), Crc32(AsBytes("1234")))), 0xCBF43926u);
  EXPECT_EQ(Adler32(AsBytes("123456789")), 0x091E01DEu);
}

TEST(Compression, GivesBackWhatWasPacked) {
  for (const Packing packing : packings) {
    for (const std::size_t size : {0, 1, 65536, 300'000}) {
      const Bytes plain = Sample(size), packed = Pack(plain, packing);
      // A plain comparison inside EXPECT_TRUE keeps a failure from printing 300,000 bytes.
      EXPECT_TRUE(Unpack(packed, packing, size) == plain);
      EXPECT_TRUE(Unpacker(ByteByByte(packed), packing, size).ReadToEnd() == plain);
    }
  }
}

TEST(Compression, RefusesCutLongAndLyingStreams) {
  for (const Packing packing : packings) {
    Bytes packed = Pack(Sample(100), packing);
    for (std::size_t size = 0; size < packed.size(); ++size) {
      EXPECT_THROW(Unpack(ByteSpan(packed).first(size), packing, 100), EndOfStreamError);
    }
    // Being off by one in either direction is an error. The huge size must end in DataError too,
    // not in an attempt to allocate it.
    for (const std::size_t declared : {0ul, 99ul, 101ul, 1ul << 60}) {
      EXPECT_THROW(Unpack(packed, packing, declared), DataError);
    }
    packed.push_back(0);
    EXPECT_THROW(Unpack(packed, packing, 100), DataError);
    EXPECT_THROW(Unpacker(ByteByByte(packed), packing, 100).ReadToEnd(), DataError);
    packed.pop_back();
    // The last byte belongs to the trailer in Zlib and Gzip, so one flipped bit breaks the check.
    // Raw has no trailer to compare with.
    packed.back() ^= 1;
    if (packing != Packing::Raw) EXPECT_THROW(Unpack(packed, packing, 100), DataError);
  }
}

TEST(Compression, ABombStopsAtTheLimitForGood) {
  const Bytes bomb = Pack(Bytes(20'000'000), Packing::Gzip);
  Unpacker unpacker(bomb, Packing::Gzip, 1000);
  Bytes room(4096);
  // The first read delivers the 1000 bytes allowed; after that the error is lasting, and reading
  // again does not get past it.
  EXPECT_EQ(unpacker.Read(room), 1000u);
  EXPECT_THROW(unpacker.Read(room), DataError);
  EXPECT_THROW(unpacker.Read(room), DataError);
}

TEST(Zip, ListsEntriesAsStoredAndOpensOneAtATime) {
  // Names are kept as given, even with "../" or twice. The attributes hold a Unix mode in their
  // upper 16 bits, here that of a symbolic link.
  const ZipSource sources[] = {
      {"z/я.txt", Sample(200'000)}, {"../a", Sample(9), false, 0120777u << 16}, {"../a", {}}, {"folder/", {}, false}};
  support::TempFolder folder;
  WriteZip(folder / "a.zip", sources);
  std::optional<ZipReader> reader(std::in_place, folder / "a.zip");
  ASSERT_EQ(reader->Entries().size(), std::size(sources));
  for (int i = 0; const ZipSource& source : sources) {
    EXPECT_THAT(reader->Entries()[i], FieldsAre(source.name, source.content.size(), _, source.attributes));
    EXPECT_TRUE(reader->Open(i++).ReadToEnd() == source.content);
  }
  EXPECT_THROW(reader->Open(4), RangeError);

  Unpacker first = reader->Open(1);
  EXPECT_THROW(reader->Open(0), InvalidOperationError);
  // An opened entry keeps what it needs from the archive and can still be read after its reader is
  // gone.
  reader.reset();
  EXPECT_EQ(first.ReadToEnd(), Sample(9));
  EXPECT_THROW(ZipReader(folder / "none.zip"), NotFoundError);
}

TEST(Zip, RefusesAnArchiveThatLies) {
  enum Field { method = 10, crc = 16, packedSize = 20, size = 24 };  // offsets in an entry of the directory
  const struct {
    bool deflate;
    Field field;
    std::uint32_t value;
    const char* error;
  } cases[] = {{true, size, 999, "DataError"},        {true, size, 1001, "DataError"},
               {true, size, 0xF0000000, "DataError"}, {true, crc, 1, "DataError"},
               {true, method, 12, "DataError"},       {true, packedSize, 20, "EndOfStreamError"},
               {false, size, 999, "DataError"},       {false, crc, 1, "DataError"}};
  for (const auto& [deflate, field, value, error] : cases) {
    Bytes archive = MakeZip(std::array{ZipSource{"a", Sample(1000), deflate}});
    // The last match of the signature is the directory entry, as the archive holds just one. Its
    // local header stays untouched, so the two now disagree.
    WriteLittle(archive, AsText(archive).rfind("PK\1\2") + field, value);
    EXPECT_THAT(support::Thrown([&] { ZipReader(Share(archive)).Open(0).ReadToEnd(); }), StartsWith(error))
        << field << " = " << value;
  }

  const Bytes whole = MakeZip(std::array{ZipSource{"a", Sample(10)}});
  // Each shorter length, including 0, must already fail in the constructor, since the record that
  // closes an archive is incomplete.
  for (std::size_t cut = 0; cut < whole.size(); ++cut) {
    EXPECT_THROW(ZipReader(Share(ToBytes(ByteSpan(whole).first(cut)))), DataError) << cut;
  }
}

}  // namespace
}  // namespace runtime
