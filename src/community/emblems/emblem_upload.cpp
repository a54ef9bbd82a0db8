/*
 * Sends the edited emblem to the server, either as a clan or alliance crest when `target` is set,
 * or as a residence logo otherwise. A crest goes out in one packet and is settled by a system
 * message. A logo waits for the upload page and then goes out part by part, each acknowledgement
 * releasing the next. Every upload takes a new `run` number, and code that resumes after a wait
 * compares it and the step, so that a finished or replaced attempt changes nothing.
 * ObserveDeadline ends a wait that the server leaves unanswered.
 */
#include "community/emblems/emblem_editor.h"
#include "community/emblems/emblem_senders.h"
#include "community/emblems/residence_emblem_encoder.h"
#include "protocol/localization.h"
#include "state/clan/clan_management_store.h"
#include "state/messages/message_ids.h"
#include "state/messages/system_message.h"
#include "windows/npc/npc_dialogue_window.h"

namespace orvessa {

// Returns the reason for a refusal, or nothing when the request may be sent. For the clan crest,
// missing clan data or rights do not refuse: the server's answer then decides. The alliance crest
// needs the overview, because its owner is found from it.
std::optional<std::string> EmblemEditor::PledgeCrestRefusal(PledgeCrestKind kind, bool deleting) const {
  const SocialStore& social = Stores().social;
  const std::optional<ClanOverview>& clan = social.ClanOverview();
  if (social.ClanMembershipKnown() && social.ClanId() == 0) return L::T("Персонаж не состоит в клане.");
  if (kind == PledgeCrestKind::Clan) {
    if (management.Ready() && !management.Allows(ClanPrivilege::Crest)) return L::T("Нет права менять эмблему клана.");
    // The level counts for uploading only, so a clan below it can still delete its crest.
    if (!deleting && clan && clan->level < PledgeCrest::MinimumClanLevel)
      return L::F("Эмблему клана можно установить с {0}-го уровня клана.", PledgeCrest::MinimumClanLevel);
    return {};
  }
  if (!clan) return L::T("Сведения о клане ещё не получены: откройте окно клана и обновите его.");
  if (clan->allyId == 0) return L::T("Клан не состоит в альянсе.");
  // The alliance carries the id of its leading clan, so differing ids mean that another clan leads
  // it.
  if (clan->allyId != clan->id || (management.Ready() && !management.Leads()))
    return L::T("Эмблему альянса меняет только лидер клана — главы альянса.");
  return {};
}

Task<> EmblemEditor::UploadResidenceEmblem() {
  if (!source || !Online() || EmblemBusy()) return Task<>::Done();
  return target ? RunPledgeCrestUpload(*target) : RunResidenceUpload();
}

Task<> EmblemEditor::RunPledgeCrestUpload(PledgeCrestKind kind) {
  // Starting an upload drops a half-confirmed deletion, so a later press on the delete button asks
  // again.
  deleting = {};
  if (std::optional<std::string> refusal = PledgeCrestRefusal(kind, /*deleting=*/false)) {
    notice = std::move(*refusal);
    ++revision;
    co_return;
  }
  const int mine = ++run;
  Go(EmblemStep::Sending, L::T("Готовим эмблему…"), CrestReplySeconds);
  std::optional<std::string> failure;
  try {
    // The worker gets copies of the crop and the background and shares ownership of the picture,
    // so edits made meanwhile do not reach this upload.
    const Bytes file = co_await RunOnWorker([source = source, crop = crop, background = background, kind] {
      return PledgeCrest::Encode(kind, source->Render(crop, background, EmblemFrame::Crest(kind)));
    });
    if (step != EmblemStep::Sending || run != mine) co_return;
    Go(EmblemStep::Sending, L::T("Отправляем эмблему…"), CrestReplySeconds);
    // A successful send does not finish the upload. The step stays at Sending until ServerMessage
    // or ObserveDeadline moves it.
    failure = co_await FailureOf(senders::SendPledgeCrest, kind, file);
  } catch (const Error& error) {
    failure = error.Message();
  }
  // The server may have answered while the send was awaited; a late failure must not replace that
  // outcome.
  if (failure && step == EmblemStep::Sending && run == mine) Go(EmblemStep::Editing, *failure);
}

Task<> EmblemEditor::DeletePledgeCrest() {
  if (!target || EmblemBusy() || !Online()) co_return;
  // The first press only asks for confirmation. Permission is checked after the second one, just
  // before the packet goes out.
  if (!deleting.Press("crest", Now())) {
    notice = L::T("Нажмите «Удалить» ещё раз, чтобы убрать текущую эмблему.");
    ++revision;
    co_return;
  }
  if (std::optional<std::string> refusal = PledgeCrestRefusal(*target, /*deleting=*/true)) {
    notice = std::move(*refusal);
    ++revision;
    co_return;
  }
  const int mine = ++run;
  Go(EmblemStep::Sending, L::T("Удаляем эмблему…"), CrestReplySeconds);
  const std::optional<std::string> failure = co_await FailureOf(senders::DeletePledgeCrest, *target);
  if (failure && step == EmblemStep::Sending && run == mine) Go(EmblemStep::Editing, *failure);
}

void EmblemEditor::ServerMessage(const SystemMessage& message) {
  // The same messages can arrive for other reasons, so they count only while a crest is being
  // sent. Residence logos are confirmed through Apply instead.
  if (!target || step != EmblemStep::Sending) return;
  switch (message.id) {
    case MessageId::CrestNeedsLevel:
      return Go(EmblemStep::Editing,
                L::F("Эмблему клана можно установить с {0}-го уровня клана.", PledgeCrest::MinimumClanLevel));
    case MessageId::ClanDissolving: return Go(EmblemStep::Editing, L::T("Клан распускается: эмблему менять нельзя."));
    case MessageId::NotAllowed: return Go(EmblemStep::Editing, L::T("Нет права менять эмблему."));
    case MessageId::CrestSaved:
      return Go(EmblemStep::Done, target == PledgeCrestKind::Ally ? L::T("Эмблема альянса сохранена.")
                                                                  : L::T("Эмблема клана сохранена."));
    case MessageId::CrestDeleted: return Go(EmblemStep::Done, L::T("Эмблема удалена."));
  }
}

// ---- The residence's logo

Task<> EmblemEditor::RunResidenceUpload() {
  const int mine = ++run;
  // An empty `dds` tells Apply that encoding is still running. An upload page that arrives now is
  // only noted in `pageSeenAt`, and sending starts below once the file is ready.
  dds.clear();
  Go(EmblemStep::Opening, L::T("Готовим логотип…"), OpenSeconds);
  std::optional<std::string> failure;
  try {
    Bytes file = co_await RunOnWorker([source = source, crop = crop, background = background] {
      return ResidenceEmblemEncoder::Encode(source->Render(crop, background, EmblemFrame::Residence()));
    });
    if (step != EmblemStep::Opening || run != mine) co_return;
    dds = std::move(file);
    // A page seen recently enough is still used, so the steward need not be asked again.
    if (Now() - pageSeenAt < PageSeconds) {
      BeginEmblemParts();
      co_return;
    }
    if (steward == 0) {
      Go(EmblemStep::Editing, L::T("Откройте «Логотип» у управляющего резиденцией."));
      co_return;
    }
    Go(EmblemStep::Opening, L::T("Открываем загрузку у управляющего…"), OpenSeconds);
    // From here Apply goes on: the page arrives while the step is Opening and `dds` is filled,
    // which starts the parts.
    failure = co_await FailureOf(senders::OpenResidenceEmblemUpload, steward);
  } catch (const Error& error) {
    failure = error.Message();
  }
  if (failure && step == EmblemStep::Opening && run == mine) Go(EmblemStep::Editing, *failure);
}

void EmblemEditor::BeginEmblemParts() {
  part = 0;
  SendEmblemPart().Detach();
}

Task<> EmblemEditor::SendEmblemPart() {
  // Both values are remembered because an acknowledgement can advance `part` during the wait. A
  // failure reported for a part that has already been acknowledged is then ignored.
  const int mine = run, sent = part;
  Go(EmblemStep::Sending, L::F("Отправка логотипа: {0} из {1}", part + 1, ResidenceEmblem::Parts), PartSeconds);
  const std::optional<std::string> failure = co_await FailureOf(senders::SendResidenceEmblemPart, dds, sent);
  if (!failure || step != EmblemStep::Sending || run != mine || part != sent) co_return;
  // Minus infinity makes the page's age infinite, so the next attempt has to have the page opened
  // again.
  pageSeenAt = -INFINITY;
  Go(EmblemStep::Editing, *failure);
}

// Returns true for packets that belong to the logo upload, even when they change nothing, and
// false for others.
bool EmblemEditor::Apply(const WorldPacket& packet) {
  if (ResidenceEmblem::IsUploadPage(packet.bytes)) {
    pageSeenAt = Now();
    if (step == EmblemStep::Opening) {
      if (!dds.empty()) BeginEmblemParts();
    } else if (!EmblemBusy() && slot.Window() != GameWindowKind::ResidenceEmblem) {
      OpenResidenceEmblem(dialogue.Dialogue() ? dialogue.Dialogue()->objectId : steward);
    }
    return true;
  }
  const std::optional<int> taken = ResidenceEmblem::TryReadAck(packet.bytes);
  if (!taken) return false;
  // Only the acknowledgement of the awaited part counts. After part 3 has been confirmed `part` is
  // 4, so a repeated 3 is consumed without sending anything twice.
  if (step != EmblemStep::Sending || target || *taken != part) return true;
  if (++part < ResidenceEmblem::Parts) {
    SendEmblemPart().Detach();
  } else {
    pageSeenAt = -INFINITY;
    dds.clear();
    Go(EmblemStep::Done,
       L::T("Логотип сохранён. Флаги резиденции и Щит Резиденции покажут его через несколько секунд."));
  }
  return true;
}

void EmblemEditor::ObserveDeadline() {
  if (!EmblemBusy() || Now() <= deadline) return;
  const bool opening = step == EmblemStep::Opening;
  // The page and the encoded file are dropped together, so a new attempt starts from the
  // beginning. Answers that come after this find the step at Editing and are ignored.
  pageSeenAt = -INFINITY;
  dds.clear();
  Go(EmblemStep::Editing,
     target    ? L::T("Сервер не подтвердил эмблему. Проверьте права в клане и попробуйте ещё раз.")
     : opening ? L::T("Сервер не открыл загрузку. Подойдите к управляющему своей резиденцией и попробуйте снова.")
               : L::T("Сервер не принял логотип. Проверьте срок аренды и попробуйте снова у управляющего."));
}

}  // namespace orvessa
