/*
 * Reads, writes and resets the server's rules for skills by sending text commands and watching for
 * the pages that come back. Callers put jobs in a queue, and PumpAutoRules runs them one after
 * another. A command yields no result itself: ApplyAutoFarmBoardPacket stores the parsed page in
 * `known` with a new stamp, and the waiting job polls for a changed stamp or for the wanted
 * conditions. `known`, the queue and the editor belong to one character and class, and
 * EnsureAutoRuleScope drops them when either changes.
 */
#include "inventory/auto_hunt/auto_hunt_rules.h"

#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/senders/automation_senders.h"
#include "session/senders/message_senders.h"

namespace orvessa {
namespace {

constexpr double ReplyPollSeconds = 0.04;
constexpr double BoardSeconds = 5;      // for this long after a command, every page of the board counts as its answer
constexpr double SettleSeconds = 0.25;  // time for the server to adapt the rule after a shortcut was switched

// For example, "p_value" with skill 77 and the values "hpmin" and 30 gives "p_value GENERAL 0 77 0
// hpmin 30".
std::string SkillCommand(std::string_view verb, std::int32_t skill, const auto&... values) {
  return Concat(verb, " GENERAL 0 ", skill, " 0", Concat(' ', values)...);
}

// Makes an unsent request an exception, which ends the job and becomes the notice in
// PumpAutoRules.
void RequireSent(bool sent) {
  if (!sent) throw IoError(L::T("Запрос не отправлен"));
}

// Orders the two steps so that the minimum does not exceed the maximum in between, provided both
// ranges are valid. From 10–30 to 50–80, the maximum goes first, by way of 10–80; from 50–80 to
// 10–30, the minimum goes first, also by way of 10–80. If the maximum goes first it needs no
// comparison, since it must then differ from the old one.
void AutoRuleRange(std::vector<AutoHuntRules::ValueStep>& steps, std::string_view minKey, std::string_view maxKey,
                   PercentRange from, PercentRange to) {
  const bool maxFirst = from.max < to.min;
  if (maxFirst) steps.emplace_back(maxKey, to.max);
  if (from.min != to.min) steps.emplace_back(minKey, to.min);
  if (!maxFirst && from.max != to.max) steps.emplace_back(maxKey, to.max);
}

}  // namespace

bool CanRequestAutomation(const ClientState& client) {
  return client.InWorld() && !client.applicationPaused && !client.applicationQuitting && client.stores.world.Player();
}

std::optional<int> FreeAutoUseSlot(const InventorySkillsStore& bag) {
  for (int index = 0; index < KnownShortcut::ArrangedCells; ++index) {
    if (!bag.FindShortcut(index)) return index;
  }
  return std::nullopt;
}

void AutoHuntRules::EnsureAutoRuleScope() {
  const std::int32_t playerId = client.stores.world.PlayerId();
  if (known.playerId == playerId && known.classId == AutoRuleClass()) return;
  Reset();
  known = {playerId, AutoRuleClass()};
}

// Also stops the running job, which would otherwise write the rule of one class into another.
void AutoHuntRules::Reset() {
  StopTasks();
  known = {};
  board = {};
  editor = {};
  jobs.clear();
  running.reset();
  saving = 0;
}

bool AutoHuntRules::ApplyAutoFarmBoardPacket(ByteSpan packet) {
  const std::optional<std::string> piece = BoardText::PieceOf(packet);
  // A page can come in several pieces, and not all need contain the word "autofarm". Those without
  // it are accepted only shortly after a command. False means that the packet is not for the
  // rules.
  if (!piece || (piece->find("autofarm") == piece->npos && client.clock.Now() > lastSend + BoardSeconds)) return false;
  EnsureAutoRuleScope();
  const std::optional<AutoFarmPage> page = AutoFarmBoardParser::TryParse(board.Add(*piece));
  // An incomplete page, or one for another class, is still consumed, but changes no rule.
  if (!page || page->classId != AutoRuleClass()) return true;
  // The stamp grows even if the rule is the same as before, so a waiting job can tell that an
  // answer has come.
  known.rules[page->skillId] = {page->rule, ++pagesRead, page->canParty};
  known.unsupported.erase(page->skillId);
  // Accumulates over several pages: a write sends several commands, and a later page without an
  // error must not hide an earlier rejection.
  rejected |= page->rejected;
  return true;
}

const AutoFarmServerRule* AutoHuntRules::Rule(std::int32_t skill) const {
  const auto found = known.rules.find(skill);
  return found == known.rules.end() ? nullptr : &found->second.rule;
}

bool AutoHuntRules::ShortcutAuto(std::int32_t skill) const {
  for (const auto& [index, shortcut] : *Bag().Shortcuts()) {
    if (shortcut.kind == ShortcutKind::Skill && shortcut.id == skill && shortcut.autoUse && shortcut.enabled)
      return true;
  }
  return false;
}

std::optional<AutoFarmRuleDraft> AutoHuntRules::AutoDraftFor(std::int32_t skill) {
  const AutoFarmServerRule* rule = Rule(skill);
  if (!rule) return std::nullopt;
  const AutoFarmSavedDraft* saved = AutoStore().Remembered(AutoRuleCharacterKey(), skill);
  // If the rule has changed since the draft was sent, the draft no longer describes it, and the
  // conditions are derived from the server's rule instead.
  return saved && saved->sent.SameConditions(*rule) ? saved->draft : AutoFarmRuleDraft::FromServer(*rule);
}

AutoFarmServerRule AutoHuntRules::ForServer(const AutoFarmRuleDraft& draft) const {
  return draft.ToServer(Player() ? Player()->maxHp : 0, Player() ? Player()->maxMp : 0, /*enabled=*/true);
}

// ---- The editor

void AutoHuntRules::SelectAutoRuleSkill(std::int32_t skill) {
  EnsureAutoRuleScope();
  if (editor.skill == skill) return;
  editor = {.skill = skill};
  // Choosing the skill again gives it another attempt, since QueueAutoRuleRead skips skills marked
  // as unsupported.
  known.unsupported.erase(skill);
  QueueAutoRuleRead(skill, /*first=*/true);
}

void AutoHuntRules::SyncAutoEditDraft() {
  // Leaves the draft alone while the player is editing it or it is being saved, and reloads it
  // only when a newer page has come.
  if (editor.dirty || saving == editor.skill || !Rule(editor.skill) || editor.stamp == AutoRuleStamp(editor.skill))
    return;
  editor.draft = AutoDraftFor(editor.skill);
  editor.stamp = AutoRuleStamp(editor.skill);
}

void AutoHuntRules::SaveEdits() {
  if (!editor.draft) return;
  // Set already when the job is queued, so that SyncAutoEditDraft does not replace the draft
  // before its turn comes.
  saving = editor.skill;
  QueueAutoRuleWrite(editor.skill, *editor.draft);
}

// ---- The queue

void AutoHuntRules::QueueAutoRuleRead(std::int32_t skill, bool first) {
  EnsureAutoRuleScope();
  // The insertion fails if a read of this skill is already queued or running, so it is not asked
  // for twice.
  if (skill > 0 && !Rule(skill) && !Unsupported(skill) && known.queuedReads.insert(skill).second)
    QueueAutoRuleJob({Job::Read, skill}, first);
}

void AutoHuntRules::QueueAutoRuleWrite(std::int32_t skill, const AutoFarmRuleDraft& draft, bool first) {
  QueueAutoRuleJob({Job::Write, skill, draft, ForServer(draft)}, first);
}

void AutoHuntRules::QueueAutoRuleJob(Job job, bool first) {
  // Must come before the job is added, since a change of character or class clears the queue.
  EnsureAutoRuleScope();
  first ? jobs.push_front(std::move(job)) : jobs.push_back(std::move(job));
  if (!running) PumpAutoRules().Detach();
}

bool AutoHuntRules::AutoSwitchPending(std::int32_t skill) const {
  const auto switches = [skill](const Job& job) {
    return job.skill == skill && (job.kind == Job::AutoOn || job.kind == Job::AutoOff);
  };
  return (running && switches(*running)) || std::ranges::any_of(jobs, switches);
}

// An error ends only its own job. If requests become impossible, the remaining jobs are dropped
// and not kept for later, and the marks that depend on them are cleared.
Task<> AutoHuntRules::PumpAutoRules() {
  while (!jobs.empty() && CanRequestAutomation(client)) {
    const Job job = std::move(jobs.front());
    jobs.pop_front();
    running = job;
    try {
      co_await RunAutoRuleJob(job);
    } catch (const std::exception& error) {
      notice = L::T("Не удалось отправить настройку: ") + error.what();
    }
    // Also runs after a failed write, since the editor would otherwise stay locked by `saving`.
    if (job.kind == Job::Write) EndWrite(job);
    if (job.kind == Job::Read) known.queuedReads.erase(job.skill);
  }
  jobs.clear();
  known.queuedReads.clear();
  running.reset();
  saving = 0;
}

Task<> AutoHuntRules::RunAutoRuleJob(Job job) {
  switch (job.kind) {
    case Job::Read:
      if (!Rule(job.skill) && co_await ReadAutoRule(job.skill)) AfterAutoRuleRead(job.skill);
      break;
    case Job::Write: co_await WriteAutoRule(job); break;
    case Job::Reset: co_await ResetAutoRule(job.skill); break;
    case Job::AutoOn: co_await SwitchOn(job.skill); break;
    case Job::AutoOff: co_await SwitchOff(job.skill); break;
    case Job::Raw: co_await SendAutoRuleCommand(job.command); break;
  }
}

GameSession& AutoHuntRules::Session() const {
  if (!client.session) throw InvalidOperationError(L::T("Сессия сменилась"));
  return *client.session;
}

Task<> AutoHuntRules::SendAutoRuleCommand(std::string command) {
  // Keeps a minimum gap between commands, counted from the last send.
  co_await Delay(lastSend + AutoRuleSendGap - client.clock.Now(), {}, client.clock);
  if (expectSilentAutoFarmReply) expectSilentAutoFarmReply();
  // Set before the send, so that pieces of a quick answer already fall into the time in which the
  // board is accepted. The session is looked up only after the delay, during which it may have
  // gone.
  lastSend = client.clock.Now();
  RequireSent(co_await senders::AutoFarmCommand(Session(), Concat("autofarm cfg ", known.classId, ' ', command)));
}

Task<bool> AutoHuntRules::AwaitAutoRule(std::function<bool()> done) {
  const double deadline = client.clock.Now() + AutoRuleReplyTimeout;
  while (!done() && client.clock.Now() < deadline) co_await Delay(ReplyPollSeconds, {}, client.clock);
  // Asks once more, so that an answer at the very end of the wait still counts.
  co_return done();
}

Task<bool> AutoHuntRules::Converse(std::int32_t skill, std::string command) {
  // The stamp is taken before the command goes out; taken afterwards, it could already include the
  // answer, and the wait would run to its timeout. A timeout returns false and does not throw.
  const int before = AutoRuleStamp(skill);
  co_await SendAutoRuleCommand(std::move(command));
  co_return co_await AwaitAutoRule([=, this] { return AutoRuleStamp(skill) != before; });
}

Task<bool> AutoHuntRules::ReadAutoRule(std::int32_t skill) {
  const bool answered = co_await Converse(skill, SkillCommand("p_rule", skill));
  // Without a rule the skill is marked, which stops repeated reads. A page that arrives later
  // removes the mark.
  if (!Rule(skill)) known.unsupported.insert(skill);
  co_return answered;
}

// A skill that is in use gets the recommended rule automatically, unless its rule was ever edited.
void AutoHuntRules::AfterAutoRuleRead(std::int32_t skill) {
  const AutoFarmServerRule rule = *Rule(skill);
  if (ShortcutAuto(skill) && !rule.enabled) QueueAutoFarmCommand(SkillCommand("p_enabled", skill, 1));
  if (!IsAutoSkill(skill) || AutoStore().Remembered(AutoRuleCharacterKey(), skill) || !rule.Untouched()) return;
  const std::optional<AutoFarmRuleDraft> preset = AutoFarmPresets::For(skill);
  if (preset && !ForServer(*preset).SameConditions(rule)) QueueAutoRuleWrite(skill, *preset);
}

Task<> AutoHuntRules::EnsureAutoRuleEnabled(std::int32_t skill) {
  if (ShortcutAuto(skill) && Rule(skill) && !Rule(skill)->enabled)
    co_await Converse(skill, SkillCommand("p_enabled", skill, 1));
}

// Lists only values that differ: with HP going from 0–50 to 0–70 and the interval from 3 to 5, the
// steps are "hpmax" 70 and "interval" 5. The enabled flag and the kind of target are not covered
// here, as they have commands of their own.
std::vector<AutoHuntRules::ValueStep> AutoHuntRules::ValueSteps(const AutoFarmServerRule& from,
                                                                const AutoFarmServerRule& to) {
  std::vector<ValueStep> steps;
  AutoRuleRange(steps, "targetmin", "targetmax", from.target, to.target);
  AutoRuleRange(steps, "hpmin", "hpmax", from.hp, to.hp);
  AutoRuleRange(steps, "mpmin", "mpmax", from.mp, to.mp);
  if (to.party && from.targetMp != to.targetMp) steps.emplace_back("targetmp", to.targetMp);
  if (from.interval != to.interval) steps.emplace_back("interval", to.interval);
  if (from.combat != to.combat) steps.emplace_back("combat", to.combat);
  if (from.missingEffect != to.missingEffect) steps.emplace_back("effect", to.missingEffect);
  if (from.priority != to.priority) steps.emplace_back("priority", to.priority);
  return steps;
}

Task<> AutoHuntRules::WriteAutoRule(Job job) {
  const std::int32_t skill = job.skill;
  rejected = false;
  saving = skill;
  if (!Rule(skill) && !co_await ReadAutoRule(skill)) {
    notice = L::T("Сервер не принимает условия для этого навыка");
    co_return;
  }
  // A skill that cannot target the party keeps the server's kind of target; otherwise the wait for
  // equal conditions could not succeed.
  if (!CanParty(skill)) job.target.party = Rule(skill)->party;
  if (job.target.party != Rule(skill)->party)
    co_await Converse(skill, SkillCommand("p_target", skill, job.target.party ? "PARTY" : "SELF"));
  // The steps are computed after the switch of target, from the rule as it then stands. The values
  // are sent without waiting for single answers, and one wait below checks the whole rule.
  for (const auto& [key, value] : ValueSteps(*Rule(skill), job.target))
    co_await SendAutoRuleCommand(SkillCommand("p_value", skill, key, value));
  if (!co_await AwaitAutoRule([&] { return Rule(skill)->SameConditions(job.target); })) {
    notice = rejected ? L::T("Сервер отклонил значения: проценты 0–100, минимум не выше максимума")
                      : L::T("Сервер не подтвердил изменения. Откройте навык заново");
    co_return;
  }
  co_await EnsureAutoRuleEnabled(skill);
  try {
    // Remembers the rule as confirmed by the server, so that AutoDraftFor can later recognize it.
    // A failure here is only logged, because the server already has the conditions.
    AutoStore().Remember(AutoRuleCharacterKey(), skill, job.draft, *Rule(skill));
    AutoStore().Save();
  } catch (const Error& error) {
    LogWarning("[AutoFarm] draft not stored: ", error.what());
  }
  notice = L::T("Условия навыка сохранены на сервере");
}

// Makes the editor show the rule that the server now has, unless the player has gone on editing.
void AutoHuntRules::EndWrite(const Job& job) {
  // Another skill may have been saved in the meantime, and its mark must stay.
  if (saving != job.skill) return;
  saving = 0;
  if (editor.skill != job.skill) return;
  // If the player changed the draft during the write, it remains dirty and is kept. Otherwise the
  // stamp of -1 makes SyncAutoEditDraft load the server's rule, which after a failed write brings
  // back the old conditions.
  if (editor.draft == job.draft) editor.dirty = false;
  editor.stamp = -1;
}

Task<> AutoHuntRules::ResetAutoRule(std::int32_t skill) {
  co_await SendAutoRuleCommand(Concat("reset ", skill));
  // The old rule must go first, or ReadAutoRule could not tell a missing answer from a known rule.
  known.rules.erase(skill);
  co_await ReadAutoRule(skill);
  const std::optional<AutoFarmRuleDraft> preset = AutoFarmPresets::For(skill);
  if (preset && Rule(skill)) {
    // Goes ahead of the waiting jobs, so the recommended conditions directly follow the reset.
    QueueAutoRuleWrite(skill, *preset, /*first=*/true);
  } else {
    co_await EnsureAutoRuleEnabled(skill);
  }
  notice = Rule(skill) ? L::T("Для навыка выставлены рекомендованные условия")
                       : L::T("Сервер не подтвердил изменения. Откройте навык заново");
}

Task<> AutoHuntRules::SwitchOn(std::int32_t skill) {
  if (!Bag().FindSkill(skill)) co_return;
  std::optional<int> cell;
  for (const auto& [index, shortcut] : *Bag().Shortcuts()) {
    if (shortcut.kind == ShortcutKind::Skill && shortcut.id == skill &&
        AutomationRequests::IsRegularCombatPosition(index))
      cell = std::min(cell.value_or(index), index);
  }
  if (cell) {
    RequireSent(co_await senders::SetShortcutAutoUse(Session(), *cell, /*active=*/true));
  } else if ((cell = FreeAutoUseSlot(Bag()))) {
    RequireSent(co_await senders::RegisterAutoUseSkill(Session(), *cell, *Bag().FindSkill(skill), /*autoUse=*/true));
  } else {
    notice = L::T("Быстрые панели заняты. Освободите ячейку для навыка");
    co_return;
  }
  co_await Delay(SettleSeconds, {}, client.clock);
  const std::optional<AutoFarmRuleDraft> preset = AutoFarmPresets::For(skill);
  // A remembered draft means that the conditions were once set for this character, so the
  // recommended ones do not replace them.
  if (preset && !AutoStore().Remembered(AutoRuleCharacterKey(), skill))
    QueueAutoRuleWrite(skill, *preset, /*first=*/true);
}

Task<> AutoHuntRules::SwitchOff(std::int32_t skill) {
  // The snapshot is held in a variable because the loop waits for sends, during which the store
  // may change its shortcuts.
  const Snapshot<ShortcutMap> cells = Bag().Shortcuts();
  bool switched = false;
  for (const auto& [index, shortcut] : *cells) {
    // Switches off each automatic cell of the skill, including positions that SwitchOn would not
    // choose, since one left on would keep the skill in use.
    if (shortcut.kind != ShortcutKind::Skill || shortcut.id != skill || !shortcut.autoUse) continue;
    RequireSent(co_await senders::SetShortcutAutoUse(Session(), index, /*active=*/false));
    switched = true;
  }
  if (switched) co_await Delay(SettleSeconds, {}, client.clock);
  if (Rule(skill) && Rule(skill)->enabled) co_await Converse(skill, SkillCommand("p_enabled", skill, 0));
}

}  // namespace orvessa
