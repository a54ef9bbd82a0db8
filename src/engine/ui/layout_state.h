#pragma once

#include <array>
#include <cmath>
#include <cstdint>

#include "engine/ui/style.h"

namespace engine::ui {

// The layout data of an element. Only Layout writes it.
struct LayoutState {
  // The size that a parent asks for, or has decided on. Sizes include padding and border; INFINITY means no limit.
  struct Question {
    Vec2 size{0, 0};
    float paddingBase = 0;  // the width that percentages of the padding count from
    // True when percentages of the children refer to this size: not when it follows from the content.
    std::array<bool, 2> definite{};
    std::uint8_t axis = 0;  // the size asked for: 0 width, 1 height
    bool operator==(const Question&) const = default;
  };
  struct Answer {
    Question question;
    float size = 0;
  };
  static constexpr int AnswersKept = 3;

  Rect rect{NAN, NAN, NAN, NAN};
  Rect reported{NAN, NAN, NAN, NAN};  // by the last GeometryChanged
  Edges margin, padding;
  Question arranged;
  std::array<Answer, AnswersKept> answers;  // most recently used first
  std::uint8_t answerCount = 0;
  bool forgot = false;     // an answer was dropped for lack of room
  bool collapsed = false;  // the element or an ancestor has Display None
};

}  // namespace engine::ui
