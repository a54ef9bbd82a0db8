/*
 * Carries out a stored macro as a coroutine that sends its requests one after another with a wait
 * between them. RunMacro compiles the whole macro into steps, Perform walks through them, Send
 * chooses the request, and AwaitTarget holds the sequence until the store shows the chosen target.
 * Since the world can change during each wait, CheckMacroSession repeatedly compares the live
 * state with the run and ends it with CancelledError.
 */
#include "inventory/macros/macro_runner.h"

#include "data/tables/skill_tables.h"
#include "inventory/actions/panel_actions.h"
#include "protocol/localization.h"
#include "session/senders/action_senders.h"
#include "session/senders/inventory_senders.h"
#include "session/senders/message_senders.h"
#include "state/combat/combat_store.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double TargetPollSeconds = 0.05, TargetTimeoutSeconds = 3;

}  // namespace

Task<> MacroRunner::RunMacro(std::int32_t id) {
  const Snapshot<GameMacro>* stored = slot.Online() ? slot.Bag().Macros()->Find(id) : nullptr;
  if (!stored) {
    status = L::T("Макрос ещё не подтверждён сервером");
    co_return;
  }
  // The found pointer leads into the store, whose contents may change while this coroutine waits,
  // so the snapshot is copied before the first wait.
  const Snapshot<GameMacro> macro = *stored;
  std::vector<MacroStep> steps;
  try {
    // Compiling comes before Begin, so a macro with an error only changes the status and does not
    // touch a run that is already in progress.
    steps = Compile(*macro);
  } catch (const ArgumentError& error) {
    status = error.what();
    co_return;
  }
  const Run run = lifetime.Begin(slot.Client().session->MacroCancellationToken(), slot.Bag().MacroEpoch());
  status = L::T("Выполняется: ") + macro->name;
  std::string outcome = L::T("Последовательность запросов завершена; результат определяет сервер");
  try {
    // The run is passed by pointer because it lives in this coroutine's frame, which exists for as
    // long as Perform is awaited.
    co_await Perform(macro, std::move(steps), &run);
  } catch (const CancelledError&) {
    outcome = L::T("Макрос остановлен");
  } catch (const std::exception& error) {
    outcome = L::T("Макрос остановлен: ") + error.what();
  }
  // The status is shared with later runs and the editor, so a run that has lost ownership leaves
  // it alone.
  if (run.IsOwner()) status = outcome;
}

void MacroRunner::CancelMacro() {
  // Observe calls this each frame while the player is dead. Without this check the status would be
  // overwritten each time, even with no macro running.
  if (!Running()) return;
  lifetime.Cancel();
  status = L::T("Макрос остановлен");
}

void MacroRunner::Observe() {
  if (slot.Player() && slot.Player()->dead) CancelMacro();
}

void MacroRunner::Reset() {
  lifetime.Cancel();
  StopTasks();
  status.clear();
}

std::vector<MacroStep> MacroRunner::Compile(const GameMacro& macro) const {
  const auto skillName = [this](std::int32_t id) {
    const KnownSkill* skill = slot.Bag().FindSkill(id);
    return skill ? slot.windows.items.labels.Skill(id, skill->level, skill->subLevel) : "";
  };
  return MacroPlan::Compile(macro, slot.Bag(),
                            {.skillName = skillName,
                             .targetByName = [this](std::string_view name) { return ResolveMacroTarget(name); },
                             .selectedTarget = slot.Client().stores.TargetId(),
                             .actionSupported = actions.actionSupported});
}

// Compares names without regard to case among living entities and returns 0 if none matches. With
// one living and one dead "Wolf" the living one is returned; two living ones throw the error type
// that RunMacro catches around Compile.
std::int32_t MacroRunner::ResolveMacroTarget(std::string_view name) const {
  std::int32_t found = 0;
  for (const auto& [id, actor] : slot.Client().stores.world.Entities()) {
    if (actor->dead || !EqualsNoCase(actor->name, name)) continue;
    if (found) throw ArgumentError(L::T("В мире несколько целей с этим именем"));
    found = id;
  }
  return found;
}

void MacroRunner::CheckMacroSession(const GameMacro& macro, const Run& run) const {
  const Snapshot<GameMacro>* stored = slot.Bag().Macros()->Find(macro.id);
  const bool dead = slot.Player() && slot.Player()->dead;
  // The macro is looked up again by id and compared by its body, so a new snapshot with the same
  // body does not stop the run, while a deleted or edited macro does.
  if (!run.IsCurrent(slot.Bag().MacroEpoch()) || !slot.Online() || !stored || !macro.SameBody(stored->get()) || dead)
    throw CancelledError();
}

// Send reads the player's position right after calling this, so the test for a missing player must
// stay here along with the test of the target.
void MacroRunner::RequireMacroEntity(std::int32_t id) const {
  const WorldStores& stores = slot.Client().stores;
  const WorldEntity* actor = stores.world.Find(id);
  if (!slot.Player() || !stores.combat || !actor || actor->dead)
    throw InvalidOperationError(L::T("Цель недоступна в текущем мире"));
}

