#pragma once

#include <map>

#include "controls/control_context.h"
#include "engine/render/renderer.h"
#include "objects/ground_items/ground_item_statue.h"

namespace orvessa {

class ActorTemplates;
class MobileIconAtlas;
class ModelLookup;

// Shows the nearest items on the ground: each as a card with its icon, or as its model if it has one.
class GroundItemModels final : public MainTasks {
 public:
  static constexpr int MaximumModels = 24, Range = 1200;  // server units

  GroundItemModels(const ControlContext& context, const ModelLookup& lookup, ActorTemplates& templates,
                   MobileIconAtlas& icons)
      : c(context), lookup(lookup), templates(templates), icons(icons) {}
  ~GroundItemModels();

  // Return the pose for a statue of this extent. A weapon lies on its thinnest side, and is scaled to a visible size.
  static Pose RestOnFloor(const Bounds& extent);
  static Pose LayWeaponFlat(const Bounds& extent);

  // Once a frame.
  void Update();
  void Clear();
  // Returns the item within reach that is drawn nearest to the tap; 0 if none is near enough.
  int At(Vec2 pixels) const;
  int StatueCount() const;

 private:
  struct Model {
    int itemId = 0;
    Owned<SceneObject> root;
    Ref<MeshRenderer> card;
    std::shared_ptr<const void> iconClaim;
    std::shared_ptr<const GroundItemStatue> statue;
    std::optional<WorldPosition> settledAt;
    CancelSource load;
  };

  void Scan();
  void Create(const GroundItem& item);
  std::string WeaponModel(int itemId) const;
  std::optional<Vec3> OnGround(const GroundItem& item) const;
  void CreateCard(Model& model);
  void ApplyCardIcon(Model& model);
  Task<> LoadStatue(int objectId, std::string modelId, bool upright);

  const ControlContext c;
  const ModelLookup& lookup;
  ActorTemplates& templates;
  MobileIconAtlas& icons;
  GroundItemStatues statues;
  Owned<Mesh> cardMesh;
  Owned<Material> cardMaterial;
  Owned<SceneObject> parent;
  std::map<int, Model> models;
  double nextScan = 0;
};

}  // namespace orvessa
