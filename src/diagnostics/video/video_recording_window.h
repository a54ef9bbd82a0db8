#pragma once

#include "diagnostics/video/screen_recording.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Starts and stops recordings of the screen, and opens the last one. The HUD has a button for it if the device has a
// recorder.
class VideoRecordingWindow final : public GameWindow {
 public:
  VideoRecordingWindow(WindowSlot& slot, Engine& engine);

  // Returns a text like "12 мин", "2,5 ч" or "—".
  static std::string VideoHours(double hours);

  ScreenRecording recording;

 private:
  using Parent = ToolkitUI::Parent;

  // Labels of the built window that are updated regularly.
  struct StatusView {
    Ref<Label> title, time, line;
  };

  void Observe() override;
  void Open() override;
  void Leaving() override;
  void Close() override {
    if (IsOpen()) Leaving();
  }
  void BuildHud(Parent hud, Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return videoNotice; }
  bool Busy() const override { return false; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  bool IsOpen() const { return slot.Window() == GameWindowKind::VideoRecording; }
  void Say(std::string notice);
  void BuildStatus(Parent content);
  void BuildActions(Parent content);
  void BuildChoices(Parent content);
  void VideoChoice(Parent content, const char* title, std::string name, std::vector<std::string> choices,
                   const VideoPreference& preference);
  std::string EstimateText();
  void ShowStatus();

  Engine& engine;
  StatusView view;
  std::string videoNotice;
  std::int64_t videoUiRevision = 0, recorderRevision = 0;
};

}  // namespace orvessa
