/*
 * Builds the pages that describe an NPC: its stats, loot, skills and current foe. A player gets
 * there by inspecting the NPC or with a command, and both ways end in Show, which puts a heading,
 * links to the other sections and the body of the open section into one page. The links carry the
 * NPC's id and a section key back to the bypass handler, so no open page has to be remembered.
 * Each page is made from the state of the NPC at that moment.
 */
#include <algorithm>

#include "runtime/format.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/loot.h"
#include "sample_game/skills.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/messages/npc_info_page.h"

namespace orvessa::sandbox {
namespace {

using packets::Whole;
using Section = NpcInfoSection;

// The invariant culture keeps the form of numbers independent of the language in use.
std::string Markup(std::string_view pattern, const auto&... values) {
  return Format(Culture::Invariant(), pattern, values...);
}

std::string Title(std::string_view text) {
  return Markup(
      "<table width=286 bgcolor=29251E><tr><td height=20 align=center><font color=E6D6B5>{0}</font></td></tr></table>",
      text);
}

// Fills the place of a section that has no rows, in the same width as a title.
std::string Nothing(std::string_view text) {
  return Markup(
      "<table width=286 height=70 bgcolor=111111><tr><td align=center><font color=B09878>{0}</font></td></tr></table>",
      text);
}

// Takes finished td cells and makes a table of one row. Rows are separate tables, so their columns
// line up only through the widths given in the cells.
std::string Table(std::string_view cells) { return Concat("<table><tr>", cells, "</tr></table>"); }

std::string Stats(const WorldEntity& body) {
  // The four cells add up to 72 + 72 + 72 + 70 = 286, the width of a title. Change them together.
  const auto pair = [](const char* first, int a, const char* second, int b) {
    return Table(
        Markup("<td width=72><font color=B09878>{0}</font></td><td width=72>{1}</td>"
               "<td width=72><font color=B09878>{2}</font></td><td width=70>{3}</td>",
               first, a, second, b));
  };
  // Three of these make a row: 3 × (47 + 48) = 285, just within the title's width.
  const auto base = [](const char* name, int value) {
    return Markup(
        "<td width=47 align=right><font color=B09878>{0}</font></td>"
        "<td width=48 align=center><font color=E6D6B5>{1}</font></td>",
        name, value);
  };
  // These stats are optional, and one that is not set appears as 0.
  const CharacterStatsState& s = body.characterStats;
  return Title("В бою") + pair("HP", Whole(body.maxHp), "MP", Whole(body.maxMp)) +
         pair("Физ. атака", s.physicalAttack.value_or(0), "Маг. атака", s.magicAttack.value_or(0)) +
         pair("Физ. защита", s.physicalDefense.value_or(0), "Маг. защита", s.magicDefense.value_or(0)) +
         pair("Скорость атаки", body.physicalAttackSpeed, "Бег", Whole(body.runSpeed)) + Title("Основа") +
         Table(base("STR", s.strength.value_or(0)) + base("DEX", s.dexterity.value_or(0)) +
               base("CON", s.constitution.value_or(0))) +
         Table(base("INT", s.intelligence.value_or(0)) + base("WIT", s.wit.value_or(0)) +
               base("MEN", s.mentality.value_or(0)));
}

std::string Drops(const WorldEntity& body) {
  std::string rows;
  // Each drop must refer to an existing item, because the result of FindItem is used unchecked.
  // Equal limits are written as one number, such as 1, others as a range, such as 2–5.
  for (const sample::Drop& drop : sample::DropsOf(body.templateId)) {
    rows +=
        Table(Markup("<td width=174><font color=E6D6B5>{0}</font> <font color=777777>[ID {1}]</font><br1>"
                     "<font color=B09878>Шанс </font><font color=8FD47A>{2}%</font></td>"
                     "<td width=68 align=right><font color=B09878>Число</font><br1><font color=F2D28A>{3}</font></td>",
                     sample::FindItem(drop.itemId)->name.ru, drop.itemId, drop.percent,
                     drop.least == drop.most ? Concat(drop.least) : Concat(drop.least, "–", drop.most)));
  }
  // The heading is added only after the loop, so an NPC without drops gets the placeholder alone.
  // The 100% in the heading is fixed text, not a sum of the chances.
  if (rows.empty()) return Nothing("Ничего не оставляет");
  return Table(
             "<td width=172><font color=A9B3AC>Добыча</font></td><td width=110 align=right><font color=B09878>Шанс "
             "</font>"
             "<font color=8FD47A>100%</font></td>") +
         rows;
}

// The same bite at level 1 is listed for whatever can be attacked, without regard to its template.
std::string Skills(const WorldEntity& body) {
  if (!body.attackable) return Nothing("Особых умений нет");
  const sample::Skill& bite = *sample::FindSkill(sample::skill::Bite);
  return Table(Markup(
      "<td width=242><font color=F1EBDF>{0}</font><br1><font color=B09878>Удар</font> &nbsp; ID {1} &nbsp; Lv. 1</td>",
      bite.name.ru, bite.id));
}

// The information about an NPC that a player inspects. Command: "inspect NAME".
class MonsterPages final : public Feature {
 public:
  explicit MonsterPages(World& world) : Feature(world) {
    world.OnBypass(std::string(NpcInfoPage::Command), [this, &world](const Command& c) {
      const Actor* npc = world.Find(c.Number(0));
      // The position of the key becomes the Section, so SectionKeys must keep the order of the
      // enumeration. If the word is absent, the first key is taken.
      const auto key = std::ranges::find(NpcInfoPage::SectionKeys, c.Word(1, NpcInfoPage::SectionKeys[0]));
      // Checked before Show, which needs an existing NPC and a valid section.
      if (!npc || !npc->body.isNpc || key == std::end(NpcInfoPage::SectionKeys)) throw ArgumentError("No such page");
      Show(c.player, *npc, Section(key - NpcInfoPage::SectionKeys));
    });
    world.OnCommand("inspect",
                    [this, &world](const Command& c) { Inspect(c.player, world.Named(c.Rest(0), c.player)); });
  }

