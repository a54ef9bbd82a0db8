/*
 * Adds the automatic use switch to a shortcut's card and keeps it in step with the shortcut in the
 * bag. The player's choice becomes a wish, which is shown in place of the stored setting while it
 * lasts. A timer calls Refresh, which sends the wish, repeats it or drops it once it is confirmed,
 * expired or no longer possible. The change handler and the timer share ownership of this state,
 * so it lives as long as either of them.
 */
#include "inventory/shortcuts/auto_use_switch.h"

#include "data/tables/skill_tables.h"
#include "protocol/localization.h"
#include "session/senders/automation_senders.h"

namespace orvessa {
namespace {

constexpr double ShortcutAutoUseTimeout = 3, RefreshSeconds = 0.15;

class AutoUseSwitch final : public MainTasks {
 public:
  AutoUseSwitch(PanelSlot& slot, const KnownShortcut& built, bool allowed, Ref<Toggle> toggle)
      : slot(slot), built(built), allowed(allowed), toggle(std::move(toggle)) {}
  // Stops the tasks while the members that Send uses still exist.
  ~AutoUseSwitch() { StopTasks(); }

  void Wish(bool on) {
    // Switching off is accepted even where automatic use is not allowed, so that an old setting
    // can be removed.
    if (Changeable() && (allowed || !on)) {
      wish = on;
      wishAt = slot.Now();
      requested = false;
    }
    Refresh();
  }

  // A change is sent again until it is confirmed. The first request is sent in any case, since an earlier one may still
  // be under way.
  void Refresh() {
    // One request runs at a time; while it does, the wish is neither repeated nor judged. A wish
    // made at second 10 is given up at the first check after second 13.
    if (wish && !sending) {
      const bool confirmed = requested && Current() && Current()->autoUse == *wish;
      if (!Changeable() || confirmed || slot.Now() - wishAt > ShortcutAutoUseTimeout) {
        wish.reset();
      } else {
        Send().Detach();
      }
    }
    toggle->SetEnabled(Changeable());
    // Set silently, so that showing the state is not taken for a new wish of the player.
    toggle->SetSilently(wish.value_or(Current() && Current()->autoUse));
  }

 private:
  // Looks the shortcut up anew, since the card can outlast it. Null makes the switch unchangeable.
  const KnownShortcut* Current() const { return slot.Bag().FindStill(built); }
  bool Changeable() const { return slot.Online() && Current() && Current()->enabled; }

  Task<> Send() {
    // Set before the first wait. A Wish made during the wait clears requested again, so the next
    // Refresh sends the new value.
    sending = requested = true;
    try {
      if (!co_await senders::SetShortcutAutoUse(*slot.Client().session, built.index, *wish)) wish.reset();
    } catch (const Error&) {
      wish.reset();
    }
    // Also reached after an Error; if it stayed set, Refresh would send nothing more.
    sending = false;
  }

  PanelSlot& slot;
  const KnownShortcut built;
  const bool allowed;
  const Ref<Toggle> toggle;
  std::optional<bool> wish;
  double wishAt = 0;
  bool requested = false;  // the current wish has been sent
  bool sending = false;
};

}  // namespace

void BuildShortcutDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const KnownShortcut& shortcut,
                               std::function<void(std::int32_t)> configure) {
  const bool isSkill = shortcut.kind == ShortcutKind::Skill;
  // Until the catalog is loaded, the switch is offered for any shortcut.
  const bool allowed = !AutoUseCatalog::Loaded() || (isSkill ? AutoUseCatalog::SkillAllowed(shortcut.id)
                                                             : AutoUseCatalog::ActionAllowed(shortcut.id));
  // A setting that is on but not allowed keeps its switch, so that the player can turn it off.
  if (!allowed && !shortcut.autoUse) return;
  footer->SetName("shortcut-detail-actions");
  const Ref<Element> line = ToolkitUI::Box(footer, "row shortcut-auto-line");
  line->SetName("shortcut-auto-line");
  const Ref<Toggle> toggle = CheckBox(line, L::T("Авто использовать"), "shortcut-auto-use");
  const auto state = std::make_shared<AutoUseSwitch>(slot, shortcut, allowed, toggle);
  state->Refresh();
  toggle->OnChange([state](bool on, bool) { state->Wish(on); });
  line->Every(RefreshSeconds, [state] { state->Refresh(); }, RefreshSeconds);
  if (!isSkill || !configure) return;
  const auto open = [&toolkit = slot.windows.toolkit, configure, id = shortcut.id] {
    configure(id);
    toolkit.HideTooltip();
  };
  ToolkitUI::HudButton(line, Concat('(', L::T("Настроить"), ')'), open,
                       {.name = "shortcut-auto-configure",
                        .classes = "shortcut-auto-configure",
                        .hint = L::T("Когда применять этот навык в автофарме")});
}

}  // namespace orvessa
