/*
 * Leads the player from a list of skills over the details to the server's verdict. Learn requests
 * details first; when Apply sees them arrive, it goes straight on to ConfirmSkillAcquisition,
 * except for clan skills, which need another press. The steps share `wait` and `requested`, and a
 * new one starts only when no wait is pending. Meanwhile Observe checks for the verdict or a
 * timeout and fetches unknown item prices one offer at a time.
 */
#include "services/skill_learning/skill_learning_window.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "services/skill_learning/skill_learning_senders.h"
#include "windows/npc/npc_dialogue_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {

SkillAcquisitionWindow::SkillAcquisitionWindow(WindowSlot& slot, NpcDialogueWindow& dialogue) : GameWindow(slot) {
  dialogue.commandTakers.push_back([this](const NpcDialogue& page, std::string_view command) {
    dismissed = false;
    // For an object with id 268 the matching line is "npc_268_learn_clan_skills". Any other line
    // drops the expectation, so that a later list is not taken for the clan's.
    if (page.objectId > 0 && EqualsNoCase(command, Concat("npc_", page.objectId, "_learn_clan_skills"))) {
      store.ExpectNpcList(AcquireType::Clan);
    } else {
      store.CancelNpcListExpectation();
    }
    return false;
  });
  sendFailures = dialogue.SendFailed.Subscribe([this] { store.CancelNpcListExpectation(); });
}

void SkillAcquisitionWindow::ExpectList(int acquireType) {
  store.ExpectNpcList(acquireType);
  dismissed = false;
}

bool SkillAcquisitionWindow::Apply(const WorldPacket& packet) {
  // Both are read before the store takes the packet, because the checks below need to know what
  // this packet has changed.
  const Snapshot<SkillDetails> before = store.Details();
  const std::int64_t revision = store.Revision();
  if (!store.Apply(packet.bytes)) return false;
  // The answer to a prefetch only frees the place for the next one. It must neither open the
  // window nor end a wait that the player has started.
  if (store.LastWasPrefetch()) {
    prefetch.reset();
    return true;
  }
  const int key = PacketKey(packet.bytes);
  const bool contextual =
      key == SkillLearningOpcode::TypedList || (key == SkillLearningOpcode::List && store.LastListTyped());
  const bool shown = slot.IsOpen(GameWindowKind::SkillAcquisition);
  // An open window follows every packet, while a closed one is opened only by a list of a known
  // type, and not after the player has dismissed it.
  if (store.IsOpen() && (shown || (contextual && !dismissed))) {
    if (!shown && key != SkillLearningOpcode::Result) slot.Show(GameWindowKind::SkillAcquisition);
    const Snapshot<SkillDetails>& details = store.Details();
    // Details count only if this packet brought them and they match the request; an answer about
    // another level must not lead to learning. The wait has to end first, because
    // ConfirmSkillAcquisition returns at once while one is pending. The exchange lets one request
    // start at most one attempt.
    if (details && details != before && wait.current == Wait::Details && details->Is(requested.id, requested.level)) {
      EndWait("");
      if (std::exchange(autoAcquire, false)) ConfirmSkillAcquisition().Detach();
    }
  }
  if (key == SkillLearningOpcode::NoSkills && shown) notice = L::T("Сервер сообщил: доступных навыков нет.");
  // For a clan skill a renewed list also ends the wait for the verdict. ConfirmSkillAcquisition
  // sets `requestedDetails` together with this wait, so it is not null here.
  if (wait.current == Wait::Verdict && requestedDetails->acquireType == AcquireType::Clan &&
      key == SkillLearningOpcode::List && store.Revision() > revision)
    EndWait(L::T("Сервер обновил список навыков клана. Актуальные навыки отображаются в окне клана."));
  ObserveSkillAcquisition();
  return true;
}

// A rejection does not name its request, so the prefetch is given up along with the player's own
// wait.
void SkillAcquisitionWindow::Rejected() {
  CancelPrefetch();
  if (!wait.Pending()) return;
  autoAcquire = false;
  EndWait(SkillShortfall() ? L::T("У вас недостаточно SP или остры.") : L::T("Сервер отклонил действие с навыком."));
}

void SkillAcquisitionWindow::Observe() {
  ObserveSkillAcquisition();
  PumpSkillPricePrefetch();
  // Prices that keep arriving rebuild the window at most once a second.
  if (store.PriceRevision() == priceShown || (prefetch && Now() - priceShownAt < PriceSeconds)) return;
  // Key contains `priceShown`, not the store's price revision, so this copy is what triggers the
  // rebuild. Once no prefetch is running, the last prices are shown without delay.
  priceShown = store.PriceRevision();
  priceShownAt = Now();
}

