/*
 * Runs the friends, block list and contacts window and the talk with one friend. Actions check
 * their preconditions and send; a successful send says nothing yet about the server's decision,
 * which arrives later through SocialPacket, TakePacket or ServerMessage. For friendship, Start
 * records one operation and its target, the handlers match news against them, and Finish clears
 * both. Say replaces the shared notice and clears serverMessage, so a server message has to be
 * stored after that call, not before it.
 */
#include "community/friends/friends_window.h"

#include <algorithm>

#include "audio/playback/chat_sounds.h"
#include "community/friends/relation_senders.h"
#include "session/senders/social_senders.h"
#include "state/friends/social_store.h"
#include "windows/chat/chat_window.h"
#include "windows/frame/social_records.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

// System messages are matched by id and time alone, so the explanation and reply times limit how
// long a late one can still be taken for an answer.
constexpr double FriendshipSeconds = 90, ExplanationSeconds = 2, ReplySeconds = 6, ContactsSeconds = 5;

constexpr std::int32_t RemovalAnswer = 486;
// ObserveAnswer compares against these ids unless a removal is pending, which has its own single
// id above.
constexpr std::int32_t InvitationAnswers[] = {145, 164, 482, 484, 620, 662, 940};
// Id 145 is in both lists. Within the reply time ServerMessage shows it through this one, and
// ObserveAnswer may then also end a pending invitation with it.
constexpr std::int32_t RelationAnswers[] = {145,  615,  617,  618,  827,  961,  962, 3214,
                                            3215, 3216, 3217, 3219, 3221, 3222, 3223};

}  // namespace

// The subscription captures this. Its member is declared last in the class, so it is initialized
// after the stores and the operation that SocialPacket uses, and destroyed before them.
FriendsWindow::FriendsWindow(WindowSlot& slot, SocialRecords& records, ChatWindow& chat)
    : GameWindow(slot),
      records(records),
      chat(chat),
      operation{FriendshipSeconds},
      received(records.Received.Subscribe([this](ByteSpan packet) { SocialPacket(packet); })) {}

// Ignores case, so "anna" finds "Anna". The result points at the store's entry, or is null when no
// friend has the name.
const Friend* FriendsWindow::FindFriend(std::string_view name) const {
  for (const auto& [id, entry] : *Social().Friends()) {
    if (EqualsNoCase(entry.name, name)) return &entry;
  }
  return nullptr;
}

void FriendsWindow::Say(std::string text) {
  notice = std::move(text);
  serverMessage.reset();
  ++changes;
}

// Success leaves the notice as it is, because the action may have set its own.
Task<> FriendsWindow::Run(AsyncAction action) {
  if (auto failure = co_await FailureOf(std::move(action))) Say(std::move(*failure));
}

// ---- Friendship

bool FriendsWindow::Start(FriendOperation next, std::string name) {
  // A second operation is refused without a notice, so the text about the pending one stays. After
  // true the caller must clear sending once its send has returned, and call Finish if the send
  // failed.
  if (operation.Pending()) return false;
  if (!Online()) {
    Say(L::T("Для этого действия нужно войти в игровой мир"));
    return false;
  }
  // The operation and target are set before anything is sent, since the answer can arrive while
  // the caller still awaits the send.
  operation.Begin(next, Now());
  target = std::move(name);
  sending = true;
  explainedUntil = 0;
  Say(next == FriendOperation::Invite   ? L::T("Приглашение отправляется…")
      : next == FriendOperation::Remove ? L::T("Ожидаем удаление друга от сервера…")
                                        : L::T("Ответ отправляется…"));
  return true;
}

void FriendsWindow::Finish(std::string text) {
  operation.End();
  target.clear();
  Say(std::move(text));
}

// Checks run from cheap to final: empty name, an open invitation from somebody else, an existing
// friend, and then Start. The typed name is cleared only after a successful send, so a failed one
// can be repeated.
Task<> FriendsWindow::InviteFriend(std::string name) {
  name = Trim(name);
  if (name.empty()) {
    Say(L::T("Введи имя персонажа"));
  } else if (Social().FriendInviter()) {
    Say(L::T("Сначала ответь на входящее приглашение"));
  } else if (FindFriend(name)) {
    Say(L::T("Этот персонаж уже есть в друзьях"));
  } else if (Start(FriendOperation::Invite, name)) {
    if (auto failure = co_await FailureOf(senders::InviteFriend, name)) {
      Finish(std::move(*failure));
    } else {
      friendName.clear();
      // The answer may have ended the operation during the await. Without this check the waiting
      // text would overwrite the result.
      if (operation.current == FriendOperation::Invite) Say(Concat(L::T("Ожидаем ответ от "), name, "…"));
    }
    sending = false;
  }
}

