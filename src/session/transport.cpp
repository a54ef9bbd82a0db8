#include "session/transport.h"

#include "protocol/guard/guard_connection_factory.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

// Accepts only 127.x.y.z in plain decimal, because a name could resolve to any address.
bool IsLoopback(std::string_view host) {
  constexpr std::string_view Network = "127.";
  if (!host.starts_with(Network)) return false;
  host.remove_prefix(Network.size());
  for (int remaining = 3; remaining > 0; --remaining) {
    const std::size_t end = remaining == 1 ? host.size() : host.find('.');
    const std::optional<int> part = end == host.npos ? std::nullopt : ParseDigits<int>(host.substr(0, end));
    if (!part || *part > 255 || Concat(*part).size() != end) return false;
    host.remove_prefix(std::min(end + 1, host.size()));
  }
  return true;
}

}  // namespace

Transport ChooseTransport(const TransportOptions& options, std::string_view host, int port) {
  if (options.replacement) return Transport::Replaced;
  const GuardProfile& profile = options.profile;
  host = Trim(host);
  if (options.phone || host == profile.host) {
    if (host == profile.host && port == profile.loginPort) return Transport::Protected;
    throw InvalidOperationError(
        Concat(L::T("Эта сборка использует доверенный профиль "), profile.host, ":", profile.loginPort));
  }
  RequireLoopback(host);
  return Transport::Direct;
}

Task<ReconnectRoute> OpenRoute(TransportOptions options, std::string host, int port, CancelToken token) {
  ReconnectRoute route{.host = std::string(Trim(host)), .port = port};
  switch (ChooseTransport(options, host, port)) {
    case Transport::Replaced: route.factory = co_await options.replacement(token); break;
    case Transport::Protected: route.factory = GuardConnectionFactory::Create(options.profile); break;
    case Transport::Direct: break;
  }
  co_return route;
}

std::string ProtectedTransportNotice() { return L::T("Подготовка защищённого подключения…"); }

void RequireLoopback(std::string_view host) {
  if (!IsLoopback(host))
    throw InvalidOperationError(L::T("Для этого сервера требуется доверенный профиль подключения"));
}

}  // namespace orvessa
