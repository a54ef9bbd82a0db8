#pragma once

#include "data/labels/game_window_labels.h"
#include "hud/hud_context.h"

namespace orvessa {

// Dialog for the server's questions and, after death, for the choice of a restart point.
class WorldActionsPanel final : public MainTasks {
 public:
  static constexpr double RestartSeconds = 10;

  explicit WorldActionsPanel(const HudContext& context) : c(context) {}
  ~WorldActionsPanel() { StopTasks(); }

  // Once a frame.
  void Observe();
  // Call after the stores have processed the packet.
  void Packet(ByteSpan packet);
  void Reset();

  bool IsOpen() const { return c.Entered() && (Dead() || Lifecycle().Confirmation()); }
  // If this throws, Draw shows the dialog instead.
  void BuildToolkit(ToolkitUI::Parent modal);
  // From OnGui; `safe` is in the units of the GUI.
  void Draw(const Rect& safe);

 private:
  struct RestartPoint {
    int type;  // its number on the wire
    std::string title;
  };

  WorldState& World() const { return c.client.stores.world; }
  WorldLifecycle& Lifecycle() const { return World().lifecycle; }
  bool Dead() const { return c.Player() && c.Player()->dead; }
  const DeathOptions* OwnDeath() const { return Dead() ? Lifecycle().Deaths().Find(World().PlayerId()) : nullptr; }
  std::vector<RestartPoint> AllowedPoints() const;
  std::string TextOf(const ServerConfirmation& question) { return messages.System(question.message, &World()).text; }

  void BuildQuestion(const ToolkitWindow& window, const Snapshot<ServerConfirmation>& question);
  void BuildRestartPoints(const ToolkitWindow& window);
  void DrawQuestion(const Rect& panel, const Snapshot<ServerConfirmation>& question);
  void DrawRestartPoints(const Rect& panel);
  void FollowDrag(const Rect& area);

  Task<> Restart(int type);
  Task<> Answer(Snapshot<ServerConfirmation> question, bool accept);
  // Returns false, with the reason in `notice`, when the request was not sent.
  Task<bool> Send(AsyncAction request);
  void EndWait(std::string why);

  const HudContext& c;
  GameWindowLabels messages;

  Snapshot<ServerConfirmation> shown;
  double confirmationAt = 0;
  bool answering = false;
  std::optional<DeathOptions> shownDeath;
  std::optional<double> awaitingSince;  // time at which a restart was requested
  std::string notice;

  bool fallsBack = false;
  Vec2 scroll{};
};

}  // namespace orvessa
