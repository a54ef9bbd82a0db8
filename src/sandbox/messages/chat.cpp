#include "sandbox/packets/message_packets.h"
#include "sandbox/world/world.h"
#include "state/opcodes.h"

namespace orvessa::sandbox {
namespace {

class Chat final : public Feature {
 public:
  explicit Chat(World& world) : Feature(world) {
    world.On(ClientOpcode::Hello, [](Request) {});
    world.On(ClientOpcode::Say, [this](Request r) { Say(r); });
  }

 private:
  void Say(Request r) {
    MainChatMessage line{.objectId = r.player.Id(), .name = r.player.body.name, .playerSpeaker = true};
    line.text = r.fields.S(MainChatRequests::MaximumTextLength);
    line.channel = r.fields.Count(ChatChannel::World);
    if (line.channel != ChatChannel::Whisper) return world.TellAll(packets::Chat(line));
    r.fields.Skip(1);
    const std::string recipient = r.fields.S(MainChatRequests::MaximumRecipientLength);
    if (const Actor* listener = world.FindPlayer(recipient)) listener->Tell(packets::Chat(line));
    line.name = "->" + recipient;
    r.player.Tell(packets::Chat(line));
  }
};

}  // namespace

void AddChat(World& world) { world.Add<Chat>(); }

}  // namespace orvessa::sandbox
