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

// The surface on which a control paints its content, in its own units. The origin and the edges of both rectangles lie
// on whole pixels.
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
  // Adds a child to the element itself instead of Content().
  template <class T = Element, class... Args>
  Ref<T> AddInner(Args&&... args) {
    return Adopt(AtEnd, Make<T>(std::forward<Args>(args)...));
  }
  // Removes the element from its parent. Keep the result to use the element again, or drop it to destroy the element.
  // Empty for an element without a parent.
  Owned<Element> Remove();
  // Removes and destroys the children.
  void Clear();
  // Moves the element among its siblings, without Attached or Detached.
  void MoveTo(int at);
  int Count() const;
  // Empty for an index outside 0 .. Count() - 1.
  Ref<Element> Child(int at) const;
  // The index in its real parent; -1 without one.
  int Index() const { return index; }
  // The real parent, inner boxes included.
  Ref<Element> Parent() const { return parent; }
  virtual Ref<Element> Content();
  // Empty while the element is not on a panel.
  Ref<Panel> GetPanel() const;

  // ---- Searching by "#name", ".class", "#name.class" or nothing, and by type. Inner boxes are included.

  // Searches the element itself, then those below it, in document order.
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
  // Searches the element itself, then its ancestors.
  template <class T = Element>
  Ref<T> Closest(std::string_view selector = {}) const {
    return static_cast<T*>(FindAbove(selector, &IsA<T>));
  }
  // True for the element itself and everything below it; false for an empty reference.
  bool Contains(const Ref<Element>& other) const;
  // The path from the root, as in "#shell/.window/#buy": the name of each element, else its first class, else its type.
  std::string Path() const;

  // ---- Name, classes and states

  // Use this, not the field `name` of all objects: it keeps the panel's index.
  void SetName(std::string_view newName);
  const std::string& Name() const { return name; }
  // One class or several, separated by blanks.
  void AddClass(std::string_view names);
  void RemoveClass(std::string_view names);
  void ToggleClass(std::string_view names, bool on);
  bool HasClass(std::string_view wanted) const;
  // All of them, in the order of adding, with blanks between.
  const std::string& Classes() const { return classes; }
  // The type name for selectors. A subclass of a control counts as that control.
  virtual std::string_view TypeName() const { return "box"; }

  // Sets Display to Flex or None.
  void Show(bool shown);
  // True when the element is on a panel, and neither it nor an ancestor has Display None.
  bool IsVisible() const;
  void SetEnabled(bool on);
  // The element's own flag, regardless of its ancestors.
  bool IsEnabled() const { return enabled; }
  bool IsEnabledInTree() const { return !(states & State::Disabled); }
  // An element that is not pickable ignores pointers itself, but its children do not.
  void SetPickable(bool on);
  bool IsPickable() const { return pickable; }
  void SetFocusable(bool on, bool isTabStop = true);
  bool IsFocusable() const { return focusable; }
  // For elements that lie above something that needs the keys: below them only text fields take the focus, and none by
  // Tab.
  void LeaveKeys() { leavesKeys = true; }
  // The state :checked of selectors.
  void SetChecked(bool on);
  bool IsChecked() const { return states & State::Checked; }
  // Shows the element as if it also had these states (bits of State), without changing them: for galleries.
  void PretendStates(std::uint8_t bits);

  // ---- Content

  // Sets a function that draws above the background and below the children. Called when the element first comes into
  // view, changes its size, and on Repaint.
  void SetPainter(std::function<void(Painter&)> paint);
  void Repaint();
  // Sets a function that returns the size of the content, given the space inside border and padding (INFINITY: no
  // limit).
  void SetMeasure(std::function<Vec2(Vec2 available)> measure);
  // Call this when the size of the content may have changed. If it has not, nothing around the element is laid out.
  void Remeasure();

  // ---- Events. A handler is void(E&) or void().

  // Adds a handler for as long as the element exists.
  template <class E, class F>
  void On(F handler, Phase phase = Phase::BubbleUp) {
    AddHandler(TypeOfEvent<E>, phase, AsHandler<E>(std::move(handler)));
  }
  // Adds a handler for as long as the result is kept.
  template <class E, class F>
  [[nodiscard]] Subscription Listen(F handler, Phase phase = Phase::BubbleUp) {
    return SubscriptionOf(AddHandler(TypeOfEvent<E>, phase, AsHandler<E>(std::move(handler))));
  }
  // Sends an event from the root down to this element and up again, as if the player had caused it.
  template <class E>
  void Send(E event = {}) {
    SendAlongRoad(TypeOfEvent<E>, event);
  }
  // Takes over a press in progress, even if its holder has just left the panel. Without one it has no effect.
  void CapturePointer(int pointer);
  bool HasPointer(int pointer) const;
  // Does nothing unless it is focusable, enabled and on a panel.
  void Focus();
  void Blur();
  bool HasFocus() const;

  // ---- Timers: real time, which passes only while the element is on a panel.

  // Calls `callback` once, after the next layout.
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
  // Removes an inline style, so that the sheets apply again.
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
  // The value after sheets, inheritance, inline styles and transitions, as of the last settle.
  template <class T>
  T Resolved(Property<T> property) const {
    return FromStyleValue<T>(ResolvedValue(property.id));
  }
  // All resolved values at once; valid until the next settle.
  const Style& ResolvedStyle() const { return *shown; }
  // The value of a custom property such as "--glyph-color".
  std::optional<Color> CustomColor(std::string_view property) const;
  std::optional<float> CustomNumber(std::string_view property) const;
  // Ignores null, and sheets that were already added.
  void AddSheet(std::shared_ptr<const StyleSheet> sheet);
  void RemoveSheet(const std::shared_ptr<const StyleSheet>& sheet);

  // ---- Geometry, as of the last layout. Own units start at the top left corner, border included.

  // The rectangle in its parent, before its own transform; NaN before the first layout.
  Rect LayoutRect() const { return layout.rect; }
  // The rectangle inside border and padding, in the element's own units.
  Rect ContentRect() const;
  Edges Margin() const { return layout.margin; }
  Edges Border() const;
  Edges Padding() const { return layout.padding; }
  // Convert from own units to those of the panel, through all transforms. A rectangle gives its axis-aligned bounds.
  Vec2 ToPanel(Vec2 own) const;
  Rect ToPanel(Rect own) const;
  // NaN where a scale is 0.
  Vec2 FromPanel(Vec2 point) const;
  Rect FromPanel(Rect area) const;
  Rect PanelRect() const;

  std::string tooltip;  // explains the element; the owner of the panel shows it
  std::any data;        // for the owner

 protected:
  // ---- For controls

  // Returns the size of the content; by default it calls the function of SetMeasure. Called only while no child is in
  // the flow. Call Remeasure when the result may differ; changes of the text's styles and of the panel's scale are
  // detected.
  virtual Vec2 MeasureContent(Vec2 available);
  // Paints above the background and below the function of SetPainter; Overflow Hidden clips it. Call Repaint when it
  // would draw something else; changes of size, padding, radius, the text's styles, the scale and the font atlas are
  // detected.
  virtual void PaintContent(PaintContext& context);
  // Pixels per unit of its panel; 1 without one.
  float PanelScale() const;
  // While this is on, Panel::IsBusy is true for the element and all above it.
  void SetBusy(bool busy);
  // Called when the focused element leaves the panel. The state is given to a successor of the same name and type,
  // after it got the focus and before its FocusIn.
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

  // Pending work. Each "Below" marks the path from the root to elements that have some.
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

  // These members are kept together because passes over many siblings read them.
  std::uint16_t dirt = Unstyled;
  std::uint8_t states = 0, pretended = 0;
  bool enabled = true, pickable = true, focusable = false, tabStop = false, leavesKeys = false;
  bool hearsStyles = false, hearsGeometry = false;  // handlers for these were ever added: passes skip the others
  bool announced = false;                           // the last of Attached and Detached that applied was Attached
  bool changesInherited = false;                    // passes on other values than its shared style does
  Rect reach{NAN, NAN, NAN, NAN};                   // bounds of everything that it and its children show, in its parent
  const Style* shown;                               // the style of `shared`, or `own`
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
