/*
 * Checks that the records describing delivered content are refused, each with a fixed message,
 * once one of their facts stops agreeing with the rest. The tables start from one good record;
 * ExpectRefusals gives each edit a fresh copy of it and passes the result to the validator, and an
 * empty message means the edit is accepted. The order follows the data, from a blob to the
 * manifest naming jobs, the descriptor of one job, then UI manifests, atlases and pictures. A
 * bounded cache and a progress record come last.
 */
#include <gmock/gmock.h>

#include "content/delivery/bounded_metadata_cache.h"
#include "content/delivery/content_delivery_index.h"
#include "content/delivery/content_job_index.h"
#include "content/delivery/ui_delivery_data.h"
#include "content/game_update_progress.h"
#include "content/trust/sha256_digest.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using namespace support;

constexpr const char* BadBlob = "Invalid UI blob identity, path or size";
constexpr const char* ForeignBlob = "UI blob reference is absent or differs from manifest";

// Repeating one digit 64 times gives text of hash length, so different digits make different blobs
// and an uppercase letter makes a malformed one.
DeliveredFile Blob(char digit, std::int64_t bytes) { return DeliveredFile::Of(std::string(64, digit), bytes); }

// One byte more than a chunk is the smallest file that needs two. The first chunk fills the
// offsets below ContentChunkBytes and the second holds the last byte, so offsets, blob sizes and
// total agree until a test edits one.
CatalogDeliveryFile TwoChunks(std::string path) {
  return {std::move(path),
          std::string(64, 'f'),
          ContentChunkBytes + 1,
          {{0, Blob('1', ContentChunkBytes)}, {ContentChunkBytes, Blob('2', 1)}}};
}

TEST(DeliveredFile, LiesOnlyWhereItsHashSays) {
  // The good blob sits exactly at MaxBlobBytes, so one increment crosses the limit. Both path
  // edits leave the hash as it was, so they are refused for the path alone.
  ExpectRefusals<DeliveredFile>(Blob('a', MaxBlobBytes), ValidateBlob,
                                {{[](auto& b) { ++b.bytes; }, BadBlob},
                                 {[](auto& b) { b.bytes = 0; }, BadBlob},
                                 {[](auto& b) { b.path += "/"; }, BadBlob},
                                 {[](auto& b) { b.path[6] = 'A'; }, BadBlob},
                                 {[](auto& b) { b = Blob('A', 1); }, BadBlob}});
}

TEST(ContentDeliveryIndex, RefusesBrokenManifests) {
  using Manifest = ContentDeliveryManifest;
  const std::string invalid = "Invalid content role manifest", badJob = "Invalid content job identity";
  const std::string repeated = "Duplicate/oversized content job descriptor", badFile = "Invalid chunked content file";
  // The 256-character job ID and the descriptor of ContentChunkBytes are at their limits: one more
  // letter or byte is refused below.
  const Manifest good{1,
                      1,
                      "models",
                      std::string(64, 'e'),
                      std::string(64, 'f'),
                      TwoChunks("manifest.json"),
                      {{std::string(256, 'j'), "models", Blob('3', ContentChunkBytes)}},
                      1,
                      1,
                      ContentChunkBytes};
  // The wanted role is passed apart from the manifest, so a manifest for another role is refused.
  // Raising the second offset leaves a gap of one byte, and a length of INT64_MAX must end in the
  // ordinary refusal.
  ExpectRefusals<Manifest>(
      good, [](auto& manifest) { ContentDeliveryIndex(manifest, "models"); },
      {{[](auto& m) { m.role = "world"; }, invalid},
       {[](auto& m) { m.version = "../x"; }, invalid},
       {[](auto& m) { m.chunkBytes /= 2; }, invalid},
       {[](auto& m) { m.jobs.clear(); }, invalid},
       {[](auto& m) { m.sourceManifest.path = "Manifest.json"; }, "Source manifest evidence differs"},
       {[](auto& m) { m.sourceManifest.chunks.pop_back(); }, badFile},
       {[](auto& m) { m.sourceManifest.bytes = INT64_MAX; }, badFile},
       {[](auto& m) { ++m.sourceManifest.chunks[1].offset; }, "Noncontiguous content chunks"},
       {[](auto& m) { --m.sourceManifest.chunks[0].blob.bytes; }, "Content chunk boundary differs"},
       {[](auto& m) { m.jobs[0].id += 'j'; }, badJob},
       {[](auto& m) { m.jobs[0].kind = "maps"; }, badJob},
       {[](auto& m) { ++m.jobs[0].descriptor.bytes; }, repeated},
       {[](auto& m) { m.jobs.resize(2, ContentDeliveryJob(m.jobs[0])); }, repeated}});
  // The second value is the wanted role, so a decoder that kept the last of two equal fields would
  // read this as a models manifest.
  EXPECT_EQ(Refusal([] { ContentDeliveryIndex::Decode(AsBytes(R"({"role":"world","role":"models"})"), "models"); }),
            "Duplicate game JSON field");

  EXPECT_TRUE(ContentDeliveryIndex::SafePath("a/b-c/..d"));
  for (const char* path : {"", "/a", "a/", "a//b", "a/./b", "a/../b", "..", "a\\b", "c:a"}) {
    EXPECT_FALSE(ContentDeliveryIndex::SafePath(path)) << path;
  }
  // The explicit length keeps the NUL inside the string; without it the text would end after the
  // first letter.
  EXPECT_FALSE(ContentDeliveryIndex::SafePath(std::string("a\0b", 3)));
}

