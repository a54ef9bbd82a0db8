#pragma once

#include <span>
#include <vector>

#include "ui/base.h"

// What is painted over a map. They know nothing of maps, count in the units of their parent, and take no pointer.
namespace orvessa {

// Points upwards; its owner places and turns it.
class MapPlayerArrow final : public Element {
 public:
  explicit MapPlayerArrow(float size);
};

// The way to the destination, with marks that flow along it.
class MapRouteLine final : public Element {
 public:
  MapRouteLine();

  // `isDashed`: it is only a guess. A way that has hardly moved is not painted again.
  void Set(std::span<const Vec2> way, bool isDashed);
  void Clear() { Set({}, false); }
  std::span<const Vec2> Points() const { return points; }

 private:
  struct Place {
    Vec2 point, direction;
  };

  // `segment` remembers how far the search has come.
  Place Locate(float at, std::size_t& segment) const;
  void DrawBody(Painter& painter) const;
  void DrawFlow(Painter& painter) const;
  void AddDashes(Painter& painter, double phase) const;
  void AddChevrons(Painter& painter, double phase) const;

  std::vector<Vec2> points;
  std::vector<float> distance;  // along the way, to each point
  bool dashed = false;
  Ref<Element> body, flow;
  Timer tick;
};

class MapDestinationMarker final : public Element {
 public:
  MapDestinationMarker();

  // None hides it.
  void ShowAt(std::optional<Vec2> center);

 private:
  Timer pulse;
};

}  // namespace orvessa
