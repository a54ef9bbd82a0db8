#pragma once

#include <any>
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/base.h"
#include "engine/draw/painter.h"
#include "engine/math.h"
#include "engine/scene/object.h"
#include "engine/ui/events.h"
#include "engine/ui/layout_state.h"
#include "engine/ui/selector.h"
#include "engine/ui/style.h"
#include "engine/ui/timer.h"
#include "runtime/event.h"

namespace engine::ui {

class Element;
class Panel;
class StyleSheet;
struct ElementExtras;
struct ElementPicture;
struct Handler;
struct SharedStyle;

// Makes an element that has no parent yet.
template <class T = Element, class... Args>
Owned<T> Make(Args&&... args) {
  return Owned<T>(new T(std::forward<Args>(args)...));
}

// Where a control paints its content, in its own units. Own (0, 0) and the edges of both rectangles lie on whole
// pixels.
struct PaintContext {
  Painter& painter;
  Rect box;      // the whole element
  Rect content;  // inside border and padding
  float radius;  // of the box's corners
};

// A box in the tree of a panel. A parent owns its children.
class Element : public Object {
 public:
  Element();
  ~Element() override;

  // ---- The tree. Children go into Content(): the element itself, or the inner box of a scroll view.

  template <class T = Element, class... Args>
  Ref<T> Add(Args&&... args) {
    return Insert(AtEnd, Make<T>(std::forward<Args>(args)...));
  }
  // The index is clamped.
  template <class T>
  Ref<T> Insert(int at, Owned<T> child) {
    return Content()->Adopt(at, std::move(child));
  }
  // Past Content(), into the element itself.
  template <class T = Element, class... Args>
  Ref<T> AddInner(Args&&... args) {
    return Adopt(AtEnd, Make<T>(std::forward<Args>(args)...));
  }
  // Keep the result to use it again; drop it to destroy. Gives nothing for an element without a parent.
  Owned<Element> Remove();
  // Removes and destroys the children.
  void Clear();
  // Among its siblings: no Attached, no Detached.
  void MoveTo(int at);
  int Count() const;
  // None outside 0 .. Count() - 1.
  Ref<Element> Child(int at) const;
  // In its real parent; -1 without one.
  int Index() const { return index; }
  // The real parent, inner boxes included.
  Ref<Element> Parent() const { return parent; }
  virtual Ref<Element> Content();
  // None: not attached.
  Ref<Panel> GetPanel() const;

  // ---- Looking around: "#name", ".class", "#name.class" or nothing, and the type. Inner boxes are seen too.

  // Itself, then below, in document order.
  template <class T = Element>
  Ref<T> Find(std::string_view selector = {}) const {
    return static_cast<T*>(FindFirst(selector, &IsA<T>));
  }
  template <class T = Element>
  std::vector<Ref<T>> FindAll(std::string_view selector = {}) const {
    std::vector<Ref<T>> found;
    for (Element* element : FindEvery(selector, &IsA<T>)) found.emplace_back(static_cast<T*>(element));
    return found;
  }
  // Itself, then upwards.
  template <class T = Element>
  Ref<T> Closest(std::string_view selector = {}) const {
    return static_cast<T*>(FindAbove(selector, &IsA<T>));
  }
  // Itself included; false for none.
  bool Contains(const Ref<Element>& other) const;
  // "#shell/.window/#buy": for it and every ancestor the name, else the first class, else the type.
  std::string Path() const;

  // ---- Name, classes and states

  // Use this, not the field `name` of all objects: it keeps the panel's index.
  void SetName(std::string_view newName);
  const std::string& Name() const { return name; }
  // One or several, with blanks between.
  void AddClass(std::string_view names);
  void RemoveClass(std::string_view names);
  void ToggleClass(std::string_view names, bool on);
  bool HasClass(std::string_view wanted) const;
  // All of them, in the order of adding, with blanks between.
  const std::string& Classes() const { return classes; }
  // What selectors call it. A subclass of a control counts as that control.
  virtual std::string_view TypeName() const { return "box"; }

