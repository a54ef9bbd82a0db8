/*
 * Drives a ScreenRecording against a scripted recorder and scripted permissions that stand in for
 * the device's services. A test sets what these two will answer, calls the recording or steps the
 * engine, and then reads the recorder's list of calls or the state that Poll returns. The
 * recording reaches both through the shared engine, so they are put in place before it is
 * constructed.
 */
#include "diagnostics/video/screen_recording.h"

#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Recording : public EngineFixture {
 protected:
  // The body runs after the recording is built. These facts still count because VideoSize works
  // from the facts as they are when it is asked.
  Recording() {
    engine.device.facts.width = 2400;
    engine.device.facts.height = 1080;
    permissions.granted = {Permission::Microphone};
  }

  support::LogLines log;
  ScriptedRecorder& recorder = PutScripted<ScriptedRecorder>(engine.device.recorder);
  ScriptedPermissions& permissions = PutScripted<ScriptedPermissions>(engine.device.permissions);
  ScreenRecording recording{engine};
};

TEST_F(Recording, StartsWithTheStoredChoicesAndIsSavedWhenTheGameQuits) {
  Prefs().Set("mobile.video.resolution", 9);
  Prefs().Set("mobile.video.fps", 5);
  EXPECT_EQ(recording.Start(), "");
  EXPECT_EQ(recording.Start(), "");  // the recording is already running
  // The stored 9 and 5 do not reach the recorder as they stand: 540 and 60 go in their place.
  EXPECT_THAT(recorder.Calls(), ElementsAre("Start 540 60 1 False 1 30"));
  EXPECT_EQ(recorder.texts[5], "Сохранить");
  recorder.state = ScreenRecording::Phase::Recording;
  recorder.openRequested = true;
  engine.SetFocused(false);
  Step();
  engine.SetFocused(true);
  Step();
  // Taking the request also clears it, so one request opens the window once.
  EXPECT_TRUE(recording.TakeOpenWindowRequest());
  EXPECT_FALSE(recording.TakeOpenWindowRequest());
  engine.quitting.Raise();
  EXPECT_EQ(recorder.Calls().back(), "StopNow");
}

TEST_F(Recording, WithoutTheMicrophoneItAsksOnceAndRecordsAllTheSame) {
  permissions.granted.clear();
  // With no answer scripted the question stays open until Decide, and the recorder must stay
  // untouched in between.
  permissions.answer.reset();
  std::string failure;
  // Start has already returned an empty text when the player answers, so a later failure comes
  // through this callback.
  recording.startFailed = [&](std::string text) { failure = std::move(text); };
  EXPECT_EQ(recording.Start(), "");
  EXPECT_THAT(recorder.Calls(), IsEmpty());
  permissions.Decide(Permissions::Answer::Denied);
  StepUntil([&] { return !recorder.Calls().empty(); });
  EXPECT_EQ(failure, "");

  // A failure after the player's answer is still reported to him.
  recorder.state = ScreenRecording::Phase::Idle;
  recording.Start();
  recorder.failing = true;
  permissions.Decide(Permissions::Answer::Denied);
  StepUntil([&] { return !failure.empty(); });
  EXPECT_EQ(failure, "The service failed");
}

TEST_F(Recording, AsksTheRecorderOnlyWhileSomethingCanChange) {
  recording.Poll(false);
  recorder.parts = 1;
  recorder.result = ScreenRecording::Outcome::Saved;
  Step(50);
  EXPECT_EQ(recording.Revision(), 0);  // while idle, the recorder is not asked again
  recording.Poll(true);
  const std::int64_t saved = recording.Revision();
  recorder.elapsedMs = 5000;
  recording.Poll(false);
  // Without a step in between, a poll repeats the last answer; the 5000 ms show only after time
  // has passed.
  EXPECT_EQ(recording.Poll(false).elapsedMilliseconds, 0);
  Step(20);
  EXPECT_EQ(recording.Poll(false).elapsedMilliseconds, 5000);
  // Elapsed time alone does not count as a change of revision.
  EXPECT_EQ(recording.Revision(), saved);

  recorder.failing = true;
  Step(20);
  // A failed poll keeps the last known state, here the one part.
  EXPECT_EQ(recording.Poll(false).parts, 1);
  EXPECT_EQ(log.Count("[ScreenRecording] poll failed: The service failed"), 1);
  EXPECT_FALSE(recording.OpenLast() || recording.FreeBytes());
}

TEST_F(Recording, EstimatesWhatTheChoicesCost) {
  using Size = ScreenRecording::Size;
  // Both sides are multiples of 16, so 1080 becomes 1088 and, at the third choice, 540 becomes
  // 544.
  EXPECT_EQ(recording.VideoSize(1), Size(2400, 1088));
  EXPECT_EQ(recording.VideoSize(2), Size(1600, 720));
  EXPECT_EQ(recording.VideoSize(3), Size(1200, 544));
  ScreenRecording::Resolution.Set(2);
  EXPECT_DOUBLE_EQ(recording.BitsPerSecond(), 3'584'000);
  engine.device.facts.width = engine.device.facts.height = 16;
  ScreenRecording::Audio.Set(0);
  // Even a screen of 16 by 16 without sound is put at 1,500,000, the floor of the estimate.
  EXPECT_DOUBLE_EQ(recording.BitsPerSecond(), 1'500'000);
  // Clock drops the started second, and shows hours once there is a full one.
  EXPECT_EQ(ScreenRecording::Clock(59'999), "0:59");
  EXPECT_EQ(ScreenRecording::Clock(3'600'000), "1:00:00");
  // One byte below 2^30 is still given in whole megabytes, rounded down.
  EXPECT_EQ(ScreenRecording::SizeText(1'073'741'823), "1023 МБ");
  EXPECT_THAT(ScreenRecording::SizeText(1'073'741'824), testing::MatchesRegex("1[.,]0 ГБ"));
}

TEST_F(Recording, WithoutARecorderNothingHappens) {
  engine.device.recorder.reset();
  EXPECT_EQ(recording.Start(), "Видеозапись доступна на телефоне.");
  recording.Stop();
  recording.Acknowledge();
  EXPECT_FALSE(recording.Poll(true).Busy());
}

}  // namespace
}  // namespace orvessa
