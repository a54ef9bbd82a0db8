/*
 * Draws the quest journal: a list under three tabs, or the details of one chosen quest or offer.
 * Build looks up the selection first and lets it decide between details and list, so a selection
 * that can no longer be found falls back to the list. Quests come from the journal, which the
 * server fills, while their texts and the offers come from the catalog, which may be absent.
 * Handlers change the selection, the tab or the abort review, which are all part of the key, or
 * start one of the window's requests.
 */
#include <algorithm>

#include "activities/quests/quest_journal_window.h"
#include "activities/quests/quest_navigation.h"
#include "activities/shared/list_row.h"
#include "activities/shared/npc_name.h"
#include "activities/teleports/teleport_window.h"
#include "data/tables/validated_catalog.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Status = QuestJournalStatus;

std::string StatusLabel(Status status) {
  return status == Status::Started     ? L::T("Выполняется")
         : status == Status::Completed ? L::T("Завершено")
                                       : L::T("Не начато");
}

// Returns the quest's title or, without the catalog, its number.
std::string QuestTitle(const QuestCatalog* catalog, std::int32_t clientQuestId) {
  // The journal counts in client ids, and ServerId turns such an id into the number shown to the
  // player.
  return catalog ? catalog->Title(clientQuestId) : Concat(L::T("Квест #"), QuestCatalog::ServerId(clientQuestId));
}

// Empty text adds no element, so callers can pass optional texts of the catalog unchecked. The
// same holds for Prose.
void Note(Parent parent, std::string_view text) {
  if (!text.empty()) ToolkitUI::Text(parent, text, "quest-detail-note");
}

void Prose(Parent parent, std::string_view text, std::string_view name = {}) {
  if (!text.empty()) ToolkitUI::Text(parent, text, "quest-detail-text")->SetName(name);
}

}  // namespace

WindowFrame QuestJournalWindow::Frame() const {
  return {.title = L::T("Журнал заданий"), .sheet = "MobileInterface/Quests", .maxWidth = 720};
}

std::string QuestJournalWindow::Notice() const {
  // A notice of the journal takes precedence. The navigation notice is therefore also drawn inside
  // the details, where it stays readable when the journal has something to say.
  const std::string notice = journal.Notice();
  return notice.empty() ? navigationNotice : notice;
}

void QuestJournalWindow::Key(ViewKey& key) const {
  // Level and class belong to the key because the list of offers is computed from them: a new
  // level can change the offers without any change in the journal.
  key.Add(journal.Revision(), tab, selectedQuest, selectedOffer, reviewsAbort, teleport.current, navigationNotice,
          Taker().level, Taker().classId);
}

void QuestJournalWindow::Build(const ToolkitWindow& window) {
  window.body->SetName("quest-journal-body");
  const Ref<ui::Button> refresh = slot.toolkit.Request(window.header, "", [this] { return Refresh(); },
                                                       {.name = "quest-journal-refresh",
                                                        .classes = "close",
                                                        .enabled = !journal.RefreshPending(),
                                                        .glyph = "refresh",
                                                        .hint = L::T("Обновить")});
  window.PutBeforeCross(refresh);

  const QuestCatalog* catalog = CurrentCatalog<QuestCatalog>();
  const QuestJournalEntry* quest = journal.Find(selectedQuest);
  // A selectedOffer of 0 means that nothing is chosen. Both lookups may give null, for instance
  // when the quest has left the journal.
  const QuestDefinition* offer = catalog && selectedOffer ? catalog->Find(selectedOffer) : nullptr;
  // Computed whichever tab is open, because the third tab shows the number of offers in its title.
  const auto offers = catalog ? QuestOffers(*catalog, journal, Taker()) : std::vector<const QuestDefinition*>();
  // Details replace the tabs, and before the first snapshot there is nothing to count.
  if (journal.SnapshotKnown() && !quest && !offer) BuildTabs(window, int(offers.size()));
  const Ref<Element> view = ToolkitUI::Scroll(window.body, "commerce-scroll");
  // Each quest is shown from its beginning.
  view->SetName(quest   ? Concat("quest-journal-scroll-", selectedQuest)
                : offer ? Concat("quest-offer-scroll-", selectedOffer)
                        : "quest-journal-scroll");
  if (!journal.SnapshotKnown()) {
    slot.toolkit.Notice(view, L::T("Загружаем задания…"), L::T("Журнал запрошен у сервера."),
                        ToolkitNoticeKind::Loading);
    return;
  }
  // Old data stays on screen with this remark. During a refresh the remark is left out, as newer
  // data is already on the way.
  if (!journal.SnapshotFresh() && !journal.RefreshPending())
    ToolkitUI::Text(view, L::T("Показаны последние полученные данные."), "dim quest-stale");
  if (quest) return BuildDetails(view, *quest);
  if (offer) return BuildOfferDetails(view, *offer);
  // The active and the completed tab share BuildEntries, which reads the tab again to choose the
  // status.
  tab == Tab::Offers ? BuildOffers(view, offers) : BuildEntries(view);
}

