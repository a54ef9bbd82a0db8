#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "state/messages/chat.h"

namespace orvessa {

enum class ScreenMessageGroup { Top, Middle };

// A text that is shown over the game for some seconds.
struct ScreenText {
  std::string text;
  double until = 0;  // on the client's clock
  engine::Color color{1, 1, 1, 1};
  ScreenMessageGroup group = ScreenMessageGroup::Top;  // this and `small` are not used for announcements
  bool small = false;
  Snapshot<ChatMessage> source;  // the system's line from which the text was made, if any
};

// The newest few texts, oldest first. A change of the revision means that they have to be drawn anew.
class ScreenTextList {
 public:
  explicit ScreenTextList(std::size_t capacity) : capacity(capacity) {}

  // Ignores a text that is blank or about to expire. A repeated text moves to the end.
  void Push(ScreenText line, double now);
  void Expire(double now);
  void Reset();
  // `render(source)` returns the current text for each line that has a source.
  template <class F>
  void RenderAnew(F render) {
    for (ScreenText& line : lines) {
      std::string text = line.source ? render(*line.source) : line.text;
      revision += std::exchange(line.text, text) != text;
    }
  }

  const std::vector<ScreenText>& Lines() const { return lines; }
  std::int64_t Revision() const { return revision; }

 private:
  const std::size_t capacity;
  std::vector<ScreenText> lines;
  std::int64_t revision = 0;
};

}  // namespace orvessa
