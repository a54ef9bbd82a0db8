/*
 * Turns presses on a toolbar button into starting and stopping voice transmission, either while
 * held or by taps. The hints are made once, in the constructor, while the button can be rebuilt;
 * the holding pointer and the times of the prompt and of the last closing are kept across that.
 * OnDown claims a pointer and LetGo gives it up. UpdateVoiceHud is to be called regularly: it
 * collects the permission answer, drops a lost pointer and refreshes button and hints.
 */
#include "hud/voice/voice_button.h"

#include "audio/voice/voice_chat.h"
#include "audio/voice/voice_microphone_permission.h"
#include "hud/arrangement/hud_geometry.h"
#include "hud/hud_context.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "settings/sound/voice_chat_preferences.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

using Microphone = VoiceMicrophonePermission;

constexpr float HintGap = 4;

bool Holds() { return VoiceChatPreferences::hold(); }

const char* Tooltip() {
  if (!VoiceChatPreferences::enabled()) return L::N("Микрофон выключен · нажмите, чтобы открыть настройки аудиочата");
  return Holds() ? L::N("Удерживайте, чтобы говорить") : L::N("Нажмите, чтобы включить или выключить микрофон");
}

}  // namespace

VoiceButton::VoiceButton(const HudContext& context, VoiceChat& voice) : c(context), voice(voice) {
  hint = ToolkitUI::Text(c.document.safe, "", "voice-hint");
  hint->SetName("voice-hint");
  hint->SetPickable(false);
  prompt = ToolkitUI::Box(c.document.safe, "voice-hint");
  prompt->SetName("voice-mic-prompt");
  promptText = ToolkitUI::Text(prompt, "");
  promptText->SetPickable(false);
  enable = ToolkitUI::HudButton(prompt, "", [&clock = c.client.clock] { Microphone::Enable(clock); },
                                {.name = "voice-mic-enable", .classes = "voice-mic-enable"});
  enable->SetFocusable(false);
  // Both lie below the windows.
  hint->MoveTo(c.document.screen->Index());
  prompt->MoveTo(c.document.screen->Index());
  // Works before there is a button, because ShowHints returns before it places anything when
  // nothing is to be shown.
  ShowHints(false);
}

void VoiceButton::BuildVoiceToolbarButton(ToolkitUI::Parent toolbar) {
  // A pointer that holds the old button is passed on to this one; if that fails, the next frame releases it.
  button = ToolkitUI::HudButton(
      toolbar, "", [] {}, {.name = "hud-voice", .classes = "icon-button hud-toolbar-button", .glyph = "microphone"});
  glyph = button->Find<ToolkitGlyph>();
  ToolkitUI::Ignored(ToolkitUI::Text(button, L::T("Голос"), "hud-toolbar-caption"));
  handlers.clear();
  handlers.push_back(button->Listen<PointerDown>([this](PointerDown& event) { OnDown(event); }, Phase::TrickleDown));
  handlers.push_back(button->Listen<PointerUp>(
      [this](PointerUp& event) {
        if (event.pointer != pointer) return;
        // A release ends talking in hold mode. In tap mode it just frees the pointer, and the
        // microphone stays as the press left it.
        LetGo(Holds());
        event.StopNow();
      },
      Phase::TrickleDown));
  handlers.push_back(button->Listen<PointerCancel>([this](PointerCancel& event) {
    // A cancelled press ends talking in both modes.
    if (event.pointer == pointer) LetGo(true);
  }));
  ShowState();
}

void VoiceButton::OnDown(PointerDown& event) {
  // While one pointer holds the button, a second finger is ignored.
  if (event.button != 0 || pointer) return;
  event.StopNow();
  // Without `openVoiceSettings` the press goes on to VoicePressed, which shows a notice instead.
  if (!VoiceChatPreferences::enabled() && openVoiceSettings) {
    GameAudioSettings::Click();
    voice.StopVoiceTransmission();
    return openVoiceSettings();
  }
  pointer = event.pointer;
  // With the capture, the release arrives here even if the pointer has left the button.
  button->CapturePointer(event.pointer);
  VoicePressed();
}

