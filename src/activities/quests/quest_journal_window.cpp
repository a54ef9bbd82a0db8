/*
 * Keeps the quest journal in step with the server and carries out the player's requests to
 * refresh, abort and teleport. Packets go through Apply into the journal, and a new notification
 * there schedules a follow-up request that Observe sends later. Observe also makes the first
 * request once the player exists, repeats it while an open window has no snapshot, and ends an
 * overdue teleport. A request is registered in the journal or in teleport before it is sent, so an
 * answer arriving during the send finds it pending.
 */
#include "activities/quests/quest_journal_window.h"

#include "activities/quests/quest_navigation.h"
#include "activities/quests/quest_senders.h"
#include "activities/teleports/teleport_window.h"
#include "data/tables/validated_catalog.h"
#include "session/senders/social_senders.h"
#include "ui/menu/global_menu_bar.h"
#include "windows/frame/social_records.h"

namespace orvessa {

using Status = QuestJournalStatus;

QuestJournalWindow::QuestJournalWindow(WindowSlot& slot, QuestNavigation& navigation, TeleportWindow& teleports,
                                       SocialRecords& social)
    : GameWindow(slot),
      navigation(navigation),
      journal(navigation.journal),
      teleports(teleports),
      legacyList(social.Received.Subscribe([this](ByteSpan packet) {
        // The older quest list reaches the journal by this second way, through the social store,
        // while Apply handles the journal's own packets.
        if (PacketKey(packet) != SocialOpcode::QuestList) return;
        Watch([this] { journal.ObserveLegacy(*Stores().social.Quests(), Stores().social.CompletedQuestMask()); });
      })) {
  navigation.questChosen = [this](std::int32_t quest) {
    // The window must be opened first: SelectQuest ignores the call unless the window is shown,
    // and Open clears the selection. The member is written as this->slot because the constructor's
    // parameter has the same name.
    this->slot.Open(GameWindowKind::Quests);
    SelectQuest(quest);
  };
  navigation.offerChosen = [this](const QuestDefinition& quest) {
    this->slot.Open(GameWindowKind::Quests);
    tab = Tab::Offers;
    SelectOffer(quest.id);
  };
}

// ---- Packets

bool QuestJournalWindow::Apply(const WorldPacket& packet) {
  const std::int64_t before = journal.SnapshotRevision();
  if (!journal.Apply(packet.bytes)) return false;
  // A new snapshot may lack the chosen quest or contain the chosen offer as taken, so outdated
  // selections are dropped. Other packets of the journal leave the selection and the review alone.
  if (journal.SnapshotRevision() != before) {
    reviewsAbort = false;
    if (!journal.Find(selectedQuest)) selectedQuest = 0;
    if (QuestOfferIsTaken(journal, selectedOffer)) selectedOffer = 0;
  }
  ObserveNotification();
  return true;
}

void QuestJournalWindow::ObserveNotification() {
  // Stores the new revision and compares the old one in a single step, so each notification is
  // handled once. Past this line a notification exists and may be dereferenced.
  if (std::exchange(notificationSeen, journal.NotificationRevision()) == journal.NotificationRevision()) return;
  const bool progressed = journal.LastNotification()->kind == QuestNotificationKind::Progressed;
  (progressed ? progressWanted : journalWanted) = true;
  // Every new notification moves the time forward, so a quick series of them ends in one
  // follow-up.
  followUpAt = Now() + FollowUpDelaySeconds;
}

void QuestJournalWindow::Rejected() {
  // The wait is not ended: the rejection may concern another action, and the teleport can still be
  // confirmed or run out of time.
  if (teleport.Pending())
    navigationNotice = L::T("Сервер не подтвердил переход. Возможно, персонаж занят или находится в бою.");
}

void QuestJournalWindow::Teleported() {
  if (!teleport.Pending()) return;
  // Ended before the window closes, because Close keeps the old notice while a teleport is
  // pending. The new notice is set after that, or Close would erase it.
  teleport.End();
  slot.Close(GameWindowKind::Quests);
  navigationNotice = L::T("Перемещение подтверждено сервером.");
}

// ---- The frame

void QuestJournalWindow::Observe() {
  journal.Observe(Now());
  if (teleport.Overdue(Now())) {
    teleport.End();
    navigationNotice = L::T("Телепортация не подтверждена. Проверьте состояние персонажа и обновите журнал.");
  }
  if (!Stores().world.Player()) return;
  // The flag is set on the first frame with a player, and Reset clears it for the next one.
  if (!std::exchange(asked, true)) Refresh().Detach();
  const bool waits = slot.Window() == GameWindowKind::Quests && !journal.SnapshotKnown() && !slot.Pending();
  if (waits && Now() > askedAt + AutoRequestSeconds) {
    askedAt = Now();
    Refresh().Detach();
  }

  // A wanted journal waits for a refresh under way to finish, whereas progress alone does not.
  if (!(journalWanted || progressWanted) || Now() < followUpAt || (journalWanted && journal.RefreshPending())) return;
  progressWanted = false;
  // If both are wanted, the full refresh goes out and the separate progress request is dropped.
  if (std::exchange(journalWanted, false)) return Refresh().Detach();
  Send(senders::RequestQuestProgress).Detach();
}

void QuestJournalWindow::Open() {
  reviewsAbort = askedForOffers = false;
  selectedQuest = selectedOffer = 0;
  askedAt = Now();
  Refresh().Detach();
}

void QuestJournalWindow::Close() {
  journal.Close();
  // While a teleport is pending, its notice must survive the closing of the window.
  if (!teleport.Pending()) navigationNotice.clear();  // the notice has been read
  reviewsAbort = false;
  selectedQuest = selectedOffer = 0;
}

void QuestJournalWindow::Reset() {
  navigation.Reset();
  tab = Tab::Active;
  reviewsAbort = asked = progressWanted = journalWanted = askedForOffers = false;
  selectedQuest = selectedOffer = 0;
  teleport.End();
  navigationNotice.clear();
  // Notifications from before the reset count as seen, so they start no follow-up.
  notificationSeen = journal.NotificationRevision();
}

void QuestJournalWindow::SelectQuest(std::int32_t clientQuestId) {
  if (slot.Window() != GameWindowKind::Quests || !journal.Find(clientQuestId)) return;
  selectedQuest = clientQuestId;
  selectedOffer = 0;
  reviewsAbort = false;
}

void QuestJournalWindow::SelectOffer(int questId) {
  if (slot.Window() != GameWindowKind::Quests) return;
  selectedOffer = questId;
  selectedQuest = 0;
  reviewsAbort = false;
}

QuestTaker QuestJournalWindow::Taker() const {
  const WorldEntity* player = Stores().world.Player();
  return player ? QuestTaker{player->level, player->classId} : QuestTaker{};
}

// ---- Requests

Task<> QuestJournalWindow::Refresh() {
  // BeginRefresh stands last, so that no refresh is registered while offline.
  if (!Online() || !journal.BeginRefresh(Now())) co_return;
  reviewsAbort = false;
  // The second request is sent only after the first has gone out without failure; a failure of
  // either ends the refresh.
  if (co_await FailureOf(senders::RequestQuestJournal) || co_await FailureOf(senders::RequestQuests))
    journal.RefreshFailed();
}

Task<> QuestJournalWindow::ConfirmAbort(std::int32_t clientQuestId) {
  // The abort has to come from the open review of this very quest, not from a button drawn for an
  // earlier selection.
  const bool reviewed = reviewsAbort && selectedQuest == clientQuestId && slot.Window() == GameWindowKind::Quests;
  if (!reviewed || !Online() || teleport.Pending() || !journal.BeginAbort(clientQuestId, Now())) co_return;
  reviewsAbort = false;
  if (co_await FailureOf(senders::AbortQuest, clientQuestId)) journal.AbortSendUncertain(clientQuestId);
}

bool QuestJournalWindow::CanTeleport(const QuestJournalEntry& quest) const {
  const QuestCatalog* catalog = CurrentCatalog<QuestCatalog>();
  const QuestStageDefinition* stage = catalog ? catalog->Stage(quest.clientQuestId, quest.stage) : nullptr;
  const WorldEntity* player = Stores().world.Player();
  // The journal's CanAbort serves as a condition for teleports too, in addition to a living player
  // and a stage that has a teleport.
  return Online() && journal.CanAbort(quest.clientQuestId) && !teleport.Pending() && player && !player->dead && stage &&
         stage->teleport;
}

Task<> QuestJournalWindow::ConfirmTeleport(std::int32_t clientQuestId) {
  const QuestJournalEntry* quest = journal.Find(clientQuestId);
  if (slot.Window() != GameWindowKind::Quests || selectedQuest != clientQuestId || !quest || !CanTeleport(*quest))
    co_return;
  reviewsAbort = false;
  teleport.Begin(clientQuestId, Now());
  navigationNotice = L::T("Ожидаем телепортацию от сервера…");
  // The teleport may have been confirmed or reset during the send. The comparison keeps this text
  // from replacing the newer notice.
  if (co_await FailureOf(senders::TeleportToQuest, clientQuestId) && teleport.current == clientQuestId)
    navigationNotice = L::T("Ответ о телепортации не получен. Дождитесь обновления.");
}

// The answer is only a number: the list of available quests is computed here.
Task<> QuestJournalWindow::AskForOffers() {
  // Online is tested first, so being offline does not use up the one request and a later build can
  // try again.
  if (Online() && !std::exchange(askedForOffers, true)) co_await Send(senders::RequestAcceptableQuests);
}

// ---- The HUD

void QuestJournalWindow::BuildHud(ToolkitUI::Parent, ToolkitUI::Parent toolbar) {
  if (!toolbar) return;
  GlobalMenuBar::AddButton(toolbar, "hud-quests", "quest", L::T("Квесты"), [this] {
    slot.Open(GameWindowKind::Quests);
  })->tooltip = L::T("Квесты · журнал и цели на карте");
}

}  // namespace orvessa
