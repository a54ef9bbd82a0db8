#pragma once

#include <unordered_map>
#include <vector>

#include "engine/ui/controls/label.h"
#include "ui/base.h"

namespace orvessa {

enum class MapMarkerKind { Actor, Npc, Party, Objective };

struct MapMark {
  std::int64_t id;
  Vec2 point;
  MapMarkerKind kind;
  std::string_view title{}, glyph{};
};

// The markers of one view, filled anew in each pass from Begin to End. The labels are reused, so a crowd allocates only
// when it is first seen.
class MapMarkerLayer final : public Element {
 public:
  static constexpr int MarkerLimit = 256;
  static constexpr int ActorLimit = 182;  // leaves room for the party and the objectives

  explicit MapMarkerLayer(float playerArrowSize);

  void Begin() { ++pass; }
  void Put(const MapMark& mark);
  void PutPlayer(Vec2 point, float angle);
  void End();

 private:
  struct Marker {
    // Does nothing if the marker has hardly moved.
    void CenterOn(Vec2 center, float size);

    Ref<Element> element;
    Vec2 point{NAN, NAN};
    int seen = -1;
    std::optional<MapMarkerKind> kind{};
  };

  Marker* MarkerFor(const MapMark& mark);

  const float arrowSize;
  Marker arrow;
  float arrowAngle = NAN;
  std::unordered_map<std::int64_t, Marker> markers;
  std::vector<decltype(markers)::node_type> free;
  int pass = 0;
};

}  // namespace orvessa
