#include "windows/chat/chat_hud.h"

#include "ui/presses/presses.h"
#include "ui/toolkit/interrupted_typing.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"

namespace orvessa {
namespace {

constexpr std::size_t HudChatRows = 40;
constexpr int MaximumUnreadShown = 99, SystemTab = HudChatTabCount - 1;

Ref<Element> GlassBlock(ToolkitUI::Parent hud, std::string_view name, std::string_view classes) {
  const Ref<Element> block = ToolkitUI::Box(hud, Concat(classes, " glass"));
  block->SetName(name);
  ToolkitDecoration::Surface(block, "ornate");
  return block;
}

}  // namespace

ChatHud::ChatHud(WindowSlot& slot, ChatLines& lines, ChatWindow& window, Device& device)
    : WindowFeature(slot), lines(lines), window(window), dictation(device, slot.client.clock, hudText) {
  locationAsked = lines.LocationAsked.Subscribe([this] {
    viewports[SystemTab] = {};
    if (!splitSystem) TurnTo(SystemTab);
  });
}

bool ChatHud::HasTab(int index) const {
  if (splitSystem && index == SystemTab) return false;
  return index == unread.Selected() || IsAwaited(index) || ChatChannelAvailable(Stores(), HudChatTabs[index].type);
}

void ChatHud::HudKey(ViewKey& key) const {
  for (int i = 0; i < HudChatTabCount; ++i) key.Add(HasTab(i));
  key.Add(splitSystem);
}

void ChatHud::Observe() {
  const bool visible = panel && panel->IsVisible();
  unread.Observe(Stores().chat, Stores().world.PlayerId(), visible);
  // While the player types, no other line may appear before his words.
  if ((!input || !input->HasFocus()) && TakeBackLine() && input)
    RestartReading(send);  // a second tap on it was meant for the whisper
  // A tab on which the player writes stays when its party or clan ends: on another tab, the line would go to others.
  const bool writing = !hudText.empty() || dictation.Active() || (input && input->HasFocus());
  if (!HasTab(unread.Selected()) || (!writing && lines.HasEnded(HudChatTabs[unread.Selected()].type))) Select(0);
  if (!visible) return dictation.Cancel();
  dictation.PollDictation();
  RefreshHudTabCounts();
  sendKey.Add(hudText, unread.Selected(), lines.Sending(), dictation.Active());
  if (const std::int64_t key = sendKey.Finish(); std::exchange(sendKeyShown, key) != key) {
    send->SetEnabled(HudChatReady());
    ShowAddress();
  }
}

void ChatHud::Reset() {
  dictation.Cancel();
  const int tab = unread.Selected();
  unread = {};
  viewports = {};
  if (slot.client.reconnecting || !hudText.empty()) unread.SwitchHudChannel(tab);  // the player goes on there
}

void ChatHud::OtherCharacter() {
  PutLineAside();
  waiting.clear();
  Select(0);
}

void ChatHud::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent) {
  if (!HasTab(unread.Selected())) unread.SwitchHudChannel(0);
  if (splitSystem)
    AddLog(GlassBlock(hud, "hud-system-log", "chat-system-log"), SystemTab)->AddClass("chat-system-lines");
  panel = GlassBlock(hud, "hud-chat", "chat");
  log = {};
  BuildTabs(ToolkitUI::Box(panel, "row chat-tabs"));
  ShowSelectedTab();
  BuildInput(ToolkitUI::Box(panel, "row chat-input"));
}

void ChatHud::BuildTabs(ToolkitUI::Parent row) {
  tabs = {};
  for (int i = 0; i < HudChatTabCount; ++i) {
    if (!HasTab(i)) continue;
    const Ref<ui::Button> button =
        ToolkitUI::HudButton(row, "", [this, i] { TurnTo(i); },
                             {.name = Concat("hud-chat-tab-", HudChatTabs[i].type), .classes = "chat-tab"});
    TypeOnAfterPress(button);
    button->RemoveClass("dialog-action");
    button->ToggleClass("chat-tab-party", HudChatTabs[i].type == ChatChannel::Party);
    ToolkitUI::Ignored(ToolkitUI::Text(button, L::T(HudChatTabs[i].title), "chat-tab-title"));
    tabs[i] = {button, ToolkitUI::Ignored(ToolkitUI::Text(button, "", "chat-tab-count"))};
  }
}

Ref<ChatLog> ChatHud::AddLog(ToolkitUI::Parent parent, int tab) {
  ChatLogOptions options{.type = HudChatTabs[tab].type,
                         .rows = HudChatRows,
                         .firstUnread = [this, tab] { return unread.Marker(tab); },
                         .chooseName = [this](std::string name) { BeginWhisper(name); }};
  if (demoLines) options.demoLines = demoLines(options.type);
  const Ref<ChatLog> view = parent->Add<ChatLog>(slot, viewports[tab], std::move(options));
  view->AddClass("chat-lines");
  return view;
}

void ChatHud::TurnTo(int tab) {
  dictation.Cancel();
  if (tab != unread.Selected()) PutLineAside();
  Select(tab);
}

void ChatHud::Select(int tab) {
  unread.SwitchHudChannel(tab);
  if (panel) ShowSelectedTab();
  TakeBackLine();
}

