// All sounds except the music. Sounds that are heard every second, such as steps and blows, are dull and low, and have
// several takes.
#include "sounds/sounds.h"

#include <cmath>

namespace sounds {
namespace {

// The tunes' key of D, so that no signal jars with them.
constexpr double D4 = 293.66, Fs4 = 369.99, G4 = 392, A4 = 440, B4 = 493.88, D5 = 587.33, E5 = 659.26, Fs5 = 739.99,
                 A5 = 880, D6 = 1174.66;

// Collects recipes without making any sound yet: a wave is filled only when its recipe's `make` is
// called, by which time the shelf is gone. The closures therefore capture by copy. The other ways
// of adding a sound all end in Put.
class Shelf {
 public:
  // `play` fills a wave of that length.
  void Add(std::string id, double seconds, double peak, std::function<void(Wave&)> play) {
    Put(std::move(id), seconds, peak, [=](Wave& wave) {
      play(wave);
      wave.Fade(seconds / 5);
    });
  }
  // "NAME_01" to "NAME_03", a little higher each.
  void AddTakes(const std::string& id, double seconds, double peak, std::function<void(Wave&, double pitch)> play) {
    // The pitch factors are 0.92, 1 and 1.08. The tables ask for takes by these endings, 01 to 03,
    // so the two must stay in step.
    for (int take = 1; take <= 3; ++take)
      Add(id + "_0" + std::to_string(take), seconds, peak, [=](Wave& wave) { play(wave, 0.84 + 0.08 * take); });
  }
  // Goes to Put directly instead of through Add, because a fade at the end would be heard each
  // time the loop comes round.
  void AddLoop(std::string id, double peak, std::function<void(Wave&, double seconds)> play) {
    constexpr double Seconds = 15, Overlap = 1;
    Put(std::move(id), Seconds, peak, [=](Wave& wave) {
      play(wave, Seconds);
      wave.Loop(Overlap);
    });
  }
  void AddPhrase(std::string id, double step, std::vector<double> notes) {
    // The 1.3 seconds leave the last note time to ring: three notes at 0.13 make 0.39 + 1.3 = 1.69
    // seconds.
    Add(std::move(id), step * double(notes.size()) + 1.3, 0.2, [=](Wave& wave) {
      for (std::size_t i = 0; i < notes.size(); ++i)
        wave.Pluck(step * double(i), notes[i], 1).Bell(step * double(i), notes[i], 0.35, 0.4);
      wave.Room(1.2, 0.5);
    });
  }

  std::vector<Recipe> recipes;

