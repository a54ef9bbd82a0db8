// The part of CompactAnimationAddon that brings curves into clips: at once, queued, or when a clip is first needed.

#include <deque>

#include "import/animation/compact_animation_addon.h"
#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/demand.h"
#include "runtime/process_wide.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Curve = AnimationCurveCache::Curve;
using Curves = CompactAnimationAddon::Curves;

// The clock is read once for each step of this many curves, so a slice can overrun its budget by
// up to one step.
constexpr std::size_t CurvesPerStep = 16;

constinit FlowLocal<std::string> importOwner;

struct Deferred {
  Ref<Clip> clip;
  Snapshot<Curve> curve;
  std::string owner;
};

struct Filling {
  static Filling& Get() { return ProcessWide<Filling>(); }

  // The frame that frameTicks belongs to. All fills that run in this frame add to the same time.
  int frame = -1;
  std::int64_t frameTicks = 0;
  // pumping is true while a posted callback of Pump has not started yet, so that no second one is
  // posted beside it.
  bool deferNonIdle = false, pumping = false;
  std::deque<Deferred> deferred;
  const std::shared_ptr<const char> lazy = std::make_shared<char>();  // held by every clip that waits for its first use
};

constexpr std::int64_t Ticks(double seconds) { return std::int64_t(seconds * 1e9); }

void Apply(Ref<Clip> clip, const Curve& curve) {
  if (clip) clip->SetCurve(curve.path, curve.property, curve.keys);
}

bool StartsWith(std::string_view name, std::string_view word) {
  return EqualsNoCase(name.substr(0, word.size()), word);
}

// Clips that match are not parked for lazy filling. "wait" counts anywhere in the name, "run" and
// "walk" only at its start: "battle_wait" and "Run01" match, "prerun" does not.
bool IsLocomotion(std::string_view name) {
  return FindNoCase(name, "wait") != name.npos || StartsWith(name, "run") || StartsWith(name, "walk");
}

// Applies queued curves for a limited time in each posted callback, and posts again until the
// queue is empty. The test for an empty queue comes first, so that it leaves pumping false and a
// later call can start anew.
void Pump() {
  Filling& filling = Filling::Get();
  if (filling.deferred.empty() || std::exchange(filling.pumping, true)) return;
  MainThread::Post([&filling] {
    // Cleared before the work, since the call of Pump at the end could not post the next callback
    // otherwise.
    filling.pumping = false;
    const std::int64_t end = Nanoseconds() + Ticks(CompactAnimationAddon::DeferredSecondsPerFrame);
    while (!filling.deferred.empty() && Nanoseconds() < end) {
      const Deferred next = std::move(filling.deferred.front());
      filling.deferred.pop_front();
      Apply(next.clip, *next.curve);
    }
    Pump();
  });
}

// The curves of one clip that wait for its first use. They are copies, so that the rest of the data can go.
struct Parked {
  void operator()(Clip& clip) const {
    const auto scope = GamePerformance::Measure("Actors.LazyClipFill");
    for (const Curve& curve : curves) Apply(clip, curve);
    GamePerformance::Increment("Actors.LazyClipsFilled");
    GamePerformance::Counter("Actors.LazyClipsPending", lazy.use_count() - 2);  // without Filling and this clip
  }

  std::vector<Curve> curves;
  float length = 0;
  std::shared_ptr<const char> lazy;
};

// One call of Fill.
class ClipFill {
 public:
  ClipFill(std::vector<Ref<Clip>> clips, Curves data) : clips(std::move(clips)), data(std::move(data)) {
    const LoadingSituation& situation = LoadingSituation::Now();
    const bool hidden = situation.entryScreen || situation.lobby;
    budget =
        Ticks(hidden ? CompactAnimationAddon::FillHiddenSecondsPerFrame : CompactAnimationAddon::FillSecondsPerFrame);
    // With a budget of 1 ns, the first step that takes measurable time uses up the frame, so a
    // slice normally places at most 16 curves.
    if (situation.stepByStep) budget = 1;
    // Uses the member, since the parameter of the same name has been moved from. Nothing is parked
    // while hidden; the larger budget applies then.
    if (PerfFlags::lazyClips && !hidden) parked.resize(this->clips.size());
  }

  // Returns false when the frame's budget is used up and there is more to do.
  bool RunSlice() {
    Filling& filling = Filling::Get();
    // The first slice in a new frame clears the time spent; later ones, also those of other fills,
    // go on from it. After 3 ms in one fill, another with the budget of 4 ms has 1 ms left.
    if (std::exchange(filling.frame, MainThread::Frame()) != MainThread::Frame()) filling.frameTicks = 0;
    const auto scope = GamePerformance::Measure("Actors.FillClipCurves");
    ++slices;
    while (next < data->curves.size() && filling.frameTicks < budget) {
      const std::int64_t started = Nanoseconds();
      for (const std::size_t end = std::min(next + CurvesPerStep, data->curves.size()); next < end; ++next)
        Place(data->curves[next]);
      const std::int64_t spent = Nanoseconds() - started;
      filling.frameTicks += spent;
      ticks += spent;
    }
    return next == data->curves.size();
  }

