#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

struct OpusDecoder;
struct OpusEncoder;

// One channel of speech at the voice chat's rate. Failures are InvalidOperationErrors with texts for the player.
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

  // Good until the next call. Empty for a frame that is none, which is counted and now and then logged.
  std::span<const std::int16_t> Decode(ByteSpan coded);

 private:
  std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> decoder;
  std::int16_t decoded[LongestFrame];
};

}  // namespace orvessa
