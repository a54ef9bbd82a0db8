#include "protocol/packet_connection.h"

#include <cstring>

#include "runtime/crypto.h"
#include "runtime/errors.h"
#include "runtime/socket.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

std::size_t RequireBytes(std::size_t count) {
  if (count == 0) throw EndOfStreamError("Server disconnected");
  return count;
}

}  // namespace

class PacketConnection::ReaderTurn {
 public:
  explicit ReaderTurn(PacketConnection& connection) : receiving(connection.receiving) {
    connection.Check();
    if (receiving.exchange(true)) throw InvalidOperationError("Only one packet reader is allowed");
  }
  ReaderTurn(const ReaderTurn&) = delete;
  ~ReaderTurn() { receiving.store(false, std::memory_order_release); }

 private:
  std::atomic<bool>& receiving;
};

PacketConnection::PacketConnection(std::shared_ptr<Stream> admittedStream) : stream(std::move(admittedStream)) {
  if (!stream) throw NullArgumentError("admittedStream");
}

Task<> PacketConnection::Connect(std::string host, int port, CancelToken token) {
  if (IsBlank(host) || port < 1 || port > 65535) throw ArgumentError("Invalid server endpoint");
  if (disposed) throw DisposedError("PacketConnection");
  try {
    const CancelSource either(token, closing.Token());
    std::shared_ptr<Stream> connected = co_await ConnectTcp(std::move(host), port, either.Token());
    std::lock_guard lock(gate);
    if (disposed) throw DisposedError("PacketConnection");
    stream = std::move(connected);
  } catch (...) {
    Close(std::current_exception());
    throw;
  }
}

Task<> PacketConnection::Send(Bytes payload, CancelToken token, CancelToken intent) {
  // One packet of every sign-in holds the credentials.
  const AtExit wipe([&payload] { Wipe(payload); });
  if (payload.empty() || payload.size() > MaxPacketSize) throw DataError("Invalid packet size");
  std::optional<CancelSource> either;
  if (intent.CanBeCancelled()) either.emplace(token, intent);
  const Permit turn = co_await writer.Acquire(either ? either->Token() : token);
  Check();
  token.ThrowIfCancelled();
  intent.ThrowIfCancelled();
  try {
    BuildFrame(payload);
    co_await stream->Write(output, token);
  } catch (...) {
    Close(std::current_exception());
    throw;
  }
}

void PacketConnection::BuildFrame(ByteSpan payload) {
  Bytes enciphered;
  if (crypt && !inPlaceCrypt) payload = enciphered = crypt->Encrypt(payload);
  if (payload.size() > MaxPacketSize) throw DataError("Encrypted packet exceeds frame limit");
  output.resize(HeaderSize);
  output.insert(output.end(), payload.begin(), payload.end());
  WriteLittle(output, 0, static_cast<std::uint16_t>(output.size()));
  if (inPlaceCrypt) inPlaceCrypt->EncryptInPlace(std::span(output).subspan(HeaderSize));
}

Task<Bytes> PacketConnection::Receive(CancelToken token) {
  const ReaderTurn turn(*this);
  token.ThrowIfCancelled();
  try {
    Bytes packet;
    while (!TakeFrame(packet)) {
      const std::size_t count = co_await stream->Read(MakeRoom(), token);
      end += RequireBytes(count);
    }
    co_return packet;
  } catch (...) {
    Close(std::current_exception());
    throw;
  }
}

bool PacketConnection::TryReceive(Bytes& packet) {
  const ReaderTurn turn(*this);
  try {
    return TakeFrame(packet);
  } catch (...) {
    Close(std::current_exception());
    throw;
  }
}

bool PacketConnection::TakeFrame(Bytes& packet) {
  if (end - start < HeaderSize) return false;
  const std::size_t total = ReadLittle<std::uint16_t>(input, start);
  if (total <= HeaderSize) throw DataError("Invalid frame length");
  if (end - start < total) return false;
  const std::span<Byte> body = std::span(input).subspan(start + HeaderSize, total - HeaderSize);
  start += total;
  if (inPlaceCrypt) inPlaceCrypt->DecryptInPlace(body);
  if (crypt && !inPlaceCrypt) {
    packet = crypt->Decrypt(body);
  } else {
    packet.assign(body.begin(), body.end());
  }
  return true;
}

// Moves the beginning of an incomplete frame to the front, where the largest frame fits.
std::span<Byte> PacketConnection::MakeRoom() {
  if (start != 0) std::memmove(input.data(), input.data() + start, end - start);
  end -= std::exchange(start, 0);
  return std::span(input).subspan(end);
}

void PacketConnection::SetCrypt(std::shared_ptr<IPacketCrypt> next) {
  crypt = std::move(next);
  inPlaceCrypt = dynamic_cast<IInPlacePacketCrypt*>(crypt.get());
}

void PacketConnection::Check() const {
  if (disposed) throw DisposedError("PacketConnection");
  if (!stream) throw InvalidOperationError("Connection is not open");
}

void PacketConnection::Dispose() { Close(nullptr); }

void PacketConnection::Close(std::exception_ptr cause) {
  {
    std::lock_guard lock(gate);
    if (disposed.exchange(true)) return;
    failure = std::move(cause);
  }
  closing.Cancel();
  if (stream) stream->Close();
}

std::exception_ptr PacketConnection::Failure() const {
  std::lock_guard lock(gate);
  return failure;
}

Task<> PacketConnection::ReadExactly(std::shared_ptr<Stream> stream, std::span<Byte> buffer, CancelToken token) {
  while (!buffer.empty()) {
    const std::size_t count = co_await stream->Read(buffer, token);
    buffer = buffer.subspan(RequireBytes(count));
  }
}

}  // namespace orvessa
