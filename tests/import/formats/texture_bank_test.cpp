/*
 * Tests the texture bank from its LZ4 blocks up to loaded textures. Blocks and gzip payloads must
 * unpack to exactly the declared size, and manifest, package and image bindings are edited in
 * small ways to meet a given refusal. The RemoteBank tests serve a small bank from a test site: a
 * pinned manifest leads to a package document, and that to an ASTC payload, which is kept on disk
 * as LZ4. Their fixture opens a new bank on each call over the same cache folder, so request
 * counts show what was reused from disk.
 */
#include <gmock/gmock.h>

#include "content/transfer/transfer_retry.h"
#include "engine/device/device.h"
#include "import/texture_bank/texture_bank.h"
#include "import/texture_bank/texture_bank_geometry_bindings.h"
#include "import/texture_bank/texture_bank_lz4.h"
#include "runtime/compression.h"
#include "runtime/json.h"
#include "runtime/wait.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/engine/engine_fixture.h"
#include "support/hex.h"
#include "support/import/mutations.h"
#include "support/import/textured_files.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using support::FromHex;
using support::Refusal;
using support::SmallBank;
using support::Thrown;
namespace faults = support::faults;

// Bound gives room for the worst case and Compress returns the bytes really written, so the block
// is cut to that length. Without the cut, comparing with an exact block would fail on the unused
// tail.
Bytes Compressed(ByteSpan bytes) {
  Bytes block(TextureBankLz4::Bound(bytes.size()));
  block.resize(TextureBankLz4::Compress(bytes, block));
  return block;
}

// The caller must know the size: a raw LZ4 block does not store it, and a block that fills the
// target short or over is refused.
Bytes Decompressed(ByteSpan block, std::size_t size) {
  Bytes bytes(size);
  TextureBankLz4::Decompress(block, bytes);
  return bytes;
}

