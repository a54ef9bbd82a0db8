#pragma once

#include "objects/cinema/cinema.h"
#include "objects/doors/door_question.h"
#include "objects/doors/server_doors.h"
#include "objects/fishing/fishing_panel.h"
#include "objects/ground_items/ground_items.h"
#include "objects/ships/ships.h"
#include "objects/zone_walls/zone_walls.h"

namespace orvessa {

class ContentHost;
class ControlFeatures;

// The things of the world that the server controls: doors and seats, ships, items on the ground, fishing, the town's
// screen and the walls of a zone. They are offered taps in turn, and stop the camera.
class ObjectFeatures {
 public:
  ObjectFeatures(ControlFeatures& controls, ActorFeatures& actors, const ContentHost& host);
  ~ObjectFeatures();

  void Join(PacketChain& packets);
  void Pause() { cinema.SuspendCinema(); }
  // Call before another region is prepared.
  void LeaveRegion();
  void Reset();

  // ---- Steps of the frame, in this order. What depends on the camera or on bones is updated after those by itself.
  void AfterPackets();
  void BeforeActors();
  void OnInterface();

  ServerDoors doors;
  DoorQuestion doorQuestion;
  Ships ships;
  GroundItems groundItems;
  Fishing fishing;
  FishingPanel fishingPanel;
  Cinema cinema;
  ZoneWalls zoneWalls;

 private:
  class Driver;

  Movement& m;
  Owned<SceneObject> driver;
  Subscription removals;
};

}  // namespace orvessa
