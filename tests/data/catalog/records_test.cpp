/*
 * Holds the readers and validators of catalog records to exact outcomes: the value they return for
 * good input and the message they refuse bad input with. The larger records start from one good
 * value, and ExpectRefusals applies small edits to it, each paired with its refusal; an empty
 * refusal means that the edited value is accepted. Refusal likewise gives the message of what was
 * thrown, or an empty text. An edit therefore has to break one rule while the checks that run
 * before it still pass.
 */
#include <gmock/gmock.h>

#include "data/catalog/catalog_delivery_index.h"
#include "data/catalog/catalog_string_fields.h"
#include "data/catalog/sharded_catalog.h"
#include "runtime/compression.h"
#include "support/await.h"
#include "support/content/refusals.h"
#include "support/hex.h"

namespace orvessa {
namespace {

using support::Refusal;

std::string Hash(char digit) { return std::string(64, digit); }

TEST(CatalogRecords, KeysRefuseWhatNoCatalogHolds) {
  // The number -1 is accepted for a character but is out of range for an item. Kinds are matched
  // by case, so "Item" is unknown although "item" is not.
  EXPECT_NO_THROW(MobileDisplayKey("character", "en", -1));
  EXPECT_THROW(MobileDisplayKey("item", "en", -1), RangeError);
  EXPECT_THROW(MobileDisplayKey("skill", "en", 1, 1, -1), RangeError);
  EXPECT_EQ(support::Thrown([] { MobileDisplayKey("Item", "ru", 1); }),
            "ArgumentError: Unknown display key kind or locale");
  // The two strings are temporaries that die at the end of this statement. The comparisons below
  // would read freed memory if the key kept views of them.
  const MobileDisplayKey outlivesItsTexts(std::string("skill"), std::string("ru"), 5, 1, 2);
  EXPECT_EQ(outlivesItsTexts, MobileDisplayKey("skill", "ru", 5, 1, 2));
  EXPECT_NE(outlivesItsTexts, MobileDisplayKey("skill", "ru", 5, 1, 3));
}

TEST(CatalogRecords, StringFieldsAreReadStrictly) {
  EXPECT_THAT(CatalogStringFields::Read(" { } "), testing::IsEmpty());
  // Escapes are decoded in names and values alike, and a surrogate pair with hex digits of either
  // case becomes one code point. The names "a" and "A" stay separate fields.
  EXPECT_EQ(CatalogStringFields::Read(R"({"a" : "\u0041\n\/\uD83D\ude00" , "A":""})"),
            (CatalogStringFields::Map{{"a", "A\n/😀"}, {"A", ""}}));
  std::string crowded = "{";
  // Gives 4097 distinct names, 0 to 4096, and never closes the object. The limit on fields must
  // therefore strike before the reader gets to the end, where the text would be refused as an
  // invalid map.
  for (int field = 0; field <= 4096; ++field) crowded += Concat("\"", field, "\":\"\",");
  const std::pair<std::string, const char*> cases[] = {
      {"", "Invalid catalog string map"},
      {R"({"a":1})", "Invalid catalog string map"},
      {R"({"a":"b",})", "Invalid catalog string map"},
      {R"({"a":"b" "c":"d"})", "Invalid catalog string map"},
      {R"({"a":"","a":""})", "Duplicate or excessive catalog fields"},
      {crowded, "Duplicate or excessive catalog fields"},
      {"{} x", "Trailing catalog string fields"},
      {R"({"a)", "Unterminated catalog string"},
      {"{\"\t\":\"\"}", "Unescaped catalog control character"},
      {R"({"\)", "Truncated catalog escape"},
      {R"({"\u41":""})", "Invalid catalog unicode escape"},
      {R"({"\x":""})", "Invalid catalog escape"},
      {R"({"\ud83d":""})", "Unpaired catalog Unicode surrogate"},
      {std::string((1 << 20) + 1, ' '), "Catalog field map exceeds limit"},
  };
  for (const auto& [text, refusal] : cases)
    EXPECT_EQ(Refusal([&] { CatalogStringFields::Read(text); }), refusal) << text.substr(0, 40);
}

TEST(CatalogRecords, ThePrimaryIconIsTheFirstThatNamesSomething) {
  // Resource names match without regard to case, and the spelling of the resource wins:
  // [icon.sword] gives "Icon.Sword". In the field "none" and empty brackets are passed over, but a
  // field that names nothing else gives no icon even when a resource has one. Resources are
  // consulted only without the field; there the mesh does not count, equal icons agree and
  // different ones conflict.
  const CatalogReference sword{"icon", "Icon.Sword", "icon"}, bow{"icon", "icon.bow", "icon"},
      mesh{"mesh", "m.a", "model"};
  const struct {
    const char* fields;
    std::vector<CatalogReference> resources;
    const char* expected;
  } cases[] = {
      {R"({"icon":"[none];[][icon.sword][icon.bow]"})", {bow, sword}, "Icon.Sword"},
      {R"({"icon":"[a....b]"})", {}, "a.b"},
      {R"({"icon":"[bare]"})", {}, "icon.bare"},
      {R"({"icon":"[None]"})", {bow}, ""},
      {"{}", {mesh, bow, bow}, "icon.bow"},
      {"{}", {sword, bow}, "Conflicting exact primary icons"},
      {R"({"icon":"[open"})", {}, "Invalid native icon array"},
  };
  for (const auto& [fields, resources, expected] : cases) {
    CatalogEntity entity;
    entity.resources = resources;
    entity.parameters = {fields};
    std::string icon;
    // A throw leaves icon empty, so one of the two texts is always empty and their sum can be
    // compared with a single expected column.
    const std::string refusal = Refusal([&] { icon = CatalogDisplayRecord::PrimaryIcon(entity); });
    EXPECT_EQ(icon + refusal, expected) << fields;
  }
}

TEST(CatalogRecords, CompressedFieldsAreCheckedBeforeTheyAreBelieved) {
  // Two bytes of zlib header, four of deflate data and four of Adler-32.
  const Bytes braces = support::FromHex("789c abae0500 017500f9");
  EXPECT_EQ(ShardedCatalog::DecodeParameters(braces, 2), "{}");
  constexpr const char* NoContainer = "Invalid catalog zlib container or size limit";
  // Five bytes cannot hold the header and the checksum, which take six. The header 0x789C is
  // 30876, a multiple of 31 as zlib demands, so flipping its last bit makes it invalid. The size
  // limit is inclusive: 1 << 20 bytes pass and one more is refused.
  support::ExpectRefusals<Bytes>(
      braces, [](const Bytes& data) { ShardedCatalog::DecodeParameters(data, 1 << 20); },
      {{[](Bytes& data) { data.resize(5); }, NoContainer},
       {[](Bytes& data) { data[1] = 0xBB; }, NoContainer},  // a preset dictionary, with a valid checksum
       {[](Bytes& data) { data[1] ^= 1; }, NoContainer},
       {[](Bytes& data) { data.back() ^= 1; }, "Catalog parameter Adler-32 differs"},
       {[](Bytes& data) { data = Pack(Bytes(1 << 20, 'a'), Packing::Zlib); }, ""},
       {[](Bytes& data) { data = Pack(Bytes((1 << 20) + 1, 'a'), Packing::Zlib); },
        "Catalog parameter row exceeds limit"}});
  // Header and checksum are intact here, but the deflate data lacks its last two bytes.
  EXPECT_THROW(ShardedCatalog::DecodeParameters(support::FromHex("789c abae 017500f9"), 9), DataError);
  // The container is sound, but 0xFF cannot occur in UTF-8.
  EXPECT_THROW(ShardedCatalog::DecodeParameters(Pack(Bytes{0xFF}, Packing::Zlib), 9), FormatError);
  EXPECT_EQ(Refusal([&] { ShardedCatalog::DecodeParameters(braces, 0); }), NoContainer);
}

TEST(CatalogRecords, ADescriptorHasSortedShardsOfItsOwnFolder) {
  using D = CatalogDescriptor;
  // The sizes stand exactly at their limits, so one more byte in the second shard is refused.
  // Ranges may touch, as 1-100 and 101-200 do, and may start again at a lower number for another
  // locale.
  const D good{1,
               {"shared.sqlite", Hash('a'), 256 << 20},
               {{"item", "en", 1, 100, {"entities/a.sqlite", Hash('b'), 1}},
                {"item", "en", 101, 200, {"entities/b.sqlite", Hash('c'), 128 << 20}},
                {"item", "ru", 5, 5, {"entities/c.sqlite", Hash('d'), 1}}}};
  constexpr const char *BadFile = "Invalid catalog file identity, path or size",
                       *Unsorted = "Catalog ID ranges overlap or are unsorted";
  support::ExpectRefusals<D>(
      good, ValidateDescriptor,
      {{[](D& d) { d.shards.clear(); }, "Invalid catalog descriptor"},
       {[](D& d) { ++d.shards[1].file.bytes; }, BadFile},
       {[](D& d) { d.shards[0].file.path = "entities/../a.sqlite"; }, BadFile},
       {[](D& d) { d.shards[0].kind = "item'--"; }, "Invalid catalog ID range"},
       {[](D& d) { d.shards[0].file.path = "shared.sqlite"; }, "Invalid or duplicate entity shard path"},
       {[](D& d) { d.shards[1].minId = 100; }, Unsorted},
       {[](D& d) { std::swap(d.shards[1], d.shards[2]); }, Unsorted}});
  // Both ends of a range belong to it. The result points into the descriptor itself and is valid
  // only as long as that is.
  EXPECT_EQ(good.Find("item", "en", 100), &good.shards[0]);
  EXPECT_EQ(good.Find("item", "en", 101), &good.shards[1]);
  for (const int id : {0, 201}) EXPECT_EQ(good.Find("item", "en", id), nullptr);
  EXPECT_EQ(good.Find("npc", "ru", 5), nullptr);
}

TEST(CatalogRecords, AManifestAccountsForEveryByte) {
  using M = CatalogDeliveryManifest;
  constexpr std::int64_t Chunk = 8'388'608;
  const DeliveredFile descriptor = DeliveredFile::Of(Hash('1'), 9), whole = DeliveredFile::Of(Hash('2'), Chunk),
                      rest = DeliveredFile::Of(Hash('3'), 1), small = DeliveredFile::Of(Hash('4'), 16);
  // The larger total counts the blobs with the descriptor, 9 + (Chunk + 1) + 16 = Chunk + 26; the
  // smaller one counts the files, (Chunk + 1) + 16 = Chunk + 17.
  const M good{1,
               Hash('a'),
               Hash('b'),
               descriptor,
               {{"shared.sqlite", Hash('c'), Chunk + 1, {{0, whole}, {Chunk, rest}}},
                {"entities/a/b.sqlite", Hash('4'), 16, {{0, small}}}},
               {descriptor, whole, rest, small},
               Chunk + 26,
               Chunk + 17,
               Chunk};
  constexpr const char *Inventory = "Invalid catalog file/chunk inventory", *Totals = "Catalog file/blob totals differ";
  // A path that differs from a listed one only in letter case is refused. The last edit adds a
  // blob and raises the total with it, yet fails, because no file uses that blob.
  support::ExpectRefusals<M>(
      good, [](const M& manifest) { CatalogDeliveryIndex{manifest}; },
      {{[](M& m) { m.files.pop_back(); }, "Invalid catalog delivery manifest"},
       {[](M& m) { m.blobs.push_back(m.blobs[0]); }, "Invalid/duplicate catalog chunk"},
       {[](M& m) { m.descriptor = m.blobs[1]; }, "Catalog descriptor exceeds limit"},
       {[](M& m) { m.files[1].bytes = 15; }, Inventory},
       {[](M& m) { m.files.emplace_back(m.files[1]).path = "entities/A/b.sqlite"; }, Inventory},
       {[](M& m) { m.files[0].chunks[1].offset = 1; }, "Noncontiguous catalog chunks"},
       {[](M& m) { ++m.files[0].bytes; }, "Catalog chunk boundary differs"},
       {[](M& m) { ++m.bytes; }, Totals},
       {[](M& m) { m.bytes += m.blobs.emplace_back(DeliveredFile::Of(Hash('5'), 1)).bytes; }, Totals}});
  for (const char* path : {"entities//b.sqlite", "entities/./b.sqlite", "entities/b.db", "Entities/b.sqlite",
                           "entities/..b.sqlite", "entities/c:.sqlite"})
    EXPECT_FALSE(CatalogDeliveryIndex::SafePath(path)) << path;
  // A well-formed path that is not listed throws instead of giving an empty result.
  EXPECT_EQ(Refusal([&] { CatalogDeliveryIndex(good).File("entities/c.sqlite"); }),
            "Catalog file is absent from the authenticated manifest");
}

}  // namespace
}  // namespace orvessa
