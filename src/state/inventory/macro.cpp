/*
 * Checks macros against the limits of the server's storage and builds the requests that save or
 * delete them. Validate runs its checks in order and the first failure throws. Make repeats the
 * checks that need no list of macros, so room and a free name are verified only if the caller has
 * passed the existing macros to Validate.
 */
#include "state/inventory/macro.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/requests.h"

namespace orvessa {

namespace {

constexpr int NameLength = 40, DescriptionLength = 32, AcronymLength = 4;

[[noreturn]] void Refuse(std::string message) { throw ArgumentError(std::move(message), "macro"); }

bool HasNul(std::string_view text) { return text.find('\0') != std::string_view::npos; }

void ValidateHead(const GameMacro& macro) {
  if (macro.id < 0 || macro.icon < 0 || IsBlank(macro.name)) Refuse(L::T("Укажите имя макроса"));
  if (Length16(macro.name) > NameLength || Length16(macro.description) > DescriptionLength ||
      Length16(macro.acronym) > AcronymLength || macro.commands.size() > GameMacro::MaximumCommands) {
    Refuse(L::T("Макрос: имя до 40, описание до 32, аббревиатура до 4 символов и до 20 строк"));
  }
  if (HasNul(macro.name) || HasNul(macro.description) || HasNul(macro.acronym)) {
    Refuse(L::T("Текст макроса не может содержать NUL"));
  }
}

void ValidatePlace(const GameMacro& macro, const MacroMap& existing) {
  // Only a new macro, with id 0, needs room; one of 48 existing macros can still be edited.
  if (macro.id == 0 && existing.size() >= GameMacro::MaximumMacros) Refuse(L::T("Можно создать до 48 макросов"));
  for (const auto& [id, other] : existing) {
    // The macro's own entry is skipped, so an edit may keep its name. Names that differ only in
    // case count as equal.
    if (id != macro.id && EqualsNoCase(other->name, macro.name)) Refuse(L::T("Макрос с таким именем уже существует"));
  }
}

// The server stores all lines in one text, each as "type,data1,data2;" or "type,data1,data2,text;".
void ValidateCommands(const GameMacro& macro) {
  int textLength = 0, storedLength = 0;
  for (const MacroCommand& command : macro.commands) {
    // Comma and semicolon separate fields and lines in the stored text, so inside a line they
    // would break it apart.
    if (HasNul(command.text) || command.text.find_first_of(",;") != std::string::npos) {
      Refuse(L::T("Сервер не сохраняет в строках макроса запятую, точку с запятой и NUL"));
    }
    textLength += Length16(command.text);
    // A line of type 0 with the text "/sit" is stored as "0,0,0,/sit;": 11 characters, of which
    // only 4 count as text. A line without text also saves the comma before it.
    storedLength += Length16(Concat(int{command.type}, ",", command.data1, ",", int{command.data2},
                                    command.text.empty() ? "" : ",", command.text, ";"));
  }
  // The stored length includes the text, so the second check alone would suffice as a limit; this
  // one comes first to give the more specific message.
  if (textLength > GameMacro::MaximumTextLength) Refuse(L::T("Текст всех строк: до 255 символов"));
  if (storedLength > GameMacro::MaximumTextLength) {
    Refuse(L::T("Макрос не помещается в 255 символов серверного хранилища; сократите строки"));
  }
}

}  // namespace

bool GameMacro::SameBody(const GameMacro* other) const {
  const auto sameLine = [](const MacroCommand& a, const MacroCommand& b) {
    return a.type == b.type && a.data1 == b.data1 && a.data2 == b.data2 && a.text == b.text;
  };
  // The std::equal with four iterators also compares the number of lines, so a macro that merely
  // begins like the other is different.
  return other && icon == other->icon && name == other->name && description == other->description &&
         acronym == other->acronym &&
         std::equal(commands.begin(), commands.end(), other->commands.begin(), other->commands.end(), sameLine);
}

void MacroRequests::Validate(const GameMacro& macro, const MacroMap* existing) {
  ValidateHead(macro);
  if (existing) ValidatePlace(macro, *existing);
  ValidateCommands(macro);
}

Bytes MacroRequests::Make(const GameMacro& macro) {
  Validate(macro);
  WireWriter writer = BeginRequest(InventoryRequestOpcode::MakeMacro);
  writer.D(macro.id).S(macro.name).S(macro.description).S(macro.acronym).D(macro.icon).C(macro.commands.size());
  // Lines are numbered afresh by position, from 1; the entry stored in each command is ignored.
  // Validate has limited them to 20, so number and count fit in a byte.
  int entry = 0;
  for (const MacroCommand& line : macro.commands)
    writer.C(++entry).C(line.type).D(line.data1).C(line.data2).S(line.text);
  return writer.Bytes();
}

Bytes MacroRequests::Delete(std::int32_t id) {
  RequireArgument(id >= 1, "id");
  return BeginRequest(InventoryRequestOpcode::DeleteMacro).D(id).Bytes();
}

}  // namespace orvessa
