#include "actors/portrait_studio.h"

#include <algorithm>
#include <vector>

#include "engine/engine.h"
#include "engine/render/drawing_settings.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"

namespace orvessa {
namespace {

constexpr float Aspect = float(PortraitStudio::Width) / PortraitStudio::Height;
constexpr float SmallestHalfHeight = 0.1f;
constexpr int FaintestAlpha = 8;
constexpr float LeastRefit = 0.75f, MostRefit = 1.5f;
// A correction below this share of the picture would only be seen as a twitch.
constexpr float RefitTolerance = 0.03f;

// The harbour at the blue hour: a low, warm light from the right, the cold sky above and the dark deck below.
Surroundings EveningLight() {
  constexpr Vec3 TowardsLight{0.72f, 0.3f, -0.62f}, Sky{0.34f, 0.42f, 0.5f}, Deck{0.2f, 0.17f, 0.16f};
  Surroundings light;
  light.sun.color = {1, 0.82f, 0.68f};
  light.sun.intensity = 1.1f;
  light.sun.rotation = LookAlong(-TowardsLight);
  light.probe[0] = (Sky + Deck) / 2.0f;
  light.probe[1] = (Sky - Deck) / 2.0f;
  return light;
}

// The world bounds of a skinned renderer cover every pose, and are too wide for framing.
Bounds ShapeOf(const Renderer& renderer) {
  const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&renderer);
  return skinned ? skinned->PosedBounds() : renderer.WorldBounds();
}

}  // namespace

PortraitStudio::PortraitStudio(Engine& engine)
    : picture(RenderTexture::Create({.name = "CharacterPortrait", .width = Width, .height = Height})),
      stand(&SceneObject::Create("CharacterPortraitCamera")),
      camera(stand->Add<Camera>()) {
  camera->SetEnabled(false);
  camera->target = picture;
  camera->layers = 1u << Layer;
  camera->clear = Vec4(0);
  camera->halfHeight = 1;
  camera->shadows = camera->picture = false;
  camera->surroundings = std::make_shared<const Surroundings>(EveningLight());
  if (engine.scene.mainCamera) engine.scene.mainCamera->layers &= ~camera->layers;
}

void PortraitStudio::SetDrawing(bool drawing) {
  if (camera) camera->SetEnabled(drawing);
}

void PortraitStudio::Rest() {
  SetDrawing(false);
  if (picture) picture->ReleaseContents();
}

bool PortraitStudio::Frame(const SceneObject& body) {
  std::vector<Renderer*> renderers;
  body.Collect(renderers, Include::ActiveOnly);
  std::optional<Bounds> whole;
  for (const Renderer* renderer : renderers) {
    if (!renderer->IsEnabled()) continue;
    const Bounds shape = ShapeOf(*renderer);
    if (!whole) whole = shape;
    whole->Add(shape);
  }
  if (!whole) return false;

  // The body stays in the centre and turns about itself, however far a weapon sticks out on one side.
  const float aside = body.Position().x - whole->center.x;
  whole->center.x += aside;
  whole->extents.x += std::abs(aside);
  // Depth counts as width: the player may turn the body.
  const Vec3 half = whole->extents;
  const float height = 2 * half.y;
  camera->halfHeight =
      std::max({half.y / FilledShare, std::max(half.x, half.z) / Aspect / FilledWidth, SmallestHalfHeight});
  camera->nearPlane = 0.05f;
  camera->farPlane = std::max(5 * height, 12.0f);
  const Vec3 back(0, 0.05f * height, -std::max(2 * height, 3.0f));
  stand->SetPosition(whole->center + back);
  stand->SetRotation(LookAlong(-back));
  return true;
}

void PortraitStudio::Refit(Rect covered) {
  const float offset = covered.Center().y - 0.5f, width = 2 * std::max(0.5f - covered.x, covered.MaxX() - 0.5f);
  const float factor = std::clamp(std::max(width / FilledWidth, covered.height / FilledShare), LeastRefit, MostRefit);
  if (std::max(std::abs(offset), std::abs(factor - 1)) < RefitTolerance) return;
  const float height = 2 * *camera->halfHeight;
  stand->SetPosition(stand->Position() + stand->Up() * offset * height);
  *camera->halfHeight *= factor;
}

std::optional<Rect> PortraitStudio::CoveredArea(ByteSpan rgba) {
  int left = Width, right = -1, bottom = Height, top = -1;
  for (int pixel = 0; pixel < std::ssize(rgba) / 4; ++pixel) {
    if (rgba[4 * pixel + 3] <= FaintestAlpha) continue;
    left = std::min(left, pixel % Width);
    right = std::max(right, pixel % Width);
    bottom = std::min(bottom, pixel / Width);
    top = pixel / Width;
  }
  if (bottom >= top) return std::nullopt;
  return Rect{float(left) / Width, float(bottom) / Height, float(right - left + 1) / Width,
              float(top - bottom + 1) / Height};
}

}  // namespace orvessa
