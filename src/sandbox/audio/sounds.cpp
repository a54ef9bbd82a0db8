#include "sandbox/packets/message_packets.h"
#include "sandbox/world/world.h"
#include "state/messages/message_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int SunriseMinute = 6 * 60;  // the sun sets at midnight

Bytes Announcement(bool night) { return {Byte(night ? MessageOpcode::Sunset : MessageOpcode::Sunrise)}; }

// Announces day and night. Commands: "sunrise" and "sunset" do so at once; "sound NAME [ACTOR]" plays a sound,
// optionally at an actor, and "music NAME" a tune.
class Sounds final : public Feature {
 public:
  explicit Sounds(World& world) : Feature(world) {
    world.OnCommand("sunrise", [&world](const Command&) { world.TellAll(Announcement(false)); });
    world.OnCommand("sunset", [&world](const Command&) { world.TellAll(Announcement(true)); });
    world.OnCommand("music", [](const Command& c) {
      c.player.Tell(packets::PlaySound({.type = PlaySound::MusicType, .name = std::string(c.Word(0))}));
    });
    world.OnCommand("sound", [&world](const Command& c) {
      const bool bound = c.words.size() > 1;
      const WorldEntity& at = bound ? world.Named(c.Rest(1), c.player).body : c.player.body;
      c.player.Tell(packets::PlaySound(
          {.name = std::string(c.Word(0)), .bindToObject = bound, .objectId = at.objectId, .position = at.position}));
    });
  }

 private:
  bool IsNight() const { return world.GameMinute() < SunriseMinute; }
  void Populate() override { night = IsNight(); }
  void Entered(Actor& player) override { player.Tell(Announcement(night)); }

  void Tick() override {
    if (night != IsNight()) world.TellAll(Announcement(night = !night));
  }

  bool night = false;
};

}  // namespace

void AddSounds(World& world) { world.Add<Sounds>(); }

}  // namespace orvessa::sandbox
