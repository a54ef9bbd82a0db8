/*
 * Holds the running request and the file download, and cancels old work before new work is stored.
 * Work is recognised by its cancel source, so a task that has been replaced can call End without
 * touching its successor.
 */
#include "host/regions/stream_work.h"

#include "measure/game_performance.h"

namespace orvessa {

// ---- Running work

void StreamWork::BeginMain(MainRequest request, std::string_view by) {
  CancelRequests(by);
  // Must follow the cancelling, which clears the plan through PlanAgain, and precede the move out
  // of the request.
  planned = request.interest;
  running = std::move(request);
}

void StreamWork::BeginNeighbour(NeighbourRequest request, std::string_view by) {
  CancelRequests(by);
  running = std::move(request);
}

void StreamWork::BeginFiles(const CancelSource& source) {
  CancelFiles();
  files = source;
  CancelRequests("EnsureNetworkFiles");
}

bool StreamWork::End(const CancelSource& source) {
  if (files == source) {
    files.reset();
  } else if ((Main() && Main()->source == source) || (Neighbour() && Neighbour()->source == source)) {
    running = {};
  } else {
    return false;
  }
  return true;
}

// ---- Cancelling

void StreamWork::CancelMainRequest(std::string_view by) {
  CancelCircularPreparation();
  PlanAgain();
  if (!Main()) return;
  cancelledBy = by;
  GamePerformance::Increment("world.window_cancel_requests");
  // Copied first, since clearing the variant destroys the request. The request is forgotten before
  // Cancel, so nothing that Cancel sets off finds it still running.
  const CancelSource source = Main()->source;
  running = {};
  source.Cancel();
}

void StreamWork::CancelAdjacentNetworkRequest() {
  if (!Neighbour()) return;
  GamePerformance::Increment("world.adjacent_cancel_requests");
  const CancelSource source = Neighbour()->source;
  running = {};
  source.Cancel();
}

void StreamWork::CancelRequests(std::string_view by) {
  CancelAdjacentNetworkRequest();
  CancelMainRequest(by);
}

void StreamWork::CancelFiles() {
  if (const auto fetching = std::exchange(files, std::nullopt)) fetching->Cancel();
}

void StreamWork::PlanAgainAtOnce() {
  PlanAgain();
  ChooseAtOnce();
}

}  // namespace orvessa