// Answers only the inviter who was on the screen when the player pressed the button.
Task<> FriendsWindow::AnswerFriend(std::string inviter, bool accepted) {
  if (Social().FriendInviter() != inviter) co_return;
  if (!Start(accepted ? FriendOperation::Accept : FriendOperation::Decline, inviter)) co_return;
  if (auto failure = co_await FailureOf(senders::AnswerFriend, accepted)) {
    Finish(std::move(*failure));
  } else {
    // The invitation is dismissed only after the send succeeded; after a failure it stays in the
    // store and can be answered again.
    Stores().social.DismissFriendInvitation(inviter);
    asked = false;
    // Declining ends here, as no packet is awaited for it. Accepting stays pending until
    // FriendshipAnswered sees the news or time runs out.
    if (!accepted) {
      Finish(L::T("Приглашение отклонено"));
    } else if (operation.current == FriendOperation::Accept) {
      Say(L::T("Ожидаем подтверждение добавления друга…"));
    }
    if (slot.Window() == GameWindowKind::Friends && !records.friendsReceived)
      slot.Run([this] { return RequestTab(); }).Detach();
  }
  sending = false;
}

Task<> FriendsWindow::RemoveFriend(std::string name) {
  const Friend* known = FindFriend(name);
  if (!known) {
    removing.clear();
    Say(L::T("Персонажа уже нет в списке друзей. Обнови список."));
    co_return;
  }
  // Takes the spelling from the list and copies it before the await, so nothing later depends on
  // the pointer into the store.
  name = known->name;
  if (!Start(FriendOperation::Remove, name)) co_return;
  if (auto failure = co_await FailureOf(senders::RemoveFriend, name)) {
    Finish(std::move(*failure));
  } else {
    removing.clear();
  }
  sending = false;
}

// Handles news of a friendship as the answer to the player's invitation, or to his acceptance of another player's.
void FriendsWindow::FriendshipAnswered() {
  if (operation.current != FriendOperation::Invite && operation.current != FriendOperation::Accept) return;
  const FriendNews& news = Social().LastFriendNews();
  // Any kind but Added counts as a refusal, whatever name it carries. Added news about somebody
  // else is ignored and the wait goes on.
  if (news.kind != FriendNews::Kind::Added) {
    Finish(L::T("Приглашение не принято сервером или игроком"));
    // Set after the operation has ended, so that ObserveAnswer can still replace this general text
    // with the server's more exact reason. Start resets it.
    explainedUntil = Now() + ExplanationSeconds;
  } else if (EqualsNoCase(news.name, target)) {
    Finish(news.name + L::T(" добавлен в друзья"));
  }
}

void FriendsWindow::SocialPacket(ByteSpan packet) {
  const FriendOperation current = operation.current;
  switch (PacketKey(packet)) {
    case SocialOpcode::FriendAdded: return FriendshipAnswered();
    case SocialOpcode::FriendRemoved:
    case SocialOpcode::FriendDelta:
      if (current != FriendOperation::Remove) return;
      // Reads the news from the store, not from the packet, so the store must have handled the
      // packet first. News about another friend leaves the pending removal alone.
      if (const FriendNews& news = Social().LastFriendNews(); !EqualsNoCase(news.name, target)) {
        return;
      } else if (news.kind == FriendNews::Kind::Removed) {
        removing.clear();
        Finish(news.name + L::T(" удалён из друзей"));
      } else if (news.kind == FriendNews::Kind::NotRemoved) {
        Finish(L::T("Сервер не разрешил удалить друга"));
      }
      return;
    case SocialOpcode::FriendInvitation:
      // An incoming invitation takes precedence: it drops the pending operation and the open
      // removal question, then brings up the window with the offer.
      operation.End();
      target.clear();
      removing.clear();
      tab = Tab::Friends;
      asked = true;
      slot.ShowQuestion(GameWindowKind::Friends);
      return Say(L::T("Новое приглашение в друзья"));
  }
}

