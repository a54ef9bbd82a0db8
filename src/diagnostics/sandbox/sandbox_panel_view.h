#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/shell/interface_document.h"
#include "world/sky/world_environment.h"

namespace orvessa {

class GameCamera;
class PerformanceReport;
class SandboxScenarios;

// A developer's panel over the world: figures of the running game, buttons for its weather, sea, date and sky, and a
// command line. It is opened from the menu, and only in the sandbox.
class SandboxPanelView {
 public:
  struct Hooks {
    std::function<std::string()> streaming;
    // Returns the answer to a command. Throws if the line is wrong.
    std::function<std::string(std::string_view line)> runCommand;
  };

  SandboxPanelView(Engine& engine, InterfaceDocument& document, WorldEnvironment& around, GameCamera& camera,
                   PerformanceReport& report, SandboxScenarios& scenarios, Hooks hooks);
  ~SandboxPanelView() { Close(); }

  // Call once a frame. The panel is hidden while `active` is false.
  void Update(bool active);
  void Toggle() { card ? Close() : Open(); }
  // Call when the player has left the sandbox: restores the normal weather, sea and sky.
  void Leave();

 private:
  // A button that is highlighted while a state applies.
  struct Choice {
    Ref<Element> button;
    std::function<bool()> chosen;
  };

  void Open();
  void Close();
  void Refresh();
  std::string DescribeMetrics() const;
  std::string DescribeWorld() const;

  Ref<Element> AddRow(std::string_view title);
  void AddAction(ToolkitUI::Parent row, std::string_view title, std::function<void()> act,
                 std::function<bool()> chosen = {}, std::string_view name = {});
  // Adds buttons that set a field. Returns their row.
  template <class V>
  Ref<Element> AddValues(const char* title, std::string_view name, V& field,
                         const std::vector<std::pair<const char*, V>>& values);
  void AddSkyRows();
  void ResetSkyBodies();
  void AddScenarios();
  void AddCommandLine();

  Engine& engine;
  InterfaceDocument& document;
  WorldEnvironment& around;
  GameCamera& camera;
  PerformanceReport& report;
  SandboxScenarios& scenarios;
  const Hooks hooks;

  Ref<Element> card, body;
  Ref<Label> metrics, world, answer;
  std::vector<Choice> choices;
};

// Shows at the upper edge that a report is being recorded, with a button to stop.
class PerformanceReportBadge {
 public:
  PerformanceReportBadge(Engine& engine, InterfaceDocument& document, PerformanceReport& report)
      : engine(engine), document(document), report(report) {}

  // Once a frame.
  void Update(bool active);

 private:
  void Build();

  Engine& engine;
  InterfaceDocument& document;
  PerformanceReport& report;
  Ref<Element> badge;
};

}  // namespace orvessa
