/*
 * Runs a voice dictation into the chat's field, driven by polling. A press of the button goes
 * through ToggleDictation, which settles the microphone permission, to StartDictation. From then
 * on PollDictation has to be called regularly: through Follow it turns the recogniser's phase into
 * what the field and the button show. A dictation ends in EndDictation, which clears `active` and
 * shows the shared `text` again, so partial words reach the field alone and `text` changes only in
 * the phase Done.
 */
#include "windows/chat/chat_dictation.h"

#include "engine/device/device.h"
#include "engine/device/permissions.h"
#include "engine/device/speech_dictation.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "state/messages/chat.h"
#include "state/outstanding.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double PollSeconds = 0.1, HintSeconds = 4;
constexpr float LoudestLevel = 10, ScalePerLevel = 0.025f;
constexpr int UnknownError = 0, NoPermission = 9;

// A code that is not listed, such as UnknownError, gets the general text in ErrorText.
constexpr CodedText Errors[] = {
    {1, L::N("Нет связи со службой распознавания речи")},
    {2, L::N("Нет связи со службой распознавания речи")},
    {6, L::N("Речь не распознана. Попробуйте ещё раз.")},
    {7, L::N("Речь не распознана. Попробуйте ещё раз.")},
    {8, L::N("Распознавание занято, попробуйте ещё раз")},
    {NoPermission, L::N("Разрешите микрофон в настройках Android для OV Mobile")},
    {12, L::N("Язык не поддерживается распознаванием речи")},
    {13, L::N("Язык не поддерживается распознаванием речи")},
};

void SetPlaceholder(const Ref<TextField>& field, std::string text) {
  TextFieldOptions options = field->Options();
  options.placeholder = std::move(text);
  field->Configure(std::move(options));
}

}  // namespace

std::string ChatDictation::ErrorText(int code) {
  return AnswerText(Errors, code).value_or(L::T("Не удалось распознать речь"));
}

// "hi " and " all" become "hi all"; if either side is blank, no space is added. The result is cut
// to the length that the chat's field allows.
std::string ChatDictation::ComposeDictation(std::string_view typed, std::string_view spoken) {
  typed = TrimEnd(typed);
  spoken = Trim(spoken);
  const std::string joined = Concat(typed, typed.empty() || spoken.empty() ? "" : " ", spoken);
  return std::string(Cut16(joined, ChatRequests::MaximumTextLength));
}

void ChatDictation::BuildDictationButton(const Ref<Element>& row, const Ref<TextField>& input) {
  if (!device.dictation) return;
  field = input;
  button = ToolkitUI::HudButton(
      row, "", [this] { ToggleDictation().Detach(); },
      {.name = "hud-chat-mic", .classes = "chat-mic", .glyph = "microphone", .hint = L::T("Сказать голосом")});
  // The new field and button take over the look of a dictation that is still running.
  ShowState();
}

Task<> ChatDictation::ToggleDictation() {
  // `active` stays true here: Follow has yet to see the phase Done and take the final words.
  if (active) co_return device.dictation->Stop();
  // The question for the permission is still open, and a second press must not ask again.
  if (permissionPending) co_return;
  if (device.permissions && !device.permissions->Has(Permission::Microphone)) {
    permissionPending = true;
    // Starts as a refusal, so that a request that throws ends like one that was denied.
    auto answer = Permissions::Answer::Denied;
    try {
      answer = co_await device.permissions->Request(Permission::Microphone);
    } catch (const std::exception& error) {
      LogWarning("[OVDictation] unavailable: ", error.what());
    }
    permissionPending = false;
    if (answer != Permissions::Answer::Granted) co_return EndDictation(ErrorText(NoPermission));
  }
  if (field) StartDictation();
}

void ChatDictation::StartDictation() {
  if (field->HasFocus()) ToolkitKeyboardSubmit::Close(field);
  try {
    device.dictation->Start(L::Language());
  } catch (const std::exception& error) {
    LogWarning("[OVDictation] start failed: ", error.what());
    return EndDictation(ErrorText(UnknownError));
  }
  // Set only after Start has returned, so a failed start is never polled. The time limit for
  // starting counts from here as well.
  active = true;
  startedAt = polledAt = clock.Now();
  ShowState();
}

void ChatDictation::PollDictation() {
  if (!active || !field || clock.Now() - polledAt < PollSeconds) return;
  polledAt = clock.Now();
  try {
    Follow();
  } catch (const std::exception& error) {
    LogWarning("[OVDictation] failed: ", error.what());
    EndDictation(ErrorText(UnknownError));
  }
}

void ChatDictation::Follow() {
  SpeechDictation& speech = *device.dictation;
  switch (speech.State()) {
    case SpeechDictation::Phase::Starting:
      if (clock.Now() - startedAt > DictationStartTimeout) {
        speech.Cancel();
        return EndDictation(ErrorText(UnknownError));
      }
      [[fallthrough]];
    case SpeechDictation::Phase::Listening:
      // Composes from the unchanged `text` each time, so a later guess replaces the earlier one:
      // after "hi", the partials "al" and "all" show "hi al", then "hi all".
      field->SetSilently(IsBlank(speech.Partial()) ? text : ComposeDictation(text, speech.Partial()));
      // The level is held between 0 and 10, so the scale runs from 1 to 1.25; a level of 4 gives
      // 1.1.
      return void(button->Set(style::Scale, Vec2(1 + ScalePerLevel * Clamp(speech.Level(), 0, LoudestLevel))));
    case SpeechDictation::Phase::Done:
      text = ComposeDictation(text, speech.Result().value_or(""));
      EndDictation();
      // Comes after EndDictation, which puts the final text into the field and enables it again.
      return field->Select(int(text.size()), int(text.size()));
    case SpeechDictation::Phase::Failed:
      return EndDictation(ErrorText(ParseInteger<int>(speech.Error()).value_or(UnknownError)));
    case SpeechDictation::Phase::Idle: return EndDictation();
  }
}

void ChatDictation::Cancel() {
  if (!active) return;
  EndDictation();
  // The state has ended before this call, so an exception here leaves nothing half active.
  try {
    device.dictation->Cancel();
  } catch (const std::exception& error) {
    LogWarning("[OVDictation] cancel failed: ", error.what());
  }
}

void ChatDictation::EndDictation(std::string hint) {
  active = false;
  if (!field) return;
  ShowState();
  if (hint.empty()) return;
  // Has to follow ShowState, which sets the placeholder too.
  SetPlaceholder(field, hint);
  field->After(HintSeconds, [input = field, hint] {
    // Clears only its own hint: a dictation started within the four seconds has put another
    // placeholder there.
    if (input->Options().placeholder == hint) SetPlaceholder(input, "");
  });
}

void ChatDictation::ShowState() {
  button->ToggleClass("listening", active);
  button->Unset(style::Scale);
  field->SetSilently(text);
  field->SetEnabled(!active);
  SetPlaceholder(field, active ? L::T("Говорите…") : "");
}

}  // namespace orvessa
