/*
 * Describes the state of the program and the device in lines of text for the reports, and counts
 * frames for them. SystemSnapshot reads the memory figures once and passes them to helpers that
 * append to the same text, so what was written before a failure is kept. Sources that are absent
 * give default values or no line. FrameCounters collects a running window and shows only the last
 * complete one.
 */
#include "diagnostics/reports/system_snapshot.h"

#include "content/transfer/network_failure_report.h"
#include "diagnostics/reports/report_store.h"
#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "engine/device/power.h"
#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "measure/game_performance.h"
#include "runtime/culture.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

// Shifting by 20 divides bytes by 1,048,576 and drops the fraction: 1,572,864 bytes are shown as
// 1.
constexpr int MebibyteShift = 20;

const char* Word(bool value) { return value ? "True" : "False"; }
int Rounded(double value) { return TruncateTo<int>(RoundEven(value)); }

void AddProgramLines(std::string& text, Engine& engine, const MemoryFigures& memory, const FrameCounters& frames,
                     int lowMemoryWarnings) {
  const DeviceFacts& facts = engine.device.facts;
  const std::int64_t heap = GamePerformance::HeapUsed() >> MebibyteShift;
  text += Concat("uptime_s: ", TruncateTo<std::int64_t>(engine.frame.now), '\n');
  // The program has only one heap, so its size is used for all of these.
  text += Concat("engine_alloc_mb: ", heap, ", reserved_mb: ", memory.resident >> MebibyteShift,
                 ", managed_used_mb: ", heap, ", managed_heap_mb: ", heap,
                 ", gfx_driver_mb: ", GraphicsBytes(engine).value_or(0) >> MebibyteShift, '\n');
  text += Concat("low_memory_warnings: ", lowMemoryWarnings, '\n');
  text += Concat("quality_level: ", int(GameGraphicsSettings::Preset()), ", target_fps: ", engine.targetFrameRate,
                 ", screen: ", facts.width, 'x', facts.height, " @", GameGraphicsSettings::ScreenRefreshRate(), "Hz\n");
  text += frames.LastMinute();
  text += Concat("downloads: ", NetworkFailureReport::Counts(), '\n');
  text += BatteryLine(engine.device);
}

void AddPhoneLines(std::string& text, const Device& device, const MemoryFigures& memory, const FilePath& data) {
  // The two groups are guarded separately, so that a failed query for memory or storage does not
  // cost the thermal line. Lines already appended stay.
  Quietly([&] {
    text += Concat("android_mem: avail_mb ", memory.available >> MebibyteShift, " / total_mb ",
                   memory.total >> MebibyteShift, ", threshold_mb ", memory.lowThreshold >> MebibyteShift, ", low ",
                   Word(memory.low), '\n');
    if (memory.classMb > 0) text += Concat("memory_class_mb: ", memory.classMb, ", large: ", memory.largeClassMb, '\n');
    text += Concat("native_heap_mb: ", memory.nativeHeap >> MebibyteShift, '\n');
    text += Concat("storage_free_mb: ", FreeBytes(data) >> MebibyteShift, '\n');
  });
  Quietly([&] {
    // `heat` has a value only if `power` is not null, so the check below also covers the use of
    // `power` in the line itself.
    const std::optional<int> heat = device.power ? device.power->ThermalStatus() : std::nullopt;
    if (!heat) return;
    text +=
        Concat("thermal_status: ", *heat, " (0 none … 6 shutdown), power_save: ", Word(device.power->IsSaving()), '\n');
  });
}

}  // namespace

// Takes the time in the background off one frame and resets it: a frame of 30.02 s after a pause
// of 30 s counts as 0.02 s. The result never falls below 0. A frame of 0.6 s raises both hitch
// counters.
double FrameCounters::Frame(double seconds) {
  seconds = std::max(0.0, seconds - std::exchange(backgroundSpan, 0));
  ++running.frames;
  running.seconds += seconds;
  running.worst = std::max(running.worst, seconds);
  running.hitches100 += seconds > 0.1;
  running.hitches500 += seconds > 0.5;
  // The frame that reaches the limit still belongs to this window, which can therefore be a little
  // longer than WindowSeconds.
  if (running.seconds >= WindowSeconds) last = std::exchange(running, {});
  return seconds;
}

// Returns nothing until the first window is complete. The division is then sound, as a window is
// only published after its seconds have reached WindowSeconds: 3600 frames in 60 s give 60.0.
std::string FrameCounters::LastMinute() const {
  if (last.frames == 0) return {};
  return Concat("last_minute: fps_avg ", Culture::Invariant().Number(last.frames / last.seconds, "0.0"),
                ", worst_frame_ms ", Rounded(last.worst * 1000), ", frames>100ms ", last.hitches100, ", frames>500ms ",
                last.hitches500, '\n');
}

std::string_view NameOf(BatteryStatus status) {
  constexpr std::string_view Names[] = {"Unknown", "Charging", "Discharging", "NotCharging", "Full"};
  // The value is used as an index without a check, so the names must follow the order of
  // BatteryStatus and cover each of its values.
  return Names[int(status)];
}

// Empty without graphics, as opposed to 0 for graphics that hold nothing yet; the snapshot prints
// both as 0.
std::optional<std::int64_t> GraphicsBytes(const Engine& engine) {
  if (engine.options.graphics == Graphics::None) return {};
  double bytes = 0;
  for (const Counter& counter : engine.drawing.statistics.Counters())
    if (counter.name == "Textures" || counter.name == "Meshes" || counter.name == "Targets") bytes += counter.value;
  return std::int64_t(bytes);
}

std::string BatteryLine(const Device& device) {
  // A device without power information gets the default figures, so the line is still written.
  const BatteryFigures battery = device.power ? device.power->Battery() : BatteryFigures();
  return Concat("battery: ", Rounded(battery.level * 100), "% ", NameOf(battery.status), '\n');
}

std::string DeviceText(const DeviceFacts& facts) {
  return Concat("model: ", facts.model, "\nos: ", facts.system, "\ncpu: ", facts.processor, " ×", facts.processors,
                "\nram_mb: ", facts.memoryMb, "\ngpu: ", facts.gpu, " (", facts.gpuMemoryMb,
                " MB)\nscreen: ", facts.width, 'x', facts.height, "\nengine: ", facts.engineVersion);
}

std::string SystemSnapshot(Engine& engine, const FrameCounters& frames, int lowMemoryWarnings, const FilePath& data) {
  const Device& device = engine.device;
  std::string text;
  // A report is worth more with part of this text than not at all, so an exception ends the
  // snapshot early and leaves its name as the last line.
  try {
    const MemoryFigures memory = device.memory ? device.memory->Figures().value_or(MemoryFigures()) : MemoryFigures();
    AddProgramLines(text, engine, memory, frames, lowMemoryWarnings);
    if (device.facts.isPhone) AddPhoneLines(text, device, memory, data);
  } catch (const std::exception& error) {
    text += Concat("system snapshot failed: ", ErrorName(error), '\n');
  }
  return text;
}

}  // namespace orvessa