  // Sets Display to Flex or None.
  void Show(bool shown);
  // On a panel, and no Display None from here to the root.
  bool IsVisible() const;
  void SetEnabled(bool on);
  // Its own switch.
  bool IsEnabled() const { return enabled; }
  bool IsEnabledInTree() const { return !(states & State::Disabled); }
  // False: takes no pointer itself; its children still do.
  void SetPickable(bool on);
  bool IsPickable() const { return pickable; }
  void SetFocusable(bool on, bool isTabStop = true);
  bool IsFocusable() const { return focusable; }
  // For what lies over something that the keys belong to: below it only fields take the focus, and none by Tab.
  void LeaveKeys() { leavesKeys = true; }
  // The state :checked of selectors.
  void SetChecked(bool on);
  bool IsChecked() const { return states & State::Checked; }
  // Shows it as if it were in these states as well (bits of State), without being so: for galleries.
  void PretendStates(std::uint8_t bits);

  // ---- What it shows

  // Draws over its background, under its children: when it first comes into view, changes its size, or on Repaint.
  void SetPainter(std::function<void(Painter&)> paint);
  void Repaint();
  // The size of its content, given the room inside border and padding (INFINITY: no limit).
  void SetMeasure(std::function<Vec2(Vec2 available)> measure);
  // The content may have another size now. If it has not, nothing around it is laid out.
  void Remeasure();

  // ---- Events. A handler is void(E&) or void().

  // For as long as the element lives.
  template <class E, class F>
  void On(F handler, Phase phase = Phase::BubbleUp) {
    AddHandler(TypeOfEvent<E>, phase, AsHandler<E>(std::move(handler)));
  }
  // For as long as the result is kept.
  template <class E, class F>
  [[nodiscard]] Subscription Listen(F handler, Phase phase = Phase::BubbleUp) {
    return SubscriptionOf(AddHandler(TypeOfEvent<E>, phase, AsHandler<E>(std::move(handler))));
  }
  // Sends an event from the root down to this element and up again, as if the player had caused it.
  template <class E>
  void Send(E event = {}) {
    SendAlongRoad(TypeOfEvent<E>, event);
  }
  // Takes over a press that is going on, also one whose holder has just left the panel. Otherwise it does nothing.
  void CapturePointer(int pointer);
  bool HasPointer(int pointer) const;
  // Does nothing unless it is focusable, enabled and on a panel.
  void Focus();
  void Blur();
  bool HasFocus() const;

  // ---- Timers: real time, which passes only while the element is on a panel.

  // Once, after the next layout.
  Timer Next(std::function<void()> callback);
  Timer After(double seconds, std::function<void()> callback);
  Timer Every(double seconds, std::function<void()> callback, double first = 0);

  // ---- Styles

  // An equal value changes nothing and costs nothing. ArgumentError for a number that is not finite.
  template <class T>
  Element& Set(Property<T> property, std::type_identity_t<T> value) {
    SetInline(property.id, ToStyleValue(std::move(value)));
    return *this;
  }
  template <class T>
  Element& Set(const std::array<Property<T>, 4>& sides, std::type_identity_t<T> value) {
    for (Property<T> side : sides) Set(side, value);
    return *this;
  }
  // Back to the sheets.
  template <class T>
  Element& Unset(Property<T> property) {
    UnsetInline(property.id);
    return *this;
  }
  template <class T>
  std::optional<T> Inline(Property<T> property) const {
    const StyleValue* value = FindInline(property.id);
    return value ? std::optional<T>(FromStyleValue<T>(*value)) : std::nullopt;
  }
  // What holds after sheets, inheritance, inline styles and transitions, as of the last settle.
  template <class T>
  T Resolved(Property<T> property) const {
    return FromStyleValue<T>(ResolvedValue(property.id));
  }
  // All of that at once; good until the next settle.
  const Style& ResolvedStyle() const { return *shown; }
  // "--glyph-color"
  std::optional<Color> CustomColor(std::string_view property) const;
  std::optional<float> CustomNumber(std::string_view property) const;
  // Does nothing for none, and for one already there.
  void AddSheet(std::shared_ptr<const StyleSheet> sheet);
  void RemoveSheet(const std::shared_ptr<const StyleSheet>& sheet);

