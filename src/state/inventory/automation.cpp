/*
 * Decodes the server's autoplay settings into a store and builds the requests that change them or
 * register and delete automatic shortcuts. Reading and writing use the same order of fields and
 * the same IsValid test, so a change to one side needs the same change to the other. Both kinds of
 * registration pass through Register, which turns a place within a range into a cell of the bar.
 */
#include "state/inventory/automation.h"

#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_requests.h"
#include "state/requests.h"

namespace orvessa {

namespace {

constexpr int LastTargetMode = 4;

bool ReadBoolean(WireReader& reader) { return CheckedFlag(reader.C(), "Invalid autoplay boolean"); }

// `place` is the cell's number within its `places`.
Bytes Register(const KnownShortcut& shortcut, std::int32_t place, std::int32_t places, const char* parameter) {
  const bool skill = shortcut.kind == ShortcutKind::Skill;
  RequireArgument(Between(place, 0, places - 1) && (skill || shortcut.kind == ShortcutKind::Action), parameter);
  RequireArgument(!skill || shortcut.level >= 1, "id");
  KnownShortcut placed = shortcut;
  // `index` arrives as the first cell of the range: hunt slot 3 becomes 264 + 3 = 267.
  placed.index += place;
  return ShortcutRequests::Register(placed);
}

}  // namespace

bool AutoPlaySettings::IsValid() const {
  // The target mode is unsigned, so only its upper limit is tested.
  return targetMode <= LastTargetMode && Between(potionPercent, 0, 100) && Between(petPotionPercent, 0, 100);
}

AutoPlaySettings AutoPlaySettings::WithActive(bool value) const {
  AutoPlaySettings copy = *this;
  copy.active = value;
  return copy;
}

bool AutomationStore::Apply(ByteSpan packet) {
  if (WirePacket::Opcode(packet) != WirePacket::ServerExtended) return false;
  WireReader reader = BodyOf(packet);
  if (PacketKey(packet) != InventoryOpcode::AutoPlaySettings) return false;
  // Filled apart from `settings` and assigned after the last check, so that a packet that fails
  // halfway changes neither the settings nor the revision.
  AutoPlaySettings next;
  next.options = reader.H();
  next.active = ReadBoolean(reader);
  next.pickup = ReadBoolean(reader);
  next.targetMode = reader.H();
  next.shortRange = ReadBoolean(reader);
  next.potionPercent = reader.D();
  next.petPotionPercent = reader.D();
  next.respectfulHunting = ReadBoolean(reader);
  next.macroIndex = reader.C();
  reader.End();
  Demand(next.IsValid(), "Invalid autoplay settings");
  settings = next;
  hasSettings = true;
  ++revision;
  return true;
}

void AutomationStore::Reset() {
  settings = {};
  hasSettings = false;
  // The revision goes on counting instead of returning to 0, so a reader that compares it notices
  // the reset.
  ++revision;
}

Bytes AutomationRequests::AutoPlay(const AutoPlaySettings& settings) {
  RequireArgument(settings.IsValid(), "targetMode");
  WireWriter writer = BeginRequest(InventoryRequestOpcode::AutoPlay);
  writer.H(settings.options).C(settings.active).C(settings.pickup).H(settings.targetMode).C(settings.shortRange);
  writer.D(settings.potionPercent).D(settings.petPotionPercent).C(settings.respectfulHunting).C(settings.macroIndex);
  return writer.Bytes();
}

Bytes AutomationRequests::ShortcutAutoUse(std::int32_t position, bool active) {
  RequireArgument(Between(position, -1, KnownShortcut::CellCount - 1), "position");
  return BeginRequest(InventoryRequestOpcode::ShortcutAutoUse).H(position).C(active).Bytes();
}

Bytes AutomationRequests::RegisterHuntShortcut(std::int32_t slot, ShortcutKind kind, std::int32_t id,
                                               std::uint16_t level, std::uint16_t sublevel, bool autoUse) {
  // The literal true fills `enabled`, which the request does not transmit.
  return Register({kind, HuntFirst, id, autoUse, true, level, sublevel}, slot, HuntSlots, "slot");
}

Bytes AutomationRequests::RegisterAutoUseShortcut(std::int32_t position, ShortcutKind kind, std::int32_t id,
                                                  std::uint16_t level, std::uint16_t sublevel, bool autoUse) {
  return Register({kind, 0, id, autoUse, true, level, sublevel}, position, KnownShortcut::ArrangedCells, "position");
}

Bytes AutomationRequests::DeleteHuntShortcut(std::int32_t slot) {
  // ShortcutRequests::Delete checks no range itself. Slots 0 to 11 give cells 264 to 275.
  RequireArgument(Between(slot, 0, HuntSlots - 1), "slot");
  return ShortcutRequests::Delete(HuntFirst + slot);
}

bool AutomationRequests::IsRegularCombatPosition(std::int32_t position) {
  // Integer division yields the page: 267 / 12 is 22 and is refused, 276 / 12 is 23 and passes.
  // The range test is needed as well, since -5 / 12 is 0 and would look like the first page.
  return Between(position, 0, KnownShortcut::CellCount - 1) && position / KnownShortcut::PageSize != HuntPage;
}

}  // namespace orvessa
