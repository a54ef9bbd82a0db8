/*
 * Feeds combat packets, steps and places into the game's audio code, then checks the mixed output
 * and the list of started names for which sounds begin and when. A packet goes through Receive,
 * which applies it to the combat state before the combat sounds look at it. Fight and Walk then
 * pass time in slices of ten milliseconds, in which due cues reach the playback and are mixed.
 * Sounds are loaded before their onsets are timed, because loading would delay them. The map and
 * watchdog tests at the end work on plain values and need no mixer.
 */
#include "audio/ambience/game_world_audio.h"
#include "audio/gameplay/combat_sounds.h"
#include "audio/gameplay/footsteps.h"
#include "audio/gameplay/output_watchdog.h"
#include "audio/sound_names.h"
#include "mix_fixture.h"
#include "runtime/json.h"
#include "runtime/resources.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "session/drain/packet_chain.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "state/world/world_state.h"
#include "support/await.h"

namespace orvessa {
namespace {

using namespace testing;

constexpr int Hero = 1, Wolf = 2, WolfTemplate = 60001, Bolt = 1177;

class Gameplay : public MixFixture {
 protected:
  struct Fighters : SoundScene {
    std::string_view Form(const WorldEntity&) const override { return "mfighter"; }
  };

  // Selected gets the packet without its first byte. The clock then moves on by 100 s, far more
  // than the largest packet age used below, 1.2 s.
  Gameplay() {
    WorldEntity own(Hero);
    own.name = "Mirta";
    own.level = 1;
    const Bytes selected = packets::CharacterSelected(own, 0);
    WireReader reader(ByteSpan(selected).subspan(1));
    world.Selected(reader);
    AddWolf(Wolf);
    clock.Advance(100);
  }

  void AddWolf(int id) {
    WorldEntity& wolf = world.Entity(id);
    wolf.isNpc = true;
    wolf.templateId = WolfTemplate;
  }

  // Clip numbers run from 1 without gaps, and the first empty name ends the list. Preload also
  // clears the started names, so a test sees only the sounds it causes itself.
  void PreloadFights() {
    std::vector<std::string_view> names{SoundNames::CriticalHit, SoundNames::SoulshotHit, SoundNames::SoulshotCast};
    for (int clip = 1; !bindings->Clip(clip).empty(); ++clip) names.push_back(bindings->Clip(clip));
    Preload(names);
  }

  // The state is applied first because the sounds are given that same state along with the packet.
  // The age is how many seconds the packet has already waited, and it shortens the time left until
  // the blow lands.
  void Receive(const Bytes& bytes, double age = 0) {
    combat.Apply(bytes);
    sounds.Observe({bytes, clock.Now(), age}, combat);
  }
  static Bytes Blow(int attacker, std::vector<AttackHit> hits) {
    return packets::Attack({.attackerId = attacker, .hits = std::move(hits)});
  }
  // A blow lands halfway through the attack. The attacker must exist in the world, since the
  // result of Find is dereferenced unchecked.
  double SecondsToLand(int attacker) const { return CombatPresentation::AttackSeconds(*world.Find(attacker)) / 2; }

  // The cues are updated before the playback ticks in each slice, so a cue that falls due can
  // still be handed over in that slice.
  Heard Fight(double seconds) {
    return Listen(seconds, [&] { cues.Update(clock.Now(), playback); });
  }
  // The feet move first, then the listener goes with them, so the steps keep the same distance
  // from the ears. At 1.35 m/s one slice adds 0.0135 m.
  Heard Walk(double seconds, float speed) {
    return Listen(seconds, [&] {
      feet.z += speed * float(SliceSeconds);
      engine.audio.listener->SetPosition(feet);
      footsteps.Update(*world.Player(), feet, clock.Now(), cues, playback);
    });
  }

