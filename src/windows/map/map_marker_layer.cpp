/*
 * Keeps one label per mark id and reuses the labels between passes. Begin raises the pass number,
 * Put and PutPlayer stamp what they touch with it, and End hides whatever lacks the stamp. Hidden
 * markers wait in `free` as whole map nodes, and a label is made only when none waits, so there
 * are never more than MarkerLimit.
 */
#include "windows/map/map_marker_layer.h"

#include "windows/map/map_overlays.h"

namespace orvessa {
namespace {

constexpr float LabelSize = 24, LeastMove = 0.1f, LeastTurn = 0.5f;
constexpr std::string_view KindClasses[] = {"actor", "npc", "party", "objective"};

}  // namespace

void MapMarkerLayer::Marker::CenterOn(Vec2 center, float size) {
  element->Show(true);
  // The first call always places the element, since comparisons with the initial NAN are false.
  // Later moves are measured from the last placed point, so small steps add up: two of 0.06 exceed
  // 0.1.
  if (std::abs(center.x - point.x) <= LeastMove && std::abs(center.y - point.y) <= LeastMove) return;
  point = center;
  element->Set(style::Translate, {point.x - size / 2, point.y - size / 2});
}

MapMarkerLayer::MapMarkerLayer(float playerArrowSize)
    : arrowSize(playerArrowSize), arrow{Add<MapPlayerArrow>(arrowSize)} {
  AddClass("map-markers");
  SetPickable(false);
  arrow.element->Show(false);
}

MapMarkerLayer::Marker* MapMarkerLayer::MarkerFor(const MapMark& mark) {
  if (const auto known = markers.find(mark.id); known != markers.end()) return &known->second;
  const bool plain = mark.kind == MapMarkerKind::Actor || mark.kind == MapMarkerKind::Npc;
  // Known ids are found above even when the layer is full. Markers of the previous pass count
  // until End removes them.
  if (std::ssize(markers) >= (plain ? ActorLimit : MarkerLimit)) return nullptr;
  if (!free.empty()) {
    // The key of an extracted node may be changed, so reuse needs no new node.
    free.back().key() = mark.id;
    Marker& reused = markers.insert(std::move(free.back())).position->second;
    free.pop_back();
    return &reused;
  }
  // Inserting before the arrow keeps the arrow in front.
  const Ref<Label> label = Insert(arrow.element->Index(), Make<Label>());
  label->AddClass("map-marker");
  label->SetPickable(false);
  return &markers.emplace(mark.id, Marker{label}).first->second;
}

void MapMarkerLayer::Put(const MapMark& mark) {
  Marker* marker = MarkerFor(mark);
  if (!marker) return;
  auto& label = static_cast<Label&>(*marker->element);
  // A reused label still carries the class of its former kind, which must go first.
  if (const auto before = std::exchange(marker->kind, mark.kind); before != mark.kind) {
    if (before) label.RemoveClass(KindClasses[int(*before)]);
    label.AddClass(KindClasses[int(mark.kind)]);
  }
  label.SetText(!mark.glyph.empty() ? mark.glyph : mark.kind == MapMarkerKind::Party ? "●" : "•");
  label.tooltip = mark.title;
  marker->seen = pass;
  marker->CenterOn(mark.point, LabelSize);
}

void MapMarkerLayer::PutPlayer(Vec2 point, float angle) {
  arrow.seen = pass;
  arrow.CenterOn(point, arrowSize);
  // The remainder handles the full circle: from 359.8 to 0.1 is a turn of 0.3, not 359.7, and is
  // ignored.
  if (std::abs(std::remainder(angle - arrowAngle, 360.0f)) <= LeastTurn) return;
  arrow.element->Set(style::Rotate, arrowAngle = angle);
}

void MapMarkerLayer::End() {
  if (arrow.seen != pass) arrow.element->Show(false);
  for (auto next = markers.begin(); next != markers.end();) {
    // The iterator steps on before `extract` takes its element out of the map.
    const auto marker = next++;
    if (marker->second.seen == pass) continue;
    marker->second.element->Show(false);
    free.push_back(markers.extract(marker));
  }
}

}  // namespace orvessa
