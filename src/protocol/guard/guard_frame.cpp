/*
 * Writes and reads length-prefixed frames, applying the same limits in both directions. A bad type
 * or size is refused before any payload is handled.
 */
#include "protocol/guard/guard_frame.h"

#include <array>

#include "protocol/packet_connection.h"
#include "runtime/errors.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int LastType = 12;

// The decoded text is dropped, as decoding serves only as a check. Data is exempt because it may
// hold any bytes.
void RequireText(int type, ByteSpan payload) {
  if (type != GuardFrame::Data) DecodeUtf8(payload);
}

}  // namespace

void GuardFrame::Validate(int type, std::int64_t size) {
  if (type < 1 || type > LastType || size < 0 || size > (type == Data ? MaxDataSize : MaxControlSize)) {
    throw DataError("Invalid TavrinKestrow frame");
  }
}

Bytes GuardFrame::Encode(int type, ByteSpan payload) {
  Validate(type, std::ssize(payload));
  RequireText(type, payload);
  Bytes frame;
  frame.reserve(HeaderSize + payload.size());
  frame.push_back(static_cast<Byte>(type));
  // Highest byte first: a length of 300 becomes 0, 0, 1, 44.
  for (const int shift : {24, 16, 8, 0}) frame.push_back(static_cast<Byte>(payload.size() >> shift));
  frame.insert(frame.end(), payload.begin(), payload.end());
  return frame;
}

Task<> GuardFrame::Read(std::shared_ptr<Stream> stream, GuardFrame* frame, CancelToken token) {
  std::array<Byte, HeaderSize> header;
  co_await PacketConnection::ReadExactly(stream, header, token);
  std::int64_t size = 0;
  for (std::size_t i = 1; i < HeaderSize; ++i) size = size << 8 | header[i];
  // Must come before the resize, so that a false length cannot cause a huge allocation.
  Validate(header[0], size);
  frame->type = header[0];
  frame->payload.resize(size);
  co_await PacketConnection::ReadExactly(stream, frame->payload, token);
  RequireText(frame->type, frame->payload);
}

}  // namespace orvessa
