#pragma once

#include <map>

#include "inventory/macros/macro_draft.h"
#include "inventory/macros/macro_runner.h"

namespace orvessa {

// Shows the list of macros beside an editor for one of them. Saving and deleting wait for the server's confirmation.
class MacrosPage final : public PanelPage {
 public:
  static constexpr double ConfirmationSeconds = 10;

  MacrosPage(PanelSlot& slot, MacroRunner& runner) : PanelPage(slot), runner(runner) {}

 private:
  enum class Answer { Confirmed, Silence, Obsolete };

  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return runner.status; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void BuildList(ToolkitUI::Parent column);
  void BuildEditor(ToolkitUI::Parent editor);
  void BuildButtons(ToolkitUI::Parent row);
  void EditMacro(MacroDraft next);
  // Opens another macro. What the player has typed into the last one waits until he returns to it.
  void TurnTo(MacroDraft next);
  bool Stored() const { return draft && slot.Bag().Macros()->Find(draft->id); }
  Task<> SaveMacro();
  Task<> DeleteMacro();
  // Sends a request, and waits until the list of macros has changed and `confirmed` returns true. After a failure, the
  // status is `failure` followed by the reason.
  Task<Answer> Exchange(PanelSlot::Command request, std::function<bool()> confirmed, std::string failure);

  MacroRunner& runner;
  std::optional<MacroDraft> draft;
  bool changed = false;                        // the player has typed into the draft
  std::map<std::int32_t, MacroDraft> waiting;  // changed drafts, by the macro's id
  int draftsOpened = 0;
  bool requestPending = false;
};

}  // namespace orvessa
