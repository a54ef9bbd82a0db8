/*
 * Finds the network in use by reading the kernel's routing tables and picking the default route
 * with the lowest metric. Nothing runs in the background: Generation and Reachability each read
 * the tables anew under one lock, so a change is counted only when one of these calls notices it.
 * The IPv6 table is consulted only when the IPv4 one yields no default route.
 */
#include <mutex>
#include <sstream>
#include <vector>

#include "engine/device/linux/linux_services.h"
#include "engine/device/linux/system_files.h"
#include "engine/device/network_watch.h"

namespace engine {
namespace {

/// Columns of one of the kernel's routing tables.
struct RouteTable {
  const char* file;
  std::size_t device, destination, mask, gateway, metric;
  // IPv4 metrics are written in decimal and IPv6 ones in hexadecimal, where "00000400" means 1024.
  int metricBase;
};
constexpr RouteTable RouteTables[] = {{"proc/net/route", 0, 1, 7, 2, 6, 10},
                                      {"proc/net/ipv6_route", 9, 0, 1, 4, 5, 16}};
// Shorter rows are skipped, because the highest column read is 9, the device of an IPv6 route.
constexpr std::size_t RouteColumns = 10;

struct Route {
  std::string device, gateway;
  bool operator==(const Route&) const = default;
};

bool IsZero(const std::string& digits) { return digits.find_first_not_of('0') == digits.npos; }

Route DefaultRoute(const std::filesystem::path& root, const RouteTable& table) {
  Route best;
  unsigned long lowestMetric = ~0ul;
  std::istringstream lines(ReadSystemFile(root / table.file));
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::vector<std::string> row;
    for (std::string word; words >> word;) row.push_back(word);
    // A default route has nothing but zeros as destination and mask. The heading of the IPv4 table
    // drops out here too.
    if (row.size() < RouteColumns || !IsZero(row[table.destination]) || !IsZero(row[table.mask])) continue;
    const unsigned long metric = std::strtoul(row[table.metric].c_str(), nullptr, table.metricBase);
    // Of two routes with the same metric, the earlier row wins.
    if (row[table.device] == "lo" || metric >= lowestMetric) continue;
    lowestMetric = metric;
    best = {row[table.device], row[table.gateway]};
  }
  return best;
}

class RouteWatch final : public NetworkWatch {
 public:
  explicit RouteWatch(std::filesystem::path root) : root(std::move(root)) {}

  std::int64_t Generation() override {
    const std::lock_guard lock(gate);
    Look();
    return generation;
  }
  int Reachability() override {
    const std::lock_guard lock(gate);
    Look();
    if (route->device.empty()) return NoNetwork;
    return route->device.starts_with("ww") || route->device.starts_with("rmnet") ? Mobile : Local;
  }
  // A desktop does not put its network to sleep.
  void HoldSession() override {}
  void ReleaseSession() override {}

 private:
  // The caller must hold the gate. Afterwards `route` has a value, with an empty device when there
  // is no default route.
  void Look() {
    Route now;
    for (const RouteTable& table : RouteTables) {
      if (now.device.empty()) now = DefaultRoute(root, table);
    }
    // The first look only sets the starting point. Later, losing the route counts as a change, and
    // so does a new gateway on the same device.
    if (route && *route != now) ++generation;
    route = std::move(now);
  }

  std::filesystem::path root;
  std::mutex gate;
  std::optional<Route> route;
  std::int64_t generation = 0;
};

}  // namespace

std::shared_ptr<NetworkWatch> MakeRouteWatch(std::filesystem::path root) {
  return std::make_shared<RouteWatch>(std::move(root));
}

}  // namespace engine