 private:
  void Put(std::string id, double seconds, double peak, std::function<void(Wave&)> play) {
    // The seed comes from the place in the list: 7919 for the first, 15838 for the second. A
    // recipe put in the middle shifts the seeds of all later ones and so changes their random
    // details. Every call starts a new wave from the same seed.
    recipes.push_back({std::move(id), peak, [=, seed = std::uint32_t(7919 * (recipes.size() + 1))] {
                         std::vector<Wave> channels{Wave(seconds, seed)};
                         play(channels.front());
                         return channels;
                       }});
  }
};

// The pitch falls during the blow: 100 goes from 160 through 100 to 80. Returns the wave so that
// calls can be chained.
Wave& Thud(Wave& wave, double start, double pitch, double seconds, double loudness) {
  return wave.Tone(start, seconds, Glide(1.6 * pitch, pitch, 0.8 * pitch), Struck(), loudness, 0.35);
}

// A walk is lower, duller and softer than a run, 0.17 against 0.26 at the peak. In both, a weak
// second hiss follows the impact.
void AddSteps(Shelf& shelf) {
  shelf.AddTakes("ChrSound.Step_Default.default_run", 0.22, 0.26, [](Wave& w, double p) {
    Thud(w, 0, 130 * p, 0.11, 1).Hiss(0, 0.1, Level(620 * p), 0.8, Struck(), 0.5);
    w.Hiss(0.035, 0.15, Glide(1500 * p, 1100, 800), 0.9, Swell(0.2), 0.09);
  });
  shelf.AddTakes("ChrSound.Step_Default.default_walk", 0.26, 0.17, [](Wave& w, double p) {
    Thud(w, 0, 120 * p, 0.1, 1).Hiss(0, 0.08, Level(480 * p), 0.8, Struck(), 0.4);
    w.Hiss(0.08, 0.14, Level(950 * p), 0.9, Swell(0.2), 0.1);
  });
  shelf.Add("ChrSound.Swim.Swim_Public", 0.9, 0.2,
            [](Wave& w) { w.Hiss(0, 0.8, Glide(400, 950, 550), 0.9, Swell(0.35), 0.3).Bubbles(0.2, 0.5, 12, 0.7); });
  shelf.Add("StepSound.water.Water_In", 1, 0.26, [](Wave& w) {
    Thud(w, 0, 150, 0.2, 0.8).Hiss(0, 0.9, Glide(1500, 800, 500), 0.7, Struck(), 0.8).Bubbles(0.08, 0.6, 22, 0.7);
  });
  shelf.Add("ChrSound.Step_Water.Water_Out", 1, 0.18,
            [](Wave& w) { w.Hiss(0, 0.5, Glide(500, 1100, 1500), 0.9, Swell(0.3), 0.25).Bubbles(0.15, 0.7, 14, 0.9); });
}

// The names of the weapon and impact takes are also written in the tables of weapons and
// characters, so a name must be changed in both.
void AddBlows(Shelf& shelf) {
  shelf.AddTakes("ItemSound.Weapon.swing", 0.2, 0.15,
                 [](Wave& w, double p) { w.Hiss(0, 0.18, Glide(1400 * p, 800 * p, 380), 2.2, Swell(0.2), 1); });
  shelf.AddTakes("ItemSound.Weapon.heavy", 0.3, 0.17,
                 [](Wave& w, double p) { w.Hiss(0, 0.27, Glide(750 * p, 450 * p, 220), 2, Swell(0.2), 1); });
  shelf.AddTakes("ItemSound.Weapon.bow", 0.35, 0.17, [](Wave& w, double p) {
    w.Ring(0, 170 * p, 0.06, 1)
        .Ring(0, 345 * p, 0.04, 0.6)
        .Hiss(0.01, 0.25, Glide(2000, 1400, 900), 3, Swell(0.15), 0.12);
  });
  shelf.AddTakes("ItemSound.Impact.flesh", 0.25, 0.25, [](Wave& w, double p) {
    Thud(w, 0, 140 * p, 0.2, 1).Hiss(0, 0.1, Glide(1000 * p, 600, 400), 0.8, Struck(), 0.55);
  });
  shelf.AddTakes("ItemSound.Impact.shell", 0.2, 0.2, [](Wave& w, double p) {
    w.Ring(0, 420 * p, 0.025, 1).Ring(0, 1130 * p, 0.014, 0.6).Hiss(0, 0.05, Level(1700), 1, Struck(), 0.3);
  });
  shelf.AddTakes("ItemSound.Impact.leather", 0.25, 0.22, [](Wave& w, double p) {
    Thud(w, 0, 175 * p, 0.14, 1).Hiss(0, 0.12, Level(1250 * p), 1, Struck(), 0.35).Ring(0.004, 1870 * p, 0.03, 0.08);
  });
  // Two versions of one blow: only the bell and the ring follow the pitch, while the thud stays at
  // 100.
  for (const auto& [id, pitch] : {std::pair("critical_hit", A5), std::pair("critical_hit_02", D6)}) {
    shelf.Add(std::string("SkillSound.critical_hit.") + id, 0.7, 0.24, [pitch](Wave& w) {
      Thud(w, 0, 100, 0.35, 1).Bell(0.005, pitch, 0.12, 0.35).Ring(0.005, 1.51 * pitch, 0.08, 0.2).Room(0.5, 0.4);
    });
  }
}

void AddSkills(Shelf& shelf) {
  shelf.Add("SkillSound.soul_shot.soul_shot_cast", 0.5, 0.11,
            [](Wave& w) { w.Hiss(0, 0.2, Glide(500, 900, 1500), 4, Swell(0.7), 0.3).Bell(0.12, D5, 0.09, 1); });
  shelf.Add("SkillSound.soul_shot.spirits_shot_cast", 0.6, 0.11, [](Wave& w) {
    w.Hiss(0, 0.2, Glide(700, 1200, 1900), 4, Swell(0.7), 0.25).Bell(0.1, A5, 0.1, 1).Bell(0.17, D6, 0.1, 0.5);
  });
  shelf.Add("SkillSound.soul_shot.soul_shot_shot", 0.35, 0.13,
            [](Wave& w) { w.Hiss(0, 0.3, Glide(1900, 1000, 600), 2, Struck(), 0.7).Ring(0, D5, 0.05, 0.6); });
  shelf.Add("SkillSound.Magic.gather", 1.4, 0.13, [](Wave& w) {
    // Each tone starts 6 percent flat and slides up to its note. The loudness falls as the pitch
    // rises: 1, then 0.67, then 0.5. The factor 1.004 puts the top note about 2.3 Hz above D5, a
    // little off the exact octave.
    for (const double pitch : {D4, A4, D5 * 1.004})
      w.Tone(0, 1.1, Glide(0.94 * pitch, pitch, pitch), Swell(0.7), D4 / pitch);
    w.Hiss(0, 1.1, Glide(400, 800, 1600), 5, Swell(0.8), 0.3).Room(0.9, 0.6);
  });
  shelf.Add("SkillSound.Magic.release", 0.7, 0.19, [](Wave& w) {
    w.Hiss(0, 0.5, Glide(1700, 800, 350), 2.5, Swell(0.1), 0.5)
        .Tone(0, 0.4, Glide(A5, A4, D4), Struck(), 1)
        .Room(0.6, 0.4);
  });
  shelf.Add("SkillSound.Magic.fire", 1.4, 0.22, [](Wave& w) {
    w.Hiss(0, 1.3, Glide(200, 420, 180), 0.8, Swell(0.15), 1);
    for (int i = 0; i < 14; ++i) {
      // Drawn in two steps, so that the order of the random numbers is fixed; as arguments of one
      // call their order would be up to the compiler.
      const double at = w.Between(0.1, 1.1), pitch = w.Between(1200, 2600);
      w.Hiss(at, 0.02, Level(pitch), 2, Struck(), 0.6);
    }
  });
  shelf.Add("SkillSound.Magic.heal", 1.8, 0.15, [](Wave& w) {
    w.Tone(0, 1.3, Level(D4), Swell(0.3), 0.6).Bell(0, D5, 0.3, 1).Bell(0.12, Fs5, 0.3, 0.8).Bell(0.24, A5, 0.35, 0.7);
    w.Room(1.3, 0.7);
  });
  shelf.Add("SkillSound.Magic.ward", 1.3, 0.15, [](Wave& w) {
    w.Ring(0, D4, 0.3, 1, 0.04).Ring(0.05, A4, 0.3, 0.7, 0.04).Bell(0.1, E5, 0.2, 0.3).Room(1, 0.6);
  });
  shelf.Add("SkillSound.Might.strike", 0.6, 0.26, [](Wave& w) {
    w.Hiss(0, 0.2, Glide(1300, 700, 300), 2, Swell(0.3), 0.35);
    Thud(w, 0.05, 105, 0.35, 1).Hiss(0.05, 0.2, Level(520), 0.8, Struck(), 0.4).Room(0.4, 0.3);
  });
}

void AddCries(Shelf& shelf) {
  shelf.Add("MonSound.Wolf.attack", 0.6, 0.17, [](Wave& w) { w.Cry(0, 0.55, Glide(85, 115, 78), 480, 1, 1); });
  shelf.Add("MonSound.Wolf.pain", 0.3, 0.12, [](Wave& w) { w.Cry(0, 0.2, Glide(520, 760, 480), 950, 0.15, 1); });
  shelf.Add("MonSound.Wolf.death", 1.3, 0.13,
            [](Wave& w) { w.Cry(0, 0.9, Glide(480, 520, 260), 620, 0.1, 1).Room(0.8, 0.4); });
  shelf.Add("MonSound.Boar.attack", 0.5, 0.17, [](Wave& w) {
    w.Cry(0, 0.16, Glide(70, 95, 65), 380, 0.9, 0.8).Cry(0.2, 0.24, Glide(75, 105, 60), 430, 0.9, 1);
  });
  shelf.Add("MonSound.Boar.pain", 0.3, 0.12, [](Wave& w) { w.Cry(0, 0.25, Glide(260, 400, 240), 1000, 0.6, 1); });
  shelf.Add("MonSound.Boar.death", 0.9, 0.14, [](Wave& w) { w.Cry(0, 0.8, Glide(280, 170, 70), 560, 0.7, 1); });
  for (const auto& [id, clacks] : {std::pair("attack", 3), std::pair("pain", 2), std::pair("death", 6)}) {
    // The length leaves room for clacks 0.07 apart: the death has 6, lasts 0.1 + 0.48 = 0.58, and
    // its last clack comes at 0.35 with the pitch down to 1250 - 350 = 900.
    shelf.Add(std::string("MonSound.Crab.") + id, 0.1 + 0.08 * clacks, 0.12, [clacks](Wave& w) {
      for (int i = 0; i < clacks; ++i)
        w.Ring(0.07 * i, 1250 - 70 * i, 0.008, 1, 0.001).Ring(0.07 * i, 520, 0.012, 0.6, 0.001);
    });
  }
  shelf.Add("MonSound.Gull.attack", 0.4, 0.1, [](Wave& w) { w.Cry(0, 0.32, Glide(700, 1050, 760), 1700, 0.2, 1); });
  shelf.Add("MonSound.Gull.pain", 0.2, 0.1, [](Wave& w) { w.Cry(0, 0.14, Glide(950, 1200, 900), 1800, 0.3, 1); });
  shelf.Add("MonSound.Gull.death", 0.7, 0.1, [](Wave& w) { w.Cry(0, 0.6, Glide(1050, 850, 520), 1400, 0.25, 1); });
  // People only breathe and hum: a made voice that spoke would soon be unbearable.
  for (const auto& [who, pitch] : {std::pair("man", 118.0), std::pair("woman", 215.0)}) {
    // The tables build these names from the sex of a person, with the same two endings.
    const std::string group = std::string("ChrSound.Voice.") + who;
    shelf.Add(group + "_breath", 0.22, 0.09, [pitch](Wave& w) {
      w.Cry(0, 0.16, Glide(1.2 * pitch, 1.1 * pitch, 0.85 * pitch), 520, 0.3, 1);
      w.Hiss(0, 0.2, Level(700 + 2 * pitch), 2, Swell(0.15), 0.25);
    });
    shelf.Add(group + "_greeting", 0.5, 0.1, [pitch](Wave& w) {
      // Two hums, the second of them rising: for the man from about 124 to 153.
      w.Cry(0, 0.16, Level(pitch), 260, 0.08, 0.8)
          .Cry(0.19, 0.26, Glide(1.05 * pitch, 1.2 * pitch, 1.3 * pitch), 290, 0.08, 1);
    });
  }
}

void AddSignals(Shelf& shelf) {
  shelf.Add("InterfaceSound.Interface.click_01", 0.08, 0.2,
            [](Wave& w) { w.Ring(0, D5, 0.012, 1, 0.001).Ring(0, 1480, 0.005, 0.35, 0.001); });
  const std::string quest = "ItemSound.Quest.quest_";
  shelf.AddPhrase(quest + "accept", 0.13, {D4, A4, D5});
  shelf.AddPhrase(quest + "itemget", 0.09, {A4, E5});
  shelf.AddPhrase(quest + "middle", 0.13, {Fs4, A4, B4});
  shelf.AddPhrase(quest + "finish", 0.14, {D4, Fs4, A4, D5, Fs5});
  shelf.AddPhrase(quest + "giveup", 0.2, {B4, G4, Fs4});
  shelf.AddPhrase(quest + "jackpot", 0.08, {A4, D5, Fs5, A5, Fs5, A5, D6});
  shelf.AddPhrase(quest + "fanfare_2", 0.16, {D4, A4, G4, B4, A4, E5, D5});
  // Halving a pitch lowers it by an octave, so this phrase starts two octaves below B4, at about
  // 123.5.
  shelf.AddPhrase(quest + "before_battle", 0.22, {B4 / 4, B4 / 4, Fs4 / 2, B4 / 2});
  shelf.AddPhrase(quest + "tutorial", 0.18, {D5, A4});
}

void AddPlaces(Shelf& shelf) {
  // Adds two oscillations whose periods never coincide.
  const auto wandering = [](double middle, double reach, double turns) -> Course {
    // The sum stays within 1.5 times `reach` of the middle: 330 and 80 give 210 to 450 at the
    // widest. Where it serves as loudness, `reach` should stay below two thirds of the middle, or
    // it could fall under 0.
    return [=](double t) { return middle + reach * (std::sin(turns * t) + 0.5 * std::sin(2.7 * turns * t + 1)); };
  };
  // `wandering` is copied into the closure, since this function has returned by the time the wave
  // is made.
  shelf.AddLoop("AmbSound.Air.wind", 0.16, [=](Wave& w, double seconds) {
    w.Hiss(0, seconds, wandering(330, 80, 13), 1.4, wandering(0.7, 0.25, 13), 1);
    w.Hiss(0, seconds, wandering(1100, 250, 9), 0.8, wandering(0.5, 0.3, 17), 0.2);
  });
  shelf.AddLoop("AmbSound.Water.surf", 0.2, [](Wave& w, double seconds) {
    w.Hiss(0, seconds, Level(220), 0.7, Level(1), 0.25);
    // The last wash ends at 9.1 + 1.5 + 3.5 = 14.1, inside the 15 seconds, so the end of the loop
    // cuts no wave. The steady hiss above fills the pauses.
    for (const double at : {0.2, 4.9, 9.1}) {
      w.Hiss(at, 4.5, Glide(260, 620, 380), 0.6, Swell(0.4), w.Between(0.7, 1));
      w.Hiss(at + 1.5, 3.5, Glide(1300, 1900, 2200), 0.7, Swell(0.25), 0.22);
    }
  });
  shelf.AddLoop("AmbSound.Water.stream", 0.16, [=](Wave& w, double seconds) {
    w.Hiss(0, seconds, Level(850), 0.6, wandering(1, 0.1, 40), 0.1).Bubbles(0, seconds, 900, 0.7);
  });
  shelf.AddLoop("AmbSound.Night.crickets", 0.035, [](Wave& w, double seconds) {
    // Two crickets with different pitches and pauses, so their chirps drift against each other.
    // Each chirp is three pulses of 0.035 seconds, 0.045 apart, which leaves 0.01 of silence
    // between them.
    for (const auto& [pitch, pause, loudness] : {std::tuple(3100.0, 0.83, 1.0), std::tuple(3550.0, 1.31, 0.5)}) {
      for (double at = pause; at < seconds; at += pause * w.Between(0.9, 1.3)) {
        for (int pulse = 0; pulse < 3; ++pulse) w.Tone(at + 0.045 * pulse, 0.035, Level(pitch), Swell(0.4), loudness);
      }
    }
    // The room comes before the low hiss, which therefore gets no echo.
    w.Room(0.7, 0.7).Hiss(0, seconds, Level(260), 0.8, Level(1), 0.12);
  });
  shelf.Add("AmbSound.Birds.gulls", 2.6, 0.08, [](Wave& w) {
    w.Cry(0, 0.5, Glide(720, 1080, 740), 1600, 0.15, 1);
    for (int i = 0; i < 3; ++i) w.Cry(0.7 + 0.3 * i, 0.22, Glide(760, 960 - 30 * i, 700), 1500, 0.15, 0.7 - 0.15 * i);
    w.Room(1.4, 0.8);
  });
  shelf.AddTakes("AmbSound.Birds.song", 2, 0.06, [](Wave& w, double p) {
    // Notes are at least 0.12 apart and last 0.11, so they do not overlap; a song has four to
    // nine. Each take has its own seed, so the three differ in melody and not just in pitch.
    for (double at = 0; at < 1; at += w.Between(0.12, 0.26)) {
      const double pitch = p * w.Between(1900, 2900), bend = w.Between(0.8, 1.25);
      w.Tone(at, 0.11, Glide(pitch, pitch * bend, pitch * bend * 0.95), Swell(0.3), 1);
    }
    w.Room(1.2, 0.8);
  });
  shelf.Add("AmbSound.Night.owl", 2.6, 0.09, [](Wave& w) {
    w.Tone(0, 0.35, Glide(370, 400, 375), Swell(0.3), 0.8, 0.06)
        .Tone(0.6, 0.7, Glide(385, 395, 345), Swell(0.2), 1, 0.06);
    w.Room(1.6, 0.8);
  });
  shelf.Add("AmbSound.Town.bell", 6, 0.13, [](Wave& w) {
    // The rings at 1.19 and 3.01 times the note are not whole multiples of it, which makes this
    // sound like a bell and not like a string.
    for (const double at : {0.0, 1.7})
      w.Ring(at, D4 / 2, 1.3, 0.5).Bell(at, D4, 1, 1).Ring(at, 1.19 * D4, 0.7, 0.35).Ring(at, 3.01 * D4, 0.4, 0.25);
    w.Room(2, 0.6);
  });
}

}  // namespace

std::vector<Recipe> Effects() {
  Shelf shelf;
  // The order of this list also sets the seeds, by way of Put.
  for (const auto add : {AddSteps, AddBlows, AddSkills, AddCries, AddSignals, AddPlaces}) add(shelf);
  return std::move(shelf.recipes);
}

}  // namespace sounds
