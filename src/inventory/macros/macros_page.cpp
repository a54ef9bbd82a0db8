/*
 * Shows the list of macros beside an editor, and saves and deletes them through the server. Typed
 * text goes into the draft; when the player turns to another macro, TurnTo puts a changed draft
 * into waiting and brings it back on return. Saving and deleting both pass through Exchange, which
 * sends one request and polls the store until the change appears, the time runs out or the session
 * changes. While it does so, requestPending disables the editor and blocks another request.
 */
#include "inventory/macros/macros_page.h"

#include "protocol/localization.h"
#include "session/senders/inventory_senders.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double PollSeconds = 0.1;
// Six digits limit the icon number to 999999, which fits into its 32-bit field.
constexpr int LongestName = 40, LongestDescription = 32, LongestAcronym = 4, IconDigits = 6;

}  // namespace

void MacrosPage::Reset() {
  // Cleared even on a reconnect, whereas the draft and the waiting drafts are then kept, so typed
  // text survives a lost connection.
  requestPending = false;
  if (slot.Client().reconnecting) return;  // the same character comes back after a lost connection
  draft.reset();
  waiting.clear();
}

WindowFrame MacrosPage::Frame() const {
  return {.title = L::T("Макросы"), .name = "panel-macros", .classes = "inventory-window macros-window"};
}

void MacrosPage::Key(ViewKey& key) const {
  // The key contains the draft counter but not the typed text: typing leaves the key unchanged,
  // while replacing the draft changes it even if the new one has the same id.
  key.Add(draftsOpened, draft.has_value(), requestPending, runner.Running(), slot.Bag().MacroRevision(),
          slot.Bag().MacroSnapshotPending());
}

// Replaces the draft without keeping the former one; TurnTo does that beforehand. Raising the
// counter also cuts off the callbacks of fields built for the former draft.
void MacrosPage::EditMacro(MacroDraft next) {
  draft = std::move(next);
  changed = false;
  ++draftsOpened;
}

// If macro 7 has unsaved changes and the player picks 9, draft 7 moves to waiting and 9 opens as
// stored; picking 7 again brings the typed text back, still marked as changed. Picking the macro
// that is already open does not put its draft aside, so it is loaded again as stored. A new macro
// has id 0 and waits under that key in the same way.
void MacrosPage::TurnTo(MacroDraft next) {
  const bool again = draft && draft->id == next.id;
  if (again && changed && next.id == 0) return;  // the player is creating one already
  if (draft && changed && !again) waiting.insert_or_assign(draft->id, *draft);
  // Extracting removes the entry, so a draft is not left in waiting while it is open in the
  // editor.
  auto typed = waiting.extract(next.id);
  EditMacro(typed ? std::move(typed.mapped()) : std::move(next));
  changed = bool(typed);
  // During a run the status line belongs to the runner, so its progress text is not replaced.
  if (!runner.Running()) runner.status = changed ? L::T("Есть несохранённые изменения") : "";
}

void MacrosPage::Build(const ToolkitWindow& window) {
  const Ref<Element> columns = ToolkitUI::Box(window.body, "grow inventory-body macro-columns");
  BuildList(ToolkitUI::Box(columns, "equipment"));
  if (draft) {
    BuildEditor(ToolkitUI::Scroll(columns, "grow macro-editor"));
  } else {
    const Ref<Element> empty = ToolkitUI::Box(columns, "grow inventory-grid-empty");
    slot.Bag().MacroSnapshotPending()
        ? ToolkitUI::Loading(empty)
        : ToolkitUI::EmptyState(empty, L::T("Выберите макрос или нажмите «Создать»"), "macro");
  }
  BuildButtons(ToolkitUI::Box(window.body, "row macro-buttons"));
}

void MacrosPage::BuildList(ToolkitUI::Parent column) {
  const std::vector<Snapshot<GameMacro>> macros = SortedMacros(slot.Bag());
  const Ref<Element> head = ToolkitUI::Box(column, "row macro-list-head");
  ToolkitUI::Text(head, Concat(L::T("Макросы "), macros.size(), '/', GameMacro::MaximumMacros), "section grow");
  toolkit.Button(head, L::T("Создать"), [this] { TurnTo({}); },
                 {.name = "macro-create", .enabled = !requestPending && std::ssize(macros) < GameMacro::MaximumMacros});
  const Ref<Element> list = ToolkitUI::Scroll(column, "grow macro-list");
  for (const Snapshot<GameMacro>& macro : macros) {
    // The callback holds the snapshot from which the row was built, so the draft is made from the
    // macro as listed, and only when the row is pressed.
    const Ref<Element> row =
        toolkit.Button(list, "", [this, macro] { TurnTo(MacroDraft(*macro)); },
                       {.name = Concat("macro-", macro->id), .classes = "row macro-row", .enabled = !requestPending});
    IgnoreDoubleTaps(row);
    row->ToggleClass("selected", draft && draft->id == macro->id);
    const Ref<Element> cell = ToolkitUI::Ignored(ToolkitUI::Box(row, "item-cell"));
    ToolkitUI::Ignored(cell->Add<ToolkitGlyph>("macro"))->AddClass("shortcut-action");
    ToolkitUI::Ignored(ToolkitUI::Text(cell, Concat(macro->icon), "badge"));
    ToolkitUI::Ignored(
        ToolkitUI::Text(row, macro->acronym.empty() ? macro->name : macro->acronym + " · " + macro->name, "grow"));
    toolkit.Tip(row, [macro] {
      return TooltipText{macro->name,
                         Concat(macro->description, '\n', macro->commands.size(), L::T(" строк · ID "), macro->id)};
    });
  }
}

