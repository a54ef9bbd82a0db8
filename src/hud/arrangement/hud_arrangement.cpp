#include "hud/arrangement/hud_arrangement.h"

#include "hud/arrangement/hud_geometry.h"
#include "hud/arrangement/hud_screen.h"
#include "settings/controls/control_settings.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

constexpr float Clearance = 6;
constexpr float LeastChatHeight = 78, ChatLineHeight = 40, CollapsedChatWidth = 48, LeastLogHeight = 20,
                LogShare = 0.45f;
constexpr float CondensedTargetWidth = 90, WidestShortcuts = 621, AutoHuntHeight = 42;
constexpr float NarrowestRightColumn = 104, WidestRightColumn = 180;

// Blocks whose size or place others depend on.
constexpr std::string_view WatchedBlocks[] = {".hero",           ".chat",          ".map",
                                              ".target",         ".combat",        ".shortcut-stack",
                                              "#hud-toolbar",    "#hud-quick-row", "#hud-status",
                                              "#hud-loot",       "#hud-timers",    "#auto-supplies-bar",
                                              "#hud-party-list", "#hud-pet",       "#hud-nearby-targets"};

// Blocks that must stay visible when another block is moved to a free place, besides the ring and the stick.
constexpr std::string_view SolidBlocks[] = {".hero",
                                            ".chat",
                                            ".chat-system-log",
                                            ".target",
                                            ".map",
                                            "#hud-toolbar",
                                            "#hud-status",
                                            "#hud-quick-row",
                                            "#hud-primary-action",
                                            ".shortcut-stack",
                                            ".hud-autofarm",
                                            "#hud-pet",
                                            "#hud-cancel-action",
                                            "#hud-ring-profiles",
                                            "#auto-supplies-bar",
                                            "#hud-party-list"};

// Returns the block's box in `space`, before the block's own transform.
Rect LaidOutIn(const Ref<Element>& space, const Ref<Element>& block) {
  const Rect box = LaidOut(block);
  if (box.IsEmpty() || block->Parent() == space) return box;
  return space->FromPanel(block->Parent()->ToPanel(box));
}

}  // namespace

HudArrangement::HudArrangement(const HudContext& context) : c(context), layer(context.document.hud) {
  c.hud.arrange = [this] { ArrangeToolkitHud(); };
  c.hud.ArrangeWith(layer);
  followers = layer->Next([this] { PlaceFollowers(); });
}

Ref<Element> HudArrangement::Find(std::string_view selector) const { return FindBlock(layer, selector); }

// Returns the boxes of all blocks except `selector` itself, each enlarged by `gap`.
std::vector<Rect> HudArrangement::TakenByOthers(std::string_view selector, float gap) const {
  std::vector<Rect> taken;
  const auto add = [&](const Ref<Element>& block) {
    if (const Rect box = SeenIn(layer, block); !box.IsEmpty())
      taken.push_back({box.x - gap, box.y - gap, box.width + 2 * gap, box.height + 2 * gap});
  };
  for (const std::string_view other : SolidBlocks) {
    if (other != selector) add(Find(other));
  }
  for (const std::string_view slot : RingSlots) add(Find(slot));
  if (const Ref<Element> combat = Find(".combat"); combat && selector != ".hud-swim") add(combat->Find(".hud-swim"));
  add(c.document.safe->Find("#hud-joystick"));
  return taken;
}

void HudArrangement::Watch() {
  for (const std::string_view selector : WatchedBlocks) {
    if (const Ref<Element> block = Find(selector)) c.hud.ArrangeWith(block);
  }
}

const HudPlacements& HudArrangement::ActiveHudPlacements() {
  const int character = c.Stores().world.PlayerId();
  if (activeRevision != store.Revision() || activeCharacter != character || activeSkin != c.hud.skin) {
    activeRevision = store.Revision();
    activeCharacter = character;
    activeSkin = c.hud.skin;
    c.hud.active = HudArrangementStore::Placements(store.Active(character), c.hud.Layout());
  }
  return c.hud.active;
}

Ref<Element> HudArrangement::FindMovable(const HudLayout::Movable& block) const {
  if (block.key == "joystick") return c.document.safe->Find("#hud-joystick");
  const Ref<Element> own = Find(block.selector);
  return own ? own : layer->Find(block.selector);  // a delivered skin may name a nested element
}

