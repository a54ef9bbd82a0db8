#include "engine/audio/mixer.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <algorithm>
#include <cstdlib>

namespace engine {
namespace {

constexpr int MostVoices = 512;

// Keeps OpenAL from looking for the system's sound servers, since it only mixes into memory here. OpenAL has no
// function for this. The variable is set before main, because setenv is not safe once other threads run.
[[maybe_unused]] const int withoutDrivers = setenv("ALSOFT_DRIVERS", "null", true);

// clang-format off
constexpr ALCint Attributes[] = {
    ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,
    ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
    ALC_FREQUENCY, Mixer::Rate,
    ALC_MONO_SOURCES, MostVoices,
    ALC_HRTF_SOFT, ALC_FALSE,
    ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE,
    0};
// clang-format on

}  // namespace

struct Mixer::Library {
  ALCdevice* device = alcLoopbackOpenDeviceSOFT(nullptr);
  ALCcontext* context = device ? alcCreateContext(device, Attributes) : nullptr;

  ~Library() {
    alcMakeContextCurrent(nullptr);
    if (context) alcDestroyContext(context);
    if (device) alcCloseDevice(device);
  }
};

Mixer::Mixer() : library(std::make_unique<Library>()) {
  if (!library->context || !alcMakeContextCurrent(library->context)) throw NotSupportedError("OpenAL cannot mix here");
  alDistanceModel(AL_LINEAR_DISTANCE_CLAMPED);
}

Mixer::~Mixer() = default;

void Mixer::Render(std::span<float> samples) {
  if (paused) return void(std::ranges::fill(samples, 0.f));
  const std::lock_guard lock(gate);
  for (std::span rest = samples; rest.size() >= Channels;) {
    const std::size_t frames = std::min<std::size_t>(rest.size() / Channels, BlockFrames);
    for (Playing& entry : playing) entry.voice->Feed();
    alcRenderSamplesSOFT(library->device, rest.data(), ALCsizei(frames));
    framesMixed += std::int64_t(frames);
    rest = rest.subspan(frames * Channels);
  }
  for (float& sample : samples) sample = std::clamp(sample, -1.f, 1.f);
}

}  // namespace engine