// A running wait survives closing, and so does its notice. Clearing `autoAcquire` keeps details
// that arrive later from spending anything without another press.
void SkillAcquisitionWindow::Close() {
  dismissed |= slot.Window() == GameWindowKind::SkillAcquisition;
  autoAcquire = false;
  if (!wait.Pending()) notice.clear();  // it may not be true of the next list
  store.Close();
}

void SkillAcquisitionWindow::Reset() {
  store.Reset();
  wait.End();
  requested = {};
  autoAcquire = dismissed = false;
  notice.clear();
  requestedDetails = staleDetails = nullptr;
  previousResult = nullptr;
  prefetch.reset();
  prefetchTried.clear();
}

void SkillAcquisitionWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), Bag().ContentRevision(), SkillPoints(), wait.current, notice, priceShown,
          prefetch.has_value());
}

// Begin comes last in the condition because it starts the wait; a failed check before it must
// leave the state untouched.
Task<> SkillAcquisitionWindow::RequestSkillDetails(std::int32_t skillId, std::int32_t level) {
  const SkillOffer* listed = store.FindOffer(skillId, level);
  if (!Online() || !listed || !listed->CanRequestInfo() || !wait.Begin(Wait::Details, Now())) co_return;
  // The list may be replaced while the request is being sent, so the offer is copied out of the
  // store.
  const SkillOffer offer = *listed;
  // Apply returns early for the answer to a prefetch, which would leave this wait without its end.
  // So a prefetch for the same skill is withdrawn first.
  store.CancelPrefetch(skillId, level);
  if (prefetch == SkillLevel{skillId, level}) prefetch.reset();
  // Only the details say how much reputation a clan skill costs. The player decides when he has seen that.
  autoAcquire = offer.acquireType != AcquireType::Clan;
  requested = {skillId, level};
  notice = L::T("Получаем условия изучения навыка…");
  if (auto failure = co_await FailureOf(senders::RequestAcquireSkillInfo, offer)) {
    autoAcquire = false;
    EndWait(std::move(*failure));
  }
}

Task<> SkillAcquisitionWindow::ConfirmSkillAcquisition() {
  const Snapshot<SkillDetails> details = store.Details();
  if (!Online() || wait.Pending() || !details || details == staleDetails) co_return;
  // With level 5 known, details for level 4 or 5 send nothing. They become stale, so the next
  // press asks for new ones.
  if (const KnownSkill* known = Bag().FindSkill(details->skillId); known && known->level >= details->level) {
    staleDetails = details;
    notice = L::T("Этот уровень навыка уже известен персонажу.");
    co_return;
  }
  wait.Begin(Wait::Verdict, Now());
  requestedDetails = details;
  requested = {details->skillId, details->level};
  // Remembers the result that is already there, so that an earlier answer about the same skill and
  // level is not taken for the new verdict.
  previousResult = store.LastResult();
  notice = L::T("Ожидаем подтверждения изучения от сервера…");
  // The clan's list is sent again, without naming its type.
  if (details->acquireType == AcquireType::Clan) store.ExpectNpcList(AcquireType::Clan);
  if (auto failure = co_await FailureOf(senders::AcquireSkill, *details)) {
    store.CancelNpcListExpectation();
    EndWait(std::move(*failure));
  }
}

// One button serves both steps: without usable details it requests them, with them it confirms.
// After an attempt they are stale, and the next press starts from the beginning.
Task<> SkillAcquisitionWindow::Learn(std::int32_t skillId, std::int32_t level) {
  const Snapshot<SkillDetails>& details = store.Details();
  if (details && details != staleDetails && details->Is(skillId, level)) return ConfirmSkillAcquisition();
  return RequestSkillDetails(skillId, level);
}

void SkillAcquisitionWindow::EndWait(std::string text) {
  // Only an attempt uses up the details. After Wait::Details they must stay valid, because the
  // confirmation works with them.
  if (wait.End() == Wait::Verdict) staleDetails = requestedDetails;
  notice = std::move(text);
}

void SkillAcquisitionWindow::ObserveSkillAcquisition() {
  if (wait.current == Wait::Verdict) {
    const Snapshot<SkillAcquisitionResult>& result = store.LastResult();
    if (result && result != previousResult && SkillLevel{result->skillId, result->level} == requested) {
      return EndWait(result->success    ? ""
                     : SkillShortfall() ? L::T("У вас недостаточно SP или остры.")
                                        : L::T("Сервер отклонил изучение навыка."));
    }
    // The skill in the bag is proof enough if no result arrives. A higher level counts as well:
    // level 3 was requested, level 4 is known.
    const KnownSkill* known = Bag().FindSkill(requested.id);
    if (known && known->level >= requested.level) return EndWait("");
  }
  // The timeout covers both kinds of wait. Details that arrive afterwards stay usable, but the
  // player has to press again.
  if (!wait.Overdue(Now())) return;
  autoAcquire = false;
  EndWait(L::T("Сервер пока не подтвердил действие. Запросите сведения у тренера повторно."));
}

