/*
 * Records how long the stages of content loading take, in one State shared by producers on any
 * thread and the recorder that drains it. Measure and BeginFlow admit work against fixed limits. A
 * Scope files its result when disposed: quick completed stages into sums for the stage, others
 * into a fixed array. Scopes and flows hold the State they began in, so a stage left open from one
 * recording cannot write into the next.
 */
#include "measure/asset_load_diagnostics.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "runtime/clock.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

constexpr std::int64_t Millisecond = 1'000'000;
constexpr std::size_t LongestJobId = 96;

// The length limit is inclusive: 96 characters pass, 97 do not. "bank_07.a" is valid, "bank/07"
// and an empty id are not.
bool ValidJob(std::string_view job) {
  const auto allowed = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' || c == '_' ||
           c == '-';
  };
  return !job.empty() && job.size() <= LongestJobId && std::ranges::all_of(job, allowed);
}

}  // namespace

// The data collected from one Enable to the next Disable. Scopes that are still open then keep the old state.
struct AssetLoadDiagnostics::State {
  std::mutex gate;
  // Goes from true to false once and never back; Enable makes a new State instead.
  bool enabled = true;
  int activeScopes = 0, activeFlows = 0;
  // Its count is also the fill level of `pending`: only entries below it are waiting to be
  // drained.
  Drained waiting;
  std::array<Observation, Capacity> pending;
  std::array<Aggregate, CounterNames.size()> aggregates;

  // Checks and counts under one lock, so threads cannot pass the limit together. With 64 of 64
  // flows active, the next is refused and adds one drop; a frozen state refuses without counting.
  // Whoever is admitted must lower `active` later.
  bool Admit(bool valid, int& active, int limit) {
    std::lock_guard lock(gate);
    if (!enabled) return false;
    const bool admitted = valid && active < limit;
    admitted ? void(++active) : void(++waiting.admissionDropped);
    return admitted;
  }
};

struct AssetLoadDiagnostics::Flow {
  std::shared_ptr<State> state;
  FlowIdentity identity;
};

struct AssetLoadDiagnostics::Shared {
  std::atomic<bool> on = false;
  std::atomic<std::int64_t> lastFlow = 0;
  FlowLocal<std::shared_ptr<const Flow>> ambient;
  std::mutex gate;
  std::shared_ptr<State> state;

  // The flag spares a call the mutex while recording is off. The result can be null even after the
  // flag was seen set, if Disable comes in between.
  std::shared_ptr<State> Current() {
    if (!on.load(std::memory_order_relaxed)) return nullptr;
    std::lock_guard lock(gate);
    return state;
  }
};
constinit AssetLoadDiagnostics::Shared AssetLoadDiagnostics::shared{};

void AssetLoadDiagnostics::Aggregate::Observe(std::int64_t from, std::int64_t to) {
  const std::int64_t ticks = std::max<std::int64_t>(0, to - from);
  Merge({1, ticks, ticks, from, to});
}

void AssetLoadDiagnostics::Aggregate::Merge(const Aggregate& other) {
  if (other.count == 0) return;
  // An empty sum has a start of 0, which would win every minimum, so the first start is taken as
  // it is.
  started = count ? std::min(started, other.started) : other.started;
  finished = std::max(finished, other.finished);
  count += other.count;
  totalTicks += other.totalTicks;
  maxTicks = std::max(maxTicks, other.maxTicks);
}

AssetLoadDiagnostics::FlowLease AssetLoadDiagnostics::BeginFlow(std::string_view manifestJobId) {
  auto state = shared.Current();
  // A nested call stops before Admit, so it counts neither as active nor as dropped.
  if (!state || shared.ambient.Get() || !state->Admit(ValidJob(manifestJobId), state->activeFlows, MaximumFlows))
    return {};
  // Ids start at 1, which leaves 0 for work outside a flow, and go on counting across recordings.
  return FlowLease(std::make_shared<Flow>(Flow{std::move(state), {++shared.lastFlow, std::string(manifestJobId)}}));
}

AssetLoadDiagnostics::FlowLease::FlowLease(std::shared_ptr<const Flow> flow) : flow(flow) {
  // `flow` here is the parameter. The member already has its copy, which the destructor needs to
  // lower the count.
  ambient.emplace(shared.ambient.With(std::move(flow)));
}

AssetLoadDiagnostics::FlowLease::~FlowLease() {
  if (!flow) return;
  std::lock_guard lock(flow->state->gate);
  --flow->state->activeFlows;
}

