/*
 * Turns a skin's JSON text into a HudLayout. Parse checks the length and the schema, then hands
 * one member object of the root to each reader, which fills its own fields through Section, where
 * defaults and bounds are applied. The readers share no state but the layout, so an absent object
 * leaves its part at the defaults. Lists are capped, and entries that cannot be used are dropped
 * while the rest is kept. The arrangement is completed last with blocks that its list lacks.
 */
#include "ui/skin/hud_layout.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

using Movable = HudLayout::Movable;

// MostSlots also bounds the buttons per line, and MostAngles is also the number of ring blocks in
// DefaultMovables. The default blocks number 27, so MostMovables leaves room for five more.
constexpr std::size_t MostSlots = 24, MostAngles = 8, MostMovables = 32;
constexpr int LongestCommand = 48, LongestLabel = 24, LongestColor = 9, LastAction = 65535, LastShortcut = 119;
constexpr std::string_view Tabs[] = {"inventory", "skills", "character", "stats",
                                     "actions",   "macros", "menu",      "settings"};
constexpr std::string_view Windows[] = {"Chat", "Friends", "Quests", "Clan",    "Party",         "PartyMatching",
                                        "Map",  "Pet",     "Mail",   "Recipes", "PrivateStores", "Residences"};

// Reads an object of the document. If the object or a member is absent or null, the defaults apply.
class Section {
 public:
  explicit Section(const std::optional<JsonValue>& object) : object(object) {}

  // An explicit null counts as absent, so "size": null gives the same result as no size. Get and
  // the list readers rely on this and need no null check of their own.
  std::optional<JsonValue> Member(std::string_view name) const {
    const auto member = object && !object->IsNull() ? object->Find(name) : std::nullopt;
    return member && !member->IsNull() ? member : std::nullopt;
  }
  template <class T>
  T Get(std::string_view name, T otherwise = {}) const {
    const auto value = Member(name);
    return value ? FromJsonValue<T>(*value) : otherwise;
  }
  // Out-of-range values are moved to the nearest bound, not replaced by the default: a joystick
  // size of 500 becomes 260. The bounds are not applied to the default when a value is not finite,
  // so pass one that lies within them.
  float Number(std::string_view name, float otherwise, float lowest, float highest) const {
    const double value = Get<double>(name, otherwise);
    return std::isfinite(value) ? float(Clamp(value, lowest, highest)) : otherwise;
  }
  std::string Label(std::string_view name) const { return std::string(Cut16(Get<std::string>(name), LongestLabel)); }

 private:
  std::optional<JsonValue> object;
};

// The fallback decides when the anchor names no side. An empty anchor puts the joystick on the
// left and the action panel on the right; "top-left" gives left for both.
bool Horizontal(std::string_view anchor, bool fallbackRight) {
  return anchor.ends_with("-right") || (fallbackRight && !anchor.ends_with("-left"));
}

void ReadJoystick(const Section& json, HudLayout& layout) {
  const auto anchor = json.Get<std::string>("anchor");
  layout.joystickRight = Horizontal(anchor, false);
  // Without the "top-" prefix the joystick stands at the bottom, also when the anchor is empty or
  // unknown.
  layout.joystickTop = anchor.starts_with("top-");
  layout.joystickMirror = json.Get("mirror_left_handed", true);
  layout.joystickOffsetX = json.Number("offset_x", 12, 0, 400);
  layout.joystickOffsetY = json.Number("offset_y", 12, 0, 400);
  layout.joystickSize = json.Number("size", 120, 48, 260);
  layout.joystickCompactSize = json.Number("compact_size", 78, 40, 200);
  layout.joystickCompactRaise = json.Number("compact_raise", 48, 0, 200);
  layout.joystickMaxWidthShare = json.Number("max_width_share", 0.28f, 0.1f, 0.5f);
  layout.joystickMaxHeightShare = json.Number("max_height_share", 0.4f, 0.1f, 0.6f);
  layout.joystickDeadZone = json.Number("dead_zone", 0.16f, 0.05f, 0.4f);
  layout.joystickRadius = json.Number("radius", 0.35f, 0.2f, 0.6f);
  layout.joystickTravel = json.Number("travel", 0.28f, 0.1f, 0.45f);
}

// A slot with an unknown command is counted and takes no place in the list. Once 24 slots are
// stored, further entries are ignored without being counted.
void ReadSlot(const Section& json, HudLayout& layout) {
  if (layout.slots.size() == MostSlots) return;
  std::optional<HudSlot> slot = HudLayout::TryCommand(json.Get<std::string>("command"));
  if (!slot) {
    ++layout.skippedSlots;
    return;
  }
  // An unsupported glyph does not cost the slot: it is kept with an empty glyph.
  if (const auto glyph = json.Get<std::string>("glyph"); std::ranges::count(ToolkitGlyph::SupportedKinds(), glyph))
    slot->glyph = glyph;
  slot->label = json.Label("label");
  layout.slots.push_back(std::move(*slot));
}