void HudArrangement::ArrangeToolkitHud() {
  const Rect area = LaidOut(layer);
  if (area.IsEmpty() || !Find(".hero")) return;
  ActiveHudPlacements();
  const Screen screen{c.hud.Layout(),
                      area.width,
                      area.height,
                      LaidOut(c.document.safe).x,
                      c.Compact(),
                      c.Narrow(),
                      c.document.root->HasClass("low") && !c.Narrow(),
                      !ControlSettings::leftHanded(),
                      ControlSettings::joystickSize()};
  const float clearRight = PlaceTopRow(screen);
  PlaceShortcuts(screen);
  PlaceCombat(screen);
  PlaceLeftColumn(screen, clearRight);
  PlaceRightColumn(screen);
  if (c.hud.arrangeNearbyTargets) c.hud.arrangeNearbyTargets();
  ApplyHudArrangement(screen);
  ArrangePartyHud(screen);
}

// Places the toolbar, the quick buttons and the target. Returns the right limit of the left column.
float HudArrangement::PlaceTopRow(const Screen& screen) const {
  const Ref<Element> toolbar = Find("#hud-toolbar");
  float blocksLeft = screen.width + Clearance;
  if (toolbar) toolbar->Set(style::Top, LaidOut(Find("#hud-status")).MaxY() + 1);
  if (const Rect bar = LaidOut(toolbar); !bar.IsEmpty()) {
    const Ref<Element> quick = Find("#hud-quick-row");
    if (quick) PinRight(quick, std::max(0.f, screen.width - bar.x)).Set(style::Top, bar.y);
    blocksLeft = bar.x - LaidOut(quick).width;
  }

  const Ref<Element> target = Find(".target");
  if (!target) return blocksLeft - Clearance;
  const float centre = LaidOut(c.document.root).width / 2 - screen.safeLeft;
  const float half = std::min({centre, screen.width - centre, blocksLeft - centre - Clearance});
  const float natural = std::min(screen.narrow ? 150.f : 190.f, std::max(2 * half, 40.f));
  const float width = std::min(natural * c.hud.HudPlace("target").width, screen.width);
  const float left = Clamp(centre - width / 2, 0, screen.width - width);
  PinLeft(target, left).Set(style::Top, 0).Set(style::MinWidth, 0).Set(style::Width, width);
  target->ToggleClass("target-condensed", width < CondensedTargetWidth);
  return std::min(blocksLeft, left) - Clearance;
}

void HudArrangement::PlaceShortcuts(const Screen& screen) const {
  // Distances that keep the bar clear of the stick and the combat buttons.
  constexpr float BesideStick = 160, BesideCompactStick = 106, BesideCompactStickAtRight = 110, BesideAttack = 157,
                  BesideCompactAttack = 113, BesideNothing = 7, AboveStick = 12;
  const Ref<Element> stack = Find(".shortcut-stack");
  if (!stack) return;
  const bool upright = screen.narrow && !screen.compact;  // the bar is then above the thumbs, not between them
  if (upright) stack->Set(style::Bottom, std::max(1.f, screen.joystickFactor) * usual_stick::Size + AboveStick);
  const float atStick =
      screen.BySize(BesideStick, screen.rightHanded ? BesideCompactStick : BesideCompactStickAtRight, BesideNothing);
  const float atAttack = upright ? BesideNothing : screen.compact ? BesideCompactAttack : BesideAttack;
  float left = screen.rightHanded ? atStick : atAttack,
        right = screen.width - (screen.rightHanded ? atAttack : atStick);
  const auto place = [&] {
    const float free = std::max(0.f, right - left), width = std::min(free, WidestShortcuts);
    return Rect{left + (free - width) / 2, LaidOut(stack).y, width, LaidOut(stack).height};
  };
  // Keeps the upper rows off the ring. A ring button that the player has moved further into the rows is ignored.
  constexpr float RingShare = 0.25f;
  const Rect wanted = place();
  for (const std::string_view selector : RingSlots) {
    const Rect slot = SeenIn(layer, Find(selector));
    if (!slot.Overlaps(wanted)) continue;
    if (screen.rightHanded && slot.x > wanted.MaxX() - wanted.width * RingShare) right = std::min(right, slot.x - Gap);
    if (!screen.rightHanded && slot.MaxX() < wanted.x + wanted.width * RingShare)
      left = std::max(left, slot.MaxX() + Gap);
  }
  const Rect box = place();
  PinLeft(stack, box.x).Set(style::Width, box.width);
}

