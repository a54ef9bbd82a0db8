/*
 * Lays out the measurements of one frame as a flat row of doubles and keeps a small pool of used
 * row tables. An enumerator gives the position of a value, the name array gives its heading at the
 * same position, and the row takes its length from that array. The pool works under a mutex, so
 * one thread can fill a table and another can hand it back.
 */
#pragma once

#include <array>
#include <mutex>
#include <string_view>
#include <vector>

#include "measure/base.h"

namespace orvessa {

// Data of one frame. Values that were not measured are NaN.
enum class FrameColumn {
  Frame,
  Elapsed,
  FrameMs,
  MainThreadMs,
  RenderThreadMs,
  GpuMs,
  DrawCalls,
  Batches,
  SetPass,
  Triangles,
  AllocatedBytes,
  Collections,
  TopScope,
  TopScopeMs,
  RecorderMs,
  TimedFrameMs,  // this and the next five belong to an earlier frame, whose GPU time is now known
  TimedMainThreadMs,
  TimedRenderThreadMs,
  TimedWaitMs,
  TimedStart,
  // Each of these scopes takes two columns, its id and then its time, and only the first has an
  // enumerator. Scope n starts at Hitch2 + 2 * (n - 2): with Hitch2 at 20, scope 4 has its id in
  // 24 and its time in 25.
  Hitch2,  // only for a long frame: its second to fifth longest scopes, each with its time
};

// Only the position links a name to its enumerator, so both lists must change together.
inline constexpr std::array<std::string_view, 28> FrameColumns{"frame",
                                                               "elapsed_s",
                                                               "frame_ms",
                                                               "main_thread_ms",
                                                               "render_thread_ms",
                                                               "gpu_ms",
                                                               "draw_calls",
                                                               "batches",
                                                               "setpass",
                                                               "triangles",
                                                               "gc_alloc_bytes",
                                                               "gc0",
                                                               "top_scope_id",
                                                               "top_scope_ms",
                                                               "recorder_ms",
                                                               "ft_cpu_frame_ms",
                                                               "ft_main_thread_ms",
                                                               "ft_render_thread_ms",
                                                               "ft_present_wait_ms",
                                                               "gpu_frame_timestamp",
                                                               "hitch_scope_2_id",
                                                               "hitch_scope_2_ms",
                                                               "hitch_scope_3_id",
                                                               "hitch_scope_3_ms",
                                                               "hitch_scope_4_id",
                                                               "hitch_scope_4_ms",
                                                               "hitch_scope_5_id",
                                                               "hitch_scope_5_ms"};

// These operators hide the one of std::array, so a plain number does not compile as an index.
// FrameRow{} holds zeros, not NaN.
struct FrameRow : std::array<double, FrameColumns.size()> {
  double& operator[](FrameColumn column) { return data()[int(column)]; }
  double operator[](FrameColumn column) const { return data()[int(column)]; }
};

// Keeps the tables that were written, for reuse. Any thread.
class FrameTables {
 public:
  // Hands out the table returned last, or an empty one without capacity. Rows left in a returned
  // table are still there, as the pool does not clear them.
  std::vector<FrameRow> Take() {
    std::lock_guard lock(gate);
    if (spare.empty()) return {};
    std::vector<FrameRow> table = std::move(spare.back());
    spare.pop_back();
    return table;
  }
  // With four tables already kept, a fifth is freed when the call ends, which bounds the memory
  // held.
  void Return(std::vector<FrameRow> table) {
    std::lock_guard lock(gate);
    if (spare.size() < MostSpare) spare.push_back(std::move(table));
  }

 private:
  static constexpr std::size_t MostSpare = 4;
  std::mutex gate;
  std::vector<std::vector<FrameRow>> spare;
};

}  // namespace orvessa
