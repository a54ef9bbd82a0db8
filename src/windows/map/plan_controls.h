#pragma once

#include "windows/map/world_mini_map.h"

namespace orvessa {

// Controls for opening a plan on the full map: the list of all plans, the pins of the towns, and the floors of the
// current plan.
class PlanControls {
 public:
  PlanControls(WorldMiniMap& map, const Ref<Element>& canvas, const Ref<Element>& pinLayer);

  void Refresh();

 private:
  struct Pin {
    Ref<Element> button;
    WorldMapPoint anchor;
  };

  void AddSection(std::string_view heading, bool towns);
  void CreatePins();
  void Highlight();
  void BuildFloors();
  void PlacePins();

  WorldMiniMap& map;
  Ref<Element> pinLayer, list, entries, floors;
  std::vector<Pin> pins;
  const WorldMapDefinition* shownFor = nullptr;
};

}  // namespace orvessa
