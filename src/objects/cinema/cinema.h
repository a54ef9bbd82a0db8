#pragma once

#include "controls/control_context.h"
#include "objects/cinema/cinema_playback.h"
#include "session/drain/packet_chain.h"

namespace orvessa {

class HostConfiguration;

// Shows the server's broadcast on the town's screen while the player is near, and asks the server for it every second.
// A tap on the screen talks to it.
class Cinema final : public MainTasks {
 public:
  Cinema(const ControlContext& context, const HostConfiguration& host) : c(context), host(host) {}
  ~Cinema() { StopTasks(); }

  // Returns true only for packets of the broadcast; others are merely observed.
  bool ApplyCinemaPacket(const WorldPacket& packet);
  void UpdateCinema();
  bool TryTap(Vec2 pixels);
  void SuspendCinema();
  // Suspends the cinema, and also forgets which object the screen is.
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
  CinemaStore store;
  std::optional<DunmarCinemaPlayback> playback;
  std::optional<Selection> selection;
  bool polling = false;
  double nextSync = 0, retryAt = 0;
};

}  // namespace orvessa
