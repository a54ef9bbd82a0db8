#pragma once

#include "activities/sidebar/sidebar.h"
#include "windows/shared/item_views.h"
#include "windows/shared/pager.h"

namespace orvessa {

// An item with its count and further details.
struct SidebarLine {
  std::int32_t itemId = 0;
  std::int64_t count = 0;
  std::string detail{}, figure{};
  int enchant = 0;
  std::string name{};
};

// State that is reset whenever the window opens.
struct SidebarView {
  std::string search, quantity = "1";  // as typed
  int tab = 0;
  std::int32_t selected = 0;
  bool filters = false;
  Paging paging{.size = 16};
};

// Base of the sidebar's windows. It requests its data when it opens, and allows writes only after the answer.
class SidebarWindow : public GameWindow {
 public:
  SidebarWindow(WindowSlot& slot, Sidebar& sidebar, GameWindowKind kind)
      : GameWindow(slot), sidebar(sidebar), kind(kind) {}

 protected:
  using Parent = ToolkitUI::Parent;
  using Press = ToolkitUI::Press;

  // Returns the requests for the data of this view.
  virtual SidebarExchange Question() const = 0;
  virtual std::int64_t DataRevision() const = 0;
  virtual void BuildContent(Parent list) {}
  // True when the open page has filters to show.
  virtual bool HasFilters() const { return false; }
  virtual void Left() { sidebar.ChangeView(); }

  void Open() override;
  void Leaving() override { Left(); }
  void Close() override;
  void Reset() override { view = {}; }
  std::string Notice() const override { return sidebar.Pending() ? "" : sidebar.Notice(); }
  bool Busy() const override { return sidebar.Pending(); }
  void Key(ViewKey& key) const override;
  // Builds a list, the question below it, and the buttons of the footer.
  void Build(const ToolkitWindow& window) override;

  WindowFrame FrameOf(std::string title) const;
  Task<> RefreshSidebar();
  // Returns to the top of the list.
  void Restart();
  // Returns whether the page has changed since the last build, which makes its question invalid.
  bool PageTurned();

  // ---- Writes
  void ConfirmSidebar(std::string text, Bytes packet, std::set<int> answers, std::function<bool()> valid = {},
                      std::function<void(bool)> settled = {});
  bool SidebarConfirmationValid() const;
  void BuildSidebarConfirmation(Parent parent);

  // ---- Parts of the views
  Ref<TabBar> SidebarTabs(Parent parent, std::string_view name, std::vector<std::string> titles, int selected,
                          std::function<void(int)> changed);
  // Like SidebarTabs, but also requests new data.
  void AskingTabs(Parent parent, std::string_view name, std::vector<std::string> titles, int selected,
                  std::function<void(int)> changed);
  void SidebarSearch(Parent parent, Press search = {}, std::string placeholder = {});
  // Returns whether the name, or an id above 0, contains the searched text.
  bool SidebarMatches(std::string_view name, std::int32_t id = 0) const;
  void SidebarRefreshIcon(Parent parent);
  void SidebarEmpty(Parent parent, bool received, std::string_view empty) const;
  void SidebarPager(Parent parent, int count);
  // Returns the rows of the current page.
  template <class Row>
  std::span<const Row> SidebarPage(const std::vector<Row>& rows) {
    const auto [first, end] = view.paging.Rows(int(rows.size()));
    return std::span(rows).subspan(first, end - first);
  }
  Ref<Element> SidebarItemLine(Parent parent, const SidebarLine& line) const;
  Ref<Element> SidebarItemCell(Parent parent, std::int32_t itemId, std::int64_t count, int enchant,
                               std::string_view classes) const;
  std::string ItemName(std::int32_t itemId) const { return slot.items.labels.Item(itemId); }
  std::string ItemName(std::int32_t itemId, int enchant) const;

  std::int32_t PlayerLevel() const;
  // Returns a dash when there is no rank.
  static std::string RankValue(std::int32_t rank) { return rank < 1 ? "—" : Concat(rank); }
  // Returns a count as text, such as "12.3K".
  static std::string SidebarCountBadge(std::int64_t count);
  // Returns a time as text, such as "1 д. 1 ч.".
  static std::string SidebarTime(std::int64_t seconds);

  Sidebar& sidebar;
  SidebarView view;

 private:
  const GameWindowKind kind;
  int shownPage = 0;
};

}  // namespace orvessa
