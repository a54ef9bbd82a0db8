/*
 * Turns an item or a skill into the title and text of a tooltip. Texts come through Read, which
 * takes a catalog record or else a table row from RawText and lets DescriptionText prepare it for
 * display. ItemCard gathers the stats, skills, contents and sets of an item into sections and
 * joins them with dividers. The helpers mostly return fragments that begin with a line break, so
 * they can be appended to one another, and an empty fragment leaves no trace.
 */
#include "data/labels/tooltip_catalog.h"

#include <algorithm>

#include "data/catalog/display_data_provider.h"
#include "data/labels/description_text.h"
#include "data/labels/item_stats.h"
#include "data/labels/item_title_text.h"
#include "data/tables/augment_options.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "state/inventory/inventory_item.h"
#include "state/inventory/inventory_records.h"

namespace orvessa {
namespace {

using namespace TooltipMarkers;

// The order must match ArmorSet::pieces, because SetSection uses the same index for both. The
// names are stored in Russian and pass through L::T only when a section is composed, so they
// follow the current language.
constexpr const char* SetSlotNames[] = {L::N("Броня"), L::N("Ноги"), L::N("Голова"), L::N("Перчатки"), L::N("Обувь")};
enum class PieceState { Missing, Worn, Neutral };

std::string Grouped(std::int64_t number) { return Culture::Current().Number(number, "N0"); }

// A single item gets no line: a count of 1 gives an empty string, 2 gives the line with the count.
std::string CountLine(std::int64_t count) { return count >= 2 ? L::T("\nКоличество: ") + Grouped(count) : ""; }

// Makes one marker line out of the prefix, the item id, the state and the text, separated by
// colons. The text comes last, so a colon inside it does not shift the fields before it.
std::string PieceLine(int itemId, PieceState state, std::string_view text) {
  return Concat("\n", SetPiecePrefix, itemId, ":", state, ":", text);
}

std::string UnlessEmpty(std::string_view head, std::string_view text) { return text.empty() ? "" : Concat(head, text); }

}  // namespace

TooltipText MobileTooltipCatalog::Item(const InventoryItem& item) {
  std::string details = CountLine(item.count);
  if (item.manaMinutes > 0) details += Concat(L::T("\nМана предмета: "), item.manaMinutes, L::T(" мин."));
  if (item.remainingSeconds > 0) details += Concat(L::T("\nОсталось: "), item.remainingSeconds, L::T(" с"));
  std::string options;
  // An option of 0 is an empty slot and is passed over.
  for (const int option : {item.augmentation1, item.augmentation2, item.augmentation3})
    if (option != 0) options += AugmentOption(option);
  // The heading and the closing note are added only around at least one option, so an item without
  // augmentation gets an empty tail, which ItemCard drops.
  if (!options.empty())
    options = L::T("\n\nАугментация") + options + L::T("\nИсходный камень жизни сервер не передаёт.");
  return ItemCard(item.itemId, item.enchant, details, options);
}

TooltipText MobileTooltipCatalog::CatalogItem(int itemId, std::int64_t count, int enchant) {
  return ItemCard(itemId, enchant, CountLine(count), {});
}

// A missing description is stated in the text instead of being left out. The name is plain text,
// so Compose escapes it before the title is declared to be markup.
TooltipText MobileTooltipCatalog::Skill(const KnownSkill& skill) {
  std::string body = Concat(L::T("Уровень "), skill.level);
  if (skill.subLevel != 0) body += Concat(L::T(" · модификация "), skill.subLevel);
  const std::string description = SkillDescription(skill.id, skill.level, skill.subLevel);
  body += description.empty() ? L::T("\nОписание этого уровня отсутствует в локальном клиенте.") : "\n" + description;
  if (skill.disabled) body += L::T("\nСейчас недоступен");
  return {.title = ItemTitleText::Compose(SkillName(skill.id, skill.level, skill.subLevel)),
          .text = body,
          .titleIsMarkup = true};
}

MobileTooltipCatalog::EnchantTexts MobileTooltipCatalog::SkillEnchant(int skillId, int level, int sublevel) {
  if (sublevel < 1) return {};
  const auto [status, record] = MobileDisplayOverlay::Find("skill", skillId, level, sublevel);
  // Without a record the result is final unless the catalog is still loading; a caller that sees
  // isFinal false can ask again later.
  if (!record) return {.isFinal = status != MobileDisplayStatus::Loading};
  return {DescriptionText::Shown(record->enchantName, record->enchantNameParameters),
          DescriptionText::Shown(record->enchantDescription, record->enchantDescriptionParameters)};
}

std::string MobileTooltipCatalog::WeaponAttack(int itemId) { return ItemStats::AttackSummary(Read("base", itemId)); }

std::string MobileTooltipCatalog::SkillName(int skillId, int level, int sublevel) {
  return labels.Skill(skillId, level, sublevel);
}

// Walks down from the given level until a text is not blank. The parameters are those of the first
// level on the way that has some. If level 5 has only parameters and level 3 has the nearest text,
// the result is the text of level 3 with the values of level 5.
std::string MobileTooltipCatalog::SkillLevelDescription(int skillId, int level) {
  // Limits the search: the level comes from the server, and each lower one costs a look-up.
  constexpr int FarthestBack = 128;
  std::optional<std::string> parameters;
  // With level 200 the search covers 200 down to 73, which is 128 look-ups. Levels below 1 are not
  // tried.
  for (int from = level; from >= 1 && level - from < FarthestBack; --from) {
    const std::optional<TooltipEntry> raw = RawText("skill", skillId, from, 0);
    if (!raw) continue;
    if (!parameters && !raw->parameters.empty()) parameters = raw->parameters;
    if (!IsBlank(DescriptionText::Clean(raw->text))) return DescriptionText::Shown(raw->text, parameters.value_or(""));
  }
  return {};
}

// A catalog record replaces the table row as a whole, even where its description is empty. The
// entry made from it has only a text and parameters, so code that needs the skill lists must read
// the table directly, as ItemSkills does.
std::optional<TooltipEntry> MobileTooltipCatalog::RawText(std::string_view kind, int id, int level, int sublevel) {
  const auto record = IsCatalogKind(kind) ? MobileDisplayOverlay::Find(kind, id, level, sublevel).record : nullptr;
  if (!record) return tables.LocalEntry(kind, id, level, sublevel);
  TooltipEntry entry;
  entry.text = record->description;
  entry.parameters = record->descriptionParameters;
  return entry;
}

std::string MobileTooltipCatalog::Read(std::string_view kind, int id, int level, int sublevel) {
  const std::optional<TooltipEntry> raw = RawText(kind, id, level, sublevel);
  return raw ? DescriptionText::Shown(raw->text, raw->parameters) : std::string();
}

std::string MobileTooltipCatalog::Grade(int itemId) {
  return ItemStats::Arrange(Read("base", itemId), Read("extra", itemId), itemId, 0).grade;
}

// Puts the sections in their fixed order: description, stats with details, skills, contents, one
// section for each set, then the tail. The grade line stands before the first section without a
// divider.
TooltipText MobileTooltipCatalog::ItemCard(int itemId, int enchant, std::string_view details, std::string_view tail) {
  const ItemStats stats = ItemStats::Arrange(Read("base", itemId), Read("extra", itemId), itemId, enchant);
  std::vector<std::string> sections{Read("item", itemId), Concat(stats.lines, details), ItemSkills(itemId),
                                    Contents(itemId)};
  for (const ArmorSet* set : TooltipTables::SetsOf(itemId)) sections.push_back(SetSection(*set));
  sections.emplace_back(tail);
  // Trimming comes before the removal, because fragments begin with line breaks. A section of
  // nothing but white space thus becomes empty and is erased, and does not leave two dividers next
  // to each other.
  for (std::string& section : sections) section = std::string(Trim(section));
  std::erase(sections, "");
  const std::string gradeLine = stats.grade.empty() ? "" : Concat(GradePrefix, stats.grade, "\n");
  return {.title = ItemTitleText::Enchanted(labels.ItemTitle(itemId), enchant),
          .text = gradeLine + Join(sections, Concat("\n", Divider, "\n")),
          .titleIsMarkup = true};
}

std::string MobileTooltipCatalog::ItemSkills(int itemId) {
  const std::optional<TooltipEntry> extra = tables.LocalEntry("extra", itemId);
  if (!extra) return {};
  std::string lines;
  // Appends a line for each skill of a list; an empty list adds nothing, so the prefix is then
  // unused.
  const auto add = [&](std::string_view list, std::string_view prefix) {
    for (const auto [id, level] : TooltipTables::SkillList(list)) lines += SkillLine(id, level, prefix);
  };
  add(extra->skills, "");
  // A chance below 1 means that it is not stated, so the prefix omits the percentage.
  add(extra->oncrit, extra->oncritChance >= 1 ? L::F("При крит. ударе (шанс {0}%) — ", extra->oncritChance)
                                              : L::T("При крит. ударе — "));
  add(extra->oncast, extra->oncastChance >= 1 ? L::F("При применении магии (шанс {0}%) — ", extra->oncastChance)
                                              : L::T("При применении магии — "));
  add(extra->enchant4, L::T("При заточке +4 — "));
  return UnlessEmpty(L::T("Навыки предмета"), lines);
}

std::string MobileTooltipCatalog::SkillLine(int skillId, int level, std::string_view prefix) {
  return Concat("\n", prefix, SkillName(skillId, level), L::T(" · ур. "), level,
                UnlessEmpty("\n", SkillDescription(skillId, level)));
}

std::string MobileTooltipCatalog::Contents(int itemId) {
  std::string lines;
  for (const CapsuleContent& content : tables.CapsuleOf(itemId)) {
    // The tab separates the name from the amount. A range is written only when the limits differ,
    // so 10 and 10 give one number.
    std::string text = Concat(labels.Item(content.itemId), "\t× ", Grouped(content.minimum));
    if (content.maximum != content.minimum) text += "–" + Grouped(content.maximum);
    // Chances are in hundredths of a percent: 10000 is certain and is not shown, while 1250 /
    // 100.0 is written as 12.5%. The divisor must stay a floating-point number to keep the
    // fraction.
    if (content.chance < CapsuleContent::Certain)
      text += Concat(" · ", Culture::Invariant().Number(content.chance / 100.0, "0.##"), "%");
    lines += PieceLine(content.itemId, PieceState::Neutral, text);
  }
  return UnlessEmpty(L::T("Содержимое"), lines);
}

std::string MobileTooltipCatalog::ItemNames(const std::vector<int>& itemIds) {
  std::vector<std::string> names;
  for (const int id : itemIds) names.push_back(labels.Item(id));
  return Join(names, " / ");
}

std::string MobileTooltipCatalog::SetSection(const ArmorSet& set) {
  std::string text = L::T("Комплект");
  int pieceCount = 0;
  for (std::size_t slot = 0; slot < set.pieces.size(); ++slot) {
    const std::vector<int>& items = set.pieces[slot];
    if (items.empty()) continue;
    // Without isWorn the result is items.end(), which keeps the empty function from being called.
    // The slot then is neutral and shows its first item.
    const auto worn = isWorn ? std::ranges::find_if(items, isWorn) : items.end();
    const PieceState state = !isWorn               ? PieceState::Neutral
                             : worn == items.end() ? PieceState::Missing
                                                   : PieceState::Worn;
    // The line carries the id of the item actually worn, or of the first alternative if none is,
    // but names all alternatives.
    text += PieceLine(worn == items.end() ? items[0] : *worn, state,
                      Concat(L::T(SetSlotNames[slot]), " — ", ItemNames(items)));
    // Counts the slots that the set uses, not the pieces worn. SetBonuses needs this number to
    // recognise the full set.
    ++pieceCount;
  }
  return Concat(text, "\n", Divider, SetBonuses(set, pieceCount));
}

// Level 1 of the set skill belongs to the smallest number of pieces that gives a bonus, and each
// further level to one piece more. With minPieces 2, pieceCount 5 and levels 4, the levels stand
// for 2, 3, 4 and 5 pieces, and the last is labelled as the whole set. Without minPieces the first
// level already needs the whole set, and levels of 0 count as one.
std::string MobileTooltipCatalog::SetBonuses(const ArmorSet& set, int pieceCount) {
  std::string text;
  const int first = std::max(1, set.minPieces >= 1 ? std::min(set.minPieces, pieceCount) : pieceCount);
  for (int level = 1; set.skill > 0 && level <= std::max(1, set.levels); ++level) {
    const int pieces = first + level - 1;
    text += Concat("\n", pieces < pieceCount ? L::F("{0} предмета комплекта", pieces) : L::T("Весь комплект"), ":",
                   SkillLine(set.skill, level));
  }
  if (!set.shield.empty() && set.shieldSkill > 0)
    text += Concat("\n", L::T("Со щитом "), ItemNames(set.shield), ":", SkillLine(set.shieldSkill, 1));
  if (set.enchant6 > 0) text += Concat("\n", L::T("Все части заточены на +6:"), SkillLine(set.enchant6, 1));
  return text;
}

// Tries the stats of the option first, then its skill. If neither gives a result, or the built-in
// descriptions are absent, a line with the option's number is returned, so the option does not
// vanish from the tooltip.
std::string MobileTooltipCatalog::AugmentOption(int optionId) {
  if (const AugmentOptionDescription* options = AugmentOptionDescription::BuiltIn()) {
    std::string text;
    for (const auto& [name, value] : options->Stats(optionId))
      text +=
          Concat("\n", options->StatLabel(name), value >= 0 ? " +" : " ", Culture::Invariant().Number(value, "0.###"));
    if (!text.empty()) return text;
    if (const AugmentSkillReference* skill = options->FindSkill(optionId)) {
      return Concat("\n", SkillName(skill->skillId, skill->skillLevel), L::T(" · ур. "), skill->skillLevel,
                    UnlessEmpty("\n", DescriptionText::Clean(options->SkillDescription(skill))));
    }
  }
  return Concat(L::T("\nСвойство № "), optionId, L::T(": описание отсутствует"));
}

}  // namespace orvessa