  // ---- Geometry, as of the last layout. Own units start at the top left corner, border included.

  // In its parent, before its own transform; NaN before the first layout.
  Rect LayoutRect() const { return layout.rect; }
  // In its own units, inside border and padding.
  Rect ContentRect() const;
  Edges Margin() const { return layout.margin; }
  Edges Border() const;
  Edges Padding() const { return layout.padding; }
  // Through all transforms. A rectangle gives the upright one around it.
  Vec2 ToPanel(Vec2 own) const;
  Rect ToPanel(Rect own) const;
  // NaN where a scale is 0.
  Vec2 FromPanel(Vec2 point) const;
  Rect FromPanel(Rect area) const;
  Rect PanelRect() const;

  std::string tooltip;  // kept for tests and accessibility; this layer never shows it
  std::any data;        // for the owner

 protected:
  // ---- For controls

  // Like the function of SetMeasure, which it calls unless overridden. Asked only while no child is in the flow.
  // Call Remeasure when the answer may differ; changes of the text's styles and of the panel's scale are noticed.
  virtual Vec2 MeasureContent(Vec2 available);
  // Paints over the background and under the function of SetPainter; Overflow Hidden cuts it. Call Repaint when it
  // would differ; changes of size, padding, radius, the text's styles, the scale and the font atlas are noticed.
  virtual void PaintContent(PaintContext& context);
  // Pixels per unit of its panel; 1 without one.
  float PanelScale() const;
  // While this is on, Panel::IsBusy is true for the element and all above it.
  void SetBusy(bool busy);
  // When the focused element leaves the panel it is asked for its state, and a successor of the same name and type
  // is given that, after it got the focus and before its FocusIn.
  virtual std::any SaveFocusState() const;
  virtual void RestoreFocusState(const std::any& state);
  // Runs a callback of the owner: what it throws is logged with the element's path, and counted.
  template <class F>
  void Guard(F&& callback) const {
    try {
      callback();
    } catch (...) {
      ReportFailure();
    }
  }

  void Dispose() override;

 private:
  friend class Composer;
  friend class Dispatch;
  friend class FocusKeeper;
  friend class Layout;
  friend class NameIndex;
  friend class Query;
  friend class Panel;
  friend class Pointers;
  friend class Styler;
  friend class TimerQueue;

  static constexpr int AtEnd = INT32_MAX;
  static constexpr std::size_t FewChildren = 16;
  using TypeTest = bool (*)(const Element&);
  using HandlerFunction = std::function<void(ElementEvent&)>;

  // Work that is due. Each "Below" leads from the root to the elements that have some.
  enum Dirt : std::uint16_t {
    NeedsMatch = 1 << 0,   // other rules may hold
    NeedsValues = 1 << 1,  // inline, inherited or running values changed
    StylesBelow = 1 << 2,
    NeedsMeasure = 1 << 3,
    MeasureBelow = 1 << 4,
    NeedsArrange = 1 << 5,
    ArrangeBelow = 1 << 6,
    NeedsReach = 1 << 7,
    NeedsBoxPaint = 1 << 8,
    NeedsContentPaint = 1 << 9,
    Unstyled = 1 << 10,  // has had no styles on this panel yet
  };
  static constexpr std::uint16_t StyleDirt = NeedsMatch | NeedsValues | StylesBelow;
  static constexpr std::uint16_t MeasureDirt = NeedsMeasure | MeasureBelow;
  static constexpr std::uint16_t ArrangeDirt = NeedsArrange | ArrangeBelow;

