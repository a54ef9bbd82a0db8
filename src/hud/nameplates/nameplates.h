#pragma once

#include <unordered_map>
#include <vector>

#include "hud/combat/combat_context.h"
#include "hud/nameplates/nameplate_mesh_renderer.h"
#include "hud/nameplates/nameplate_rules.h"
#include "hud/nameplates/nameplate_view.h"
#include "ui/shell/display_lookup_watch.h"
#include "world/obstruction/camera_obstruction.h"

namespace orvessa {

class AvatarCameraFocus;

// What nameplates need from other features. A function that is unset is skipped.
struct NameplateHooks {
  std::function<bool(int id)> voiceAudible;
  std::function<NameplateCrests(const WorldEntity& player)> crests;  // empty while the crests are being fetched
  std::function<bool(Vec3 from, Vec3 to, int id)> closedDoorBlocks;
  std::function<bool()> spectating;
};

// Names over heads: who gets one, where it stands, and whether a wall or another body hides it.
class Nameplates {
 public:
  static constexpr std::size_t MaximumNameplates = 48, MaximumCandidates = 128;
  static constexpr int NewPlatesPerFrame = 4;

  explicit Nameplates(const CombatContext& context) : c(context) {}

  // Once a frame, after the camera has moved.
  void UpdateNameplates(bool inWorld);
  // Returns what is shown over an actor's head; null for nothing.
  const NameplateFace* ShownFace(int id) const;
  // One line for a developer's report.
  std::string NameplateMeshStats() const;

  NameplateHooks hooks;

 private:
  struct Plate {
    int id;
    Ref<SceneObject> avatar;
    Ref<NameplateView> view{};  // null until the plate first needs one
    NameplateFace face{};
    NameplateCrests crests{};
    std::optional<std::int64_t> lookedUpAt{};  // key of the last lookup, for a name that is not the actor's own
    Ref<AvatarCameraFocus> focus{};            // null for an NPC without a model
    float clearance = 0, postureDrop = 0;
    Vec3 anchor{};
    WorldLineOfSightQuery sight{};
    double nextText = 0, nextSight = 0;
    bool inFrustum = false, sightVisible = false, sightChecked = false, shown = false;
  };
  struct SightMemory {
    bool visible;
    double time;
  };

  void ResetNameplates();
  void BuildLayer();
  void CollectCandidates();
  void Consider(int id, const ShownActor& shown, Vec3 playerPosition);
  NameplatePriority PriorityOf(const WorldEntity& actor) const;
  bool OnScreen(Vec3 projected, float verticalMargin) const;
  Plate* Find(int id);
  void RetireUnwanted();
  Plate& CreateNameplate(const NameplateCandidate& candidate);
  void CollectNameplateOccluders();
  void Place(Plate& plate, const WorldEntity& actor);
  void RefreshFace(Plate& plate, const WorldEntity& actor);
  void RefreshTexts(Plate& plate, const WorldEntity& actor);
  void Draw(Plate& plate, const WorldEntity& actor, Vec2 point);
  bool VoiceAudible(int id) const { return hooks.voiceAudible && hooks.voiceAudible(id); }
  Plate* NextToLookAt();
  void UpdateNameplateVisibility();
  void RememberNameplateSight(const Plate& plate);
  void Tapped(int id, bool onSign);

  const CombatContext& c;
  std::shared_ptr<const void> stay;  // identifies the stay in the world that the plates were made for
  int language = 0;
  std::optional<HudElement> layer;
  Ref<NameplateMeshRenderer> mesh;
  bool meshEnabled = true;
  DisplayLookupWatch lookups;
  std::vector<Plate> plates;
  std::vector<Ref<NameplateView>> pool;  // unused views, hidden in the layer
  std::vector<NameplateCandidate> candidates;
  std::vector<NameplateOccluder> occluders;
  std::unordered_map<int, SightMemory> sightMemory;
  std::size_t sightCursor = 0;
  double nextSight = 0, now = 0, elapsed = 0;
};

}  // namespace orvessa
