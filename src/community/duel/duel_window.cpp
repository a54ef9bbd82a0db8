#include "community/duel/duel_window.h"

#include <algorithm>

#include "community/duel/duel_card.h"
#include "community/duel/duel_senders.h"
#include "community/friends/friends_window.h"
#include "runtime/log.h"
#include "state/messages/message_ids.h"
#include "state/party/party_store.h"
#include "windows/shared/invitation_view.h"

namespace orvessa {
namespace {

constexpr double AnswerSeconds = 15, FightSeconds = 114, PartyFightSeconds = 84;
constexpr std::int32_t PreparationMessages[] = {1929, 1930, 1933, 1934};

}  // namespace

bool DuelWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return friends.TakePacket(packet);
  switch (PacketKey(packet.bytes)) {
    case DuelOpcode::AskStart:
      askDeadline = Now() + AnswerSeconds - std::max(0.0, packet.age);
      asked = false;
      break;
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
    countdownUntil = Now() + double(first->number);
  } else if (std::ranges::count(PreparationMessages, message.id)) {
    store.Prepare(first ? first->text : "");
  }
}

// ---- The challenge

void DuelWindow::Ask() {
  asked = true;
  slot.Show(GameWindowKind::Duel);
}

void DuelWindow::Observe() {
  if (!store.Requester()) return;
  if (Now() < askDeadline) {
    if (slot.Window() == GameWindowKind::Closed || (!asked && MayAsk(slot, GameWindowKind::Duel))) Ask();
  } else if (asked) {
    Answer(store.RequestGeneration(), false).Detach();
  } else {
    // Drop the challenge without a refusal: the player has never seen it.
    store.DismissRequest(store.RequestGeneration());
  }
}

void DuelWindow::Close() {
  if (slot.Window() == GameWindowKind::Duel && store.Requester()) Answer(store.RequestGeneration(), false).Detach();
}

Task<> DuelWindow::Answer(std::int64_t generation, bool accepted) {
  const bool party = store.RequestParty();
  if (!store.DismissRequest(generation)) co_return;
  accepted &= Now() < askDeadline;
  if (slot.Window() == GameWindowKind::Duel) slot.Close();
  if (!Online()) co_return;
  if (const auto failure = co_await FailureOf(senders::AnswerDuel, party, accepted))
    LogWarning("[Duel] Answer failed: ", *failure);
}

WindowFrame DuelWindow::Frame() const {
  return {.title = store.RequestParty() ? L::T("Вызов на групповую дуэль") : L::T("Вызов на дуэль"),
          .maxWidth = 420,
          .heightPercent = 0,
          .footer = false};
}

void DuelWindow::Build(const ToolkitWindow& window) {
  if (!store.Requester()) return;
  const bool party = store.RequestParty();
  const InvitationView view{
      .name = "duel-invitation",
      .glyph = "attack",
      .player = *store.Requester(),
      .detail = party ? L::T("Вызывает вашу группу на групповую дуэль") : L::T("Вызывает вас на дуэль"),
      .note = party ? L::T("Обе группы перенесут на арену. Проигрыш не отнимает опыт и вещи.")
                    : L::T("Бой до поражения или две минуты. Проигрыш не отнимает опыт и вещи."),
      .deadline = askDeadline,
      .seconds = AnswerSeconds};
  BuildInvitation(slot, window, view, [this, generation = store.RequestGeneration()](bool accepted) {
    return Answer(generation, accepted);
  });
}

// ---- The duel

Task<> DuelWindow::ChallengeDuel(std::string target, bool party) {
  if (!Online()) co_return;
  if (store.Phase() != DuelPhase::None) throw InvalidOperationError(L::T("Дуэль уже идёт"));
  if (party && (!Stores().party.InParty() || Stores().party.LeaderId() != Stores().world.PlayerId()))
    throw InvalidOperationError(L::T("Групповую дуэль может начать только лидер группы"));
  co_await AsyncAction([this, target, party] { return senders::ChallengeDuel(Session(), target, party); })();
}

std::optional<Task<>> DuelWindow::SurrenderDuel() {
  if (!Online() || store.Phase() == DuelPhase::None) return std::nullopt;
  return AsyncAction([this] { return senders::SurrenderDuel(Session()); })();
}

std::optional<double> DuelWindow::SecondsLeft() const {
  if (store.Phase() == DuelPhase::Fighting && startedAt)
    return std::max(0.0, *startedAt + (store.PartyDuel() ? PartyFightSeconds : FightSeconds) - Now());
  if (store.Phase() == DuelPhase::Preparing && countdownUntil) return std::max(0.0, *countdownUntil - Now());
  return std::nullopt;
}

void DuelWindow::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent) {
  BuildDuelCard(slot, hud,
                {.store = store,
                 .secondsLeft = [this] { return SecondsLeft(); },
                 .surrender = [this] { return SurrenderDuel().value_or(Task<>::Done()); }});
}

void DuelWindow::Reset() {
  store.Reset();
  startedAt.reset();
  countdownUntil.reset();
}

}  // namespace orvessa
