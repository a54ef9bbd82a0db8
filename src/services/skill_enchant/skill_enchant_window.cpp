/*
 * Runs the exchange with the server behind the skill enchantment window. A skill leads to a
 * request for its routes, a target to one for its details, and a confirmed question to an attempt.
 * Only one request is outstanding at a time: Begin refuses a second, and the wait ends with a
 * fitting packet, a rejection, a failed send or the time limit. Apply feeds packets to the store
 * and moves the selection along, while Observe recognises results and overdue answers.
 */
#include "services/skill_enchant/skill_enchant_window.h"

#include <algorithm>

#include "protocol/localization.h"
#include "services/skill_enchant/skill_enchant_senders.h"

namespace orvessa {

Task<> SkillEnchantWindow::OpenSkillEnchantment(const KnownSkill& skill) {
  // Tested before Reset(), so a refused call leaves the window as it was.
  if (!Online() || Waiting() || !skill.enchantable) return Task<>::Done();
  Reset();
  slot.Show(GameWindowKind::SkillEnchant);
  return RequestRoutes(skill);
}

void SkillEnchantWindow::Reset() {
  store.Reset();
  request.End();
  asked = confirms = keepsNotice = false;
  type = SkillEnchantType::Normal;
  route = routeSkill = 0;
  stale.reset();
  previousResult.reset();
  notice.clear();
}

void SkillEnchantWindow::Close() {
  confirms = false;
  store.Close();
}

void SkillEnchantWindow::Key(ViewKey& key) const {
  // The bag's revision is included because the held amounts and the list of skills are drawn from
  // it.
  key.Add(store.Revision(), request.current, confirms, type, route, routeSkill, notice, Bag().ContentRevision());
}

const SkillEnchantTarget* SkillEnchantWindow::Selected() const {
  const auto found = std::ranges::find_if(store.Targets(), [this](const Target& target) {
    return route >= 1 && target.skillId == routeSkill && EnchantRouteOf(target.subLevel) == route;
  });
  return found == store.Targets().end() ? nullptr : &*found;
}

void SkillEnchantWindow::ChooseOnlyTarget() {
  if (route >= 1 || store.Targets().size() != 1) return;
  routeSkill = store.Targets().front().skillId;
  route = EnchantRouteOf(store.Targets().front().subLevel);
}

// ---- Requests

Task<> SkillEnchantWindow::RequestRoutes(KnownSkill skill) {
  // Begin comes last, so a call refused for another reason starts no wait. After a successful send
  // the wait goes on until Apply or Observe ends it.
  if (!Online() || !skill.enchantable || !request.Begin(Request::Question, Now())) co_return;
  confirms = keepsNotice = false;
  asked = true;
  // Asking again about the same skill keeps the chosen route.
  if (routeSkill != skill.id) route = 0;
  routeSkill = skill.id;
  notice = L::T("Получаем пути улучшения от сервера…");
  const auto failure = co_await FailureOf(senders::RequestSkillEnchantInfo, skill);
  if (!failure) co_return;
  request.End();
  notice = *failure;
}

Task<> SkillEnchantWindow::RequestDetails(Target target, bool keepNotice) {
  if (!Online() || !request.Begin(Request::Question, Now())) co_return;
  asked = true;
  routeSkill = target.skillId;
  route = EnchantRouteOf(target.subLevel);
  confirms = false;
  // The old notice survives only if the caller asks for it and it is a result.
  if (!keepNotice || !keepsNotice) {
    keepsNotice = false;
    notice = L::T("Получаем стоимость и вероятность улучшения…");
  }
  const auto failure = co_await FailureOf(senders::RequestSkillEnchantDetail, target, type);
  if (!failure) co_return;
  request.End();
  notice = *failure;
}

Task<> SkillEnchantWindow::Enchant() {
  const Snapshot<SkillEnchantDetails> details = store.Details();
  if (!confirms || !Online() || !details || !details->Available() || details == stale) co_return;
  if (!request.Begin(Request::Attempt, Now())) co_return;
  confirms = keepsNotice = false;
  // Remembered before sending, so that Observe does not take the last attempt's result for this
  // one's.
  previousResult = store.LastResult();
  notice = L::T("Ожидаем результат улучшения от сервера…");
  const auto failure = co_await FailureOf(senders::EnchantSkill, *details);
  if (!failure) co_return;
  request.End();
  stale = details;
  notice = *failure;
}

// ---- Answers

void SkillEnchantWindow::EndWait(std::string text) {
  request.End();
  confirms = false;
  stale = store.Details();
  keepsNotice = true;
  notice = std::move(text);
}

void SkillEnchantWindow::Observe() {
  const Snapshot<SkillEnchantResult>& result = store.LastResult();
  if (request.current == Request::Attempt && result && result != previousResult) {
    EndWait(result->success ? L::T("Сервер подтвердил успешное улучшение.")
                            : L::T("Попытка улучшения завершилась неудачей."));
  } else if (request.Overdue(Now())) {
    EndWait(L::T("Сервер пока не подтвердил действие. Запросите актуальные условия повторно."));
  }
}

void SkillEnchantWindow::Rejected() {
  if (Waiting()) EndWait(L::T("Сервер отклонил действие с улучшением навыка."));
}

bool SkillEnchantWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  const bool isList = key == SkillEnchantOpcode::List;
  if (isList) keepsNotice = false;
  const bool shown = slot.IsOpen(GameWindowKind::SkillEnchant);
  if (isList && !shown) slot.Show(GameWindowKind::SkillEnchant);
  if (key != SkillEnchantOpcode::Result) {
    confirms = false;
    // During an attempt only a result ends the wait; routes or details that arrive meanwhile
    // update the store but leave the request pending.
    if (request.current != Request::Attempt) {
      request.End();
      if (!keepsNotice) notice.clear();
    }
  }
  // Has to run before the test of Waiting() below, as it may end the wait.
  Observe();
  if (key == SkillEnchantOpcode::Details) {
    type = store.Details()->enchantType;
    routeSkill = store.Details()->skillId;
    route = EnchantRouteOf(store.Details()->subLevel);
  }
  if (isList) ChooseOnlyTarget();
  // Goes straight on to the details of the selected route, keeping the notice so that the result
  // of an attempt stays readable.
  if (key == SkillEnchantOpcode::Routes && !Waiting() && asked && shown) {
    ChooseOnlyTarget();
    if (const Target* target = Selected()) RequestDetails(*target, /*keepNotice=*/true).Detach();
  }
  return true;
}

}  // namespace orvessa
