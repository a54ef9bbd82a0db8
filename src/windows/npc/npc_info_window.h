#pragma once

#include <cmath>
#include <map>

#include "state/messages/npc_info_page.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class NpcDialogue;

// The server's information about one monster, in sections. A section is requested when it is chosen, and kept until
// another monster is shown.
class NpcInfoWindow final : public GameWindow {
 public:
  static constexpr double NpcInfoRequestInterval = 0.6, AnswerSeconds = 5;

  using GameWindow::GameWindow;

  // Opens the window, and requests the overview unless it is known. `origin` is the player's position.
  void ShowNpcInfo(const WorldEntity& entity, WorldPosition origin);
  // Returns whether the page was meant for this window.
  bool ApplyNpcInfo(const NpcDialogue& dialogue);

 private:
  struct View {
    std::vector<NpcInfoRow> rows;
    int page = 0, pages = 1;
    bool refreshable = false;
  };

  void Observe() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return {}; }
  bool Busy() const override { return request.Pending(); }
  void Key(ViewKey& key) const override { key.Add(revision, section, request.Pending()); }
  void Build(const ToolkitWindow& window) override;

  void BuildActions(ToolkitUI::Parent list, const View& view);
  void TakeObject(std::int32_t id);
  void SelectNpcInfoSection(NpcInfoSection chosen);
  bool NpcInfoRequestAllowed() const {
    return Online() && objectId > 0 && !request.Pending() && Now() - request.sentAt >= NpcInfoRequestInterval;
  }
  Task<> RequestNpcInfoPage(int page);
  Task<> Ask(AsyncAction send);

  std::int32_t objectId = 0;
  std::string name, summary;
  NpcInfoSection section = NpcInfoSection::Stats;
  std::map<NpcInfoSection, View> views;
  Outstanding<bool> request{.seconds = AnswerSeconds, .sentAt = -INFINITY};
  bool sectionWanted = false;  // the section was chosen while no request could be sent
  std::int64_t revision = 0;
};

}  // namespace orvessa