void HudArrangement::PlaceCombat(const Screen& screen) const {
  const Ref<Element> combat = Find(".combat"), attack = combat ? combat->Find(".attack") : Ref<Element>();
  if (!attack) return;
  const float side = screen.BySize(136.f, 92.f, 92.f) * (c.hud.attackScale ? c.hud.attackScale() : 1);
  (screen.rightHanded ? PinRight : PinLeft)(combat, Edge + 1).Set(style::Top, Auto()).Set(style::Bottom, Edge);
  combat->Set(style::Width, side).Set(style::Height, side);
  attack->Set(style::Top, 0).Set(style::Left, 0);
}

float HudArrangement::LeftColumnBottom(const Screen& screen) const {
  float bottom = screen.height - Clearance;
  const auto endAbove = [&](const Rect& block) {
    if (!block.IsEmpty() && block.x < screen.HeroWidth()) bottom = std::min(bottom, block.y - Clearance);
  };
  endAbove(LaidOut(Find(".shortcut-stack")));
  // In a small window the supplies above the shortcuts reach over to the chat.
  Rect supplies = LaidOut(Find("#auto-supplies-bar"));
  supplies.x -= Edge + Gap;
  endAbove(supplies);
  if (const Ref<Element> combat = Find(".combat")) {
    // Includes the ring, which left-handed players have on this side.
    const Vec2 corner = LaidOut(combat).Position();
    for (int i = 0; i < combat->Count(); ++i) {
      const Ref<Element> child = combat->Child(i);
      const Rect box = LaidOut(child);
      if (child->HasClass("attack") || child->HasClass("hud-ring-slot"))
        endAbove({corner.x + box.x, corner.y + box.y, box.width, box.height});
    }
  }
  return screen.rightHanded ? std::min(bottom, screen.StickTop()) : bottom;
}

// Places the hero's card, and below it the system log and the chat.
void HudArrangement::PlaceLeftColumn(const Screen& screen, float clearRight) {
  const HudLayout& layout = screen.layout;
  const Ref<Element> hero = Find(".hero");
  const HudPlacement heroPlace = c.hud.HudPlace("hero");
  const float heroLeft = std::max(layout.heroOffsetX, -screen.safeLeft);
  const float heroWidth = std::max(1.f, std::min(screen.HeroWidth(), clearRight - heroLeft)) * heroPlace.width;
  PinLeft(hero, heroLeft).Set(style::Top, layout.heroOffsetY).Set(style::Width, std::min(screen.width, heroWidth));

  const float card = LaidOut(hero).height;
  float top = Gap + (heroPlace.hidden ? 0 : card > 0 ? card * heroPlace.scale + layout.heroOffsetY : 80);
  partyHudBottom = LeftColumnBottom(screen);
  const float bottom = partyHudBottom - PartyHudReserve(partyHudBottom - top);
  const bool tight = bottom - top < LeastChatHeight || screen.narrow;
  // While a phone's keyboard is open, the chat line that is being written stays visible. A rebuilt line has to be
  // visible to regain the focus.
  const Ref<Element> focused = c.document.panel->Focused();
  writesInChat =
      c.document.root->HasClass("keyboard") && (focused ? focused->Name() == "hud-chat-input" : writesInChat);
  const bool writes = tight && writesInChat;
  // The line also stays while the player types on a keyboard of his own.
  const bool collapsed = tight && !writes && !(focused && focused->Name() == "hud-chat-input");
  layer->ToggleClass("hud-chat-writing", writes);
  layer->ToggleClass("hud-chat-collapsed", collapsed);

  const float left = std::max(layout.chatOffsetX, -screen.safeLeft);
  const float preferred = screen.BySize(layout.chatWidth, layout.chatCompactWidth, layout.chatNarrowWidth);
  const float width = std::max(1.f, std::min(preferred, clearRight - left));
  if (const Ref<Element> log = Find(".chat-system-log")) {
    const HudPlacement place = c.hud.HudPlace("system");
    const float height =
        std::min(screen.compact ? layout.systemCompactHeight : layout.systemHeight, (bottom - top) * LogShare);
    const bool shown = height >= LeastLogHeight && !tight;
    log->Show(shown);
    PinLeft(log, left).Set(style::Top, top).Set(style::Width, std::min(screen.width, width * place.width));
    log->Set(style::Height, std::max(0.f, height) * place.height);
    if (shown && !place.hidden) top += height * place.height * place.scale + layout.chatGap;
  }
  if (const Ref<Element> chat = Find(".chat"); chat && writes) {
    PinLeft(chat, left).Set(style::Top, std::max(0.f, screen.height - ChatLineHeight - Gap));
    chat->Set(style::Width, screen.width / 2).Set(style::Height, ChatLineHeight);
  } else if (chat) {
    const HudPlacement place = c.hud.HudPlace("chat");
    const float height =
        std::max(24.f, std::min(screen.compact ? layout.chatCompactHeight : layout.chatHeight, bottom - top));
    PinLeft(chat, collapsed ? 0 : left).Set(style::Top, top);
    chat->Set(style::Width, collapsed ? CollapsedChatWidth : std::min(screen.width, width * place.width));
    chat->Set(style::Height, collapsed ? Auto() : Length(height * place.height));
  }
}