void QuestJournalWindow::BuildTabs(const ToolkitWindow& window, int offers) {
  const auto count = [this](Status status) {
    // Counts the entries whose status field equals the given one; the member pointer serves as the
    // projection.
    return std::ranges::count(journal.Entries(), status, &QuestJournalEntry::status);
  };
  // The tab is cast to an index and back, so the order of these titles must match the values of
  // Tab: active, completed, offers.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.body,
      {Concat(L::T("Выполняются ["), count(Status::Started), ']'),
       Concat(L::T("Завершены ["), count(Status::Completed), ']'), Concat(L::T("Доступные ["), offers, ']')},
      int(tab), [this](int index) { tab = Tab(index); }, "quest-tabs");
  tabs->Header(int(Tab::Active))->SetName("quest-tab-active");
  tabs->Header(int(Tab::Completed))->SetName("quest-tab-completed");
  tabs->Header(int(Tab::Offers))->SetName("quest-tab-offers");
}

Ref<Label> QuestJournalWindow::BuildCard(Parent list, std::string_view name, std::string_view title,
                                         std::string_view detail, ToolkitUI::Press tap) {
  const Ref<Element> card = ListRow(slot.toolkit, list, std::move(tap), {std::string(name), "quest-card"});
  const Ref<Element> words = ToolkitUI::Ignored(ToolkitUI::Box(card, "quest-card-words"));
  ToolkitUI::Ignored(ToolkitUI::Text(words, title, "commerce-item-name quest-card-title"));
  const Ref<Label> second = ToolkitUI::Ignored(ToolkitUI::Text(words, detail, "commerce-item-count quest-card-stage"));
  ToolkitUI::Ignored(card->Add<ToolkitGlyph>("next"))->AddClass("quest-card-arrow");
  // The second line is returned so that BuildOffers can replace its text once the NPC's name has
  // loaded.
  return second;
}

void QuestJournalWindow::BuildEntries(Parent view) {
  const Status wanted = tab == Tab::Completed ? Status::Completed : Status::Started;
  // A copy is filtered and sorted, which leaves the journal's own order untouched. Sorting by id
  // keeps the rows in place however the server orders them.
  std::vector<QuestJournalEntry> shown;
  std::ranges::copy_if(journal.Entries(), std::back_inserter(shown),
                       [wanted](const QuestJournalEntry& quest) { return quest.status == wanted; });
  std::ranges::sort(shown, {}, &QuestJournalEntry::clientQuestId);
  if (shown.empty()) {
    ToolkitUI::EmptyState(view,
                          wanted == Status::Started ? L::T("Нет активных заданий") : L::T("Нет завершённых заданий"),
                          "quest", L::T("Возьмите задание у NPC — оно появится здесь."));
    return;
  }
  const Ref<Element> list = ToolkitUI::Box(view, "quest-list");
  const QuestCatalog* catalog = CurrentCatalog<QuestCatalog>();
  // The handler captures the id by value, as the copies in shown are gone when this method
  // returns.
  for (const QuestJournalEntry& quest : shown)
    BuildCard(list, Concat("quest-journal-row-", quest.clientQuestId), QuestTitle(catalog, quest.clientQuestId),
              wanted == Status::Completed ? L::T("Завершено") : Concat(L::T("Этап "), quest.stage),
              [this, id = quest.clientQuestId] { SelectQuest(id); });
}

