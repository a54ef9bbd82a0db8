/*
 * Builds small scenes, draws them and reads back pixels. The material helpers keep what they
 * create in `held`, which the destructor empties before it checks the log and OpenGL. Shoot runs a
 * frame and stores the picture, and At reads from that stored picture, so a change to the scene
 * shows only after the next Shoot.
 */
#include "support/engine/drawing_fixture.h"

#include <GLES3/gl32.h>

namespace engine {

DrawingFixture::DrawingFixture(const EngineOptions& options) : EngineFixture(options) {}

DrawingFixture::~DrawingFixture() {
  // Released first, so that trouble caused by the release itself is still caught by the checks
  // below. The engine lives on until the base class is destroyed.
  held.clear();
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
  // Without graphics there is no OpenGL context to ask.
  if (engine.options.graphics != Graphics::None) EXPECT_EQ(glGetError(), GLenum{GL_NO_ERROR});
}

Material& DrawingFixture::Unlit(Vec4 color) {
  Material& material = Hold(Material::Create(*engine.resources.ShaderAt("Engine/Unlit"), "unlit"));
  material.values.Set(BaseColor, color);
  return material;
}

Material& DrawingFixture::Blended(Vec4 color) {
  Material& material = Unlit(color);
  material.values.Set(PropertyId("_SrcBlend"), 5);
  material.values.Set(PropertyId("_DstBlend"), 10);
  material.values.Set(PropertyId("_ZWrite"), 0);
  material.SetQueue(BlendedQueue);
  return material;
}

Material& DrawingFixture::Lit(Vec4 color) {
  Material& material = Unlit(color);
  material.Use(*engine.resources.ShaderAt("Engine/Lit"));
  return material;
}

// The snippets need no final semicolon. `v` starts at zero and carries values from the vertex code
// to the fragment code, which has to set `color`.
Material& DrawingFixture::FromCode(const std::string& declarations, const std::string& vertex,
                                   const std::string& fragment) {
  const std::string text =
      "shader Test\n" + declarations + "\n--- vertex\nout vec4 v;\nvoid main() { v = vec4(0.0); " + vertex +
      "; gl_Position = ClipPosition(); }\n--- fragment\nin vec4 v; out vec4 color;\nvoid main() { " + fragment +
      "; }\n";
  return Hold(Material::Create(Hold(Shader::FromText(text, "test.shader")), "test"));
}

// Half a height of 4.5 m makes 9 m on 180 pixels, which is 20 pixels per metre. This also runs
// while the members are being initialized, so it must not touch those declared after `camera`.
Camera& DrawingFixture::AddCamera() {
  auto& added = SceneObject::Create("camera").Add<Camera>();
  added.Owner().SetPosition({0, 0, -10});
  added.halfHeight = 4.5f;
  return added;
}

MeshRenderer& DrawingFixture::Show(Mesh& mesh, Material& material, const Pose& pose) {
  auto& renderer = SceneObject::Create("thing").Add<MeshRenderer>();
  renderer.Owner().SetLocal(pose);
  renderer.mesh = mesh;
  renderer.materials = {material};
  return renderer;
}

// The reference is to the stored shot, so the next call overwrites what it shows.
const Bitmap& DrawingFixture::Shoot() {
  Step();
  return shot = ScreenBitmap();
}

Pixel DrawingFixture::At(float x, float y) const {
  constexpr float PixelsPerMetre = 20;
  // Rows count downwards while y points up, hence the minus. On 320 x 180 pixels, (1, 2) is column
  // 160 + 20 = 180 and row 90 - 40 = 50.
  return PixelAt(shot, shot.width / 2 + static_cast<int>(x * PixelsPerMetre),
                 shot.height / 2 - static_cast<int>(y * PixelsPerMetre));
}

double DrawingFixture::Counted(std::string_view name) const {
  for (const Counter& counter : drawing.statistics.Counters())
    if (counter.name == name) return counter.value;
  // An unknown name throws, so that a misspelt counter cannot pass for zero.
  throw KeyNotFoundError("Not counted: " + std::string(name));
}

}  // namespace engine