// Places the radar, and below it the cancel button and the automatic hunt's button.
void HudArrangement::PlaceRightColumn(const Screen& screen) const {
  const Rect toolbar = LaidOut(Find("#hud-toolbar")), target = LaidOut(Find(".target"));
  const Rect stack = LaidOut(Find(".shortcut-stack"));
  float top = toolbar.IsEmpty() ? 40 : toolbar.MaxY() + Edge;
  if (!target.IsEmpty() && target.MaxX() + Clearance > screen.width - screen.HeroWidth())
    top = std::max(top, target.MaxY() + Gap);
  // The shortcuts limit the column only if they extend below it: several rows rise beside it.
  const bool under = stack.MaxX() > screen.width - Edge - NarrowestRightColumn;
  const float bottom = (under ? stack.y : screen.height) - Clearance;

  const float beside = screen.width - screen.HeroWidth() - Clearance;
  float width = Clamp(beside, NarrowestRightColumn, WidestRightColumn);
  float side =
      std::min(screen.BySize(115.f, 76.f, screen.compact ? 44.f : 64.f), std::max(30.f, bottom - top - AutoHuntHeight));
  float mapTop = top, farmTop = top + side + Gap;
  if (screen.compact && screen.narrow && screen.rightHanded) {
    const HudLayout& layout = screen.layout;
    const float stick =
        std::min({layout.joystickCompactSize * screen.joystickFactor, layout.joystickMaxWidthShare * screen.width,
                  layout.joystickMaxHeightShare * screen.height});
    const float room = beside - layout.joystickOffsetX - stick - Clearance;
    side = std::min(side, std::max(30.f, room));
    if (room >= NarrowestRightColumn) {
      width = std::min(width, room);
      farmTop = top + side + Gap;
    } else {
      farmTop = std::max(target.MaxY() + Gap, top - 22);
      mapTop = farmTop + AutoHuntHeight;
    }
  }

  if (const Ref<Element> map = Find(".map")) {
    // The radar is scaled about its upper left corner, so it is shifted to still end at the edge.
    // Only the skin's scale counts here, so the radar does not jump when the player first moves it.
    const HudLayout::Movable* movable = screen.layout.FindMovable("map");
    const float shrunk = movable ? side * std::max(0.f, 1 - movable->scale) : 0;
    PinRight(map, Edge - shrunk).Set(style::Top, mapTop);
    map->Set(style::Width, side).Set(style::Height, side);
    const float cancel = PlaceCancelAction(screen.width - Edge, mapTop + side - shrunk);
    PlacePet(screen, {screen.width - Edge - (side - shrunk) - Gap, top - Gap});
    if (farmTop > mapTop) farmTop += cancel - shrunk;
  } else {
    PlacePet(screen, {screen.width - Edge - side - Gap, top - Gap});
    farmTop = top + PlaceCancelAction(screen.width - Edge, top - Gap);
  }
  if (const Ref<Element> farm = Find(".hud-autofarm"))
    PinRight(farm, Edge).Set(style::Top, farmTop).Set(style::Width, width);
}