void VoiceButton::VoicePressed() {
  const double now = c.client.clock.Now();
  if (voice.Requested() && !Holds()) {
    closedAt = now;
    return voice.StopVoiceTransmission();
  }
  // The second half of a double tap must not open the microphone again. A later press comes from somebody who has seen
  // that it is closed.
  if (!Holds() && now - GreatestPressAge() < closedAt + ReadingSeconds) return;
  // The first obstacle found decides the notice. Permission comes last, so the prompt appears only
  // for a press that could otherwise transmit.
  if (!VoiceChatPreferences::enabled())
    voice.VoiceNotice(L::T("Включите аудиочат в настройках игры"));
  else if (!voice.Connected())
    voice.VoiceNotice(L::T("Аудиочат подключается к серверу"));
  else if (!voice.MayTransmit())
    voice.VoiceNotice(L::T("Передача голоса отключена в настройках или ограничена сервером"));
  else if (Microphone::Granted(now))
    voice.RequestVoiceTransmission();
  else
    promptUntil = now + VoiceMicPromptSeconds;
}

void VoiceButton::LetGo(bool stopsTalking) {
  // The pointer is forgotten before its capture is released, so an event raised by the release no
  // longer matches it.
  const std::optional<int> held = std::exchange(pointer, std::nullopt);
  if (held && button && button->HasPointer(*held)) c.document.panel->ReleasePointer(*held);
  if (stopsTalking) voice.StopVoiceTransmission();
}

void VoiceButton::UpdateVoiceHud() {
  TakePermissionAnswer();
  const bool present = c.client.InWorld() && voice.IsAttended();
  const bool isHeld = pointer && button && button->HasPointer(*pointer);
  // This also runs while nobody presses. In hold mode it stops the transmission as soon as the
  // pointer is lost; in tap mode talking goes on until the player leaves the world or the voice
  // chat is no longer attended.
  if (!present || !isHeld) LetGo(!present || Holds());
  if (present && button) ShowState();
  ShowHints(present && button && button->IsVisible());
}

void VoiceButton::TakePermissionAnswer() {
  const Microphone::Outcome outcome = Microphone::Poll();
  // A grant does not start the transmission; the player has to press again. Any other answer shows
  // the prompt for another 15 seconds.
  if (outcome == Microphone::Outcome::Granted) {
    promptUntil = 0;
    voice.VoiceNotice(L::T("Микрофон разрешён. Нажмите кнопку ещё раз."));
  } else if (outcome != Microphone::Outcome::None) {
    promptUntil = c.client.clock.Now() + VoiceMicPromptSeconds;
  }
}

void VoiceButton::ShowState() {
  const bool enabled = VoiceChatPreferences::enabled();
  glyph->SetKind(enabled ? "microphone" : "microphone-off");
  button->ToggleClass("voice-on", voice.Recording());
  button->ToggleClass("voice-off", !enabled);
  // Compares the address of the wording and the language revision, so the text is translated again
  // only after a change. A rebuilt button has an empty tooltip and gets its text even if the
  // wording is the same.
  if (const std::tuple wording(Tooltip(), L::Revision()); button->tooltip.empty() || wording != shownWording) {
    shownWording = wording;
    button->tooltip = L::T(Tooltip());
  }
}

void VoiceButton::ShowHints(bool wanted) {
  const double now = c.client.clock.Now();
  // Permission may also have been given outside the prompt, which then ends early.
  if (now < promptUntil && Microphone::Granted(now)) promptUntil = 0;
  const bool prompts = wanted && now < promptUntil && VoiceChatPreferences::enabled();
  // The prompt takes precedence, so prompt and notice are not seen together.
  const std::string_view notice = wanted && !prompts ? voice.Notice() : std::string_view();
  prompt->Show(prompts);
  hint->Show(!notice.empty());
  hint->SetText(notice);
  if (prompts) {
    promptText->SetText(L::T("Микрофон отключён"));
    enable->SetText(L::T("Включить"));
    enable->SetEnabled(!Microphone::Pending());
  }
  if (!prompts && notice.empty()) return;
  const Ref<Element> shown = prompts ? prompt : Ref<Element>(hint);
  const Rect above = SeenIn(c.document.safe, button);
  // Keeps the hint inside the right edge. In a safe area 400 wide, a hint 120 wide starts at 276
  // at most, even under a button at 350. A hint wider than the area starts at 0.
  const float rightmost = std::max(0.f, LaidOut(c.document.safe).width - LaidOut(shown).width - HintGap);
  shown->Set(style::Left, std::min(above.x, rightmost)).Set(style::Top, above.MaxY() + HintGap);
}

}  // namespace orvessa
