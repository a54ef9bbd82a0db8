#pragma once

#include <atomic>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "protocol/packet_crypt.h"
#include "runtime/semaphore.h"
#include "runtime/stream.h"

namespace orvessa {

// Whole packets over a byte stream, for either side: a frame is its own length in 16 bits, then the enciphered body.
// One receiver and any number of senders may work at the same time. A failure that leaves the stream or the cipher in
// doubt closes the connection. There are no time-outs here but those of the callers' tokens. Made with make_shared.
class PacketConnection final : public WorkerTasks {
 public:
  static constexpr std::size_t HeaderSize = 2;
  static constexpr std::size_t MaxFrameSize = 65535;
  static constexpr std::size_t MaxPacketSize = MaxFrameSize - HeaderSize;

  PacketConnection() = default;  // for Connect
  explicit PacketConnection(std::shared_ptr<Stream> admittedStream);

  // Plain TCP.
  Task<> Connect(std::string host, int port, CancelToken token);

  // Frames leave in the order of the calls. `intent` withdraws a packet whose turn has not come yet and leaves the
  // connection usable; `token` also breaks off a write.
  Task<> Send(Bytes payload, CancelToken token, CancelToken intent = {});

  Task<Bytes> Receive(CancelToken token);
  // Takes the next packet if it has arrived already, reusing the memory of `packet`: without waiting or allocating.
  bool TryReceive(Bytes& packet);

  // Sets the cipher for all packets from now on; null sends them unencrypted. Not allowed while a Send or Receive is
  // pending.
  void SetCrypt(std::shared_ptr<IPacketCrypt> next);

  // Closes the connection. May be called on any thread, and repeatedly. Pending and later calls fail.
  void Dispose();
  // The reason why the connection has closed itself, if it has.
  std::exception_ptr Failure() const;

  // Fills the buffer. EndOfStreamError "Server disconnected" when the stream ends first.
  static Task<> ReadExactly(std::shared_ptr<Stream> stream, std::span<Byte> buffer, CancelToken token);

 private:
  class ReaderTurn;

  void Check() const;
  bool TakeFrame(Bytes& packet);
  std::span<Byte> MakeRoom();
  void BuildFrame(ByteSpan payload);
  void Close(std::exception_ptr cause);

  mutable std::mutex gate;  // between closing and the end of Connect
  std::shared_ptr<Stream> stream;
  std::exception_ptr failure;
  std::atomic<bool> disposed = false;
  CancelSource closing;

  std::shared_ptr<IPacketCrypt> crypt;
  IInPlacePacketCrypt* inPlaceCrypt = nullptr;

  Semaphore writer{1};
  Bytes output;

  // Bytes received but not yet taken are input[start, end). They are decrypted only when taken, because the cipher may
  // change.
  std::atomic<bool> receiving = false;
  Bytes input = Bytes(MaxFrameSize);
  std::size_t start = 0;
  std::size_t end = 0;
};

}  // namespace orvessa
