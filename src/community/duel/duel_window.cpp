/*
 * Feeds world packets into the duel store, shows a received challenge as an invitation and
 * supplies the HUD card with its clock. Packets that the store does not take go on to the friends
 * window. `Begin` remembers the store's request generation, and later dismissals name that
 * generation. The clock rests on local time, taken when the start packet or a countdown message is
 * handled, and `SecondsLeft` picks one of the two by the store's phase.
 */
#include "community/duel/duel_window.h"

#include <algorithm>

#include "community/duel/duel_card.h"
#include "community/duel/duel_senders.h"
#include "community/friends/friends_window.h"
#include "state/messages/message_ids.h"
#include "state/party/party_store.h"

namespace orvessa {
namespace {

// Seconds from the handling of the start packet until the clock shows zero.
constexpr double FightSeconds = 114, PartyFightSeconds = 84;
// Messages that call `store.Prepare` without setting a countdown.
constexpr std::int32_t PreparationMessages[] = {1929, 1930, 1933, 1934};

}  // namespace

bool DuelWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return friends.TakePacket(packet);
  switch (PacketKey(packet.bytes)) {
    // The store has already taken the packet here, so `Begin` reads the generation as it stands
    // after this challenge.
    case DuelOpcode::AskStart: Begin(packet.age); break;
    case DuelOpcode::Start:
      startedAt = Now();
      countdownUntil.reset();
      break;
    case DuelOpcode::End:
      startedAt.reset();
      countdownUntil.reset();
      break;
  }
  return true;
}

void DuelWindow::ServerMessage(const SystemMessage& message) {
  const SystemMessageArgument* first = message.arguments.empty() ? nullptr : &message.arguments.front();
  if (message.id == MessageId::DuelCountdown && first) {
    store.Prepare("");
    // The first argument is the number of seconds left. A 5 that arrives at time 100 sets 105, so
    // at 102 the card shows 3; a later message simply sets the end anew.
    countdownUntil = Now() + double(first->number);
  } else if (std::ranges::count(PreparationMessages, message.id)) {
    store.Prepare(first ? first->text : "");
  }
}

// ---- The challenge

void DuelWindow::Begin(double packetAge) {
  // Set before the base class runs, so that `Current` already compares with this challenge when
  // the invitation begins.
  asked = store.RequestGeneration();
  IncomingInvitation::Begin(packetAge);
}

// Lists the windows that a challenge may replace. With another kind open, an unseen challenge
// waits until `Observe` finds one of these.
bool DuelWindow::MayOpen() const {
  using enum GameWindowKind;
  constexpr GameWindowKind Interruptible[] = {Closed, Chat, Friends, Quests, Clan, Map, Duel};
  return std::ranges::count(Interruptible, slot.Window()) > 0;
}

void DuelWindow::Observe() {
  if (LapsesUnseen()) store.DismissRequest(asked);  // a challenge is not refused in the name of who has not seen it
  IncomingInvitation::Observe();
  // An unseen challenge also opens when the answer to another question has brought back a window.
  const bool opens = slot.Window() == GameWindowKind::Closed || (!HasBeenSeen() && MayOpen());
  // With the quests open, an unseen challenge replaces them, while one that was already seen waits
  // until no window is open.
  if (Held() && opens) slot.ShowQuestion(GameWindowKind::Duel);
}

// Called for all windows whenever one of them closes.
void DuelWindow::Close() {
  // Without this check, closing the map would refuse a challenge that is still waiting to be
  // shown.
  if (slot.Window() == GameWindowKind::Duel) Refuse();
}

std::string DuelWindow::Title() const {
  return store.RequestParty() ? L::T("Вызов на групповую дуэль") : L::T("Вызов на дуэль");
}

// Needs a requester, which it dereferences; `Current` is the test for that.
InvitationView DuelWindow::View() const {
  const bool party = store.RequestParty();
  return {.name = "duel-invitation",
          .glyph = "attack",
          .player = *store.Requester(),
          .detail = party ? L::T("Вызывает вашу группу на групповую дуэль") : L::T("Вызывает вас на дуэль"),
          .note = party ? L::T("Обе группы перенесут на арену. Проигрыш не отнимает опыт и вещи.")
                        : L::T("Бой до поражения или две минуты. Проигрыш не отнимает опыт и вещи.")};
}

Task<bool> DuelWindow::Answer(bool accepted) {
  store.DismissRequest(asked);
  if (accepted) slot.Close();  // what the challenge had replaced would cover the duel
  return senders::AnswerDuel(Session(), store.RequestParty(), accepted);
}

// ---- The duel

Task<> DuelWindow::ChallengeDuel(std::string target, bool party) {
  if (!Online()) co_return;
  if (store.Phase() != DuelPhase::None) throw InvalidOperationError(L::T("Дуэль уже идёт"));
  // A player may be in the party without leading it, so both are checked before anything is sent.
  // A single duel skips this.
  if (party && (!Stores().party.InParty() || Stores().party.LeaderId() != Stores().world.PlayerId()))
    throw InvalidOperationError(L::T("Групповую дуэль может начать только лидер группы"));
  co_await AsyncAction([this, target, party] { return senders::ChallengeDuel(Session(), target, party); })();
}

std::optional<Task<>> DuelWindow::SurrenderDuel() {
  if (!Online() || store.Phase() == DuelPhase::None) return std::nullopt;
  return AsyncAction([this] { return senders::SurrenderDuel(Session()); })();
}

// A party fight started at 1000 gives 1000 + 84 - 1030 = 54 at time 1030, a single one 84. Past
// the end the result stays at 0. During preparation without a countdown message it is empty.
std::optional<double> DuelWindow::SecondsLeft() const {
  if (store.Phase() == DuelPhase::Fighting && startedAt)
    return std::max(0.0, *startedAt + (store.PartyDuel() ? PartyFightSeconds : FightSeconds) - Now());
  if (store.Phase() == DuelPhase::Preparing && countdownUntil) return std::max(0.0, *countdownUntil - Now());
  return std::nullopt;
}

void DuelWindow::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent) {
  // The card needs a task to run, so a surrender with no duel or no connection becomes a task that
  // is already done.
  BuildDuelCard(slot, hud,
                {.store = store,
                 .secondsLeft = [this] { return SecondsLeft(); },
                 .surrender = [this] { return SurrenderDuel().value_or(Task<>::Done()); }});
}

void DuelWindow::Reset() {
  IncomingInvitation::Reset();
  store.Reset();
  startedAt.reset();
  countdownUntil.reset();
}

}  // namespace orvessa
