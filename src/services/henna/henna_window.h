#pragma once

#include "state/henna/henna_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The dyes on offer and the drawn symbols. The server opens the window.
class HennaWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  HennaStore store;

 private:
  enum class Tab { Dyes, Installed };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override { store.ServerMessage(message); }
  void Rejected() override {
    drawOnDetails = false;
    store.Fail(L::T("Сервер отклонил действие с татуировкой."));
  }
  void Observe() override { store.Observe(Now()); }
  void Close() override { drawOnDetails = false; }
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return store.Notice(); }
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override { key.Add(store.Revision(), Bag().ContentRevision(), tab, selected); }
  void Build(const ToolkitWindow& window) override;

  // Returns the offer that was selected, or else the first that can be drawn, or else the first. Null without offers.
  const HennaOffer* SelectedOffer() const;
  // Returns the reason why the symbol cannot be drawn; empty when it can.
  std::string Obstacle(const HennaOffer& offer) const;
  Task<> SelectHenna(std::int32_t symbolId);
  Task<> ApplyHenna(std::int32_t symbolId);
  Task<> DrawHenna();

  void BuildSlots(ToolkitUI::Parent stage) const;
  void BuildPick(ToolkitUI::Parent stage, const HennaOffer& offer);
  void BuildOffer(ToolkitUI::Parent list, const HennaOffer& offer, bool chosen);
  void BuildInstalled(ToolkitUI::Parent list) const;
  std::int32_t HennaDye(std::int32_t symbolId) const;

  Tab tab = Tab::Dyes;
  std::int32_t selected = 0;
  bool drawOnDetails = false;  // draw the selected symbol as soon as its details have arrived
};

}  // namespace orvessa
