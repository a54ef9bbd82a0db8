#pragma once

#include <functional>
#include <vector>

#include "engine/ui/controls/scroll_view.h"

namespace engine::ui {

// A list of rows of equal height. Only the rows in view exist, and two more. Without a height of its own, the list is
// as high as all its rows.
class ListView : public Element {
 public:
  struct Rows {
    std::function<Owned<Element>()> make{};
    std::function<void(Element& row, int index)> bind{};
    std::function<void(Element& row)> unbind{}, destroy{};  // may be empty
  };

  ListView(float rowHeight, Rows rows);

  // 0 drops all rows. Rows that stay are not bound again.
  void SetCount(int newCount);
  int RowCount() const { return count; }
  // Binds the rows in view again.
  void Rebind();
  // Destroys them and makes new ones.
  void Rebuild();
  Ref<ScrollView> Scroller() const { return scroller; }

  std::string_view TypeName() const override { return "list-view"; }

 protected:
  void Dispose() override;

 private:
  static constexpr int Unbound = -1;
  struct Row {
    Ref<Element> element;
    int index = Unbound;
  };
  // The work due, in ascending order: each includes those before it.
  enum class Work { None, Fit, Rebind, Rebuild };

  void Request(Work work);
  void Fit();
  bool MakeRow();
  void Unbind(Row& row);
  void Drop(Row& row);

  float rowHeight;
  Rows rows;
  int count = 0;
  Ref<ScrollView> scroller;
  std::vector<Row> live;
  Work due = Work::None;
  bool working = false;  // a callback of the owner may ask for more; that waits until the rows are in order
};

}  // namespace engine::ui
