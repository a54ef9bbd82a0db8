#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "state/world/door.h"
#include "state/world/world_position.h"

namespace orvessa {

// The state of the town's video screen. The server sends it inside a comment of an NPC page.
struct CinemaFrame {
  static constexpr std::string_view Prefix = "<html><body><!--DUNMARTV/1\n", Suffix = "--></body></html>";

  std::string session;     // a GUID
  std::string track, url;  // empty when it has stopped
  std::string status;      // "playing", "paused" or "stopped"
  std::int64_t revision = 0, positionMs = 0, durationMs = 0;
  std::int32_t volume = 0;  // 0 to 1000

  // Cheap, and never throws.
  static bool HasControlMarker(ByteSpan packet);
  // Returns nothing without the marker. Throws DataError when the marker is there and anything else is wrong.
  static std::optional<CinemaFrame> TryRead(ByteSpan packet);
  // The screen plays from the deployment's own web host only, over HTTPS.
  static bool AllowedUrl(std::string_view text);

  bool Playing() const { return status == "playing"; }
  bool Stopped() const { return status == "stopped"; }
};

// The newest frame and the screen's object. Main thread only.
class CinemaStore {
 public:
  static constexpr std::int32_t PermanentId = 22220910;
  static constexpr WorldPosition ScreenPosition{82564, 147460, -3312}, InteractionPosition{82546, 147479, -3299};
  static constexpr double InteractionRange = 1800, FreshSeconds = 5;

  static bool InRange(WorldPosition point, WorldPosition centre, double radius);
  // Asks the server for the current frame.
  static Bytes SyncRequest();

  void ObserveStatic(const DoorPacket& packet);
  void Removed(std::int32_t id);
  // Returns false for a frame that has waited too long or is older than the current one.
  bool Accept(CinemaFrame next, double now, double packetAge);
  void ClearPlayback() { frame.reset(); }
  void Reset() { *this = {}; }

  std::int32_t ObjectId() const { return objectId; }  // 0 unless the screen is known and can be targeted
  const std::optional<CinemaFrame>& Frame() const { return frame; }
  bool CanInteract(WorldPosition point) const;
  bool Fresh(double now) const;
  double PositionSeconds(double now) const;

 private:
  std::int32_t objectId = 0;
  std::optional<CinemaFrame> frame;
  double receivedAt = 0;
};

}  // namespace orvessa
