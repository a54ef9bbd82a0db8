#include "windows/chat/chat_window.h"

#include "engine/device/device.h"
#include "engine/engine.h"
#include "ui/toolkit/interrupted_typing.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"

namespace orvessa {
namespace {

constexpr ChatTab Filters[] = {{L::N("Все"), AllChat},
                               {L::N("Общий"), ChatChannel::Say},
                               {L::N("Личные"), ChatChannel::Whisper},
                               {L::N("Клан"), ChatChannel::Clan},
                               {L::N("Мир"), ChatChannel::World},
                               {L::N("Система"), ChatChannel::System}};
constexpr ChatTab Channels[] = {{L::N("Общий"), ChatChannel::Say},    {L::N("Личный"), ChatChannel::Whisper},
                                {L::N("Группа"), ChatChannel::Party}, {L::N("Клан"), ChatChannel::Clan},
                                {L::N("Торг"), ChatChannel::Trade},   {L::N("Альянс"), ChatChannel::Alliance},
                                {L::N("Мир"), ChatChannel::World}};

bool HaveOneAddress(const OutgoingChat& a, const OutgoingChat& b) {
  return a.channel == b.channel && (a.channel != ChatChannel::Whisper || EqualsNoCase(a.recipient, b.recipient));
}

}  // namespace

ChatWindow::ChatWindow(WindowSlot& slot, ChatLines& lines) : GameWindow(slot), lines(lines) {
  locationAsked = lines.LocationAsked.Subscribe([this] {
    filter = ChatChannel::System;
    viewports[filter] = {};
  });
}

void ChatWindow::OpenWhisper(std::string name) {
  WriteTo(ChatChannel::Whisper, std::move(name));
  slot.Show(GameWindowKind::Chat);
}

void ChatWindow::WriteTo(std::int32_t newChannel, std::string name) {
  // A whisper that is still without a recipient is for the player who is chosen now.
  if (channel == ChatChannel::Whisper && recipient.empty() && !IsBlank(text)) recipient = name;
  OutgoingChat before{std::exchange(channel, newChannel), std::exchange(recipient, std::move(name)), text};
  if (HaveOneAddress(before, {channel, recipient, ""})) return;
  if (!IsBlank(text)) drafts.push_back(std::move(before));
  text.clear();
  TakeDraft();
  if (input) input->SetSilently(text);  // moves the caret, which stays at its place in the rebuilt window
}

void ChatWindow::Follow(std::int32_t type) {
  const bool isGroup = type == ChatChannel::Party || type == ChatChannel::Clan;
  const bool isSmaller = type == ChatChannel::Whisper || (isGroup && channel != ChatChannel::Whisper);
  if (isSmaller && IsBlank(text)) WriteTo(type, recipient);
}

void ChatWindow::TakeDraft() {
  const OutgoingChat address{channel, recipient, ""};
  const auto draft = std::ranges::find_if(drafts, [&](const auto& line) { return HaveOneAddress(line, address); });
  if (draft == drafts.end()) return;
  text = std::move(draft->message);
  drafts.erase(draft);
}

void ChatWindow::Observe() {
  // The channel on which the player writes stays when its party or clan ends: on another one, the line would go to
  // others.
  const bool writing = !text.empty() || (input && input->HasFocus());
  if (!writing && lines.HasEnded(channel)) WriteTo(ChatChannel::Say, recipient);
  if (lines.HasEnded(filter)) filter = AllChat;
}

void ChatWindow::Reset() {
  if (!slot.client.reconnecting && text.empty()) LeaveEnded();  // otherwise the player goes on there
  // Views that are still on the screen hold references to their entries, so these are reset instead of erased.
  for (auto& [type, viewport] : viewports) viewport = {};
}

void ChatWindow::OtherCharacter() {
  text.clear();
  recipient.clear();
  drafts.clear();
  LeaveEnded();
}

void ChatWindow::LeaveEnded() {
  if (!ChatChannelAvailable(Stores(), channel)) channel = ChatChannel::Say;
  if (!ChatChannelAvailable(Stores(), filter)) filter = AllChat;
}

WindowFrame ChatWindow::Frame() const {
  return {.title = L::T("Чат"), .sheet = "MobileInterface/Chat", .classes = "chat-window", .heightPercent = 100};
}

void ChatWindow::Build(const ToolkitWindow& window) {
  BuildTabs(window.header, Filters, filter, "chat-filter", [this](std::int32_t type) {
    filter = type;
    Follow(type);
  });
  window.header->Find<TabBar>()->MoveTo(1);
  const auto whisper = [this](std::string name) {
    WriteTo(ChatChannel::Whisper, std::move(name));
    slot.toolkit.invalidate();
  };
  const Ref<ChatLog> log =
      window.body->Add<ChatLog>(slot, viewports[filter], ChatLogOptions{.type = filter, .chooseName = whisper});
  log->AddClass("chat-history");
  TypeOnAfterPress(log);
  BuildTabs(window.body, Channels, channel, "chat-channel", [this](std::int32_t type) { WriteTo(type, recipient); });
  BuildInput(ToolkitUI::Box(window.body, "row chat-compose"));
}

void ChatWindow::BuildTabs(ToolkitUI::Parent parent, std::span<const ChatTab> tabs, std::int32_t chosen,
                           std::string_view name, std::function<void(std::int32_t type)> choose) {
  std::vector<std::int32_t> types;
  std::vector<std::string> titles;
  for (const ChatTab& tab : tabs) {
    const bool isAwaited = std::ranges::count(drafts, tab.type, &OutgoingChat::channel) > 0;
    if (tab.type != chosen && !isAwaited && !ChatChannelAvailable(Stores(), tab.type)) continue;
    types.push_back(tab.type);
    titles.push_back(L::T(tab.title));
  }
  const int active = int(std::ranges::find(types, chosen) - types.begin());
  const Ref<TabBar> bar = slot.toolkit.Tabs(
      parent, std::move(titles), active, [choose = std::move(choose), types](int index) { choose(types[index]); },
      Concat(name, "-tabs"));
  TypeOnAfterPress(bar);
  for (int i = 0; i < std::ssize(types); ++i) {
    bar->Header(i)->SetName(Concat(name, '-', types[i]));
    bar->Header(i)->ToggleClass("chat-tab-party", types[i] == ChatChannel::Party);
  }
}

void ChatWindow::BuildInput(ToolkitUI::Parent row) {
  if (channel == ChatChannel::Whisper) {
    const auto write = [this](const std::string& typed) {
      recipient = typed;
      ForgetNotice();  // it may have asked for this name
    };
    const Ref<TextField> name = ToolkitUI::Field(row, "", recipient, write,
                                                 {.name = "chat-recipient",
                                                  .classes = "chat-recipient",
                                                  .maxLength = ChatRequests::MaximumRecipientLength,
                                                  .placeholder = L::T("Кому")});
    name->On<FocusOut>([this] {
      if (!text.empty()) return;
      TakeDraft();
      input->SetSilently(text);
    });
  }
  const auto write = [this](const std::string& typed) {
    text = typed;
    ForgetNotice();  // it speaks of the line before
  };
  input = ToolkitUI::Field(row, "", text, write,
                           {.name = "chat-message",
                            .classes = "chat-message",
                            .maxLength = ChatRequests::MaximumTextLength,
                            .placeholder = L::T("Сообщение")});
  ToolkitKeyboardSubmit::Bind(input, [this] {
    slot.toolkit.Run([this] { return SendChat(); }, true).Detach();
    // The next line follows at once. A keyboard on the screen closes, so that the answers can be read.
    if (!Engine::Current().device.keyboard) input->Focus();
  });
  slot.toolkit.Request(row, L::T("Отправить"), [this] { return SendChat(); },
                       {.name = "chat-submit", .kind = ButtonKind::Primary, .enabled = !lines.Sending()});
}

Task<> ChatWindow::SendChat() {
  const std::string typed = text;
  const OutgoingChat draft{channel, recipient, typed};
  OutgoingChat line = ParseChatPrefix(typed, channel);
  // A prefix counts only if it leads to another channel.
  if (line.channel == channel) line = {channel, recipient, std::string(Trim(typed))};
  if (IsBlank(line.message) || !lines.CanSay()) co_return;
  // For a whisper, the server reports in the chat whether the recipient was found.
  const std::string success = line.channel == ChatChannel::Whisper ? "" : L::T("Сообщение отправлено");
  const auto failure = co_await lines.SayWithOverhead(std::move(line));
  if (!failure) viewports[filter] = {};  // the player's own line is the newest one
  // The player may have turned to somebody else meanwhile, or have begun the next line.
  if (!failure && std::erase(drafts, draft) == 0 && text.starts_with(typed)) text.erase(0, typed.size());
  if (slot.Window() == GameWindowKind::Chat) slot.notice = failure.value_or(success);
}

}  // namespace orvessa
