/*
 * Builds a small region pack byte by byte and follows it through parsing, loading, drawing,
 * standing on its ground and release. PackFile holds the sections as editable bytes; With damages
 * them, and Packed lays them out behind a header and a table. The parser tests work on these bytes
 * directly, while the RegionPack fixture writes them to a temporary folder with a matching
 * manifest and loads them into a scene root. Since the loader compares the file with that
 * manifest, the order of writing the pack, its manifest and its time decides which check is
 * reached.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/device/device.h"
#include "engine/render/detail_group.h"
#include "engine/render/frame/stage.h"
#include "runtime/crypto.h"
#include "runtime/json.h"
#include "support/engine/drawing_fixture.h"
#include "support/hex.h"
#include "support/temp_folder.h"
#include "world/ground/world_surface_chunk.h"
#include "world/packs/region_pack_world.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::StrEq;
using testing::ThrowsMessage;

constexpr std::string_view Region = "maps/world-1-1/1_1";

// A pack with one cell "c1" at (0, 0, 2). Its three meshes are the same triangle, which faces -z: "oak" in red, its
// impostor, and "land" with a terrain material. Another triangle lies as ground at the height 1.
struct PackFile {
  PackFile() {
    // The mesh record holds 3 vertices, 3 indices, the index width of 0x10 bits, one submesh, the
    // offsets of vertices (0) and indices (0x60) in DATA, then the bounds. Three vertices of 32
    // bytes end exactly at 0x60.
    const std::string triangle =
        "03000000 03000000 10000000 01000000 0000000000000000 6000000000000000"
        "000080bf 000080bf 00000000 0000803f 0000803f 00000000";
    // Continues an object's position with z = 0, then gives a rotation of (0, 0, 0, 1) and a scale
    // of 1. The x and y stand before it, which is how the land gets x = 3.
    const std::string unmoved = "00000000 00000000 00000000 00000000 0000803f 0000803f 0000803f 0000803f";
    // Names are offset and length into this table and may overlap: "oak" is the first 3 of the 12
    // bytes of "oak#impostor". The table has 29 bytes, so a length of 30 from offset 0 is the
    // first to be refused.
    Add("STRS", "6f616b23696d706f73746f72 6c616e64 6331 656e7669726f6e6d656e74");  // oak#impostor land c1 environment
    Add("MESH", "03000000" + triangle + "00000000 03000000 00000000 03000000 00000000" +  //
                    triangle + "00000000 0c000000 00000000 03000000 01000000" +           //
                    triangle + "0c000000 04000000 00000000 03000000 00000080");
    Add("CELL", "01000000 10000000 02000000 00000000 00000000 00000040 00000000 02000000 00000000 01000000");
    // Two objects use meshes 0 and 2. The impostor, mesh 1, has no object of its own and reaches
    // the scene as the second detail level of the oak.
    Add("OBJS", "02000000 00000000 00000000 03000000 00000000 00000000" + unmoved +  //
                    "02000000 12000000 0b000000 00004040 00000000" + unmoved);
    Add("GRND", "01000000 03000000 03000000 6800000000000000 8c00000000000000");
    Add("TMAT", "00000000");
    Add("TERL",
        "01000000 00000000 00000000 0000803f 0000803f 00000000 0000803f 00000000"
        "06000000 01000000 01000000 02000000 02000000 01000000 03000000 9800000000000000 a800000000000000"
        "0000803f 00000000 00000000 00000000 0000803f 00000000 00000000 00000000 ffffffff"
        "0000803f 00000000 00000000 00000000 0000803f 00000000 00000000 00000000 ffffffff"
        "00000000 00000000 00000000 00000000 00000000 00000000 02000000 00000000 00000000");
    Add("TEXA", "01000000 06000000 06000000 01000000 01000000 00000000 9800000000000000");
    const std::string red =
        "00000000 00000000 0000803f 00000000 00000000 0000803f ffffffff 00000000"
        "00000000 00000000 00000000 00000000 0000003f 00000000";
    Add("MATL", "02000000" + red + red);
    Add("MATN", "02000000 00000000 03000000 00000000 0c000000");
    // Other sections point into this block by offset, so inserting bytes means changing them too:
    // vertices at 0, indices at 0x60, ground points at 0x68, ground indices at 0x8c, the texture
    // block at 0x98, weights at 0xa8. It ends at 0xac, or 172 bytes.
    Add("DATA",
        "000080bf 000080bf 00000000 00000000 00000000 000080bf 00000000 00000000"
        "00000000 0000803f 00000000 00000000 00000000 000080bf 00000000 00000000"
        "0000803f 000080bf 00000000 00000000 00000000 000080bf 00000000 00000000"
        "0000 0100 0200 0000"
        "000080c0 0000803f 000080c0 00000000 0000803f 00008040 00008040 0000803f 000080c0"
        "00000000 01000000 02000000"
        "fcfdffffffffffff ffffffffffffffff"  // a white block
        "00000000");
  }

  void Add(std::string name, std::string_view hex) { sections.emplace_back(std::move(name), support::FromHex(hex)); }
  // Overwrites bytes in place and never changes a section's length. The section must exist and the
  // bytes must fit, as neither is checked here. Returning the object lets a temporary be changed
  // and packed in one expression.
  PackFile& With(std::string_view section, std::size_t at, std::string_view hex) {
    std::ranges::copy(support::FromHex(hex),
                      std::ranges::find(sections, section, &Section::first)->second.begin() + at);
    return *this;
  }

  Bytes Packed() const {
    Bytes file = support::FromHex("4f565250 02000000 00000000 00000000");
    file[8] = Byte(sections.size());
    // The table needs its full size before the first section is appended, because the file's
    // length at that moment is recorded as the section's offset. With 11 sections, the first one
    // starts at 16 + 24 * 11 = 280.
    file.resize(16 + 24 * sections.size());
    for (std::size_t entry = 16; const auto& [name, bytes] : sections) {
      std::ranges::copy(name, file.begin() + entry);
      WriteLittle<std::uint64_t>(file, entry + 8, file.size());
      WriteLittle<std::uint64_t>(file, entry + 16, bytes.size());
      file.insert(file.end(), bytes.begin(), bytes.end());
      entry += 24;
    }
    return file;
  }

  using Section = std::pair<std::string, Bytes>;
  // Kept in the order of the Add calls, which is also their order in the file; DATA comes last.
  std::vector<Section> sections;
};

// Splits the file where DATA begins: the front is passed as a view, the rest as its own copy of
// the bytes.
RegionPackData Parse(ByteSpan file) {
  const std::size_t start = RegionPackData::DataStart(file, file.size());
  return RegionPackData::Parse(file.first(start), ToBytes(file.subspan(start)));
}

TEST(RegionPackFormat, DropsLaterTerrainLayersThatHaveNoWeights) {
  const RegionPackData pack = Parse(PackFile().Packed());
  ASSERT_EQ(pack.terrains.at(0).layers.size(), 2u);
  // The pack lists three layers with the modes 0, 0 and 2. Finding mode 2 in second place shows
  // that the middle layer was dropped and the last one moved up.
  EXPECT_EQ(pack.terrains[0].layers[1].mode, 2u);
}

TEST(RegionPackFormat, NamesTheRuleThatIsBroken) {
  // Each case changes one place in an otherwise valid pack, and the message tells which check
  // stopped it. Several sit right at a limit: an index offset of 0xa7 plus 6 bytes ends at 173,
  // one past DATA. 65536 vertices are refused with 16-bit indices. 2^26 vertices of 32 bytes make
  // 2^31, too much for a signed 32-bit size. A texture 7 wide needs a second 6 x 6 block, which
  // DATA does not hold.
  const struct {
    const char* section;
    std::size_t at;
    const char *bytes, *message;
  } cases[] = {
      {"MESH", 0, "01004000", "Region-pack count exceeds limit"},
      {"MESH", 0, "04000000", "Truncated region-pack section"},
      {"MESH", 4, "00000080", "Region-pack value out of range"},
      {"MESH", 4, "00000100", "Invalid region-pack mesh oak"},
      {"MESH", 4, "00000004 03000000 20000000", "Region-pack size overflows"},
      {"MESH", 20, "02", "Region-pack data range exceeds DATA"},
      {"MESH", 20, "00000080", "Region-pack offset out of range"},
      {"MESH", 28, "a7", "Region-pack index range exceeds DATA"},
      {"MESH", 36, "0000807f", "Non-finite region-pack value"},
      {"MESH", 64, "1e", "Region-pack string exceeds table"},
      {"MESH", 68, "03", "Invalid region-pack submesh in oak"},
      {"MESH", 76, "00000180", "Invalid region-pack submesh in oak"},
      {"MESH", 76, "01000080", "Region-pack submesh references a missing material"},
      {"DATA", 0x64, "03", "Region-pack index exceeds its vertex count"},
      {"DATA", 0x94, "ffffffff", "Region-pack index exceeds its vertex count"},
      {"CELL", 24, "01", "Region-pack cell range exceeds tables"},
      {"OBJS", 4, "03", "Region-pack object references a missing mesh"},
      {"GRND", 8, "04", "Invalid region-pack ground part"},
      {"TERL", 36, "04", "Invalid region-pack terrain"},  // more mips than 6 x 6 has
      {"TERL", 68, "a9", "Region-pack terrain weights exceed DATA"},
      {"TERL", 100, "03", "Invalid region-pack terrain layer"},
      {"TEXA", 20, "02", "Invalid region-pack texture array"},
      {"TEXA", 4, "07", "Region-pack data range exceeds DATA"},
      {"MATL", 48, "03", "Invalid region-pack material"},
      {"MATL", 8, "01", "Region-pack material texture out of range"},
      {"MATN", 0, "01", "Region-pack material names differ from materials"},
  };
  for (const auto& broken : cases) {
    EXPECT_THAT([&] { Parse(PackFile().With(broken.section, broken.at, broken.bytes).Packed()); },
                ThrowsMessage<DataError>(StrEq(broken.message)))
        << broken.section << " at " << broken.at;
  }
}

// With the sun off and a constant probe of 0.5, the drawn colours depend on the materials and the
// air alone, so pixels can be compared with fixed numbers.
class RegionPack : public DrawingFixture {
 protected:
  RegionPack() {
    drawing.surroundings.sun.on = false;
    drawing.surroundings.probe[0] = Vec3(0.5f);
  }

  // The manifest takes its digest and size from the very bytes written, so even a damaged pack
  // passes the hash check and reaches the parser.
  void Deliver(ByteSpan file) {
    MakeFolders(PackPath().parent_path());
    WriteFileSafely(PackPath(), file);
    const RegionPackFile entry{Concat(Region, "/pack/region.ovr"), Hex(Sha256::Of(file)), std::ssize(file)};
    WriteFileSafely(PackPath().replace_filename("pack.json"),
                    ToJson(RegionPackManifest{1, std::string(Region), {{entry}}}));
  }
  // Returns the running task without waiting, so that a test can cancel it or replace the root in
  // the meantime.
  Task<Ref<RegionPackWorld>> Begin(CancelToken token = {}, RegionPackWorld::Progress progress = {}) {
    const auto manifest = Await(RegionPackWorld::TryReadManifest(folder.Path(), std::string(Region), {}));
    return RegionPackWorld::Load(root, folder.Path(), manifest.value(), token, progress);
  }
  Ref<RegionPackWorld> Load() { return Await(Begin()); }
  FilePath PackPath() const { return folder.Path() / Region / "pack/region.ovr"; }
  // Assigning to the owner destroys the old root with everything loaded under it.
  void NewRoot() { root = Owned(SceneObject::Create("region")); }

  support::TempFolder folder;
  Owned<SceneObject> root{SceneObject::Create("region")};
};

TEST_F(RegionPack, IsBuiltDrawnStoodOnAndReleased) {
  Deliver(PackFile().Packed());
  const Holdings before = Stage::Current().holdings;
  const Ref<RegionPackWorld> world = Load();
  EXPECT_THAT(world->CellIDs(), ElementsAre("c1"));
  const SceneObject& cell = *world->TryCell("c1");
  EXPECT_EQ(cell.AtPath("oak")->Find<DetailGroup>()->levels.size(), 2u);
  EXPECT_NE(cell.AtPath("environment-c1")->Find<MeshRenderer>()->materials[0]->Vector(PropertyId("_DepthPush")),
            Vec4(0));
  EXPECT_EQ(WorldSurfaceChunk::GroundCandidates({0, 1.2f, 2}, true)[0]->GroundRaycast({0, 1.2f, 2})->point.y, 1);
  EXPECT_EQ(RegionPackWorld::FindSideLoadedFolder(folder.Path(), "world-1-1"), Region);

  // Starts at 1 because the loop below does not count the last call, the one that returns true.
  int calls = 1;
  const std::int64_t meshes = Stage::Current().holdings.meshes;
  EXPECT_EQ(meshes, before.meshes + 3);
  Shoot();
  // Half-lit would be 188; the air, which is black here, is never quite clear.
  EXPECT_THAT(At(0, 0), IsAbout({178, 0, 0}));
  EXPECT_THAT(At(3, 0), IsAbout({178, 178, 178}));
  while (!world->ReleaseSome(0)) ++calls;
  // A budget of 0 still has to make progress, but in small portions spread over several calls.
  EXPECT_GT(calls, 3);
  EXPECT_EQ(Stage::Current().holdings.meshes, before.meshes);
  NewRoot();
  EXPECT_THAT(WorldSurfaceChunk::Active(), testing::IsEmpty());
}

TEST_F(RegionPack, AMarkerSavesTheDigestButNeverTheCheckOfTheIndices) {
  Deliver(PackFile().Packed());
  // This first load checks the digest and leaves the marker that the later loads rely on.
  Load();
  const UtcTicks written = InfoOf(PackPath())->written;
  // The time is set after writing, since writing the file gives it a new one. The manifest stays
  // as it was, so the digest of each replacement no longer agrees with it.
  const auto replace = [&](const PackFile& file, UtcTicks time) {
    WriteFileSafely(PackPath(), file.Packed());
    SetWritten(PackPath(), time);
    NewRoot();
  };
  // Another red value keeps the size and the time, so the marker still holds and the digest is not
  // computed again.
  replace(PackFile().With("MATL", 12, "0000003f"), written);
  Load();
  EXPECT_EQ(log.Count("verifiedBefore=True"), 1);
  // The marker holds here too, but the indices are still compared with the vertex count.
  replace(PackFile().With("DATA", 0x64, "03"), written);
  EXPECT_THAT([&] { Load(); }, ThrowsMessage<DataError>(StrEq("Region-pack index exceeds its vertex count")));
  // One second later the marker no longer counts, and the full digest finds the difference.
  replace(PackFile().With("MATL", 12, "0000003f"), written + TicksPerSecond);
  EXPECT_THAT([&] { Load(); }, ThrowsMessage<DataError>(StrEq("Region-pack file hash differs from its manifest")));
}

TEST_F(RegionPack, ALoadThatEndsEarlyLeavesNothingBehind) {
  Deliver(PackFile().Packed());
  // The texts are the progress messages of the loading stages and must match exactly: a text that
  // is never reported would never cancel, and the load would then end without the expected
  // exception.
  for (const char* status :
       {"Чтение карты…", "Подготовка геометрии…", "Загрузка материалов…", "Размещение объектов…"}) {
    // Counted anew for each stage, so what one cancelled load leaves behind cannot hide in the
    // next comparison.
    const std::int64_t meshes = Stage::Current().holdings.meshes, arrays = Stage::Current().holdings.arrays;
    const CancelSource cancel;
    const auto loading = Begin(cancel.Token(), [&](const std::string& now) {
      if (now == status) cancel.Cancel();
    });
    EXPECT_THROW(Await(loading), CancelledError) << status;
    EXPECT_TRUE(root->Components().empty() && root->Children().empty());
    EXPECT_EQ(Stage::Current().holdings.meshes, meshes);
    EXPECT_EQ(Stage::Current().holdings.arrays, arrays);
  }
  auto orphan = Begin();
  // On a busy machine, the workers can finish before this thread goes on.
  while (orphan.IsCompleted()) NewRoot(), orphan = Begin();
  // Destroying the root during a load ends the task as cancelled, without a token.
  NewRoot();
  EXPECT_THROW(Await(orphan), CancelledError);

  // A device lacking the texture format is reported differently from a broken file.
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  EXPECT_THROW(Load(), NotSupportedError);
}

TEST_F(RegionPack, CutOrMutatedItIsADataErrorOrSafeToDrawAndStandOn) {
  const Bytes whole = PackFile().Packed();
  // Tries each possible cut, from an empty file to one missing its last byte.
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_THROW(Parse(ByteSpan(whole).first(size)), DataError);

  // Besides small counts these are edge values: the signed 32-bit limits and, read as floats, the
  // largest finite numbers of both signs, a NaN and 2^63.
  constexpr std::uint32_t Words[] = {0,          1,          2,          6,          0xffffffff, 0x7fffffff,
                                     0x80000000, 0x7f7fffff, 0xff7fffff, 0x7fc00000, 0x5f000000};
  // The fixed seed gives the same sequence on each run.
  std::mt19937 random(1);
  int drawn = 0;
  for (int round = 0; round < 1200; ++round) {
    PackFile file;
    // Even rounds change one word, odd rounds two.
    for (int change = 0; change <= round % 2; ++change) {
      Bytes& bytes = file.sections[random() % file.sections.size()].second;
      WriteLittle(bytes, random() % (bytes.size() / 4) * 4, Words[random() % std::size(Words)]);
    }
    // Packing after the change keeps the section table correct, so the damage reaches the parser
    // of that section. The bit flipped in every fifth round can also hit the header or the table.
    Bytes mutated = file.Packed();
    if (round % 5 == 0) mutated[random() % mutated.size()] ^= 1 << random() % 8;
    try {
      // Parsing first turns most hopeless files away before anything is written to disk or built
      // in the scene.
      Parse(mutated);
      Deliver(mutated);
      Load();
      Step();
      for (WorldSurfaceChunk* chunk : WorldSurfaceChunk::GroundCandidates({0, 1, 2}, false))
        chunk->GroundRaycast({0, 1, 2});
      ++drawn;
    } catch (const DataError&) {
    }
    NewRoot();
  }
  // Without this the test would also pass if every mutated pack were refused and nothing drawn.
  EXPECT_GT(drawn, 100);
}

TEST(RegionPackManifests, AreOfTheirOwnRegionAndStayInItsFolder) {
  const auto parse = [](std::string_view region, std::string_view path, char digit, std::int64_t bytes) {
    const std::string text = Concat(R"({"schema_version":1,"region_path":")", region, R"(","files":[{"path":")", path,
                                    R"(","sha256":")", std::string(64, digit), R"(","bytes":)", bytes, "}]}");
    // The last argument is the region that the manifest has to belong to, whatever its own
    // region_path says.
    return RegionPackManifest::Parse(AsBytes(text), "r");
  };
  // The largest size allowed is 2^29 bytes; one byte more is refused. Digests must use lower-case
  // digits.
  EXPECT_EQ(parse("r", "r/pack/region.ovr", 'a', 536870912).PackFile("region.ovr").bytes, 536870912);
  EXPECT_THROW(parse("r", "r/pack/region.ovr", 'a', 536870913), DataError);
  EXPECT_THROW(parse("r", "r/pack/region.ovr", 'A', 1), DataError);
  EXPECT_THROW(parse("r", "s/pack/region.ovr", 'a', 1), DataError);
  EXPECT_THROW(parse("s", "r/pack/region.ovr", 'a', 1), DataError);
  // This path begins with the right folder and so passes the parser, but it resolves to "x",
  // outside "r", and is stopped when the file is read.
  EXPECT_THAT([&] { ReadRegion("/", parse("r", "r/pack/../../x", 'a', 1).files->at(0), {}); },
              ThrowsMessage<DataError>(StrEq("Region-pack path escapes local root")));
}

}  // namespace
}  // namespace orvessa