void ReadActionPanel(const Section& json, HudLayout& layout) {
  const auto anchor = json.Get<std::string>("anchor");
  layout.panelEnabled = json.Get("enabled", true);
  layout.panelRight = Horizontal(anchor, true);
  layout.panelTop = anchor.starts_with("top-");
  layout.panelMirror = json.Get("mirror_left_handed", true);
  layout.panelRow = json.Get<std::string>("direction") == "row";
  layout.panelOffsetX = json.Number("offset_x", 12, 0, 800);
  layout.panelOffsetY = json.Number("offset_y", 150, 0, 800);
  layout.panelCompactOffsetY = json.Number("compact_offset_y", 108, 0, 800);
  layout.slotSize = json.Number("slot_size", 48, 28, 96);
  layout.compactSlotSize = json.Number("compact_slot_size", 38, 24, 96);
  layout.gap = json.Number("gap", 6, 0, 24);
  // At least one button per line, so a per_line of 0 becomes 1, and 100 becomes 24.
  layout.perLine = Clamp(json.Get("per_line", 4), 1, int(MostSlots));
  // There are no default buttons: without this member the panel stays enabled but its slot list is
  // empty.
  if (const auto slots = json.Member("slots"))
    slots->ForEachItem([&](const JsonValue& slot) { ReadSlot(Section(slot), layout); });
}

void ReadRing(const Section& json, HudLayout& layout) {
  layout.ringEnabled = json.Get("enabled", true);
  layout.ringMirror = json.Get("mirror_left_handed", true);
  layout.ringAssignableAttack = json.Get("assignable_attack", true);
  layout.forceToggleEnabled = json.Get("force_toggle", true);
  layout.forceToggleAngle = json.Number("force_angle", 18, -360, 360);
  layout.ringSlotSize = json.Number("slot_size", 44, 28, 96);
  layout.ringCompactSlotSize = json.Number("compact_slot_size", 36, 24, 96);
  layout.ringGap = json.Number("gap", 14, 0, 80);
  layout.ringCompactGap = json.Number("compact_gap", 8, 0, 80);
  layout.ringIconCenterAlpha = json.Number("icon_center_alpha", 0.75f, 0.1f, 1);
  layout.ringIconRimAlpha = json.Number("icon_rim_alpha", 0.25f, 0, 1);
  layout.ringHoldSeconds = json.Number("hold_seconds", 0.55f, 0.25f, 2);
  // The five default angles apply when the member is absent or null; an empty array leaves the
  // ring without angles. Angles after the eighth are dropped, and the others are clamped, so 400
  // becomes 360.
  for (const double angle : json.Get<std::vector<double>>("angles", {182, 152, 122, 92, 62})) {
    if (layout.ringAngles.size() < MostAngles) layout.ringAngles.push_back(float(Clamp(angle, -360, 360)));
  }
}

void ReadHero(const Section& json, HudLayout& layout) {
  layout.heroOffsetX = json.Number("offset_x", 0, -120, 200);
  layout.heroOffsetY = json.Number("offset_y", 0, 0, 200);
  // Each width is bounded on its own, and nothing here orders the three: a width of 120 with a
  // compact_width of 420 is accepted.
  layout.heroWidth = json.Number("width", 255, 120, 420);
  layout.heroCompactWidth = json.Number("compact_width", 195, 100, 420);
  layout.heroNarrowWidth = json.Number("narrow_width", 180, 100, 420);
}

void ReadChat(const Section& json, HudLayout& layout) {
  // Off unless the skin asks for it, unlike the enabled and mirror switches of the other sections.
  layout.chatSplitSystem = json.Get("split_system", false);
  layout.chatOffsetX = json.Number("offset_x", 0, -120, 200);
  layout.chatWidth = json.Number("width", 255, 120, 480);
  layout.chatCompactWidth = json.Number("compact_width", 194, 100, 480);
  layout.chatNarrowWidth = json.Number("narrow_width", 180, 100, 480);
  layout.chatGap = json.Number("gap", 4, 0, 40);
  layout.systemHeight = json.Number("system_height", 64, 24, 240);
  layout.systemCompactHeight = json.Number("compact_system_height", 46, 20, 240);
  layout.chatHeight = json.Number("chat_height", 120, 24, 300);
  layout.chatCompactHeight = json.Number("compact_chat_height", 95, 24, 300);
}