void ChatHud::ShowSelectedTab() {
  for (int i = 0; i < HudChatTabCount; ++i) {
    if (tabs[i].button) tabs[i].button->ToggleClass("selected", i == unread.Selected());
  }
  const int place = log ? log->Index() : panel->Count();
  if (log) log->Remove();
  log = AddLog(panel, unread.Selected());
  log->MoveTo(place);
  RefreshHudTabCounts();
}

void ChatHud::RefreshHudTabCounts() {
  for (int i = 0; i < HudChatTabCount; ++i) {
    const int count = std::min(unread.Shown(i), MaximumUnreadShown);
    if (!tabs[i].button || std::exchange(tabs[i].shown, count) == count) continue;
    tabs[i].count->SetText(count > 0 ? Concat('+', count) : "");
    tabs[i].button->ToggleClass("chat-tab-unread", count > 0);
  }
}

void ChatHud::BuildInput(ToolkitUI::Parent row) {
  const auto open = [this] {
    window.Follow(HudChatTabs[unread.Selected()].type);
    slot.Open(GameWindowKind::Chat);
  };
  slot.toolkit.Button(row, "", open,
                      {.name = "hud-chat-open", .classes = "chat-open", .glyph = "chat", .hint = L::T("Открыть чат")});
  address = ToolkitUI::HudButton(row, "", [this] { TurnTo(NextTab()); },
                                 {.name = "hud-chat-address", .classes = "chat-address"});
  TypeOnAfterPress(address);
  ShowAddress();
  input = ToolkitUI::Field(row, "", hudText, [this](const std::string& typed) { hudText = typed; },
                           {.name = "hud-chat-input",
                            .classes = "grow",
                            .maxLength = ChatRequests::MaximumTextLength,
                            .placeholder = L::T("Сообщение")});
  ToolkitKeyboardSubmit::Bind(input, [this] { SendHudChat().Detach(); });
  dictation.BuildDictationButton(row, input);
  send = ToolkitUI::HudButton(row, "", [this] { SendHudChat().Detach(); },
                              {.name = "hud-chat-send",
                               .classes = "chat-send",
                               .enabled = HudChatReady(),
                               .glyph = "send",
                               .hint = L::T("Отправить сообщение")});
}

void ChatHud::ShowAddress() {
  const ChatTab& tab = HudChatTabs[unread.Selected()];
  const OutgoingChat line = Typed();
  const bool whispers = line.channel == ChatChannel::Whisper && !line.recipient.empty();
  address->SetText(whispers ? line.recipient : L::T(tab.title));
  address->ToggleClass("chat-address-whisper", whispers);  // the field may show only the end of a long line
}

int ChatHud::NextTab() const {
  int tab = unread.Selected();
  do tab = (tab + 1) % HudChatTabCount;
  while (!HasTab(tab));
  return tab;
}

// During a dictation the field shows more than its text, so nothing can be sent.
bool ChatHud::HudChatReady() const { return !dictation.Active() && Typed().IsComplete() && lines.CanSay(); }

Task<> ChatHud::SendHudChat() {
  if (const OutgoingChat line = Typed(); line.channel == ChatChannel::System && !IsBlank(line.message))
    co_return lines.Tell(L::T("На вкладке «Система» нельзя писать."));
  if (!HudChatReady()) co_return;
  const BegunLine line{unread.Selected(), hudText};
  if (const auto failure = co_await lines.SayWithOverhead(Typed())) co_return lines.Tell(*failure);
  viewports[unread.Selected()] = {};  // the player's own line is the newest one
  std::erase(waiting, line);          // the player may have left it for another line meanwhile
  if (hudText == line.text) {
    hudText.clear();
    if (input) input->SetSilently("");
  }
  if (hudText.empty()) CloseChatKeyboard();
}

void ChatHud::BeginWhisper(std::string_view name) {
  name = WithoutArrow(name);
  const WorldEntity* player = Stores().world.Player();
  if (name.empty() || (player && EqualsNoCase(name, player->name))) return;
  dictation.Cancel();
  const OutgoingChat line = Typed();
  const bool his = EqualsNoCase(line.recipient, name);
  if (IsBlank(line.message)) hudText.clear();  // at most another name, which this one replaces
  if (!his) PutLineAside();
  hudText = Concat('"', name, ' ', his ? line.message : "");
  const auto begun =
      std::ranges::find_if(waiting, [&](const BegunLine& each) { return EqualsNoCase(Parsed(each).recipient, name); });
  if (!his && begun != waiting.end()) {
    hudText = std::move(begun->text);
    waiting.erase(begun);
  }
  if (!input) return;
  input->SetSilently(hudText);
  input->Focus();
  input->Select(int(hudText.size()), int(hudText.size()));
}

void ChatHud::PutLineAside() {
  if (!IsBlank(hudText)) waiting.insert(waiting.begin(), {unread.Selected(), hudText});
  hudText.clear();
  if (input) input->SetSilently("");
}

bool ChatHud::TakeBackLine() {
  if (!hudText.empty()) return false;
  const auto line = std::ranges::find(waiting, unread.Selected(), &BegunLine::tab);
  if (line == waiting.end()) return false;
  hudText = std::move(line->text);
  waiting.erase(line);
  if (input) input->SetSilently(hudText);
  return true;
}

void ChatHud::CloseChatKeyboard() const {
  if (input && input->HasFocus()) ToolkitKeyboardSubmit::Close(input);
}

}  // namespace orvessa
