#pragma once

#include "controls/control_context.h"
#include "objects/cinema/cinema_playback.h"
#include "session/drain/packet_chain.h"

namespace orvessa {

class HostConfiguration;

// While the player is near the town's screen, asks the server every second what it shows, and shows that. A tap on the
// screen speaks to it.
class Cinema final : public MainTasks {
 public:
  Cinema(const ControlContext& context, const HostConfiguration& host) : c(context), host(host) {}
  ~Cinema() { StopTasks(); }

  // True only for what the screen shall show; other packets it merely looks at.
  bool ApplyCinemaPacket(const WorldPacket& packet);
  void UpdateCinema();
  bool TryTap(Vec2 pixels);
  void SuspendCinema();
  // Also forgets which object the screen is.
  void ResetCinema();

  const DunmarCinemaPlayback* Playback() const { return playback ? &*playback : nullptr; }

 private:
  // The first request makes the screen the target; when that is confirmed, a second one speaks to it.
  struct Selection {
    int objectId;
    double until;
    std::int64_t failures;
  };

  bool CinemaNearby() const;
  Task<> PollCinema();
  void OpenCinema();
  void FollowSelection();
  void Select();
  void Play();

  const ControlContext c;
  const HostConfiguration& host;
  MainCinemaState state;
  std::optional<DunmarCinemaPlayback> playback;
  std::optional<Selection> selection;
  bool polling = false;
  double nextSync = 0, retryAt = 0;
};

}  // namespace orvessa
