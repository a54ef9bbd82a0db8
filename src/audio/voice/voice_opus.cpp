/*
 * Wraps Opus for mono speech: an encoder turns one frame of samples into one packet, and a decoder
 * turns a packet back into samples in its own buffer. Setup and encoding errors throw, but a bad
 * incoming packet only yields an empty span.
 */
#include "audio/voice/voice_opus.h"

#include <opus.h>

#include "audio/voice/voice_protocol.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

// A frame of 160 samples lasts 20 ms, so this rate gives about 40 bytes a frame, far below
// MaximumMedia.
constexpr int BitsPerSecond = 16'000, FailuresPerWarning = 250;

struct DecodeFailures {
  std::int64_t count = 0;
};

}  // namespace

VoiceEncoder::VoiceEncoder()
    : encoder(opus_encoder_create(VoiceProtocol::SampleRate, 1, OPUS_APPLICATION_VOIP, nullptr), opus_encoder_destroy) {
  if (!encoder) throw InvalidOperationError(L::T("Не удалось включить голосовой кодек"));
  if (opus_encoder_ctl(encoder.get(), OPUS_SET_BITRATE(BitsPerSecond)) != OPUS_OK)
    throw InvalidOperationError(L::T("Не удалось настроить голосовой кодек"));
}

Bytes VoiceEncoder::Encode(std::span<const std::int16_t> frame) {
  Byte coded[VoiceProtocol::MaximumMedia];
  const int size = opus_encode(encoder.get(), frame.data(), int(frame.size()), coded, sizeof coded);
  // Opus reports errors as negative numbers, which must not reach the end pointer below.
  if (size < 1) throw InvalidOperationError(L::T("Ошибка кодирования голоса"));
  return Bytes(coded, coded + size);
}

VoiceDecoder::VoiceDecoder()
    : decoder(opus_decoder_create(VoiceProtocol::SampleRate, 1, nullptr), opus_decoder_destroy) {
  if (!decoder) throw InvalidOperationError(L::T("Голосовой декодер недоступен"));
}

std::span<const std::int16_t> VoiceDecoder::Decode(ByteSpan coded) {
  const int count = opus_decode(decoder.get(), coded.data(), int(coded.size()), decoded, LongestFrame, 0);
  if (count >= 1) return {decoded, std::size_t(count)};
  // The count is shared by all decoders; failures 1, 251 and 501 are logged.
  if (std::int64_t& failures = ProcessWide<DecodeFailures>().count; failures++ % FailuresPerWarning == 0)
    LogWarning("OVVoice decode failed · result=", count, " bytes=", coded.size(), " total=", failures);
  return {};
}

}  // namespace orvessa
