/*
 * Builds the friends window: three tabs with friends, blocked players and contacts, or a private
 * talk that takes their place. Key lists the state the view depends on, and Build creates the
 * elements from that state. Handlers do not edit the rows; they start a request or change a field
 * and raise `changes`. Text being typed lives in members of the window, so it is there again after
 * a rebuild. The talk is the exception: it refreshes its own lines on a timer.
 */
#include <algorithm>

#include "community/friends/friends_window.h"
#include "data/tables/class_name_catalog.h"
#include "engine/ui/subject.h"
#include "state/friends/relation_requests.h"
#include "state/friends/social_store.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "windows/chat/chat_window.h"
#include "windows/frame/social_records.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

constexpr double TalkSeconds = 0.3, ContactsCheckSeconds = 5.1;
// Lines written by the player carry this prefix before the partner's name, in the place where
// received lines have the speaker.
constexpr std::string_view OwnLine = "->";

std::string Counted(const char* title, const char* counted, std::size_t count) {
  // An empty list shows the bare title, so a tab reads "Друзья" and, with three entries, "Друзья ·
  // 3".
  return count > 0 ? L::F(counted, count) : L::T(title);
}

// Kind and enabled state keep their defaults here; callers that need others change the returned
// options or the finished button.
ButtonOptions Icon(std::string name, std::string glyph, std::string hint) {
  return {.name = std::move(name), .classes = "commerce-add friends-icon", .glyph = std::move(glyph), .hint = hint};
}

bool IsBetween(const ChatMessage& line, std::string_view partner) {
  const std::string_view speaker = line.name;
  // Both directions of a talk have to match: "->Anna" and "Anna" belong to the partner "anna", as
  // case is ignored. Lines without a player as speaker are left out.
  return line.channel == ChatChannel::Whisper && line.playerSpeaker && !speaker.empty() &&
         EqualsNoCase(speaker.starts_with(OwnLine) ? speaker.substr(OwnLine.size()) : speaker, partner);
}

void ShowTalk(const Ref<ScrollView>& view, const ChatStore& chat, std::string_view partner) {
  // The lines are built anew each time, so calling this again does not double them.
  view->Content()->Clear();
  for (const Snapshot<ChatMessage>& line : chat.Messages()) {
    if (!IsBetween(*line, partner)) continue;
    const bool own = line->name.starts_with(OwnLine);
    ToolkitUI::Text(view, Concat(own ? L::T("Вы") : line->name, ": ", line->text), "friends-chat-line")
        ->ToggleClass("own", own);
  }
  // The placeholder also guarantees at least one child, which the call to Reveal below relies on.
  if (view->Count() == 0)
    ToolkitUI::Text(view, L::T("Сообщений пока нет. История хранится до выхода из игры."), "dim friends-chat-empty");
  view->Reveal(view->Child(view->Count() - 1));
}

}  // namespace

WindowFrame FriendsWindow::Frame() const {
  return {.title = L::T("Друзья"), .sheet = "MobileInterface/Social", .classes = "friends-window", .maxWidth = 640};
}

std::string FriendsWindow::Notice() const {
  // The server's message comes first, then the window's own notice, and the slot's notice only
  // when both are missing.
  if (serverMessage) return slot.messages.PlainMessageText(*serverMessage);
  if (!notice.empty()) return notice;
  return slot.notice;
}

void FriendsWindow::Key(ViewKey& key) const {
  // A value that Build shows has to be covered here, or its change stays unseen. Typed text is
  // left out on purpose of keeping the fields in place while typing, and the chat's revision is
  // left out because BuildTalk watches it.
  key.Add(Social().Revision(), records.friendsReceived, blockList.Revision(), contacts.Revision(), changes,
          operation.current, asked);
  // The text of a server message depends on the message labels as well, so their key counts while
  // one is shown.
  if (serverMessage) key.Add(MessageTexts::MessageLabelKey());
}

void FriendsWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("friends-body");
  // The button is added before the view is chosen, so it is present in the talk too.
  window.PutBeforeCross(slot.toolkit.Request(window.header, "",
                                             [this] { return slot.Run([this] { return RequestTab(); }); },
                                             {.name = "friends-refresh",
                                              .classes = "commerce-add",
                                              .enabled = !slot.Pending(),
                                              .glyph = "refresh",
                                              .hint = L::T("Обновить")}));
  // Returning here keeps the tabs from being built beneath the talk.
  if (!partner.empty() && !asked) return BuildTalk(window.body);
  // The titles follow the order of Tab, because the index is cast to Tab and back. A tab inserted
  // in only one of the two places would open the wrong list.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.body,
      {Counted(L::N("Друзья"), L::N("Друзья · {0}"), Social().Friends()->size()),
       Counted(L::N("Чёрный список"), L::N("Чёрный список · {0}"), blockList.Names().size()),
       Counted(L::N("Контакты"), L::N("Контакты · {0}"), contacts.Names().size())},
      int(tab), [this](int index) { SelectTab(Tab(index)); }, "friends-tabs");
  // The loop runs up to Contacts, which therefore has to stay the last value of Tab.
  for (int i = 0; i <= int(Tab::Contacts); ++i) tabs->Header(i)->SetName(Concat("friends-open-", i));
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "friends-scroll");
  list->SetName(Concat("friends-tab-", int(tab)));
  switch (tab) {
    case Tab::Friends: return BuildFriends(list);
    case Tab::Blocked: return BuildBlocked(list);
    case Tab::Contacts: return BuildContacts(list);
  }
}

// ---- Rows

Ref<Element> FriendsWindow::BuildRow(Parent list, const NameRow& row) {
  // The returned box is the empty right end of the row. The caller puts its own buttons there, so
  // the three lists can share this layout.
  const Ref<Element> line = ToolkitUI::Box(list, "row friends-row");
  line->ToggleClass("online", row.online);
  ToolkitUI::Ignored(ToolkitUI::Box(line, "friends-dot"))->ToggleClass("online", row.online);
  const Ref<Element> text = ToolkitUI::Box(line, "friends-info");
  ToolkitUI::Text(text, row.name, "friends-name");
  if (!row.detail.empty()) ToolkitUI::Text(text, row.detail, "friends-detail");
  return ToolkitUI::Box(line, "row friends-actions");
}

// Adds a name field with its button. The closures keep a reference to `row.text`, so it has to
// refer to a string that outlives this call, such as `friendName`.
void FriendsWindow::BuildAddRow(Parent list, AddRow row) {
  const Ref<Element> line = ToolkitUI::Box(list, "row friends-add");
  const auto allowed = [&text = row.text, allowed = std::move(row.allowed)] { return !IsBlank(text) && allowed(); };
  const auto typed = [&text = row.text, line, allowed](const std::string& now) {
    // The text is stored first because `allowed` reads it. The button is looked up in the line at
    // each change, since it does not exist yet when this closure is made.
    text = now;
    line->Find<ui::Button>()->SetEnabled(allowed());
  };
  const Ref<TextField> field = ToolkitUI::Field(
      line, "", row.text, typed,
      {.name = row.name, .classes = "friends-add-field", .maxLength = row.maxLength, .placeholder = row.placeholder});
  // The button and the keyboard share this action and the same condition, so a blank name is
  // refused on both ways. `add` reads the name when it runs, not when the row is built.
  const auto submit = [this, add = row.add] {
    Run(add).Detach();
    slot.toolkit.invalidate();
  };
  slot.toolkit.Button(line, row.button, submit,
                      {.name = row.name + "-submit",
                       .kind = ButtonKind::Primary,
                       .classes = "friends-text-action",
                       .enabled = allowed()});
  ToolkitKeyboardSubmit::Bind(field, submit, allowed);
}

// The detail grows with what is known: offline, online without a valid level, online with a level,
// and finally with the class name. A level below 1 counts as unknown, and a class without a name
// is left out.
std::string FriendsWindow::FriendDetail(const Friend& entry) {
  if (!entry.online) return L::T("Не в игре");
  if (entry.level < 1) return L::T("В игре");
  const std::string className = ClassNameCatalog::Name(entry.classId);
  return className.empty() ? L::F("В игре · ур. {0}", entry.level)
                           : L::F("В игре · ур. {0} · {1}", entry.level, className);
}

