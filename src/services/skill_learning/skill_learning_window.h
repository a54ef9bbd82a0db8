#pragma once

#include <set>

#include "runtime/event.h"
#include "state/outstanding.h"
#include "state/skill_learning/skill_learning_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class NpcDialogueWindow;

// The skills that a mentor, the clan or the buffer teaches. The server opens the window.
class SkillAcquisitionWindow final : public GameWindow {
 public:
  static constexpr double AnswerSeconds = 8, PrefetchSeconds = 4, PriceSeconds = 1;

  // `dialogue` reports the chosen line, which tells the type of the next list.
  SkillAcquisitionWindow(WindowSlot& slot, NpcDialogueWindow& dialogue);

  // To be called before a list is requested: the player wants to see it, even if he has closed this window before.
  void ExpectList(int acquireType);

  SkillAcquisitionStore store;

 private:
  enum class Wait { None, Details, Verdict };
  struct SkillLevel {
    std::int32_t id = 0, level = 0;
    bool operator==(const SkillLevel&) const = default;
  };
  // The data shown in a row.
  struct Terms {
    std::int32_t skillId, level, acquireType;
    std::int64_t cost = 0;
    const SkillRequirements* requirements = nullptr;  // null while they are not known
    bool final = false;                               // the cost is final, too
    bool CostsSkillPoints() const { return acquireType != AcquireType::Clan; }
  };

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Open() override { dismissed = false; }
  void Leaving() override { dismissed = true; }
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  Task<> RequestSkillDetails(std::int32_t skillId, std::int32_t level);
  Task<> ConfirmSkillAcquisition();
  Task<> Learn(std::int32_t skillId, std::int32_t level);
  void ObserveSkillAcquisition();
  // Ends the wait. After an attempt the details are used up.
  void EndWait(std::string text);
  void PumpSkillPricePrefetch();
  Task<> SendSkillPricePrefetch(SkillOffer offer);
  void CancelPrefetch();

  std::optional<std::int64_t> SkillPoints() const;
  Terms TermsOf(const SkillOffer& offer) const;
  Terms TermsOf(const SkillDetails& details) const;
  bool Affordable(const Terms& terms) const;
  bool SkillShortfall() const;
  bool PointsSuffice(const Terms& terms) const;

  void SkillOfferRow(ToolkitUI::Parent list, const Terms& terms);
  void BuildPrice(ToolkitUI::Parent price, const Terms& terms);
  Ref<Element> SkillPriceLine(ToolkitUI::Parent price, std::string_view text, bool missing, std::int32_t itemId = 0);
  void SkillRequirementLine(ToolkitUI::Parent price, const SkillRequirement& item);

  Outstanding<Wait> wait{AnswerSeconds};
  SkillLevel requested;
  bool autoAcquire = false;  // learn the skill as soon as its details have arrived
  bool dismissed = false;    // the player has opened another window, so new lists do not reopen this one
  std::string notice;
  Snapshot<SkillDetails> requestedDetails, staleDetails;
  Snapshot<SkillAcquisitionResult> previousResult;

  std::optional<SkillLevel> prefetch;
  double prefetchAt = 0, priceShownAt = 0;
  std::int64_t priceShown = 0;
  std::set<std::int64_t> prefetchTried;
  Subscription sendFailures;
};

}  // namespace orvessa
