#pragma once

#include <functional>
#include <string>

#include "engine/ui/controls.h"
#include "runtime/task.h"
#include "ui/base.h"

namespace engine {
struct Device;
}

namespace orvessa {

// Lets the player speak into the HUD's chat field. During a dictation the field shows what was typed and what has been
// understood so far; only the final words become the field's text.
class ChatDictation final : public MainTasks {
 public:
  static constexpr double DictationStartTimeout = 8;

  // `text` is the text of the chat field, and must outlive this object.
  ChatDictation(Device& device, const Clock& clock, std::string& text) : device(device), clock(clock), text(text) {}
  ~ChatDictation() { StopTasks(); }

  // Adds nothing on a device without speech recognition. A running dictation continues in the new field.
  void BuildDictationButton(const Ref<Element>& row, const Ref<TextField>& input);
  bool Active() const { return active; }
  void PollDictation();
  // Ends the dictation without a result.
  void Cancel();

  static std::string ComposeDictation(std::string_view typed, std::string_view spoken);
  // Returns the text for an error code of the device's recogniser.
  static std::string ErrorText(int code);

 private:
  Task<> ToggleDictation();
  void StartDictation();
  void Follow();
  void EndDictation(std::string hint = {});
  void ShowState();

  Device& device;
  const Clock& clock;
  std::string& text;
  Ref<TextField> field;
  Ref<ui::Button> button;
  bool active = false, permissionPending = false;
  double startedAt = 0, polledAt = 0;
};

}  // namespace orvessa
