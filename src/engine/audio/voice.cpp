/*
 * Plays one sound through an OpenAL source by keeping a short ring of buffers filled ahead of
 * playback. Feed drives it: it takes back played buffers, then reads, converts and queues chunks
 * until enough lie ahead for the pitch, and starts the source if it is not playing. Once
 * `exhausted` is set no more is read, and the voice ends when the queue has run out.
 */
#include "engine/audio/voice.h"

#include <AL/al.h>
#include <AL/alext.h>

#include <algorithm>
#include <cmath>

#include "runtime/log.h"

namespace engine {
namespace {

constexpr float HighestGain = 16;
constexpr float NarrowestFade = 1e-3f;  // metres; OpenAL would not fade at all over none

}  // namespace

Voice::Voice(std::shared_ptr<const Sound> played) : sound(std::move(played)), reader(sound->Open()) {
  // Rounds up, so that a chunk is no shorter than a block: a rate of 22050 gives 22149 / 100 = 221
  // frames.
  const auto frames = std::size_t((sound->rate + BlocksPerSecond - 1) / BlocksPerSecond);
  read.resize(frames * std::size_t(sound->channels));
  converted.resize(frames * 2);
  alGenSources(1, &source);
  if (!alIsSource(source)) throw NotSupportedError("Too many sounds play at once");
  alGenBuffers(MostChunks, buffers.data());
  alSourcei(source, AL_SOURCE_RELATIVE, AL_TRUE);
  alSourcef(source, AL_MAX_GAIN, HighestGain);
  Configure();
}

Voice::~Voice() {
  // The source goes first, as OpenAL does not delete buffers that are still queued on one.
  alDeleteSources(1, &source);
  alDeleteBuffers(MostChunks, buffers.data());
}

void Voice::Apply(const VoiceSettings& wanted) {
  if (wanted == settings) return;
  if (wanted.spatial != settings.spatial) {
    // A queue holds one format, so what was read ahead is dropped.
    alSourceRewind(source);
    // OpenAL refuses this on a playing or paused source, hence the rewind before it. The next Feed
    // fills the queue and starts the source again.
    alSourcei(source, AL_BUFFER, 0);
    queued = 0;
  }
  settings = wanted;
  Configure();
}

void Voice::Configure() {
  // OpenAL looks along -z.
  const Vec3 position = settings.spatial ? settings.position * Vec3(1, 1, -1) : Vec3(0);
  alSource3f(source, AL_POSITION, position.x, position.y, position.z);
  alSourcef(source, AL_GAIN, settings.gain);
  alSourcef(source, AL_PITCH, settings.pitch);
  alSourcei(source, AL_DIRECT_CHANNELS_SOFT, !settings.spatial);
  alSourcef(source, AL_REFERENCE_DISTANCE, settings.nearDistance);
  alSourcef(source, AL_MAX_DISTANCE, std::max(settings.farDistance, settings.nearDistance + NarrowestFade));
}

void Voice::SetPaused(bool value) {
  paused = value;
  // Nothing resumes here: once the flag is cleared, the next Feed finds the source not playing and
  // starts it.
  if (paused) alSourcePause(source);
}

int Voice::Ask(int what) const {
  ALint answer = 0;
  alGetSourcei(source, what, &answer);
  return answer;
}

bool Voice::HasEnded() const { return exhausted && (queued == 0 || Ask(AL_SOURCE_STATE) == AL_STOPPED); }

void Voice::TakeBackPlayed() {
  const int played = Ask(AL_BUFFERS_PROCESSED);
  std::array<ALuint, MostChunks> ignored;
  if (played > 0) alSourceUnqueueBuffers(source, played, ignored.data());
  firstQueued = (firstQueued + played) % MostChunks;
  queued -= played;
}

// The loop wants 1 + 2 = 3 chunks at pitch 1 and 3 + 2 = 5 at pitch 3. That is the whole ring, so
// the pitch must not exceed HighestPitch.
void Voice::Feed() {
  if (paused) return;
  TakeBackPlayed();
  while (!exhausted && queued < int(std::ceil(settings.pitch)) + SpareChunks) QueueChunk();
  if (queued > 0 && Ask(AL_SOURCE_STATE) != AL_PLAYING) alSourcePlay(source);
}

// Fills all of `read` unless the sound ends, and goes over the end of a looping sound within a
// chunk, so that no gap is heard.
std::size_t Voice::ReadChunk() {
  std::size_t filled = 0;
  for (bool rewound = false; filled < read.size() && !exhausted;) {
    std::size_t count = 0;
    exhausted = !LogFailure("[Audio] a sound failed", [&] { count = reader->Read(std::span(read).subspan(filled)); });
    filled += count;
    // A sound that is empty right after a rewind would be read for ever.
    if (count == 0 && (!settings.loop || rewound)) exhausted = true;
    rewound = count == 0 && !exhausted;
    if (rewound) reader->Rewind();
  }
  return filled / std::size_t(sound->channels);
}

// Mixes spatial sounds down to one channel; others go straight to the two speakers.
void Voice::QueueChunk() {
  const std::size_t frames = ReadChunk(), from = std::size_t(sound->channels), to = settings.spatial ? 1 : 2;
  if (frames == 0) return;
  const auto sample = [&](std::size_t index) { return std::isfinite(read[index]) ? read[index] : 0; };
  for (std::size_t i = 0; i < frames; ++i) {
    const float left = sample(i * from), right = sample(i * from + from - 1);
    converted[i * to] = settings.spatial ? (left + right) / 2 : left;
    if (!settings.spatial) converted[i * to + 1] = right;
  }
  // Takes the first free slot of the ring: firstQueued 3 with 4 queued gives 7 % 5 = 2.
  const ALuint buffer = buffers[std::size_t((firstQueued + queued++) % MostChunks)];
  alBufferData(buffer, settings.spatial ? AL_FORMAT_MONO_FLOAT32 : AL_FORMAT_STEREO_FLOAT32, converted.data(),
               ALsizei(frames * to * sizeof(float)), sound->rate);
  alSourceQueueBuffers(source, 1, &buffer);
}

}  // namespace engine
