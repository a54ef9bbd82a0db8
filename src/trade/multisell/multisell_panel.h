#pragma once

#include "state/multisell/multisell_store.h"
#include "state/outstanding.h"
#include "trade/fallback_window.h"
#include "trade/multisell/multisell_fallback.h"
#include "windows/shared/pager.h"

namespace orvessa {

// Exchanges with an NPC: the offers at the left, the selected one at the right. Only one exchange is outstanding at a
// time. After a time-out the window stays locked until the list is opened again.
class MultiSellPanel final : public FallbackWindow {
 public:
  static constexpr int OffersPerPage = 16, ToolkitComponentBudget = 32;
  static constexpr double AnswerSeconds = 15;

  using FallbackWindow::FallbackWindow;

  // A page of consecutive offers; one offer with many lines may fill a page.
  struct OfferPage {
    int start = 0, count = 0;
  };
  static std::vector<OfferPage> OfferPages(const MultiSellStore::List& entries);

  MultiSellStore store;

  // ---- For the views
  struct Merged {
    bool fits = true;  // false: the sums overflow, so the lines stay unmerged
    ExchangeLines rewards, costs;
  };
  static Merged Combined(const ExchangeEntry& entry);
  // True for an item that the bag can hold and the catalog can name.
  static bool Ordinary(const ExchangeIngredient& line);
  std::int64_t Owned(const ExchangeIngredient& line) const;
  // Returns what sets the dearest of the plainest pieces apart that suffice for the exchange, such as " (+7)".
  std::string AtStake(const ExchangeIngredient& line, std::int64_t count) const;
  std::string Name(std::int32_t itemId) const;
  std::string Caption(const ExchangeIngredient& line) const;
  std::string CaptionTitle(const ExchangeIngredient& line) const;  // rich text, with what sets the item apart
  // Returns how many exchanges the bag can pay for, or nothing when only the server knows.
  std::optional<std::int64_t> MaximumAmount() const;
  void Select(Snapshot<ExchangeEntry> entry);
  Task<> Submit(std::int32_t entryId, std::int64_t amount);
  bool Pending() const { return exchange.Pending(); }

  Snapshot<ExchangeEntry> selected;
  std::string quantity = "1", notice;

 private:
  using Parent = ToolkitUI::Parent;

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Rejected() override;
  void Observe() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void Key(ViewKey& key) const override;
  void BuildView(const ToolkitWindow& window) override;
  void DrawView(const Rect& body) override { fallback.Draw(body); }

  void SelectAgain(const ExchangeEntry& offer);
  void ResetPanel();
  // Returns what is wrong with the typed amount; empty when it can be exchanged.
  std::string Complaint() const;
  std::int64_t Amount() const;  // 0 when it cannot be read

  void BuildOffer(Parent list, const Snapshot<ExchangeEntry>& entry);
  void BuildDetails(Parent stage);
  void BuildSection(Parent list, const char* title, const ExchangeLines& lines, bool costs);
  void BuildAmount(Parent row);
  void SetAmount(std::int64_t amount);
  void AddIcon(Parent parent, const ExchangeIngredient& line, std::string_view classes);
  void RefreshDetails();

  MultiSellFallback fallback{*this};
  Outstanding<bool> exchange{AnswerSeconds};
  Paging paging{.size = 1};        // page of OfferPages
  Snapshot<ExchangeEntry> wanted;  // to be selected when the same list has arrived again

  // ---- Elements of the current details
  struct LineCount {
    ExchangeIngredient line;
    bool cost = false;
    Ref<Label> total, owned;
  };
  std::vector<LineCount> counts;
  Ref<Label> validation;
  Ref<TextField> field;
  Ref<ui::Button> maximum, confirm;
};

}  // namespace orvessa
