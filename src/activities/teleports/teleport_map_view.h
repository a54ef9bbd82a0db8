#pragma once

#include <functional>
#include <vector>

#include "activities/teleports/teleport_map_camera.h"
#include "engine/ui/controls/image.h"
#include "ui/base.h"
#include "windows/map/world_map_image_bank.h"

namespace orvessa {

struct TeleportDestination;

struct TeleportPin {
  const TeleportDestination* place;
  int group;
  bool town, selected;
};

// State that is kept between builds of the window.
struct TeleportMapState {
  TeleportMapCamera camera;
  SharedMapTexture picture;
  bool loading = false;
};

// The map column: the destinations as pins. A finger drags it, two or the wheel zoom, and a tap chooses the nearest
// pin.
class TeleportMapView final : public Element {
 public:
  static constexpr float DragThreshold = 8, PickRadius = 22;
  static constexpr double ZoomStep = 1.5;

  struct Owner {
    std::function<std::optional<WorldMapPoint>()> player;          // the player's position on the map
    std::function<void(const TeleportPin& pin, bool hit)> chosen;  // `hit`: the tap was on the pin, not only near it
  };
  TeleportMapView(TeleportMapState& state, std::vector<TeleportPin> pins, Owner owner);

 private:
  static constexpr int None = -1;
  struct Finger {
    int pointer = None;
    Vec2 at{};
  };
  struct PlacedPin {
    TeleportPin pin;
    WorldMapPoint point;
    float size;
    Ref<Element> element;
  };

  void ShowPicture();
  void AddPin(const TeleportPin& pin);
  void AddZoomButtons();
  void Place();
  void ZoomTo(double zoom, Vec2 focus);
  void Press(PointerEvent& event);
  void Move(PointerEvent& event);
  void Lift(PointerEvent& event, bool mayTap);
  void BeginDrag();
  void Tap(Vec2 at);

  TeleportMapState& state;
  Owner owner;
  Ref<ui::Image> image;
  std::vector<PlacedPin> pins;
  Ref<Element> playerMark;

  Finger first, second;
  Vec2 dragStart{};
  WorldMapPoint dragCenter;
  float pinchDistance = 1;
  double pinchZoom = 1;
  bool dragged = false;  // the finger has moved, so this is no longer a tap
};

}  // namespace orvessa
