/*
 * Gives input scripts commands that turn the camera, aim, pick a target and wait for the state of
 * the game. A command either acts at once or passes WaitUntil a condition, which looks up the
 * character or the target anew whenever it is tested. The commands keep references to the script
 * and the features, so both must live as long as the commands can run. PlaceOfGround separately
 * turns a place in server units into a point on the screen.
 */
#include "app/control_commands.h"

#include "app/player_script.h"
#include "client/client_features.h"
#include "controls/control_features.h"
#include "engine/render/camera.h"
#include "runtime/numbers.h"
#include "state/combat/player_effects.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double UnitsInMetre = 100, HeadingsInDegree = 65536.0 / 360;

double Number(std::string_view word) {
  const std::optional<double> number = ParseDouble(word);
  if (!number) throw FormatError(Concat("'", word, "' is no number"));
  return *number;
}

const SceneObject* OwnFigure(ClientFeatures& f) {
  // Null outside the world. `until` then goes on waiting, and PlaceOfGround finds no place.
  return f.client.InWorld() ? f.actors.Avatar(f.client.stores.world.PlayerId()) : nullptr;
}

double Measure(ClientFeatures& f, const SceneObject& figure, std::string_view what) {
  const GameCamera& camera = f.view.Orbit();
  const WorldPosition place = ToServer(figure.Position());
  if (what == "x") return place.x;
  if (what == "y") return place.y;
  if (what == "z") return place.z;
  if (what == "yaw") return camera.Yaw();
  if (what == "pitch") return camera.Pitch();
  if (what == "camera") return glm::distance(camera.Owner().Position(), camera.Target()->Position()) * UnitsInMetre;
  if (what == "leaves") return double(camera.HiddenCanopies());
  if (what == "foe") {
    const WorldEntity* target = f.client.stores.world.Find(f.client.stores.TargetId());
    // NAN is neither below nor above a limit, so without a target both `foe < 50` and `foe > 50`
    // go on waiting.
    return target ? 100 * target->hp / target->maxHp : NAN;
  }
  // An unknown name is noticed only here, when the condition is first measured, and not when the
  // command is read.
  throw FormatError(Concat("'", what, "' cannot be measured"));
}

}  // namespace

std::optional<Vec2> PlaceOfGround(ClientFeatures& f, std::string_view place) {
  const std::vector<std::string_view> words = Split(place, ',');
  const SceneObject* figure = OwnFigure(f);
  if (!figure) return std::nullopt;
  const bool inTheAir = words.size() == 3;
  // Without a Z, the height of the player's character is where the search for the ground starts;
  // the height found replaces it below.
  Vec3 point = EnginePosition(WorldPosition{int(Number(words.front())), int(Number(words.at(1))),
                                            inTheAir ? int(Number(words[2])) : ToServer(figure->Position()).z});
  const std::optional<float> height = inTheAir ? point.y : f.world.World().TryGround(point);
  if (!height) return std::nullopt;
  point.y = *height;
  const Camera& camera = f.view.Orbit().View();
  const Vec3 seen = camera.ToScreen(point);
  const Rect screen{0, 0, camera.PixelSize().x, camera.PixelSize().y};
  // The depth is tested as well, since a point behind the camera could still get coordinates
  // within the screen.
  if (seen.z <= 0 || !screen.Contains(Vec2(seen))) return std::nullopt;
  // An actor that happens to stand there would take the tap. A door is allowed, since it is usually the aim.
  const WorldEntity* actor = f.client.stores.world.Find(f.controls->combat.ActorAt(Vec2(seen)));
  return !actor || actor->IsDoor() ? std::optional(Vec2(seen)) : std::nullopt;
}

void AddControlCommands(InputScript& script, ClientFeatures& f) {
  script.AddCommand("face", [&](std::string_view angles) {
    const std::vector<std::string_view> words = Split(angles, ' ');
    GameCamera& camera = f.view.Orbit();
    const float yaw = ServerYaw(std::int32_t(Number(words.front()) * HeadingsInDegree));
    // Without a second word the camera keeps its pitch.
    const float pitch = words.size() > 1 ? float(Number(words[1])) : camera.Pitch();
    camera.LookTowards(Turn({pitch, yaw, 0}) * Vec3(0, 0, 1));
  });
  script.AddCommand("until", [&](std::string_view condition) {
    const std::vector<std::string_view> words = Split(condition, ' ');
    // The spaces are required: `x < 5` gives three words, but `x<5` only one.
    if (words.size() != 3 || (words[1] != "<" && words[1] != ">"))
      throw FormatError("WHAT < N or WHAT > N is expected");
    // The limit is parsed now, so a bad number fails at once and not during the wait.
    script.WaitUntil(std::string(condition),
                     [&f, what = std::string(words[0]), less = words[1] == "<", limit = Number(words[2])] {
                       const SceneObject* figure = OwnFigure(f);
                       return figure && (less ? Measure(f, *figure, what) < limit : Measure(f, *figure, what) > limit);
                     });
  });
  // Taps an actor until it is the target. The game may choose another one by itself meanwhile.
  script.AddCommand("choose", [&](std::string_view name) {
    script.WaitUntil(Concat("the choice of ", name), [&f, &script, name = std::string(name)] {
      const CombatInteraction& combat = f.controls->combat;
      // No new tap while an earlier one is still having its effect, or the taps would pile up and
      // disturb each other.
      if (combat.Selecting() || combat.CommandPending() || !f.engine.input.Touches().empty()) return false;
      const WorldEntity* target = f.client.stores.world.Find(combat.TargetId());
      if (target && IsCalled(target->name, name)) return true;
      // Without a place to tap, nothing happens until the next test. After a tap the result is
      // false as well, because a later test has to see the new target.
      if (const std::optional<Vec2> place = script.findTarget(Concat("@", name))) script.Tap(*place);
      return false;
    });
  });
  script.AddCommand("chosen", [&](std::string_view) {
    script.WaitUntil("a target",
                     [&f] { return f.controls->combat.TargetId() != 0 && !f.controls->combat.Selecting(); });
  });
  script.AddCommand("fallen", [&](std::string_view) {
    // The id is fixed when the wait begins, so choosing another target later does not change whose
    // death counts. A target that is no longer found does not count as dead.
    script.WaitUntil("the target's death", [&f, id = f.controls->combat.TargetId()] {
      const WorldEntity* target = f.client.stores.world.Find(id);
      return target && target->dead;
    });
  });
  script.AddCommand("affected", [&](std::string_view skill) {
    script.WaitUntil("the effect", [&f, id = int(Number(skill))] {
      return std::ranges::count(*f.client.stores.playerEffects.Effects(), id, &PlayerEffect::skillId) > 0;
    });
  });
  script.AddCommand("aim", [&](std::string_view skill) {
    // The skill is always passed with level 1. A refusal becomes an error, so that the script does
    // not go on without an aim.
    if (!f.controls->aim.BeginGroundAim({.id = std::int32_t(Number(skill)), .level = 1}))
      throw ArgumentError("That skill is not aimed at the ground");
  });
}

}  // namespace orvessa
