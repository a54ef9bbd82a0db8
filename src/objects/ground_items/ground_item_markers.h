#pragma once

#include <array>

#include "controls/control_context.h"
#include "data/labels/game_labels.h"
#include "ui/icons/icon_atlas.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Shows an icon and a name above each of the items on the ground that are nearest to the player.
class GroundItemMarkers {
 public:
  static constexpr int MaximumMarkers = 16, VisibleRange = 400;  // server units

  GroundItemMarkers(const ControlContext& context, MobileIconAtlas& icons) : c(context), icons(icons) {}

  // Call for each new HUD. The markers lie below everything else in it.
  void Build(const Ref<Element>& parent);
  // Call once a frame, after the camera has moved.
  void Show();
  void Hide();
  // Returns the nearest item within reach whose marker is under the tap; 0 if there is none.
  int At(Vec2 pixels) const;
  int Count() const;

 private:
  struct Marker {
    int objectId = 0;
    Ref<Element> root;
    Ref<ui::Image> image;
    Ref<Label> name;
    std::optional<Vec2> placed;
  };

  const GroundItem* ItemOf(int objectId) const { return c.client.stores.world.lifecycle.Drops().Find(objectId); }
  std::optional<Vec2> OnScreen(const GroundItem& item, float lift) const;
  void Scan();
  void Assign(Marker& marker, const GroundItem& item);
  void Free(Marker& marker);
  void Place(Marker& marker);

  const ControlContext c;
  MobileIconAtlas& icons;
  MobileGameLabels labels;
  std::shared_ptr<ToolkitViewport> viewport;
  Ref<Element> layer;
  std::array<Marker, MaximumMarkers> markers;
  double nextScan = 0;
};

}  // namespace orvessa
