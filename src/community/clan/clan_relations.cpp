/*
 * Sends changes of clan relations and turns the server's replies into state for the window.
 * SendRelation sends a change, rereads the affected data and opens a period in which Hear keeps
 * known system messages as the notice. RequestAlliance opens another period in which Hear swallows
 * the lines describing the alliance. A counter, view, lets a waiting coroutine notice that the
 * window was reset meanwhile.
 */
#include "community/clan/clan_relations.h"

#include <algorithm>

#include "community/clan/clan_senders.h"
#include "protocol/localization.h"
#include "session/senders/social_senders.h"
#include "state/messages/message_ids.h"
#include "state/messages/message_opcodes.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

// System messages that count as an answer to a change. Others leave the notice untouched.
constexpr std::int32_t Answers[] = {794,  1565, 1610, 1570, 1564, 1563, 1569, 1684, 1609, 628,  1562, 636,
                                    1677, 1567, 218,  212,  152,  464,  467,  511,  4,    234,  9,    691,
                                    761,  468,  469,  723,  466,  470,  465,  471,  519,  474,  473,  521,
                                    722,  523,  477,  213,  214,  271,  1760, 145,  1762, 1763, 1755, 233};
static_assert(std::size(Answers) == 48);

// The lines in which the server also describes an alliance, and its word that there is none.
constexpr std::int32_t AllyInfoFirst = 491, AllyInfoLast = 501;

}  // namespace

bool ClanRelations::Apply(const WorldPacket& packet) {
  if (PacketKey(packet.bytes) == MessageOpcode::SystemMessage) return Hear(packet.bytes);
  if (!ClanRelationsStore::Handles(packet.bytes)) return false;
  // The store must know the current clan before it takes the packet.
  store.ObserveClan(ClanId());
  const std::int64_t invitation = store.InvitationRevision();
  if (!store.Apply(packet.bytes, ClanId())) return false;
  // A changed revision means that this packet brought an invitation. The time it has already
  // waited is deducted: at an age of 2 seconds, 13 of the 15 remain. A negative age counts as 0.
  if (store.InvitationRevision() != invitation)
    invitationDeadline = Now() + InvitationSeconds - std::max(0.0, packet.age);
  return true;
}

// Handles a system message. Returns true when nobody else must see it.
bool ClanRelations::Hear(ByteSpan packet) {
  const bool silent = Now() < silentUntil, answering = Now() < answersUntil;
  if (!silent && !answering) return false;
  SystemMessage message;
  try {
    message = SystemMessage::Decode(packet);
  } catch (const DataError&) {
    return false;  // the chat will report it
  }
  if (silent && Between(message.id, AllyInfoFirst, AllyInfoLast)) {
    // The last line of the description ends the silence early, so later messages pass through.
    if (message.id == AllyInfoLast) silentUntil = 0;
    return true;
  }
  // The reply that there is no alliance also settles the request, and is hidden like the
  // description.
  const bool settled = silent && message.id == MessageId::NoAlliance;
  if (settled) {
    silentUntil = 0;
    store.NoAlliance(ClanId());
  }
  if (answering && std::ranges::count(Answers, message.id) > 0) notice = slot.messages.PlainMessageText(message);
  return settled;
}

void ClanRelations::Key(ViewKey& key) const {
  // The question's number makes two questions in a row give different keys.
  key.Add(store.Revision(), sending, notice, question ? questions : 0, Online());
}

void ClanRelations::ResetView() {
  // Makes Refresh and SendRelation drop results they are still waiting for.
  ++view;
  shown = {};
  sending = false;
  question.reset();
  notice.clear();
}

void ClanRelations::Reset() {
  ResetView();
  store.Reset();
  answersUntil = silentUntil = 0;
}

void ClanRelations::Ask(Question next) {
  question = std::move(next);
  ++questions;
  notice.clear();
}

Task<> ClanRelations::RequestWars() {
  for (const int tab : {0, 1})
    co_await AsyncAction([this, tab] { return senders::RequestClanWarList(Session(), tab); })();
}

Task<> ClanRelations::RequestAlliance() {
  // Set before the request is made, so the first reply line already falls into the silence.
  silentUntil = Now() + AllyInfoSilenceSeconds;
  return AsyncAction([this] { return senders::RequestAllyInfo(Session()); })();
}

Task<> ClanRelations::SendAndReread(AsyncAction send, Reread reread) {
  // Refresh passes no change and uses just the rereads. Otherwise the change goes first, so the
  // data is read after it.
  if (send) co_await send();
  if (reread.wars) co_await RequestWars();
  if (reread.alliance) co_await RequestAlliance();
  if (reread.roster) co_await AsyncAction([this] { return senders::RequestClan(Session()); })();
}

Task<> ClanRelations::Refresh() {
  if (!Online() || ClanId() < 1) co_return;
  const int before = view;
  const auto failure = co_await FailureOf([this] { return SendAndReread({}, shown); });
  if (failure && before == view) notice = *failure;
}

Task<> ClanRelations::SendRelation(AsyncAction send, Reread reread) {
  if (!CanSend()) co_return;
  const int before = view;
  sending = true;
  question.reset();
  notice.clear();
  answersUntil = Now() + AnswerSeconds;
  const auto failure = co_await FailureOf([this, send, reread] { return SendAndReread(send, reread); });
  // ResetView has already cleared the flag, which may now belong to a newer change, so nothing may
  // be touched here.
  if (before != view) co_return;
  sending = false;
  if (failure) notice = Online() ? *failure : L::T("Соединение с сервером прервано.");
}

}  // namespace orvessa