Ref<Element> QuestJournalWindow::BuildHeader(Parent view, std::string_view back, std::string_view title,
                                             std::string_view detail) {
  const Ref<Element> header = ToolkitUI::Box(view, "row quest-detail-header");
  slot.toolkit.Button(
      header, "",
      [this] {
        // Clearing both selections brings back the list, and tab is not touched, so the player
        // returns to the tab he came from. The review is dropped too, or it would be open already
        // for the next quest.
        selectedQuest = selectedOffer = 0;
        reviewsAbort = false;
      },
      {.name = std::string(back), .classes = "close quest-detail-back", .glyph = "back", .hint = L::T("К списку")});
  const Ref<Element> heading = ToolkitUI::Box(header, "grow quest-detail-heading");
  // Callers name these two labels by position, so the title must remain child 0 and the detail
  // child 1.
  ToolkitUI::Text(heading, title, "quest-detail-name");
  ToolkitUI::Text(heading, detail, "dim quest-detail-meta");
  return heading;
}

// ---- One quest of the journal

void QuestJournalWindow::BuildDetails(Parent view, const QuestJournalEntry& quest) {
  const QuestCatalog* catalog = CurrentCatalog<QuestCatalog>();
  const QuestDefinition* definition = catalog ? catalog->Find(quest.clientQuestId) : nullptr;
  // Null if the catalog is absent, does not know the quest or does not know this stage. The code
  // below has to handle a quest without a stage as well as one without a definition.
  const QuestStageDefinition* stage = definition ? definition->Stage(quest.stage) : nullptr;
  const bool started = quest.status == Status::Started;

  std::string state = StatusLabel(quest.status);
  // The parts add up in order: a started quest at stage 3 with minimum level 20 reads "Выполняется
  // · этап 3 · ур. 20+". Without a definition the level is left out.
  if (started) Append(state, Concat(L::T(" · этап "), quest.stage));
  if (definition) Append(state, Concat(L::T(" · ур. "), definition->minLevel, '+'));
  const Ref<Element> heading = BuildHeader(view, "quest-journal-back", QuestTitle(catalog, quest.clientQuestId), state);
  heading->Child(0)->SetName("quest-journal-name");
  heading->Child(1)->SetName("quest-journal-state");

  if (started && stage) BuildGoal(view, quest, *stage);
  if (started && !stage) Note(view, L::T("Для этого этапа нет описания или координат. Следуйте указаниям NPC."));
  // Shown for started quests, since the map and teleport buttons that lead to such a notice belong
  // to them.
  if (started) Note(view, navigationNotice);
  if (started && stage && !stage->located) Note(view, L::T("Точное место цели не указано в данных квеста."));
  if (definition) {
    ToolkitUI::Text(view, L::T("О задании"), "section quest-detail-section");
    Prose(view, definition->intro, "quest-journal-description");
    Note(view, definition->requirement);
  } else {
    Note(view, L::T("Описание этого задания отсутствует в данных Meridel. Уточните цель в диалоге с NPC."));
  }
  if (started) BuildAbort(view, quest);
}