// Noise with repeats of every short distance and length, and some from beyond the window.
Bytes Repetitive(std::size_t size) {
  // The seed is fixed so that a failing input comes back on the next run.
  std::mt19937 random(2);
  Bytes bytes = support::Noise(size, 1);
  // Starts at 50 so there is something to copy from; sizes up to 50 stay pure noise. Between
  // copies, 0 to 19 bytes of noise are left as literals.
  for (std::size_t at = 50; at < size; at += random() % 20) {
    // Three draws in four allow distances up to 40, the rest up to 70'000, past the 65'535 that an
    // LZ4 offset can express. The minimum with at keeps the source inside the bytes already
    // passed.
    const std::size_t distance = 1 + random() % std::min<std::size_t>(at, random() % 4 ? 40 : 70'000);
    // Copies byte by byte on purpose: with a distance shorter than the length, the copy reads what
    // it has just written and so repeats a short pattern. Seven draws in eight stay below 40
    // bytes, the others below 600, which needs extra length bytes.
    for (std::size_t left = random() % (random() % 8 ? 40 : 600); left > 0 && at < size; --left, ++at)
      bytes[at] = bytes[at - distance];
  }
  return bytes;
}

TEST(Lz4, WritesTheBlockFormatAndReadsItBack) {
  // Token 16 is 1 literal and a match of 6 + 4 = 10 bytes at offset 1; token 50 is the 5 literals
  // that a block must end with. 1 + 10 + 5 = 16.
  EXPECT_EQ(Compressed(Bytes(16)), FromHex("16 00 0100 50 0000000000"));
  // A match has to start at least 12 bytes before the end and needs a byte before it to copy, so
  // 12 bytes can only be literals: token C0 and the bytes themselves.
  EXPECT_EQ(Compressed(Bytes(12)), FromHex("C0 000000000000000000000000"));
  // 13 is the smallest size that can hold a match. 270 literals are 15 + 255 + 0, so the length
  // needs a closing zero byte. 200'000 is larger than the window.
  for (const std::size_t size : {0, 1, 13, 270, 200'000})
    for (const Bytes& bytes : {Repetitive(size), support::Noise(size, 3), Bytes(size, 9)})
      EXPECT_TRUE(Decompressed(Compressed(bytes), size) == bytes) << size;
}

TEST(Lz4, RefusesWhatDoesNotFillItsTargetExactly) {
  // Blocks for a 16-byte target. The first 4 bytes of the valid one yield 11 bytes; 6 more
  // literals make 17 and overflow, 4 make 15 and fall short. Offset 0 points at nothing, and
  // offset 2 reaches before the start because one byte has been written.
  const std::pair<const char*, const char*> cases[] = {{"16 00 0100", "Texture bank LZ4 stream is damaged"},
                                                       {"F0 FF", "Texture bank LZ4 stream is damaged"},
                                                       {"16 00 0000 50 0000000000", "LZ4 match out of range"},
                                                       {"16 00 0200 50 0000000000", "LZ4 match out of range"},
                                                       {"16 00 01", "LZ4 offset truncated"},
                                                       {"16 00 0100 60 000000000000", "LZ4 literals overflow"},
                                                       {"16 00 0100 40 00000000", "LZ4 size differs"}};
  for (const auto& [hex, said] : cases) EXPECT_EQ(Refusal([&] { Decompressed(FromHex(hex), 16); }), said) << hex;
  support::ExpectToSurviveDamage(
      Compressed(Repetitive(3000)), [](ByteSpan block) { Decompressed(block, 3000); }, {}, 10'000);
}

TEST(BankDocuments, APayloadIsExactlyAsLongAsDeclared) {
  // 500 bytes unpacked, so the sizes 501 and 499 below miss it by one on either side and must fail
  // with different errors.
  const Bytes gzip = Pack(Repetitive(500), Packing::Gzip);
  const auto decode = [](ByteSpan packed, std::size_t size) {
    Bytes chain(size);
    TextureBankData::DecodePayload(packed, chain, {});
  };
  EXPECT_EQ(Thrown([&] { decode(gzip, 501); }), "EndOfStreamError: Texture bank gzip is truncated");
  EXPECT_EQ(Thrown([&] { decode(gzip, 499); }), "DataError: Texture bank gzip exceeds declared ASTC payload");
  support::ExpectToSurviveDamage(gzip, [&](ByteSpan packed) { decode(packed, 500); });
}

TEST(BankDocuments, MustAddUp) {
  using Manifest = TextureBankManifest;
  using Package = TextureBankPackage;
  const SmallBank bank;
  // Changes the coverage together with the omission list. Otherwise the count check would refuse
  // first and the omitted name would not be looked at.
  const auto omit = [](const char* source) {
    return [=](Manifest& m) {
      m.coverage = {2, 2, 1, true};
      m.omittedPackages = {{source, SmallBank::SourceHash, "locked"}};
    };
  };
  // The returned closure copies the pointer, which stays valid because the callers pass string
  // literals.
  const auto from = [](const char* source) { return [=](Manifest& m) { m.packages[0].source = source; }; };
  // An empty text means the edited manifest is accepted, as with one omitted package that was not
  // converted. The omission of PAINT clashes with the converted Paint although the case differs.
  support::ExpectRefusals<Manifest>(
      bank.manifest, [](const Manifest& m) { TextureBankData::ValidateManifest(m, PartialBanks::Refused); },
      {{[](Manifest& m) { m.coverage.complete = false; }, "Invalid or incomplete texture bank manifest"},
       {[](Manifest& m) { m.packages[0].document.path = "../x.json"; }, "Invalid texture bank package reference"},
       {[](Manifest& m) { m.coverage.skippedProtectedPackages = 1; },
        "Protected texture package omission count differs"},
       {[](Manifest& m) { ++m.textures; }, "Texture bank count differs"},
       {omit("Other.U"), ""},
       {omit("textures/PAINT.utx"), "Duplicate or also converted protected package omission"},
       {from("a/./Paint.utx"), "Invalid source package path"},
       {from("Paint.png"), "Unsupported source package extension"},
       {from("Paint.old.utx"), "Ambiguous package namespace"}});
  // The package is checked against the reference that the manifest holds for it. ASTC_4x4 is a
  // supported block, unlike ASTC_5x5, so that case gets as far as the byte total, which no longer
  // fits the format.
  support::ExpectRefusals<Package>(
      bank.package, [&](const Package& p) { TextureBankData::ValidatePackage(p, bank.manifest.packages[0]); },
      {{[](Package& p) { p.source = "textures/Paint.utx"; }, "Texture bank package identity differs"},
       {[](Package& p) { p.textures[0].id = p.textures[0].object = "Other.Flag"; }, "Invalid named bank texture"},
       {[](Package& p) { p.textures[0].kind = "ui"; }, "Invalid named bank texture"},
       {[](Package& p) { p.textures[0].format = "ASTC_5x5"; }, "Unsupported texture bank ASTC block"},
       {[](Package& p) { p.textures[0].format = "ASTC_4x4"; }, "Texture bank ASTC mip total differs"},
       {[](Package& p) { p.textures[0].blob.path = "/etc/passwd"; }, "Invalid UI blob identity, path or size"}});
  // An ID has at least two parts joined by dots, and none may be empty or blank. A space inside a
  // part is fine; a tab or a slash is not.
  EXPECT_TRUE(TextureBankData::IsID("Paint.old cloth"));
  for (const char* id : {"Paint", ".Flag", "Paint..Flag", "Paint. ", "Paint.a\tb", "Paint.a/b"})
    EXPECT_FALSE(TextureBankData::IsID(id)) << id;
}

TEST(BankBindings, AreReadFromTheExtrasOfImages) {
  // Puts two materials before the existing one. The first name contains an escaped quote and
  // closing brackets, which would end the list early for a reader that ignored strings. The second
  // name is a number, and that material is not reported.
  const gltf::GlbFile flag =
      SmallBank::Flag().With(R"("materials":[)", R"("materials":[{"name":"a \"}] b"},{"name":7},)");
  const auto read = [](const gltf::GlbFile& file) { return TextureBankGeometryBindings::Read(*file.Pack()); };
  const TextureBankGeometryBindings bindings = read(flag);
  EXPECT_TRUE(bindings.Complete() && bindings.isYFlipped);
  EXPECT_EQ(bindings.images, (NamedTextures{{0, {"Paint.Cloth.Flag", SmallBank::SourceHash}}}));
  EXPECT_THAT(bindings.untexturedMaterials, testing::ElementsAre(testing::Pair(0, "a \"}] b")));
  // An image without source data makes the bindings incomplete but is not refused; contradictory
  // source data, as below, is.
  EXPECT_FALSE(read(flag.With(R"("images":[)", R"("images":[{},)")).Complete());
  EXPECT_FALSE(read({"{}"}).Complete());
  EXPECT_EQ(Refusal([&] { read(flag.With("_index\":1", "_index\":0")); }),
            "Invalid or mixed bank image source provenance");
  // Renaming the scene field gives the object a second images field, which must not replace or
  // hide the first.
  EXPECT_EQ(Refusal([&] { read(flag.With("\"scene\":0", "\"images\":[]")); }), "Duplicate/aliased geometry JSON field");
  support::ExpectToSurviveDamage(*flag.Pack(), [](ByteSpan file) { TextureBankGeometryBindings::Read(file); });
}

class RemoteBank : public EngineFixture {
 protected:
  // Runs after the members below are initialised, so source and site are ready to use here.
  RemoteBank() { support::WriteAll(site.tree / "textures", source.files); }

  std::shared_ptr<TextureBank> Open() {
    return Await(TextureBank::OpenRemote(*site.server.Origin().Resolve("textures/"), cache,
                                         support::Declared(source.files, "manifest.json"), {}, PartialBanks::Refused,
                                         site.Downloads()));
  }
  // The default name is in lower case while the bank spells it Paint.Cloth.Flag, so lookups must
  // ignore case. The temporary bank lives until Await has returned.
  Owned<Texture> Load(TextureBank::Request request = {"paint.cloth.flag"}) {
    return Await(Open()->Load(std::move(request), Wrap::Repeat, {}));
  }

  // The order of these members matters: payload reads source, cache reads site, and cached is
  // built from cache and payload.
  const SmallBank source{{{"Paint.Cloth.Flag", 256}}};
  const std::string payload = source.package.textures[0].blob.sha256;
  support::LogLines log;
  support::ContentSite site;
  const FilePath cache = site.storage / "bank", cached = cache / "lz4" / payload.substr(0, 2) / (payload + ".lz4");
};

TEST_F(RemoteBank, FetchesEverythingOnceAndMakesDamagedCacheFilesAnew) {
  const auto bank = Open();
  // Two requests for the same texture at once, with and without a source hash, must share a single
  // download.
  Await(WhenAll(std::vector{bank->Prepare("Paint.Cloth.Flag", "", {}),
                            bank->Prepare("Paint.Cloth.Flag", SmallBank::SourceHash, {})}));
  // 256 pixels halve down to 1 in 9 levels. This is a new bank, yet the count stays at 3 requests:
  // manifest, package document and payload.
  EXPECT_EQ(Load()->Options().levels, 9);
  EXPECT_EQ(site.server.Count(), 3);
  EXPECT_THAT(support::FilesIn(cache / "payloads"), testing::Not(testing::Contains(testing::EndsWith(payload))));
  const Bytes good = ReadFile(cached, Mebibyte);
  // The last four bytes are the unpacked length in little-endian order, 0x9CA0 = 40'096: the 9
  // levels take 2'506 blocks of 6x6 pixels at 16 bytes each.
  EXPECT_EQ(ToBytes(ByteSpan(good).first(8)), FromHex("4F565A34 A09C0000"));

  // One file is cut short and the other replaced. Two more requests fetch the package document and
  // the payload, while the manifest still comes from disk.
  WriteFileSafely(cached, ByteSpan(good).first(good.size() - 1));
  WriteFileSafely(cache / (source.manifest.packages[0].document.sha256 + ".json"), std::string_view("{}"));
  EXPECT_TRUE(Load());
  EXPECT_EQ(site.server.Count(), 5);
  EXPECT_EQ(ReadFile(cached, Mebibyte), good);
  EXPECT_EQ(log.Count("OVTextureBankCache rebuild · Paint.Cloth.Flag"), 1);
}

TEST_F(RemoteBank, UploadsTheLevelsThatAreWanted) {
  GameGraphicsSettings::SetTextures(TextureQuality::Low);
  const auto plan = Await(Open()->Plan({.id = "Paint.Cloth.Flag", .maxMips = 1}, {}));
  // Blocks per side are rounded up: 256 / 6 gives 43, 128 / 6 gives 22 and 64 / 6 gives 11. Low
  // quality skips the first two levels, 37'328 bytes, and maxMips leaves one level of 1'936 bytes
  // to read.
  EXPECT_EQ(plan.tail, (ASTCChainLayout::Tail{(43 * 43 + 22 * 22) * 16, 11 * 11 * 16}));
  EXPECT_EQ(ActorTextureCache::Key(plan, Wrap::Clamp, false), payload + "/2+1/50/S1N");
  // Without maxMips the rest of the chain is loaded: 9 - 2 = 7 levels, from 64 pixels down to 1.
  const Owned<Texture> texture = Load();
  EXPECT_EQ(std::pair(texture->Width(), texture->Options().levels), std::pair(64, 7));
}

TEST_F(RemoteBank, SaysWhyItHasNoTexture) {
  // Paint exists as a package but has no Sail, while Stone is no package at all, hence the two
  // texts. The hash of 64 d's is well formed but belongs to another source.
  const std::pair<TextureBank::Request, const char*> cases[] = {
      {{"Stone.Wall"}, "KeyNotFoundError: Texture bank package is absent: Stone.Wall"},
      {{"Paint.Sail"}, "KeyNotFoundError: Named bank texture is absent: Paint.Sail"},
      {{"Paint.Cloth.Flag", std::string(64, 'd')},
       "DataError: Texture bank source package differs from authenticated geometry: Paint.Cloth.Flag"},
      {{"Paint.Cloth.Flag", "", true}, "DataError: Bank texture sampling color space differs from encoded pixels"}};
  for (const auto& [request, said] : cases) EXPECT_EQ(Thrown([&] { Load(request); }), said);
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  EXPECT_EQ(Thrown([&] { Load(); }), "NotSupportedError: Устройство не поддерживает ASTC_6x6");

  const auto bank = Open();
  // Resolved once beforehand, so the bank may already know the answer; after Dispose it must still
  // cancel instead of giving it.
  Await(bank->Resolve("Paint.Cloth.Flag", "", {}));
  bank->Dispose();
  EXPECT_THROW(Await(bank->Resolve("Paint.Cloth.Flag", "", {})), CancelledError);
}

TEST_F(RemoteBank, TakesNoOtherManifestThanThePinnedOne) {
  // A refused manifest must not stay in the cache, or a later Open could succeed without meeting
  // its fault. The endless body has to be cut off rather than read to its end.
  for (const support::Fault& fault : {faults::WrongHash(), faults::Instead(Bytes(5)), faults::Endless()}) {
    site.server.Misbehave("manifest", fault, 1);
    EXPECT_THROW(Open(), DataError);
  }
  site.server.Misbehave("manifest", faults::Redirect(), 1);
  EXPECT_THROW(Open(), AssetHttpStatusError);
  // Unlike the faults above, a server that is briefly unavailable is asked again, and Open
  // succeeds.
  site.server.Misbehave("manifest", faults::Status(503), 2);
  EXPECT_EQ(Open()->Version(), source.manifest.version);
}

TEST_F(RemoteBank, IsFoundThroughAPointerThatAgreesAndOpensFromAFolder) {
  TextureBankPointer pointer{2, source.manifest.coverage, support::Declared(source.files, "manifest.json")};
  pointer.manifest.path = "textures/" + source.manifest.version + ".json";
  site.Offer(pointer.manifest.path, source.files.at("manifest.json"));
  // Holds the pointer by reference and publishes it anew on each call, so the change of coverage
  // further down reaches the site.
  const auto discover = [&](Uri origin) {
    site.Offer("texture-bank.json", AsBytes(ToJson(pointer)));
    return Await(TextureBank::DiscoverRemote(origin, cache, {}, PartialBanks::Refused, site.Downloads()));
  };
  // HasPackage looks at the package part alone: the bank has no texture called Any.
  EXPECT_TRUE(discover(site.server.Origin())->HasPackage("Paint.Any"));
  EXPECT_THROW(discover(*Uri::Parse("http://127.0.0.1/")), ArgumentError);
  pointer.coverage = {2, 2, 0, true};
  EXPECT_EQ(Refusal([&] { discover(site.server.Origin()); }), "Texture bank pointer and manifest identity differ");

  const auto local =
      Await(TextureBank::OpenLocal(site.tree / "textures", support::Declared(source.files, "manifest.json"), {}));
  EXPECT_EQ(Await(local->Load({"Paint.Cloth.Flag"}, Wrap::Clamp, {}))->name, "Paint.Cloth.Flag");
  // A bank opened from a folder can load textures but refuses to prepare them.
  EXPECT_THROW(Await(local->Prepare("Paint.Cloth.Flag", "", {})), NotSupportedError);
}

}  // namespace
}  // namespace orvessa
