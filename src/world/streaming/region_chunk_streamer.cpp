/*
 * Brings the resident chunks in line with the latest request, a few loads at a time. Update
 * replaces the running request and awaits Serve, which drops unwanted loads and chunks, then
 * alternates between Fill, which starts loads, and Harvest, which publishes finished ones. Loads
 * live in flights, apart from the request, so that a later request can adopt them. Since callbacks
 * can replace the request, its token is checked again after each of them before more state
 * changes.
 */
#include "world/streaming/region_chunk_streamer.h"

#include <algorithm>
#include <set>

#include "runtime/text.h"
#include "runtime/wait.h"

namespace orvessa {

struct RegionChunkStreamer::Request {
  ChunkIds desired;
  std::set<std::string> needed;
  CancelSource source;  // cancelled when the request is obsolete
  CancelToken flightLifetime;
  Progress progress;
  ChunkIds active{};
  std::size_t next = 0;
  int completed = 0;

  // Throws once a newer request, Close or the caller's lifetime has cancelled this one.
  void RequireCurrent() const { source.Token().ThrowIfCancelled(); }
  void Report() const {
    RequireCurrent();
    if (progress) progress(completed, int(desired.size()));
    RequireCurrent();
  }
};

RegionChunkStreamer::RegionChunkStreamer(Loader loader, Naming preserved)
    : load(std::move(loader)), preserved(std::move(preserved)) {
  if (!load) throw NullArgumentError("loader");
}

RegionChunkStreamer::~RegionChunkStreamer() {
  Close();
  StopTasks();
}

ChunkIds RegionChunkStreamer::Resident() const {
  ChunkIds ids;
  ids.reserve(resident.size());
  for (const auto& [id, lease] : resident) ids.push_back(id);
  return ids;
}

bool RegionChunkStreamer::HoldsAll(const ChunkIds& ids) const {
  return std::ranges::all_of(ids, [this](const std::string& id) { return IsResident(id); });
}

Task<> RegionChunkStreamer::Update(ChunkIds desired, CancelToken lifetime, Progress progress, CancelToken loads) {
  if (closed) throw DisposedError("RegionChunkStreamer");
  // Bad arguments are rejected before Interrupt, so they leave the running request alone.
  if (std::ranges::any_of(desired, IsBlank)) throw ArgumentError("Chunk identity required");
  Request request{.desired = desired,
                  .needed = {desired.begin(), desired.end()},
                  .source = CancelSource(lifetime),
                  .flightLifetime = loads.CanBeCancelled() ? loads : lifetime,
                  .progress = std::move(progress)};
  if (request.needed.size() != desired.size()) throw ArgumentError("Duplicate requested chunk");

  Interrupt();
  operation = request.source;
  ++pendingRequests;
  const AtExit ended([&] {
    --pendingRequests;
    // A newer request may have stored its own source here by now, and that one must stay.
    if (operation == request.source) operation.reset();
  });
  try {
    co_await Serve(&request);
  } catch (const std::exception&) {
    // Errors of a current request reach the caller. Once it is cancelled, whatever was thrown is
    // reported as cancellation, and only loads that were cancelled too are dropped; the others
    // stay for the next request.
    if (!request.source.IsCancelled()) throw;
    DiscardIf([](const std::string&, const Flight& flight) { return flight.cancel.IsCancelled(); });
    throw CancelledError(request.source.Token(), "Obsolete region request");
  }
}

// To limit memory, all unwanted chunks are released before any new one is loaded.
Task<> RegionChunkStreamer::Serve(Request* request) {
  const CancelToken token = request->source.Token();
  DiscardIf([request](const std::string& id, const Flight&) { return !request->needed.contains(id); });
  // Waits until discarded loads have ended and given up their chunks, so that they do not take
  // memory beside the new ones.
  co_await WhenAll(discarded).Until(token);
  request->RequireCurrent();
  ReleaseUnwanted(*request);
  request->completed = int(std::ranges::count_if(request->desired, [this](const auto& id) { return IsResident(id); }));
  request->Report();

  // Ends when Fill finds nothing more to wait for, which means that each desired chunk is
  // resident.
  for (Fill(*request); !request->active.empty(); Fill(*request)) {
    std::vector<Task<Lease>> loads;
    for (const std::string& id : request->active) loads.push_back(flights.at(id).load);
    co_await WhenAny(std::move(loads)).Until(token);
    request->RequireCurrent();
    Harvest(*request);
  }
}

void RegionChunkStreamer::ReleaseUnwanted(const Request& request) {
  ChunkIds going = Resident();
  std::erase_if(going, [&](const std::string& id) { return request.needed.contains(id); });
  if (going.empty()) return;
  const ChunkIds kept = preserved ? preserved() : ChunkIds();
  // The naming callback, like the release of a lease below, may have started another request or
  // closed the streamer.
  request.RequireCurrent();
  for (const std::string& id : going) {
    if (std::ranges::count(kept, id) > 0) continue;
    resident.extract(id);  // the lease ends when the map has let go of it
    request.RequireCurrent();
  }
}

void RegionChunkStreamer::Fill(Request& request) {
  for (; std::ssize(request.active) < MaximumParallelLoads && request.next < request.desired.size(); ++request.next) {
    const std::string& id = request.desired[request.next];
    if (IsResident(id)) continue;
    // A failed or cancelled load left by an earlier request would fail this one too, so it is
    // dropped and started afresh.
    DiscardIf([&](const std::string& other, const Flight& flight) {
      return other == id && (flight.load.Error() || flight.cancel.IsCancelled());
    });
    if (!flights.contains(id)) {
      // With a load of its own to wait for, the request can try again later. Without one it goes
      // past the global limit, or it would end with chunks missing.
      if (!request.active.empty() && globalLoads >= MaximumGlobalLoads) return;
      Flight flight{.cancel = CancelSource(request.flightLifetime), .load = {}};
      flight.load = Run(id, flight.cancel.Token());
      flight.load.Ignore();  // the load may fail while no request is waiting for it
      // The loader may have closed the streamer. Then the load must not be stored, and the check
      // below ends the request.
      if (!closed) flights.emplace(id, flight);
      request.RequireCurrent();
    }
    request.active.push_back(id);
  }
}

void RegionChunkStreamer::Harvest(Request& request) {
  // Works on a copy, because finished chunks are erased from the active list on the way.
  for (const std::string& id : ChunkIds(request.active)) {
    if (!flights.at(id).load.IsCompleted()) continue;
    std::erase(request.active, id);
    // The load leaves the map before its result is taken, so a failure does not stay behind.
    Lease lease = std::move(flights.extract(id).mapped().load).Wait();
    if (!lease) throw InvalidOperationError("Chunk loader returned no lease");
    lease->Publish();
    // If Publish led to a newer request, this throws while the lease is still local, and the chunk
    // is released.
    request.RequireCurrent();
    resident.emplace(id, std::move(lease));
    ++request.completed;
    request.Report();
  }
}

Task<RegionChunkStreamer::Lease> RegionChunkStreamer::Run(std::string id, CancelToken token) {
  ++loading, ++globalLoads;
  // Also runs when the load fails or is cancelled, so the counts cannot leak.
  const AtExit ended([this] { --loading, --globalLoads; });
  co_return co_await load(id, token);
}

void RegionChunkStreamer::DiscardIf(const std::function<bool(const std::string&, const Flight&)>& goes) {
  std::vector<Flight> going;
  std::erase_if(flights, [&](const auto& entry) {
    if (!goes(entry.first, entry.second)) return false;
    going.push_back(entry.second);
    return true;
  });
  std::erase_if(discarded, [](const Task<>& drain) { return drain.IsCompleted(); });
  // Cancelling starts only after the map is complete again, since it may run callbacks that use
  // the streamer.
  for (Flight& flight : going) {
    flight.cancel.Cancel();
    discarded.push_back(Drain(std::move(flight.load)));
  }
}

Task<> RegionChunkStreamer::Drain(Task<Lease> flight) {
  try {
    // Taking the lease and letting it go releases a chunk that finished loading despite the
    // cancellation.
    const Lease unwanted = co_await std::move(flight);
  } catch (const std::exception&) {
    // The chunk is no longer wanted, so its failure does not matter.
  }
}

void RegionChunkStreamer::Interrupt() {
  // The member is emptied before the cancellation, so a nested call does not cancel the same
  // request twice.
  if (const auto running = std::exchange(operation, std::nullopt)) running->Cancel();
}

void RegionChunkStreamer::CancelPending() {
  Interrupt();
  DiscardIf([](const std::string&, const Flight&) { return true; });
}

void RegionChunkStreamer::Close() {
  if (std::exchange(closed, true)) return;
  CancelPending();
  // The map is already empty when the leases end, so callbacks see no resident chunks.
  std::exchange(resident, {});
}

}  // namespace orvessa