TEST(ContentJobIndex, FilesOutputsAndBlobsMustAgree) {
  const std::string differs = "Content descriptor/source job differs", identity = "Content output identity differs";
  const ContentDeliveryJob job{"town", "maps"};
  // Both files are built from the same two blobs, yet the blob list names each blob once. Listing
  // one twice, leaving out a used one or adding an unused one is refused.
  ContentJobDescriptor good{
      1, {"town", "maps", "converted"}, {TwoChunks("a"), TwoChunks("b")}, {Blob('1', ContentChunkBytes), Blob('2', 1)}};
  for (const auto& file : good.files) good.sourceJob.outputs.push_back({file.path, file.sha256, file.bytes});
  // Membership() is called as well, so a refusal from either step counts. The last two edits
  // rename file and output together: they still agree with each other, and the name itself is what
  // gets refused.
  ExpectRefusals<ContentJobDescriptor>(
      good, [&](auto& descriptor) { ContentJobIndex(descriptor, job).Membership(); },
      {{[](auto& d) { d.sourceJob.id = "other"; }, differs},
       {[](auto& d) { d.sourceJob.status = "failed"; }, differs},
       {[](auto& d) { d.files.pop_back(); }, differs},
       {[](auto& d) { d.blobs[1] = d.blobs[0]; }, "Invalid/duplicate content chunk"},
       {[](auto& d) { d.blobs.pop_back(); }, ForeignBlob},
       {[](auto& d) { d.blobs.push_back(Blob('4', 1)); }, "Unused content descriptor blobs"},
       {[](auto& d) { d.sourceJob.outputs[1].path = "a"; }, "Duplicate source output"},
       {[](auto& d) { --d.sourceJob.outputs[1].bytes; }, identity},
       {[](auto& d) { d.sourceJob.outputs[1].path = d.files[1].path = "A"; }, identity},
       {[](auto& d) { d.sourceJob.outputs[1].path = d.files[1].path = "%2e"; }, "Invalid local asset relative path"}});

  const ContentJobIndex index(good, job);
  EXPECT_EQ(index.Membership().File("b").bytes, ContentChunkBytes + 1);
  // Lookup is case-sensitive: b exists and B does not.
  EXPECT_EQ(Refusal([&] { index.File("B"); }), "Content output absent from selected job");
  EXPECT_EQ(Refusal([&] { index.Membership().File("c"); }), "ASTC dependency is outside selected job");
}

TEST(UIDeliveryData, ManifestAndAtlasStayWithinTheirBlobs) {
  const std::string hash(64, 'e');
  // The total counts each blob once, 9 + 48 + 32 = 89, although the first is referenced twice. IDs
  // need to be unique only within their own list, so both lists may use the same one.
  const UIDeliveryManifest manifest{1,
                                    hash,
                                    hash,
                                    "ASTC-6x6-sRGB",
                                    "top-left",
                                    {{"a", Blob('1', 9)}},
                                    {{"a", Blob('1', 9)}},
                                    {Blob('1', 9), Blob('2', 48), Blob('3', 32)},
                                    89};
  // Copying the first blob over the second also changes the sum to 50, yet the duplicate is
  // reported, so that check comes before the total. A reference with the right hash but another
  // size counts as foreign.
  ExpectRefusals<UIDeliveryManifest>(manifest, UIDeliveryData::ValidateManifest,
                                     {{[](auto& m) { m.glyphTables.clear(); }, ""},
                                      {[](auto& m) { m.atlases.clear(); }, "Invalid UI delivery manifest"},
                                      {[](auto& m) { m.blobs[1] = m.blobs[0]; }, "Duplicate UI blob"},
                                      {[](auto& m) { ++m.bytes; }, "UI delivery byte total differs"},
                                      {[](auto& m) { m.atlases.push_back({"a", Blob('1', 9)}); }, "Invalid atlas ID"},
                                      {[](auto& m) { m.glyphTables[0].id = ""; }, "Invalid glyph ID"},
                                      {[](auto& m) { ++m.atlases[0].descriptor.bytes; }, ForeignBlob}});

  const BlobTable blobs = UIDeliveryData::ValidateManifest(manifest);
  const std::string rectangle = "Invalid UI sprite rectangle";
  // The 7 by 2 page halves to 3 by 1 and 1 by 1, hence three mips. Level 0 needs two 6x6 blocks, 2
  // * 16 bytes plus a 16-byte header = 48; the smaller levels need one block, 32 bytes, and share
  // a blob.
  const UIAtlasDescriptor atlas{2,
                                0,
                                "top-left",
                                "ASTC-6x6-sRGB",
                                hash,
                                true,
                                {{4, 7, 2, {{0, Blob('2', 48)}, {1, Blob('3', 32)}, {2, Blob('3', 32)}}}},
                                {{"s", 4, 5, 1, 2, 1}}};
  // Width 8 would need a fourth level, while width 6 keeps three but needs only 32 bytes at level
  // 0. The sprite ends at 5 + 2 = 7, the page's edge, so one more column falls outside. Sprites
  // name a page by its number, 4 here, not by its position.
  ExpectRefusals<UIAtlasDescriptor>(
      atlas, [&](auto& descriptor) { UIDeliveryData::ValidateAtlas(descriptor, blobs); },
      {{[](auto& a) { a.srgb = false; }, "Invalid UI atlas descriptor or unsupported sampling policy"},
       {[](auto& a) { a.pages[0].page = -1; }, "Duplicate or invalid UI page"},
       {[](auto& a) { a.pages[0].width = 8193; }, "UI page dimensions exceed limits"},
       {[](auto& a) { a.pages[0].width = 8; }, "Incomplete ASTC mip chain"},
       {[](auto& a) { a.pages[0].astcMips[1].level = 2; }, "Noncontiguous ASTC mip levels"},
       {[](auto& a) { a.pages[0].width = 6; }, "ASTC mip byte size differs from dimensions"},
       {[](auto& a) { a.pages[0].astcMips[2].blob = Blob('4', 32); }, ForeignBlob},
       {[](auto& a) { ++a.sprites[0].width; }, rectangle},
       {[](auto& a) { a.sprites[0].y = INT32_MAX; }, rectangle},
       {[](auto& a) { a.sprites[0].page = 0; }, rectangle}});
}

