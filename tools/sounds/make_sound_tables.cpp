// make_sound_tables FOLDER: the built-in tables that say when and where the sounds of the sample bank are heard.
#include <algorithm>

#include "modelling/json.h"
#include "modelling/output.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/places.h"
#include "sample_game/skills.h"
#include "sample_game/terrain.h"

namespace sounds {
namespace {

using namespace orvessa::sample;
using modelling::Json, modelling::SaveFile;

// Gives each clip a number on first use and writes that number wherever a sound is named. The Bind
// methods fill the lists and Table puts them together at the end. Table is meant for one call: a
// second would add the entries again.
class Bindings {
 public:
  Json Table() {
    for (const Skill& skill : Skills()) Bind(skill);
    for (const NpcTemplate& npc : NpcTemplates()) Bind(npc);
    for (const Item& item : Items()) Bind(item);
    for (const Body& body : Bodies()) characters.push_back(Person({"name", body.profile}, body.sex));
    return Json::Object({{"schema_version", 1},
                         {"bank_version", BANK_VERSION},
                         {"clips", Json::List(clips)},
                         {"profiles", Json::List(profiles)},
                         {"skills", Json::List(skills)},
                         {"characters", Json::List(characters)},
                         {"npcs", Json::List(npcs)},
                         {"weapons", Json::List(weapons)},
                         {"animations", Json::List(animations)}});
  }

 private:
  // A number never changes once given, since names are only appended. A name asked for again gets
  // its old number.
  int Clip(const std::string& name) {
    if (std::ranges::count(clips, name) == 0) clips.push_back(name);
    return int(std::ranges::find(clips, name) - clips.begin());
  }
  // Lists three takes in seven places: the client uses one counter for the variants of all sounds, and seven has no
  // factor in common with the number of sounds of a blow.
  Json Takes(const std::string& name) {
    // Declared one after the other, so that new takes are numbered in the order 01, 02, 03.
    const int a = Clip(name + "_01"), b = Clip(name + "_02"), c = Clip(name + "_03");
    return Json::List({a, b, c, b, a, c, b});
  }
  // A cry at every blow would be tiresome.
  Json NowAndThen(const std::string& name) { return Json::List({Clip(name), 0, 0, Clip(name), 0, 0, 0}); }

  Json Sound(const std::string& name, bool atTarget = false) {
    return Json::Object(
        {{"clip", Clip("SkillSound." + name)}, {"source", atTarget ? 2 : 1}, {"volume", 0.9}, {"radius", 0.8}});
  }

  void Bind(const Skill& skill) {
    if (skill.use == SkillUse::Passive) return;
    // A skill aimed at the ground gets the fire sound whatever its kind, since that test comes
    // first. The release of a skill that does not hurt is marked as heard at the target.
    const bool hurts = skill.kind == SkillKind::Strike || skill.target == SkillTarget::Enemy;
    const char* release = skill.target == SkillTarget::Ground ? "Magic.fire"
                          : hurts                             ? (skill.magic ? "Magic.release" : "Might.strike")
                          : skill.kind == SkillKind::Heal     ? "Magic.heal"
                                                              : "Magic.ward";
    std::vector<Json> start;
    if (skill.magic && skill.castMilliseconds > 0) start.push_back(Sound("Magic.gather"));
    // The profile's number is the size before it is added, so it counts from 0: this line must
    // stay ahead of the next.
    skills.push_back(Json::Object({{"id", skill.id}, {"level", 1}, {"profile", profiles.size()}}));
    profiles.push_back(Json::Object({{"start", Json::List(start)}, {"release", Json::List({Sound(release, !hurts)})}}));
  }

  Json Person(Json::Members::value_type who, Sex sex) {
    const std::string voice = sex == Sex::Male ? "ChrSound.Voice.man" : "ChrSound.Voice.woman";
    return Json::Object({who,
                         {"attack", Takes("ItemSound.Weapon.heavy")},
                         {"damage", NowAndThen(voice + "_breath")},
                         {"defence", Takes("ItemSound.Impact.leather")},
                         {"dialog", Json::List({Clip(voice + "_greeting")})}});
  }

