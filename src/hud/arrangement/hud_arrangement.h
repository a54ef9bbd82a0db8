#pragma once

#include "hud/arrangement/hud_arrangement_store.h"
#include "hud/hud_context.h"

namespace orvessa {

struct PartyGeometry;

// Places the blocks of the HUD according to the size of the screen, the skin's layout, the player's handedness and what
// the player has moved. It builds nothing: it finds the blocks by name or class, and skips missing ones.
class HudArrangement {
 public:
  explicit HudArrangement(const HudContext& context);

  // Call after a build. From then on, a block that changes its size or place causes a new arrangement.
  void Watch();
  void ArrangeToolkitHud();

  // Updates HudState::active and returns it.
  const HudPlacements& ActiveHudPlacements();
  Ref<Element> FindMovable(const HudLayout::Movable& block) const;

  HudArrangementStore store = HudArrangementStore::Load();

 private:
  static constexpr float Gap = 4;

  struct Screen;
  struct PartyPlan;

  float PlaceTopRow(const Screen& screen) const;
  float LeftColumnBottom(const Screen& screen) const;
  void PlaceLeftColumn(const Screen& screen, float clearRight);
  void PlaceShortcuts(const Screen& screen) const;
  void PlaceCombat(const Screen& screen) const;
  void PlaceRightColumn(const Screen& screen) const;
  void PlacePet(const Screen& screen, Vec2 upperRight) const;
  float PlaceCancelAction(float mapRight, float mapBottom) const;

  void ApplyHudArrangement(const Screen& screen);
  void PlaceFollowers() const;
  void PlaceMenu() const;
  void PlaceSwimButtons() const;

  int PartyMembers() const;
  int PartyRows(float room) const;
  float PartyHudReserve(float free) const;
  Rect ColumnBlock(std::string_view key) const;
  PartyPlan PlanPartyInColumn(const Screen& screen) const;
  PartyPlan PlanPartyOnPhone(const Screen& screen) const;
  void ArrangePartyHud(const Screen& screen) const;
  void GiveWay(const Screen& screen, PartyPlan& plan, PartyGeometry& geometry) const;

  Ref<Element> Find(std::string_view selector) const;
  std::vector<Rect> TakenByOthers(std::string_view selector, float gap = Gap) const;

  const HudContext& c;
  const Ref<Element> layer;
  Timer followers;
  float partyHudBottom = 0;
  bool writesInChat = false;

  // Store revision, character and skin that HudState::active was made for.
  std::int64_t activeRevision = -1;
  int activeCharacter = 0;
  std::shared_ptr<const HudSkin> activeSkin;
};

}  // namespace orvessa
