/*
 * Checks two readers of pages sent by the server: TavrinUiProtocol, which decodes binary forms,
 * and NpcInfoPage, which recognises a monster page in HTML and turns it into typed rows. Forms are
 * assembled from Node and Form, so that one test can cover every kind of node and another can
 * break a single rule at a time. The way back to the server is covered too: Expand fills a form's
 * command with a value and the player's inputs, and Request builds the bytes that ask for a
 * monster page.
 */
#include <gmock/gmock.h>

#include "refusal.h"
#include "state/messages/npc_info_page.h"
#include "state/messages/tavrin_ui_protocol.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Kind = NpcInfoRowKind;

// Writes the kind, a two-byte little-endian length and the body. The length is counted on the
// decoded bytes, since quoted text in the notation has a different size. A non-zero extra makes
// the stated length wrong on purpose: -1 is too short for the body, 1 claims a byte that is not
// there.
std::string Node(std::string kind, std::string body, int extra = 0) {
  const int length = int(FromHex(body).size()) + extra;
  return kind + Hex(Bytes{Byte(length), Byte(length >> 8)}) + body;
}
// The node count is written as one byte and a zero, so a form built here must have fewer than 256
// nodes. In the header, 4d000000 is the owner 77.
std::string Form(const std::vector<std::string>& nodes) {
  return "fe 000f 01 03 'f' 09000000 01 4d000000 'Книга' 02 'нет' 01 't' 'Вкладка' 'tab' 't'" +
         Hex(Bytes{Byte(nodes.size()), 0}) + Join(nodes, "");
}
// Some values are outside their range on purpose, to show how the reader corrects them. Kind 05 is
// not known to the reader, and the aabbcc at the end of kind 02 is surplus.
const std::string EveryNode = Form(
    {Node("01", "'h'"), Node("02", "'t' 03 aabbcc"), Node("05", "01020304"), Node("03", "'l' 'v' 02"), Node("04", ""),
     Node("10", "'k' 'l' 'h' 01 'on' 'off' 01"), Node("11", "'k' 'l' 'h' 01 'v' 'c' 'v' 'go {v}' 02 00"),
     Node("12", "'k' 'l' 'h' 00000000 64000000 ffffffff 07000000 '%' 'set' 'dec' 'inc' 00"),
     Node("13", "'x_1' 'l' 'p' 't' 5802 01"), Node("20", "'c' 'go' 02 'sure' 02"),
     Node("21", "02 'a' 'go' 00 '' 00 'b' 'go' 01 '' 01"), Node("30", "39000000 'l' 'h' 01 'c' 'go' 01"),
     Node("31", "0200 0300 'page'"), Node("32", "02 'a' 00 02 'b' 03 01 0100 'x' 'y' 'go' 02"),
     Node("40", "'l' ffffffff 'done'")});

// Gives the stateless reader the Apply that RefusalOf calls. A packet of another kind yields no
// value and so counts as "not its own". Without fields, two decoders compare equal.
struct FormDecoder {
  bool Apply(ByteSpan packet) const { return TavrinUiProtocol::TryRead(packet).has_value(); }
  bool operator==(const FormDecoder&) const = default;
};

TEST(ServerForms, EveryKindOfNodeIsReadAndWhatCameLaterIsSkipped) {
  const TavrinForm form = std::get<TavrinForm>(TavrinUiProtocol::TryRead(FromHex(EveryNode)).value());
  EXPECT_TRUE(form.opens && form.resetScroll && form.large && form.statusKind == TavrinStatus::Error);
  EXPECT_EQ(Concat(form.id, form.revision, ' ', form.owner, form.title, form.statusText, form.tabs.at(0).command),
            "f9 77Книганетtab");
  // Fifteen nodes are sent and fourteen are kept: kind 05 is stepped over by its length. The
  // indexes below therefore skip it, so n[2] is kind 03. The assertion stops the test before an
  // index could run past the end.
  ASSERT_EQ(form.nodes.size(), 14u);
  const std::vector<TavrinNode>& n = form.nodes;
  EXPECT_EQ(Concat(n[0].text, n[1].text, n[1].tone, n[2].label, n[2].text, n[2].tone), "ht3lv2");
  EXPECT_EQ(Concat(n[4].value, n[4].commandOn, n[4].commandOff, n[4].disabled), "TrueonoffTrue");
  EXPECT_EQ(Concat(n[5].options.at(0).caption, n[5].selected, n[5].command, n[5].style), "cvgo {v}2");
  // The step was sent as ffffffff, which is -1, and is raised to 1.
  EXPECT_EQ(Concat(n[6].maximum, ' ', n[6].step, ' ', n[6].number, n[6].suffix, n[6].commandDec, n[6].commandInc),
            "100 1 7%decinc");
  // 5802 is 600, which is cut to the limit of 512.
  EXPECT_EQ(Concat(n[7].variable, n[7].placeholder, n[7].text, n[7].maxLength, n[7].numeric), "x_1pt512True");
  // The final byte 02 sets the last field to true, while the 01 that ends the second action of
  // n[9] leaves it at its default.
  EXPECT_EQ(n[8].actions.at(0), (TavrinAction{"c", "go", TavrinButtonStyle::Danger, "sure", true}));
  EXPECT_EQ(n[9].actions.at(1), (TavrinAction{"b", "go", TavrinButtonStyle::Primary}));
  EXPECT_EQ(Concat(n[10].iconItemId, n[10].actions.at(0).caption, n[11].page, n[11].pages), "57c23");
  // The first column was sent with weight 0 and gets 1; its alignment is 2. The negative number of
  // seconds becomes 0.
  EXPECT_EQ(Concat(n[12].columns.at(0).weight, n[12].columns.at(0).align, n[12].rows.at(0).cells.at(1), n[13].seconds),
            "12y0");
  EXPECT_EQ(std::get<TavrinUiProtocol::Closed>(*TavrinUiProtocol::TryRead(FromHex("fe 010f 'f'"))).formId, "f");
  ExpectSurvivesDamage(FormDecoder(), {FromHex(EveryNode)});
}

