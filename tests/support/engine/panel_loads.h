#pragma once

#include <vector>

#include "engine/ui/controls/label.h"
#include "engine/ui/controls/list_view.h"
#include "support/engine/panel_tester.h"

// Sample interfaces that measure the speed of panels: benchmarks time them, tests count what they cost.
// Each builds itself on the base sheet and runs no frame.
namespace engine::ui {

inline const Vec2 LoadScreen{1280, 720};

// A HUD of 400 elements.
class HudLoad {
 public:
  explicit HudLoad(PanelTester& ui);
  // Moves 48 plates and scales 60 bars.
  void Animate();
  // Writes 80 styles, 3 of them new.
  void Arrange();

 private:
  std::vector<Ref<Element>> plates, bars, blocks;
  int turn = 0;
};

// A window with 2,500 rows of 8 elements.
class WindowLoad {
 public:
  static constexpr int Rows = 2500, ElementsPerRow = 8;
  static constexpr float RowHeight = 60;

  explicit WindowLoad(PanelTester& ui);
  void ChangeText();
  void ScrollByRow();
  // Toggles a class of the root, for which the sheet gives all rows other sizes.
  void ToggleClass();

 private:
  Ref<Element> root;
  Ref<ScrollView> view;
  Ref<Label> changing;
  int turn = 0;
};

// A list of 48,000 rows.
class ListLoad {
 public:
  explicit ListLoad(PanelTester& ui);
  ~ListLoad() { Destroy(list); }
  void ScrollByPage();

  int rowsMade = 0;

 private:
  Ref<ListView> list;
};

// 5,000 labels, all with different texts.
void AddLabelsLoad(PanelTester& ui);

}  // namespace engine::ui