void QuestJournalWindow::BuildGoal(Parent view, const QuestJournalEntry& quest, const QuestStageDefinition& stage) {
  const Ref<Element> goal = ToolkitUI::Box(view, "modal-notice quest-detail-goal");
  ToolkitUI::Text(goal, stage.title.empty() ? L::T("Текущая цель") : stage.title,
                  "modal-notice-title quest-detail-goal-title")
      ->SetName("quest-journal-objective-title");
  Prose(goal, stage.description, "quest-journal-objective-description");
  if (!stage.target.empty())
    ToolkitUI::Text(goal, Concat(L::T("Цель: "), stage.target), "quest-detail-target")->SetName("quest-journal-target");

  const Ref<Element> actions = ToolkitUI::Box(view, "row wrap quest-detail-actions");
  // The handlers keep the id instead of the reference, because a new snapshot may replace the
  // entry before the press. ConfirmTeleport looks the quest up again.
  const std::int32_t id = quest.clientQuestId;
  // A stage without a teleport has no such button at all. With one, the button is there but
  // enabled only while CanTeleport agrees.
  if (stage.teleport)
    slot.toolkit.Request(actions, teleport.current == id ? L::T("Перемещение…") : L::T("Телепорт к цели"),
                         [this, id] { return ConfirmTeleport(id); },
                         {.name = "quest-journal-teleport",
                          .kind = ButtonKind::Primary,
                          .classes = "quest-action",
                          .enabled = CanTeleport(quest)});
  slot.toolkit.Button(actions, L::T("На карте"), [this, id] { navigation.ShowQuest(id); },
                      {.name = "quest-journal-map", .classes = "quest-action", .enabled = stage.located});
}

void QuestJournalWindow::BuildAbort(Parent view, const QuestJournalEntry& quest) {
  const std::int32_t id = quest.clientQuestId;
  // Recomputed at each build and used for both steps, so an open review also loses its confirm
  // button's effect while a teleport is pending.
  const bool allowed = Online() && !teleport.Pending() && journal.CanAbort(id);
  if (!reviewsAbort) {
    // The first press sends nothing and merely opens the review. The conditions are tested again
    // on the press, as they may have changed since the button was drawn.
    slot.toolkit.Button(
        view, L::T("Отменить задание…"), [this, id] { reviewsAbort = !teleport.Pending() && journal.CanAbort(id); },
        {.name = "quest-journal-abort-open", .classes = "quest-action quest-detail-abandon", .enabled = allowed});
    return;
  }
  const Ref<Element> review = ToolkitUI::Box(view, "modal-notice quest-detail-abort");
  review->SetName("quest-journal-abort-review");
  Prose(review, L::T("Отменить задание? Прогресс будет сброшен, сервер может удалить квестовые предметы."));
  const Ref<Element> actions = ToolkitUI::Box(review, "row wrap quest-detail-actions");
  slot.toolkit.Request(actions, L::T("Отменить задание"), [this, id] { return ConfirmAbort(id); },
                       {.name = "quest-journal-abort-confirm",
                        .kind = ButtonKind::Danger,
                        .classes = "quest-action quest-action-danger",
                        .enabled = allowed});
  // The back key is tied to the harmless choice: it closes the review and keeps the quest.
  PressOnBack(
      slot.toolkit.Button(actions, L::T("Оставить"), [this] { reviewsAbort = false; }, {.classes = "quest-action"}));
  // The review is added at the end of the details, where its buttons can lie below the visible
  // part.
  view->Closest<ScrollView>()->Reveal(actions);
}

// ---- Available quests

std::string QuestJournalWindow::Giver(const QuestDefinition& quest, bool& loading) const {
  // Names are tried from best to last: the catalog, the name remembered from the world, the
  // quest's own startName, and finally the bare word "NPC". Some text is thus returned even while
  // the catalog is loading.
  if (quest.startNpc > 0) {
    const CatalogNpcName known = CatalogNpcName::Of(quest.startNpc);
    // The flag is raised but not cleared here, so the caller has to set it to false beforehand.
    loading |= known.loading;
    if (!known.text.empty()) return known.text;
  }
  if (const auto remembered = Stores().world.TryNpcName(quest.startNpc); remembered && !remembered->empty())
    return *remembered;
  return quest.startName.empty() ? L::T("NPC") : quest.startName;
}

std::string QuestJournalWindow::OfferDetail(const QuestDefinition& quest, bool& loading) const {
  std::string text = Concat(L::T("ур. "), QuestOfferLevels(quest), " · ", Giver(quest, loading));
  // Without a known place the text simply ends after the giver's name.
  if (const auto* place = QuestOfferPlace(quest, CurrentCatalog<TeleportCatalog>()))
    Append(text, Concat(" · ", place->name));
  return text;
}

