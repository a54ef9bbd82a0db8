#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "protocol/guard/guard_frame.h"
#include "protocol/guard/guard_json.h"
#include "runtime/errors.h"
#include "runtime/event.h"
#include "runtime/semaphore.h"

namespace orvessa {

// The service has turned the client away. The message is for the player.
class GuardRejectedError : public IoError {
 public:
  explicit GuardRejectedError(std::string code);
  std::string code;
};

// The data that a client sends to open a tunnel.
struct GuardOpening {
  static constexpr const char* LoginRole = "login";
  static constexpr const char* GameRole = "game";

  std::string role;
  std::string serverId;
  std::string ticket;  // game tunnels only
};

// Turns the frames of one tunnel back into a byte stream, and handles the control messages between them.
// Made with make_shared over a verified TLS stream; then the client calls Open, the service Accept and Admit or Reject.
class GuardStream final : public Stream, public WorkerTasks {
 public:
  static constexpr int MaxIdLength = 64;

  explicit GuardStream(std::shared_ptr<Stream> tls);

  Task<std::size_t> Read(std::span<Byte> into, CancelToken token) override;
  Task<> Write(ByteSpan bytes, CancelToken token) override;
  void Close() override;
  Task<> Control(int type, GuardJson::Message message, CancelToken token);

  // The client's side.
  Task<> Open(GuardOpening opening, CancelToken token);
  // The ticket that admits to the game tunnel of that world, once.
  std::string TakeTicket(std::string_view targetServer);
  // A text of the service for the player, raised by the reader of a login tunnel.
  Event<const std::string&>& LoginNotice() { return loginNotice; }

  // The service's side.
  Task<GuardOpening> Accept(CancelToken token);
  Task<> Admit(GuardOpening opening, CancelToken token);
  Task<> Reject(std::string code, CancelToken token);
  Task<> SendTicket(std::string ticket, std::string serverId, std::int64_t expiresAtUnix, CancelToken token);
  Task<> SendNotice(std::string message, CancelToken token);

 private:
  struct TransferTicket {
    std::string value;
    std::string serverId;
  };

  void Check() const;
  Task<> ReadFrame(CancelToken token);
  Task<GuardJson::Message> ReadOpening(int type, CancelToken token);
  void HandleControl();
  Task<> WriteFrame(Bytes encoded, CancelToken token);

  const std::shared_ptr<Stream> tls;
  std::atomic<bool> closed = false;
  Semaphore writer{1};
  Event<const std::string&> loginNotice;

  // Used by the reader only.
  bool isClientLogin = false;
  GuardFrame frame;
  ByteSpan pending;  // unread part of the last data frame

  std::mutex ticketGate;
  TransferTicket ticket;
};

}  // namespace orvessa
