#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "state/messages/chat.h"

namespace orvessa {

enum class ScreenMessageGroup { Top, Middle };

// Words that stand over the game for some seconds.
struct ScreenText {
  std::string text;
  double until = 0;  // on the client's clock
  engine::Color color{1, 1, 1, 1};
  ScreenMessageGroup group = ScreenMessageGroup::Top;  // this and `small` mean nothing for an announcement
  bool small = false;
  Snapshot<MainChatMessage> source;  // the system's line that it was made from, if any
};

// The newest few, oldest first. Whoever draws them compares the revision.
class ScreenTextList {
 public:
  explicit ScreenTextList(std::size_t capacity) : capacity(capacity) {}

  // Drops one that is blank or all but over. The same words move to the end.
  void Push(ScreenText line, double now);
  bool Expire(double now);
  void Reset();
  // `render(source)` gives the present text of each line that has a source.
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
