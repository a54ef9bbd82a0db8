#pragma once

#include <string>
#include <vector>

#include "engine/render/canvas.h"
#include "engine/render/display.h"
#include "engine/render/drawing.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/pictures.h"
#include "support/log_lines.h"

namespace engine {

constexpr Pixel Black{0, 0, 0}, White{255, 255, 255}, Red{255, 0, 0}, Green{0, 255, 0}, Blue{0, 0, 255};
inline const Vec4 RedLight(1, 0, 0, 1), GreenLight(0, 1, 0, 1), BlueLight(0, 0, 1, 1), WhiteLight(1);
inline const PropertyId BaseColor("_BaseColor"), BaseMap("_BaseMap");

// Draws with a camera without perspective that looks from z = -10 at the origin, which is in the middle of the screen.
// One metre is 20 pixels. A case fails when it leaves an OpenGL error, or an error in the log.
class DrawingFixture : public EngineFixture {
 protected:
  explicit DrawingFixture(const EngineOptions& options = Pictures);
  ~DrawingFixture() override;

  template <class T>
  T& Hold(Owned<T> object) {
    T& kept = *object;
    held.push_back(std::move(object));
    return kept;
  }
  Material& Unlit(Vec4 color);
  Material& Blended(Vec4 color);
  Material& Lit(Vec4 color);
  Material& FromCode(const std::string& declarations, const std::string& vertex, const std::string& fragment);
  Camera& AddCamera();
  MeshRenderer& Show(Mesh& mesh, Material& material, const Pose& pose = {});
  MeshRenderer& Square(Vec4 color, Vec3 position = {}) { return Show(quad, Unlit(color), {position}); }

  const Bitmap& Shoot();             // draws a frame
  Pixel At(float x, float y) const;  // a pixel of the last shot; x and y in metres
  double Counted(std::string_view counter) const;

  support::LogLines log;
  std::vector<Owned<Object>> held;
  Drawing& drawing = engine.drawing;
  Camera& camera = AddCamera();
  Mesh& quad = Hold(Mesh::Create(MeshData::Quad(), true));
  Bitmap shot;
};

}  // namespace engine
