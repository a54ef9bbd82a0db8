/*
 * Does the point arithmetic and the server exchange of the ability window. Learned levels come
 * from the stored snapshot, planned points sit in pending, and the checks for adding and removing
 * work on their sum. Requests made in the window set waiting or listRequested, so Busy() blocks
 * changes until a snapshot arrives, sending fails or Observe() sees the deadline pass. Raising
 * revision changes the view key, while AddPoint() refreshes the existing view instead.
 */
#include "services/abilities/ability_window.h"

#include <algorithm>
#include <limits>

#include "protocol/localization.h"
#include "services/abilities/ability_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

// For checks that concern only the rules of the trees.
constexpr std::int64_t AnyNumberOfPoints = std::numeric_limits<std::int32_t>::max();
constexpr float ResetShake = 8;

}  // namespace

const AbilitySnapshot* AbilityWindow::Snapshot() const {
  const auto& snapshot = store.Snapshot();
  // A refused snapshot counts as none, so levels, totals and permissions that go through here fall
  // back to zero or false.
  return snapshot && snapshot->result != AbilitySnapshot::Refused ? &*snapshot : nullptr;
}

AbilityTree::Levels AbilityWindow::CurrentLevels() const {
  AbilityTree::Levels levels = pending;
  for (int i = 0; i < AbilityTree::Count; ++i) levels[i] += Applied(i);
  return levels;
}

std::int64_t AbilityWindow::Spendable() const {
  // Clamped because a new snapshot can grant fewer points than are planned: 10 in total with 8
  // learned and 3 pending gives 0, not -1.
  return Snapshot() ? std::max<std::int64_t>(0, Snapshot()->totalPoints - AppliedTotal() - PendingTotal()) : 0;
}

std::int64_t AbilityWindow::SkillPoints() const {
  const WorldEntity* player = Stores().world.Player();
  return player ? player->characterStats.skillPoints.value_or(0) : 0;
}

// The unlock test gets learned plus pending levels, so points planned in this session already
// count towards the requirements of other abilities.
bool AbilityWindow::CanAdd(int index) const {
  return Snapshot() && !Busy() && dialog == Dialog::None && Spendable() > 0 &&
         Level(index) < AbilityTree::Nodes()[index].maxLevel && AbilityTree::Unlocked(CurrentLevels(), index);
}

// Returns whether a pending point can be removed. Learned levels stay, and no other ability may lose its requirement.
bool AbilityWindow::CanRemove(int index) const {
  if (!Snapshot() || Busy() || dialog != Dialog::None || pending[index] < 1) return false;
  // The removal is tried on a copy, and pending changes only in AddPoint().
  AbilityTree::Levels levels = CurrentLevels();
  --levels[index];
  return AbilityTree::IsValid(levels, AnyNumberOfPoints);
}

// ---- The server

void AbilityWindow::Open() {
  pending = {};
  notice.clear();
  dialog = Dialog::None;
  showDeferred = false;
  ++revision;
  if (!Online()) return;
  // Set before sending, because Request() only clears the flags on failure. After a successful
  // send they stay set until the list arrives or the deadline passes.
  listRequested = true;
  deadline = Now() + ReplySeconds;
  Send(senders::NotifyAbilityWindowOpen).Detach();
  Request(senders::RequestAbilityList).Detach();
}

// Sends a request. The caller has set the flag for the expected answer.
template <class Sender, class... A>
Task<> AbilityWindow::Request(Sender sender, A... arguments) {
  auto failure = co_await FailureOf(sender, arguments...);
  if (!failure) co_return;
  waiting = listRequested = false;
  notice = std::move(*failure);
  ++revision;
}

bool AbilityWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  const bool open = slot.Window() == GameWindowKind::Ability;
  if (store.TakeCloseRequest() && open) slot.Close();
  if (store.TakeShowRequest() && !open) {
    // While another window occupies the slot, showing is put off, and Observe() opens this one
    // once the slot is closed.
    showDeferred = slot.Window() != GameWindowKind::Closed;
    if (!showDeferred) slot.Open(GameWindowKind::Ability);
  }
  // Reads the store directly, because Snapshot() would hide a refused result that
  // ReceiveAbilitySnapshot() has to handle.
  if (PacketKey(packet.bytes) == AbilityOpcode::List) ReceiveAbilitySnapshot(*store.Snapshot());
  ++revision;
  return true;
}

