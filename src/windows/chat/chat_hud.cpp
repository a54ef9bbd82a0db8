/*
 * Puts the chat on the HUD: tabs, the log of the selected tab, and a field to write in. BuildHud
 * may run again, so the line being written, the unread counts and the scroll places live in
 * ChatHud, and new elements are filled from them. Observe keeps the selection, the counts, the
 * dictation and the send button up to date between builds. A line goes from `hudText` through
 * Typed, which works out its channel, and SendHudChat to ChatLines, which the dictation shares
 * only by way of `hudText`.
 */
#include "windows/chat/chat_hud.h"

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

// The dictation keeps a reference to `hudText`, which is therefore declared before it in the class
// and destroyed after it.
ChatHud::ChatHud(WindowSlot& slot, ChatLines& lines, Device& device)
    : WindowFeature(slot), lines(lines), dictation(device, slot.client.clock, hudText) {
  locationAsked = lines.LocationAsked.Subscribe([this] {
    // Forgets an earlier scroll place before the tab opens, since the answer is about to arrive
    // there.
    viewports[SystemTab] = {};
    if (!splitSystem) Select(SystemTab);
  });
}

bool ChatHud::HasTab(int index) const {
  if (splitSystem && index == SystemTab) return false;
  // The selected tab counts even when its channel is no longer available; Observe decides when to
  // leave it. For the selected tab, HasTab is thus false only if the system's lines have been
  // split off.
  return index == unread.Selected() || ChatChannelAvailable(Stores(), HudChatTabs[index].type);
}

void ChatHud::HudKey(ViewKey& key) const {
  // Tabs are created only in BuildTabs, so a change in which of them exist has to change the key.
  for (int i = 0; i < HudChatTabCount; ++i) key.Add(HasTab(i));
  key.Add(splitSystem);
}

void ChatHud::Observe() {
  const bool visible = panel && panel->IsVisible();
  unread.Observe(Stores().chat, Stores().world.PlayerId(), visible);
  // The tab of a party or clan that has ended stays while the player writes there: on another tab, the line would go to
  // others.
  const int tab = unread.Selected();
  const bool writes = !hudText.empty() || dictation.Active() || (input && input->HasFocus());
  if (!HasTab(tab) || (!writes && lines.HasEnded(HudChatTabs[tab].type))) Select(0);
  // A hidden panel skips the rest. The counts and the send button compare with what they showed
  // last, so they catch up once it is visible.
  if (!visible) return dictation.Cancel();
  dictation.PollDictation();
  RefreshHudTabCounts();
  sendKey.Add(hudText, unread.Selected(), ChatTabMask(Stores()), lines.Sending(), dictation.Active());
  // The line is parsed again only when the key has changed. A button built anew needs no reset of
  // `sendKeyShown`, since BuildInput gives it the current state.
  if (const std::int64_t key = sendKey.Finish(); std::exchange(sendKeyShown, key) != key)
    send->SetEnabled(HudChatReady());
}

void ChatHud::Reset() {
  // Ends the dictation even when reconnecting; only the line, the unread counts and the scroll
  // places survive that.
  dictation.Cancel();
  if (slot.client.reconnecting) return;  // the player goes on with his line
  hudText.clear();
  unread = {};
  viewports = {};
}

void ChatHud::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent) {
  if (!HasTab(unread.Selected())) unread.SwitchHudChannel(0);
  if (splitSystem)
    AddLog(GlassBlock(hud, "hud-system-log", "chat-system-log"), SystemTab)->AddClass("chat-system-lines");
  panel = GlassBlock(hud, "hud-chat", "chat");
  // The old log belongs to the previous panel. Without this, ShowSelectedTab would take its place
  // from there instead of adding the new log behind the tabs.
  log = {};
  BuildTabs(ToolkitUI::Box(panel, "row chat-tabs"));
  ShowSelectedTab();
  BuildInput(ToolkitUI::Box(panel, "row chat-input"));
}

