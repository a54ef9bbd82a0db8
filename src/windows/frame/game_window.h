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

// Gives the window features access to the one window slot. At most one window is open.
class WindowSlot {
 public:
  static constexpr double RequestSeconds = 5;

  WindowSlot(GameWindows& host, ClientState& client, ToolkitUI& toolkit, ItemViews& items, MessageTexts& messages)
      : client(client), toolkit(toolkit), items(items), messages(messages), host(host) {}

  GameWindowKind Window() const;
  bool Has(GameWindowKind kind) const;
  // Whether the window is open, perhaps behind a question.
  bool IsOpen(GameWindowKind kind) const;
  // Opens the window for the player, and runs its Open. Show and Open do nothing for a kind without a window, or with a
  // disabled one.
  void Open(GameWindowKind kind);
  // Shows the window for a packet, without running its Open.
  void Show(GameWindowKind kind);
  // Shows the window for a question of another player. The one that it replaces stays as it is, and is back when the
  // window closes.
  void ShowQuestion(GameWindowKind kind);
  void Close();
  // Closes the window if it is open or waits behind a question.
  void Close(GameWindowKind kind);
  // Runs the only request of the open window. It is pending until Answered, a refusal, another window or 5 seconds;
  // meanwhile a second request is dropped. A failure becomes the notice.
  Task<> Run(AsyncAction request);
  // Ends the wait, if the last request was made by that window.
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

// An entry of the window table. Its coroutines are stopped before Reset and before its destruction, so none continues
// in another sign-in. window_order.h defines the order in which the features receive each hook.
class WindowFeature : public MainTasks {
 public:
  explicit WindowFeature(WindowSlot& slot) : slot(slot) {}
  virtual ~WindowFeature() = default;

  // Returns true if the feature has handled the packet.
  virtual bool Apply(const WorldPacket&) { return false; }
  virtual void ServerMessage(const SystemMessage&) {}
  virtual void Rejected() {}
  virtual void Teleported() {}
  virtual void Observe() {}  // called in every frame in the world, open or not
  virtual void Close() {}    // called for all features, while slot.Window() is still the old window
  virtual void Pause() {}
  virtual void Reset() {}  // called when the connection has ended
  virtual void HudKey(ViewKey&) const {}
  // `toolbar` may be null.
  virtual void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) {}

 protected:
  double Now() const { return slot.client.clock.Now(); }
  bool Online() const { return slot.client.Stage() == SessionStage::InWorld; }
  WorldStores& Stores() const { return slot.client.stores; }
  const InventorySkillsStore& Bag() const { return Stores().inventorySkills; }
  // Throws InvalidOperationError with a text for the player when outside the world.
  GameSession& Session() const;

  // Calls a sender with the session. Returns why the request could not be sent, as a text for the player; nullopt if it
  // was sent.
  template <class Sender, class... A>
    requires std::invocable<Sender, GameSession&, const A&...>
  Task<std::optional<std::string>> FailureOf(Sender sender, const A&... arguments) {
    return FailureOf([this, sender, arguments...] { return sender(Session(), arguments...); });
  }
  Task<std::optional<std::string>> FailureOf(AsyncAction action);
  // Does the same for a request whose failure needs no answer.
  template <class Sender, class... A>
  Task<> Send(Sender sender, A... arguments) {
    co_await FailureOf(sender, arguments...);
  }

  // For reading a packet that belongs to another feature: errors in it are left to that feature.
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
  std::string sheet;  // path of a resource; may be empty
  std::string name, classes;
  float maxWidth = 860;
  float heightPercent = 90;  // 0: as high as the content
  bool footer = true;        // shows the notice, and a spinner while Busy
};

class GameWindow : public WindowFeature {
 public:
  using WindowFeature::WindowFeature;

  virtual void Open() {}
  virtual void Leaving() {}                 // another window is about to take the slot
  virtual void Dismiss() { slot.Close(); }  // the cross was pressed
  // For a prompt that is added as a step: whether it is now shown instead of that window.
  virtual bool StandsInFor(GameWindowKind) const { return false; }

  virtual WindowFrame Frame() const = 0;
  // The footer follows slot.notice and Busy without a rebuild. An override with another source must add it to the key.
  virtual std::string Notice() const { return slot.notice; }
  virtual bool Busy() const { return slot.Pending(); }
  // Called when a request of slot.Run was not answered in time. Sets the notice.
  virtual void Unanswered();
  // Adds everything that Build shows, except slot.Pending(). Text that the player types is left out, or the window
  // would be rebuilt while he types.
  virtual void Key(ViewKey&) const = 0;
  virtual void Build(const ToolkitWindow&) = 0;
};

}  // namespace orvessa
