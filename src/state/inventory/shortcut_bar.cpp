/*
 * Reads the server's shortcut packets into a map from cell index to shortcut. Each Apply method
 * reads and checks its packet to the end before it changes the bar, so a refused packet leaves the
 * bar as it was. Changes end in Publish, by way of Put or Remove for a single cell. The published
 * map is shared and never edited: a change builds a new map and raises the revision.
 */
#include "state/inventory/shortcut_bar.h"

#include "state/inventory/inventory_fields.h"

namespace orvessa {

namespace {

bool IsCell(std::int32_t index) { return Between(index, 0, KnownShortcut::CellCount - 1); }

KnownShortcut ReadHead(WireReader& reader, ShortcutKind firstKind, const char* rule) {
  // The braces guarantee that the kind is read before the index, as they come in the packet.
  KnownShortcut shortcut{.kind = static_cast<ShortcutKind>(reader.D()), .index = reader.D()};
  // Relies on the order of ShortcutKind: a list may hold None, a registration starts at Item.
  Demand(shortcut.kind >= firstKind && shortcut.kind <= ShortcutKind::Bookmark && IsCell(shortcut.index), rule);
  shortcut.autoUse = CheckedBoolean(reader.C());
  shortcut.id = reader.D();
  return shortcut;
}

void ReadSkill(WireReader& reader, KnownShortcut& shortcut) {
  shortcut.level = reader.H();
  shortcut.subLevel = reader.H();
  shortcut.reuseGroup = reader.D();
  RequireZeroComponent(reader.C());
}

void ReadItem(WireReader& reader, KnownShortcut& shortcut) {
  // For an item the enabled flag comes first among its own fields; ApplyList reads it last for the
  // other kinds.
  shortcut.enabled = CheckedBoolean(reader.D());
  shortcut.reuseGroup = reader.D();
  RequireZeroComponent(reader.D());
  RequireZeroComponent(reader.D());
  shortcut.augmentation1 = reader.D();
  shortcut.augmentation2 = reader.D();
  shortcut.augmentation3 = reader.D();
  shortcut.visualItemId = reader.D();
}

// Skips the field that names the owner: the character or its companion.
void ReadOwner(WireReader& reader) { Demand(Between(reader.D(), 1, 2), "Invalid shortcut owner"); }

}  // namespace

void ShortcutBar::ApplyList(WireReader& reader) {
  // Starts from nothing, so cells that the list leaves out become empty.
  ShortcutMap next;
  for (int left = reader.Count(KnownShortcut::CellCount); left > 0; --left) {
    KnownShortcut shortcut = ReadHead(reader, ShortcutKind::None, "Invalid shortcut");
    if (shortcut.kind == ShortcutKind::Item) {
      ReadItem(reader, shortcut);
    } else {
      if (shortcut.kind == ShortcutKind::Skill) ReadSkill(reader, shortcut);
      shortcut.enabled = CheckedBoolean(reader.D());
    }
    Demand(!next.Contains(shortcut.index), DuplicateRecordRule);
    next.Set(shortcut.index, shortcut);
  }
  reader.End();
  // An equal list keeps the old map and revision.
  if (!SameRecords(next, *cells)) Publish(std::move(next));
}

void ShortcutBar::ApplyRegistration(WireReader& reader) {
  KnownShortcut shortcut = ReadHead(reader, ShortcutKind::Item, "Invalid shortcut registration");
  // An action may have id 0; the other kinds start at 1.
  Demand(shortcut.id >= (shortcut.kind == ShortcutKind::Action ? 0 : 1), "Invalid shortcut identity");
  if (shortcut.kind == ShortcutKind::Item) {
    ReadItem(reader, shortcut);
  } else if (shortcut.kind == ShortcutKind::Skill) {
    ReadSkill(reader, shortcut);
    ReadOwner(reader);
    shortcut.enabled = !CheckedBoolean(reader.D());  // unlike the list, this packet says "disabled"
    // The delay is read and checked, but not stored.
    Demand(reader.D() >= 0, "Invalid shortcut delay");
  } else {
    ReadOwner(reader);
    shortcut.enabled = true;
  }
  reader.End();
  Put(shortcut);
}

void ShortcutBar::ApplyDeletion(WireReader& reader) {
  const std::int32_t index = reader.D();
  RequireZeroComponent(reader.D());
  reader.End();
  Demand(IsCell(index), "Invalid shortcut deletion");
  Remove(index);
}

void ShortcutBar::ApplyAutoUse(WireReader& reader) {
  const int index = reader.H();
  const bool active = CheckedBoolean(reader.C());
  reader.End();
  Demand(IsCell(index), "Invalid auto-use shortcut index");
  const KnownShortcut* present = cells->Find(index);
  // Auto-use for an empty cell is ignored, not refused.
  if (!present) return;
  KnownShortcut shortcut = *present;
  shortcut.autoUse = active;
  Put(shortcut);
}

void ShortcutBar::Forget(std::int32_t index) {
  // Remove publishes even when nothing is there, so this test keeps the revision still for an
  // empty cell.
  if (cells->Contains(index)) Remove(index);
}

void ShortcutBar::Put(const KnownShortcut& shortcut) {
  const KnownShortcut* present = cells->Find(shortcut.index);
  if (present && *present == shortcut) return;
  ShortcutMap next = *cells;
  next.Set(shortcut.index, shortcut);
  Publish(std::move(next));
}

void ShortcutBar::Remove(std::int32_t index) {
  ShortcutMap next = *cells;
  next.Remove(index);
  Publish(std::move(next));
}

void ShortcutBar::Publish(ShortcutMap next) {
  cells = std::make_shared<const ShortcutMap>(std::move(next));
  ++revision;
}

}  // namespace orvessa
