/*
 * Connects the mixer to an SDL output device and keeps the playing voices in step with their
 * sources. SDL's thread pulls sound through Fetch, while Update drops ended voices, applies the
 * sources' settings, passes on the pause and reopens an output that has stopped. The voices live
 * in the mixer, not in the device, so Restart loses none. Both threads use the list of voices, so
 * it is touched only inside Mixer::Locked.
 */
#include "engine/audio/audio.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>

#include "engine/audio/audio_source.h"
#include "engine/audio/mixer.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "runtime/log.h"

namespace engine {
namespace {

void Fetch(void* mixer, Uint8* bytes, int size) {
  static_cast<Mixer*>(mixer)->Render({reinterpret_cast<float*>(bytes), std::size_t(size) / sizeof(float)});
}

void Ignore(const char*, int, const char*, int, const char*, ...) {}

// Silences ALSA, which SDL may use: without a sound card it prints a line for every device that it has tried.
void SilenceSoundLibrary() {
  using Handler = void (*)(const char* file, int line, const char* function, int error, const char* format, ...);
  // Looked up at run time, so that nothing has to link with ALSA; where it is not loaded, nothing
  // happens.
  if (const auto set = reinterpret_cast<int (*)(Handler)>(dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler")))
    set(Ignore);
}

}  // namespace

Audio::Audio(Engine& engine) : engine(engine), appPause(engine.pauseChanged.Subscribe([this](bool) { Update(); })) {
  OpenOutput();
}

// The device must close before the mixer is destroyed, because its callback holds a plain pointer
// to the mixer.
Audio::~Audio() { CloseOutput(); }

Mixer& Audio::EnsureMixer() {
  if (!mixer) mixer = std::make_unique<Mixer>();
  return *mixer;
}

bool Audio::WantsOutput() const {
  return engine.options.soundOutput.value_or(engine.options.graphics == Graphics::Window);
}

void Audio::OpenOutput() {
  if (!WantsOutput()) return;
  if (!LogFailure("[Audio] no mixer", [&] { EnsureMixer(); })) return;
  SilenceSoundLibrary();
  // SDL counts these calls, so `begun` keeps it to one start for the one quit in CloseOutput.
  if (!begun && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return TellOfNoOutput();
  begun = true;
  const SDL_AudioSpec format{.freq = Mixer::Rate,
                             .format = AUDIO_F32SYS,
                             .channels = Mixer::Channels,
                             .samples = Mixer::BlockFrames,
                             .callback = &Fetch,
                             .userdata = mixer.get()};
  // The final 0 allows no change of format: SDL converts for the device, and Fetch can rely on
  // floats at the mixer's rate.
  output = SDL_OpenAudioDevice(nullptr, SDL_FALSE, &format, nullptr, 0);
  if (output) {
    toldOfNoOutput = false;
    // SDL opens a device paused, so it must be started.
    return SDL_PauseAudioDevice(output, SDL_FALSE);
  }
  TellOfNoOutput();
}

// Logs only the first of several failures in a row, because the output is looked for again and again.
void Audio::TellOfNoOutput() {
  if (!std::exchange(toldOfNoOutput, true)) LogWarning("[Audio] no output: ", SDL_GetError());
}

void Audio::CloseOutput() {
  if (output) SDL_CloseAudioDevice(std::exchange(output, 0));
  if (std::exchange(begun, false)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void Audio::Restart() {
  RequireMainThread("Restarting the sound");
  if (output) CloseOutput();
  OpenOutput();
  changed.Raise();
}

double Audio::Clock() const { return mixer ? mixer->Clock() : 0; }

int Audio::Rate() const { return Mixer::Rate; }

std::vector<float> Audio::Mix(int frames) {
  if (frames < 0) throw RangeError("A number of frames is not negative", "frames");
  EnsureMixer();
  // Brings the voices up to date first, as Mix may be called without a frame having run.
  Update();
  std::vector<float> samples(std::size_t(frames) * Mixer::Channels);
  mixer->Render(samples);
  return samples;
}

const SceneObject* Audio::Listener() const {
  if (listener) return listener.Get();
  return engine.scene.mainCamera ? &engine.scene.mainCamera->Owner() : nullptr;
}

void Audio::Update() {
  if (!mixer) return;
  // This must stay outside Locked: closing the device waits for its callback, which may itself be
  // waiting for the mixer's lock.
  if (output && SDL_GetAudioDeviceStatus(output) == SDL_AUDIO_STOPPED) Restart();  // it was unplugged
  mixer->Locked([&](std::vector<Mixer::Playing>& playing) {
    std::erase_if(playing, [](const Mixer::Playing& entry) { return entry.voice->HasEnded(); });
    for (Mixer::Playing& entry : playing) entry.voice->Apply(entry.source->Settings(entry.over, entry.volume));
  });
  mixer->paused = paused || engine.IsPaused();
}

void Audio::StopClip(ObjectId clip) {
  if (!mixer) return;
  mixer->Locked([&](std::vector<Mixer::Playing>& playing) {
    std::erase_if(playing, [&](const Mixer::Playing& entry) { return entry.clip == clip; });
  });
}

}  // namespace engine
