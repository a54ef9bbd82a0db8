/*
 * Builds the page with the character's figures and the form for the hero's words. The labels are
 * created once and then kept up to date by two timers, one for the figures and one for the hero
 * card. The typed words and the result of the last save are members of the page, so they survive a
 * rebuild of the window. Saving sends the words and leaves its result in the status, which the
 * card's timer then shows.
 */
#include "inventory/character/character_page.h"

#include "inventory/character/character_sheet.h"
#include "protocol/localization.h"
#include "session/senders/residence_senders.h"
#include "state/lobby/character_lobby.h"
#include "ui/toolkit/character_stat_view.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;

struct SheetView {
  explicit SheetView(ToolkitUI::Parent parent)
      : heading(ToolkitUI::Text(parent, "", "title")),
        identity(ToolkitUI::Text(parent, "", "dim")),
        heroWords(ToolkitUI::Box(parent, "hero-words")) {
    const Ref<Element> meters = ToolkitUI::Box(parent, "character-meters");
    cp = ToolkitUI::Meter(meters, "CP", 0, 0, "cp");
    hp = ToolkitUI::Meter(meters, "HP", 0, 0, "hp");
    mp = ToolkitUI::Meter(meters, "MP", 0, 0, "mp");
    const Ref<Element> cards = ToolkitUI::Box(parent, "character-cards");
    // An empty sheet supplies the titles and rows. Refresh() fills in values by position alone, so
    // the sheet must give the same rows in the same order whatever the figures are.
    for (const SheetCard& card : CharacterSheet({})) {
      const Ref<Element> box = ToolkitUI::Box(cards, "character-card");
      ToolkitUI::Text(box, card.title, "section");
      for (const auto& [name, value] : card.rows) {
        const Ref<Element> row = ToolkitUI::Box(box, "tooltip-stat");
        ToolkitUI::Text(row, name, "tooltip-stat-key");
        values.push_back(ToolkitUI::Text(row, value, "tooltip-stat-value"));
      }
    }
  }

  void Refresh(const WorldEntity* player) {
    // Only the player's id and the revision of the figures are compared, so other changes appear
    // together with the next revision.
    key.Add(player ? player->objectId : 0, player ? player->characterStats.revision : 0);
    if (const std::int64_t now = key.Finish(); std::exchange(shown, now) == now) return;
    // An empty entity lets the code below run without a player, and clears the figures of the last
    // one.
    const WorldEntity nobody(0);
    const WorldEntity& body = player ? *player : nobody;
    const CharacterStatsState& stats = body.characterStats;
    heading->SetText(player ? Concat(body.name, L::T(" · уровень "), body.level) : L::T("Персонаж ещё не загружен"));
    identity->SetText(
        player ? Concat(CharacterLobby::RaceName(body.race), " · ", CharacterLobby::ClassName(body.classId)) : "");
    // A figure that has not arrived is passed on as missing, so it can be told from a real 0.
    const auto known = [](bool is, double value) { return is ? std::optional(value) : std::nullopt; };
    CharacterStatView::Resource(cp, "CP", known(stats.currentCpKnown, body.cp),
                                known(stats.maximumCpKnown, body.maxCp));
    CharacterStatView::Resource(hp, "HP", known(stats.currentHpKnown, body.hp),
                                known(stats.maximumHpKnown, body.maxHp));
    CharacterStatView::Resource(mp, "MP", known(stats.currentMpKnown, body.mp),
                                known(stats.maximumMpKnown, body.maxMp));
    // Walks the labels in the order in which the constructor added them. More rows than were built
    // would run past the end.
    auto label = values.begin();
    for (const SheetCard& card : CharacterSheet(stats)) {
      for (const auto& [name, value] : card.rows) (*label++)->SetText(value);
    }
  }

  Ref<Label> heading, identity;
  Ref<Element> heroWords, cp, hp, mp;
  std::vector<Ref<Label>> values;
  ViewKey key;
  std::int64_t shown = 0;
};

}  // namespace

void CharacterPage::Reset() {
  // During a reconnect the same character is expected back, so unsaved words are kept.
  if (!slot.Client().reconnecting) heroWordsDraft = heroWordsStatus = "";  // they belong to the character
}

WindowFrame CharacterPage::Frame() const {
  return {.title = L::T("Характеристики персонажа"), .name = "panel-stats", .classes = "inventory-window"};
}

void CharacterPage::Build(const ToolkitWindow& window) {
  SheetView sheet(ToolkitUI::Scroll(window.body, "grow"));
  // Must come before the sheet is moved into the callback below.
  BuildHeroWords(sheet.heroWords);
  auto refresh = [this, view = std::move(sheet)]() mutable { view.Refresh(slot.Player()); };
  // Fills the labels at once instead of leaving them blank until the first timer run.
  refresh();
  window.body->Every(RefreshSeconds, refresh);
}

void CharacterPage::BuildHeroWords(ToolkitUI::Parent card) {
  constexpr int Longest = ResidenceRequests::HeroWordsMaximum;
  ToolkitUI::Text(card, L::T("Слово героя"), "section");
  ToolkitUI::Text(card, L::F("Видно у монумента героев. До {0} символов.", Longest), "dim");
  const Ref<Element> row = ToolkitUI::Box(card, "row hero-words-row");
  const auto edited = [this](const std::string& typed) {
    heroWordsDraft = typed;
    // The old result does not apply to the changed text.
    heroWordsStatus.clear();
  };
  ToolkitUI::Field(row, "", heroWordsDraft, edited,
                   {.name = "hero-words", .classes = "hero-words-field", .maxLength = Longest});
  const Ref<Element> save =
      toolkit.Request(row, L::T("Сохранить"), [this] { return SaveHeroWords(); }, {.name = "hero-words-save"});
  // The status label is created in the capture, after the row, and so stands below it.
  const auto follow = [this, card, save, status = ToolkitUI::Text(card, "", "dim")] {
    card->Show(IsHero());
    save->SetEnabled(IsHero() && slot.Online());
    status->SetText(heroWordsStatus);
    status->Show(!heroWordsStatus.empty());
  };
  follow();
  // The timer sits on the card's parent and not on the card, which the callback itself hides and
  // shows.
  card->Parent()->Every(RefreshSeconds, follow);
}

Task<> CharacterPage::SaveHeroWords() {
  // Checked again, since the button is updated only every quarter of a second and may lag behind.
  if (!slot.Online() || !IsHero()) co_return;
  // Copied before the wait, so typing during the send changes neither the request nor the message
  // about it. Text of spaces alone becomes empty and clears the words.
  const std::string text(Trim(heroWordsDraft));
  try {
    if (!co_await senders::WriteHeroWords(*slot.Client().session, text))
      throw IoError(L::T("Не удалось отправить запрос"));
    heroWordsStatus = text.empty() ? L::T("Слово героя очищено.") : L::T("Слово героя отправлено.");
  } catch (const Error& error) {
    heroWordsStatus = error.what();
  }
}

}  // namespace orvessa