TEST(UIDeliveryData, APictureMustBeWhatItsPageSays) {
  Bytes picture{0x13, 0xAB, 0xA1, 0x5C, 6, 6, 1, 44, 1, 0, 5, 0, 0, 1, 0, 0};  // 300 by 5
  const Bytes payload(50 * 16, 7);
  picture.insert(picture.end(), payload.begin(), payload.end());
  // The hash is taken from the very bytes passed in, so a spoiled header still matches its blob
  // and has to be caught by the header check.
  const auto read = [](const Bytes& bytes) {
    return UIDeliveryData::ReadASTCPayload(bytes, DeliveredFile::Of(FastSha256::Hash(bytes).Hex(), std::ssize(bytes)),
                                           300, 5);
  };
  EXPECT_EQ(read(picture), payload);
  for (std::size_t at = 0; at < 16; ++at) {
    Bytes spoiled = picture;
    spoiled[at] ^= 2;
    EXPECT_EQ(Refusal([&] { read(spoiled); }), "Invalid ASTC 6x6 dimensions, profile or payload") << at;
  }
  EXPECT_EQ(Refusal([&] { UIDeliveryData::ReadASTCPayload(picture, Blob('1', std::ssize(picture)), 300, 5); }),
            BlobHashDiffers);
  Bytes tooShort(payload.size() - 1);
  const DeliveredFile blob = DeliveredFile::Of(FastSha256::Hash(picture).Hex(), std::ssize(picture));
  EXPECT_THROW(UIDeliveryData::CopyASTCPayload(picture, blob, 300, 5, tooShort), RangeError);
}

TEST(BoundedMetadataCache, DropsTheOldestAndDeclinesTheOversized) {
  // The first two entries hold 8 of 10 bytes. The third would make 12, so one must go: b, because
  // the lookup made a the more recent.
  BoundedMetadataCache<int> cache(3, 10);
  const auto value = std::make_shared<const int>(1);
  cache.Put("a", value, 4);
  cache.Put("b", value, 4);
  cache.TryGet("a");
  EXPECT_TRUE(cache.Put("c", value, 4));
  EXPECT_TRUE(cache.TryGet("a") && !cache.TryGet("b"));
  // A value above the whole limit is declined, and the entry already held under that key goes too,
  // which leaves only the 4 bytes of c.
  EXPECT_FALSE(cache.Put("a", value, 11));
  EXPECT_EQ(cache.RetainedBytes(), 4);
}

TEST(GameUpdateProgress, CannotBeAheadOfItsTotal) {
  EXPECT_FALSE(GameUpdateProgress(GameUpdateStage::Downloading, "", 10).ByteTotalKnown());
  EXPECT_THROW(GameUpdateProgress(GameUpdateStage::Downloading, "", 10, 5), RangeError);
  // The byte pair is 0 and 0 here; the second pair, 2 against 1, is the one that runs ahead.
  EXPECT_THROW(GameUpdateProgress(GameUpdateStage::Downloading, "", 0, 0, 2, 1), RangeError);
}

}  // namespace
}  // namespace orvessa
