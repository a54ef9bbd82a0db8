#pragma once

#include "runtime/crypto.h"
#include "support/hex.h"

namespace support {

// A frame of the voice server with a valid signature, whatever its body.
inline runtime::Bytes VoiceFrame(int type, std::int64_t sequence, const runtime::Bytes& body,
                                 runtime::Hash256 key = {}) {
  runtime::Bytes frame = FromHex("4f565643 02 00 00 00 0000 0000000000000000");
  frame[5] = runtime::Byte(type);
  runtime::WriteLittle(frame, 8, std::uint16_t(body.size() + 40));
  runtime::WriteLittle(frame, 10, sequence);
  frame.insert(frame.end(), body.begin(), body.end());
  for (const runtime::Byte byte : runtime::HmacSha256(key, frame)) frame.push_back(byte);
  return frame;
}

}  // namespace support
