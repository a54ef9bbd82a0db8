#pragma once

#include <memory>
#include <set>

#include "services/try_on/merchant_portrait.h"
#include "state/try_on/try_on_store.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

// Trying on a merchant's items. Nothing is bought, but it costs a fee, so it takes two presses.
class MerchantPreviewWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  MerchantPreviewStore store;

  // Without a factory, the result is shown only as a list.
  std::function<std::unique_ptr<MerchantPortrait>()> merchantPreviewFactory;
  std::function<bool()> merchantPreviewMayRender;
  void SuspendMerchantPreviewRenderer() {
    if (portrait) portrait->Hide();
  }

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override { store.ServerMessage(message); }
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Pause() override { SuspendMerchantPreviewRenderer(); }
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return store.Notice(); }
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  std::vector<std::int32_t> Selection() const { return {selection.begin(), selection.end()}; }
  void Toggle(std::int32_t itemId);
  Task<> Try();
  Task<> SendMerchantPreview();

  void BuildOffers(ToolkitUI::Parent side);
  void BuildPortrait(ToolkitUI::Parent stage);
  void BuildResult(ToolkitUI::Parent list) const;

  std::set<std::int32_t> selection;
  Paging paging;
  int shownPage = 0;
  SecondPress trying;
  int generation = 0;  // number of the list
  std::unique_ptr<MerchantPortrait> portrait;
};

}  // namespace orvessa
