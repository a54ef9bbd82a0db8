#pragma once

#include <optional>

#include "engine/math.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// A camera with a light of its own, which draws one layer into a transparent texture. It sees from the front, along +z.
class PortraitStudio {
 public:
  static constexpr int Layer = 30;
  static constexpr int Width = 768, Height = 1024;
  // Of the picture's height and of its width; the one that is reached first holds.
  static constexpr float FilledShare = 0.82f, FilledWidth = 0.97f;

  explicit PortraitStudio(Engine& engine);

  Ref<RenderTexture> Picture() const { return picture; }
  void SetDrawing(bool drawing);
  // Stops drawing and gives the picture's memory back.
  void Rest();

  // Puts the body, as it is posed now, in the middle. False when nothing of it would be drawn.
  bool Frame(const SceneObject& body);
  // The shape may promise more than is seen, where parts are cut out. This corrects the framing by CoveredArea.
  void Refit(Rect covered);
  // Around the pixels of a picture that are not transparent, in shares of it from the bottom left. Any thread.
  static std::optional<Rect> CoveredArea(ByteSpan rgba);

 private:
  Owned<RenderTexture> picture;
  Owned<SceneObject> stand;
  Ref<Camera> camera;
};

}  // namespace orvessa
