#pragma once

#include "state/friends/name_lists.h"
#include "state/friends/social_store.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class ChatWindow;
class SocialRecords;

enum class FriendOperation { None, Invite, Accept, Decline, Remove };

// Friends, the block list and the contacts; and a talk with one friend. An operation about friendship is sent once, and
// ends with a packet, a message of the server or a time-out. All other operations just request the list again.
class FriendsWindow final : public GameWindow {
 public:
  FriendsWindow(WindowSlot& slot, SocialRecords& records, ChatWindow& chat);

  Task<> InviteFriend(std::string name);
  // Errors carry a message for the player.
  Task<> SetBlocked(std::string name, bool blocked);

  // Handles the packets about the lists and messages from friends. It has no place in the packet chain: the duel window
  // passes on the packets that are not about duels.
  bool TakePacket(const WorldPacket& packet);

  const BlockListStore& BlockList() const { return blockList; }
  const ContactsStore& Contacts() const { return contacts; }

 private:
  enum class Tab { Friends, Blocked, Contacts };
  struct AddRow {
    std::string name, placeholder, button;
    std::string& text;
    int maxLength;
    std::function<bool()> allowed;
    AsyncAction add;
  };
  struct NameRow {
    std::string name, detail;
    bool online = false;
  };

  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Leaving() override { ResetView(); }
  void Close() override { ResetView(); }
  void Dismiss() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  const SocialStore& Social() const { return Stores().social; }
  const Friend* FindFriend(std::string_view name) const;

  // ---- Friendship
  Task<> AnswerFriend(std::string inviter, bool accepted);
  Task<> RemoveFriend(std::string name);
  bool Start(FriendOperation next, std::string name);
  void Finish(std::string text);
  void FriendshipAnswered();
  void SocialPacket(ByteSpan packet);
  void ObserveAnswer(const SystemMessage& message);

  // ---- The lists
  Task<> RequestTab();
  void SelectTab(Tab next);
  Task<> SetBlockAll(bool blocked);
  Task<> AddContact(std::string name);
  Task<> DeleteContact(std::string name);
  bool ContactsUnanswered() const;
  // Starts the time during which a message of the server may be the answer to a request.
  void ExpectReply();

  // ---- The talk
  void OpenTalk(std::string name);
  Task<> SendTalk();
  Task<> SendFriendMessage(std::string recipient, std::string message);
  void MessageReceived(const FriendMessage& message);

  void Say(std::string text);
  void ResetView();
  // Runs the action. A failure becomes the notice.
  Task<> Run(AsyncAction action);

  void BuildFriends(ToolkitUI::Parent list);
  void BuildFriend(ToolkitUI::Parent list, const Friend& entry);
  void BuildBlocked(ToolkitUI::Parent list);
  void BuildContacts(ToolkitUI::Parent list);
  void BuildTalk(ToolkitUI::Parent body);
  void BuildAddRow(ToolkitUI::Parent list, AddRow row);
  Ref<Element> BuildRow(ToolkitUI::Parent list, const NameRow& row);  // returns the box for its buttons
  static std::string FriendDetail(const Friend& entry);

  SocialRecords& records;
  ChatWindow& chat;
  BlockListStore blockList;
  ContactsStore contacts;

  Outstanding<FriendOperation> operation;
  std::string target;
  bool sending = false;
  double explainedUntil = 0;  // until then a message of the server may explain a refused invitation

  Tab tab = Tab::Friends;
  std::string partner;   // with a partner, the conversation replaces the tabs
  std::string talkText;  // the message to the partner
  bool asked = false;    // somebody offers friendship, which is shown instead of the conversation
  std::string friendName, blockName, contactName;
  std::string removing;  // the friend whose removal is being confirmed
  bool blockRequested = false;
  std::optional<double> contactsRequestedAt;
  double replyUntil = 0;

  std::string notice;
  std::optional<SystemMessage> serverMessage;  // shown instead of the notice
  std::int64_t changes = 0;                    // number of changes of the view
  Subscription received;
};

}  // namespace orvessa
