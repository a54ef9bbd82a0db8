/*
 * Checks the lobby's decoding of server packets, the requests it sends back and the reading of its
 * confirmation page, all on hand-built bytes. The packet builders give valid bytes by default, so
 * a case can spoil one value and name the rule that refuses it. An accepted packet changes the
 * lobby, while a refused one must leave it as it was.
 */
#include <gmock/gmock.h>

#include "protocol/wire_writer.h"
#include "runtime/numbers.h"
#include "state/lobby/character_lobby.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/lobby/character_selection_prompt.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Thrown;

Bytes EmptyList(int maximum, int locked) { return WireWriter().C(0x09).D(0).D(maximum).C(locked).Zeros(7).Bytes(); }

// The defaults pass validation, so a case overrides just the number it wants refused.
struct Offer {
  int race, classId;
  int minimum = 1, base = 10, maximum = 70;
};

// On the wire each stat is maximum, base, minimum. The base grows with the index, 10 to 15, so
// that a mix-up of stats shows. A minimum of 11 therefore already exceeds the first base, 10.
Bytes Templates(const std::vector<Offer>& offers) {
  WireWriter writer;
  writer.C(0x0D).D(static_cast<int>(offers.size()));
  for (const Offer& offer : offers) {
    writer.D(offer.race).D(offer.classId);
    for (int stat = 0; stat < 6; ++stat) writer.D(offer.maximum).D(offer.base + stat).D(offer.minimum);
  }
  return writer.Bytes();
}

