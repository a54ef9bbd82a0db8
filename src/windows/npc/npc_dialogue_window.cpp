/*
 * Keeps the latest page from the server with the values of its inputs, and shows it in a window.
 * Apply stores a page and Build lays it out; a press then goes through SubmitDialogue and slot.Run
 * to SubmitNpcServiceDialogue, which sends it unless a taker claims it. The input, submit and
 * title callbacks hold their own page and compare it with `dialogue`, so those of a replaced or
 * closed page do nothing.
 */
#include "windows/npc/npc_dialogue_window.h"

#include <algorithm>

#include "data/labels/entity_names.h"
#include "protocol/localization.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"
#include "ui/presses/presses.h"
#include "windows/npc/npc_html_view.h"
#include "windows/npc/npc_info_window.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

constexpr double TitleSeconds = 0.25;
constexpr float UsualWidth = 620, LargeWidth = 860;

std::string CommandOf(ByteSpan request) {
  WireReader reader(request);
  return reader.C() == MessageRequestOpcode::Bypass ? reader.S(WireWriter::MaxStringLength) : "";
}

}  // namespace

bool NpcDialogueWindow::Apply(const WorldPacket& packet) {
  const int key = PacketKey(packet.bytes);
  if (key != MessageOpcode::NpcPage && key != MessageOpcode::QuestPage && key != MessageOpcode::PremiumPage)
    return false;
  Snapshot<NpcDialogue> page = NpcDialogue::Decode(packet.bytes);
  // Needs both the time and the word, so other pages that arrive meanwhile can still open.
  // Returning true without Show uses up the packet and leaves the current page as it is.
  if (Now() < silentAutoFarmUntil && FindNoCase(page->html, "autofarm") != std::string::npos) return true;
  if (npcInfo.ApplyNpcInfo(*page) || !page->hasVisibleContent) return true;
  slot.Show(GameWindowKind::Dialogue);
  // Stored after Show, because Leaving wipes the page and its inputs: a page stored earlier would
  // be lost if Show led there.
  dialogue = std::move(page);
  inputs = dialogue->initialInputs;
  unseen = true;
  return true;
}

// Does not end the wait for an answer, because the message may be about something else.
void NpcDialogueWindow::ServerMessage(const SystemMessage& message) {
  // Before the first action dialogueActionAt is minus infinity, so the difference is infinite and
  // the message is ignored.
  if (!dialogue || Now() - dialogueActionAt > DialogueReplySeconds) return;
  if (std::string text = slot.messages.PlainMessageText(message); !IsBlank(text)) slot.notice = std::move(text);
}

void NpcDialogueWindow::Teleported() { slot.Close(GameWindowKind::Dialogue); }

void NpcDialogueWindow::Leaving() {
  dialogue.reset();
  inputs.clear();
}

std::string NpcDialogueWindow::DialogueTitle() const {
  if (!dialogue) return "NPC";
  if (dialogue->isPremiumHtml) return L::T("Баффы");
  if (const WorldEntity* speaker = Stores().world.Find(dialogue->objectId)) {
    std::string name = IsBlank(speaker->name) ? ContentEntityName(*speaker) : speaker->name;
    if (!IsBlank(name)) return name;
  }
  // Reached only when the speaker is not found or neither source has a name for it.
  const auto showsFilm = [](const DialogueRow& row) { return row.action.starts_with("bypass cinema_view "); };
  return std::ranges::any_of(dialogue->rows, showsFilm) ? "TAVRIN TV" : "NPC";
}

WindowFrame NpcDialogueWindow::Frame() const {
  const bool large = dialogue && dialogue->large;
  return {.title = DialogueTitle(),
          .sheet = "MobileInterface/NpcDialogue",
          .classes = large ? "npc-dialogue-window npc-dialogue-large" : "npc-dialogue-window",
          .maxWidth = large ? LargeWidth : UsualWidth,
          .heightPercent = 0};
}

void NpcDialogueWindow::Build(const ToolkitWindow& window) {
  if (!dialogue) return;
  // The name of the speaker may arrive after the page.
  const Ref<Label> title = window.header->Find<Label>();
  // The key also tells whether the speaker was found, since one with a blank name can still get a
  // name from ContentEntityName. The label is set only when the key changes.
  auto rename = [this, title, page = dialogue, key = ViewKey(), shown = std::int64_t(0)]() mutable {
    const WorldEntity* speaker = Stores().world.Find(page->objectId);
    key.Add(MessageTexts::MessageLabelKey(), speaker ? std::string_view(speaker->name) : "", speaker != nullptr);
    const std::int64_t now = key.Finish();
    if (page == dialogue && std::exchange(shown, now) != now) title->SetText(DialogueTitle());
  };
  title->Every(TitleSeconds, std::move(rename));

  // Done once for each page, so a later Build of the same page keeps its scroll position.
  if (std::exchange(unseen, false)) {
    ToolkitUI::ForgetScrollPositions();
    ExpectRepetition();  // a link can cost money
  }
  const auto keep = [this, page = dialogue](const std::string& variable, const std::string& value) {
    if (page == dialogue) inputs[variable] = value;
  };
  NativeNpcHtmlToolkit::Build(
      slot.toolkit, slot.items, window.body, dialogue,
      {.inputs = inputs,
       .inputChanged = keep,
       .submit = [this, page = dialogue](const DialogueRow& row) { return SubmitDialogue(page, row); },
       .pending = slot.Pending(),
       .close = [this] { slot.Close(); }});
}

Task<> NpcDialogueWindow::SubmitDialogue(const Snapshot<NpcDialogue>& page, const DialogueRow& row) {
  if (page != dialogue) return Task<>::Done();
  // Set before the request runs, so that the reply time is counted from the press and covers
  // messages that come while the request is under way.
  dialogueActionAt = Now();
  // The row is part of the page, so the captured page keeps the pointer valid while the task runs.
  return slot.Run([this, page, chosen = &row] { return SubmitNpcServiceDialogue(page, chosen); });
}

Task<> NpcDialogueWindow::SubmitNpcServiceDialogue(Snapshot<NpcDialogue> page, const DialogueRow* row) {
  const Bytes request = page->Request(*row, inputs);
  const std::string command = CommandOf(request);
  for (const auto& taker : commandTakers) {
    if (taker(*page, command)) co_return;
  }
  if (const auto failure = co_await FailureOf([this, request] { return Session().SendWorld(request); })) {
    // Listeners hear of the failure before the exception leaves this task.
    SendFailed.Raise();
    throw InvalidOperationError(*failure);
  }
}

}  // namespace orvessa
