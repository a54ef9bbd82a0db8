/*
 * Condenses a recording in progress into data for a report. Frame folds each row into the current
 * second, the totals of the work scopes, the map cell of the player and, if the frame was slow,
 * the list of hitches. It also stores the run's time, which Mark stamps on its events, so a mark
 * carries the time of the latest frame.
 */
#include "diagnostics/sandbox/sandbox_profile.h"

#include <algorithm>

#include "runtime/numbers.h"

namespace orvessa {
namespace {

// Updates the mean with one more value.
void Average(float& mean, int count, double value) { mean += float((value - mean) / count); }

}  // namespace

void SandboxProfile::Frame(const FrameRow& row) {
  elapsed = row[FrameColumn::Elapsed];
  const double ms = row[FrameColumn::FrameMs];
  data.length += ms / 1000;
  data.frameMs.push_back(float(ms));
  AddToSecond(row);
  AddWorks();

  const std::optional<ProfileData::Place> place = position ? position() : std::nullopt;
  if (place) {
    // Floor sends negative coordinates to cells of their own: -1 gives cell -1, where integer
    // division would give 0 and merge it with the cell on the other side.
    const auto cell = [](int value) { return int(std::floor(double(value) / ProfileData::CellSize)); };
    ProfileData::Cell& visited = data.cells[{cell(place->x), cell(place->y)}];
    ++visited.frames;
    visited.seconds += ms / 1000;
  }
  if (ms > FrameSampler::HitchMs) AddHitch(row, place);
}

void SandboxProfile::AddToSecond(const FrameRow& row) {
  // A second ends once its frames add up to 1 s or more. One at 0.99 s still takes a frame of 40
  // ms and ends at 1.03 s.
  if (data.seconds.empty() || data.seconds.back().seconds >= 1) {
    data.seconds.emplace_back();
    gpuFrames = 0;
  }
  ProfileData::Second& second = data.seconds.back();
  ++second.frames;
  second.seconds += float(row[FrameColumn::FrameMs] / 1000);
  second.worstMs = std::max(second.worstMs, float(row[FrameColumn::FrameMs]));
  Average(second.mainThreadMs, second.frames, row[FrameColumn::MainThreadMs]);
  // Frames without a GPU time are left out of this mean, so it needs its own count.
  if (row[FrameColumn::GpuMs] > 0) Average(second.gpuMs, ++gpuFrames, row[FrameColumn::GpuMs]);
  second.device = device;
}

void SandboxProfile::AddWorks() {
  const auto scopes = GamePerformance::Scopes();
  for (std::size_t id = 0; id < scopes.size(); ++id) {
    // Keeps the index in `works` equal to the scope's id, which the causes of a hitch refer to. A
    // scope that first appears during the run is appended here.
    if (id == data.works.size()) data.works.push_back({scopes[id].name});
    ProfileData::Work& work = data.works[id];
    work.calls += scopes[id].frameCalls;
    work.ticks += scopes[id].frameTicks;
    work.maxTicks = std::max(work.maxTicks, scopes[id].frameMaxTicks);
    work.bytes += scopes[id].frameBytes;
  }
}

// If there are too many hitches, the longest ones are kept.
void SandboxProfile::AddHitch(const FrameRow& row, const std::optional<ProfileData::Place>& place) {
  ProfileData::Hitch hitch{row[FrameColumn::Elapsed], row[FrameColumn::FrameMs], {}, place};
  const auto add = [&](int column) {
    // A scope and its time stand in neighbouring columns; a negative scope marks an empty pair.
    if (const int scope = int(row.data()[column]); scope >= 0) hitch.causes.push_back({scope, row.data()[column + 1]});
  };
  add(int(FrameColumn::TopScope));
  for (int column = int(FrameColumn::Hitch2); column < std::ssize(row); column += 2) add(column);
  if (data.hitches.size() < ProfileData::MaximumHitches) {
    data.hitches.push_back(std::move(hitch));
    return;
  }
  const auto shortest = std::ranges::min_element(data.hitches, {}, &ProfileData::Hitch::ms);
  // Replacing in place means that a full list is no longer in order of time.
  if (hitch.ms > shortest->ms) *shortest = std::move(hitch);
}

void SandboxProfile::AssetStage(const AssetLoadDiagnostics::Observation& stage) {
  data.stages[int(stage.stage)].Observe(stage.started, stage.finished);
}

void SandboxProfile::Mark(std::string_view kind, std::string_view text) {
  if (data.marks.size() < ProfileData::MaximumMarks)
    data.marks.push_back({elapsed, std::string(kind), std::string(text)});
}

int SandboxProfile::FramesPerSecond() const {
  if (data.seconds.empty()) return 0;
  // A second that has just begun is too short for a steady rate, so below 0.5 s the one before it
  // is shown, if there is one.
  const bool isWhole = data.seconds.size() < 2 || data.seconds.back().seconds >= 0.5f;
  const ProfileData::Second& shown = data.seconds[data.seconds.size() - (isWhole ? 1 : 2)];
  return shown.seconds > 0 ? RoundTo<int>(float(shown.frames) / shown.seconds) : 0;
}

}  // namespace orvessa