void ReadFarmZone(const Section& json, HudLayout& layout) {
  const auto color = json.Get<std::string>("color");
  layout.farmZoneEnabled = json.Get("enabled", true);
  // Nine characters are enough for "#RRGGBBAA". Only the length is tested, so a short text that is
  // no color is passed on as it is.
  layout.farmZoneColor = color.empty() || Length16(color) > LongestColor ? "#F2CF5B" : color;
  layout.farmZoneOpacity = json.Number("opacity", 0.34f, 0.05f, 1);
  layout.farmZoneHeight = json.Number("height", 0.8f, 0.2f, 5);
}

// Used for the default blocks and for those a skin lists, so a listed "map" without a scale also
// starts at 0.65. Keys not named here keep the factor 1.
Movable WithDefaultSize(Movable block) {
  const std::string& key = block.key;
  if (key == "target") block.scale = block.width = 0.9f;
  if (key == "map") block.scale = 0.65f;
  if (key == "chat" || key == "system" || key == "party" || key == "shortcuts") block.scale = 0.8f;
  if (key == "supplies" || key == "loot") block.scale = 0.95f;
  return block;
}

std::vector<Movable> DefaultMovables() {
  std::vector<Movable> blocks{{"hero", ".hero", L::N("Персонаж: CP/HP/MP и расходники")},
                              {"system", ".chat-system-log", L::N("Системные сообщения")},
                              {"chat", ".chat", L::N("Чат")},
                              {"party", "#hud-party-list", L::N("Группа")},
                              {"supplies", "#auto-supplies-bar", L::N("Автоиспользование")},
                              {"loot", "#hud-loot", L::N("Добыча рядом")},
                              {"timers", "#hud-timers", L::N("Таймеры")},
                              {"target", ".target", L::N("Цель")},
                              {"map", ".map", L::N("Мини-карта")},
                              {"toolbar", "#hud-toolbar", L::N("Меню и окна")},
                              {"pvp", "#hud-quick-pvp", "PvP"},
                              {"voice", "#hud-quick-voice", L::N("Голос")},
                              {"shortcuts", ".shortcut-stack", L::N("Быстрая панель")},
                              {"combat", ".combat", L::N("Атака и боевые кнопки")},
                              {"attack", "#hud-primary-action", L::N("Атака")}};
  // Slot numbers start at 1: the third block is "ring3" with the selector "#hud-ring-slot-3" and
  // the title "3".
  for (std::size_t slot = 1; slot <= MostAngles; ++slot)
    blocks.push_back({Concat("ring", slot), Concat("#hud-ring-slot-", slot), Concat(slot)});
  blocks.insert(blocks.end(), {{"ringprofiles", "#hud-ring-profiles", L::N("Профили кнопок")},
                               {"nearby", "#hud-nearby-targets", L::N("Цели рядом")},
                               {"cancel", "#hud-cancel-action", L::N("Отмена действия")},
                               {"joystick", "#hud-joystick", L::N("Джойстик")}});
  for (Movable& block : blocks) block = WithDefaultSize(block);
  return blocks;
}

// Appends one block, or nothing if the key is empty, the selector is not "." or "#" followed by
// something, or the list is full. Equal keys are not filtered out; FindMovable then returns the
// first.
void ReadMovable(const Section& json, std::vector<Movable>& blocks) {
  Movable block =
      WithDefaultSize({json.Get<std::string>("key"), json.Get<std::string>("selector"), json.Label("title")});
  const bool selects = block.selector.size() > 1 && (block.selector[0] == '.' || block.selector[0] == '#');
  if (block.key.empty() || !selects || blocks.size() == MostMovables) return;
  // Older skins name the buttons, which now stand in blocks of their own.
  if (block.selector == "#hud-force-attack") block.selector = "#hud-quick-pvp";
  // Renaming has to come before AddMissingMovables, which compares the new selectors and would
  // otherwise add a second block for the same button.
  if (block.selector == "#hud-voice") block.selector = "#hud-quick-voice";
  // An absent, zero or negative factor keeps the default of the block's key. A positive one
  // replaces it within the bounds: 0.1 becomes 0.3, and 5 becomes 2.
  if (json.Get<double>("scale") > 0) block.scale = json.Number("scale", 1, 0.3f, 2);
  if (json.Get<double>("width") > 0) block.width = json.Number("width", 1, 0.3f, 2.5f);
  if (json.Get<double>("height") > 0) block.height = json.Number("height", 1, 0.3f, 2.5f);
  blocks.push_back(std::move(block));
}

