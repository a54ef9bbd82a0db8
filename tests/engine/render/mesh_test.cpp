/*
 * Takes mesh data from memory to the GPU and back: built, checked, written in several number
 * formats, drawn, changed in place, dropped and restored. The first two tests work on MeshData
 * alone. The others turn it into a Mesh, let the fixture draw it with Shoot and compare single
 * pixels through At. SkinnedQuad is the sound mesh that the first test spoils in one place at a
 * time.
 */
#include "engine/render/mesh_memory.h"
#include "support/engine/drawing_fixture.h"

namespace engine {
namespace {

using MeshTest = DrawingFixture;

MeshData SkinnedQuad() {
  MeshData mesh = MeshData::Quad();
  mesh.boneCounts = {1, 1, 1, 1};
  mesh.weights = {{1, 0}, {1, 0}, {1, 1}, {1, 1}};
  mesh.bindPoses = {Mat4(1), Mat4(1)};
  return mesh;
}

TEST(MeshDataTest, CheckRefusesWhatIsOffByOne) {
  // The quad has 4 vertices, 6 indices and 2 bind poses, so index 4, bone 2 and a part that begins
  // at 1 (1 + 6 = 7) are the first values out of range. With firstIndex at ~0u, a 32-bit sum of
  // first and count would wrap to 5 and look valid. F16 can hold infinity, so Write lets it
  // through and Check has to find it.
  const std::vector<std::pair<const char*, std::function<void(MeshData&)>>> faults{
      {"index", [](MeshData& m) { m.indices[5] = 4; }},
      {"index with base vertex", [](MeshData& m) { m.parts[0].baseVertex = 1; }},
      {"part", [](MeshData& m) { m.parts[0].firstIndex = 1; }},
      {"part that wraps around", [](MeshData& m) { m.parts[0].firstIndex = ~0u; }},
      {"bone", [](MeshData& m) { m.weights[3].bone = 2; }},
      {"negative bone", [](MeshData& m) { m.weights[0].bone = -1; }},
      {"weights", [](MeshData& m) { m.boneCounts[3] = 2; }},
      {"short stream", [](MeshData& m) { m.streams[0].pop_back(); }},
      {"long stream", [](MeshData& m) { m.streams[0].push_back(0); }},
      {"stream of a field", [](MeshData& m) { m.fields[2].stream = 4; }},
      {"number", [](MeshData& m) { m.Write(Attribute::Uv0, std::vector<Vec2>(4, Vec2(0, INFINITY)), Number::F16); }},
      {"bind pose", [](MeshData& m) { m.bindPoses[1][2].y = NAN; }}};
  // The unspoiled mesh has to pass, or the throws below would prove nothing about the single
  // faults.
  EXPECT_NO_THROW(SkinnedQuad().Check());
  for (const auto& [name, spoil] : faults) {
    MeshData mesh = SkinnedQuad();
    spoil(mesh);
    EXPECT_THROW(mesh.Check(), DataError) << name;
  }
}

TEST(MeshDataTest, ShapesHaveTheirSizeAndFaceOutwards) {
  const std::pair<MeshData, Vec3> shapes[]{{MeshData::Cube(), Vec3(0.5f)},
                                           {MeshData::Sphere(), Vec3(0.5f)},
                                           {MeshData::Capsule(), {0.5f, 1, 0.5f}},
                                           {MeshData::Quad(), {0.5f, 0.5f, 0}}};
  for (const auto& [mesh, extents] : shapes) {
    mesh.Check();
    EXPECT_LT(glm::distance(mesh.bounds.extents, extents), 1e-5f) << mesh.name;
    std::vector<Vec3> points, normals;
    mesh.Read(Attribute::Position, points);
    mesh.Read(Attribute::Normal, normals);
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
      const std::uint32_t a = mesh.indices[i], b = mesh.indices[i + 1], c = mesh.indices[i + 2];
      // The cross product follows the winding, so a positive result means that winding and normal
      // agree. The small negative limit lets triangles without area through, whose cross product
      // is zero.
      ASSERT_GT(glm::dot(glm::cross(points[b] - points[a], points[c] - points[a]), normals[a]), -1e-7f) << mesh.name;
    }
  }
}

TEST_F(MeshTest, EveryAttributeAndNumberSurvivesWritingReadingAndDrawing) {
  // Times 255 these are the whole numbers 51, 102 and 204, so Unit8 holds them without loss. The
  // picture shows the same bytes, because ToLinear in the shader cancels the encoding for the
  // screen.
  const Vec4 value(0.2f, 0.4f, 0.8f, 1);
  const std::pair<Attribute, std::string> attributes[]{
      {Attribute::Normal, "Normal"}, {Attribute::Tangent, "Tangent"}, {Attribute::Color, "VertexColor"},
      {Attribute::Uv0, "Uv0"},       {Attribute::Uv1, "Uv1"},         {Attribute::Uv2, "Uv2"},
      {Attribute::Uv3, "Uv3"}};
  for (const auto& [what, name] : attributes) {
    Material& material = FromCode("", "v.xyz = " + name + ".xyz", "color = vec4(ToLinear(v.xyz), 1.0)");
    for (const Number number : {Number::F32, Number::F16, Number::Unit8, Number::Signed10}) {
      MeshData data = MeshData::Quad();
      std::vector<Vec3> positions;
      data.Read(Attribute::Position, positions);
      data.Write(what, std::vector<Vec4>(4, value), number);
      data.Write(Attribute::Position, positions, Number::F16);  // moves all attributes that follow it
      data.Check();
      std::vector<Vec4> read;
      data.Read(what, read);
      EXPECT_LT(glm::distance(read.at(3), value), 0.002f) << name;
      const Owned<Mesh> mesh = Mesh::Create(data, false);
      drawing.Add({.mesh = mesh, .material = material});
      Shoot();
      EXPECT_THAT(At(0, 0), IsAbout({51, 102, 204})) << name << ' ' << static_cast<int>(number);
    }
  }
}

TEST_F(MeshTest, ARangeIsUploadedIntoTheMiddleOfADynamicMesh) {
  const MeshData one = MeshData::Quad();
  MeshData data = MeshData::Combine(std::vector<MeshData::Placed>{
      {&one, 0, Place({{-2, 0, 0}})}, {&one, 0, Mat4(1)}, {&one, 0, Place({{2, 0, 0}, {}, {-1, 1, 1}})}});
  // Colour gets stream 2 to itself, 4 bytes for each of the 12 vertices, so it can be replaced
  // without touching positions.
  data.fields.push_back({Attribute::Color, Number::Unit8, 4, 2});
  data.streams[2].assign(12 * 4, 255);
  data.Check();
  Mesh& mesh = Hold(Mesh::Create(data, true, Mesh::Use::Dynamic));
  Material& white = Unlit(WhiteLight);
  Show(mesh, white).materials = {white, white, white};

  const Bytes red{255, 0, 0, 255, 255, 0, 0, 255, 255, 0, 0, 255, 255, 0, 0, 255};
  // The offset counts vertices: 4 skips the first quad, and 16 bytes fill vertices 4 to 7. Byte
  // 17, read below, is the green of vertex 4 (4 * 4 + 1). An offset of 9 fails because 9 + 4
  // exceeds 12, and the part fails because 15 + 6 exceeds 18 indices.
  mesh.Upload(2, 4, red);
  Shoot();
  EXPECT_THAT((std::array{At(-2, 0), At(0, 0), At(2, 0)}), testing::ElementsAre(White, Red, White));
  EXPECT_EQ(mesh.Data()->streams[2][17], 0);
  EXPECT_THROW(mesh.Upload(2, 9, red), ArgumentError);
  EXPECT_THROW(mesh.SetParts({{15, 6}}), ArgumentError);
  EXPECT_THROW(quad.SetParts({}), InvalidOperationError);

  // The first quad's 6 indices with base vertex 4 reach vertices 4 to 7, so just the middle quad
  // is drawn.
  mesh.SetParts({{0, 6, 4}});
  Shoot();
  EXPECT_THAT((std::array{At(-2, 0), At(0, 0), At(2, 0)}), testing::ElementsAre(Black, Red, Black));
}

TEST_F(MeshTest, WhatNobodyDrawsLeavesTheGpuAndTheNextDrawBringsItBack) {
  MeshRenderer& square = Show(Hold(Mesh::Create(MeshData::Cube(), true)), Unlit(RedLight));
  MeshRenderer& other = Show(Hold(Mesh::Create(MeshData::Cube(), true)), Unlit(GreenLight), {{3, 0, 0}});
  Shoot();
  const double whole = Counted("Meshes");
  LeaveGpuWhenIdle(*square.mesh);
  LeaveGpuWhenIdle(*other.mesh);
  square.SetEnabled(false);
  StepUntil([&] { return Counted("Meshes") < whole; });
  Shoot();
  EXPECT_THAT((std::array{At(0, 0), At(3, 0)}), testing::ElementsAre(Black, Green));
  // The second round shows that a mesh which came back can leave again.
  for (int round = 0; round < 2; ++round) {
    square.SetEnabled(true);
    Shoot();
    EXPECT_EQ(At(0, 0), Red);
    EXPECT_EQ(Counted("Meshes"), whole);
    square.SetEnabled(false);
    StepUntil([&] { return Counted("Meshes") < whole; });
  }
  // The mesh is off the GPU at this point, so its data must reach the GPU again before the last
  // copy goes.
  square.mesh->DropData();
  square.SetEnabled(true);
  Shoot();
  EXPECT_EQ(At(0, 0), Red);
}

TEST_F(MeshTest, IndicesBeyondSixteenBitsAreDrawn) {
  // The triangle uses indices 65534, 65535 and 65536, and the last no longer fits into 16 bits.
  constexpr std::uint32_t First = 65534;
  std::vector<Vec3> points(First);
  points.insert(points.end(), {{-1, -1, 0}, {0, 1, 0}, {1, -1, 0}});
  MeshData data;
  data.Write(Attribute::Position, points);
  data.AddPart(std::array{First, First + 1, First + 2});
  data.FitBounds();
  Show(Hold(Mesh::Create(data, false)), Unlit(RedLight));
  Shoot();
  EXPECT_EQ(At(0, 0.5f), Red);
}

}  // namespace
}  // namespace engine
