/*
 * Scrolls by shifting a content element within a clipping viewport. Wheel, drag, glide, thumb,
 * ScrollTo and Reveal all end in Move, which clamps the offset to `limit`, places content and
 * thumbs and then calls the handlers. FitLayout works out `limit` from the layout and applies
 * `wish`, an offset that may still be out of reach. With KeepScroll, Leave stores the state in the
 * memory of the panels, and the next view with the same path and index takes it up at its first
 * layout.
 */
#include "engine/ui/controls/scroll_view.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "engine/ui/controls/parts.h"
#include "engine/ui/panel.h"
#include "runtime/errors.h"
#include "runtime/text.h"

namespace engine::ui {
namespace {

// These index `axes` as well as the components of vectors, so the values must stay 0 and 1.
constexpr int X = 0, Y = 1;
constexpr float DragThreshold = 10, WheelNotch = 54, ShortestThumb = 24;
// Content that is longer than the viewport by less than this fits.
constexpr double LimitSlack = 0.02;
// The speed falls by e six times a second, so from the highest it comes to rest within a second.
constexpr double Friction = 6, HighestSpeed = 6000, RestingSpeed = 20;
// In seconds: the period over which the speed of a drag is averaged, and the time after which a resting finger no
// longer throws the view.
constexpr double SpeedMemory = 0.03, StandingStill = 0.1;
// In seconds. The successor of a view must have its first layout within this time, because
// TakePlace erases older entries before it looks for one.
constexpr double KeptFor = 0.5;

Panels& AllPanels() { return Engine::Current().panels; }

}  // namespace

// The scroll state kept across rebuilds, shared between a view and the memory of the panels. The entry is added when
// the view takes its place and filled when it leaves, so that ForgetScrolls also affects views that are about to be
// destroyed.
struct ScrollView::Kept {
  std::optional<double> leftAt;
  Exact offset{0};
  std::optional<Exact> wish;
  Motion motion;