void AbilityWindow::ReceiveAbilitySnapshot(const AbilitySnapshot& snapshot) {
  const bool answered = std::exchange(waiting, false);
  listRequested = false;
  if (snapshot.result == AbilitySnapshot::Refused) {
    pending = {};
    dialog = Dialog::None;
    slot.Close(GameWindowKind::Ability);
    return;
  }
  notice.clear();
  const bool switched = snapshot.result == AbilitySnapshot::PresetChanged;
  // Planned points survive an unrequested list as long as they still fit it. An answer to an
  // apply, reset or preset request drops them, since the new levels replace the plan.
  if (answered || switched || !AbilityTree::IsValid(CurrentLevels(), snapshot.totalPoints)) pending = {};
  if (switched) presetReadyAt = Now() + PresetDelaySeconds;
}

void AbilityWindow::Observe() {
  const WorldEntity* player = Stores().world.Player();
  // observedLevel starts at -1, so the first known level also requests a list. No flag is set
  // here, so the window does not become busy.
  if (player && player->level > 0 && player->level != observedLevel && Online()) {
    observedLevel = player->level;
    Send(senders::RequestAbilityList).Detach();  // updates the badge
  }
  if (showDeferred && slot.Window() == GameWindowKind::Closed) slot.Open(GameWindowKind::Ability);
  if (Busy() && Now() > deadline) {
    waiting = listRequested = false;
    notice = L::T("Сервер не ответил. Откройте окно способностей снова.");
    ++revision;
  }
  UpdateAbilityHudBadge();
}

void AbilityWindow::Close() {
  if (slot.Window() == GameWindowKind::Ability) CloseAbilityView();
}

void AbilityWindow::CloseAbilityView() {
  pending = {};
  selected = -1;
  dialog = Dialog::None;
  // waiting is not cleared, so a snapshot that arrives after closing is still recognised as the
  // answer.
  view = {};
  slot.toolkit.HideTooltip();
  if (Online()) Send(senders::NotifyAbilityWindowClose).Detach();
  ++revision;
}

void AbilityWindow::Reset() {
  store.Reset();
  pending = {};
  showDeferred = waiting = listRequested = false;
  observedLevel = selected = -1;
  dialog = Dialog::None;
  notice.clear();
  presetReadyAt = 0;
  view = {};
  ++revision;
}

// ---- Actions of the player

void AbilityWindow::AddPoint(int index, int by) {
  // The checks cover a single point, so by is expected to be 1 or -1.
  if (by > 0 ? !CanAdd(index) : !CanRemove(index)) return;
  pending[index] += by;
  if (by > 0) Flash(index);
  RefreshAbilityView();
  ShowAbilityTip(index);
}

void AbilityWindow::Ask(Dialog question) {
  if (Busy()) return;
  // With ResetOffered() true, CanReset() can fail only for lack of SP, which makes this notice
  // accurate.
  if (question == Dialog::Reset && ResetOffered() && !CanReset()) {
    notice = L::F("Для сброса нужно {0} SP, у персонажа {1} SP.", ServiceAmount(Snapshot()->resetSp),
                  ServiceAmount(SkillPoints()));
    ++revision;
    return;
  }
  if (question == Dialog::Reset ? !CanReset() : PendingTotal() < 1) return;
  slot.toolkit.HideTooltip();
  dialog = question;
  ++revision;
}

Task<> AbilityWindow::Confirm() {
  // Taking the dialog out first means a second confirmation finds None and sends nothing.
  const Dialog question = std::exchange(dialog, Dialog::None);
  ++revision;
  const bool apply = question == Dialog::Apply && PendingTotal() > 0;
  if (!Online() || !Snapshot() || !(apply || (question == Dialog::Reset && CanReset()))) return Task<>::Done();
  notice.clear();
  waiting = true;
  deadline = Now() + ReplySeconds;
  // Sends the full target levels and the number of new points: 3 learned and 2 pending in one
  // ability go out as level 5 with a count of 2.
  if (apply) return Request(senders::AcquireAbilities, CurrentLevels(), std::int32_t(PendingTotal()));
  shakeAtBuild = ResetShake;
  return Request(senders::ResetAbilities);
}

Task<> AbilityWindow::ChangePreset(int preset) {
  slot.toolkit.HideTooltip();
  if (!Snapshot() || Snapshot()->preset == preset || Busy() || !Online() || Now() < presetReadyAt)
    return Task<>::Done();
  // The delay starts at sending and again when the changed preset arrives: sent at 100 and
  // answered at 101, the next change is possible at 106.5.
  presetReadyAt = Now() + PresetDelaySeconds;
  notice.clear();
  waiting = true;
  deadline = Now() + ReplySeconds;
  ++revision;
  return Request(senders::ChangeAbilityPreset, preset);
}

}  // namespace orvessa