void FriendsWindow::ObserveAnswer(const SystemMessage& message) {
  if (!operation.Pending() && Now() >= explainedUntil) return;
  const bool counts = operation.current == FriendOperation::Remove ? message.id == RemovalAnswer
                                                                   : std::ranges::count(InvitationAnswers, message.id);
  if (!counts) return;
  // Finish goes first because its Say resets serverMessage. The empty notice leaves the message to
  // be shown alone.
  Finish("");
  serverMessage = message;
}

void FriendsWindow::Observe() {
  // While the request is still being sent, time does not end the operation; the sending method
  // does that itself on failure.
  if (!sending && operation.Overdue(Now()))
    Finish(L::T("Ответ пока не получен. Обнови список, чтобы проверить результат."));
}

// ---- The lists

bool FriendsWindow::TakePacket(const WorldPacket& packet) {
  // A single added contact is not the reply to a list request, so it must not mark the window's
  // request as answered.
  const bool wasList = PacketKey(packet.bytes) != RelationOpcode::ContactAdded;
  // Each store reports whether the packet was its own; the contacts see it only if the block list
  // did not take it.
  if (blockList.Apply(packet.bytes) || contacts.Apply(packet.bytes)) {
    if (wasList) slot.Answered(GameWindowKind::Friends);
    return true;
  }
  if (PacketKey(packet.bytes) != RelationOpcode::FriendMessage) return false;
  MessageReceived(FriendMessage::Decode(packet.bytes));
  return true;
}

void FriendsWindow::ServerMessage(const SystemMessage& message) {
  blockList.ObserveSystem(message.id);
  // Both this check and ObserveAnswer run, because a relation request and a friendship operation
  // can be waiting at the same time.
  if (Now() < replyUntil && std::ranges::count(RelationAnswers, message.id)) {
    Say("");
    serverMessage = message;
  }
  ObserveAnswer(message);
}

// A new request moves the end forward. Asked at 100, messages count until just before 106.
void FriendsWindow::ExpectReply() { replyUntil = Now() + ReplySeconds; }

// Records that the block list or the contacts were requested before sending, which keeps SelectTab
// from asking again on each visit.
Task<> FriendsWindow::RequestTab() {
  switch (tab) {
    case Tab::Friends: return AsyncAction([this] { return senders::RequestFriends(Session()); })();
    case Tab::Blocked:
      blockRequested = true;
      return AsyncAction([this] { return senders::RequestBlockList(Session()); })();
    case Tab::Contacts:
      contactsRequestedAt = Now();
      return AsyncAction([this] { return senders::RequestContacts(Session()); })();
  }
  return Task<>::Done();
}

void FriendsWindow::Open() {
  ResetView();
  slot.Run([this] { return RequestTab(); }).Detach();
}

void FriendsWindow::SelectTab(Tab next) {
  tab = next;
  removing.clear();
  Say("");
  // This local means "already requested" and hides the member of the same name. The friends tab
  // always counts as requested here, so switching to it sends nothing.
  const bool asked = tab == Tab::Friends || (tab == Tab::Blocked ? blockRequested : contactsRequestedAt.has_value());
  if (!asked && Online()) Run([this] { return RequestTab(); }).Detach();
}

Task<> FriendsWindow::SetBlocked(std::string name, bool blocked) {
  name = Trim(name);
  if (!Online() || name.empty()) {
    Say(Online() ? L::T("Введи имя персонажа") : L::T("Для этого действия нужно войти в игровой мир"));
    co_return;
  }
  // Opened before the send, so that a quick refusal already falls within the reply time.
  ExpectReply();
  co_await AsyncAction([this, name, blocked] {
    return blocked ? senders::BlockPlayer(Session(), name) : senders::UnblockPlayer(Session(), name);
  })();
  // The list is fetched again instead of being changed locally, so the view shows the server's
  // state. An exception from either send skips the clearing of the typed name.
  blockRequested = true;
  co_await AsyncAction([this] { return senders::RequestBlockList(Session()); })();
  if (blocked) blockName.clear();
  ++changes;
}

Task<> FriendsWindow::SetBlockAll(bool blocked) {
  ++changes;  // the switch shows what the server has confirmed
  if (!Online()) co_return;
  ExpectReply();
  co_await AsyncAction([this, blocked] { return senders::SetBlockAll(Session(), blocked); })();
}