  // An entry whose view has not left has no `leftAt` and does not grow stale.
  bool IsStale() const { return leftAt && AllPanels().Now() - *leftAt > KeptFor; }
};

ScrollView::ScrollView(bool vertical, bool horizontal) {
  axes[X].scrolls = horizontal;
  axes[Y].scrolls = vertical;
  viewport = AddPart(*this, "scroll-viewport");
  viewport->Set(style::Overflow, Overflow::Hidden).Set(style::FlexGrow, 1);
  content = AddPart(*viewport, "scroll-content");
  content->Set(style::FlexGrow, 1).Set(style::FlexShrink, 0);
  if (horizontal) viewport->Set(style::FlexDirection, FlexDirection::Row);
  if (horizontal && !vertical) content->Set(style::FlexDirection, FlexDirection::Row);
  // Without this the content would be stretched to the width of the viewport instead of taking its
  // own.
  if (horizontal && vertical) content->Set(style::AlignSelf, Align::Start);
  for (const int axis : {Y, X}) {
    if (axes[axis].scrolls) AddBar(axis);
  }

  for (const Ref<Element>& box : {viewport, content}) box->On<GeometryChanged>([this] { FitLayout(); });
  On<Attached>([this] {
    // A view that returns with its old size gets no GeometryChanged.
    if (std::isfinite(LayoutRect().width)) Next([this] { FitLayout(); });
  });
  On<Detached>([this] { Leave(); });
  // Listens on the way down, so that a press is noted even if a child stops it.
  On<PointerDown>([this](PointerDown& event) { OnPress(event); }, Phase::TrickleDown);
  On<PointerMove>([this](PointerMove& event) { OnMove(event); });
  On<PointerUp>([this](PointerUp& event) { OnRelease(event); }, Phase::TrickleDown);
  On<PointerCancel>(
      [this](PointerCancel& event) {
        if (event.pointer == motion.pointer) motion = {};
      },
      Phase::TrickleDown);
  On<Wheel>([this](Wheel& event) { OnWheel(event); });
}

void ScrollView::Dispose() {
  Leave();
  Element::Dispose();
}

// ---- The offset

void ScrollView::ScrollTo(Vec2 wanted) {
  if (!std::isfinite(wanted.x) || !std::isfinite(wanted.y)) throw ArgumentError("A scroll offset is not finite");
  Interrupt();
  // Negative values become 0, as do axes that do not scroll. The upper end is left open: with a
  // limit of 300, a wish for 500 moves to 300 now and to 500 once the content has grown enough.
  wish = glm::max(Exact(wanted), 0.0) * Exact(axes[X].scrolls, axes[Y].scrolls);
  if (laidOut) FitLayout();
}

void ScrollView::Reveal(const Ref<Element>& element) {
  if (!element || !content->Contains(element)) return;
  Interrupt();
  // Repeats this after the next layout, because the element may be new or about to move.
  wishToReveal = element;
  Next([this] {
    if (const Ref<Element> wished = std::exchange(wishToReveal, {})) RevealNow(*wished);
  });
  if (laidOut) RevealNow(*element);
}

void ScrollView::RevealNow(const Element& element) {
  const Rect area = content->FromPanel(element.PanelRect());
  if (!std::isfinite(area.x + area.y + area.width + area.height) || !element.IsVisible()) return;
  // The origin is added because the children stand that much nearer to 0 than their place in the
  // scroll range.
  const Exact start = Exact(area.Position() + content->LayoutRect().Position()) + origin;
  const Exact end = start + Exact(area.Size() - viewport->LayoutRect().Size());
  // Moves no further than needed. For an element 30 high at 250 in a viewport of 100, the offsets
  // 180 to 250 show it whole: from 0 it goes to 180, from 300 to 250, and 200 stays. If the
  // element is longer than the viewport, `end` is the greater one, hence min and max.
  Move(glm::clamp(offset, glm::min(start, end), glm::max(start, end)));
}

void ScrollView::OnScroll(std::function<void(Vec2)> handler) { scrollHandlers.push_back(std::move(handler)); }

void ScrollView::FitLayout() {
  // A hidden view has no size; its offset is kept until it is shown again.
  if (!IsVisible() || !std::isfinite(content->LayoutRect().width)) return;
  const Vec2 view = viewport->LayoutRect().Size();
  if (axes[X].scrolls && axes[Y].scrolls) content->Set(style::MinHeight, viewport->ContentRect().height);
  const Edges margin = content->Margin(), padding = viewport->Padding();
  const Vec2 length(content->LayoutRect().MaxX() + margin.right + padding.right,
                    content->LayoutRect().MaxY() + margin.bottom + padding.bottom);
  for (const int axis : {X, Y}) {
    const double beyond = double(length[axis]) - view[axis];
    limit[axis] = axes[axis].scrolls && beyond > LimitSlack ? beyond : 0;
    FitBar(axis);
  }
  // Must come after `limit` is known and before `wish` is read, because taking up an earlier
  // scroll sets the wish.
  if (!std::exchange(laidOut, true)) TakePlace(true);

  const Exact wanted = wish.value_or(offset);
  if (glm::all(glm::lessThanEqual(wanted, limit))) wish.reset();
  Move(wanted);
}

void ScrollView::Move(Exact wanted) {
  wanted = glm::clamp(wanted, Exact(0), limit);
  // Without a change no handler is called, which also ends the recursion when a handler scrolls to
  // the place already reached.
  if (std::exchange(offset, wanted) == wanted) return;
  PlaceContent();
  for (const int axis : {X, Y}) PlaceThumb(axis);
  // Counts the handlers present at the start, so one that is added during a call waits for the
  // next move.
  auto handler = scrollHandlers.begin();
  for (std::size_t left = scrollHandlers.size(); left > 0 && !IsDying(); --left, ++handler)
    Guard([&] { (*handler)(Scroll()); });
}

void ScrollView::SetOrigin(Exact newOrigin) {
  origin = newOrigin;
  PlaceContent();
}

void ScrollView::PlaceContent() {
  // The difference is taken before the cast to float, so small distances stay exact far down a
  // long content: 1000000 - 1000012.25 gives -12.25.
  content->Set(style::Translate, {float(origin.x - offset.x), float(origin.y - offset.y)});
}

bool ScrollView::CanMove(int axis, double towards) const {
  // Also false for no movement at all.
  return towards < 0 ? offset[axis] > 0 : towards > 0 && offset[axis] < limit[axis];
}

// ---- Bars

void ScrollView::SetBars(Bar vertical, Bar horizontal) {
  axes[Y].mode = vertical;
  axes[X].mode = horizontal;
  for (const int axis : {X, Y}) FitBar(axis);
}

void ScrollView::AddBar(int axis) {
  const Ref<Element> bar = AddPart(*this, axis == Y ? "scroll-bar vertical" : "scroll-bar horizontal");
  bar->Set(style::Position, Position::Absolute).Set(style::Right, 0).Set(style::Bottom, 0);
  bar->Set(axis == Y ? style::Top : style::Left, 0);
  if (axis == X) bar->Set(style::FlexDirection, FlexDirection::Row);
  // AddPart has switched this off. The thumb stays unpickable, so a press on it reaches the bar.
  bar->SetPickable(true);
  bar->Show(false);
  bar->On<GeometryChanged>([this, axis] { FitBar(axis); });
  bar->On<PointerDown>([this, axis](PointerDown& event) { DragThumb(axis, event, true); });
  bar->On<PointerMove>([this, axis](PointerMove& event) { DragThumb(axis, event, false); });
  axes[axis].bar = bar;
  axes[axis].thumb = AddPart(*bar, "scroll-thumb");
}

void ScrollView::FitBar(int axis) {
  Axis& own = axes[axis];
  if (!own.bar) return;
  own.bar->Show(own.mode == Bar::Auto && limit[axis] > 0);
  const float room = own.bar->LayoutRect().Size()[axis], view = viewport->LayoutRect().Size()[axis];
  if (!(room > 0) || !(view > 0)) return;
  // The thumb has the share of the bar that the viewport has of the whole length: with a bar and a
  // viewport of 200 and a limit of 600 it is 50 long, which leaves a travel of 150.
  const float length = std::min(room, std::max(ShortestThumb, float(room * view / (view + limit[axis]))));
  own.thumb->Set(axis == Y ? style::Height : style::Width, length);
  own.travel = room - length;
  PlaceThumb(axis);
}

void ScrollView::PlaceThumb(int axis) {
  if (!axes[axis].thumb || limit[axis] <= 0) return;
  const float at = axes[axis].travel * float(offset[axis] / limit[axis]);
  axes[axis].thumb->Set(style::Translate, axis == Y ? Offset{0, at} : Offset{at, 0});
}

void ScrollView::DragThumb(int axis, PointerEvent& event, bool begins) {
  Axis& own = axes[axis];
  if (!own.bar->HasPointer(event.pointer) || own.travel <= 0) return;
  if (begins) {
    const float length = own.thumb->LayoutRect().Size()[axis], inThumb = own.thumb->FromPanel(event.position)[axis];
    // A press on the thumb keeps hold of that point; a press beside it takes the thumb by its
    // middle, which jumps to the pointer.
    own.grip = inThumb >= 0 && inThumb <= length ? inThumb : length / 2;
  } else {
    // Otherwise OnMove would get the same event and drag the content as well.
    event.Stop();
  }
  Exact wanted = offset;
  // The reverse of PlaceThumb: with a travel of 150 and a limit of 600, a pointer at 95 with a
  // grip of 20 gives (95 - 20) / 150 * 600 = 300.
  wanted[axis] = (own.bar->FromPanel(event.position)[axis] - own.grip) / own.travel * limit[axis];
  if (std::isfinite(wanted[axis])) Move(wanted);
}

// ---- Dragging and wheel

void ScrollView::Interrupt() {
  wish.reset();
  wishToReveal = {};
  // During a drag the speed is still being measured and is kept for the throw.
  if (!motion.dragging) motion.speed = Exact(0);
  // A count of 1 means that the memory has let go of the entry while the view still holds it. New
  // scrolling is worth keeping again, so the view gets a new entry.
  if (laidOut && kept.use_count() == 1) TakePlace(false);
}

void ScrollView::OnPress(const PointerDown& event) {
  // A second pointer is ignored as long as the first one drags and is held.
  if (event.button != 0 || (motion.dragging && HasPointer(motion.pointer))) return;
  Interrupt();
  motion = {.pointer = event.pointer, .pressedAt = event.position};
  motion.offsetAtPress = motion.sampledOffset = offset;
  motion.sampledAt = AllPanels().Now();
}

void ScrollView::OnMove(PointerMove& event) {
  if (event.pointer != motion.pointer || !GetPanel() || !GetPanel()->PointerHolder(event.pointer)) return;
  // Positive when the pointer moves up or left, which raises the offset: pressed at 300 and now at
  // 260 gives 40.
  const Exact pull(FromPanel(motion.pressedAt) - FromPanel(event.position));
  if (!std::isfinite(pull.x + pull.y)) return;
  if (!motion.dragging) {
    // An axis that is already at its end does not start a drag, so the event goes on and an outer
    // view can take it.
    const auto takes = [&](int axis) { return std::abs(pull[axis]) > DragThreshold && CanMove(axis, pull[axis]); };
    if (!takes(X) && !takes(Y)) return;
    motion.dragging = true;
    CapturePointer(event.pointer);
  }
  event.Stop();
  if (IsDying()) return;
  // Ignores the distance dragged beyond an end, so that dragging back takes effect at once.
  const Exact wanted = glm::clamp(motion.offsetAtPress + pull, Exact(0), limit);
  // With a limit of 300, a press at offset 280 and a pull of 50, this becomes 250; pulling back to
  // 40 then gives 290 at once.
  motion.offsetAtPress = wanted - pull;
  SampleSpeed(wanted);
  Move(wanted);
}

void ScrollView::SampleSpeed(Exact reached) {
  const double now = AllPanels().Now(), passed = now - motion.sampledAt;
  // Moves at the same time are not lost: the sampled offset stays, so the next sample covers them.
  if (passed <= 0) return;
  // The old speed fades with the time passed, not with the number of events: after 0.03 seconds it
  // still counts for 37 percent.
  motion.speed = glm::mix((reached - motion.sampledOffset) / passed, motion.speed, std::exp(-passed / SpeedMemory));
  motion.sampledOffset = reached;
  motion.sampledAt = now;
}

void ScrollView::OnRelease(const PointerUp& event) {
  if (event.pointer != motion.pointer || event.button != 0) return;
  const bool thrown = motion.dragging && AllPanels().Now() - motion.sampledAt < StandingStill;
  // Replaces the whole motion, so the pointer and the drag are forgotten and only the speed lives
  // on.
  motion = {.speed = thrown ? glm::clamp(motion.speed, -HighestSpeed, HighestSpeed) : Exact(0)};
  if (thrown) StartGliding();
}

void ScrollView::StartGliding() {
  // The first step of the glide must count from the release, not from the last move.
  motion.sampledAt = AllPanels().Now();
  if (gliding)
    gliding->Restart();
  else
    gliding = Every(0, [this] { Glide(); });
}

void ScrollView::Glide() {
  for (const int axis : {X, Y}) {
    // An axis that has reached its end stops alone, while the other may glide on.
    if (!motion.dragging && !CanMove(axis, motion.speed[axis])) motion.speed[axis] = 0;
  }
  if (motion.dragging || glm::length(motion.speed) < RestingSpeed) return gliding->Pause();
  // Solves the slowing down exactly for the time passed, so the way does not depend on the frame
  // rate. A speed of 600 covers 600 * (1 - 0.549) / 6 = 45 in a tenth of a second and falls to
  // 329.
  const double now = AllPanels().Now(), left = std::exp(-Friction * (now - std::exchange(motion.sampledAt, now)));
  const Exact way = motion.speed * (1 - left) / Friction;
  motion.speed *= left;
  Move(offset + way);
}

void ScrollView::OnWheel(Wheel& event) {
  Exact step = Exact(event.delta.x, -event.delta.y) * double(WheelNotch);
  // A view that scrolls only sideways follows an ordinary vertical wheel, too.
  if (!axes[Y].scrolls) step = {step.x + step.y, 0};
  Interrupt();
  // At the end of the content the event is not stopped, so that an outer view can scroll.
  if (!CanMove(X, step.x) && !CanMove(Y, step.y)) return;
  event.Stop();
  Move(offset + step);
}

// ---- Across rebuilds

void ScrollView::KeepScroll() {
  // Before the first layout nothing is entered here, because FitLayout does it then.
  if (!std::exchange(keeps, true) && laidOut) TakePlace(false);
}

void ScrollView::TakePlace(bool arrives) {
  if (!keeps) return;
  auto& memory = AllPanels().scrollMemory;
  std::erase_if(memory, [](const auto& entry) {
    // The memory holds values of other types as well; for those the cast gives null and they stay.
    const auto* record = std::any_cast<std::shared_ptr<Kept>>(&entry.second);
    return record && (*record)->IsStale();
  });
  kept = std::make_shared<Kept>();
  const std::any before = std::exchange(memory[Concat(Path(), "@", Index())], kept);
  const auto* earlier = std::any_cast<std::shared_ptr<Kept>>(&before);
  // An entry without `leftAt` belongs to a view that has not left, so its scroll is not taken
  // over.
  if (arrives && earlier && (*earlier)->leftAt) GoOnFrom(**earlier);
}

void ScrollView::GoOnFrom(const Kept& earlier) {
  if (wish) return;  // the owner has already set an offset
  wish = earlier.wish.value_or(earlier.offset);
  motion = earlier.motion;
  if (motion.dragging) {
    CapturePointer(motion.pointer);
    // The finger may have been lifted in between or the pointer refused; the drag then ends here.
    if (!HasPointer(motion.pointer)) motion = {};
  } else if (glm::length(motion.speed) >= RestingSpeed) {
    StartGliding();
  }
}

void ScrollView::Leave() {
  // Writes into the shared record, which the memory finds filled if it still holds it. The view
  // gives up its share, so the second call, from Detached or Dispose, stores nothing.
  if (kept) *std::exchange(kept, {}) = {AllPanels().Now(), offset, wish, motion};
  motion = {};
  // If the view is attached again, its next layout then passes through TakePlace once more.
  laidOut = false;
}

}  // namespace engine::ui