  // Call once, after RunSlice has returned true. Parked curves reach their clips only here; a clip
  // without any is left as it is.
  void Finish(std::string_view label) {
    for (std::size_t i = 0; i < parked.size(); ++i) {
      // Read before the call below, which moves from parked[i]: the order in which arguments are
      // initialized is not fixed.
      const float length = parked[i].length;
      if (!clips[i] || parked[i].curves.empty()) continue;
      parked[i].lazy = Filling::Get().lazy;
      clips[i]->FillLater(std::move(parked[i]), length);
    }
    Pump();
    std::string line = Concat("OVAnimationImport ", label, " clips=", clips.size(), " curves=", next - later,
                              " deferred=", later, " curveMs=", ticks / 1'000'000, " slices=", slices);
    // Decode does not restore the statistics, so data from the cache has zero here and only a
    // fresh reduction is counted.
    if (data->sourceKeys > 0) {
      GamePerformance::Increment("Animation.CompactKeysDropped", data->sourceKeys - data->keptKeys);
      GamePerformance::Increment("Animation.CompactCurvesDropped", data->droppedCurves);
      line += Concat(" keys=", data->sourceKeys, "->", data->keptKeys, " restCurves=", data->droppedCurves,
                     " reduceMs=", data->reduceMilliseconds);
    }
    LogInfo(line);
  }

 private:
  // Chooses one of three ways for a curve: parked until the clip's first use, queued for Pump, or
  // applied now. Parking goes before queuing. With both on, "attack" is parked, "walk" and
  // "battle_wait" are queued, and "wait01" is filled at once.
  void Place(const Curve& curve) {
    Demand(
        std::size_t(curve.clip) < clips.size() && static_cast<int>(curve.property) < AnimationCurveCache::PropertyCount,
        "Animation curve out of range");
    const Ref<Clip> clip = clips[curve.clip];
    Demand(bool(clip), "Animation clip missing");
    if (!parked.empty() && !IsLocomotion(clip->name)) {
      Parked& waiting = parked[curve.clip];
      waiting.curves.push_back(curve);
      // FillLater gets this length ahead of the curves. Taking the last key as the end relies on
      // keys in the order of their times.
      if (!curve.keys.empty()) waiting.length = std::max(waiting.length, curve.keys.back().time);
    } else if (Filling::Get().deferNonIdle && !StartsWith(clip->name, "wait")) {
      // The pointer to the curve shares ownership of the whole data, so the curve stays valid in
      // the queue after this fill has ended.
      Filling::Get().deferred.push_back({clip, {data, &curve}, owner});
    } else {
      return Apply(clip, curve);
    }
    ++later;
  }

  const std::vector<Ref<Clip>> clips;
  const Curves data;
  // Read once when the fill is created, so that all curves it queues carry the same owner.
  const std::string owner = importOwner.Get();
  std::vector<Parked> parked;  // by clip; empty unless filling is lazy
  std::int64_t budget = 0, ticks = 0;
  std::size_t next = 0, later = 0, slices = 0;
};

}  // namespace

Task<> CompactAnimationAddon::Fill(std::vector<Ref<Clip>> clips, Curves data, CancelToken token, std::string label) {
  if (!data) throw NullArgumentError("data");
  // Curves name their clips by index, so the list must also have the order of the import's names;
  // only the number is checked here.
  Demand(clips.size() == data->clips.size(), "Animation curve clips differ from the import");
  ClipFill fill(std::move(clips), std::move(data));
  while (!fill.RunSlice()) {
    co_await NextFrame(token);
    // A cancelled fill leaves here, before Finish, and the curves it has parked are dropped with
    // it.
    token.ThrowIfCancelled();
  }
  fill.Finish(label);
}

void CompactAnimationAddon::EnsureFilled(Ref<Clip> clip) {
  if (clip) clip->Fill();
}

void CompactAnimationAddon::SetDeferNonIdle(bool defer) { Filling::Get().deferNonIdle = defer; }

FlowLocal<std::string>::Scope CompactAnimationAddon::UseImportOwner(std::string owner) {
  return importOwner.Set(std::move(owner));
}

std::set<std::string> CompactAnimationAddon::Flush(const std::function<bool(const std::string&)>& discard) {
  SetDeferNonIdle(false);
  // Taken out as a whole, so that an outstanding callback of Pump does not apply these curves
  // again, and the loop is not disturbed if `discard` queues more.
  const std::deque<Deferred> queued = std::exchange(Filling::Get().deferred, {});
  if (queued.empty()) return {};
  const std::int64_t started = Nanoseconds();
  std::set<std::string> asked, discarded;
  std::size_t dropped = 0;
  for (const auto& [clip, curve, owner] : queued) {
    // Each owner is asked about once, at its first curve, and the answer holds for the rest. For
    // owners A, A and B with a yes for A only, two curves are dropped and one is applied. Curves
    // without an owner are always applied.
    if (discard && !owner.empty() && asked.insert(owner).second && discard(owner)) discarded.insert(owner);
    if (discarded.contains(owner))
      ++dropped;
    else
      Apply(clip, *curve);
  }
  LogInfo("OVAnimationImport flush curves=", queued.size() - dropped, " dropped=", dropped,
          " ms=", (Nanoseconds() - started) / 1'000'000);
  return discarded;
}

}  // namespace orvessa
