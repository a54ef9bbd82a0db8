/*
 * Adds script commands that wait until a combat effect is drawn, photograph it while the client is
 * paused, or wait until its particles are gone. Each wait asks again until its condition holds:
 * `shows` polls Shows and, while that fails, runs the given sandbox commands again. An effect's
 * age comes from its own start time or, for the kinds that Lasts names, from the first sighting,
 * which the wait itself keeps. The waits hold the ClientFeatures by reference, so these must
 * outlive the script.
 */
#include "app/effect_commands.h"

#include "app/player_script.h"
#include "client/client_features.h"
#include "effects/combat/combat_visual_pool.h"
#include "effects/effect_features.h"
#include "effects/emitters/world_emitters.h"
#include "effects/markers/actor_event_visual.h"
#include "engine/animation/clip_player.h"

namespace orvessa {
namespace {

constexpr double RepeatSeconds = 5;

// The particle count is taken over the layers together, while name, completeness and age must all
// hold for one and the same group.
bool LayerShows(const EffectLayers& layers, std::string_view name, double age) {
  return layers.VisibleParticles() > 0 && std::ranges::any_of(layers.Groups(), [&](const EffectLayer& layer) {
           return layer.component->name == name && layer.missing.empty() && !layer.Releasing() &&
                  layers.Frame().now - layer.started >= age;
         });
}

bool Shows(ClientFeatures& f, std::string_view what, double age) {
  const EffectFeatures& effects = *f.effects;
  CombatVisualPool* pool = effects.combat.Pool();
  const WorldEntity* player = f.client.stores.world.Player();
  // Without a pool or a player nothing counts as shown, so a script may ask before the world is
  // entered.
  if (!pool || !player) return false;
  const ActorEventVisual *own = effects.markers.Of(player->objectId),
                         *target = effects.markers.Of(f.client.stores.TargetId());
  const double now = f.client.clock.Now();
  if (what == "arrow") return pool->Arrows().ActiveRenderers() > 0;
  if (what == "radiance") return pool->Weapons() && pool->Weapons()->ActiveEmitters() > 0;
  if (what == "cubic") return !player->cubics->empty() && effects.markers.ActiveEmitters() > 0;
  if (what == "hero") return own && own->HeroVisible();
  if (what == "level") return own && own->LevelVisible() && now - player->levelUpStarted >= age;
  if (what == "die") return own && own->DiceVisible() && now - player->diceStarted >= age;
  if (what == "spoil") return target && target->SpoilVisible();
  if (what == "site") return effects.combat.Emitters() && effects.combat.Emitters()->VisibleParticles() > 0;
  // Any other word is taken as a component name, so a misspelled one is not refused: its wait just
  // never succeeds.
  return LayerShows(pool->SourceEffects().layers, what, age);
}

// True for effects without an age of their own. Their age counts from the frame in which they were first seen.
bool Lasts(std::string_view what) {
  return what == "arrow" || what == "radiance" || what == "cubic" || what == "hero" || what == "spoil";
}

// Takes a picture while the fight is paused, since drawing without a graphics card can take longer than a flash lasts.
void KeepStill(ClientFeatures& f, InputScript& script, std::string_view file) {
  std::vector<ClipPlayer*> found;
  f.actors.avatars->Collect(found, Include::ActiveOnly);
  // Only players that are enabled now are kept, so that the end of the pause does not switch on
  // others.
  std::erase_if(found, [](const ClipPlayer* player) { return !player->IsEnabled(); });
  const auto hold = [&f, players = std::vector<Ref<ClipPlayer>>(found.begin(), found.end())](bool held) {
    f.client.applicationPaused = held;
    for (const Ref<ClipPlayer>& player : players) {
      if (player) player->SetEnabled(!held);
    }
  };
  hold(true);
  // The picture may be saved some frames later. The callback therefore owns a copy of `hold`, and
  // with it the list of players.
  KeepPicture(f.engine, script, file, [hold] { hold(false); });
}

}  // namespace

void AddEffectCommands(InputScript& script, ClientFeatures& f) {
  script.AddCommand("shows", [&](std::string_view line) {
    constexpr std::string_view By = " by ";
    // In "arrow 2 by a; b" the separator is found at 7, which leaves "arrow 2" before it and "a;
    // b" from 11 on. Without a separator the whole line is WHAT and AGE.
    const std::size_t by = line.find(By);
    const std::vector<std::string_view> words = Split(line.substr(0, by), ' ');
    const std::optional<double> age = words.size() > 1 ? ParseDouble(words[1]) : 0;
    if (!age) throw FormatError("An age in seconds is expected");
    script.WaitUntil(std::string(line), [&f, what = std::string(words[0]), age = *age,
                                         causes = std::string(by == line.npos ? "" : line.substr(by + By.size())),
                                         causeAt = 0.0, since = std::optional<double>()]() mutable {
      const double now = f.client.clock.Now();
      // `since` is set once and kept, even if the effect vanishes in between. First seen at 10
      // with an age of 2, it passes in the first frame from 12 on that shows it.
      if (Shows(f, what, age)) return !Lasts(what) || now - *(since = since.value_or(now)) >= age;
      if (causes.empty() || now < causeAt || !f.client.InWorld()) return false;
      // Commands run at 30 are not repeated before 35, which gives the effect time to appear.
      causeAt = now + RepeatSeconds;
      for (const std::string_view cause : Split(causes, ';')) f.sandbox.RunSandboxCommand(std::string(Trim(cause)));
      return false;
    });
  });
  script.AddCommand("still", [&](std::string_view file) { KeepStill(f, script, file); });
  script.AddCommand("calm", [&](std::string_view) {
    script.WaitUntil("the end of all effects", [&f] {
      CombatVisualPool* pool = f.effects->combat.Pool();
      return pool && pool->SourceEffects().layers.VisibleParticles() == 0;
    });
  });
}

}  // namespace orvessa
