#include "protocol/guard/guard_stream.h"

#include <algorithm>
#include <limits>

#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int TicketLength = 64;
constexpr int MaxNoticeLength = 500;
constexpr std::int64_t NoticeVersion = 1;

std::string TicketOf(const GuardJson::Message& message) {
  std::string ticket = GuardJson::Text(message, "ticket", TicketLength);
  if (ticket.size() != TicketLength || ticket.find_first_not_of("0123456789abcdef") != ticket.npos) {
    throw DataError("Invalid Guard ticket");
  }
  return ticket;
}

GuardOpening RouteOf(const GuardJson::Message& message) {
  return {GuardJson::Text(message, "role", GuardStream::MaxIdLength),
          GuardJson::Text(message, "serverId", GuardStream::MaxIdLength),
          {}};
}

GuardJson::Message RouteMessage(const GuardOpening& opening) {
  return {{"role", opening.role}, {"serverId", opening.serverId}};
}

[[noreturn]] void ThrowBadOpening() { throw DataError("Unexpected Guard opening"); }

}  // namespace

GuardRejectedError::GuardRejectedError(std::string code)
    : IoError(L::T("Защита отклонила соединение: ") + code), code(std::move(code)) {}

GuardStream::GuardStream(std::shared_ptr<Stream> tls) : tls(std::move(tls)) {}

Task<std::size_t> GuardStream::Read(std::span<Byte> into, CancelToken token) {
  Check();
  while (pending.empty() && !into.empty()) {
    co_await ReadFrame(token);
    if (frame.type != GuardFrame::Data) {
      HandleControl();
    } else if (frame.payload.empty()) {
      throw DataError("Empty Guard DATA");
    } else {
      pending = frame.payload;
    }
  }
  const std::size_t count = std::min(into.size(), pending.size());
  std::copy_n(pending.begin(), count, into.begin());
  pending = pending.subspan(count);
  co_return count;
}

Task<> GuardStream::ReadFrame(CancelToken token) {
  co_await GuardFrame::Read(tls, &frame, token);
  if (frame.type == GuardFrame::Reject) {
    throw GuardRejectedError(GuardJson::Text(GuardJson::Decode(frame.payload), "code", MaxIdLength));
  }
}

void GuardStream::HandleControl() {
  const GuardJson::Message message = GuardJson::Decode(frame.payload);
  if (isClientLogin && frame.type == GuardFrame::Ticket) {
    TransferTicket next{TicketOf(message), GuardJson::Text(message, "serverId", MaxIdLength)};
    // Checks only the format, because the clock of this device may be wrong: the service decides when the ticket
    // expires.
    GuardJson::Number(message, "expiresAt", 1, std::numeric_limits<std::int64_t>::max());
    std::lock_guard lock(ticketGate);
    ticket = std::move(next);
  } else if (isClientLogin && frame.type == GuardFrame::Notice) {
    GuardJson::Number(message, "version", NoticeVersion, NoticeVersion);
    loginNotice.Raise(GuardJson::Text(message, "message", MaxNoticeLength));
  } else {
    throw DataError("Unexpected Guard control in admitted stream");
  }
}

Task<> GuardStream::Write(ByteSpan bytes, CancelToken token) {
  Check();
  while (!bytes.empty()) {
    const ByteSpan part = bytes.first(std::min<std::size_t>(bytes.size(), GuardFrame::MaxDataSize));
    co_await WriteFrame(GuardFrame::Encode(GuardFrame::Data, part), token);
    bytes = bytes.subspan(part.size());
  }
}

Task<> GuardStream::Control(int type, GuardJson::Message message, CancelToken token) {
  Check();
  co_await WriteFrame(GuardFrame::Encode(type, GuardJson::Encode(message)), token);
}

Task<> GuardStream::WriteFrame(Bytes encoded, CancelToken token) {
  token.ThrowIfCancelled();
  const Permit turn = co_await writer.Acquire(token);
  co_await tls->Write(encoded, token);
}

void GuardStream::Close() {
  if (closed.exchange(true)) return;
  tls->Close();
  std::lock_guard lock(ticketGate);
  ticket = {};
}

void GuardStream::Check() const {
  if (closed) throw DisposedError("GuardStream");
}

Task<GuardJson::Message> GuardStream::ReadOpening(int type, CancelToken token) {
  co_await ReadFrame(token);
  if (frame.type != type) ThrowBadOpening();
  co_return GuardJson::Decode(frame.payload);
}

Task<> GuardStream::Open(GuardOpening opening, CancelToken token) {
  GuardJson::Message message = RouteMessage(opening);
  if (!opening.ticket.empty()) message.emplace_back("ticket", opening.ticket);
  co_await Control(GuardFrame::Open, std::move(message), token);
  const GuardOpening answer = RouteOf(co_await ReadOpening(GuardFrame::Opened, token));
  if (answer.role != opening.role || answer.serverId != opening.serverId) ThrowBadOpening();
  isClientLogin = opening.role == GuardOpening::LoginRole;
}

std::string GuardStream::TakeTicket(std::string_view targetServer) {
  std::lock_guard lock(ticketGate);
  if (ticket.value.empty() || ticket.serverId != targetServer)
    throw DataError("Guard transfer ticket missing or expired");
  return std::exchange(ticket, {}).value;
}

Task<GuardOpening> GuardStream::Accept(CancelToken token) {
  const GuardJson::Message message = co_await ReadOpening(GuardFrame::Open, token);
  GuardOpening opening = RouteOf(message);
  if (opening.role == GuardOpening::GameRole) {
    opening.ticket = TicketOf(message);
  } else if (opening.role != GuardOpening::LoginRole) {
    ThrowBadOpening();
  }
  co_return opening;
}

Task<> GuardStream::Admit(GuardOpening opening, CancelToken token) {
  return Control(GuardFrame::Opened, RouteMessage(opening), token);
}

Task<> GuardStream::Reject(std::string code, CancelToken token) {
  return Control(GuardFrame::Reject, {{"code", code}}, token);
}

Task<> GuardStream::SendTicket(std::string value, std::string serverId, std::int64_t expiresAtUnix, CancelToken token) {
  return Control(GuardFrame::Ticket, {{"ticket", value}, {"serverId", serverId}, {"expiresAt", expiresAtUnix}}, token);
}

Task<> GuardStream::SendNotice(std::string message, CancelToken token) {
  return Control(GuardFrame::Notice, {{"version", NoticeVersion}, {"message", message}}, token);
}

}  // namespace orvessa