// ---- Friends

void FriendsWindow::BuildFriends(Parent list) {
  // Taken once for the buttons of this build. A changed operation alters the key, so the next
  // build takes it anew.
  const bool idle = !operation.Pending();
  if (const auto& inviter = Social().FriendInviter()) {
    const Ref<Element> row = ToolkitUI::Box(list, "row friends-invite");
    row->Add<ToolkitGlyph>("party")->AddClass("friends-invite-icon");
    const Ref<Element> text = ToolkitUI::Box(row, "friends-info");
    ToolkitUI::Text(text, *inviter, "friends-name");
    ToolkitUI::Text(text, L::T("Предлагает дружбу"), "friends-detail");
    SetSubject(row, *inviter);
    // The name is copied, so the answer goes to the player shown in this row even if the store has
    // another inviter by then.
    const auto answer = [this, inviter = *inviter](bool accepted) { return AnswerFriend(inviter, accepted); };
    slot.toolkit.Request(row, L::T("Отклонить"), [answer] { return answer(false); },
                         {.name = "friends-invite-reject",
                          .kind = ButtonKind::Weighty,
                          .classes = "friends-text-action",
                          .enabled = idle});
    slot.toolkit.Request(row, L::T("Принять"), [answer] { return answer(true); },
                         {.name = "friends-invite-accept",
                          .kind = ButtonKind::Primary,
                          .classes = "friends-text-action",
                          .enabled = idle});
  }
  BuildAddRow(list, {.name = "friends-add",
                     .placeholder = L::T("Имя персонажа"),
                     .button = L::T("Пригласить"),
                     .text = friendName,
                     .maxLength = MaximumPlayerNameLength,
                     .allowed = [this] { return !operation.Pending(); },
                     .add = [this] { return InviteFriend(friendName); }});
  // An empty list means two things: before the first answer it is still loading, and afterwards
  // there are no friends. The row for inviting stays usable in both cases.
  if (Social().Friends()->empty()) {
    if (!records.friendsReceived) {
      ToolkitUI::Loading(list);
    } else {
      ToolkitUI::EmptyState(list, L::T("Список друзей пуст"), "party",
                            L::T("Пригласи игрока по имени или через меню цели."));
    }
    return;
  }
  // Sorting pointers leaves the store's own order untouched. They serve this build only; the
  // handlers in BuildFriend keep copies of the name and the id.
  std::vector<const Friend*> friends;
  for (const auto& [id, entry] : *Social().Friends()) friends.push_back(&entry);
  std::ranges::stable_sort(friends, [](const Friend* a, const Friend* b) {
    // Online friends come first, then names in order without regard to case: an online "Zed"
    // stands before an offline "anna". Equal names keep their order from the store.
    return a->online != b->online ? a->online : CompareNoCase(a->name, b->name) < 0;
  });
  for (const Friend* entry : friends) BuildFriend(list, *entry);
}