 private:
  bool Inspect(Actor& player, Actor& npc) override {
    Show(player, npc, Section::Stats);
    return true;
  }

  // The HP that the NPC lacks are shown both as damage and as hate: with 64 of 100 HP left, each
  // column says 36. They are all put down to the present foe, whoever caused them.
  std::string Foes(const Actor& npc) const {
    const Actor* foe = world.Find(npc.foeId);
    if (!foe) return Nothing("Ни с кем не сражается");
    const int wounds = Whole(npc.body.maxHp - npc.body.hp);
    return Markup(
        "<table><tr bgcolor=111111><td width=146><font color=B09878>Противник</font></td>"
        "<td width=70><font color=B09878>Урон</font></td><td width=70><font color=B09878>Злость</font></td></tr>"
        "<tr><td>{0}</td><td>{1:N0}</td><td>{1:N0}</td></tr></table>",
        foe->body.name, wounds);
  }

  std::string Rows(const Actor& npc, Section section) const {
    switch (section) {
      case Section::Stats: return Stats(npc.body);
      case Section::Drop: return Drops(npc.body);
      case Section::Spoil: return Nothing("Собрать нечего");
      case Section::Skills: return Skills(npc.body);
      case Section::Aggro: return Foes(npc);
      // Also serves Effects, which has no case of its own.
      default: return Nothing("Эффектов нет");
    }
  }

  // Sends the page. Each tab but the open one is a link.
  void Show(const Actor& player, const Actor& npc, Section section) const {
    // Without a name the command ends after the NPC's id, and the handler falls back on the first
    // key. That suits Stats only as long as it is section 0.
    const auto button = [&](int index, bool named, int height) {
      return Markup("<button value=\"{0}\" action=\"bypass -h {1} {2}{3}\" width=92 height={4}>",
                    NpcInfoPage::SectionKeys[index], NpcInfoPage::Command, npc.Id(),
                    named ? Concat(' ', NpcInfoPage::SectionKeys[index]) : "", height);
    };
    const sample::NpcTemplate* kind = sample::FindNpc(npc.body.templateId);
    // A name of the NPC's own goes before that of its template. The template may be unknown, hence
    // the test of kind.
    std::string page = Markup("<html><body><font color=F2D28A>{0}</font><br1><font color=B09878>{1}</font>",
                              npc.body.name.empty() && kind ? kind->name.ru : npc.body.name,
                              packets::Spoken("Уровень {0}", npc.body.level));
    for (int index = 0; index < NpcInfoPage::SectionCount; ++index) {
      if (index != int(section)) page += button(index, index != int(Section::Stats), 24);
    }
    page += Rows(npc, section);
    // The loop above leaves out the open section. These two get a button to themselves here, with
    // which the player can load the current state again.
    if (section == Section::Aggro || section == Section::Effects) page += button(int(section), true, 22);
    player.Tell(packets::NpcPage(npc.Id(), page + "</body></html>"));
  }
};

}  // namespace

void AddMonsterPages(World& world) { world.Add<MonsterPages>(); }

}  // namespace orvessa::sandbox