  void Bind(const NpcTemplate& npc) {
    // An NPC with a body has a human voice and gets no animation entry; the others die with a cry
    // of their own.
    if (npc.body) return npcs.push_back(Person({"id", npc.id}, npc.body->sex));
    const std::string cry = "MonSound." + std::string(npc.cry) + ".";
    const Json dying = Json::Object({{"time", 0.1}, {"volume", 1}, {"clip", Clip(cry + "death")}});
    const Json death = Json::Object({{"name", "death"}, {"events", Json::List({dying})}});
    animations.push_back(Json::Object({{"sequences", Json::List({death})}}));
    // Unlike the profiles, "anim" is read after the push and so counts from 1.
    npcs.push_back(
        Json::Object({{"id", npc.id},
                      {"anim", animations.size()},
                      {"voice", NowAndThen(cry + "attack")},
                      {"damage", NowAndThen(cry + "pain")},
                      {"defence", Takes(npc.cry == "Crab" ? "ItemSound.Impact.shell" : "ItemSound.Impact.flesh")}}));
  }

  void Bind(const Item& item) {
    if (item.family.empty() || item.family == "shield") return;
    const std::string swing = item.family == "Bow"                            ? "bow"
                              : item.family == "1HS" || item.family == "Dual" ? "swing"
                                                                              : "heavy";
    weapons.push_back(Json::Object({{"id", item.id}, {"attack", Takes("ItemSound.Weapon." + swing)}}));
  }

  // One entry stands here from the start, so the first name that Clip adds gets 1, and 0 stays
  // free for the silent turns in NowAndThen.
  std::vector<std::string> clips{""};
  std::vector<Json> profiles, skills, characters, npcs, weapons, animations;
};

// These numbers link two outputs: the rows of music.json and the zones of each tile. Both are
// written from this enum in one run, so they agree.
enum Music { Town = 1, Meadows, Wood, Snow, Night };

Json MusicList() {
  const auto row = [](Music id, std::initializer_list<Json> tracks) {
    return Json::Object({{"id", int(id)}, {"tracks", Json::List(tracks)}});
  };
  return Json::Object({{"rows", Json::List({row(Town, {"harbour", "market"}),
                                            row(Meadows, {"market", "wood", "harbour"}), row(Wood, {"wood", "pass"}),
                                            row(Snow, {"pass", "wood"}), row(Night, {"night", "pass"})})}});
}

// Two emitters play at most, and the loops come first: so they stand far enough apart to leave room for the birds.
class TileMap {
 public:
  explicit TileMap(const Tile& tile) : tile(tile) {}

  std::string Name() const { return std::to_string(tile.x) + "_" + std::to_string(tile.y); }

  // Goes through the same places for every tile; Emit and Zone drop what lies outside. It fills
  // its lists as it runs, so each map is asked only once.
  Json Table() {
    Emit("Water.stream", places::Fountain, Always, Looping, 8, 0.45);
    Emit("Water.stream", places::Bridge, Always, Looping, 12, 0.6);
    Emit("Water.stream", places::Waterfall, Always, Looping, 14, 1);
    Emit("Town.bell", places::Square, ByDay, 1, 60, 0.7);
    for (const Point& place : {places::PierHead, places::IslePier}) Emit("Birds.gulls", place, ByDay, 4, 45, 0.9);
    Emit("Water.surf", places::IslePier, Always, Looping, 40, 0.7);
    // Coordinates are in hundredths of a metre, so the surf stands every 29 m with a radius of 19
    // m, and neighbours overlap by 9 m.
    for (int x = places::Quay.x - 17 * ShoreStep; x < Sea.maxX; x += ShoreStep)
      Emit("Water.surf", {x, Sea.minY + 500, WaterLevel}, Always, Looping, 19, 0.8);
    // Land points are 81.92 m apart. With a radius of 52 m neighbours overlap, but the middle of
    // four points, 57.9 m from each, is out of reach of these loops. In the cold the radius is 67
    // m and covers it.
    for (int x = tile.MinX() + 640; x < tile.MinX() + Tile::Size; x += LandStep) {
      for (int y = tile.MinY() + 7700; y < tile.MinY() + Tile::Size; y += LandStep)
        Populate({x, y, int(GroundZ(x, y))});
    }

    const Point middle{tile.MinX() + Tile::Size / 2, tile.MinY() + Tile::Size / 2};
    // The whole tile gets its climate's music. Town and camp add boxes of their own with shorter
    // pauses, but only in a tile that holds their middle.
    Zone(middle, Tile::Size / 2,
         tile.climate == Climate::Cold        ? Snow
         : tile.climate == Climate::Temperate ? Wood
                                              : Meadows,
         100);
    Zone({82600, 148800}, 2700, Town, 50);
    Zone(places::SnowCamp, 2500, Snow, 60);
    return Json::Object({{"ambientVersion", 2},
                         {"name", Name()},
                         {"emitters", Json::List(emitters)},
                         {"volumes", Json::List(volumes)}});
  }

