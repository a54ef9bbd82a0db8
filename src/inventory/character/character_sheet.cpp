/*
 * Turns a character's figures into titled cards of name and value texts. CharacterSheet sets the
 * order of the cards and fills the simple rows through Number, while the helpers above it build
 * the rows that combine two figures, derive one from another or name a code. An absent figure
 * travels as an empty optional down to the formatter, so its row stays in place. Nothing is kept
 * between calls.
 */
#include "inventory/character/character_sheet.h"

#include <algorithm>

#include "protocol/localization.h"
#include "ui/toolkit/character_stat_view.h"

namespace orvessa {
namespace {

using Figure = std::optional<std::int32_t>;
constexpr auto Number = CharacterStatView::Number;
constexpr const char* Elements[] = {L::N("Огонь"), L::N("Вода"),     L::N("Ветер"),
                                    L::N("Земля"), L::N("Святость"), L::N("Тьма")};
constexpr int NoElement = 254;

// The bonus is shown beside the value and not added to it: 40 with a bonus of 3 gives "40 (+3)".
// With -2 it gives "40 (-2)", where the minus comes from the number itself.
std::string Base(Figure value, Figure bonus) {
  if (!value || bonus.value_or(0) == 0) return Number(value);
  return Concat(Number(value), *bonus > 0 ? " (+" : " (", *bonus, ')');
}

// Both figures must be known; a base of 120 with a multiplier of 1.5 gives 180.
std::string Speed(std::optional<double> value, std::optional<double> multiplier) {
  return CharacterStatView::Decimal(value && multiplier ? std::optional(*value * *multiplier) : std::nullopt);
}

// The negative part of the reputation: -300 is shown as 300, and 50 as 0. Widening to 64 bits
// before the negation keeps the lowest 32-bit value from overflowing.
std::string Karma(Figure reputation) {
  return reputation ? Number(std::max<std::int64_t>(-std::int64_t(*reputation), 0)) : Number({});
}

std::string AttackElementName(Figure element) {
  if (!element) return Number({});
  // Codes 0 to 5 index the names. A code that is neither in that range nor NoElement is shown by
  // its number.
  if (*element >= 0 && *element < std::ssize(Elements)) return L::T(Elements[*element]);
  return *element == NoElement ? L::T("Нет##element") : Concat(L::T("Элемент #"), *element);
}

SheetCard Progress(const CharacterStatsState& s) {
  return {
      L::T("Развитие и ресурсы"),
      {{L::T("Опыт"), Number(s.experience)},
       {L::T("Прогресс уровня"), s.experienceFraction ? L::F("{0:0.00} %", *s.experienceFraction * 100) : Number({})},
       {"SP", Number(s.skillPoints)},
       {L::T("Вес"), Number(s.currentLoad) + (s.maximumLoad ? " / " + Number(s.maximumLoad) : "")},
       {L::T("Слава"), Number(s.fame)},
       {L::T("Рекомендации"),
        Number(s.recommendations) + (s.recommendationsLeft ? L::F(" (можно дать: {0})", *s.recommendationsLeft) : "")},
       {L::T("Репутация"), Number(s.reputation)},
       {L::T("Карма"), Karma(s.reputation)},
       {"PvP", Number(s.pvpKills)},
       {L::T("PK (убийства)"), Number(s.pkKills)}}};
}

SheetCard ElementsOf(const CharacterStatsState& s) {
  SheetCard card{
      L::T("Стихии"),
      {{L::T("Элемент атаки"), AttackElementName(s.attackElement)}, {L::T("Сила элемента"), Number(s.elementAttack)}}};
  // Must keep the order of Elements, because the loop pairs the two arrays by index.
  const Figure defences[] = {s.fireDefense,  s.waterDefense, s.windDefense,
                             s.earthDefense, s.holyDefense,  s.darkDefense};
  for (std::size_t i = 0; i < std::size(Elements); ++i) card.rows.emplace_back(L::T(Elements[i]), Number(defences[i]));
  return card;
}

}  // namespace

std::vector<SheetCard> CharacterSheet(const CharacterStatsState& s) {
  return {
      {L::T("Базовые характеристики"),
       {{L::T("СИЛ / STR"), Base(s.strength, s.strengthBonus)},
        {L::T("ЛВК / DEX"), Base(s.dexterity, s.dexterityBonus)},
        {L::T("ВЫН / CON"), Base(s.constitution, s.constitutionBonus)},
        {L::T("ИНТ / INT"), Base(s.intelligence, s.intelligenceBonus)},
        {L::T("МДР / WIT"), Base(s.wit, s.witBonus)},
        {L::T("ДУХ / MEN"), Base(s.mentality, s.mentalityBonus)}}},
      {L::T("Атака"),
       {{L::T("Физ. атака"), Number(s.physicalAttack)},
        {L::T("Маг. атака"), Number(s.magicAttack)},
        {L::T("Точность"), Number(s.accuracy)},
        {L::T("Физ. крит."), Number(s.physicalCritical)},
        {L::T("Маг. крит."), Number(s.magicCritical)}}},
      {L::T("Защита"),
       {{L::T("Физ. защита"), Number(s.physicalDefense)},
        {L::T("Маг. защита"), Number(s.magicDefense)},
        {L::T("Уклонение"), Number(s.evasion)}}},
      {L::T("Скорость"),
       {{L::T("Физ. атака"), Number(s.physicalAttackSpeed)},
        {L::T("Маг. атака"), Number(s.magicAttackSpeed)},
        {L::T("Бег"), Speed(s.runSpeed, s.moveMultiplier)},
        {L::T("Ходьба"), Speed(s.walkSpeed, s.moveMultiplier)}}},
      ElementsOf(s),
      Progress(s),
  };
}

}  // namespace orvessa