Task<> FriendsWindow::AddContact(std::string name) {
  name = Trim(name);
  if (!Online()) co_return;
  if (name.empty() || contacts.Contains(name)) {
    Say(name.empty() ? L::T("Введи имя персонажа") : L::T("Этот персонаж уже есть в контактах"));
    co_return;
  }
  ExpectReply();
  // Unlike DeleteContact, this does not request the list afterwards; TakePacket hands ContactAdded
  // packets to the contacts.
  co_await AsyncAction([this, name] { return senders::AddContact(Session(), name); })();
  contactName.clear();
  ++changes;
}

Task<> FriendsWindow::DeleteContact(std::string name) {
  if (!Online()) co_return;
  ExpectReply();
  co_await AsyncAction([this, name] { return senders::DeleteContact(Session(), name); })();
  co_await AsyncAction([this] { return senders::RequestContacts(Session()); })();
}

bool FriendsWindow::ContactsUnanswered() const {
  // True only after a request that has gone unanswered for more than five seconds, never before
  // the first request or once a list has arrived.
  return !contacts.Received() && contactsRequestedAt && Now() - *contactsRequestedAt > ContactsSeconds;
}

// ---- The talk

void FriendsWindow::OpenTalk(std::string name) {
  // ResetView clears the partner too, so the new one must be set after it.
  ResetView();
  partner = std::move(name);
}

Task<> FriendsWindow::SendTalk() {
  if (!Online() || IsBlank(talkText)) co_return;
  // Clear the text at once: a second press would send it again.
  const std::string recipient = partner, text = std::exchange(talkText, "");
  ++changes;
  try {
    co_await SendFriendMessage(recipient, text);
  } catch (...) {
    // Gives the text back only if the same talk is open and nothing new was typed during the
    // await; otherwise it would land in another talk or replace newer text.
    if (partner == recipient && talkText.empty()) talkText = text;
    throw;
  }
}

Task<> FriendsWindow::SendFriendMessage(std::string recipient, std::string message) {
  ExpectReply();
  co_await AsyncAction(
      [this, recipient, message] { return senders::SendFriendMessage(Session(), recipient, message); })();
  // Reached only if the send did not throw, so a failed message leaves no line in the chat.
  Stores().chat.Append({.objectId = Stores().world.PlayerId(),
                        .channel = ChatChannel::Whisper,
                        .name = "->" + recipient,
                        .text = std::string(Trim(message)),
                        .playerSpeaker = true});
}

void FriendsWindow::MessageReceived(const FriendMessage& message) {
  // Here the sender field names the player who does not accept messages. The chat always gets the
  // line, the notice only while this window is open.
  if (message.failure > 0) {
    const std::string text = L::F("{0} не принимает ваши сообщения", message.sender);
    Stores().chat.Append({.channel = ChatChannel::System, .text = text});
    if (slot.Window() == GameWindowKind::Friends) Say(text);
    return;
  }
  // A sender who is not in the friends list gets object id 0.
  const Friend* sender = FindFriend(message.sender);
  const Snapshot<ChatMessage> line = Stores().chat.Append({.objectId = sender ? sender->id : 0,
                                                           .channel = ChatChannel::Whisper,
                                                           .name = message.sender,
                                                           .text = message.text,
                                                           .playerSpeaker = true});
  ChatSounds::Observe(*line, Stores().world.PlayerId(), 0);
}

// ---- The view's state

void FriendsWindow::ResetView() {
  // Leaves the operation and its target alone: closing the window does not cancel a request that
  // is on its way.
  removing.clear();
  partner.clear();
  talkText.clear();
  asked = false;
  ++changes;
}

void FriendsWindow::Dismiss() {
  // When an invitation covers a talk, the first dismissal only uncovers the talk and the next one
  // closes the window.
  if (partner.empty() || !asked) return slot.Close();
  asked = false;
}

void FriendsWindow::Reset() {
  blockList.Reset();
  contacts.Reset();
  ResetView();
  // Ends any operation and empties the notice. The times below go back to 0 so that no message is
  // taken as an answer to a request made before the reset.
  Finish("");
  sending = false;
  tab = Tab::Friends;
  for (std::string* typed : {&friendName, &blockName, &contactName}) typed->clear();
  blockRequested = false;
  contactsRequestedAt.reset();
  replyUntil = explainedUntil = 0;
}

}  // namespace orvessa