void QuestJournalWindow::BuildOffers(Parent view, const std::vector<const QuestDefinition*>& offers) {
  // Runs at every build of this tab, but askedForOffers lets one request through until the window
  // is opened again or reset. The cards below do not wait for the answer.
  AskForOffers().Detach();
  if (!CurrentCatalog<QuestCatalog>()) {
    ToolkitUI::EmptyState(view, L::T("Описания заданий недоступны в этой сборке"), "quest");
    return;
  }
  if (offers.empty()) {
    ToolkitUI::EmptyState(view, L::T("Нет доступных заданий"), "quest",
                          L::T("Новые задания откроются с ростом уровня."));
    return;
  }
  Note(view, L::T("Подходят по уровню и классу. Задание выдаёт NPC в разговоре."));
  const Ref<Element> list = ToolkitUI::Box(view, "quest-list");
  for (const QuestDefinition* quest : offers) {
    // Separate for each card, so that only cards whose name is still loading are followed.
    bool loading = false;
    const Ref<Label> detail = BuildCard(list, Concat("quest-offer-row-", quest->id), quest->title,
                                        OfferDetail(*quest, loading), [this, id = quest->id] { SelectOffer(id); });
    // The handler outlives this loop. It captures the pointer by value, and the pointer leads to
    // the catalog's definition, not to the local vector of offers.
    if (loading) FollowName(detail, [this, quest](bool& waits) { return OfferDetail(*quest, waits); });
  }
}

void QuestJournalWindow::BuildOfferDetails(Parent view, const QuestDefinition& quest) {
  const Ref<Element> heading = BuildHeader(view, "quest-offer-back", quest.title,
                                           Concat(L::T("Можно взять"), L::T(" · ур. "), QuestOfferLevels(quest)));
  heading->Child(0)->SetName("quest-offer-name");
  // May be null; the text below then says that the place is not given, and the teleport button is
  // disabled.
  const TeleportDestination* place = QuestOfferPlace(quest, CurrentCatalog<TeleportCatalog>());

  const Ref<Element> goal = ToolkitUI::Box(view, "modal-notice quest-detail-goal");
  ToolkitUI::Text(goal, L::T("Где взять"), "modal-notice-title quest-detail-goal-title");
  bool loading = false;
  const Ref<Label> giver = ToolkitUI::Text(goal, Concat(L::T("NPC: "), Giver(quest, loading)), "quest-detail-target");
  giver->SetName("quest-offer-npc");
  // The prefix is built again together with the name, because the new text replaces the whole
  // label.
  if (loading) FollowName(giver, [this, &quest](bool& waits) { return Concat(L::T("NPC: "), Giver(quest, waits)); });
  Prose(goal, place ? L::F("Рядом: {0}", place->name) : L::T("Место не указано в данных задания."));

  const Ref<Element> actions = ToolkitUI::Box(view, "row wrap quest-detail-actions");
  slot.toolkit.Button(actions, L::T("На карте"),
                      [this, &quest] {
                        // Required by Giver but not used afterwards: the mark gets the best name
                        // known at the moment of the press.
                        bool waits = false;
                        if (!navigation.ShowOffer(quest, Giver(quest, waits)))
                          navigationNotice = L::T("На карте нет места для новой отметки.");
                      },
                      {.name = "quest-offer-map", .classes = "quest-action", .enabled = QuestOfferLocated(quest)});
  // The handler reads place->id without a check and relies on the enabled flag, which requires
  // place to be set.
  slot.toolkit.Button(actions, L::T("Телепорт рядом"), [this, place] { teleports.OpenAt(place->id); },
                      {.name = "quest-offer-teleport",
                       .kind = ButtonKind::Primary,
                       .classes = "quest-action",
                       .enabled = place && Online()});
  Note(view, navigationNotice);
  ToolkitUI::Text(view, L::T("О задании"), "section quest-detail-section");
  Prose(view, quest.intro);
  Note(view, quest.requirement);
  Note(view, L::T("Подойдите к NPC и выберите задание в разговоре. Сервер проверит условия сам."));
}

}  // namespace orvessa
