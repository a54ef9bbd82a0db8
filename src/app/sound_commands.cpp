/*
 * Lets an input script check what the game sounds like. One shared listener notes the names of
 * started sounds and, where there is no sound output, mixes the audio itself after each frame to
 * measure it; `hear` polls these notes until they match. A generated tone takes the microphone's
 * place, and `said` polls how much of it has been read. The listener notes nothing until `listen`
 * has run, so scripts call that before `hear`.
 */
#include "app/sound_commands.h"

#include <numbers>

#include "audio/audio_features.h"
#include "client/client_features.h"
#include "engine/audio/audio.h"
#include "engine/device/device.h"
#include "engine/device/voice_input.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr float Audible = 0.001f;
constexpr double LongestMixSeconds = 0.25;

class Hum final : public VoiceInput {
 public:
  void Start() override {
    since = Clock::System().Now();
    given = 0;
  }
  void Close() override { since.reset(); }
  std::vector<std::int16_t> Read() override {
    constexpr double Pitch = 220, Loudness = 4000;
    std::vector<std::int16_t> samples;
    // The samples due are counted from the start, not from the last call, so rounding does not add
    // up. Half a second after Start, Rate / 2 samples are due, and only those not yet given are
    // returned. Without a start time nothing is due.
    for (const double due = since ? (Clock::System().Now() - *since) * Rate : 0; given < due; ++given)
      samples.push_back(std::int16_t(Loudness * std::sin(2 * std::numbers::pi * Pitch * given / Rate)));
    return samples;
  }

  // Close leaves this as it is, so `said` can still be met afterwards; Start sets it back to 0.
  int given = 0;

 private:
  std::optional<double> since;
};

class Ear {
 public:
  explicit Ear(ClientFeatures& f) : f(f) {}

  void Listen() {
    names.clear();
    loudest = 0;
    heardVoice = false;
    sounds = f.audio->game.SoundStarted.Subscribe([this](std::string_view name) { names.emplace_back(name); });
    // Whether `frames` is set also tells HasHeard if loudness is being measured.
    if (!f.engine.audio.HasOutput()) frames = f.engine.frameEnded.Subscribe([this] { Mix(); });
  }

  bool HasHeard(std::string_view what) const {
    // `loudest` only grows until the next `listen`, so one sample at 1 or above fails every later
    // check.
    if (loudest >= 1) throw RangeError("The mixer's output has clipped");
    // Only the last mixed frame counts here, so earlier sounds do not matter.
    if (what == "nothing") return !frames || latest < Audible;
    if (what == "voice") return frames ? heardVoice : SomebodySpeaks();
    const auto isIt = [&](const std::string& name) { return name.find(what) != name.npos; };
    return (what == "*" || std::ranges::any_of(names, isIt)) && (!frames || loudest >= Audible);
  }

 private:
  bool SomebodySpeaks() const {
    return std::ranges::any_of(f.client.stores.world.Entities(),
                               [&](const auto& entry) { return f.audio->voice.Audible(entry.first); });
  }

  void Mix() {
    Audio& audio = f.engine.audio;
    latest = 0;
    for (const float sample : audio.Mix(int(std::min(f.engine.frame.delta, LongestMixSeconds) * audio.Rate())))
      latest = std::max(latest, std::abs(sample));
    loudest = std::max(loudest, latest);
    heardVoice |= latest >= Audible && SomebodySpeaks();
  }

  ClientFeatures& f;
  std::vector<std::string> names;
  float loudest = 0, latest = 0;  // since `listen`, and in the last frame
  bool heardVoice = false;
  Subscription sounds, frames;
};

}  // namespace

void AddSoundCommands(InputScript& script, ClientFeatures& f) {
  const auto ear = std::make_shared<Ear>(f);
  const auto hum = std::make_shared<Hum>();
  script.AddCommand("listen", [ear](std::string_view) { ear->Listen(); });
  script.AddCommand("hear", [&script, ear](std::string_view what) {
    // The condition runs after this call has returned, so it owns a copy of the name.
    script.WaitUntil(Concat("the sound of ", what), [ear, what = std::string(what)] { return ear->HasHeard(what); });
  });
  script.AddCommand("volume", [](std::string_view level) {
    for (int channel = 0; channel < GameAudioSettings::ChannelCount; ++channel)
      GameAudioSettings::Set(GameAudioChannel(channel), float(ParseDouble(level).value()), true);
  });
  script.AddCommand("microphone", [&f, hum](std::string_view) {
    f.engine.device.voice = hum;
    f.engine.device.permissions = nullptr;
  });
  script.AddCommand("connected", [&](std::string_view) {
    script.WaitUntil("the voice server", [&f] { return f.audio->voice.Connected(); });
  });
  script.AddCommand("said", [&script, hum](std::string_view) {
    script.WaitUntil("speech", [hum] { return hum->given >= 2 * VoiceInput::Rate; });
  });
}

}  // namespace orvessa