// ---- Prices

void SkillAcquisitionWindow::CancelPrefetch() {
  if (prefetch) store.CancelPrefetch(prefetch->id, prefetch->level);
  prefetch.reset();
}

// A list with a type tells how many items a skill costs, but not which. So the details are requested one by one.
void SkillAcquisitionWindow::PumpSkillPricePrefetch() {
  // Gives the running prefetch up to 4 seconds. After that it is cancelled and the next offer gets
  // its turn, so one lost answer does not stop the others.
  if (prefetch && store.IsPrefetching(prefetch->id, prefetch->level) && Now() - prefetchAt < PrefetchSeconds) return;
  CancelPrefetch();
  if (wait.Pending() || slot.Window() != GameWindowKind::SkillAcquisition || !store.IsOpen() || !Online()) return;
  for (const SkillOffer& offer : store.Offers()) {
    // An offer that counts 2 items but lists none is unknown; one that counts 0 needs no request.
    const bool unknown = offer.CanRequestInfo() && offer.requirementCount > 0 && offer.requirements.empty() &&
                         !store.KnownRequirements(offer.skillId, offer.level);
    // The order matters: the insert marks the offer as tried even if the store then refuses the
    // prefetch. So each offer is tried at most once until Reset clears the set.
    if (!unknown || !prefetchTried.insert(SkillAcquisitionStore::Key(offer.skillId, offer.level)).second ||
        !store.BeginPrefetch(offer.skillId, offer.level))
      continue;
    prefetch = {offer.skillId, offer.level};
    prefetchAt = Now();
    return SendSkillPricePrefetch(offer).Detach();
  }
}

// The offer is taken by value, because the task is detached and the store's list may change before
// it ends.
Task<> SkillAcquisitionWindow::SendSkillPricePrefetch(SkillOffer offer) {
  if (co_await FailureOf(senders::RequestAcquireSkillInfo, offer)) store.CancelPrefetch(offer.skillId, offer.level);
}

std::optional<std::int64_t> SkillAcquisitionWindow::SkillPoints() const {
  const WorldEntity* player = Stores().world.Player();
  return player ? player->characterStats.skillPoints : std::nullopt;
}

SkillAcquisitionWindow::Terms SkillAcquisitionWindow::TermsOf(const SkillDetails& details) const {
  // Terms only points to the requirements, so it must not outlive the details it was made from.
  return {details.skillId, details.level, details.acquireType, details.spCost, &details.requirements, true};
}

SkillAcquisitionWindow::Terms SkillAcquisitionWindow::TermsOf(const SkillOffer& offer) const {
  if (const auto& details = store.Details();
      details && details != staleDetails && details->Is(offer.skillId, offer.level))
    return TermsOf(*details);
  const SkillRequirements* known = store.KnownRequirements(offer.skillId, offer.level);
  // With a count of 0 the empty list is complete and means that no items are needed. With a count
  // of 2 it is incomplete, and the requirements stay null unless the store knows them from a
  // prefetch.
  const bool listed = std::ssize(offer.requirements) == offer.requirementCount;
  return {offer.skillId, offer.level, offer.acquireType, offer.spCost, known || !listed ? known : &offer.requirements};
}

bool SkillAcquisitionWindow::PointsSuffice(const Terms& terms) const {
  // Unknown SP count as sufficient: for a cost of 500 the comparison becomes 500 >= 500, and the
  // decision is left to the server.
  return !terms.CostsSkillPoints() || SkillPoints().value_or(terms.cost) >= terms.cost;
}

bool SkillAcquisitionWindow::Affordable(const Terms& terms) const {
  if (!PointsSuffice(terms)) return false;
  // Unknown requirements do not count as a shortfall, so callers that need certainty have to check
  // for null themselves.
  return !terms.requirements || std::ranges::all_of(*terms.requirements, [this](const SkillRequirement& item) {
    return ServiceItemCount(Bag(), item.itemId) >= item.count;
  });
}

// Returns whether the player lacks SP or money for the skill that was requested last.
bool SkillAcquisitionWindow::SkillShortfall() const {
  // The store may have moved on to another skill, so the details of the last attempt are tried
  // next, and the offer in the list last. If none matches, no shortfall is reported.
  for (const Snapshot<SkillDetails>& details : {store.Details(), requestedDetails}) {
    if (details && details->Is(requested.id, requested.level)) return !Affordable(TermsOf(*details));
  }
  const SkillOffer* offer = store.FindOffer(requested.id, requested.level);
  return offer && !Affordable(TermsOf(*offer));
}

}  // namespace orvessa
