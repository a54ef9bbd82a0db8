#pragma once

#include "state/clan/clan_management_requests.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Asks the server about ranks and members, and sends the changes that the player has confirmed.
class ClanManagement final : public WindowFeature {
 public:
  explicit ClanManagement(WindowSlot& slot)
      : WindowFeature(slot), store(slot.client.stores.world, slot.client.stores.social) {}

  ClanManagementStore store;

  bool CanSend() const { return !sending && !store.Pending() && Online() && store.Ready(); }
  Task<> Query(ClanQueryKind kind, std::string name = {}, std::int32_t rank = 0);
  // `prepare` creates the review; the message of its refusal becomes the notice.
  void Review(const std::function<ClanReview()>& prepare);
  const std::optional<ClanReview>& Reviewed() const { return review; }
  void DropReview() { review.reset(); }
  Task<> Confirm();

  std::string Notice() const;
  bool Busy() const { return sending || store.Pending(); }
  void Key(ViewKey& key) const;
  void ResetView();

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Reset() override;
  void Forget();

  std::optional<ClanReview> review;
  int reviews = 0;
  bool sending = false;
  std::string notice;
  std::int64_t epoch = 0;  // the store's epoch to which the fields above belong
};

}  // namespace orvessa