// Places the pet's card beside the radar if it is not part of the hero's card. It fades and hides with the hero either
// way.
void HudArrangement::PlacePet(const Screen& screen, Vec2 upperRight) const {
  const Ref<Element> pet = Find("#hud-pet");
  if (!pet || pet->Parent() != layer) return;
  const Rect target = LaidOut(Find(".target"));
  if (upperRight.x - LaidOut(pet).width < target.MaxX()) upperRight.y = std::max(upperRight.y, target.MaxY() + Gap);
  PinRight(pet, screen.width - upperRight.x).Set(style::Top, upperRight.y);
  const HudPlacement hero = c.hud.HudPlace("hero");
  ApplyHudPlacement(pet, {.opacity = hero.opacity, .hidden = hero.hidden}, {}, {screen.width, screen.height});
}

// Places the cancel button, which follows the radar when the player moves that. Returns the height that it takes.
float HudArrangement::PlaceCancelAction(float mapRight, float mapBottom) const {
  constexpr float SizeBeforeLayout = 30;
  const Ref<Element> cancel = Find("#hud-cancel-action");
  if (!cancel) return 0;
  const float size = LaidOut(cancel).IsEmpty() ? SizeBeforeLayout : LaidOut(cancel).height;
  const Vec2 offset = c.hud.HudPlace("map").offset;
  PinLeft(cancel, offset.x + mapRight - size).Set(style::Top, offset.y + mapBottom + Gap);
  return size + Gap;
}

void HudArrangement::ApplyHudArrangement(const Screen& screen) {
  for (const HudLayout::Movable& movable : screen.layout.movables) {
    const Ref<Element> block = movable.key == "party" ? Ref<Element>() : FindMovable(movable);
    if (!block) continue;
    const HudPlacement place = c.hud.HudPlace(movable.key);
    if (movable.key == "joystick")
      ApplyHudOpacity(block, place);
    else
      ApplyHudPlacement(block, place, LaidOutIn(layer, block), {screen.width, screen.height});
    if (movable.key == "toolbar") {
      // Only its button: the open menu has to be readable.
      block->Unset(style::Opacity);
      ApplyHudOpacity(Find("#hud-global-menu"), place);
    }
  }
  PlaceFollowers();
  followers.Restart();  // again after the layout of these changes
}

// Places the blocks that are attached to another block, wherever the player has put that one.
void HudArrangement::PlaceFollowers() const {
  constexpr float LoneBottom = 140, LoneLootShare = 0.45f, Above = 3, NarrowestLoot = 116, SameBand = 12,
                  RoomForLootRows = 240;
  const Rect area = LaidOut(layer);
  if (area.IsEmpty()) return;
  const Ref<Element> shortcuts = Find(".shortcut-stack");
  const Rect stack = SeenIn(layer, shortcuts);
  const float bottom = stack.IsEmpty() ? LoneBottom : std::max(0.f, area.height - stack.y + Above);
  const Ref<Element> supplies = Find("#auto-supplies-bar");
  if (supplies) {
    const Rect controls = stack.IsEmpty() ? Rect{} : SeenIn(layer, shortcuts->Find(".shortcut-row-controls"));
    float right = stack.IsEmpty() ? Edge : area.width - (controls.IsEmpty() ? stack : controls).MaxX();
    // On a phone the ring reaches over the end of the shortcuts.
    const Vec2 size = LaidOut(supplies).Size();
    const Rect wanted{area.width - right - size.x, area.height - bottom - size.y, size.x, size.y};
    for (const std::string_view selector : RingSlots) {
      const Rect slot = SeenIn(layer, Find(selector));
      if (!slot.IsEmpty() && slot.x > area.width / 2 && slot.Overlaps(wanted))
        right = std::max(right, area.width - slot.x + Above);
    }
    PinRight(supplies, std::max(0.f, right)).Set(style::Top, Auto()).Set(style::Bottom, bottom);
  }
  PlaceMenu();
  PlaceSwimButtons();
  if (const Ref<Element> loot = Find("#hud-loot")) {
    const float left = stack.IsEmpty() ? Edge : std::max(0.f, stack.x);
    float widest = stack.IsEmpty() ? area.width * LoneLootShare : stack.width;
    const Rect bar = SeenIn(layer, supplies);
    if (!stack.IsEmpty() && !bar.IsEmpty() && !c.hud.HudPlace("supplies").hidden && bar.MaxY() > stack.y - SameBand)
      widest = std::max(NarrowestLoot, bar.x - left - Above);
    PinLeft(loot, left).Set(style::Top, Auto()).Set(style::Bottom, bottom).Set(style::MaxWidth, widest);
    // Above several rows of shortcuts a phone has no room for several rows of loot.
    loot->ToggleClass("loot-single-row", !stack.IsEmpty() && stack.y < RoomForLootRows);
    // The usual place may be taken by a ring on the left, the party beside several rows, or the swim buttons.
    const Vec2 size = LaidOut(loot).Size(), usual(left, area.height - bottom - size.y);
    const Rect wanted{usual.x + Gap, usual.y + Gap, size.x - 2 * Gap, size.y - 2 * Gap};
    const std::vector<Rect> others = TakenByOthers("#hud-loot");
    if (std::ranges::any_of(others, [&](const Rect& other) { return other.Overlaps(wanted); })) {
      const Rect all{0, 0, area.width, area.height};
      auto place = NearestFreePlace(size, usual, all, others);
      if (!place) place = NearestFreePlace(size, usual, all, TakenByOthers("#hud-loot", 0));
      if (place) PinLeft(loot, place->x).Set(style::Top, place->y).Set(style::Bottom, Auto());
    }
  }
  if (c.hud.placeRingProfiles) c.hud.placeRingProfiles();
  const Ref<Element> timers = Find("#hud-timers");
  if (const Rect map = SeenIn(layer, Find(".map")); timers && !map.IsEmpty()) {
    const Rect pet = SeenIn(layer, Find("#hud-pet"));
    const float top = pet.Overlaps({map.x - 2 * Clearance, map.y, Clearance, map.height}) ? pet.MaxY() + Gap : map.y;
    PinRight(timers, std::max(0.f, area.width - map.x + Clearance)).Set(style::Top, std::max(0.f, top));
  }
}