void MacrosPage::BuildEditor(ToolkitUI::Parent editor) {
  // The fields are locked during a request so that typing cannot move the draft away from what was
  // sent, since a confirmed save replaces the draft.
  editor->SetEnabled(!requestPending);
  // A field of a replaced draft may exist until the end of the frame, so its changes are ignored.
  const auto edit = [this, opened = draftsOpened](auto change) -> ToolkitUI::TextChange {
    return [this, opened, change](const std::string& typed) {
      if (!draft || opened != draftsOpened) return;
      change(*draft, typed);
      changed = true;
    };
  };
  // This helper refers to edit only while the editor is being built. The callback it returns holds
  // copies, because the field calls it after this method has ended.
  const auto into = [&](std::string MacroDraft::* field) {
    return edit([field](MacroDraft& edited, const std::string& typed) { edited.*field = typed; });
  };
  const Ref<Element> names = ToolkitUI::Box(editor, "row macro-fields"),
                     more = ToolkitUI::Box(editor, "row macro-fields");
  ToolkitUI::Field(names, L::T("Имя"), draft->name, into(&MacroDraft::name),
                   {.name = "macro-name", .classes = "macro-wide", .maxLength = LongestName});
  ToolkitUI::Field(names, L::T("Аббревиатура"), draft->acronym, into(&MacroDraft::acronym),
                   {.name = "macro-acronym", .classes = "macro-narrow", .maxLength = LongestAcronym});
  ToolkitUI::Field(more, L::T("Описание"), draft->description, into(&MacroDraft::description),
                   {.name = "macro-description", .classes = "macro-wide", .maxLength = LongestDescription});
  ToolkitUI::NumericField(more, L::T("Номер значка"), Concat(draft->icon),
                          edit([](MacroDraft& edited, const std::string& typed) {
                            // Input that cannot be parsed keeps the previous number: if the icon
                            // is 12 and the text is rejected, it stays 12.
                            edited.icon = ParseDigits<std::int32_t>(typed).value_or(edited.icon);
                          }),
                          {.name = "macro-icon", .classes = "macro-narrow", .maxLength = IconDigits})
      ->tooltip = L::T("ID значка сохраняется сервером; клиент показывает символ макроса и номер");
  ToolkitUI::Text(editor,
                  L::T("20 строк: /useskill ID или имя · /action ID · /useshortcut страница ячейка · /delay секунды · "
                       "/target имя · /attack · /say текст"),
                  "dim macro-hint");
  for (int at = 0; at < GameMacro::MaximumCommands; ++at) {
    ToolkitUI::Field(
        editor, Concat(at + 1), draft->lines[at].text,
        edit([at](MacroDraft& edited, const std::string& typed) { edited.lines[at].text = typed; }),
        {.name = Concat("macro-line-", at + 1), .classes = "macro-line", .maxLength = GameMacro::MaximumTextLength});
  }
}

void MacrosPage::BuildButtons(ToolkitUI::Parent row) {
  // Saving needs only a draft, while deleting, running and assigning also depend on Stored().
  const bool free = slot.Online() && !requestPending, stored = free && Stored();
  const std::int32_t id = draft ? draft->id : 0;
  toolkit.Button(row, L::T("Сохранить"), [this] { SaveMacro().Detach(); },
                 {.name = "macro-save", .kind = ButtonKind::Primary, .enabled = free && draft});
  toolkit.Button(row, L::T("Удалить"), [this] { DeleteMacro().Detach(); },
                 {.name = "macro-delete", .kind = ButtonKind::Final, .enabled = stored});
  // Running goes by id and takes the macro from the store, so unsaved text in the editor has no
  // effect on it.
  toolkit.Button(row, L::T("Запустить"), [this, id] { runner.RunMacro(id).Detach(); },
                 {.name = "macro-run", .enabled = stored && !runner.Running()});
  toolkit.Button(row, L::T("Стоп"), [this] { runner.CancelMacro(); },
                 {.name = "macro-stop", .enabled = runner.Running()});
  toolkit.Button(row, L::T("На панель"), [this, id] { slot.placeOnBar(ShortcutKind::Macro, id); },
                 {.name = "macro-assign", .enabled = stored && slot.placeOnBar});
}

