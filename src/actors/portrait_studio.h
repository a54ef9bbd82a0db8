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
  // Shares of the picture's height and width that the body may fill; the first limit that is reached applies.
  static constexpr float FilledShare = 0.82f, FilledWidth = 0.97f;

  explicit PortraitStudio(Engine& engine);

  Ref<RenderTexture> Picture() const { return picture; }
  void SetDrawing(bool drawing);
  // Stops drawing and gives the picture's memory back.
  void Rest();

  // Centres the body in its current pose. Returns false when nothing would be visible.
  bool Frame(const SceneObject& body);
  // Corrects the framing by CoveredArea, since a body may look smaller than its shape where parts are cut out.
  void Refit(Rect covered);
  // Returns the rectangle around the opaque pixels of a picture, as shares of its size from the bottom left. Any
  // thread.
  static std::optional<Rect> CoveredArea(ByteSpan rgba);

 private:
  Owned<RenderTexture> picture;
  Owned<SceneObject> stand;
  Ref<Camera> camera;
};

}  // namespace orvessa
