#pragma once

#include <optional>
#include <string>

#include "session/client_state.h"
#include "state/outstanding.h"
#include "ui/toolkit/toolkit_ui.h"
#include "windows/frame/window_kind.h"
#include "windows/shared/view_key.h"

namespace orvessa {

class GameWindows;
class ItemViews;
class MessageTexts;

// What a feature of the windows gets. At most one window is open.
class WindowSlot {
 public:
  static constexpr double RequestSeconds = 5;

  WindowSlot(GameWindows& host, ClientState& client, ToolkitUI& toolkit, ItemViews& items, MessageTexts& messages)
      : client(client), toolkit(toolkit), items(items), messages(messages), host(host) {}

  GameWindowKind Window() const;
  bool Has(GameWindowKind kind) const;
  // For the player: the window's Open runs. Both do nothing for a kind that has no window, or a disabled one.
  void Open(GameWindowKind kind);
  // For a packet.
  void Show(GameWindowKind kind);
  void Close();
  // The one request of the open window. It is pending until Answered, a refusal, another window or 5 seconds; meanwhile
  // a second is dropped. Its failure becomes the notice.
  Task<> Run(AsyncAction request);
  // Ends the wait, if the last request was that window's.
  void Answered(GameWindowKind kind);
  bool Pending() const { return request.Pending(); }

  ClientState& client;
  ToolkitUI& toolkit;
  ItemViews& items;
  MessageTexts& messages;
  Outstanding<bool> request{RequestSeconds};
  std::string notice;

 private:
  GameWindows& host;
};

// A line of the window table. Its coroutines are stopped before Reset and before its end, so none goes on in another
// sign-in. window_order.h says who hears which hook when.
class WindowFeature : public MainTasks {
 public:
  explicit WindowFeature(WindowSlot& slot) : slot(slot) {}
  virtual ~WindowFeature() = default;

  // Whether the packet was its own.
  virtual bool Apply(const WorldPacket&) { return false; }
  virtual void ServerMessage(const MainSystemMessage&) {}
  virtual void Rejected() {}
  virtual void Teleported() {}
  virtual void Observe() {}  // every frame in the world, open or not
  virtual void Close() {}    // all hear it, while slot.Window() is still the old one
  virtual void Pause() {}
  virtual void Reset() {}
  virtual void HudKey(ViewKey&) const {}
  // `toolbar` may be none.
  virtual void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) {}

 protected:
  double Now() const { return slot.client.clock.Now(); }
  bool Online() const { return slot.client.Stage() == SessionStage::InWorld; }
  WorldStores& Stores() const { return slot.client.stores; }
  const InventorySkillsState& Bag() const { return Stores().inventorySkills; }
  // InvalidOperationError, fit for the player, outside the world.
  GameSession& Session() const;

  // Calls a sender with the session. Nothing when the bytes have left; else the text for the player.
  template <class Sender, class... A>
  Task<std::optional<std::string>> Send(Sender sender, const A&... arguments) {
    return FailureOf([this, sender, arguments...] { return sender(Session(), arguments...); });
  }
  Task<std::optional<std::string>> FailureOf(AsyncAction action);

  // For a look at somebody else's packet: one that cannot be read is left to its owner.
  template <class F>
  static void Watch(F read) {
    try {
      read();
    } catch (const DataError&) {
    }
  }

  WindowSlot& slot;
};

struct WindowFrame {
  std::string title;
  std::string sheet;  // a resource; may be empty
  std::string name, classes;
  float maxWidth = 860;
  float heightPercent = 90;  // 0: as high as its content
  bool footer = true;        // with the notice, and the spinner of Busy
};

class GameWindow : public WindowFeature {
 public:
  using WindowFeature::WindowFeature;

  virtual void Open() {}
  virtual void Leaving() {}                 // another window takes the slot
  virtual void Dismiss() { slot.Close(); }  // the cross
  // For a prompt that is added as a step: whether it is shown now in the place of that window.
  virtual bool StandsInFor(GameWindowKind) const { return false; }

  virtual WindowFrame Frame() const = 0;
  // The footer follows slot.notice and Busy without a rebuild. A notice of its own counts in the key.
  virtual std::string Notice() const { return slot.notice; }
  // The player goes on to another page or choice, and what the notice says is about the one before. Not while Busy.
  virtual void ForgetNotice() { slot.notice.clear(); }
  virtual bool Busy() const { return slot.Pending(); }
  // The notice when a request of slot.Run has had no answer.
  virtual std::string SilenceText() const;
  // All that Build shows, except slot.Pending(). What the player types stays out, or it would be rebuilt under his
  // hands.
  virtual void Key(ViewKey&) const = 0;
  virtual void Build(const ToolkitWindow&) = 0;
};

}  // namespace orvessa
