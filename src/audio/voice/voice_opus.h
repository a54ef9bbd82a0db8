#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

struct OpusDecoder;
struct OpusEncoder;

// Codec for one channel of speech at the sample rate of the voice chat. Throws InvalidOperationErrors with texts for
// the player.
namespace orvessa {

class VoiceEncoder {
 public:
  VoiceEncoder();

  Bytes Encode(std::span<const std::int16_t> frame);

 private:
  std::unique_ptr<OpusEncoder, void (*)(OpusEncoder*)> encoder;
};

class VoiceDecoder {
 public:
  static constexpr int LongestFrame = 960;  // 120 ms

  VoiceDecoder();

  // The result is valid until the next call. It is empty for an invalid frame, which is counted and occasionally
  // logged.
  std::span<const std::int16_t> Decode(ByteSpan coded);

 private:
  std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> decoder;
  std::int16_t decoded[LongestFrame];
};

}  // namespace orvessa
