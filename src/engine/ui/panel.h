#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/render/draw_list.h"
#include "engine/ui/element.h"
#include "engine/ui/panels.h"

namespace engine::ui {

class Composer;
class Layout;
class NameIndex;
class Styler;

// A tree of elements on the screen.
class Panel : public Object {
 public:
  ~Panel() override;

  // The root element, as large as the screen. It takes no pointer itself.
  Ref<Element> Root() const { return root; }
  int Order() const { return order; }
  // 0.25 to 8.
  void SetScale(float pixelsPerUnit);
  float Scale() const { return scale; }
  void SetFont(std::shared_ptr<const Font> font);

  // The topmost element there that takes pointers.
  Ref<Element> Pick(Vec2 point) const;
  // Screen pixels count from the bottom left corner.
  Vec2 FromScreen(Vec2 pixels) const;
  Vec2 ToScreen(Vec2 point) const;

  Ref<Element> Focused() const;
  Ref<Element> PointerHolder(int pointer) const;
  // Cancels a press: its whole road gets PointerCancel, and the pointer is ignored until its next press.
  void ReleasePointer(int pointer);
  // True when something in `layer` is pressed, an input method composes text there, or a drop-down is open.
  bool IsBusy(const Ref<Element>& layer) const;

  // The result of the last update, in pixels from the top left corner.
  const DrawList& Picture() const;

 protected:
  void Dispose() override;

 private:
  friend class Element;
  friend class FocusKeeper;
  friend class Panels;
  friend class Pointers;
  friend class Query;
  friend class TimerQueue;

  Panel(Panels& owner, int order);
  void FitScreen();
  bool IsSettled() const;
  void Settle();
  void Round();
  void Blame(const Ref<Element>& element);
  bool HasOldGlyphs() const;
  void Compose();

  Panels& owner;
  int order;
  float scale = 1;
  Vec2 pixels{0, 0};
  Ref<Element> root;
  std::unique_ptr<NameIndex> names;
  std::unique_ptr<Styler> styler;
  std::unique_ptr<Layout> layout;
  std::unique_ptr<Composer> composer;
  std::vector<Ref<Element>> restyled;  // elements that have yet to get StylesResolved
  Ref<Element> restless;               // the element whose handler last changed something
  std::uint32_t changes = 0;           // number of changes since the last handler that need another round
  std::uint32_t fontRevision = 0;
  bool needsComposing = true;
  bool gaveUp = false;  // the layout did not settle; reset in the next frame
  bool warned = false;
};

}  // namespace engine::ui