// Hangs the menu below the toolbar, or above it if there is more room, and keeps it on the screen.
void HudArrangement::PlaceMenu() const {
  constexpr float LeastHeight = 80;
  const Ref<GlobalMenuBar> toolbar = layer->Find<GlobalMenuBar>("#hud-toolbar");
  const Rect bar = SeenIn(layer, toolbar), area = LaidOut(layer);
  if (bar.IsEmpty()) return;
  const Ref<Element>& menu = toolbar->Dropdown();
  const float distance = LaidOut(toolbar).height + Gap;
  const float scale = bar.width / LaidOut(toolbar).width;  // also applies to the menu
  const float above = bar.y, below = area.height - bar.MaxY();
  menu->Set(style::Top, above > below ? Auto() : distance).Set(style::Bottom, above > below ? distance : Auto());
  menu->Set(style::MaxHeight, std::max(LeastHeight, std::max(above, below) - Clearance * scale) / scale);
  const float width = std::min(menu->Resolved(style::Width).value * scale, area.width);
  menu->Set(style::MaxWidth, area.width / scale).Set(style::Right, std::min(0.f, bar.MaxX() - width) / scale);
}

// Places the swim buttons beside the ring, one above the other, or side by side where that is nearer. They belong to
// the combat block and are scaled with it.
void HudArrangement::PlaceSwimButtons() const {
  constexpr float BesideBlock = 64, AboveItsFoot = 70;
  const Ref<Element> combat = Find(".combat"), swim = combat ? combat->Find(".hud-swim") : Ref<Element>();
  const Rect block = SeenIn(layer, combat), area = LaidOut(layer);
  if (LaidOut(swim).IsEmpty() || block.IsEmpty()) return;
  const float scale = block.width / LaidOut(combat).width;
  const float side = std::min(LaidOut(swim).width, LaidOut(swim).height) * scale;
  const std::vector<Rect> others = TakenByOthers(".hud-swim");
  float least = INFINITY;
  for (const Vec2& size : {Vec2(side, 2 * side), Vec2(2 * side, side)}) {
    const float left =
        ControlSettings::leftHanded() ? block.MaxX() + BesideBlock * scale : block.x - BesideBlock * scale - size.x;
    const Vec2 wanted(left, block.MaxY() - AboveItsFoot * scale - size.y);
    const auto place = NearestFreePlace(size, wanted, {0, 0, area.width, area.height}, others);
    if (!place || glm::distance(*place, wanted) >= least) continue;
    least = glm::distance(*place, wanted);
    const Vec2 corner = (*place - block.Position()) / scale;
    swim->Set(style::FlexDirection, size.x < size.y ? FlexDirection::Column : FlexDirection::Row);
    PinLeft(swim, corner.x).Set(style::Top, corner.y).Set(style::Bottom, Auto());
  }
}

}  // namespace orvessa
