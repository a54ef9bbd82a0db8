/*
 * Turns a stored macro into editable lines and back: untouched lines keep their commands, edited
 * ones are parsed anew, and a bad one is named in the error.
 */
#include "inventory/macros/macro_draft.h"

#include <gmock/gmock.h>

#include "runtime/errors.h"

namespace orvessa {
namespace {

TEST(MacroDraft, KeepsTheLinesThatWereNotEdited) {
  const GameMacro stored{.id = 3,
                         .name = "Бой",
                         .commands = {{1, MacroCommand::Shortcut, 0, 0}, {2, 6, 500}, {3, MacroCommand::Skill, 1177}}};
  MacroDraft draft(stored);
  EXPECT_EQ(draft.lines[0].text, "/useshortcut 1 1");
  // This command has no text form, yet it survives as long as its line is not edited.
  EXPECT_EQ(draft.lines[1].text, "");
  EXPECT_TRUE(draft.ReadMacroDraft({}).SameBody(&stored));

  draft.lines[1].text = " /ACTION 12";
  // Emptying a line that had text removes its command.
  draft.lines[2].text = "";
  draft.lines[9].text = " привет ";
  const GameMacro edited{.name = "Бой",
                         .commands = {stored.commands[0], {2, MacroCommand::Action, 12}, {.text = "привет"}}};
  EXPECT_TRUE(draft.ReadMacroDraft({}).SameBody(&edited));

  draft.lines[2].text = "/action x";
  EXPECT_THAT([&] { draft.ReadMacroDraft({}); },
              testing::ThrowsMessage<ArgumentError>("Строка 3: укажите ID действия"));
}

}  // namespace
}  // namespace orvessa
