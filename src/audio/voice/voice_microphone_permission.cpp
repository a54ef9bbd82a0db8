/*
 * Turns the system's asynchronous permission request into state that can be polled once a frame.
 * Enable starts a request, Poll hands over its answer, and Granted keeps the result of the last
 * check for a short time. They share one process-wide Asking, while the microphoneBlocked
 * preference decides whether Enable asks again or opens the settings.
 */
#include "audio/voice/voice_microphone_permission.h"

#include "engine/device/device.h"
#include "engine/device/permissions.h"
#include "engine/engine.h"
#include "runtime/process_wide.h"
#include "settings/sound/voice_chat_preferences.h"

namespace orvessa {
namespace {

using Outcome = VoiceMicrophonePermission::Outcome;

struct Reply {
  Permissions::Answer answer;
  double seconds;  // until the answer
};

struct Asking {
  Task<Reply> request;
  bool granted = true;  // so that nothing asks the player before the first check
  double checkAt = 0;
};

Permissions* System() { return Engine::Current().device.permissions.get(); }

void SetBlocked(bool blocked) {
  // Writes the preference only on a change, because Granted calls this after every successful
  // check.
  if (VoiceChatPreferences::microphoneBlocked() != blocked) VoiceChatPreferences::microphoneBlocked.Set(blocked);
}

Task<Reply> Ask(Permissions* system, Clock* clock) {
  const double asked = clock->Now();
  const Permissions::Answer answer = co_await system->Request(Permission::Microphone);
  co_return Reply{answer, clock->Now() - asked};
}

}  // namespace

bool VoiceMicrophonePermission::Granted(double now) {
  Asking& state = ProcessWide<Asking>();
  if (now < state.checkAt) return state.granted;
  state.checkAt = now + PollSeconds;
  state.granted = !System() || System()->Has(Permission::Microphone);
  // A permission given in the system's settings lifts the block here, so a later Enable can ask
  // again.
  if (state.granted) SetBlocked(false);
  return state.granted;
}

bool VoiceMicrophonePermission::Pending() { return bool(ProcessWide<Asking>().request); }

void VoiceMicrophonePermission::Enable(Clock& clock) {
  if (Pending() || !System()) return;
  if (VoiceChatPreferences::microphoneBlocked()) return OpenSettings();
  ProcessWide<Asking>().request = Ask(System(), &clock);
}

void VoiceMicrophonePermission::OpenSettings() {
  try {
    if (System()) System()->OpenSettings();
  } catch (const Error& error) {
    LogWarning("[OVVoice] app settings unavailable: ", error.Message());
  }
}

Outcome VoiceMicrophonePermission::Poll() {
  Asking& state = ProcessWide<Asking>();
  if (!state.request || !state.request.IsCompleted()) return Outcome::None;
  // Makes the next Granted check the system at once, instead of repeating a result from before the
  // answer.
  state.checkAt = 0;
  try {
    // The request is emptied before Wait, which may throw, so that Pending ends and no answer is
    // handled twice.
    const Reply reply = std::exchange(state.request, {}).Wait();
    if (reply.answer == Permissions::Answer::Granted) {
      SetBlocked(false);
      return Outcome::Granted;
    }
    if (reply.answer != Permissions::Answer::NeverAgain) return Outcome::Denied;
    SetBlocked(true);
    // A refusal after 0.2 seconds opens the settings; one after 3 seconds only returns Blocked.
    if (reply.seconds < SilentAnswerSeconds) OpenSettings();
    return Outcome::Blocked;
  } catch (const Error& error) {
    LogWarning("[OVVoice] microphone request failed: ", error.Message());
    return Outcome::None;
  }
}

}  // namespace orvessa
