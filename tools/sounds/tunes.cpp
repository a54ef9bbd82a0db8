// Slow pieces of about 40 seconds for a harp and one more voice, without drums. The maps leave long pauses between
// them.
#include <cmath>
#include <numbers>
#include <sstream>

#include "sounds/sounds.h"

namespace sounds {
namespace {

enum class Lead { Flute, Harp, Bells };

// A tune's length comes from its chords alone. The melody is laid over them and nothing compares
// the two, so when editing, add up its beats: "harbour" has 16 bars of 3, which is 48 beats, and
// its melody fills 47. Numbers in `figure` index the five notes listed in Accompany, so they must
// stay within 0 to 4.
struct Tune {
  const char* name;
  Lead lead;
  int beatsInBar;
  double beatsInMinute;
  std::vector<int> figure;  // the harp's, evenly through a bar: 0 is the chord's root, 1 its fifth, 2 and up lie above
  const char* chords;       // one for each bar
  const char* melody;       // NOTE or NOTE:BEATS; "-" rests
};

const Tune Pieces[] = {
    {"harbour",
     Lead::Flute,
     3,
     84,
     {0, 1, 2, 3, 2, 1},
     "D G D A Bm G Em A D G F#m Bm G A D D",
     "F#4:2 A4 B4:2 D5 A4:1.5 F#4:.5 D4 E4:3 F#4:2 B4 D5:1.5 B4:.5 G4 G4 F#4 E4 A4:2 - "
     "F#4 A4 D5 E5:1.5 D5:.5 B4 C#5:2 A4 B4:2 F#4 G4 B4 D5 C#5:1.5 B4:.5 C#5 D5:5"},
    {"market",
     Lead::Harp,
     4,
     80,
     {0, 1, 3, 1},
     "G Em C D G Em Am D C G D G",
     "D5 B4 G4:2 E4 G4 B4:2 C5:1.5 B4:.5 G4 E4 F#4 A4 D4:2 G4 B4 D5:2 E5:1.5 D5:.5 B4:2 "
     "C5 A4 E4 A4 F#4:3 - E4 G4 C5 E5 D5:2 B4 G4 A4:1.5 G4:.5 F#4 A4 G4:4"},
    {"wood",
     Lead::Flute,
     4,
     66,
     {0, 1, 2, 3, 4, 3, 2, 1},
     "Em G A Em C G D Bm A Em",
     "-:2 B4:2 D5:1.5 B4:.5 G4:2 A4 C#5 E5:2 B4:3 -:2 E4 G4 C5 B4:3 G4 A4:1.5 F#4:.5 D4:2 F#4:2 B4:2 A4:2 E4 F#4 E4:4"},
    {"pass",
     Lead::Bells,
     4,
     54,
     {0, 1, 3, 2},
     "Am F C G Am F G Am",
     "E5:2 A5 E5 C5:3 A4 G4 C5 E5:2 D5:4 E5 C5 A4:2 F5:2 E5 C5 D5:2 B4:2 A4:4"},
    {"night",
     Lead::Bells,
     3,
     60,
     {0, 1, 3},
     "G Em C D G Bm C G Am D G G",
     "B4:2 D5 E5:2 B4 C5 B4 G4 A4:3 B4 D5 G5 F#5:2 D5 E5:1.5 D5:.5 C5 B4:3 A4 C5 E5 D5:2 F#4 G4:6"},
};

// Counted from the end of the last bar, so that the last notes and their echo can ring out before
// the samples end.
constexpr double TailSeconds = 4.5;
constexpr double LastBarsSlower = 0.04;

// Semitones above C.
int Semitone(const std::string& name) { return int(std::string_view("C D EF G A B").find(name[0])) + (name[1] == '#'); }

// Keys count semitones, and 69 is the A of 440 Hz.
double Pitch(int key) { return 440 * std::exp2((key - 69) / 12.0); }

class Performance {
 public:
  // Split once here, because the number of chords also gives the number of bars, on which every
  // time depends.
  explicit Performance(const Tune& tune) : tune(tune) {
    std::istringstream words(tune.chords);
    for (std::string chord; words >> chord;) chords.push_back(chord);
  }

  std::vector<Wave> Play() const {
    const double seconds = TimeOf(Beats()) + TailSeconds;
    // The two voices are kept apart until the mix, so that each channel can weigh them
    // differently. Each wave has its own dice, so a change to the melody leaves the harp's small
    // irregularities as they were.
    Wave harp(seconds), lead(seconds), left(seconds), right(seconds);
    for (std::size_t bar = 0; bar < chords.size(); ++bar) Accompany(harp, bar);
    Sing(lead);
    for (std::size_t i = 0; i < left.samples.size(); ++i) {
      // The harp leans to the left and the melody to the right.
      left.samples[i] = harp.samples[i] + 0.75f * lead.samples[i];
      right.samples[i] = 0.75f * harp.samples[i] + lead.samples[i];
    }
    // Room comes before Fade so that the echo is faded too. The two sizes differ, which gives each
    // side its own echo and makes the room sound wide.
    return {left.Room(2.4, 0.6, 1.09).Fade(TailSeconds / 2), right.Room(2.4, 0.6, 1.21).Fade(TailSeconds / 2)};
  }

