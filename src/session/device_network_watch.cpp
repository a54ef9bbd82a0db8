/*
 * Answers from a cached reading that `Poll` refreshes under a lock, which `Dispose` also takes, so
 * the device is not closed in the middle of a query.
 */
#include "session/device_network_watch.h"

#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr double PollSeconds = 0.1;

void CallQuietly(const std::function<void()>& call) {
  try {
    if (call) call();
  } catch (const std::exception&) {
    // Ignored: nothing depends on this call any more.
  }
}

}  // namespace

DeviceNetworkWatch::DeviceNetworkWatch(Device device, Clock& clock) : device(std::move(device)), clock(clock) {}

DeviceNetworkWatch::Answer DeviceNetworkWatch::Poll() {
  std::lock_guard lock(gate);
  const double now = clock.Now();
  // After a query at 5.00 s, a call at 5.05 gets the stored answer and one at 5.12 asks again.
  if (disposed || (checkedAt && now - *checkedAt < PollSeconds)) return answer;
  // Set before the query, so a failing device is not asked more often either.
  checkedAt = now;
  try {
    // If either call throws, nothing is assigned, and both old values stay together.
    answer = Answer{device.generation(), device.connected()};
  } catch (const std::exception&) {
    // Keep the last answer until the next query.
  }
  return answer;
}

void DeviceNetworkWatch::Hold() {
  try {
    if (!disposed && device.holdSession) device.holdSession();
  } catch (const std::exception& error) {
    LogWarning("[GameConnection] network hold ", error.what());
  }
}

void DeviceNetworkWatch::Release() {
  if (!disposed) CallQuietly(device.releaseSession);
}

void DeviceNetworkWatch::Dispose() {
  std::lock_guard lock(gate);
  if (!disposed.exchange(true)) CallQuietly(device.close);
}

}  // namespace orvessa
