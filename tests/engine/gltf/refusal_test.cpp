/*
 * Feeds the import files that are cut, contradictory, oversized or changed at random, and expects
 * a message rather than a crash or a leak. Single files go through ProblemOf of the fixture. Large
 * sets go through ProblemsOf, which also places, poses and skins whatever does load, so that a bad
 * value which slips through the checks meets the code that would use it. The picture tests call
 * the decoder directly with files built to cost far more than their size suggests.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/gltf/read/pictures.h"
#include "import_fixture.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "support/await.h"

namespace engine::gltf {
namespace {

using testing::HasSubstr;

class RefusalTest : public ImportFixture {
 protected:
  /// Returns the problem of each file. They are loaded side by side, because each needs a few frames.
  std::vector<std::string> ProblemsOf(const std::vector<Bytes>& files) {
    const int before = LiveObjectCount();
    // The vector gets its full size at once and does not grow, so the imports stay in place while
    // their loads run.
    std::vector<Import> imports(files.size());
    std::vector<Task<bool>> loads;
    for (std::size_t i = 0; i < files.size(); ++i) loads.push_back(imports[i].Load(Share(files[i]), "tried"));
    std::vector<std::string> problems;
    for (std::size_t i = 0; i < files.size(); ++i) {
      const bool loaded = Await(loads[i]);
      EXPECT_EQ(loaded, imports[i].Problem().empty());
      problems.push_back(imports[i].Problem());
      if (loaded) Use(imports[i]);
    }
    // The imports own what they loaded, so the count can be compared only when they are gone.
    imports.clear();
    EXPECT_EQ(LiveObjectCount(), before);
    return problems;
  }

  // Checks that a file which loads can be posed and skinned.
  void Use(Import& loaded) {
    const Owned<SceneObject> model(Await(loaded.Instantiate()));
    for (const Ref<Clip>& clip : loaded.Clips()) ClipPlayer::Sample(*clip, 0.4f, *model);
    MeshData baked;
    if (auto* skinned = model->FindBelow<SkinnedRenderer>(Include::Everything))
      skinned->Bake(baked, SkinnedRenderer::Baked::InMetres);
  }
};

TEST_F(RefusalTest, AFileCutOffAtAnyLengthIsRefusedEvenWhenItsHeadersAgree) {
  const Bytes whole = *flag.Pack();
  // The binary data follows the header of 12 bytes, the JSON chunk's header of 8, the JSON, whose
  // length stands at byte 12, and 8 more for the header of the binary chunk.
  const std::size_t binaryStart = 28 + ReadLittle<std::uint32_t>(whole, 12);
  std::vector<Bytes> files;
  for (std::size_t length = 0; length < binaryStart + flag.binary.size(); ++length) {
    Bytes cut(whole.begin(), whole.begin() + length);
    files.push_back(cut);
    // Below 20 bytes the length fields are not complete. From there on a cut is tried as it is,
    // with the total length corrected, and with the length of the chunk it falls into corrected
    // too. With 1000 bytes of JSON, binaryStart is 1028: a cut at 520 claims 500 bytes of JSON,
    // one at 1100 claims 72 bytes of binary data.
    if (length < 20) continue;
    WriteLittle<std::uint32_t>(cut, 8, length);
    files.push_back(cut);
    if (length >= binaryStart) WriteLittle<std::uint32_t>(cut, binaryStart - 8, length - binaryStart);
    if (length < binaryStart - 8) WriteLittle<std::uint32_t>(cut, 12, length - 20);
    files.push_back(cut);
  }
  EXPECT_THAT(ProblemsOf(files), testing::Each(testing::Ne("")));
}

TEST_F(RefusalTest, EachLieHasItsMessage) {
  // Each case replaces one piece of the JSON and names a part of the expected message. Several
  // numbers are chosen to wrap round in 32 bits, such as an offset of 4294967290, where adding the
  // length would give a small end that seems to fit.
  const struct {
    const char *from, *to, *problem;
  } cases[] = {
      {R"("version":"2.0")", R"("version":"1.0")", "not of version 2.0"},
      {R"("scene":0)", R"("extensionsRequired":["EXT_other"])", "unknown extension EXT_other"},
      {R"("scene":0)", R"("scene":1)", "scene: index 1 points outside a list of 1"},
      {R"("buffers":[{)", R"("buffers":[{"uri":"/etc/passwd",)", "buffers[0] lies outside the file"},
      {R"("buffers":[{"byteLength":)", R"("buffers":[{"byteLength":1)", "buffers[0] says that it has"},
      {R"("bufferView":3,)", R"("uri":"../flag.png",)", "images[0]: The picture lies outside the file"},
      {R"("bufferView":3,)", R"("uri":"data:image/png;base64,???",)", "images[0]: "},
      {R"("bufferView":3,)", R"("bufferView":2,)", "images[0]: A picture is neither PNG nor JPEG"},
      {R"("byteOffset":208)", R"("byteOffset":4294967290)", "bufferViews[1] ends after its buffer"},
      {R"("byteOffset":208)", R"("byteOffset":-4)", "bufferViews[1].byteOffset: -4 is no count"},
      {R"("byteStride":52)", R"("byteStride":8)", "accessors[0] has elements that are longer"},
      {R"("byteOffset":48)", R"("byteOffset":49)", "accessors[5] ends after its buffer view"},
      {R"("count":6)", R"("count":2147483654)", "accessors[6] ends after its buffer view"},  // 12 bytes, in 32 bits
      {R"("count":6)", R"("count":5)", "meshes[0] ends within a triangle"},
      {R"("count":4)", R"("count":3)", "meshes[0] has an index that names no vertex"},
      {R"("count":4,"type":"VEC2")", R"("count":3,"type":"VEC2")", "meshes[0] has attributes of different lengths"},
      {R"("count":2,"type":"MAT4")", R"("count":1,"type":"MAT4")", "fewer bind poses than joints"},
      {R"({"bufferView":1,"componentType":5123,"count":6)", R"({"componentType":5123,"count":3000000000)", "far more"},
      {R"({"bufferView":0,"byteOffset":0,)", R"({"sparse":{"count":1,"values":{"bufferView":2},
          "indices":{"bufferView":0,"byteOffset":46,"componentType":5121}},)",
       "replaces an element that it does not"},
      {R"("POSITION":0)", R"("POSITION":3)", "accessors[3], for vertices, has the wrong type"},
      {R"("POSITION":0)", R"("POSITION":13)", "meshes[0].primitives[0].attributes.POSITION: index 13"},
      {R"("indices":6)", R"("indices":8)", "has the wrong component type"},
      {R"("joints":[0,1])", R"("joints":[0])", "a weight that names no joint"},
      {R"("joints":[0,1])", R"("joints":[0,3])", "skins[0].joints: index 3"},
      {R"("name":"tip")", R"("children":[0])", "stands below itself"},
      {R"("name":"flag")", R"("children":[1])", "nodes[1] has two parents"},
      {R"("name":"tip")", R"("name":7)", "nodes[1].name: "},
      {R"("translation":[3,0,0])", R"("translation":[3,0])", "3 numbers are expected"},
      {R"("translation":[3,0,0])", R"("translation":[3,0,1e60])", "nodes[1]"},
      {R"("output":9)", R"("output":12)", "has not one value for each time"},
      {R"("byteOffset":128)", R"("byteOffset":136)", "out of order"},
  };
  // The unchanged flag must load, or the refusals below would prove nothing about their changes.
  EXPECT_EQ(ProblemOf(flag.Pack()), "");
  EXPECT_EQ(ProblemOf(flag.With(R"("indices":6)", R"("indices":6,"targets":[{"POSITION":0}])").Pack()), "");
  for (const auto& [from, to, problem] : cases) EXPECT_THAT(ProblemOf(flag.With(from, to).Pack()), HasSubstr(problem));
  EXPECT_THAT(ProblemOf(nullptr), HasSubstr("too short"));
}

TEST_F(RefusalTest, MeshesThatShareTheirVerticesDoNotMultiplyThem) {
  // Each triangle has a mesh of its own, and each of those a twin in another material.
  constexpr std::uint32_t Triangles = 2000, Vertices = 3 * Triangles;
  // Each vertex takes 16 bytes: 12 for its position, of which only x is written, and 4 for its
  // index. The indices follow all the positions, from byte 72000 on.
  GlbFile file{"", Bytes(Vertices * 16)};
  std::vector<std::string> meshes, accessors;
  for (std::uint32_t i = 0; i < Vertices; ++i) {
    WriteLittle(file.binary, i * 12, float(i));
    WriteLittle(file.binary, Vertices * 12 + i * 4, i);
  }
  for (std::uint32_t i = 0; i < Triangles; ++i) {
    accessors.push_back(Concat(R"({"bufferView":0,"componentType":5125,"count":3,"type":"SCALAR","byteOffset":)",
                               Vertices * 12 + i * 12, "}"));
    // Triangle i becomes meshes 2i and 2i + 1, which differ in their material. Accessor 0 holds
    // the positions, so the triangle's indices are in accessor i + 1.
    for (const int material : {0, 1})
      meshes.push_back(Concat(R"({"primitives":[{"attributes":{"POSITION":0,"NORMAL":0},"indices":)", i + 1,
                              R"(,"material":)", material, "}]}"));
  }
  file.json = Concat(
      R"({"asset":{"version":"2.0"},"materials":[{"name":"a"},{"name":"b"}],"nodes":[{"name":"last","mesh":3999}],"meshes":[)",
      Join(meshes, ","), R"(],"accessors":[{"bufferView":0,"componentType":5126,"type":"VEC3","count":)", Vertices,
      "},", Join(accessors, ","),
      R"(],"bufferViews":[{"buffer":0,"byteLength":96000}],"buffers":[{"byteLength":96000}]})");
  const auto& renderer = *Open(file.Pack()).FindBelow<MeshRenderer>(Include::Everything);
  EXPECT_EQ(renderer.materials.at(0)->name, "b");
  // Mesh 3999 is the second twin of the last triangle, and must share its vertices with the first,
  // mesh 3998. It keeps the 3 vertices it uses; if all 4000 meshes held the whole 6000, there
  // would be 24 million.
  EXPECT_EQ(renderer.mesh, import->MeshesOf(3998).at(0));
  std::vector<Vec3> points;
  renderer.mesh->Data()->Read(Attribute::Position, points);
  EXPECT_THAT(points, testing::ElementsAre(Vec3(-5997, 0, 0), Vec3(-5998, 0, 0), Vec3(-5999, 0, 0)));
  EXPECT_THAT(renderer.mesh->Data()->indices, testing::ElementsAre(0, 2, 1));
}

TEST_F(RefusalTest, ATreeTooDeepForTheStackIsRefused) {
  GlbFile file{R"({"asset":{"version":"2.0"},"nodes":[)"};
  // Each node is the parent of the next, so all indices are valid and nothing but the depth of
  // 20000 can be refused.
  for (int node = 1; node < 20000; ++node) file.json += Concat(R"({"children":[)", node, "]},");
  file.json += "{}]}";
  EXPECT_THAT(ProblemOf(file.Pack()), HasSubstr("too deep"));
}

// A PNG file whose header claims a square of one colour. It is just long enough for such a picture.
Bytes PngOfNothing(int side) {
  Bytes file = FlagPicture();
  // Width and height stand at bytes 16 and 20, highest byte first: 8192 is written as 0, 0, 32, 0.
  for (const int at : {16, 20})
    for (int byte = 0; byte < 4; ++byte) file[at + byte] = Byte(side >> (24 - 8 * byte));
  // Deflate shrinks data to 1/1032 at best, and one bit for each pixel is the least a picture can
  // have. A side of 8192 thus gives 67108864 / 8256 + 1 = 8129 bytes. A shorter file could be
  // refused by its length alone.
  file.resize(std::size_t(side) * side / (1032 * 8) + 1);
  return file;
}

TEST_F(RefusalTest, APictureOfNothingIsRefusedBeforeItIsDecoded) {
  const std::string picture = Concat(R"("uri":")", DataUri(PngOfNothing(8192)), R"(",)");
  EXPECT_THAT(ProblemOf(flag.With(R"("bufferView":3,)", picture).Pack()),
              HasSubstr("images[0]: The file unpacks to far more than it holds"));

  // Several pictures share the allowance of one.
  Allowance allowance(0);
  const auto problem = [&, file = PngOfNothing(3000)] {
    return support::Thrown([&] { DecodePicture(file, LargestBitmapSide, allowance); });
  };
  // The first file gets past the check of its size and fails in decoding. It has used up the
  // allowance all the same, so the same file is stopped earlier the second time.
  EXPECT_THAT(problem(), HasSubstr("broken"));
  EXPECT_THAT(problem(), HasSubstr("far more"));
}

// A grey square. In each pass there is a scan for every frequency, which says that the picture has nothing of it.
Bytes JpegInScans(int passes) {
  Bytes file = {0xff, 0xd8, 0xff, 0xdb, 0, 67, 0};
  const auto append = [&file](std::initializer_list<int> bytes) {
    file.insert(file.end(), bytes.begin(), bytes.end());
  };
  file.resize(file.size() + 64, 1);
  append({0xff, 0xc2, 0, 11, 8, 0, 8, 0, 8, 1, 1, 0x11, 0});
  for (const int table : {0x00, 0x10})
    append({0xff, 0xc4, 0, 20, table, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  const auto scan = [&](int frequency, int precision) {
    append({0xff, 0xda, 0, 8, 1, 1, 0, frequency, frequency, precision, 0x7f});
  };
  // Frequency 0 has to come before the others. One pass makes 1 + 63 = 64 scans, two make 127.
  // With two passes the first leaves out the lowest bit, precision 1, and the second adds it, 1 <<
  // 4 | 0 = 16.
  scan(0, 0);
  for (int pass = 1; pass <= passes; ++pass)
    for (int frequency = 1; frequency < 64; ++frequency)
      scan(frequency, pass == 1 ? passes - 1 : (passes - pass + 1) << 4 | (passes - pass));
  append({0xff, 0xd9});
  return file;
}

TEST_F(RefusalTest, AJpegMayComeInScansButNotInAnyNumber) {
  Allowance allowance(0);
  const Bitmap grey = DecodePicture(JpegInScans(1), LargestBitmapSide, allowance);
  // A picture without any frequency is the middle grey.
  EXPECT_THAT(PixelAt(grey, 3, 3), IsAbout({128, 128, 128}));
  EXPECT_THAT(support::Thrown([&] { DecodePicture(JpegInScans(2), LargestBitmapSide, allowance); }),
              HasSubstr("too many scans"));
}

// In the next two tests, the sanitizers detect the faults.
TEST_F(RefusalTest, AnyNumberOfTheTextMayBeReplaced) {
  std::vector<Bytes> files;
  constexpr const char* Digits = "0123456789";
  // Takes each run of digits in turn, also within names: 2.5 has two runs, and the 0 of TEXCOORD_0
  // is one as well. The search goes on behind the run in the unchanged text.
  for (std::size_t at = 0, end = 0; (at = flag.json.find_first_of(Digits, end)) != flag.json.npos;) {
    end = flag.json.find_first_not_of(Digits, at);
    for (const char* other :
         {"0", "1", "2", "3", "7", "13", "-1", "5125", "2147483648", "4294967295", "3e38", "null", "[]"}) {
      GlbFile changed = flag;
      changed.json.replace(at, end - at, other);
      files.push_back(*changed.Pack());
    }
  }
  const std::vector<std::string> problems = ProblemsOf(files);
  // Both outcomes must occur. If no file loaded, the changed numbers would not reach the posing
  // and skinning in Use.
  EXPECT_THAT(problems, testing::AllOf(testing::Contains(""), testing::Contains(testing::Ne(""))));
  log.Clear();  // the scene warns of poses that overflow
}

TEST_F(RefusalTest, AnyBytesOfTheFileMayBeChanged) {
  const Bytes whole = *flag.Pack();
  // A fixed seed makes the same files in every run, so that a failure can be repeated.
  std::mt19937 random(1);
  std::vector<Bytes> files(3000, whole);
  for (Bytes& file : files) {
    // About half the files are changed only near their end, in the binary data. Otherwise many
    // changes would hit the JSON and be refused before a vertex is read.
    const std::size_t range = random() % 2 ? flag.binary.size() : whole.size();
    // Makes 1 to 4 changes, a third of them to 0xff. As the highest byte of a float this easily
    // gives no finite number: 1.0 is 3f800000, and ff800000 is minus infinity.
    for (int changes = 1 + random() % 4; changes > 0; --changes)
      file[whole.size() - 1 - random() % range] = random() % 3 ? random() : 0xff;
  }
  EXPECT_THAT(ProblemsOf(files), testing::AllOf(testing::Contains(""), testing::Contains(HasSubstr("not finite"))));
  log.Clear();
}

}  // namespace
}  // namespace engine::gltf
