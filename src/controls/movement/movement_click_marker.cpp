/*
 * Builds the marker for a movement target from flat quads and animates it by time. The constructor
 * makes the symbol, and the halo and beam if their shader exists, as children of one root object.
 * Show records the place and the start, and Observe then decides with each call whether to hide
 * the marker or to pass on to Animate. Animate works out size, colour and turn from the age alone,
 * so the pace does not depend on how often it is called.
 */
#include "controls/movement/movement_click_marker.h"

#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/render/shader.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "engine/scene/scene.h"
#include "settings/controls/movement_click_settings.h"
#include "world/obstruction/joystick_walk.h"

namespace orvessa {
namespace {

using Settings = MovementClickSettings;

constexpr double MaxLifetimeSeconds = 120, StartGraceSeconds = 2, StopGraceSeconds = 0.75;
constexpr float ArrivalRadius = 0.18f, ArrivalHeight = 1.5f;
constexpr float SurfaceOffset = 0.025f, Diameter = 0.5f, HaloScale = 2.2f, BeamHeight = 1.6f, BeamWidth = 0.7f;
constexpr float SpinDegreesPerSecond = 40, WavePeriod = 1.2f;
constexpr float GrowSeconds = 0.12f, FadeSeconds = 0.2f, RiseSeconds = 0.25f;
constexpr float NearDistance = 14, LargestScale = 3, SymbolTint = 0.65f;
constexpr int WorldEntityLayer = 29;

const PropertyId BaseColor("_BaseColor"), Phase("_Phase"), IsBeam("_Beam"), BaseMap("_BaseMap"),
    UseTexture("_UseTexture");

// The four corners must come in the order of the texture coordinates (0,0), (0,1), (1,1), (1,0).
// The two triangles share the edge from the first corner to the third.
Owned<Mesh> Quad(std::string name, std::vector<Vec3> corners) {
  MeshData data{.name = std::move(name)};
  data.Write(Attribute::Position, corners);
  data.Write(Attribute::Uv0, std::vector<Vec2>{{0, 0}, {0, 1}, {1, 1}, {1, 0}});
  data.AddPart(std::array<std::uint32_t, 6>{0, 1, 2, 0, 2, 3});
  data.FitBounds();
  return Mesh::Create(std::move(data), /*keepData=*/false);
}

}  // namespace

// Each piece gets a material of its own, so that pieces which share a mesh or a shader can still
// have different colours.
MovementClickMarker::Piece MovementClickMarker::MakePiece(SceneObject& object, Mesh& mesh, Shader& shader,
                                                          std::string name) {
  Piece piece{Material::Create(shader, std::move(name)), object.Add<MeshRenderer>()};
  object.SetLayer(WorldEntityLayer);
  piece.renderer->mesh = mesh;
  piece.renderer->materials = {piece.material};
  piece.renderer->castsShadows = piece.renderer->receivesShadows = false;
  return piece;
}

MovementClickMarker::MovementClickMarker(Engine& engine)
    : engine(engine), root(SceneObject::Create("MovementClickMarker")) {
  // Comes first, so that the early returns below leave a hidden marker.
  Hide();
  Shader* shader = engine.resources.ShaderAt("Mobile/MovementClickMarker");
  if (!shader) {
    LogWarning("OVMoveClick marker shader is missing or unsupported");
    return;
  }
  Texture* sprite = engine.resources.Picture("Mobile/MovementClickSprite");
  if (!sprite) LogWarning("OVMoveClick native sprite is missing; showing the destination ring");
  mesh = Quad("Movement click quad", {{-0.5f, 0, -0.5f}, {-0.5f, 0, 0.5f}, {0.5f, 0, 0.5f}, {0.5f, 0, -0.5f}});
  symbol = MakePiece(*root, *mesh, *shader, "Movement click sprite");
  symbol.material->values.Set(BaseMap, sprite);
  symbol.material->values.Set(UseTexture, sprite ? 1.f : 0.f);

  Shader* glow = engine.resources.ShaderAt("Mobile/MovementClickGlow");
  // Without the glow the symbol still works alone: Animate stops before the halo and beam if the
  // halo has no renderer.
  if (!glow) {
    LogWarning("OVMoveClick glow shader is missing or unsupported");
    return;
  }
  halo = MakePiece(SceneObject::Create("Halo", root.Get()), *mesh, *glow, "Movement click halo");
  halo.material->SetQueue(BlendedQueue - 1);
  halo.renderer->Owner().SetLocalScale({HaloScale, 1, HaloScale});
  beamMesh = Quad("Movement click beam", {{-0.5f, 0, 0}, {-0.5f, 1, 0}, {0.5f, 1, 0}, {0.5f, 0, 0}});
  beamMesh->bounds = {{0, 0.5f, 0}, Vec3(0.5f)};  // its shader turns it to the camera
  beam = MakePiece(SceneObject::Create("Beam", root.Get()), *beamMesh, *glow, "Movement click beam");
  beam.material->SetQueue(BlendedQueue + 1);
  beam.material->values.Set(IsBeam, 1.f);
}

void MovementClickMarker::Show(Vec3 point, Vec3 surfaceNormal, double now) {
  if (!symbol.renderer) return;
  destination = point;
  normal = surfaceNormal;
  started = lastMoving = now;
  root->SetActive(true);
  Animate(now);
}

// A character that never starts is given two seconds, although it has stood for 0.75 s long
// before. One that walks until second 5 and then stops short loses its marker at 5.75. Animate
// does not activate the root, so a hidden marker stays hidden until the next Show.
void MovementClickMarker::Observe(Vec3 playerPosition, bool playerMoving, double now) {
  if (playerMoving) lastMoving = now;
  const Vec3 left = destination - playerPosition;
  const bool arrived = Flat(left) <= ArrivalRadius && std::abs(left.y) <= ArrivalHeight;
  const bool stands = now - started >= StartGraceSeconds && now - lastMoving >= StopGraceSeconds;
  arrived || stands || now - started >= MaxLifetimeSeconds || !Settings::enabled() ? Hide() : Animate(now);
}

void MovementClickMarker::Animate(double now) {
  const float age = float(now - started);
  // Rises evenly from `from` to 1 and then stays there: risen(0.84, 0.12) gives 0.92 at an age of
  // 0.06 s.
  const auto risen = [age](float from, float seconds) { return glm::mix(from, 1.f, Clamp(age / seconds, 0, 1)); };
  const Camera* view = Settings::distanceScale() ? engine.scene.mainCamera.Get() : nullptr;
  // Makes up for the distance to the camera: the factor is 1 up to 14, 2 at 28, and 3 from 42 on.
  const float far =
      view ? Clamp(glm::distance(view->Owner().Position(), destination) / NearDistance, 1, LargestScale) : 1;
  const float size = far * risen(0.84f, GrowSeconds) * Diameter * Settings::size();
  const Quat spin = TurnAbout({0, 1, 0}, Settings::spin() ? SpinDegreesPerSecond * age : 0);
  // The spin is applied before the tilt, so the symbol turns within the plane of the slope. The
  // small offset along the normal keeps it from lying exactly in the surface.
  root->SetLocal({destination + normal * SurfaceOffset, TurnFromTo({0, 1, 0}, normal) * spin, {size, 1, size}});

  const float fade = risen(0, FadeSeconds);
  Color glow = Settings::GlowColor();
  const Vec3 tint = glm::mix(Vec3(1), Vec3(glow.r, glow.g, glow.b), Settings::tintSymbol() ? SymbolTint : 0);
  symbol.material->values.Set(BaseColor, Color{tint.r, tint.g, tint.b, fade});
  if (!halo.renderer) return;

  // The pulse runs between 0.5 and 1 times the brightness, and starts at 0.75.
  glow.a = fade * (0.75f + 0.25f * std::sin(4 * age)) * Settings::brightness();
  halo.renderer->SetEnabled(Settings::halo());
  halo.material->values.Set(BaseColor, glow);
  halo.material->values.Set(Phase, glm::fract(age / WavePeriod));
  beam.renderer->SetEnabled(Settings::beam());
  beam.material->values.Set(BaseColor, glow);
  // The root scales only x and z by `size`, so the height has to take in the distance factor here.
  beam.renderer->Owner().SetLocalScale(
      {BeamWidth, risen(0.3f, RiseSeconds) * far * Settings::beamHeight() * BeamHeight, 1});
}

}  // namespace orvessa
