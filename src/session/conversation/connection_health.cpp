/*
 * Turns packet arrivals and pings into a round trip time, an age of the last packet and a warning
 * text. Any packet clears the doubt, but only a ping answer completes a measurement.
 */
#include "session/conversation/connection_health.h"

#include "protocol/localization.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr int PingAnswer = 0xD9;

}  // namespace

void ConnectionHealth::GamePacketReceived(int opcode, double now) {
  lastReceive.store(now, std::memory_order_relaxed);
  receivedPackets.fetch_add(1, std::memory_order_relaxed);
  doubt.store(Doubt::None, std::memory_order_relaxed);
  if (opcode != PingAnswer) return;
  // The exchange lets one ping count once: sent at 10.0 and answered at 10.25 gives 250 ms.
  // Without an open measurement the last value stays.
  if (const double sentAt = pingSentAt.exchange(Never); sentAt != Never) {
    roundTripMilliseconds = TruncateTo<int>((now - sentAt) * 1000);
  }
}

void ConnectionHealth::PingSent(double now) {
  double none = Never;
  pingSentAt.compare_exchange_strong(none, now);
}

std::optional<std::string> ConnectionHealth::Notice() const {
  switch (doubt.load()) {
    case Doubt::NoNetwork: return L::T("Нет сети. Ожидаем подключение…");
    case Doubt::Silence: return L::T("Связь нестабильна. Ожидаем ответ сервера…");
    default: return {};
  }
}

std::int64_t ConnectionHealth::ReceiveAgeMilliseconds(double now) const {
  // Read once, so the test and the subtraction use the same value.
  const double last = lastReceive;
  return last == Never ? -1 : TruncateTo<std::int64_t>((now - last) * 1000);
}

}  // namespace orvessa
