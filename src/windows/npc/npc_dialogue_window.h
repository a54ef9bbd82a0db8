#pragma once

#include <cmath>

#include "state/messages/npc_dialogue.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class NpcInfoWindow;

// The page that the server has sent last, with its links, buttons and inputs.
class NpcDialogueWindow final : public GameWindow {
 public:
  static constexpr double DialogueReplySeconds = 5, SilentAutoFarmSeconds = 4;

  NpcDialogueWindow(WindowSlot& slot, NpcInfoWindow& npcInfo) : GameWindow(slot), npcInfo(npcInfo) {}

  // Null while the window is not open.
  const Snapshot<NpcDialogue>& Dialogue() const { return dialogue; }
  // The name of what the player has tapped: it heads the page that answers, if nobody speaks that.
  void ExpectPage(std::string heading);
  // The page that answers a command of the auto-hunt is not shown.
  void ExpectSilentAutoFarmReply() { silentAutoFarmUntil = Now() + SilentAutoFarmSeconds; }

  // Services that look at a chosen action before it is sent: at its command, which is empty for a link to a page. One
  // that gives true has handled it, and nothing is sent.
  std::vector<std::function<bool(const NpcDialogue& page, std::string_view command)>> commandTakers;
  Event<> SendFailed;

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const MainSystemMessage& message) override;
  void Teleported() override;
  void Close() override { Leaving(); }
  void Leaving() override;
  void Reset() override { silentAutoFarmUntil = dialogueActionAt = headingUntil = -INFINITY; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override { key.Add(dialogue); }
  void Build(const ToolkitWindow& window) override;

  const WorldEntity* Speaker() const { return Stores().world.Find(dialogue->objectId); }
  std::string DialogueTitle() const;
  Task<> SubmitDialogue(const Snapshot<NpcDialogue>& page, const DialogueRow& row);
  Task<> SubmitNpcServiceDialogue(Snapshot<NpcDialogue> page, const DialogueRow* row);

  NpcInfoWindow& npcInfo;
  Snapshot<NpcDialogue> dialogue;
  std::string heading, expectedHeading;
  DialogueInputs inputs;
  bool unseen = false;  // the page has not been built yet
  double dialogueActionAt = -INFINITY, silentAutoFarmUntil = -INFINITY, headingUntil = -INFINITY;
};

}  // namespace orvessa