TEST(CharacterLobby, AMalformedPacketChangesNothing) {
  CharacterLobby lobby;
  ASSERT_TRUE(lobby.Apply(EmptyList(3, 1)));
  // Copied after the valid list, so the comparisons below show that the refused packets left no
  // partial change.
  const CharacterLobby before = lobby;
  Bytes longer = Templates({{0, 0}});
  longer.push_back(0);
  const std::pair<Bytes, std::string> cases[] = {
      {EmptyList(0, 0), "Character slot limits"},
      {EmptyList(8, 0), "Character slot limits"},
      {EmptyList(7, 2), "Character slot limits"},
      {Templates({{0, 10}, {1, 10}}), "Character template identity"},
      {Templates({{0, -1}}), "Character template identity"},
      {Templates({{5, 123}}), "Character template identity"},
      {Templates({{0, 0, 11}}), "Character template stats"},
      {Templates({{0, 0, 1, 10, 10'001}}), "Character template stats"},
      {longer, "Unexpected trailing bytes"},
      {{0x0F, 0, 0, 0, 0}, "Character create acknowledgement"},
      {{0x10, 0, 0, 1, 0}, "Character failure code"},
  };
  for (const auto& [packet, rule] : cases) EXPECT_EQ(Thrown([&] { lobby.Apply(packet); }), "DataError: " + rule);
  // An opcode the lobby does not handle gives false, not an error.
  EXPECT_FALSE(lobby.Apply(Bytes{0x4A}));
  EXPECT_EQ(lobby.Slots(), before.Slots());
  EXPECT_EQ(lobby.Templates(), before.Templates());
  // Only the first list raised the revision.
  EXPECT_EQ(lobby.Revision(), 1);
  EXPECT_EQ(lobby.MaximumSlots(), 3);
  // No slot of the three is taken, yet there is no room, because the list carried the locked flag.
  EXPECT_FALSE(lobby.HasRoom());
}

TEST(CharacterLobby, ContinuesTheDeletionCountdownFromTheLastList) {
  ManualClock clock;
  CharacterLobby lobby(clock);
  // Moves the clock off its starting point, so a countdown measured from construction instead of
  // from the list would give a wrong result.
  clock.Advance(1000);
  lobby.Apply(EmptyList(7, 0));
  clock.Advance(90.7);
  // 600 - 90.7 leaves 509.3, which rounds up to 510; a countdown that has already run out stops at
  // 0 instead of going negative.
  EXPECT_EQ(lobby.DeleteSecondsLeft({.deleteSeconds = 600}), 510);
  EXPECT_EQ(lobby.DeleteSecondsLeft({.deleteSeconds = 60}), 0);
}

TEST(CharacterLobby, TheCatalogsClassNamesGoFirst) {
  // An empty answer from the resolver means it has no name: class 10 then falls back to the
  // built-in one, and class 88, which has neither, shows its number.
  CharacterLobby::SetClassNameResolver([](int id) { return id == 0 ? "Боец" : ""; });
  EXPECT_EQ(CharacterLobby::ClassName(0), "Боец");
  EXPECT_EQ(CharacterLobby::ClassName(10), "Мистик");
  EXPECT_EQ(CharacterLobby::ClassName(88), "Класс #88");
  // The resolver is shared by all lobbies, so it has to be cleared or later tests would see it.
  CharacterLobby::SetClassNameResolver({});
}

TEST(CharacterLobby, ATemplatesStatsGoBackReordered) {
  CharacterLobby lobby;
  lobby.Apply(Templates({{4, 53}}));
  WireWriter expected;
  expected.C(0x0C).S("Гимли");
  // The order is race, sex, class, six stats, hair style, hair colour, face. The bases 10 to 15 go
  // out as 13, 10, 12, 15, 11, 14, that is, template indices 3, 0, 2, 5, 1, 4.
  for (const int field : {4, 1, 53, 13, 10, 12, 15, 11, 14, 5, 3, 2}) expected.D(field);
  EXPECT_EQ(Hex(CharacterLobbyRequests::Create("Гимли", lobby.Templates()->front(), 1, 5, 3, 2)),
            Hex(expected.Bytes()));
}

TEST(CharacterLobbyRequests, RefusesNamesAndLooksThatTheServerWould) {
  const std::string length = "Имя должно содержать от 1 до 16 символов.";
  const std::string letters = "Имя содержит недопустимые символы.";
  const std::string look = "Недопустимая внешность персонажа.";
  // The hair style range depends on sex: 5 is refused for sex 0 but was accepted for sex 1 in the
  // test above, where 7 is the refused value here.
  const struct {
    std::string text, name;
    int sex = 0, hairStyle = 0, hairColor = 0, face = 0;
  } cases[] = {{length, " "},          {length, std::string(17, 'a')},
               {letters, "O'Hara"},    {letters, "a\u200Bb"},
               {letters, "a\tb"},      {look, "a", 2},
               {look, "a", 0, 5},      {look, "a", 1, 7},
               {look, "a", 0, -1},     {look, "a", 0, 0, 4},
               {look, "a", 0, 0, 0, 3}};
  for (const auto& c : cases) {
    EXPECT_EQ(Thrown([&] { CharacterLobbyRequests::Create(c.name, {}, c.sex, c.hairStyle, c.hairColor, c.face); }),
              "ArgumentError: " + c.text);
  }
  // Sixteen characters, though 31 bytes in UTF-8, so the limit counts characters and not bytes.
  EXPECT_NO_THROW(CharacterLobbyRequests::Create("ШестнадцатьБукв1", {}, 0, 0, 0, 0));
  // A lobby has at most seven slots, so the last valid index is 6.
  EXPECT_THROW(CharacterLobbyRequests::Delete(7), RangeError);
}

TEST(CharacterSelectionPrompt, AcceptsNothingButTheTwoActionsForTheChosenCharacter) {
  const auto link = [](const char* words) { return Concat("<a action=\"bypass -h char_login ", words, "\">x</a>"); };
  const std::string confirm = link("confirm 7 501"), cancel = link("cancel 7");
  const std::string action = "Unsupported character selection action", token = "Character selection confirmation token";
  // An empty error marks a page that must decode. The actions may come in either order, and the
  // token must be a plain decimal that fits 32 unsigned bits: 4294967295 passes, while 4294967296,
  // 07 and +7 do not.
  const struct {
    std::string body, error;
    int objectId = 0;
  } cases[] = {
      {link("cancel 4294967295") + link("confirm 4294967295 501"), ""},
      {link("confirm 7 502") + cancel, action},
      {confirm + confirm + cancel, action},
      {confirm + link("cancel 7 501"), action},
      {"<a action=\"bypass -h admin_ban 7\">x</a>", action},
      {link("cancel 07"), token},
      {link("cancel +7"), token},
      {link("cancel 4294967296"), token},
      {link("cancel"), token},
      {confirm + link("cancel 8"), "Character selection actions disagree"},
      {cancel, "Character selection confirmation requires both server actions"},
      {"<edit var=\"password\">", "Character selection HTML cannot request input"},
      {confirm + cancel, "Character selection HTML must be object-zero", 9},
  };
  for (const auto& c : cases) {
    const Bytes page =
        WireWriter().C(0x19).D(c.objectId).S("<html><body>" + c.body + "</body></html>").Zeros(9).Bytes();
    // The 501 passed here must match the last number of the confirm action, which is why a page
    // saying 502 is refused.
    EXPECT_EQ(Thrown([&] { CharacterSelectionPrompt::Decode(page, 501); }),
              c.error.empty() ? "" : "DataError: " + c.error)
        << c.body;
  }
}

}  // namespace
}  // namespace orvessa