void FriendsWindow::BuildFriend(Parent list, const Friend& entry) {
  const std::string& name = entry.name;
  const bool idle = !operation.Pending();
  const Ref<Element> actions = BuildRow(list, {name, FriendDetail(entry), entry.online});
  // The id makes the element names unique, for example "friends-write-7" and "friends-block-7" for
  // the friend with id 7.
  const auto named = [id = entry.id](std::string_view action) { return Concat("friends-", action, '-', id); };
  // The question replaces the usual buttons of this row. `removing` holds a single name, so at
  // most one friend is being asked about.
  if (removing == name) {
    // Away from the right end, where the question was opened.
    slot.toolkit.Request(
        actions, L::T("Удалить"), [this, name] { return RemoveFriend(name); },
        {.name = named("confirm"), .kind = ButtonKind::Danger, .classes = "friends-text-action", .enabled = idle});
    // The back key presses this button, so leaving the question that way keeps the friend.
    PressOnBack(slot.toolkit.Button(actions, L::T("Нет"), [this] { SelectTab(tab); },
                                    {.name = named("keep"), .classes = "friends-text-action"}));
    return;
  }
  slot.toolkit.Button(actions, "", [this, name] { OpenTalk(name); }, Icon(named("write"), "chat", L::T("Написать")));
  // The press asks for the opposite of what this row shows. The value is fixed at build time, so
  // the request matches the hint the player has read.
  const bool blocked = blockList.Contains(name);
  slot.toolkit
      .Request(
          actions, "", [this, name, blocked] { return SetBlocked(name, !blocked); },
          Icon(named("block"), "stop", blocked ? L::T("Убрать из чёрного списка") : L::T("В чёрный список")))
      ->ToggleClass("friends-icon-on", blocked);
  // Nothing is sent yet. Raising `changes` brings a new build, in which the row shows the
  // question.
  const auto ask = [this, name] {
    removing = name;
    ++changes;
  };
  slot.toolkit.Button(actions, "", ask, Icon(named("remove"), "close", L::T("Удалить из друзей")))->SetEnabled(idle);
}

// ---- The block list and the contacts

void FriendsWindow::BuildBlocked(Parent list) {
  // Blocking everybody is a setting of its own and does not touch the names listed below.
  settings_rows::SettingsToggle(
      list, {.title = L::T("Блокировать всех"),
             .name = "friends-block-all",
             .value = blockList.BlockingAll(),
             .changed = [this](bool on) { Run([this, on] { return SetBlockAll(on); }).Detach(); },
             .description = L::T("Не принимать личные сообщения, крики и торговый чат ни от кого")});
  BuildAddRow(list, {.name = "friends-block",
                     .placeholder = L::T("Имя персонажа"),
                     .button = L::T("Заблокировать"),
                     .text = blockName,
                     .maxLength = MaximumPlayerNameLength,
                     .allowed = [] { return true; },
                     .add = [this] { return SetBlocked(blockName, true); }});
  // Names is empty before the first answer too, so Received is asked first. The loop below then
  // simply has nothing to show.
  if (!blockList.Received()) {
    ToolkitUI::Loading(list);
  } else if (blockList.Names().empty()) {
    ToolkitUI::EmptyState(list, L::T("Чёрный список пуст"), "stop",
                          L::T("Сообщения игроков из этого списка до тебя не доходят."));
  }
  for (const std::string& name : blockList.Names())
    slot.toolkit.Request(
        BuildRow(list, {.name = name}), L::T("Разблокировать"), [this, name] { return SetBlocked(name, false); },
        {.name = "friends-unblock-" + name, .kind = ButtonKind::Weighty, .classes = "friends-text-action"});
}

void FriendsWindow::BuildContacts(Parent list) {
  BuildAddRow(list, {.name = "friends-contact",
                     .placeholder = L::T("Имя персонажа"),
                     .button = L::T("Добавить"),
                     .text = contactName,
                     .maxLength = RelationRequests::MaximumContactName,
                     .allowed = [this] { return contacts.Names().size() < ContactsStore::Capacity; },
                     .add = [this] { return AddContact(contactName); }});
  // An empty book has three causes: the server sent an empty list, it has not answered for too
  // long, or the answer may still come.
  if (contacts.Names().empty()) {
    if (contacts.Received()) {
      ToolkitUI::EmptyState(list, L::T("Контактов пока нет"), "mail",
                            L::T("Адресная книга для писем хранится на сервере."));
    } else if (ContactsUnanswered()) {
      ToolkitUI::EmptyState(list, L::T("Контакты недоступны"), "mail",
                            L::T("Сервер не прислал список: почта на нём может быть выключена."));
    } else {
      // When no answer comes, no store changes either. The timer raises `changes` itself, so that
      // a later build can ask ContactsUnanswered and replace the loading sign.
      ToolkitUI::Loading(list)->After(ContactsCheckSeconds, [this] { ++changes; });
    }
    return;
  }
  for (const std::string& name : contacts.Names()) {
    // Contacts carry no state of their own. A level and an online mark appear only when the same
    // name is among the friends.
    const Friend* known = FindFriend(name);
    const Ref<Element> actions = BuildRow(list, {name, known ? FriendDetail(*known) : "", known && known->online});
    // The closure keeps a bool and not the pointer, because the friend's entry may be gone when
    // the button is pressed. Friends open the talk in this window, others a whisper in the chat.
    const auto write = [this, name, isFriend = known != nullptr] {
      isFriend ? OpenTalk(name) : chat.OpenWhisper(name);
    };
    slot.toolkit.Button(actions, "", write, Icon("friends-contact-write-" + name, "chat", L::T("Написать")));
    ButtonOptions remove = Icon("friends-contact-delete-" + name, "close", L::T("Удалить из контактов"));
    remove.kind = ButtonKind::Weighty;
    slot.toolkit.Request(actions, "", [this, name] { return DeleteContact(name); }, remove);
  }
  ToolkitUI::Text(list, L::F("{0} из {1}", contacts.Names().size(), ContactsStore::Capacity), "dim friends-count");
}

