#pragma once

#include <array>
#include <functional>
#include <list>
#include <memory>
#include <optional>

#include "engine/ui/element.h"

namespace engine::ui {

// Shows a section of its inner box, which is Content(). Inside: .scroll-viewport, .scroll-content, and for each axis a
// .scroll-bar (.vertical or .horizontal) with its .scroll-thumb. The content of one that scrolls only sideways is a
// row.
class ScrollView : public Element {
 public:
  enum class Bar { Auto, Hidden };

  explicit ScrollView(bool vertical = true, bool horizontal = false);

  void SetBars(Bar vertical, Bar horizontal);
  Ref<Element> Content() override { return content; }
  Ref<Element> Viewport() const { return viewport; }
  Vec2 Scroll() const { return Vec2(offset); }
  // The largest Scroll().
  Vec2 Limit() const { return Vec2(limit); }
  // Scrolls to an offset. If the content is not large enough yet, this is attempted again after each layout, until the
  // offset is reached or replaced, or the player presses or wheels the view.
  void ScrollTo(Vec2 wanted);
  // Scrolls by the least distance that shows `element`, which need not have been laid out yet.
  void Reveal(const Ref<Element>& element);
  void OnScroll(std::function<void(Vec2)> handler);
  // Keeps the scroll state across a rebuild: a new view in the place of this one continues its offset, drag and speed,
  // if it comes within half a second.
  void KeepScroll();

  std::string_view TypeName() const override { return "scroll-view"; }

 protected:
  void Dispose() override;

 private:
  friend class ListView;
  // Long lists reach numbers at which a float moves in visible steps.
  using Exact = glm::dvec2;

  // The state of a drag, or of the movement after it.
  struct Motion {
    int pointer = -1;  // the pointer whose press is a drag, or may become one
    bool dragging = false;
    Vec2 pressedAt{0, 0};  // in panel units
    Exact offsetAtPress{0}, sampledOffset{0};
    double sampledAt = 0;
    Exact speed{0};  // units a second
  };
  struct Axis {
    bool scrolls = false;
    Bar mode = Bar::Auto;
    Ref<Element> bar, thumb;
    float travel = 0, grip = 0;  // length that the thumb can move over, and offset of the press in it
  };
  struct Kept;

  void AddBar(int axis);
  void FitBar(int axis);
  void PlaceThumb(int axis);
  void DragThumb(int axis, PointerEvent& event, bool begins);
  void FitLayout();
  void Move(Exact wanted);
  void SetOrigin(Exact newOrigin);
  void PlaceContent();
  void RevealNow(const Element& element);
  bool CanMove(int axis, double towards) const;
  void Interrupt();
  void OnPress(const PointerDown& event);
  void OnMove(PointerMove& event);
  void OnRelease(const PointerUp& event);
  void OnWheel(Wheel& event);
  void SampleSpeed(Exact reached);
  void StartGliding();
  void Glide();
  void TakePlace(bool arrives);
  void GoOnFrom(const Kept& earlier);
  void Leave();

  Ref<Element> viewport, content;
  std::array<Axis, 2> axes;  // x, y
  Exact offset{0}, limit{0};
  Exact origin{0};  // the offset that the content's own coordinates count from
  std::optional<Exact> wish;
  Ref<Element> wishToReveal;
  Motion motion;
  std::optional<Timer> gliding;
  bool keeps = false, laidOut = false;
  std::shared_ptr<Kept> kept;
  std::list<std::function<void(Vec2)>> scrollHandlers;
};

}  // namespace engine::ui