// Adds the blocks that were introduced later: every layout offers them, even if it is older.
void AddMissingMovables(std::vector<Movable>& blocks) {
  // `after` is the key of the block to insert behind. `alsoBySelector` skips the addition when a
  // block under another key already has the selector. `elseFirst` puts the block in front, not at
  // the end, when the neighbour is absent.
  struct Later {
    std::string_view key, after;
    bool alsoBySelector = false, elseFirst = false;
  };
  // The order matters: "supplies" precedes "loot", and "ringprofiles" precedes "nearby", because
  // the second looks for the first. "voice" and "pvp" both go directly behind "toolbar", so the
  // later "pvp" ends up before "voice".
  constexpr Later Blocks[] = {{"party", "chat"},
                              {"supplies", "shortcuts"},
                              {"loot", "supplies"},
                              {.key = "timers", .after = "map", .elseFirst = true},
                              {"voice", "toolbar", true},
                              {"pvp", "toolbar", true},
                              {"ringprofiles", "ring8", true},
                              {"nearby", "ringprofiles", true}};
  const std::vector<Movable> defaults = DefaultMovables();
  for (const Later& later : Blocks) {
    // The result is used without a check, so every key in the table above must also occur in
    // DefaultMovables.
    const Movable& block = *std::ranges::find(defaults, later.key, &Movable::key);
    if (blocks.size() == MostMovables || std::ranges::count(blocks, block.key, &Movable::key)) continue;
    if (later.alsoBySelector && std::ranges::count(blocks, block.selector, &Movable::selector)) continue;
    // Looked up anew in each round, since an insertion can invalidate iterators into the list. For
    // a list of "chat" and "map", "party" goes between them, "supplies" goes to the end because
    // "shortcuts" is absent, and "timers" then follows "map".
    const auto neighbour = std::ranges::find(blocks, later.after, &Movable::key);
    blocks.insert(neighbour != blocks.end() ? neighbour + 1 : later.elseFirst ? blocks.begin() : blocks.end(), block);
  }
}

void ReadArrangement(const Section& json, HudLayout& layout) {
  layout.arrangementEnabled = json.Get("enabled", true);
  layout.arrangementGrid = json.Number("grid", 4, 1, 32);
  // An absent list gives the full defaults, but an empty array does not: it ends up with just the
  // eight blocks that AddMissingMovables adds.
  if (const auto elements = json.Member("elements"))
    elements->ForEachItem([&](const JsonValue& element) { ReadMovable(Section(element), layout.movables); });
  else
    layout.movables = DefaultMovables();
  AddMissingMovables(layout.movables);
}

}  // namespace

std::shared_ptr<const HudLayout> HudLayout::Parse(std::string_view text) {
  if (text.empty() || Length16(text) > LongestText) throw DataError("HUD layout is empty or too large");
  const JsonDocument document(text);
  const Section root(document.Root());
  // A missing version reads as 0 and is therefore refused too.
  if (root.Get<int>("schema_version") != 1) throw DataError("Unsupported HUD layout schema");
  auto layout = std::make_shared<HudLayout>();
  ReadJoystick(Section(root.Member("joystick")), *layout);
  ReadActionPanel(Section(root.Member("action_panel")), *layout);
  ReadRing(Section(root.Member("combat_ring")), *layout);
  ReadHero(Section(root.Member("hero")), *layout);
  ReadChat(Section(root.Member("chat")), *layout);
  ReadFarmZone(Section(root.Member("farm_zone")), *layout);
  ReadArrangement(Section(root.Member("arrangement")), *layout);
  return layout;
}

const std::shared_ptr<const HudLayout>& HudLayout::Default() {
  // With nothing but the version, every section falls back to its defaults. The text is parsed on
  // the first call, and later calls return the same shared layout.
  static const auto layout = Parse(R"({"schema_version":1})");
  return layout;
}

// Splits at the first colon and matches words and names exactly, including case: "window:Map" is
// accepted, "window:map" is not. "shortcut:119" gives slot 119, while "shortcut:120" gives
// nothing.
std::optional<HudSlot> HudLayout::TryCommand(std::string_view command) {
  const std::size_t colon = command.find(':');
  if (colon == std::string_view::npos || Length16(command) > LongestCommand) return std::nullopt;
  const std::string_view word = command.substr(0, colon), argument = command.substr(colon + 1);
  // An argument that is no integer becomes -1, which fails both range checks below. For tabs and
  // windows the number is not used.
  const int number = ParseInteger<int>(argument).value_or(-1);
  if (word == "action" && number >= 0 && number <= LastAction) return HudSlot{HudCommandKind::Action, number};
  if (word == "shortcut" && number >= 0 && number <= LastShortcut) return HudSlot{HudCommandKind::Shortcut, number};
  if (word == "tab" && std::ranges::count(Tabs, argument))
    return HudSlot{HudCommandKind::Tab, 0, std::string(argument)};
  if (word == "window" && std::ranges::count(Windows, argument))
    return HudSlot{HudCommandKind::Window, 0, std::string(argument)};
  return std::nullopt;
}

// The pointer leads into `movables`, so it is valid only while the layout exists and that list is
// unchanged.
const HudLayout::Movable* HudLayout::FindMovable(std::string_view key) const {
  const auto found = std::ranges::find(movables, key, &Movable::key);
  return found == movables.end() ? nullptr : &*found;
}

}  // namespace orvessa