AssetLoadDiagnostics::FlowIdentity AssetLoadDiagnostics::CurrentFlow() {
  const auto flow = shared.ambient.Get();
  // A flow left over from an earlier recording counts as none.
  return flow && flow->state == shared.Current() ? flow->identity : FlowIdentity();
}

AssetLoadDiagnostics::Scope AssetLoadDiagnostics::Measure(AssetLoadStage stage, const CancelToken& token) {
  auto state = shared.Current();
  if (!state) return {};
  auto flow = shared.ambient.Get();
  // Work in a flow of an earlier recording is not measured at all, rather than filed in this one
  // without its job.
  if (flow && flow->state != state) return {};
  if (!state->Admit(std::size_t(stage) < CounterNames.size(), state->activeScopes, Capacity)) return {};
  return Scope(std::move(state), std::move(flow), stage, token);
}

AssetLoadDiagnostics::Scope::Scope(std::shared_ptr<State> state, std::shared_ptr<const Flow> flow, AssetLoadStage stage,
                                   CancelToken token)
    : state(std::move(state)), flow(std::move(flow)), stage(stage), token(std::move(token)), started(Nanoseconds()) {}

void AssetLoadDiagnostics::Scope::ReceivedBytes(std::int64_t bytes) {
  if (!state || bytes <= 0) return;
  std::lock_guard lock(state->gate);
  if (state->enabled) state->waiting.receivedBytes += bytes;
}

void AssetLoadDiagnostics::Scope::Dispose() {
  // Taking the state out makes a second call, such as the destructor's after an explicit Dispose,
  // do nothing.
  const std::shared_ptr<State> home = std::move(state);
  if (!home) return;
  const std::int64_t finished = Nanoseconds();
  const Outcome outcome = completed ? Outcome::Completed : token.IsCancelled() ? Outcome::Cancelled : Outcome::Failed;
  std::lock_guard lock(home->gate);
  // Lowered even when frozen, so the count of open scopes stays right.
  --home->activeScopes;
  if (!home->enabled) return;
  // A stage completed in 0.4 ms is only summed up. One that took 3 ms, or failed after 0.4 ms,
  // takes a place in `pending`; when 256 are waiting, it is counted as dropped.
  if (completed && finished - started < Millisecond)
    home->aggregates[std::size_t(stage)].Observe(started, finished);
  else if (home->waiting.count == Capacity)
    ++home->waiting.ringDropped;
  else
    home->pending[home->waiting.count++] = {stage, started, finished, flow ? flow->identity : FlowIdentity(), outcome};
}

void AssetLoadDiagnostics::Enable() {
  if (shared.on) return;
  AddRuntimeReset(Disable);
  std::lock_guard lock(shared.gate);
  shared.state = std::make_shared<State>();
  shared.on = true;
}

void AssetLoadDiagnostics::Disable() {
  // Open scopes still hold the state, so it is frozen before the pointer goes; otherwise they
  // would keep storing results there.
  Freeze();
  std::lock_guard lock(shared.gate);
  shared.on = false;
  shared.state = nullptr;
}

std::int64_t AssetLoadDiagnostics::Freeze() {
  const auto state = shared.Current();
  if (!state) return 0;
  std::lock_guard lock(state->gate);
  // Only the call that does the freezing gets the number of open scopes; later ones get 0.
  return std::exchange(state->enabled, false) ? state->activeScopes : 0;
}

AssetLoadDiagnostics::Drained AssetLoadDiagnostics::Drain(std::span<Observation> destination) {
  const auto state = shared.Current();
  if (!state) return {};
  // The size is checked before anything is taken, so a buffer that is too small loses no
  // observations.
  if (destination.size() < Capacity) throw ArgumentError("Fixed diagnostic drain buffer required", "destination");
  std::lock_guard lock(state->gate);
  std::move(state->pending.begin(), state->pending.begin() + state->waiting.count, destination.begin());
  return std::exchange(state->waiting, {});
}

void AssetLoadDiagnostics::DrainAggregates(std::span<Aggregate> destination) {
  if (destination.size() != CounterNames.size()) throw ArgumentError("Fixed aggregate buffer required", "destination");
  // The buffer is cleared first because the swap hands its contents to the state as the new, empty
  // sums. Without a recording the caller simply gets zeros.
  std::ranges::fill(destination, Aggregate());
  if (const auto state = shared.Current()) {
    std::lock_guard lock(state->gate);
    std::ranges::swap_ranges(state->aggregates, destination);
  }
}

}  // namespace orvessa