  // The order of these members matters: the cues and the combat sounds are built from the world,
  // the scene and the bindings, which therefore have to be declared above them.
  WorldState world{clock};
  CombatStore combat{Hero};
  Fighters scene;
  const Snapshot<GameAudioBindings> bindings = Await(GameAudioBindings::Load());
  SoundCues cues{world, scene};
  CombatSounds sounds{world, scene, cues, bindings};
  Footsteps footsteps;
  Vec3 feet{0};
};

auto Times(std::vector<double> seconds) { return Pointwise(DoubleNear(0.04), seconds); }

TEST_F(Gameplay, AStepSoundsAtEachStridesLength) {
  Preload(SoundNames::RunSteps);
  Preload(SoundNames::WalkSteps);
  Preload(std::array{SoundNames::WaterIn, SoundNames::WaterOut, SoundNames::SwimStroke});
  WorldEntity& hero = *world.Player();
  hero.moving = true;
  // The speed equals one running stride per second, so 3.6 s hold three whole strides and the rest
  // stays silent. The names have to come in the order of the list.
  EXPECT_THAT(Walk(3.6, 1.35f).Onsets(0.3), Times({1, 2, 3}));
  EXPECT_THAT(started, ElementsAreArray(SoundNames::RunSteps));

  feet.x += 10;  // a teleport is no stride, and begins a new one
  hero.running = false;
  // A walking stride is shorter: at 0.85 m/s its steps again fall on whole seconds.
  EXPECT_THAT(Walk(2.5, 0.85f).Onsets(0.3), Times({1, 2}));
  hero.moving = false;
  EXPECT_EQ(Walk(2, 1).Peak(), 0);

  started.clear();
  hero.moving = true;
  hero.movementMedium = 1;
  // Entering the water sounds at once and the first stroke comes about 2.05 s later, which at 0.8
  // m/s is some 1.64 m. Leaving it needs no distance at all, only the single slice of the next
  // Walk.
  EXPECT_THAT(Walk(3, 0.8f).Onsets(0.3), ElementsAre(Lt(0.04), DoubleNear(2.05, 0.08)));
  hero.movementMedium = 0;
  Walk(0.01, 0);
  EXPECT_THAT(started,
              ElementsAre("StepSound.water.Water_In", "ChrSound.Swim.Swim_Public", "ChrSound.Step_Water.Water_Out"));
}

TEST_F(Gameplay, ABlowSoundsWhenItLandsHoweverLongItsPacketWaited) {
  PreloadFights();
  // The second packet is 0.2 s old on arrival, so its impact has to come 0.2 s sooner after
  // Receive, and both blows land at the same moment of their attack.
  for (const double age : {0.0, 0.2}) {
    Receive(Blow(Hero, {{Wolf, 10}}), age);
    EXPECT_THAT(Fight(2).Onsets(0.3), Times({SecondsToLand(Hero) - age}));
  }
  EXPECT_THAT(started, Contains(StartsWith("ItemSound.Impact.flesh")).Times(2));

  started.clear();
  // One blow comes 1.2 s late and the other misses. Together they may start a single weapon sound
  // and no impact on flesh.
  Receive(Blow(Hero, {{Wolf, 10}}), 1.2);
  Receive(Blow(Hero, {{Wolf, 0, AttackHit::MissFlag}}));
  Fight(2);
  EXPECT_THAT(started, ElementsAre(StartsWith("ItemSound.Weapon")));
}

TEST_F(Gameplay, OnlyTheKillingBlowIsHeardOnTheDead) {
  PreloadFights();
  for (const double early : {0.1, 0.6}) {
    WorldEntity& wolf = *world.Find(Wolf);
    wolf.dead = false;
    started.clear();
    // The blow is received while the wolf still lives, and his death is entered afterwards. So the
    // decision whether the hit is heard has to fall later than the packet, when the cue is due.
    Receive(Blow(Hero, {{Wolf, 99, AttackHit::CriticalFlag}}));
    wolf.dead = true;
    ++wolf.CombatVisuals().lifetimeRevision;
    // Death begins 0.1 s or 0.6 s before the blow lands. With 0.1 s the blow counts as the one
    // that killed, and its impact and critical sounds are heard; with 0.6 s he was dead already
    // and only the weapon sounds.
    wolf.CombatVisuals().deathStarted = clock.Now() + SecondsToLand(Hero) - early;
    Fight(2);
    if (early < 0.5)
      EXPECT_THAT(started,
                  ElementsAre(HasSubstr("Weapon"), HasSubstr("flesh"), "SkillSound.critical_hit.critical_hit"));
    else
      EXPECT_THAT(started, ElementsAre(HasSubstr("Weapon")));
  }
}

TEST_F(Gameplay, ACancelledSkillFallsSilentAndAShotHasItsOwnSound) {
  PreloadFights();
  Receive(
      packets::SkillUse({.casterId = Hero, .targetId = Wolf, .skillId = Bolt, .level = 3, .hitMilliseconds = 1500}));
  // The cast lasts 1.5 s, so at 0.6 s it is still sounding when the cancel arrives.
  EXPECT_GT(Fight(0.6).Peak(), 0.01);
  Receive(packets::SkillCancel(Hero));
  // The tenth of a second leaves room for a fade before silence is measured.
  Fight(0.1);
  EXPECT_LT(Fight(0.5).Peak(), 1e-4);
  Receive(packets::SkillLaunch({.casterId = Hero, .skillId = Bolt, .level = 3, .targets = {Wolf}}));
  // This use, aimed at the caster himself, starts the shot's sound and no second gathering. The
  // list was not cleared since the preload, so it covers the whole test.
  Receive(packets::SkillUse({.casterId = Hero, .targetId = Hero, .skillId = 2039, .level = 1}));
  Fight(0.1);
  EXPECT_THAT(started, ElementsAre("SkillSound.Magic.gather", "SkillSound.Magic.release",
                                   "SkillSound.soul_shot.soul_shot_cast"));
}

TEST_F(Gameplay, AFightWithAPackDoesNotClip) {
  PreloadFights();
  Start({.name = "harbour", .channel = GameAudioChannel::Music, .asMusic = true});
  // With the wolf of the constructor this makes six, numbered 2 to 7.
  for (int id = 3; id < 8; ++id) AddWolf(id);
  constexpr int Flags = AttackHit::CriticalFlag | AttackHit::SoulshotFlag;
  float peak = 0;
  for (int round = 0; round < 8; ++round) {
    Receive(Blow(Hero, {{2, 50, Flags}, {3, 50, Flags}, {4, 50, Flags}}));
    // All seven packets of a round arrive at the same clock time, so their impacts pile up.
    for (int id = 2; id < 8; ++id) Receive(Blow(id, {{Hero, 9}}));
    peak = std::max(peak, Fight(1).Peak());
  }
  RecordProperty("peak", Concat(peak));
  // The lower bound proves that the fight was heard at all; the upper one keeps the mix below full
  // scale, which is 1.
  EXPECT_THAT(peak, AllOf(Gt(0.2), Lt(0.95)));
}

TEST_F(Gameplay, MusicAndAmbienceChangeWithZoneAndNight) {
  GameWorldAudio place(clock, [] { return 0.5f; });
  const auto stay = [&](const char* tile, WorldPosition at, std::vector<std::string> expected) {
    started.clear();
    engine.audio.listener->SetPosition(SoundPlace(at));
    // The step is just longer than the scan interval, so the next Tick looks at the new place
    // instead of keeping the old result.
    clock.Advance(GameWorldAudio::ScanSeconds + 0.01);
    StepUntil([&] {
      place.Tick(tile, SoundPlace(at), playback);
      return started.size() >= expected.size();
    });
    EXPECT_THAT(started, UnorderedElementsAreArray(expected));
    EXPECT_GT(Listen(0.5).Rms(), 0.003);
  };
  constexpr WorldPosition Square{82550, 148200, -3470};
  stay("22_22", Square, {"harbour", "AmbSound.Water.stream"});
  // Only the surf may start here: the tune of the square goes on and is not begun again.
  stay("22_22", {82550, 149900, -3680}, {"AmbSound.Water.surf"});
  stay("22_22", {74400, 147000, -3470}, {"market", "AmbSound.Air.wind"});
  // The place stays the same, so night alone has to change both the tune and the ambience.
  place.SetNight(true);
  stay("22_22", {74400, 147000, -3470}, {"night", "AmbSound.Night.crickets"});
  place.SetNight(false);
  stay("22_14", {82000, -115000, -1000}, {"pass", "AmbSound.Air.wind"});

  // After a tune comes the zone's pause, and then its next tune.
  GameAudioSettings::Set(GameAudioChannel::Ambience, 1, false);
  place.Tick("22_14", {-820, -10, -1150}, playback);
  playback.StopMusic();
  // Silence is checked at 0, 0.5 and 59.5 s after the tune stopped. The last wait brings the total
  // to 60.4 s, after which the next tune may start.
  for (const double wait : {0.5, 59.0, 0.9}) {
    EXPECT_FALSE(playback.MusicPlaying());
    clock.Advance(wait);
    place.Tick("22_14", {-820, -10, -1150}, playback);
  }
  stay("22_14", {82000, -115000, -1000}, {"wood"});
  EXPECT_THAT(log.All(LogLevel::Warning), IsEmpty());
}

TEST_F(Gameplay, TheBankHasEverySoundThatTheTablesAndTheClientName) {
  EXPECT_EQ(bindings->BankVersion(), bank->Version());
  // There is no EXPECT here because Await throws the failure of a name that the bank cannot
  // resolve, and that fails the test.
  for (int clip = 1; !bindings->Clip(clip).empty(); ++clip) Await(bank->Resolve(std::string(bindings->Clip(clip)), {}));
  for (const char* tile : {"22_22", "21_22", "22_23", "22_14"}) {
    const AudioMap map(ReadTextResource(Concat("Audio/World/", tile)).value(), tile);
    for (const AudioMap::Emitter& emitter : map.Emitters()) Await(bank->Resolve(emitter.clip, {}));
  }
  for (const char* leaf :
       {"accept", "itemget", "middle", "finish", "giveup", "jackpot", "fanfare_2", "before_battle", "tutorial"})
    Await(bank->ResolveGameEvent(Concat("ItemSound.quest_", leaf), {}));
  Await(bank->ResolveGameEvent("SkillSound.critical_hit_02", {}));
}

// The solid has its corner at the origin and holds the points with no negative coordinate whose
// sum is at most the side.
std::string Tetrahedron(int id, int side, bool force) {
  return Concat(R"({"id":)", id, R"(,"force":)", force ? "true" : "false", R"(,"points":[0,0,0,)", side, ",0,0,0,",
                side, ",0,0,0,", side, R"(],"triangles":[0,1,2,0,1,3,0,2,3,1,2,3]})");
}

TEST(AudioMaps, TheSmallestVolumeAroundAPointHoldsUnlessAnotherIsForced) {
  const AudioMap map(
      Concat("\xEF\xBB\xBF", R"({"name":"a","emitters":[],"volumes":[)", Tetrahedron(1, 900, false), ',',
             Tetrahedron(2, 30, false), ',', Tetrahedron(3, 3, false), ',', Tetrahedron(4, 6, true), "]}"),
      "a");
  // The first point has the sum 1.5 and lies in all four; volume 3 is the smallest, but 4 is
  // forced. A sum of 15 leaves volumes 1 and 2, of which 2 is smaller. The point with y = 0 lies
  // on a face and still counts as inside, while 1200 exceeds even the side of 900.
  const std::pair<Vec3, int> cases[] = {{{0.5f, 0.5f, 0.5f}, 4}, {{5, 5, 5}, 2},       {{5, 0, 5}, 2},
                                        {{20, 20, 20}, 1},       {{400, 400, 400}, 0}, {{-1, 1, 1}, 0}};
  for (const auto& [point, id] : cases) EXPECT_EQ(map.SelectVolume(point) ? map.SelectVolume(point)->id : 0, id);
}

TEST(AudioMaps, ABrokenMapIsRefusedWhole) {
  const std::string emitter = R"({"id":1,"clip":"x","position":[0,0,0],"radius":80,"volume":1,"pitch":1})";
  const std::string good =
      Concat(R"({"name":"a","emitters":[)", emitter, R"(],"volumes":[)", Tetrahedron(1, 9, false), "]}");
  // Each case changes one piece of a map that loads, so the message can only come from that
  // change. Four points allow the indices 0 to 3, so 4 is refused; dropping one index leaves 11,
  // which is no whole number of triangles.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {R"("name":"a")", R"("name":"b")", "Invalid source audio map"},
      {R"("emitters")", R"("others")", "Invalid source audio map"},
      {emitter, emitter + "," + emitter, "Duplicate ambient source"},
      {"80", "80.5", "Invalid ambient source"},
      {"[0,0,0]", "[0,0]", "Invalid ambient source"},
      {"1,2,3]", "1,2,4]", "Invalid audio volume index"},
      {",1,2,3]", ",1,2]", "Invalid audio volume geometry"}};
  EXPECT_NO_THROW(AudioMap(good, "a"));
  for (const auto& [what, with, message] : cases)
    EXPECT_EQ(support::Thrown([&] { AudioMap(Replace(good, what, with), "a"); }), "DataError: " + message);
}

TEST(OutputWatch, AStandingClockOrALongAbsenceRestartsTheOutput) {
  OutputWatchdog watchdog;
  double now = 0;
  // The mixer clock of the reading stays fixed through the call while now goes on, which is what a
  // stopped output looks like. A step of 0.125 is exact in binary, so the sums do not drift.
  const auto watch = [&](double seconds, OutputWatchdog::Reading reading) {
    std::vector<std::string> reasons;
    for (const double end = now + seconds; now < end; now += 0.125) {
      reading.now = now;
      if (const auto reason = watchdog.Watch(reading)) reasons.push_back(*reason);
    }
    return reasons;
  };
  EXPECT_THAT(watch(30, {.expected = false}), IsEmpty());
  // One report in 11 s shows that a restart is not asked for again at each reading.
  EXPECT_THAT(watch(11, {}), ElementsAre("mixer clock stopped 1.5 s"));
  for (const double away : {1.5, 3.0}) {
    watchdog.Pause(true, now);
    // The assignment moves the test's own time too. The bool below stands for a count: none after
    // 1.5 s away, one after 3 s.
    watchdog.Pause(false, now += away);
    EXPECT_THAT(watch(0.25, {.mixerClock = away}), SizeIs(away > 2));
  }
  watch(20, {.mixerClock = 5, .expected = false});
  // A frame of 3 s works like an absence. The output is expected for only 0.625 s in these two
  // calls, too short for the 1.5 s of a stopped clock.
  watch(0.125, {.mixerClock = 5, .frameSeconds = 3});
  EXPECT_THAT(watch(0.5, {.mixerClock = 5}), SizeIs(1));
}

}  // namespace
}  // namespace orvessa
