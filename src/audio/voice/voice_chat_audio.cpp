/*
 * Carries speech between the microphone, the codec, the transport and the mixer. Captured samples
 * are cut into frames, encoded and sent; each received frame goes to its player's Speaker, which
 * decodes it into a ring that the audio thread empties. The rest runs on the main thread, so only
 * the ring's state needs the lock, and the gain is atomic. A Speaker is created by its player's
 * first fresh frame and starts to play in the next Tick.
 */
#include "audio/voice/voice_chat_audio.h"

#include <array>
#include <atomic>
#include <mutex>

#include "audio/voice/voice_leveller.h"
#include "audio/voice/voice_opus.h"
#include "engine/audio/audio.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/sound.h"
#include "engine/device/device.h"
#include "engine/device/voice_input.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"

namespace orvessa {
namespace {

constexpr std::size_t FrameSamples = VoiceProtocol::FrameSamples;
// Playback begins with two frames in the ring, so that a slightly late frame does not at once
// leave a gap.
constexpr std::size_t RingSamples = 10 * FrameSamples, PrimingSamples = 2 * FrameSamples;
// After a long hitch the oldest speech is dropped, or everything after it would be late.
constexpr std::size_t LongestBacklog = 25 * FrameSamples;

// Captured samples are encoded without a conversion of the rate.
static_assert(VoiceInput::Rate == VoiceProtocol::SampleRate);

}  // namespace

// Keeps the device open for as long as it exists.
class VoiceChatAudio::Microphone {
 public:
  explicit Microphone(std::shared_ptr<VoiceInput> device) : input(std::move(device)) {
    if (!input) throw NotSupportedError("The device has no microphone");
    input->Start();
  }
  ~Microphone() {
    // An exception that left the destructor would end the program, so a failure is only logged.
    LogFailure("[OVVoice] closing the microphone", [&] { input->Close(); });
  }

  // Samples that do not fill a frame are kept for the next call.
  void Capture(VoiceTransport& transport) {
    const std::vector<std::int16_t> block = input->Read();
    pending.insert(pending.end(), block.begin(), block.end());
    std::span<const std::int16_t> rest = std::span(pending).last(std::min(pending.size(), LongestBacklog));
    for (std::size_t sent = 0; sent < VoiceTransport::MostOutgoing && rest.size() >= FrameSamples; ++sent) {
      transport.SendAudio(encoder.Encode(rest.first(FrameSamples)));
      rest = rest.subspan(FrameSamples);
    }
    // `rest` is the tail of `pending`, so this removes the sent frames and the dropped backlog
    // together. If 2.5 frames were pending and two were sent, half a frame stays.
    pending.erase(pending.begin(), pending.end() - std::ssize(rest));
  }

 private:
  VoiceEncoder encoder;
  const std::shared_ptr<VoiceInput> input;
  std::vector<std::int16_t> pending;
};

// Plays the speech of one player. The main thread fills the ring, and the audio thread empties it at the sample rate of
// the voice chat, which the mixer converts.
class VoiceChatAudio::Speaker {
 public:
  // The clip calls back to this address, so a Speaker must not move; the map therefore holds it by
  // pointer. The ring and its lock are declared before the clip and exist when the first call
  // comes.
  explicit Speaker(std::int32_t playerId)
      : clip(AudioClip::FromFunction("Voice", VoiceProtocol::SampleRate, 1, std::bind_front(&Speaker::Render, this))),
        object(&SceneObject::Create(Concat("Voice ", playerId))),
        source(object->Add<AudioSource>()) {
    source->clip = clip.Get();
  }