 private:
  double Beats() const { return double(chords.size()) * tune.beatsInBar; }
  // The time of a beat in seconds. The tune slows down towards its end, as a player would.
  double TimeOf(double beat) const {
    // The sixth power leaves the delay near nothing until late: halfway it is 0.04 / 64 of the
    // time passed, at the end the full 4 percent. For "harbour" the last beat ends at 0.1 + 60 /
    // 84 * 48 * 1.04, about 35.8 seconds.
    return 0.1 + 60 / tune.beatsInMinute * beat * (1 + LastBarsSlower * std::pow(beat / Beats(), 6));
  }

  void Accompany(Wave& wave, std::size_t bar) const {
    constexpr int LowestRoot = 43;
    // Moves the root into the octave from key 43, a G, up to 54. D is 2, so (2 - 7 + 12) % 12 = 7
    // gives key 50. The added 12 keeps the remainder from going negative.
    const int root = LowestRoot + (Semitone(chords[bar]) - LowestRoot % 12 + 12) % 12;
    // Semitones above the root: the root, fifth, octave, third and the fifth over the octave. A
    // final "m" lowers the third by one.
    const int above[] = {0, 7, 12, chords[bar].back() == 'm' ? 15 : 16, 19};
    const double first = double(bar) * tune.beatsInBar, start = TimeOf(first);
    const bool isLast = bar + 1 == chords.size();
    // The last chord is rolled, its notes a quarter of a beat apart, instead of being spread over
    // the bar.
    const double step = isLast ? 0.25 : double(tune.beatsInBar) / double(tune.figure.size());
    for (std::size_t i = 0; i < tune.figure.size(); ++i) {
      const double late = wave.Between(0, 0.014), touch = wave.Between(0.8, 1) * (i == 0 ? 0.33 : 0.25);
      wave.Pluck(TimeOf(first + step * double(i)) + late, Pitch(root + above[tune.figure[i]]), touch);
    }
    // A soft held chord keeps the pauses warm.
    const double held = TimeOf(first + tune.beatsInBar) - start + 0.6;
    // These are the octave, third and fifth. Each chord sounds 0.6 seconds into the next bar, so
    // the two overlap without a gap.
    for (const int voice : {2, 3, 4})
      wave.Tone(start, held, Level(Pitch(root + above[voice])), Swell(0.4), 0.045, 0.15);
  }

  void Sing(Wave& wave) const {
    std::istringstream words(tune.melody);
    double beat = 0;
    for (std::string word; words >> word;) {
      // Without a colon this is the word's length, so the octave digit is always the character
      // just before it.
      const std::size_t colon = std::min(word.find(':'), word.size());
      const double start = TimeOf(beat);
      // Moved on before the test for a rest, since a rest takes up time as well. From here
      // TimeOf(beat) is the note's end.
      beat += colon < word.size() ? std::stod(word.substr(colon + 1)) : 1;
      if (word[0] == '-') continue;
      // F#4 gives 12 * (4 + 1) + 6 = 66, and A4 gives 69, which is 440 Hz.
      const double pitch = Pitch(12 * (word[colon - 1] - '0' + 1) + Semitone(word)), touch = wave.Between(0.85, 1);
      switch (tune.lead) {
        // Only the flute uses the note's length, with 0.1 seconds more to run into the next. The
        // harp and the bells die away by themselves.
        case Lead::Flute: Blow(wave, start, TimeOf(beat) - start + 0.1, pitch, 0.3 * touch); break;
        case Lead::Harp: wave.Pluck(start, pitch, 0.7 * touch).Ring(start, pitch, 1, 0.15, 0.05); break;
        case Lead::Bells: wave.Bell(start, pitch, 0.9, 0.5 * touch); break;
      }
    }
  }

  // A long note begins to tremble, and sinks as the breath runs out.
  static void Blow(Wave& wave, double start, double seconds, double pitch, double loudness) {
    // Courses get a share of the note, so t is multiplied by `seconds` wherever real time matters.
    // The trembling grows to 0.4 percent of the pitch over the first second, so short notes hardly
    // have it.
    const Course trembling = [=](double t) {
      return pitch * (1 + 0.004 * std::min(t * seconds, 1.0) * std::sin(2 * std::numbers::pi * 4.8 * t * seconds));
    };
    const Course breath = [=](double t) {
      // Rises within 0.09 seconds and falls in the last 0.22, whatever the note's length. The line
      // below rounds off both corners.
      const double edge = std::min({t * seconds / 0.09, (1 - t) * seconds / 0.22, 1.0});
      return edge * edge * (3 - 2 * edge) * (1 - 0.35 * t);
    };
    wave.Tone(start, seconds, trembling, breath, loudness, 0.16);
    wave.Hiss(start, seconds, Level(2 * pitch), 5, breath, 0.02 * loudness);
  }

  // Not a copy: the tune must outlive the performance.
  const Tune& tune;
  std::vector<std::string> chords;
};

}  // namespace

std::vector<Recipe> Tunes() {
  std::vector<Recipe> recipes;
  // The lambda may run long after this loop. Its reference stays valid because it names an element
  // of Pieces, which lives as long as the program.
  for (const Tune& tune : Pieces)
    recipes.push_back({std::string("music/") + tune.name, 0.12, [&tune] { return Performance(tune).Play(); }});
  return recipes;
}

}  // namespace sounds
