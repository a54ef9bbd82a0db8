#pragma once

#include "activities/sidebar/sidebar_window.h"

namespace orvessa {

// The rankings of the server, of the olympiad and of the heroes, and the change of the player's own rank.
class RankingWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  enum Tab { Characters, Olympiad, Heroes, History };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.rankingRevision; }
  WindowFrame Frame() const override { return FrameOf(L::T("Рейтинг")); }
  void BuildContent(Parent list) override;
  bool HasFilters() const override { return view.tab != History; }
  void Reset() override;

  void BuildFilters(Parent list);
  void BuildOwnOlympiad(Parent list) const;
  void BuildHistory(Parent list);
  void BuildRankers(Parent list);
  std::string DetailsOf(const SidebarRanker& ranker) const;

  int rankGroup = 0, rankScope = 0;
  bool olympiadCurrent = true;
};

}  // namespace orvessa