  template <class T>
  static bool IsA(const Element& element) {
    return dynamic_cast<const T*>(&element) != nullptr;
  }
  template <class E, class F>
  static HandlerFunction AsHandler(F handler) {
    return [handler = std::move(handler)]([[maybe_unused]] ElementEvent& event) mutable {
      if constexpr (std::is_invocable_v<F&, E&>) {
        handler(static_cast<E&>(event));
      } else {
        handler();
      }
    };
  }
  template <class T>
  Ref<T> Adopt(int at, Owned<T> child) {
    Ref<T> adopted = child;
    CheckAdoption(child.Get());
    child.Release();
    LinkChild(at, *adopted.Get());
    return adopted;
  }

  void CheckAdoption(const Element* child) const;
  void LinkChild(int at, Element& child);
  void Unlink();
  void DestroyChildren();
  void Renumber(int from);
  void EnterPanel(Panel& entered, std::vector<Ref<Element>>& listeners);
  void LeavePanel(std::vector<Ref<Element>>& listeners);
  void Announce();
  void SpreadDisabled();
  void SetState(std::uint8_t which, bool on);
  bool IsDisplayed() const;
  bool IsInFlow() const { return shown->display != Display::None && shown->position != Position::Absolute; }
  bool HasChildInFlow() const;
  void PrefetchBeyond(std::size_t child) const;
  void Prefetch(std::size_t hops) const;
  void MarkIfMentioned(std::string_view word);
  ElementExtras& Extras();

  Element* FindFirst(std::string_view selector, TypeTest test) const;
  std::vector<Element*> FindEvery(std::string_view selector, TypeTest test) const;
  Element* FindAbove(std::string_view selector, TypeTest test) const;

  std::shared_ptr<Handler> AddHandler(EventType type, Phase phase, HandlerFunction function);
  Subscription SubscriptionOf(const std::shared_ptr<Handler>& handler);
  bool Handles(EventType type) const;
  void SendAlongRoad(EventType type, ElementEvent& event);
  void ReportFailure() const;

  void SetInline(std::uint8_t property, StyleValue value);
  void UnsetInline(std::uint8_t property);
  const StyleValue* FindInline(std::uint8_t property) const;
  StyleValue ResolvedValue(std::uint8_t property) const;

  void Mark(Dirt own, Dirt above);
  void MarkMoved();
  void MarkPaint(Dirt which);
  Affine Transform(Vec2 size) const;
  Affine InParent() const;
  Affine InPanel() const;
  Rect ReachInParent() const;

  // What passes over many siblings read stands together.
  std::uint16_t dirt = Unstyled;
  std::uint8_t states = 0, pretended = 0;
  bool enabled = true, pickable = true, focusable = false, tabStop = false, leavesKeys = false;
  bool hearsStyles = false, hearsGeometry = false;  // it has had a handler for these: the passes need not look
  bool announced = false;                           // the last that it heard, or did not care for, was Attached
  bool changesInherited = false;                    // it hands down other values than its shared style does
  Rect reach{NAN, NAN, NAN, NAN};                   // around it and all that it shows below it, in its parent
  const Style* shown;                               // that of `shared`, or `own`
  LayoutState layout;
  Rect ownReach{NAN, NAN, NAN, NAN};  // `reach` before the transform, in its own units

  Element* parent = nullptr;
  Panel* panel = nullptr;
  std::vector<Element*> children;
  int index = -1;
  int nameSlot = -1;
  Word indexedName = 0;
  std::uint32_t firstSettle = 0;
  std::string classes;
  std::shared_ptr<SharedStyle> shared;
  std::unique_ptr<Style> own;
  std::vector<Declaration> inlineStyles;
  std::vector<std::shared_ptr<Handler>> handlers;
  std::unique_ptr<ElementExtras> extras;
  std::unique_ptr<ElementPicture> picture;
};

}  // namespace engine::ui
