#pragma once

#include <map>

#include "inventory/macros/macro_draft.h"
#include "inventory/macros/macro_runner.h"

namespace orvessa {

// The list of macros beside the editor of one. Saving and deleting wait for the server's word.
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
  // Or what has been written in it: that stays with each until it is saved.
  void EditMacro(MacroDraft next);
  void PutAside();
  bool Stored() const { return draft && slot.Bag().Macros()->Find(draft->id); }
  Task<> SaveMacro();
  Task<> DeleteMacro();
  // Sends, and waits until the list of macros has changed so that `confirmed` holds. A failure goes into the status,
  // after `failure`.
  Task<Answer> Exchange(PanelSlot::Command request, std::function<bool()> confirmed, std::string failure);

  MacroRunner& runner;
  std::optional<MacroDraft> draft;
  bool changed = false;                        // it is not what was saved
  std::map<std::int32_t, MacroDraft> written;  // the others that are not, by id
  int draftsOpened = 0;
  bool requestPending = false;
};

}  // namespace orvessa
