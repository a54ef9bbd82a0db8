/*
 * Runs a request-and-reply loop that opens the boxes of one stack. Select probes the server about
 * the stack, Apply turns the answer into Ready or Refused, and Start begins a run in which
 * RequestBox and TakeResult alternate. `awaiting` marks a box without an answer; Observe sends the
 * next one only when it is clear and the pause is over, and it also ends waits that last too long.
 * Finish probes the same stack again, ready for another run.
 */
#include "services/auto_peel/auto_peel_window.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "session/senders/prebuilt_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {

void AutoPeelWindow::OpenItemAutoPeel(std::int32_t id) {
  // Idle lets Open probe this stack. During a run the id is ignored, so the run keeps its own
  // stack.
  if (!Running()) {
    objectId = id;
    phase = Phase::Idle;
  }
  slot.Open(GameWindowKind::ItemAutoPeel);
}

void AutoPeelWindow::Open() {
  if (phase == Phase::Idle) Select(objectId);
  ++changes;
}

const InventoryItem* AutoPeelWindow::Stack(std::int32_t id) const {
  const InventoryItem* item = Bag().FindItem(id);
  return item && item->count >= 1 ? item : nullptr;
}

std::optional<std::int64_t> AutoPeelWindow::Amount() const { return AmountRange{1, Held()}.Parse(amount); }

void AutoPeelWindow::Go(Phase next, std::string text) {
  phase = next;
  notice = std::move(text);
  ++changes;
}

void AutoPeelWindow::Select(std::int32_t id) {
  const InventoryItem* stack = Stack(id);
  if (Running() || !stack) return;
  objectId = id;
  itemId = stack->itemId;
  amount = Concat(stack->count);
  readySeen = store.ReadyRevision();
  sentAt = Now();
  Go(Phase::Probing);
  SendRequest(ItemAutoPeelRequests::Ready(id)).Detach();
}

bool AutoPeelWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  // The exchange runs in every phase, so an answer that comes outside Probing is used up and
  // cannot count for a later probe.
  if (std::exchange(readySeen, store.ReadyRevision()) != store.ReadyRevision() && phase == Phase::Probing &&
      store.ReadyObjectId() == objectId) {
    // The outcome of the last run stays readable.
    store.ReadyAccepted() ? Go(Phase::Ready, notice)
                          : Go(Phase::Refused, L::T("Этот предмет нельзя открыть автоматически."));
  }
  if (awaiting && store.ResultRevision() != resultSeen) TakeResult();
  return true;
}

// ---- The run

void AutoPeelWindow::Start() {
  const auto boxes = Amount();
  if (phase != Phase::Ready || !boxes) return;
  opened = 0;
  total = remaining = *boxes;
  rewards.Clear();
  nextAt = Now();
  ++progress;
  Go(Phase::Running);
  RequestBox();
}

void AutoPeelWindow::RequestBox() {
  if (!Stack()) return Finish(L::T("Коробки закончились."));
  awaiting = true;
  resultSeen = store.ResultRevision();
  sentAt = Now();
  SendRequest(ItemAutoPeelRequests::Peel(objectId, total, remaining)).Detach();
}

void AutoPeelWindow::TakeResult() {
  awaiting = false;
  if (!store.LastSuccess())
    return Finish(L::T("Коробка не открылась: проверьте место в инвентаре, вес и состояние персонажа."));
  // Counted first, because the count can end the run. With a total of 5, a server count of 9 after
  // the third box is clamped to 5 and the run goes on; after the fifth box it is 0 whatever the
  // server says.
  ++opened;
  // The server counts the remaining boxes, but never open more than were requested.
  remaining = opened >= total ? 0 : std::clamp<std::int64_t>(store.LastRemaining(), 0, total);
  for (const auto& [reward, count] : store.LastRewards()) rewards[reward] = AddSaturating(rewards[reward], count);
  ++progress;
  if (remaining == 0) return Finish(L::F("Открыто: {0}.", ServiceAmount(opened)));
  if (phase == Phase::Stopping) return Finish(L::F("Остановлено. Открыто: {0}.", ServiceAmount(opened)));
  nextAt = Now() + IntervalSeconds;
}

void AutoPeelWindow::Observe() {
  // A probe and a box can share `sentAt`, because their phases exclude each other.
  const bool overdue = Now() - sentAt > ReplySeconds;
  if (phase == Phase::Probing && overdue) Go(Phase::Idle, L::T("Ответ не получен. Выберите коробку ещё раз."));
  if (Running() && awaiting && overdue) Finish(L::F("Ответ не получен. Открыто: {0}.", ServiceAmount(opened)));
  if (phase == Phase::Running && !awaiting && Now() >= nextAt) RequestBox();
}

void AutoPeelWindow::Stop() {
  if (phase != Phase::Running) return;
  SendRequest(ItemAutoPeelRequests::Stop()).Detach();
  if (phase != Phase::Running) return;  // sending has failed, because there is no connection
  awaiting ? Go(Phase::Stopping) : Finish(L::F("Остановлено. Открыто: {0}.", ServiceAmount(opened)));
}

// Ends the run, and selects the rest of the stack for the next one.
void AutoPeelWindow::Finish(std::string text) {
  awaiting = false;
  // Select does nothing during a run, so the phase has to change first.
  phase = Phase::Idle;
  amount = "1";
  Select(objectId);
  // Set after Select, whose call of Go clears the notice.
  notice = std::move(text);
  ++changes;
}

// The coroutine and the lambda hold their own copies of the bytes, since callers detach the task
// and return. Only a failed send gets past the first line, and it ends the current phase.
Task<> AutoPeelWindow::SendRequest(Bytes request) {
  if (!co_await FailureOf([this, request] { return senders::SendItemAutoPeel(Session(), request); })) co_return;
  awaiting = false;
  Go(Phase::Idle, L::T("Нет связи с игровым сервером."));
}

// Called for all windows whenever one of them closes.
void AutoPeelWindow::Close() {
  if (phase == Phase::Idle || phase == Phase::Refused) return;
  awaiting = false;
  Go(Phase::Idle);
  if (Online()) SendRequest(ItemAutoPeelRequests::Stop()).Detach();
}

void AutoPeelWindow::Reset() {
  store.Reset();
  rewards.Clear();
  objectId = itemId = 0;
  total = remaining = opened = 0;
  awaiting = false;
  amount = "1";
  ++progress;
  Go(Phase::Idle);
}

}  // namespace orvessa