// ---- The talk

void FriendsWindow::BuildTalk(Parent body) {
  const Friend* known = FindFriend(partner);
  const bool online = known && known->online;
  const Ref<Element> head = ToolkitUI::Box(body, "row friends-chat-head");
  // An empty partner stands for no talk, which leads Build back to the tabs.
  slot.toolkit.Button(head, "", [this] { OpenTalk(""); }, Icon("friends-chat-back", "back", L::T("К списку друзей")));
  ToolkitUI::Box(head, "friends-dot")->ToggleClass("online", online);
  const Ref<Element> text = ToolkitUI::Box(head, "friends-info");
  ToolkitUI::Text(text, partner, "friends-name");
  // A message can be typed to a friend who is offline as well; this line tells beforehand that it
  // will not arrive.
  ToolkitUI::Text(text,
                  online  ? L::T("В игре · сообщение увидит только он")
                  : known ? L::T("Не в игре · сообщение не дойдёт")
                          : L::T("Нет в списке друзей"),
                  "friends-detail");

  const Ref<ScrollView> lines = ToolkitUI::Scroll(body, "friends-chat-lines");
  lines->SetName("friends-chat-lines");
  const ChatStore& history = Stores().chat;
  ShowTalk(lines, history, partner);
  // The timer redraws the lines alone, so the input field below is not rebuilt when a message
  // arrives. `partner` is copied for the closure, while the chat store is held by reference and
  // has to outlive the view.
  lines->Every(TalkSeconds, [lines, &history, partner = partner, shown = history.Revision()]() mutable {
    // The exchange stores the current revision and returns the previous one. If 12 was shown and
    // the store is at 13, the lines are redrawn once, and the next tick compares 13 with 13.
    if (std::exchange(shown, history.Revision()) != history.Revision()) ShowTalk(lines, history, partner);
  });

  const Ref<Element> row = ToolkitUI::Box(body, "row friends-chat-input");
  // Being online is part of the condition here, and it is asked again at each keystroke and at
  // submission by keyboard.
  const auto ready = [this] { return Online() && !IsBlank(talkText); };
  const auto typed = [this, row, ready](const std::string& now) {
    // Stored before `ready` runs, which reads it. The member also fills the field again when the
    // talk is rebuilt.
    talkText = now;
    row->Find<ui::Button>()->SetEnabled(ready());
  };
  const Ref<TextField> field = ToolkitUI::Field(row, "", talkText, typed,
                                                {.name = "friends-chat-text",
                                                 .classes = "friends-add-field",
                                                 .maxLength = RelationRequests::MaximumFriendMessage,
                                                 .placeholder = L::T("Сообщение другу…")});
  // The text is not passed along: SendTalk runs as a method of the window, where `talkText` holds
  // what was typed.
  const auto send = [this] { Run([this] { return SendTalk(); }).Detach(); };
  slot.toolkit.Button(row, "", send, Icon("friends-chat-send", "send", L::T("Отправить")))->SetEnabled(ready());
  ToolkitKeyboardSubmit::Bind(field, send, ready);
}

}  // namespace orvessa
