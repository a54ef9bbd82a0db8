#pragma once

#include "actors/crowd/crowd_bone_baker.h"
#include "engine/render/drawing.h"

namespace orvessa {

// Draws unimportant actors without posing their bones: all actors of one template in one draw, from baked clips. They
// show the plain template without equipment. Off unless enabled by a preference.
class CrowdTier {
 public:
  enum class Mode { Off, Npcs, NpcsAndPlayers };
  static constexpr std::string_view PreferenceKey = "mobile.graphics.crowdgpu";
  static constexpr std::uint32_t HidingReason = 1;  // hides the own renderers of actors that the tier draws

  CrowdTier(Engine& engine, const FilePath& dataFolder);

  Mode CurrentMode() const { return mode; }
  void SetMode(int value);
  // True when this device supports it.
  bool Available();
  bool Wants(bool player) { return mode >= (player ? Mode::NpcsAndPlayers : Mode::Npcs) && Available(); }

  // Once a frame, after the camera has moved.
  void Update();
  int Instances() const;
  // Counts of the last frame.
  int Drawn() const { return drawn; }
  int Draws() const { return draws; }
  std::string Describe();

  CrowdBoneBaker baker;

 private:
  void ReadMode();
  void Render(const Camera& camera);
  void Flush(const CrowdTemplate& crowd);

  Engine& engine;
  Mode mode = Mode::Off;
  std::optional<bool> available;
  double nextCollect = 0;
  int drawn = 0, draws = 0;
  Draw batch;
  std::vector<Vec4> framesA, framesB, tints;
  Subscription flagChanges;
};

}  // namespace orvessa
