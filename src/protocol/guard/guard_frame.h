#pragma once

#include <cstdint>
#include <memory>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/stream.h"

namespace orvessa {

// One frame of the protected tunnel: a type, the payload's length in 32 big-endian bits, the payload.
// All types but Data hold one control message (GuardJson).
struct GuardFrame {
  enum Type {
    Open = 1,    // the client's first frame: role, serverId and, for a game tunnel, ticket
    Opened = 2,  // the service's answer: role, serverId
    Data = 5,
    Reject = 7,   // code
    Ticket = 8,   // ticket, serverId, expiresAt
    Notice = 12,  // version, message
  };

  static constexpr std::size_t HeaderSize = 5;
  static constexpr int MaxDataSize = 65535;
  static constexpr int MaxControlSize = 16384;

  static void Validate(int type, std::int64_t size);
  static Bytes Encode(int type, ByteSpan payload);
  // Reads a frame into `frame`, reusing its memory. `frame` must outlive the task.
  static Task<> Read(std::shared_ptr<Stream> stream, GuardFrame* frame, CancelToken token);

  int type = 0;
  Bytes payload;
};

}  // namespace orvessa