  bool Receive(const VoiceTransport::Frame& frame) {
    const std::span<const std::int16_t> samples = decoder.Decode(frame.coded);
    if (samples.empty()) return false;
    // The level is read before Next changes it. The gain then glides from the old to the new level
    // within the frame, without an audible step.
    const float from = leveller.Current(), to = leveller.Next(samples);
    const std::lock_guard lock(gate);
    // After a gap, or when the frame does not fit, the buffered speech is dropped and priming
    // starts over. With 9.5 of 10 frames filled, another frame empties the ring first.
    if (frame.received - lastReceived > StaleSeconds || count + samples.size() > RingSamples) {
      count = 0;
      primed = false;
    }
    for (std::size_t i = 0; i < samples.size(); ++i) {
      const float level = std::lerp(from, to, float(i + 1) / float(samples.size()));
      ring[(read + count++) % RingSamples] = VoiceLeveller::Limit(level * samples[i] / PcmScale);
    }
    lastReceived = frame.received;
    return true;
  }

  void KeepPlaying() {
    if (source && !source->IsPlaying()) source->Play();
  }

  // Written by the main thread and read by Render outside the lock.
  std::atomic<float> gain = 0;
  double lastReceived = -INFINITY;

 private:
  // Once the ring has run empty, this stays silent until a little speech is buffered again.
  void Render(std::span<float> output) {
    const float level = gain;
    const std::lock_guard lock(gate);
    if (level <= 0 || (!primed && count < PrimingSamples)) return;
    // If the mixer wants 1024 samples and 600 are left, those are played, and the next call waits
    // for two frames again.
    primed = count >= output.size();
    for (float& sample : output.first(std::min(count, output.size()))) {
      sample = level * ring[read];
      read = (read + 1) % RingSamples;
      --count;
    }
  }

  VoiceDecoder decoder;
  VoiceLeveller leveller;
  std::mutex gate;
  std::array<float, RingSamples> ring{};
  std::size_t read = 0, count = 0;
  bool primed = false;
  // Declared last, so that they are destroyed first and end the rendering.
  const Owned<AudioClip> clip;
  const Owned<SceneObject> object;
  const Ref<AudioSource> source;
};

VoiceChatAudio::VoiceChatAudio(Engine& engine, Clock& clock) : engine(engine), clock(clock) {}

VoiceChatAudio::~VoiceChatAudio() = default;

void VoiceChatAudio::StartMicrophone() {
  if (!microphone) microphone = std::make_unique<Microphone>(engine.device.voice);
}

void VoiceChatAudio::StopMicrophone() { microphone.reset(); }

void VoiceChatAudio::Capture(VoiceTransport& transport) {
  if (microphone) microphone->Capture(transport);
}

void VoiceChatAudio::Receive(const VoiceTransport::Frame& frame, float volume) {
  // Old frames are dropped before they can create a Speaker.
  if (clock.Now() - frame.received > StaleSeconds) return;
  if (!speakers.contains(frame.speaker)) {
    // A further player is not heard until Tick has removed a silent one.
    if (speakers.size() >= MostSpeakers) return;
    speakers.emplace(frame.speaker, std::make_unique<Speaker>(frame.speaker));
  }
  Speaker& speaker = *speakers.at(frame.speaker);
  speaker.gain = volume;
  if (speaker.Receive(frame)) ++decodedFrames;
}

void VoiceChatAudio::Tick(float volume) {
  std::erase_if(speakers, [&](const auto& entry) { return clock.Now() - entry.second->lastReceived > SpeakerSeconds; });
  // Also reaches speakers that got no frame in this update, so a changed volume applies to what
  // they have buffered.
  for (const auto& [id, speaker] : speakers) {
    speaker->gain = volume;
    speaker->KeepPlaying();
  }
}

// Drops the decoders and levels along with the buffered speech, so each player starts afresh with
// the next frame.
void VoiceChatAudio::Silence() { speakers.clear(); }

bool VoiceChatAudio::Audible(std::int32_t playerId) const {
  const auto found = speakers.find(playerId);
  return found != speakers.end() && found->second->gain > 0 && engine.audio.volume > 0 && !engine.audio.paused &&
         clock.Now() - found->second->lastReceived < StaleSeconds;
}

}  // namespace orvessa