TEST(ServerForms, AreRefusedByTheirRules) {
  // With length -1 the text runs past the end of its node, and a second node follows so that the
  // packet itself is not short. With length 1 the last node reaches past the packet. The number
  // range has minimum 2 above maximum 1. Surplus bytes are skipped inside a node, but not after
  // the last one.
  const std::pair<std::string, const char*> cases[] = {
      {"fe 020f", "not its own"},
      {"fe 000f 02", "Unsupported TAVRIN_UI version 2"},
      {"fe 000f" + std::string(2 * 16385, '0'), "TAVRIN_UI packet too large"},
      {"fe 000f 01 00 '' 00000000 00 00000000 '' 00 ''", "TAVRIN_UI form without id"},
      {Form({Node("01", "'h'", -1), Node("04", "")}), "TAVRIN_UI node overruns its length"},
      {Form({Node("01", "'h'", 1)}), "Truncated TAVRIN_UI node"},
      {Form({Node("13", "'x-1' '' '' '' 0100 00")}), "Invalid TAVRIN_UI input variable"},
      {Form({Node("12", "'' '' '' 02000000 01000000 01000000 01000000 '' '' '' '' 00")}),
       "Invalid TAVRIN_UI number range"},
      {Form({Node("32", "07")}), "Invalid TAVRIN_UI table columns"},
      {Form({}) + "00", "Unexpected trailing bytes"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(FormDecoder(), hex), rule);
}

TEST(ServerForms, CommandsTakeTheValueAndTheInputsOnce) {
  const TavrinUiProtocol::Inputs inputs{{"count", " 5 "}, {"x", "$count"}, {"lines", "a\nb"}, {"имя", "Эйра"}};
  // Both {page} and {v} take the value 3, and $count is trimmed to 5. The input x holds "$count",
  // which is inserted as it is and not expanded again. An unknown name becomes empty, so "$nobody"
  // alone leaves nothing to send; a line break or a length of 241 also gives no command.
  const std::pair<std::string, std::optional<std::string>> cases[] = {{"go {page} {v} $count", "go 3 3 5"},
                                                                      {"$ $$x $nobody", "$ $$count"},
                                                                      {"$имя!", "Эйра!"},
                                                                      {"$nobody", std::nullopt},
                                                                      {"say $lines", std::nullopt},
                                                                      {std::string(241, 'a'), std::nullopt}};
  for (const auto& [command, sent] : cases) EXPECT_EQ(TavrinUiProtocol::Expand(command, "3", inputs), sent) << command;
  const TavrinNode slider{.maximum = 95, .step = 10};
  // Halves go to the even step: 15 is 1.5 steps and 25 is 2.5, and both give 20. The maximum 95
  // can be reached although it is not a multiple of 10, and 1e30 is limited to it.
  EXPECT_EQ(std::tuple(slider.Snap(15), slider.Snap(25), slider.Snap(1e30f)), std::tuple(20, 20, 95));
}

// The tabs of the page, except that of the drop.
std::string Tabs(std::initializer_list<const char*> words = {"", " spoil", " skills", " aggr", " effects"}) {
  std::string tabs;
  // The words keep their leading space because they are appended directly to the id 77; the empty
  // word gives the bare command.
  for (const char* word : words)
    tabs += Concat("<button action=\"bypass -h user_npc_info 77", word, "\" width=92 height=24>");
  return tabs;
}

TEST(MonsterPages, AreKnownByTheirTabsAndGiveEveryKindOfRow) {
  // Tags and colours are matched in either case, as with TD and b08978. Entities are decoded and
  // markup is removed, so the title becomes "Волк & Ко".
  const auto page = NpcInfoPage::TryParse(
      "<title><b>Волк</b>&nbsp;&amp; Ко</title><font color=F2D28A>x</font><br1><font color=B09878>Ур. 4</font>" +
      Tabs() +
      "<table width=286 bgcolor=29251E><tr><td height=20 align=center><font color=E6D6B5>Бой</font></td></tr>"
      "<td width=72><font color=B09878>HP</font></td><td width=72><b>90</b></td><td width=72><font "
      "color=B09878>MP</font></td><td width=70>40</td>"
      "<TD width=47 align=right><font color=b09878>STR</font></td><td width=48 align=center><font "
      "color=E6D6B5>30</font></td>"
      "<td width=172><font color=AaBb01>Редкое</font></td><td width=110 align=right><font color=B09878>ш</font><font "
      "color=000000>12.5%</font>"
      "<td width=174><font color=E6D6B5>Яд</font><br1><font color=B09878>ID 5 &nbsp; Lv. 2</font></td><td width=68 "
      "align=right>10 с</td>"
      "<td width=174><font color=E6D6B5>Шкура</font> <font color=777777>[ID 9006]</font><br1><font "
      "color=B09878>ш</font>"
      "<font color=112233>0.0125%</font></td><td width=68 align=right><font color=B09878>ч</font><br1><font "
      "color=F2D28A>1-2</font>"
      "<td width=242><font color=FFFFFF>Укус</font><br1><font color=B09878>Удар</font> &nbsp; ID 7026 &nbsp; Lv. 3</td>"
      "<tr bgcolor=111111><td width=146><font color=B09878>Кто</font></td><td width=70><font color=B09878>У</font></td>"
      "<td width=70><font color=B09878>З</font></td></tr><tr bgcolor=1A1A1A><td>Эйра</td><td>1,234</td><td>5</td></tr>"
      "<table width=286 height=70 bgcolor=111111><tr><td align=center><font color=B09878>Пусто</font>"
      "<font>Стр.</font>3 / 2</td><a action=\"bypass -h user_npc_info 77 drop\" width=92 height=22>");
  ASSERT_TRUE(page);
  // The page text says "3 / 2", and the number of pages is raised to 3 so that it is not below the
  // current page.
  EXPECT_EQ(
      Concat(page->objectId, page->name, page->summary, page->section, page->page, page->pages, page->refreshable),
      "77Волк & КоУр. 4133True");
  // Chances are read as numbers in percent, 12.5 and 0.0125, and ids and levels as integers.
  // Amounts such as "1-2" and "1,234" stay text. AaBb01 keeps the case it was written in.
  EXPECT_THAT(page->rows, testing::ElementsAreArray(std::vector<NpcInfoRow>{
                              {Kind::Title, "Бой"},
                              {Kind::StatPair, "HP", "MP", "90", "40"},
                              {Kind::BaseStat, "STR", "", "30"},
                              {.kind = Kind::DropGroup, .text = "Редкое", .chance = 12.5, .color = "AaBb01"},
                              {Kind::Effect, "Яд", "", "10 с", "", 5, 2},
                              {Kind::Drop, "Шкура", "", "1-2", "", 9006, 0, 0.0125},
                              {Kind::Skill, "Укус", "Удар", "", "", 7026, 3, {}, "FFFFFF"},
                              {Kind::AggroHeader, "Кто", "", "У", "З"},
                              {Kind::Aggro, "Эйра", "", "1,234", "5"},
                              {Kind::Empty, "Пусто"}}));

  // Tabs alone do not make a monster page: three of these texts contain them, and each text must
  // give an empty result.
  for (const std::string& other : {std::string("user_npc_info 77"), Tabs() + Tabs({" drop"}), Tabs({"", " drop"}),
                                   Tabs() + "<a action=\"bypass -h user_npc_info 154 drop 2\">"})
    EXPECT_FALSE(NpcInfoPage::TryParse(other)) << other;
}

TEST(MonsterPages, AreAskedForWithTheseBytes) {
  // Page 1 of the stats is the bare command; page 2 adds both section and number. Page 5000 is
  // limited to 999, while the id 0 is refused with an exception.
  EXPECT_EQ(Hex(NpcInfoPage::Request(77, NpcInfoSection::Stats, 1)), Wire("23 'user_npc_info 77'"));
  EXPECT_EQ(Hex(NpcInfoPage::Request(77, NpcInfoSection::Stats, 2)), Wire("23 'user_npc_info 77 stats 2'"));
  EXPECT_EQ(Hex(NpcInfoPage::Request(77, NpcInfoSection::Aggro, 5000)), Wire("23 'user_npc_info 77 aggr 999'"));
  EXPECT_THROW(NpcInfoPage::Request(0, NpcInfoSection::Drop, 1), RangeError);
}

}  // namespace
}  // namespace orvessa
