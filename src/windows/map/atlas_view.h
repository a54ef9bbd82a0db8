#pragma once

#include "engine/ui/controls.h"
#include "windows/map/atlas_gestures.h"
#include "windows/map/map_marker_layer.h"
#include "windows/map/map_overlays.h"
#include "windows/map/plan_controls.h"

namespace orvessa {

// The full map, which fills the body of its window.
class AtlasView final : public Element {
 public:
  explicit AtlasView(WorldMiniMap& map);

 private:
  void Refresh();
  void DrawRoute(WorldPosition player);
  void ShowMemberName();
  std::optional<Vec2> InSight(WorldMapPoint server) const;

  WorldMiniMap& map;
  // Layers, from back to front.
  Ref<ui::Image> overview;
  Ref<Element> pinLayer;
  Ref<MapRouteLine> routeLine;
  Ref<MapDestinationMarker> routeTarget;
  Ref<MapMarkerLayer> markers;
  Ref<Label> memberName, status;
  Ref<ui::Button> stop, scope;
  PlanControls plans;

  AtlasGestures gestures;
  const std::string toLocal, toWorld;
  std::vector<Vec2> way;
  Subscription changes;
};

}  // namespace orvessa
