#pragma once

#include "activities/sidebar/sidebar.h"
#include "windows/shared/item_views.h"
#include "windows/shared/pager.h"

namespace orvessa {

// An item, how many of it, and what else there is to say.
struct SidebarLine {
  std::int32_t itemId = 0;
  std::int64_t count = 0;
  std::string detail{}, figure{};
  int enchant = 0;
  std::string name{};
};

// What a window forgets whenever it opens.
struct SidebarView {
  std::string search, quantity = "1";  // as typed
  int tab = 0;
  std::int32_t selected = 0;
  bool filters = false;
  Paging paging{.size = 16};
};

// One window of the sidebar. It asks the server when it opens, and its writes wait until the answer is there.
class SidebarWindow : public GameWindow {
 public:
  SidebarWindow(WindowSlot& slot, Sidebar& sidebar, GameWindowKind kind)
      : GameWindow(slot), sidebar(sidebar), kind(kind) {}

 protected:
  using Parent = ToolkitUI::Parent;
  using Press = ToolkitUI::Press;

  // What shows the data of this view.
  virtual SidebarExchange Question() const = 0;
  virtual std::int64_t DataRevision() const = 0;
  virtual void BuildContent(Parent list) {}
  // Whether `view.filters` shows anything on the page that is open.
  virtual bool HasFilters() const { return false; }
  virtual void Left() { sidebar.ChangeView(); }

  void Open() override;
  void Leaving() override { Left(); }
  void Close() override;
  void Reset() override { view = {}; }
  std::string Notice() const override { return sidebar.Pending() ? "" : sidebar.Notice(); }
  void ForgetNotice() override;
  bool Busy() const override { return sidebar.Pending(); }
  void Key(ViewKey& key) const override;
  // A list, the question under it, and the buttons of the footer.
  void Build(const ToolkitWindow& window) override;

  WindowFrame FrameOf(std::string title) const;
  Task<> RefreshSidebar();
  // From the top of the list.
  void Restart();
  // Whether another page is built than the last time. Its question is stale then.
  bool PageTurned();

  // ---- Writes
  void ConfirmSidebar(std::string text, Bytes packet, std::set<int> answers, std::function<bool()> valid = {},
                      std::function<void(bool)> settled = {});
  bool SidebarConfirmationValid() const;
  void BuildSidebarConfirmation(Parent parent);

  // ---- What the views are made of
  // `changed` gets another tab than the selected one. The headers are "NAME-0" and so on.
  Ref<TabBar> SidebarTabs(Parent parent, std::string_view name, std::vector<std::string> titles, int selected,
                          std::function<void(int)> changed);
  // The same, and the server is asked again.
  void AskingTabs(Parent parent, std::string_view name, std::vector<std::string> titles, int selected,
                  std::function<void(int)> changed);
  void SidebarSearch(Parent parent, Press search = {}, std::string placeholder = {});
  // Whether the name, or the number of an id above 0, contains what is searched for.
  bool SidebarMatches(std::string_view name, std::int32_t id = 0) const;
  void SidebarRefreshIcon(Parent parent);
  void SidebarEmpty(Parent parent, bool received, std::string_view empty) const;
  void SidebarPager(Parent parent, int count);
  // The rows of the current page.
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
  // A dash for a place that there is not.
  static std::string RankValue(std::int32_t rank) { return rank < 1 ? "—" : Concat(rank); }
  // "12.3K"
  static std::string SidebarCountBadge(std::int64_t count);
  // "1 д. 1 ч."
  static std::string SidebarTime(std::int64_t seconds);

  Sidebar& sidebar;
  SidebarView view;

 private:
  const GameWindowKind kind;
  int shownPage = 0;
  bool onPhone = false;  // where filters leave no room for what they find, and fold when it comes
};

}  // namespace orvessa
