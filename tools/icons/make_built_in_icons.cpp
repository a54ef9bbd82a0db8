// Writes the table of the basic actions with their icons, and the signs of the menu and of the immediate-mode skin.
#include <map>

#include "game_data/tables.h"
#include "icons/icons.h"
#include "sample_game/actions.h"

namespace modelling {
namespace {

// The side given for each sign without a ground, in the menu and in the skin alike.
constexpr int BareSide = 96;

// A picture's file name and the sign painted on it. MakePictures unpacks the two by position, so
// their order matters.
struct Use {
  std::string name;
  std::string_view sign;
};

// The name becomes a file and also a style class: "party" gives party.png and .menu-icon-party,
// showing the sign "people". Names therefore have to be unique and fit for both uses.
const Use MenuPictures[] = {{"bag", "bag"},
                            {"book", "book"},
                            {"action", "hand"},
                            {"menu", "menu"},
                            {"gear", "gear"},
                            {"party", "people"},
                            {"trade", "exchange"},
                            {"quests", "scroll"},
                            {"teleport", "gate"},
                            {"raid", "fangs"},
                            {"olympiad", "cup"},
                            {"buffs", "star"},
                            {"collections", "crystal"},
                            {"subjugation", "flame"},
                            {"party-matching", "invite"},
                            {"clan", "shield"},
                            {"ranking", "podium"},
                            {"tessar", "purse"},
                            {"store", "search"},
                            {"craft-points", "hammer"},
                            {"daily", "check"},
                            {"class-tree", "tree"},
                            {"ability", "stars"},
                            {"hardcore", "heart"},
                            {"whoami", "person"},
                            {"mail", "letter"},
                            {"siege", "tower"},
                            {"prime-shop", "stall"},
                            {"auto-hunt", "turn"},
                            {"cabinet", "key"},
                            {"forum", "chat"},
                            {"telegram", "send"},
                            {"tiktok", "note"},
                            {"video", "camera"},
                            {"exit", "exit"},
                            {"voice", "microphone"},
                            {"pvp", "swords"}};

// These get a picture but no style rule.
const Use SkinPictures[] = {{"back", "back"},         {"close", "close"},   {"chat", "chat"},     {"plus", "plus"},
                            {"send", "send"},         {"search", "search"}, {"target", "target"}, {"stop", "stop"},
                            {"silhouette", "person"}, {"run", "boot"},      {"refresh", "turn"},  {"quest", "scroll"},
                            {"potion", "potion"},     {"fire", "flame"},    {"attack", "sword"},  {"arrow", "arrow"},
                            {"joystick", "circle"},   {"knob", "disc"}};

// Paints each action once and notes where its icon went, then writes one table per language. The
// tables differ in their texts but share the places and the pages.
void WriteActions(const Tables& tables) {
  // Seven cells of 114 make 798 pixels, with room for 49 icons on a page.
  constexpr int PageSide = 7 * IconCell;
  // A category that is missing here makes `at` throw, so a new one needs its colour first.
  const std::map<std::string_view, uint32_t> grounds{
      {"basic", 0x4d6068}, {"party", 0x3f6c82}, {"social", 0x8a6a4a}, {"pet", 0x5d7350}, {"summon", 0x6e5a8e}};
  IconSheet sheet(PageSide);
  std::vector<Json::Members> places;
  for (const sample::BasicAction& action : sample::BasicActions()) {
    // The sprite is read before the next Add, which may extend the sheet and leave the reference
    // dangling.
    const AtlasSprite& sprite = sheet.Add({}, SignIcon(action.sign, grounds.at(action.category)));
    // Add places an icon on the last page, so that page's index is the count less one. It has to
    // be read now, before later icons open new pages.
    places.push_back({{"id", action.id},
                      {"category", action.category},
                      {"page", sheet.Pages().size() - 1},
                      {"x", sprite.x},
                      {"y", sprite.y},
                      {"width", sprite.side},
                      {"height", sprite.side}});
  }
  std::vector<Json> pages;
  for (const AtlasPage& page : sheet.Pages()) {
    // The number of pages already listed is the index of this one, starting from 0, and so matches
    // "page" in the entries. The resource is named without ".png"; only the file has it.
    const std::string path = "Mobile/Actions/page-" + std::to_string(pages.size());
    SaveFile(tables.folder / (path + ".png"), EncodePng(PageSide, PageSide, page.picture.rgba));
    pages.push_back(Json::Object({{"resource", path}, {"width", PageSide}, {"height", PageSide}}));
  }
  for (const Language& language : Languages) {
    std::vector<Json> entries;
    for (const sample::BasicAction& action : sample::BasicActions()) {
      // A copy, so that the texts of one language do not end up in the next. The number of
      // finished entries is the index of the current action, which relies on BasicActions giving
      // the same order as in the first loop.
      Json::Members entry = places[entries.size()];
      entry.insert(entry.end(),
                   {{"title", language.Of(action.title)}, {"description", language.Of(action.description)}});
      entries.push_back(Json::Object(entry));
    }
    // With the suffix "-en" the name becomes "actions-en".
    tables.Save(std::string("Mobile/Actions/actions") + language.suffix,
                {{"entries", Json::List(entries)}, {"pages", Json::List(pages)}});
  }
}

// Writes the actions first, then the menu's signs with their style sheet, then the signs of the
// skin.
void MakePictures(const std::filesystem::path& folder) {
  WriteActions({folder});
  std::string styles;
  for (const auto& [word, sign] : MenuPictures) {
    // Serves both as the file's path, with ".png" added, and as the address in the style rule,
    // without it.
    const std::string path = "MobileInterface/MenuIcons/" + word;
    SaveFile(folder / (path + ".png"), BareSign(sign, BareSide).Png());
    styles += ".menu-icon-" + word + " { background-image: url(\"" + path + "\"); background-fit: contain; }\n";
  }
  // Saved after the loop, when each menu sign has added its rule.
  SaveFile(folder / "MobileInterface/MenuIcons.css", styles);
  for (const auto& [name, sign] : SkinPictures)
    SaveFile(folder / "MobileSkin" / (name + ".png"), BareSign(sign, BareSide).Png());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakePictures); }
