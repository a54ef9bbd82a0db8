/*
 * Shows the chat history under a filter and sends what the player types on a separately chosen
 * channel. Filter, channel, text and recipient are members, so they outlast each rebuild, and the
 * controls write straight into them. A tap on a name in the history and OpenWhisper both go
 * through WriteTo. The button and the keyboard both end in SendChat.
 */
#include "windows/chat/chat_window.h"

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

}  // namespace

ChatWindow::ChatWindow(WindowSlot& slot, ChatLines& lines) : GameWindow(slot), lines(lines) {
  locationAsked = lines.LocationAsked.Subscribe([this] {
    // The system's view starts with a fresh viewport, whose default is to follow, so it opens at
    // the newest line wherever the player had been reading.
    filter = ChatChannel::System;
    viewports[filter] = {};
  });
}

void ChatWindow::OpenWhisper(std::string name) {
  WriteTo(std::move(name));
  slot.Show(GameWindowKind::Chat);
}

void ChatWindow::WriteTo(std::string name) {
  channel = ChatChannel::Whisper;
  recipient = std::move(name);
}

void ChatWindow::Observe() {
  // As on the HUD, the channel of an ended party or clan stays while the player writes there.
  const bool writes = !text.empty() || (input && input->HasFocus());
  // Only the input channel is protected while the player writes. The filter below falls back to
  // all lines at once, since no typed text depends on it.
  if (!writes && lines.HasEnded(channel)) channel = ChatChannel::Say;
  if (lines.HasEnded(filter)) filter = AllChat;
}

void ChatWindow::Reset() {
  if (slot.client.reconnecting) return;  // the player goes on with his line
  text.clear();
  recipient.clear();
  // Views that are still on the screen hold references to their entries, so these are reset instead of erased.
  for (auto& [type, viewport] : viewports) viewport = {};
}

WindowFrame ChatWindow::Frame() const {
  return {.title = L::T("Чат"), .sheet = "MobileInterface/Chat", .classes = "chat-window", .heightPercent = 100};
}

void ChatWindow::Build(const ToolkitWindow& window) {
  BuildTabs(window.header, Filters, filter, "chat-filter");
  window.header->Find<TabBar>()->MoveTo(1);
  const auto whisper = [this](std::string name) {
    WriteTo(std::move(name));
    // Key contains the channel but not the recipient. If a whisper is already chosen, a tap on
    // another name leaves the key as it was, so the rebuild has to be requested here.
    slot.toolkit.invalidate();
  };
  // The log keeps a reference to this viewport. Entries of a std::map stay in place when others
  // are added, so a later filter does not invalidate it.
  window.body->Add<ChatLog>(slot, viewports[filter], ChatLogOptions{.type = filter, .chooseName = whisper})
      ->AddClass("chat-history");
  BuildTabs(window.body, Channels, channel, "chat-channel");
  BuildInput(ToolkitUI::Box(window.body, "row chat-compose"));
}

void ChatWindow::BuildTabs(ToolkitUI::Parent parent, std::span<const ChatTab> tabs, std::int32_t& chosen,
                           std::string_view name) {
  std::vector<std::int32_t> types;
  std::vector<std::string> titles;
  for (const ChatTab& tab : tabs) {
    // The chosen tab is kept even if its channel is not available, so that the search for the
    // active index below finds it.
    if (tab.type != chosen && !ChatChannelAvailable(Stores(), tab.type)) continue;
    types.push_back(tab.type);
    titles.push_back(L::T(tab.title));
  }
  const int active = int(std::ranges::find(types, chosen) - types.begin());
  // The index counts the tabs shown, not those in the table. Without a party, index 2 of the
  // channels is the clan if there is one, so the callback looks the type up in its own copy of the
  // filtered list.
  const Ref<TabBar> bar = slot.toolkit.Tabs(
      parent, std::move(titles), active, [&chosen, types](int index) { chosen = types[index]; }, Concat(name, "-tabs"));
  for (int i = 0; i < std::ssize(types); ++i) {
    bar->Header(i)->SetName(Concat(name, '-', types[i]));
    bar->Header(i)->ToggleClass("chat-tab-party", types[i] == ChatChannel::Party);
  }
}

void ChatWindow::BuildInput(ToolkitUI::Parent row) {
  if (channel == ChatChannel::Whisper) {
    ToolkitUI::Field(row, "", recipient, [this](const std::string& typed) { recipient = typed; },
                     {.name = "chat-recipient",
                      .classes = "chat-recipient",
                      .maxLength = ChatRequests::MaximumRecipientLength,
                      .placeholder = L::T("Кому")});
  }
  input = ToolkitUI::Field(row, "", text, [this](const std::string& typed) { text = typed; },
                           {.name = "chat-message",
                            .classes = "chat-message",
                            .maxLength = ChatRequests::MaximumTextLength,
                            .placeholder = L::T("Сообщение")});
  ToolkitKeyboardSubmit::Bind(input, [this] { slot.toolkit.Run([this] { return SendChat(); }, true).Detach(); });
  slot.toolkit.Request(row, L::T("Отправить"), [this] { return SendChat(); },
                       {.name = "chat-submit", .kind = ButtonKind::Primary, .enabled = lines.CanSay(channel)});
}

Task<> ChatWindow::SendChat() {
  // The player can go on typing while the message is being sent. This copy is what gets sent, and
  // the field is cleared afterwards only if it still holds the same text.
  const std::string typed = text;
  // On the alliance's channel, $5 each is sent whole, because the prefix leads nowhere new. On the
  // general channel, "Anna without a message is incomplete and is sent as typed.
  OutgoingChat line = ParseChatPrefix(typed, channel);
  // A prefix counts only if it leads to another channel.
  if (line.channel == channel || !line.IsComplete()) line = {channel, recipient, std::string(Trim(typed))};
  // The button's state was worked out for the selected channel, but a prefix may have led to
  // another, and the keyboard does not go through the button. So the final channel is checked
  // here.
  if (IsBlank(line.message) || !lines.CanSay(line.channel)) co_return;
  const auto failure = co_await lines.SayWithOverhead(std::move(line));
  if (!failure && text == typed) text.clear();
  // The slot may show another window by the time the answer arrives, and the notice must not
  // appear there.
  if (slot.Window() == GameWindowKind::Chat) slot.notice = failure.value_or(L::T("Сообщение отправлено"));
}

}  // namespace orvessa
