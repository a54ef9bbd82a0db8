#pragma once

#include "data/labels/game_window_labels.h"
#include "hud/hud_context.h"

namespace orvessa {

// What the world asks of the player outside any window: the server's questions, and where to rise.
class WorldActionsPanel final : public MainTasks {
 public:
  static constexpr double RestartSeconds = 10;

  explicit WorldActionsPanel(const HudContext& context) : c(context) {}
  ~WorldActionsPanel() { StopTasks(); }

  // Once a frame.
  void Observe();
  // After the stores have had it.
  void Packet(ByteSpan packet);
  void Reset();

  bool IsOpen() const { return c.Entered() && (Dead() || Lifecycle().Confirmation()); }
  // When it throws, Draw stands in.
  void BuildToolkit(ToolkitUI::Parent modal);
  // From OnGui; `safe` is in the units of the GUI.
  void Draw(const Rect& safe);

 private:
  struct RestartPoint {
    int type;  // its number on the wire
    std::string title;
  };

  WorldState& World() const { return c.client.stores.world; }
  MainWorldLifecycle& Lifecycle() const { return World().lifecycle; }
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
  // False, with the reason as the notice, when the bytes have not left.
  Task<bool> Send(AsyncAction request);
  void EndWait(std::string why);

  const HudContext& c;
  GameWindowLabels messages;

  Snapshot<ServerConfirmation> shown;
  double confirmationAt = 0;
  bool answering = false;
  std::optional<DeathOptions> shownDeath;
  std::optional<double> awaitingSince;  // a restart has been asked for
  std::string notice;

  bool fallsBack = false;
  Vec2 scroll{};
};

}  // namespace orvessa
