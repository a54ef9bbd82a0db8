/*
 * Checks how an interface layout in JSON is read and how a delivered skin manifest is judged. Text
 * that is no layout at all is refused with an exception, while odd values inside a valid one are
 * replaced, limited or skipped so that the rest still works. The manifest tests change one thing
 * at a time in a good manifest and tell a bundle that does not suit the client, which gives an
 * empty result, from a broken manifest, which throws.
 */
#include "ui/skin/hud_layout.h"

#include <gmock/gmock.h>

#include "ui/skin/hud_skin_delivery.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// Adds the schema version that Parse insists on, so a test names just the members it cares about.
std::shared_ptr<const HudLayout> With(std::string_view members) {
  return HudLayout::Parse(Concat(R"({"schema_version":1,)", members, "}"));
}

std::vector<std::string> Keys(const HudLayout& layout) {
  std::vector<std::string> keys;
  for (const HudLayout::Movable& block : layout.movables) keys.push_back(block.key);
  return keys;
}

TEST(HudLayout, RefusesWhatIsNoLayout) {
  const std::string least = R"({"schema_version":1})";
  // Spaces pad the smallest valid text, so only its length differs: 65536 bytes are read and 65537
  // are refused. Broken JSON gives another exception type than valid JSON with unsuitable content.
  for (const std::string& text : {std::string(), std::string("{}"), std::string(R"({"schema_version":2})"),
                                  least + std::string(65537 - least.size(), ' ')})
    EXPECT_THROW(HudLayout::Parse(text), DataError);
  EXPECT_THROW(HudLayout::Parse("{"), FormatError);
  EXPECT_EQ(HudLayout::Parse(least + std::string(65536 - least.size(), ' '))->movables.size(), 27u);
}

TEST(HudLayout, RepairsItsNumbers) {
  const auto layout =
      With(R"("joystick":{"size":1e300,"anchor":"top-right","radius":null},"hero":{"offset_y":-5},"chat":null,
      "action_panel":{"per_line":-3,"anchor":"middle"},"farm_zone":{"color":"#1122334455"},
      "combat_ring":{"angles":[720,1,2,3,4,5,6,7,8,9]})");
  // The size 1e300 is held at 260, the offset -5 at 0 and the -3 per line at 1. A null radius and
  // a null chat give the defaults 0.35 and 255.
  EXPECT_EQ(
      std::tuple(layout->joystickSize, layout->joystickRadius, layout->heroOffsetY, layout->chatWidth, layout->perLine),
      std::tuple(260, 0.35f, 0, 255, 1));
  // The unknown anchor "middle" falls back to the bottom right. A colour with ten digits is
  // replaced as well, and of ten angles the first eight stay, with 720 held at 360.
  EXPECT_TRUE(layout->joystickRight && layout->joystickTop && layout->panelRight && !layout->panelTop);
  EXPECT_EQ(layout->farmZoneColor, "#F2CF5B");
  EXPECT_THAT(layout->ringAngles, ElementsAre(360, 1, 2, 3, 4, 5, 6, 7));
}

TEST(HudLayout, KeepsOnlyTheSlotsThatItCanRun) {
  for (const char* bad :
       {"action:65536", "shortcut:120", "shortcut:-1", "tab:Inventory", "window:chat", "action:", ":5", "run:1"})
    EXPECT_FALSE(HudLayout::TryCommand(bad)) << bad;
  const auto layout =
      With(R"("action_panel":{"slots":[null,{"command":"x"},{"command":"shortcut:119","glyph":"none such"},
      {"command":"window:Map","glyph":"bag","label":"абвгдеёжзийклмнопрстуфхцчшщ"}]})");
  // The null and the unknown command are skipped and counted. An unknown glyph costs the slot only
  // its glyph, and 119 is the highest shortcut, as 120 is refused above. The label of 27 letters
  // is cut to 24, counted in letters and not in bytes.
  ASSERT_EQ(layout->slots.size(), 2u);
  EXPECT_EQ(layout->skippedSlots, 2);
  EXPECT_EQ(std::tie(layout->slots[0].id, layout->slots[0].glyph), std::tuple(119, ""));
  EXPECT_EQ(std::tie(layout->slots[1].name, layout->slots[1].glyph, layout->slots[1].label),
            std::tuple("Map", "bag", "абвгдеёжзийклмнопрстуфхц"));
}

TEST(HudLayout, AnOldOneGetsTheBlocksThatCameLater) {
  EXPECT_THAT(Keys(*With(R"("arrangement":{"elements":[]})")),
              ElementsAre("timers", "party", "supplies", "loot", "voice", "pvp", "ringprofiles", "nearby"));
  // The entry "bad" is dropped because its selector starts with neither # nor a dot. The old voice
  // selector under the key "mic" is renamed and counts as the voice block, so no second one is
  // added. The added pvp follows the toolbar, while the others go to the end.
  const auto layout = With(R"("arrangement":{"elements":[{"key":"toolbar","selector":"#t"},{"key":"bad","selector":"t"},
      {"key":"mic","selector":"#hud-voice"},{"key":"map","selector":".map","width":0.1}]})");
  EXPECT_THAT(Keys(*layout), ElementsAre("toolbar", "pvp", "mic", "map", "timers", "party", "supplies", "loot",
                                         "ringprofiles", "nearby"));
  EXPECT_EQ(layout->FindMovable("mic")->selector, "#hud-quick-voice");
  // The missing scale becomes 0.65, and the width 0.1 is raised to 0.3.
  EXPECT_EQ(std::tie(layout->FindMovable("map")->scale, layout->FindMovable("map")->width), std::tuple(0.65f, 0.3f));
}

TEST(HudSkinDelivery, TakesTheLastBundleForThisClientFromASoundManifest) {
  const auto blob = [](char digit, std::int64_t bytes) { return DeliveredFile::Of(std::string(64, digit), bytes); };
  const HudSkinManifest sound{
      1, 1, std::string(64, 'a'), "1.0.7", blob('1', 10), {{{"Android", blob('2', 5)}, {"Android", blob('3', 5)}}}};
  // Each change works on a fresh copy, so no case inherits the damage of the one before.
  const auto after = [&](auto change) {
    HudSkinManifest manifest = sound;
    change(manifest);
    return HudSkinDelivery::Validate(manifest, "Android", "1.0.0");
  };
  // Two bundles name Android, and the later one wins. The engine version 1.0.7 suits the client's
  // 1.0.0, so the last number may differ.
  EXPECT_EQ(after([](auto&) {}), blob('3', 5));
  EXPECT_FALSE(after([](auto& m) { m.uiApi = 2; }));
  EXPECT_FALSE(after([](auto& m) { m.engineVersion = "1.01.0"; }));
  EXPECT_TRUE(after([](auto& m) { m.engineVersion = ""; }));
  EXPECT_FALSE(after([](auto& m) { m.bundles->clear(); }));
  EXPECT_THROW(after([](auto& m) { m.bundles->resize(9, m.bundles->front()); }), DataError);
  EXPECT_THROW(after([](auto& m) { m.bundles.reset(); }), DataError);
  EXPECT_THROW(after([](auto& m) { m.layout.bytes = 65537; }), DataError);
  EXPECT_THROW(after([](auto& m) { m.layout.path = "../layout"; }), DataError);
  // 8388609 is one byte more than 8 << 20. The oversized bundle is the first, not the one that
  // would be chosen, and still the whole manifest is refused.
  EXPECT_THROW(after([](auto& m) { m.bundles->front().blob.bytes = 8388609; }), DataError);
}

}  // namespace
}  // namespace orvessa
