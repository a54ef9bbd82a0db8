#pragma once

#include <span>
#include <vector>

#include "ui/base.h"

// Elements that are painted over a map. They do not depend on the map, use the units of their parent, and take no
// pointer.
namespace orvessa {

// Arrow that points upwards; its owner places and turns it.
class MapPlayerArrow final : public Element {
 public:
  explicit MapPlayerArrow(float size);
};

// The route to the destination, with marks that flow along it.
class MapRouteLine final : public Element {
 public:
  MapRouteLine();

  // `isDashed`: the route is only a guess. A route that has hardly moved is not painted again.
  void Set(std::span<const Vec2> way, bool isDashed);
  void Clear() { Set({}, false); }
  std::span<const Vec2> Points() const { return points; }

 private:
  struct Place {
    Vec2 point, direction;
  };

  // `segment` remembers how far the search has got.
  Place Locate(float at, std::size_t& segment) const;
  void DrawBody(Painter& painter) const;
  void DrawFlow(Painter& painter) const;
  void AddDashes(Painter& painter, double phase) const;
  void AddChevrons(Painter& painter, double phase) const;

  std::vector<Vec2> points;
  std::vector<float> distance;  // along the route, to each point
  bool dashed = false;
  Ref<Element> body, flow;
  Timer tick;
};

class MapDestinationMarker final : public Element {
 public:
  MapDestinationMarker();

  // With nullopt the marker is hidden.
  void ShowAt(std::optional<Vec2> center);

 private:
  Timer pulse;
};

}  // namespace orvessa