Task<> MacroRunner::Perform(Snapshot<GameMacro> macro, std::vector<MacroStep> steps, const Run* run) {
  // Holding the session keeps it alive across the waits and sends each step to the session in
  // which the run began, even if the client gets another.
  const std::shared_ptr<GameSession> session = slot.Client().session;
  for (const MacroStep& step : steps) {
    CheckMacroSession(*macro, *run);
    if (step.operation == MacroOperation::Delay) {
      // The division is in floating point, so 1500 ms waits 1.5 s and not 1 s. A delay step sends
      // nothing and skips the pause at the end of the loop, so its length is not increased by
      // StepPauseSeconds.
      co_await Delay(step.delayMilliseconds / 1000.0, run->Token(), slot.Client().clock);
      continue;
    }
    const bool sent = co_await GameSession::WithMacroRequest([&] { return Send(*session, step); }, run->Token());
    // This check stands before the test of the send result, so a run that became invalid during
    // the request ends as stopped, not as a failed send.
    CheckMacroSession(*macro, *run);
    if (!sent) throw IoError(L::T("Не удалось отправить запрос"));
    // An Attack step is refused unless its target is the confirmed one, so the next step has to
    // wait until the selection has arrived in the store.
    if (step.operation == MacroOperation::Target) co_await AwaitTarget(step.id, macro, run);
    co_await Delay(StepPauseSeconds, run->Token(), slot.Client().clock);
  }
  // Covers the pause after the last step: a death in that time is reported as a stop, not as a
  // completed sequence.
  CheckMacroSession(*macro, *run);
}

Task<bool> MacroRunner::Send(GameSession& session, const MacroStep& step) {
  switch (step.operation) {
    case MacroOperation::Skill: return Cast(session, step.id);
    case MacroOperation::Item: {
      // Looked up at the time of sending, because earlier steps or the player may have used up the
      // item or started its reuse time since the macro was compiled.
      const InventoryItem* item = slot.Bag().FindItem(step.id);
      if (!item || item->count <= 0 || slot.ItemRemaining(*item) > 0)
        throw InvalidOperationError(L::T("Предмет сейчас недоступен"));
      return senders::UseInventoryItem(session, step.id);
    }
    case MacroOperation::Action:
      if (!slot.Bag().IsBasicActionAvailable(step.id)) throw InvalidOperationError(L::T("Действие больше недоступно"));
      return actions.RequestPanelAction(step.id);
    case MacroOperation::Target:
      RequireMacroEntity(step.id);
      return senders::SelectTarget(session, step.id, slot.Player()->position);
    case MacroOperation::Attack:
      RequireMacroEntity(step.id);
      // The step carries an id fixed earlier, and the player may have selected something else
      // since then, so the attack is not sent at a target that is no longer selected.
      if (slot.Client().stores.TargetId() != step.id)
        throw InvalidOperationError(L::T("Подтверждённая цель изменилась"));
      return senders::AttackTarget(session, step.id, slot.Player()->position);
    case MacroOperation::Chat: return senders::Say(session, step.text, step.channel, step.recipient);
    default: throw InvalidOperationError(L::T("Неизвестный шаг макроса"));
  }
}

// A macro cannot aim: a skill for the ground is cast at the target, or at the player's feet.
Task<bool> MacroRunner::Cast(GameSession& session, std::int32_t skillId) const {
  const KnownSkill* skill = slot.Bag().FindSkill(skillId);
  if (!skill || !skill->IsUsable() || slot.reuse.SkillReuseLeft(*skill).Running())
    throw InvalidOperationError(Concat(L::T("Навык сейчас недоступен: "), skillId));
  // Without a player there is no position to fall back on, so even a ground skill then goes out as
  // an ordinary cast.
  if (!GroundSkillCatalog::Contains(skillId) || !slot.Player())
    return senders::CastSkill(session, skillId, slot.Forced());
  const WorldStores& stores = slot.Client().stores;
  const WorldEntity* target = stores.world.Find(stores.TargetId());
  return senders::CastSkillAtGround(session, skillId, (target ? target : slot.Player())->position, slot.Forced(),
                                    /*shift=*/false);
}

// Returns at once if the target is already selected. Otherwise it looks every 0.05 s for up to 3
// s, about 60 times, and checks the session each time so that a stopped run does not wait for the
// deadline.
Task<> MacroRunner::AwaitTarget(std::int32_t id, Snapshot<GameMacro> macro, const Run* run) {
  const double deadline = slot.Now() + TargetTimeoutSeconds;
  while (slot.Client().stores.TargetId() != id) {
    CheckMacroSession(*macro, *run);
    if (slot.Now() >= deadline) throw InvalidOperationError(L::T("Сервер не подтвердил выбор цели"));
    co_await Delay(TargetPollSeconds, run->Token(), slot.Client().clock);
  }
}

}  // namespace orvessa
