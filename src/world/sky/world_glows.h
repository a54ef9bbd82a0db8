#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "engine/render/drawing.h"
#include "engine/render/render_texture.h"
#include "runtime/task.h"
#include "world/sky/air_layer.h"

namespace orvessa {

// Soft halos around bright effects. Emitters offer glows during the frame; the best are drawn after the camera has
// moved.
class WorldGlows : public MainTasks {
 public:
  static constexpr int Capacity = 32, Offers = 64, PendingReadbacks = 4;
  static constexpr float MinimumRadius = 0.1f, MaximumRadius = 0.9f, MaximumExtent = 2.5f, MergeShare = 0.6f;

  // Conditions that strengthen glows, which are weakest outdoors on a clear day.
  struct Gloom {
    bool covered = false;
    float overcast = 0, night = 0;
  };

  explicit WorldGlows(Drawing& drawing);
  ~WorldGlows() { StopTasks(); }

  // Prepares the driver for measuring textures, which would delay the first glow. Later calls do nothing.
  void Prepare();
  // Emitters report only while this holds.
  bool Wanted() const;
  // Offers a glow; once for each emitter and frame. The sums are over its particles, each times its weight; `extent` is
  // their spread in metres. Only with `brighten` may a glow be nearly white.
  void Report(Vec3 colorSum, float weight, Vec3 positionSum, float extent, const Texture* texture, bool brighten);

  void Draw(Camera* camera, const Gloom& gloom, double now);
  void Disable();
  int Drawn() const { return drawn; }

 private:
  struct Offer {
    Vec3 position, color;
    float radius, score, seed;
  };

  bool Shrink(const Texture& texture);
  std::optional<Vec4> Average(const Texture& texture);
  Task<> ReadAverage(ObjectId texture);
  void SortOffers(int count);
  int MergeOffers(int count);

  Drawing& drawing;
  AirLayer layer;
  Owned<Mesh> mesh;
  std::array<Offer, Offers> offers{};
  int offered = 0, drawn = 0;
  Vec3 eye{};
  std::unordered_map<ObjectId, std::optional<Vec4>> averages;  // nothing while the average is being read
  int pending = 0;
  Owned<RenderTexture> probe;
};

}  // namespace orvessa
