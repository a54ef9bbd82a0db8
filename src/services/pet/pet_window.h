#pragma once

#include "state/pets/pet_requests.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

// The window of the own pet or servitor: its state, its commands, its name and its items. It has no store of its own.
class PetWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  // Functions that the HUD provides. The window works without those that are not set.
  std::function<Ref<Element>(ToolkitUI::Parent, int actionId, AsyncAction tap, std::string_view classes, bool enabled)>
      ActionButton;
  std::function<bool()> beastShotsAuto;
  std::function<void(bool)> setBeastShotsAuto;
  std::function<bool()> forceAttack;
  std::function<std::string()> summonName;

  std::string PetTitle() const;

  // Returns a time as text, such as "1:23".
  static std::string PetClock(std::int64_t milliseconds);
  // The progress within the level, in thousandths.
  static int GrowthPermille(const PetInfo& info);

 private:
  enum class Source { Pet, Bag };
  // The companion shown by a build. The build's buttons never act on another one.
  struct Shown {
    std::int32_t owner;
    std::int64_t epoch;
  };

  void Observe() override;
  void Open() override;
  void Teleported() override;
  void Leaving() override { ClosePetView(); }
  void Close() override { ClosePetView(); }
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override { return sending; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  const PetStore& Pet() const { return Stores().world.pet; }
  bool HasPet() const { return Pet().Active() && Pet().OwnerId() == Stores().world.PlayerId(); }
  bool PlayerIsAlive() const { return Stores().world.Player() && !Stores().world.Player()->dead; }
  bool PetCanAct() const;
  bool ForceHeld() const { return forceAttack && forceAttack(); }
  const ItemMap& Things() const { return source == Source::Pet ? *Pet().Items() : *Bag().Items(); }
  std::int64_t PetQuantity() const;

  void Remember();
  void ClosePetView();
  template <class Sender, class... A>
  AsyncAction Sending(Shown shown, Sender sender, A... arguments);
  Task<> SendPet(Shown shown, AsyncAction send);

  void BuildStatus(ToolkitUI::Parent status) const;
  void BuildCommands(ToolkitUI::Parent scroll, Shown shown);
  void BuildAction(ToolkitUI::Parent grid, int id, AsyncAction tap, bool enabled);
  void BuildReturnQuestion(ToolkitUI::Parent scroll, Shown shown);
  void BuildNaming(ToolkitUI::Parent scroll, Shown shown);
  void BuildInventory(ToolkitUI::Parent scroll, Shown shown);
  void BuildSelected(ToolkitUI::Parent side, const InventoryItem& item, Shown shown);

  std::int64_t observedEpoch = -1, observedShow = -1;
  bool wasActive = false;

  // State of the view, which is reset whenever the window closes.
  Source source = Source::Pet;
  Paging paging{.size = 32};
  std::int32_t selection = 0;
  bool sending = false, returnConfirmation = false;
  std::string amount = "1", name, notice;
  int generation = 0;
};

}  // namespace orvessa
