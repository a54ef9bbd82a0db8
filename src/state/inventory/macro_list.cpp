/*
 * Keeps the player's macros in step with the server's packets. Apply reads the whole packet first,
 * then deletes one macro, sets one, or adds to a snapshot that arrives one macro per packet.
 * Publish replaces the visible map, so readers never see a partly received snapshot.
 */
#include "state/inventory/macro_list.h"

#include "runtime/text.h"
#include "state/packet_checks.h"

namespace orvessa {

namespace {

Snapshot<GameMacro> ReadBody(WireReader& reader) {
  GameMacro macro;
  macro.id = reader.D();
  macro.name = reader.S(1024);
  macro.description = reader.S(32);
  macro.acronym = reader.S(1024);
  macro.icon = reader.D();
  const int count = reader.C();
  Demand(macro.id >= 1 && !macro.name.empty() && macro.icon >= 0 && count <= GameMacro::MaximumCommands,
         "Invalid Main520 macro body");
  int textLength = 0;
  for (int entry = 1; entry <= count; ++entry) {
    MacroCommand& line = macro.commands.emplace_back();
    line.entry = reader.C();
    line.type = reader.C();
    line.data1 = reader.D();
    line.data2 = reader.C();
    line.text = reader.S(GameMacro::MaximumTextLength);
    textLength += Length16(line.text);
    // Line numbers must run 1, 2, 3 without gaps, and the text limit applies to the sum of the
    // lines.
    Demand(line.entry == entry && textLength <= GameMacro::MaximumTextLength, "Invalid Main520 macro commands");
  }
  return std::make_shared<const GameMacro>(std::move(macro));
}

}  // namespace

void MacroList::Apply(WireReader& reader) {
  const std::int32_t type = reader.C(), id = reader.D(), count = reader.C(), hasBody = reader.C();
  Demand(type <= Modified && id >= 0 && count <= GameMacro::MaximumMacros && hasBody <= 1,
         "Invalid Main520 macro header");
  const Snapshot<GameMacro> body = type != Deleted && hasBody ? ReadBody(reader) : nullptr;
  reader.End();

  if (type == Deleted) {
    // A deletion has the body flag set although no body follows, which is why the body is not read
    // for this type.
    Demand(id >= 1 && count == 0 && hasBody, "Invalid macro deletion");
    MacroMap next = *macros;
    next.Remove(id);
    Publish(std::move(next));
  } else if (id != 0) {
    Demand(count == 1 && body && body->id == id, "Invalid macro confirmation");
    MacroMap next = *macros;
    next.Set(id, body);
    Demand(next.size() <= GameMacro::MaximumMacros, "Too many macros");
    Publish(std::move(next));
  } else {
    Demand(type == Added && (body != nullptr) == (count > 0), "Invalid macro snapshot");
    ContinueSnapshot(count, body);
  }
  lastModifiedId = id;
  lastUpdateType = type;
  ++revision;
}

void MacroList::ContinueSnapshot(int count, const Snapshot<GameMacro>& body) {
  if (count == 0) return Publish({});
  // A different count means that another snapshot has begun, so the macros gathered so far are
  // dropped. Apply has ensured that body is not null when count is above 0.
  MacroMap next = pending && pendingCount == count ? *pending : MacroMap();
  Demand(!next.Contains(body->id), "Duplicate macro snapshot entry");
  next.Set(body->id, body);
  if (static_cast<int>(next.size()) == count) return Publish(std::move(next));
  pending = std::make_shared<const MacroMap>(std::move(next));
  pendingCount = count;
}

// Also discards a partly received snapshot, so a single change or deletion in between makes the
// gathering start over.
void MacroList::Publish(MacroMap next) {
  macros = std::make_shared<const MacroMap>(std::move(next));
  pending = nullptr;
  pendingCount = 0;
}

void MacroList::Reset() {
  Publish({});
  lastModifiedId = lastUpdateType = 0;
  ++revision;
  // Only a reset moves the epoch, which stops macros still running from before it; ordinary
  // changes to the list let them go on.
  ++epoch;
}

}  // namespace orvessa
