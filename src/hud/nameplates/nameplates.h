#pragma once

#include <unordered_map>
#include <vector>

#include "hud/combat/combat_context.h"
#include "hud/nameplates/nameplate_rules.h"
#include "world/obstruction/camera_obstruction.h"

namespace orvessa {

class AvatarCameraFocus;
class NameplateView;

// Names over heads: who gets one, where it stands, and whether a wall or another body hides it.
class Nameplates {
 public:
  static constexpr std::size_t MaximumNameplates = 48, MaximumCandidates = 128;
  static constexpr int NewPlatesPerFrame = 4;

  explicit Nameplates(const CombatContext& context) : c(context) {}

  // Once a frame, after the camera has moved.
  void UpdateNameplates(bool inWorld);

 private:
  struct Plate {
    int id;
    Ref<NameplateView> view;
    Ref<SceneObject> avatar;
    Ref<AvatarCameraFocus> focus{};  // none for an NPC without a model
    float clearance = 0, postureDrop = 0;
    Vec3 anchor{};
    WorldLineOfSightQuery sight{};
    double nextText = 0, nextSight = 0;
    bool inFrustum = false, sightVisible = false, sightChecked = false;
  };
  struct SightMemory {
    bool visible;
    double time;
  };

  void ResetNameplates();
  void CollectCandidates();
  void Consider(int id, const ShownActor& shown, Vec3 playerPosition);
  NameplatePriority PriorityOf(const WorldEntity& actor) const;
  bool OnScreen(Vec3 projected, float verticalMargin) const;
  Plate* Find(int id);
  void RetireUnwanted();
  Plate& CreateNameplate(const NameplateCandidate& candidate);
  void CollectNameplateOccluders();
  void Place(Plate& plate, const WorldEntity& actor);
  void Refresh(Plate& plate, const WorldEntity& actor);
  Plate* NextToLookAt();
  void UpdateNameplateVisibility();
  void RememberNameplateSight(const Plate& plate);
  void Tapped(int id, bool onSign);

  const CombatContext& c;
  std::shared_ptr<const void> stay;  // in the world, for which the plates were made
  int language = 0;
  std::optional<HudElement> layer;
  std::vector<Plate> plates;
  std::vector<Ref<NameplateView>> pool;  // hidden, in the layer
  std::vector<NameplateCandidate> candidates;
  std::vector<NameplateOccluder> occluders;
  std::unordered_map<int, SightMemory> sightMemory;
  std::size_t sightCursor = 0;
  double nextSight = 0, now = 0, elapsed = 0;
};

}  // namespace orvessa
