/*
 * Drives the window for video recording against a scripted recorder that stands in for the
 * device's own. The tests set the recorder's fields by hand, let the rig's time run on and then
 * read what the window or the HUD shows. Taps go the other way, from the window's buttons to the
 * recorder.
 */
#include "diagnostics/video/video_recording_window.h"

#include "engine/device/device.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using Phase = ScreenRecording::Phase;
using Outcome = ScreenRecording::Outcome;

struct Video : testing::Test {
  const std::shared_ptr<ScriptedRecorder> recorder = std::make_shared<ScriptedRecorder>();
  // The hook reads the recorder while the rig is being built, so the recorder must be declared
  // first.
  WindowRig rig{{.prepare = [this](Device& device) { device.recorder = recorder; }}};
};

TEST_F(Video, IsRecordedSavedAndWatched) {
  ScreenRecording::Audio.Set(0);
  rig.Open(GameWindowKind::VideoRecording);
  EXPECT_TRUE(rig.Sees("Запись выключена") && rig.Enabled("#video-quality"));
  rig.Picture("video");
  rig.Tap("#video-start");
  EXPECT_TRUE(rig.Sees("Подтвердите запись в окне Android") && rig.Sees("Подождите…"));
  EXPECT_FALSE(rig.Enabled("#video-quality"));

  recorder->state = Phase::Recording;
  // 65,000 ms are 65 s, which both the window and the HUD show as 1:05.
  recorder->elapsedMs = 65'000;
  recorder->note = "no-microphone";
  // The fields change without any notice to the window, so time has to pass before the new texts
  // can be expected.
  rig.Advance(1.1);
  EXPECT_TRUE(rig.Sees("Идёт запись") && rig.Sees("1:05 · 0 МБ") && rig.Sees("Микрофон занят"));
  rig.Picture("video-recording");
  // Closing the window must not end the recording: the HUD goes on showing its time.
  rig.Tap("#window-close");
  rig.Advance(1.1);
  EXPECT_EQ(rig.player.Get("#hud-video")->Find<Label>(".hud-toolbar-caption")->Text(), "● 1:05");
  rig.Open(GameWindowKind::VideoRecording);

  rig.Tap("#video-stop");
  recorder->state = Phase::Idle;
  recorder->result = Outcome::Saved;
  recorder->parts = 3;
  rig.Advance(1.1);
  EXPECT_TRUE(rig.Sees("Сохранено частями: 3"));
  rig.Tap("#video-open");  // the recorder has none to open
  EXPECT_TRUE(rig.Sees("Не удалось открыть видео."));
  // A visit to another window drops the message about the last result, though the test resets
  // nothing in the recorder.
  rig.Open(GameWindowKind::Map);
  rig.Open(GameWindowKind::VideoRecording);
  EXPECT_TRUE(rig.Sees("Запись выключена"));
}

TEST_F(Video, AFailureSaysWhatThePlayerCanDo) {
  // The failure is there before the window opens, so it must be told on opening and not just when
  // the state changes.
  recorder->result = Outcome::Failed;
  recorder->error = "writer: low-space";
  rig.Open(GameWindowKind::VideoRecording);
  EXPECT_TRUE(rig.Sees("Не удалось записать видео") && rig.Sees("освободите хотя бы 300 МБ"));
  // 0.001 h is 3.6 s and still shows as one minute, 20.9 h loses its fraction, and an endless time
  // becomes a dash.
  EXPECT_EQ(VideoRecordingWindow::VideoHours(0.001), "1 мин");
  EXPECT_EQ(VideoRecordingWindow::VideoHours(20.9), "20 ч");
  EXPECT_EQ(VideoRecordingWindow::VideoHours(1 / 0.0), "—");
}

TEST_F(Video, TheNotificationOfTheRecorderOpensTheWindow) {
  ScreenRecording::Audio.Set(0);
  rig.Open(GameWindowKind::VideoRecording);
  rig.Tap("#video-start");
  rig.Tap("#window-close");
  // The flag plays the tap on the notification while the window is closed. The window is expected
  // once the focus has gone and come back.
  recorder->openRequested = true;
  rig.engine.SetFocused(false);
  rig.Advance(0.1);
  rig.engine.SetFocused(true);
  rig.Advance(0.5);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::VideoRecording);
}

}  // namespace
}  // namespace orvessa