 private:
  enum Time { Always, ByDay, AtNight };
  static constexpr int Looping = 100, LandStep = 8192, ShoreStep = 2900;

  void Populate(Point at) {
    constexpr int Reach = 52;
    // The order of the tests matters: a cold tile gets only wind here, even over water; water
    // elsewhere gets nothing; the town gets crickets but no wind or birdsong.
    if (tile.climate == Climate::Cold) return Emit("Air.wind", at, Always, Looping, Reach + 15, 0.9);
    if (WaterZ(at.x, at.y)) return;
    Emit("Night.crickets", at, AtNight, Looping, Reach, 0.8);
    if (TownDistance(at.x, at.y) <= 0) return;
    const bool isWood = tile.climate == Climate::Temperate;
    Emit("Air.wind", at, ByDay, Looping, Reach, 0.4);
    for (const char* take : {"1", "2", "3"})
      Emit(std::string("Birds.song_0") + take, at, ByDay, isWood ? 4 : 2, 70, 0.9);
    if (isWood) Emit("Night.owl", at, AtNight, 2, 70, 0.9);
  }

  // `often`: in 100 seconds. The radius is in metres.
  void Emit(const std::string& clip, Point at, Time time, int often, int radius, double volume) {
    if (!tile.Holds(at.x, at.y)) return;
    // Ids count from 1. The position turns into metres, with x mirrored and the height in the
    // middle: x 82600, y 148800 and z 0 become -826, 0 and 1488.
    emitters.push_back(Json::Object({{"id", emitters.size() + 1},
                                     {"type", int(time)},
                                     {"random", often},
                                     {"clip", "AmbSound." + clip},
                                     {"position", Json::List({-at.x / 100.0, at.z / 100.0, at.y / 100.0})},
                                     {"radius", radius},
                                     {"volume", volume},
                                     {"pitch", 1}}));
  }

  // A box from the bottom of the sea to above the ridges.
  void Zone(Point middle, int half, Music music, int pauseSeconds) {
    // Only the middle decides, so a box near a border may reach past the tile.
    if (!tile.Holds(middle.x, middle.y)) return;
    std::vector<double> points;
    // The bits of the number choose the side: 1 for x, 2 for the height, 4 for y. Corner 5
    // therefore has the high x, the bottom and the high y.
    for (int corner = 0; corner < 8; ++corner) {
      points.insert(points.end(), {-(middle.x + (corner & 1 ? half : -half)) / 100.0, corner & 2 ? 100.0 : -100.0,
                                   (middle.y + (corner & 4 ? half : -half)) / 100.0});
    }
    // Two triangles for each of the six faces, in pairs of opposite faces: low and high y, bottom
    // and top, then the two sides in x.
    const Json triangles = Json::List(
        {0, 1, 3, 0, 3, 2, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4, 2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 3, 7, 1, 7, 5});
    volumes.push_back(Json::Object({{"id", volumes.size() + 1},
                                    {"music", int(music)},
                                    {"night", int(Night)},
                                    {"interval", pauseSeconds},
                                    {"nightInterval", 2 * pauseSeconds},
                                    {"points", Json::List(points)},
                                    {"triangles", triangles}}));
  }

  // Only a reference, so the tile must outlive the map; MakeTables passes the elements of Tiles.
  const Tile& tile;
  std::vector<Json> emitters, volumes;
};

void MakeTables(const std::filesystem::path& resources) {
  const std::filesystem::path folder = resources / "Audio";
  SaveFile(folder / "gameplay-audio.json", Bindings().Table().Text());
  SaveFile(folder / "World" / "music.json", MusicList().Text());
  for (const Tile& tile : Tiles) {
    TileMap map(tile);
    SaveFile(folder / "World" / (map.Name() + ".json"), map.Table().Text());
  }
}

}  // namespace
}  // namespace sounds

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, sounds::MakeTables); }
