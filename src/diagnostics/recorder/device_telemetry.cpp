/*
 * Fills one telemetry record per Capture with memory, battery and heat figures and hands it to the
 * emit callback. Most figures are read on the calling thread, but resident memory is read on a
 * worker. The record that asked for it is held in `waiting` until Poll finds the request complete
 * or out of patience, or until CancelPss gives it up. Begin must run before the first Capture,
 * because it sets the flags that keep a missing memory or heat service from being used.
 */
#include "diagnostics/recorder/device_telemetry.h"

#include <malloc.h>

#include "diagnostics/reports/system_snapshot.h"
#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "engine/device/power.h"
#include "engine/engine.h"
#include "runtime/clock.h"
#include "runtime/device_threads.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

using Probe = GamePerformancePssProbe;

// Statuses are kept as string views, so their text must outlive the telemetry, as these literals
// do.
constexpr std::string_view NotAndroid = "not_android", Pending = "pending", Available = "available",
                           Unavailable = "unavailable", Failed = "jni_failed";

// Both moments are in nanoseconds: a difference of 2,500,000 gives 2.5.
double Milliseconds(std::int64_t from, std::int64_t to) { return double(to - from) / 1e6; }
double MillisecondsSince(std::int64_t from) { return Milliseconds(from, Nanoseconds()); }