Task<> MacrosPage::SaveMacro() {
  // The conditions are tested again here because the button reflects the state at the time it was
  // built.
  if (requestPending || !slot.Online() || !draft) co_return;
  GameMacro wanted;
  try {
    wanted = draft->ReadMacroDraft(*slot.Bag().Macros());
  } catch (const ArgumentError& error) {
    runner.status = error.what();
    co_return;
  }
  const InventorySkillsStore& bag = slot.Bag();
  // A new macro has id 0 and its final id is not known yet, so the last modified macro is accepted
  // if its body matches. For an existing macro the id must match too: with wanted.id = 7, an
  // update of macro 12 does not confirm the save even if the body is the same.
  const auto saved = [&] {
    const Snapshot<GameMacro>* last = bag.Macros()->Find(bag.LastMacroModifiedId());
    return bag.LastMacroUpdateType() != MacroList::Deleted && last && (wanted.id == 0 || wanted.id == (*last)->id) &&
           wanted.SameBody(last->get());
  };
  runner.status = L::T("Ожидаем подтверждение сервера…");
  // Both callbacks refer to locals of this coroutine, which stay alive because it is suspended
  // here until Exchange ends.
  const Answer answer = co_await Exchange([&](GameSession& session) { return senders::MakeMacro(session, wanted); },
                                          saved, L::T("Не удалось сохранить: "));
  if (answer == Answer::Silence)
    runner.status = L::T("Сервер не подтвердил сохранение; проверьте сообщение сервера и повторите");
  // For Obsolete the status is left as it is, since Exchange may already have written the reason
  // for a failure there.
  if (answer != Answer::Confirmed) co_return;
  // Opening the confirmed macro gives a newly created draft its id and clears the changed mark, so
  // the next save updates this macro instead of creating another.
  EditMacro(MacroDraft(**bag.Macros()->Find(bag.LastMacroModifiedId())));
  runner.status = L::T("Макрос подтверждён сервером");
}

Task<> MacrosPage::DeleteMacro() {
  if (requestPending || !slot.Online() || !Stored()) co_return;
  // The run is stopped before the waiting message is set, because CancelMacro writes its own text
  // to the same status.
  runner.CancelMacro();
  const InventorySkillsStore& bag = slot.Bag();
  // The id is copied because Reset can clear the draft while the answer is awaited.
  const std::int32_t id = draft->id;
  const auto deleted = [&] {
    // Requires both the report of this deletion and the absence of the macro from the map, so the
    // deletion of another macro does not count.
    return bag.LastMacroUpdateType() == MacroList::Deleted && bag.LastMacroModifiedId() == id &&
           !bag.Macros()->Find(id);
  };
  runner.status = L::T("Ожидаем подтверждение удаления…");
  const Answer answer = co_await Exchange([id](GameSession& session) { return senders::DeleteMacro(session, id); },
                                          deleted, L::T("Не удалось удалить: "));
  if (answer == Answer::Silence) runner.status = L::T("Сервер не подтвердил удаление");
  if (answer != Answer::Confirmed) co_return;
  draft.reset();
  runner.status = L::T("Удаление подтверждено сервером");
}

// Obsolete is the starting value and remains if the request fails, the session is cancelled, the
// client goes offline or the macro epoch changes. Confirmed and Silence are set only inside the
// loop, and either one ends it.
Task<MacrosPage::Answer> MacrosPage::Exchange(PanelSlot::Command request, std::function<bool()> confirmed,
                                              std::string failure) {
  const InventorySkillsStore& bag = slot.Bag();
  // Both values are noted before sending. If the revision is 8 here, the store is not asked for
  // confirmation until it reaches 9, so an earlier update with the same content cannot pass for
  // the answer to this request.
  const std::int64_t epoch = bag.MacroEpoch(), revision = bag.MacroRevision();
  const std::shared_ptr<GameSession> session = slot.Client().session;
  const double deadline = slot.Now() + ConfirmationSeconds;
  Answer answer = Answer::Obsolete;
  requestPending = true;
  try {
    if (!co_await request(*session)) throw IoError(L::T("Не удалось отправить запрос"));
    while (answer == Answer::Obsolete && slot.Online() && bag.MacroEpoch() == epoch) {
      // Confirmation is tested before the deadline, so an answer that arrived during the last wait
      // still counts even if the time has run out.
      if (bag.MacroRevision() > revision && confirmed()) {
        answer = Answer::Confirmed;
      } else if (slot.Now() >= deadline) {
        answer = Answer::Silence;
      } else {
        co_await Delay(PollSeconds, session->MacroCancellationToken(), slot.Client().clock);
      }
    }
  } catch (const CancelledError&) {
    // The session has ended, and reports the reason itself.
  } catch (const std::exception& error) {
    runner.status = failure + error.what();
  }
  // Both handlers above continue to this line, so a failed or cancelled request unlocks the editor
  // and the buttons as well.
  requestPending = false;
  co_return answer;
}

}  // namespace orvessa