void ChatHud::BuildTabs(ToolkitUI::Parent row) {
  // Tabs that are left out keep a null button, which ShowSelectedTab and RefreshHudTabCounts check
  // for.
  tabs = {};
  for (int i = 0; i < HudChatTabCount; ++i) {
    if (!HasTab(i)) continue;
    const Ref<ui::Button> button =
        ToolkitUI::HudButton(row, "", [this, i] { Select(i); },
                             {.name = Concat("hud-chat-tab-", HudChatTabs[i].type), .classes = "chat-tab"});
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
  // The log writes its scroll place into `viewports[tab]`, so a log built later for the same tab
  // continues there.
  const Ref<ChatLog> view = parent->Add<ChatLog>(slot, viewports[tab], std::move(options));
  view->AddClass("chat-lines");
  return view;
}

void ChatHud::Select(int tab) {
  unread.SwitchHudChannel(tab);
  // Before the first build only the choice is noted; BuildHud shows it.
  if (panel) ShowSelectedTab();
}

void ChatHud::ShowSelectedTab() {
  for (int i = 0; i < HudChatTabCount; ++i) {
    if (tabs[i].button) tabs[i].button->ToggleClass("selected", i == unread.Selected());
  }
  // A new log is appended at the end, behind the input row, and has to move to the index of the
  // old one. On the first call the panel's count is already the index it will get.
  const int place = log ? log->Index() : panel->Count();
  if (log) log->Remove();
  log = AddLog(panel, unread.Selected());
  log->MoveTo(place);
  RefreshHudTabCounts();
}

void ChatHud::RefreshHudTabCounts() {
  for (int i = 0; i < HudChatTabCount; ++i) {
    // Compares the limited count, so going from 120 to 130 unread leaves "+99" untouched.
    const int count = std::min(unread.Shown(i), MaximumUnreadShown);
    if (!tabs[i].button || std::exchange(tabs[i].shown, count) == count) continue;
    tabs[i].count->SetText(count > 0 ? Concat('+', count) : "");
    tabs[i].button->ToggleClass("chat-tab-unread", count > 0);
  }
}

void ChatHud::BuildInput(ToolkitUI::Parent row) {
  slot.toolkit.Button(row, "", [this] { slot.Open(GameWindowKind::Chat); },
                      {.name = "hud-chat-open", .classes = "chat-open", .glyph = "chat", .hint = L::T("Открыть чат")});
  // Starts with `hudText`, so a half-written line survives a rebuild.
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

// During a dictation the field shows more than its text, so nothing can be sent.
bool ChatHud::HudChatReady() const {
  const OutgoingChat line = Typed();
  return !dictation.Active() && line.IsComplete() && lines.CanSay(line.channel);
}

Task<> ChatHud::SendHudChat() {
  // The keyboard's submit comes here without regard to the state of the send button, so this has
  // to check again.
  if (!HudChatReady()) co_return;
  // The player can go on typing during the wait. The copy tells whether the field still holds the
  // line that was sent; after a failure the line stays for another try.
  const std::string typed = hudText;
  if (const auto failure = co_await lines.SayWithOverhead(Typed())) co_return lines.Tell(*failure);
  if (hudText != typed) co_return;  // the player has begun the next line
  hudText.clear();
  if (input) input->SetSilently("");
  CloseChatKeyboard();
}

void ChatHud::BeginWhisper(std::string_view name) {
  name = WithoutArrow(name);
  const WorldEntity* player = Stores().world.Player();
  if (name.empty() || (player && EqualsNoCase(name, player->name))) return;
  // Has to come before the new text: ending a dictation writes the old `hudText` into the field
  // and enables it.
  dictation.Cancel();
  // Replaces what was typed. For Anna the field holds "Anna and a space after the opening quote,
  // with the caret behind it. Without a field, the text waits for BuildInput.
  hudText = Concat('"', name, ' ');
  if (!input) return;
  input->SetSilently(hudText);
  input->Focus();
  input->Select(int(hudText.size()), int(hudText.size()));
}

void ChatHud::CloseChatKeyboard() const {
  // Leaves the keyboard alone while it serves another field.
  if (input && input->HasFocus()) ToolkitKeyboardSubmit::Close(input);
}

}  // namespace orvessa