// Returns false when the device's service has failed.
template <class F>
bool Try(F read) {
  // Only exceptions derived from std::exception become false; others pass through. A variable that
  // `read` was to assign keeps its earlier value if the call throws.
  try {
    read();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// The returned function shares ownership of the memory service, so a worker can still use it after
// the telemetry is gone. 209,715,200 resident bytes are reported as 204,800 kilobytes.
std::function<Probe::Result()> ReadPss(const std::shared_ptr<Memory>& memory) {
  return [memory]() -> Probe::Result {
    const std::int64_t began = Nanoseconds();
    std::optional<MemoryFigures> figures;
    if (!Try([&] { figures = memory->Figures(); })) return {Failed, NAN, NAN, true};
    const double ms = MillisecondsSince(began);
    // A missing or non-positive figure does not count as a failure, so a later Capture asks again.
    if (!figures || figures->resident <= 0) return {Unavailable, NAN, ms};
    return {Available, double(figures->resident) / 1024, ms};
  };
}

}  // namespace

Probe::GamePerformancePssProbe(std::function<Result()> capture) : capture(std::move(capture)) {
  if (!this->capture) throw NullArgumentError("capture");
}

std::shared_ptr<const Probe::Request> Probe::TryStart() {
  // A cancelled request also blocks a new one until its worker has finished, so two readings never
  // overlap.
  if (last && !last->isComplete) return {};
  last = std::make_shared<Request>();
  last->requested = last->started = last->completed = Nanoseconds();
  // The worker gets its own copies of the request pointer and the callback instead of `this`,
  // because a detached thread may outlive the probe.
  RunOnDeviceThread([request = last, capture = capture] { Run(*request, capture); }).Detach();
  return last;
}

void Probe::Cancel() {
  if (last) last->isCancelled = true;
}

// Cancellation is looked at once, before the reading; a reading that has begun runs to its end.
void Probe::Run(Request& request, const std::function<Result()>& capture) {
  request.started = Nanoseconds();
  if (request.isCancelled)
    request.result.status = "cancelled";
  else if (!Try([&] { request.result = capture(); }))
    request.result = {"worker_failed", NAN, NAN, true};
  request.completed = Nanoseconds();
  // This atomic store publishes the plain fields written above. Readers must test isComplete
  // before they touch them, as Poll does.
  request.isComplete = true;
}

DeviceTelemetry::DeviceTelemetry(Engine& engine, Emit emit)
    : engine(engine), emit(std::move(emit)), pssProbe(ReadPss(engine.device.memory)) {}

void DeviceTelemetry::Begin() {
  const bool isPhone = engine.device.facts.isPhone;
  live = {};
  // A missing service counts as failed from the start, so ReadHeat can use `power` without testing
  // it and Capture never asks for a memory reading.
  thermalFailed = !isPhone || !engine.device.power;
  pssFailed = !isPhone || !engine.device.memory;
  thermalStatus = !isPhone ? NotAndroid : thermalFailed ? Unavailable : Pending;
  pssStatus = !isPhone ? NotAndroid : pssFailed ? Unavailable : Pending;
  // Zero makes both due at the first Capture.
  nextPss = nextHeadroom = 0;
}

void DeviceTelemetry::Capture(double now) {
  const std::int64_t began = Nanoseconds();
  auto record = std::make_unique<Record>();
  record->elapsed = live.elapsed = now;
  ReadMemory(*record);
  ReadBattery(*record);
  ReadHeat(*record);
  // Must come after ReadBattery, which presets the headroom status and assigns the probe time that
  // ReadHeadroom adds to.
  if (engine.device.facts.isPhone && now >= nextHeadroom) {
    nextHeadroom = now + HeadroomSeconds;
    ReadHeadroom(*record);
  }
  record->pssAsync = true;
  const bool asks = !pssFailed && now >= nextPss;
  if (asks) {
    nextPss = now + PssSeconds;
    pssAsked = now;
    StartPss(*record);
  }
  record->pssStatus = pssStatus;
  record->thermalStatus = thermalStatus;

  live.total = record->allocated > 0 ? double(record->allocated) : NAN;
  live.graphics = record->graphics;
  // Stays NaN until Publish delivers a reading, whereas the headroom below keeps its last finite
  // value between samples.
  live.pss = NAN;
  live.temperature = record->batteryTemperature;
  live.thermal = record->thermal;
  live.battery = record->battery;
  if (std::isfinite(record->thermalHeadroom)) live.headroom = record->thermalHeadroom;
  record->recorderMs = MillisecondsSince(began);
  // Testing `asks` matters: a request from an earlier Capture may still be pending, and this
  // record must then not replace the one that waits. Records can therefore be emitted out of time
  // order.
  if (asks && pending)
    waiting = std::move(record);
  else
    emit(std::move(record));
}

// The program has only one heap, so its figures are used for both.
void DeviceTelemetry::ReadMemory(Record& record) const {
  const std::int64_t began = Nanoseconds();
  const struct mallinfo2 heap = mallinfo2();
  // Blocks that the allocator mapped directly are not part of the arena, so hblkhd is added to
  // both the used and the reserved size.
  record.allocated = record.managedUsed = std::int64_t(heap.uordblks + heap.hblkhd);
  record.reserved = record.managedHeap = std::int64_t(heap.arena + heap.hblkhd);
  record.unused = std::int64_t(heap.fordblks);
  if (const std::optional<std::int64_t> bytes = GraphicsBytes(engine)) {
    record.graphics = double(*bytes);
    record.graphicsStatus = "profiler_gfx_used_memory";
  }
  record.engineMemoryMs = MillisecondsSince(began);
}

void DeviceTelemetry::ReadBattery(Record& record) {
  const std::int64_t began = Nanoseconds();
  BatteryFigures battery;
  // Without a power service this counts as read, which leaves the default figures and the status
  // "unavailable" rather than "jni_failed".
  const bool read = !engine.device.power || Try([&] { battery = engine.device.power->Battery(); });
  record.battery = battery.level >= 0 ? battery.level : NAN;
  record.batteryStatus = NameOf(battery.status);
  record.batteryMs = MillisecondsSince(began);
  if (!engine.device.facts.isPhone) return;
  record.batteryTemperature = battery.celsius.value_or(NAN);
  record.batteryTemperatureStatus = !read ? Failed : battery.celsius ? "battery_sensor" : Unavailable;
  record.thermalHeadroomStatus = "not_sampled_interval";
  record.environmentProbeMs = record.batteryMs;
}

void DeviceTelemetry::ReadHeat(Record& record) {
  if (thermalFailed) return;
  const std::int64_t began = Nanoseconds();
  std::optional<int> status;
  // An exception ends heat readings until the next Begin. An empty status does not, so it is tried
  // again at the next Capture.
  thermalFailed = !Try([&] { status = engine.device.power->ThermalStatus(); });
  thermalStatus = thermalFailed ? Failed : status ? Available : Unavailable;
  if (status) record.thermal = *status;
  record.thermalMs = MillisecondsSince(began);
}

void DeviceTelemetry::ReadHeadroom(Record& record) {
  const std::int64_t began = Nanoseconds();
  std::optional<float> headroom;
  const bool read = engine.device.power && Try([&] { headroom = engine.device.power->ThermalHeadroom(0); });
  const bool known = headroom && std::isfinite(*headroom) && *headroom >= 0;
  if (known) record.thermalHeadroom = *headroom;
  // NaN, infinite and negative values count as unavailable; only an exception counts as a failure.
  record.thermalHeadroomStatus = known ? Available : read || !engine.device.power ? Unavailable : Failed;
  record.environmentProbeMs += MillisecondsSince(began);
}

void DeviceTelemetry::StartPss(Record& record) {
  const std::int64_t began = Nanoseconds();
  pending = pssProbe.TryStart();
  // Null means that an earlier worker is still running. Capture then emits the record at once with
  // this status.
  pssStatus = pending ? Pending : "busy_previous_probe";
  if (pending) record.pssRequested = pssAsked;
  record.pssScheduleMs = MillisecondsSince(began);
}

void DeviceTelemetry::Poll(double now) {
  if (!pending) return;
  if (pending->isComplete) return Publish();
  // Completion is tested first, so a result that arrives late but before this check is still used.
  if (now - pssAsked < PssPatience) return;
  pssFailed = true;
  CancelPss("probe_timeout");
}

void DeviceTelemetry::Publish() {
  const std::int64_t began = Nanoseconds();
  const Probe::Request& request = *pending;
  // Converts a worker's time to recording time: with a request at 30 s, a start 5,000,000 ns later
  // becomes 30.005 s.
  const auto elapsed = [&](std::int64_t moment) { return pssAsked + double(moment - request.requested) / 1e9; };
  pssStatus = waiting->pssStatus = request.result.status;
  pssFailed = request.result.failed;
  waiting->pss = request.result.kilobytes;
  // Live figures are in bytes, the record's in kilobytes. NaN stays NaN.
  live.pss = waiting->pss * 1024;
  waiting->pssReadMs = request.result.readMs;
  waiting->pssWorkerMs = Milliseconds(request.started, request.completed);
  waiting->pssCompletionDelayMs = Milliseconds(request.completed, began);
  waiting->pssStarted = elapsed(request.started);
  waiting->pssCompleted = elapsed(request.completed);
  waiting->recorderMs += MillisecondsSince(began);
  emit(std::move(waiting));
  pending.reset();
}

// `reason` is kept as a view in pssStatus, so pass text that outlives this object. The worker's
// result is ignored from here on, because `pending` is dropped.
void DeviceTelemetry::CancelPss(std::string_view reason) {
  if (!pending) return;
  pssProbe.Cancel();
  pending.reset();
  pssStatus = waiting->pssStatus = reason;
  emit(std::move(waiting));
}

}  // namespace orvessa
