#include "world/sky/still_evening.h"

#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

// 28 degrees high in the south-west. The shadows of the land are baked for it.
constexpr Vec3 TowardsSun{0.5676f, 0.4695f, 0.6764f};
constexpr Vec3 Sunlight{2.2f, 1.65f, 1.05f}, SkyLight{0.31f, 0.42f, 0.52f}, GroundLight{0.26f, 0.2f, 0.15f};
// What sunlit walls and ground throw back onto the sides that the sun does not reach.
constexpr Vec3 ThrownBack{0.1f, 0.05f, 0.01f};

Color Shown(std::string_view text) { return ParseColor(text).value(); }

}  // namespace

StillEvening::StillEvening(Engine& engine) : drawing(engine.drawing) {
  Surroundings& around = drawing.surroundings;
  around.sun.color = ToScreen(Vec4(Sunlight / Sunlight.r, 1));
  around.sun.intensity = Sunlight.r;
  around.sun.rotation = LookAlong(-TowardsSun);
  // The last term but two is 3z² - 1 and the last x² - y²: together they are 1 - y², less a constant.
  around.probe = {(SkyLight + GroundLight) / 2.0f + ThrownBack * (2.0f / 3), (SkyLight - GroundLight) / 2.0f};
  around.probe[6] = ThrownBack / 6.0f;
  around.probe[8] = ThrownBack / 2.0f;
  around.fog = {.on = true, .color = Shown("#e3c49a"), .start = HazeBegins, .end = HazeEnds};

  drawing.globals.Set(PropertyId("_AirMiddle"), Shown("#a9b9b2"));
  drawing.globals.Set(PropertyId("_AirZenith"), Shown("#5f8496"));
  drawing.globals.Set(PropertyId("_AirGlow"), Shown("#f6c98ac8"));
  drawing.globals.Set(PropertyId("_EveningSun"), Vec4(TowardsSun, 0));
  if (Shader* shader = shading::UsableShader("Mobile/EveningSky")) sky = Material::Create(*shader, "Evening sky");
  around.sky = sky;
}

StillEvening::~StillEvening() { drawing.surroundings = {}; }

void StillEvening::Fit(Camera& camera) {
  camera.farPlane = std::min(camera.farPlane, HazeEnds);
  drawing.surroundings.fog.end = camera.farPlane;
}

}  // namespace orvessa
