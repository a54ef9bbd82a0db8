#pragma once

#include <deque>
#include <map>
#include <set>

#include "inventory/auto_hunt/auto_farm_board.h"
#include "inventory/auto_hunt/auto_farm_store.h"
#include "session/client_state.h"

namespace orvessa {

// Whether requests about auto-hunt can be sent now.
bool CanRequestAutomation(const ClientState& client);
// Returns the lowest empty one of the player's own cells.
std::optional<int> FreeAutoUseSlot(const InventorySkillsStore& bag);

// A copy of the server's rules for one character and class, and the queue that reads and writes them: one exchange at a
// time, with commands that the server answers with pages of its board. Main thread.
class AutoHuntRules final : public MainTasks {
 public:
  static constexpr double AutoRuleSendGap = 0.12, AutoRuleReplyTimeout = 2.5;
  using ValueStep = std::pair<std::string_view, int>;

  // The rule that the player is editing.
  struct Editor {
    std::int32_t skill = 0;  // 0: none
    std::optional<AutoFarmRuleDraft> draft;
    int stamp = -1;  // stamp of the rule from which the draft was made
    bool dirty = false;
  };

  AutoHuntRules(ClientState& client, FilePath dataFolder) : client(client), dataFolder(std::move(dataFolder)) {}
  ~AutoHuntRules() { StopTasks(); }

  // Forgets everything if the character or its class has changed.
  void EnsureAutoRuleScope();
  void Reset();
  bool ApplyAutoFarmBoardPacket(ByteSpan packet);

  // ---- What is known
  std::int32_t AutoRuleClass() const { return Player() ? Player()->classId : 0; }
  const AutoFarmServerRule* Rule(std::int32_t skill) const;
  // Changes with every page that shows the skill's rule; 0 before the first one.
  int AutoRuleStamp(std::int32_t skill) const { return known.rules.contains(skill) ? known.rules.at(skill).stamp : 0; }
  bool CanParty(std::int32_t skill) const { return known.rules.contains(skill) && known.rules.at(skill).canParty; }
  // True if the server did not answer for this skill.
  bool Unsupported(std::int32_t skill) const { return known.unsupported.contains(skill); }
  bool ShortcutAuto(std::int32_t skill) const;
  bool IsAutoSkill(std::int32_t skill) const { return ShortcutAuto(skill) || (Rule(skill) && Rule(skill)->enabled); }
  std::optional<AutoFarmRuleDraft> AutoDraftFor(std::int32_t skill);
  AutoFarmStore& AutoStore() { return store ? *store : store.emplace(dataFolder); }

  // ---- The editor
  void SelectAutoRuleSkill(std::int32_t skill);
  // Takes over the server's rule, unless the player has changed something.
  void SyncAutoEditDraft();
  void DropEdits() { editor = {.skill = editor.skill}; }
  void SaveEdits();

  // ---- The queue
  void QueueAutoRuleRead(std::int32_t skill, bool first = false);
  // A recommended rule goes first: what the player has saved since then must replace it.
  void QueueAutoRuleWrite(std::int32_t skill, const AutoFarmRuleDraft& draft, bool first = false);
  void QueueReset(std::int32_t skill) { QueueAutoRuleJob({Job::Reset, skill}); }
  void QueueAutoSwitch(std::int32_t skill, bool on) { QueueAutoRuleJob({on ? Job::AutoOn : Job::AutoOff, skill}); }
  // `command` is the part that follows the class.
  void QueueAutoFarmCommand(std::string command) {
    QueueAutoRuleJob({.kind = Job::Raw, .command = std::move(command)});
  }
  int AutoRulePending() const { return int(jobs.size()) + running.has_value(); }
  bool AutoSwitchPending(std::int32_t skill) const;
  std::int32_t Saving() const { return saving; }  // the skill whose rule is being saved; 0: none
  // Returns the commands that turn one rule into the other, in an order in which no minimum is ever above its maximum.
  static std::vector<ValueStep> ValueSteps(const AutoFarmServerRule& from, const AutoFarmServerRule& to);

  Editor editor;
  std::string notice;
  // Called before each command, so that its answer opens no window. May be empty.
  std::function<void()> expectSilentAutoFarmReply;

 private:
  struct Job {
    enum Kind { Read, Write, Reset, AutoOn, AutoOff, Raw } kind;
    std::int32_t skill = 0;
    AutoFarmRuleDraft draft{};
    AutoFarmServerRule target{};
    std::string command{};
  };
  struct KnownRule {
    AutoFarmServerRule rule;
    int stamp = 0;
    bool canParty = false;
  };
  struct Known {
    std::int32_t playerId = 0, classId = -1;
    std::map<std::int32_t, KnownRule> rules{};
    std::set<std::int32_t> unsupported{}, queuedReads{};
  };

  const WorldEntity* Player() const { return client.stores.world.Player(); }
  const InventorySkillsStore& Bag() const { return client.stores.inventorySkills; }
  std::string AutoRuleCharacterKey() const { return Concat(known.playerId, ':', known.classId); }
  AutoFarmServerRule ForServer(const AutoFarmRuleDraft& draft) const;
  GameSession& Session() const;

  void QueueAutoRuleJob(Job job, bool first = false);
  Task<> PumpAutoRules();
  Task<> RunAutoRuleJob(Job job);
  Task<> SendAutoRuleCommand(std::string command);
  Task<bool> AwaitAutoRule(std::function<bool()> done);
  // Sends a command. Returns whether a page for the skill has followed.
  Task<bool> Converse(std::int32_t skill, std::string command);
  Task<bool> ReadAutoRule(std::int32_t skill);
  void AfterAutoRuleRead(std::int32_t skill);
  Task<> EnsureAutoRuleEnabled(std::int32_t skill);
  Task<> WriteAutoRule(Job job);
  void EndWrite(const Job& job);
  Task<> ResetAutoRule(std::int32_t skill);
  Task<> SwitchOn(std::int32_t skill);
  Task<> SwitchOff(std::int32_t skill);

  ClientState& client;
  const FilePath dataFolder;
  std::optional<AutoFarmStore> store;
  Known known;
  BoardText board;
  std::deque<Job> jobs;
  std::optional<Job> running;
  std::int32_t saving = 0;
  int pagesRead = 0;
  bool rejected = false;
  double lastSend = -INFINITY;
};

}  // namespace orvessa
