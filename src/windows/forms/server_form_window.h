#pragma once

#include <map>

#include "state/messages/tavrin_ui_protocol.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Shows the form that the server has sent last. Every action of the player is sent as a command, which the server
// answers with the updated form.
class ServerFormWindow final : public GameWindow {
 public:
  static constexpr double TavrinReplySeconds = 6, TavrinSliderDelaySeconds = 0.45;

  using GameWindow::GameWindow;

  // The last form, which is kept when the window closes. May be null.
  Snapshot<TavrinForm> ServerForm() const { return form; }

 private:
  friend class FormView;
  // Keeps the form of the node alive, since controls may outlive it for a moment.
  using NodeRef = std::shared_ptr<TavrinNode>;
  struct SliderSend {
    NodeRef node;
    std::int32_t number;
    double due;
  };

  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Close() override { Leaving(); }
  void Leaving() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override { return deadline.has_value(); }
  void Key(ViewKey& key) const override { key.Add(form, Busy(), notice, confirm.has_value(), revision); }
  void Build(const ToolkitWindow& window) override;

  bool IsShown() const { return slot.Window() == GameWindowKind::ServerForm; }
  void Accept(TavrinForm next);
  void TavrinAct(const TavrinAction& action);
  // Sends what the player has chosen, after the sliders that he has moved before.
  void SendTavrin(std::string_view command, std::string_view value = {}, bool close = false);
  void SendCommand(std::string_view command, std::string_view value, bool close = false);
  Task<> RunTavrin(std::string command);
  void MoveSlider(const NodeRef& node, std::int32_t number);
  // Sends the sliders that are due by this time.
  void SendSliders(double due);

  std::shared_ptr<TavrinForm> form;
  double receivedAt = 0;
  std::optional<double> deadline;  // for the answer to the command that was sent
  std::string notice;
  TavrinUiProtocol::Inputs inputs;
  std::optional<TavrinAction> confirm;  // the action whose question is shown
  bool askedAtRight = false;            // the question came from the right, so its answers are placed at the left
  std::map<std::string, SliderSend> sliderSends;  // by the key of the node
  bool resetScroll = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
