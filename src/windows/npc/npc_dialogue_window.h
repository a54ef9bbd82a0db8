#pragma once

#include <cmath>

#include "state/messages/npc_dialogue.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class NpcInfoWindow;

// Shows the page that the server has sent last, with its links, buttons and inputs.
class NpcDialogueWindow final : public GameWindow {
 public:
  static constexpr double DialogueReplySeconds = 5, SilentAutoFarmSeconds = 4;

  NpcDialogueWindow(WindowSlot& slot, NpcInfoWindow& npcInfo) : GameWindow(slot), npcInfo(npcInfo) {}

  // Null while the window is not open.
  const Snapshot<NpcDialogue>& Dialogue() const { return dialogue; }
  // Hides the page that answers a command of the auto-hunt.
  void ExpectSilentAutoFarmReply() { silentAutoFarmUntil = Now() + SilentAutoFarmSeconds; }

  // Services that examine a chosen action before it is sent. `command` is empty for a link to a page. If one returns
  // true, it has handled the action, and nothing is sent.
  std::vector<std::function<bool(const NpcDialogue& page, std::string_view command)>> commandTakers;
  Event<> SendFailed;

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Teleported() override;
  void Close() override { Leaving(); }
  void Leaving() override;
  void Reset() override { silentAutoFarmUntil = dialogueActionAt = -INFINITY; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override { key.Add(dialogue); }
  void Build(const ToolkitWindow& window) override;

  std::string DialogueTitle() const;
  Task<> SubmitDialogue(const Snapshot<NpcDialogue>& page, const DialogueRow& row);
  Task<> SubmitNpcServiceDialogue(Snapshot<NpcDialogue> page, const DialogueRow* row);

  NpcInfoWindow& npcInfo;
  Snapshot<NpcDialogue> dialogue;
  DialogueInputs inputs;
  bool unseen = false;  // the page has not been built yet
  double dialogueActionAt = -INFINITY, silentAutoFarmUntil = -INFINITY;
};

}  // namespace orvessa
