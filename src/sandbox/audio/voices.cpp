/*
 * Links players in the world to the voice server and steers their terms. A "voice" command changes
 * the stored terms, starts the server if needed, admits the player and sends him a page with his
 * id, key and terms. Each tick then passes on where every bound player stands and who is his
 * parrot. The server runs whenever `bound` is not empty, and Tick and Leaving rely on that when
 * they use it unchecked.
 */
#include "sandbox/audio/voices.h"

#include <algorithm>

#include "sandbox/packets/message_packets.h"

namespace orvessa::sandbox {
namespace {

// The server sends the radius as a byte of tens, so the largest radius must stay at or below 2550.
constexpr int VolumeStep = 10, RadiusStep = 100, SmallestRadius = 100, LargestRadius = 2500;
constexpr std::pair<std::string_view, int> Toggles[] = {{"toggle_party", VoiceServer::Party},
                                                        {"toggle_clan", VoiceServer::Clan},
                                                        {"toggle_near", VoiceServer::Nearby},
                                                        {"toggle_alliance", VoiceServer::Alliance}};

// Works on a copy and throws on an unknown action, so the caller's terms stay as they were.
// "native_sync" changes nothing and merely has the binding sent anew.
VoiceServer::Terms Changed(VoiceServer::Terms terms, std::string_view action) {
  const int direction = action.ends_with("_up") ? 1 : -1;
  const auto toggle = std::ranges::find(Toggles, action, &std::pair<std::string_view, int>::first);
  // With Party and Nearby (5), "toggle_near" leaves 1. "toggle_party" then finds its own route
  // alone and flips nothing.
  if (toggle != std::end(Toggles))
    terms.routes ^= terms.routes == toggle->second ? 0 : toggle->second;  // the last route cannot be switched off
  else if (action == "tx_on" || action == "tx_off")
    terms.transmit = action == "tx_on";
  else if (action == "listen_on" || action == "listen_off")
    terms.listen = action == "listen_on";
  else if (action == "volume_up" || action == "volume_down")
    terms.volume = std::clamp(terms.volume + direction * VolumeStep, 0, 100);
  else if (action == "radius_up" || action == "radius_down")
    terms.radius = std::clamp(terms.radius + direction * RadiusStep, SmallestRadius, LargestRadius);
  else if (action != "native_sync")
    throw ArgumentError("No such voice command");
  return terms;
}

}  // namespace

Voices::Voices(World& world) : Feature(world) {
  world.OnBypass("voice", [this](const Command& c) { Answer(c.player, c.Word(0)); });
}

void Voices::Answer(Actor& player, std::string_view action) {
  VoiceServer::Terms& own = terms[player.Id()];
  own = Changed(own, action);
  if (!server) server.emplace();
  bound.insert(player.Id());
  const Hash256 ticket = server->Admit(player.Id(), own);
  // Must follow Admit, since the server throws when asked to place someone it does not know.
  Place(player);
  player.Tell(packets::NpcPage(0, Concat("<html><!--QUORREL_VOICE_V3|", player.Id(), '|', Hex(ticket), '|', own.routes,
                                         "|0|", int(own.transmit), '|', int(own.listen), "--></html>")));
}

void Voices::Place(const Actor& player) {
  const auto distance = [&](const Actor& other) { return SquaredDistance(other.body.position, player.body.position); };
  const Actor* parrot = nullptr;
  for (const auto& [id, other] : world.Actors()) {
    // Candidates are actors that are neither NPCs nor have a `tell`. At equal distance the first
    // one met stays; with no candidate the id is 0 and nobody repeats.
    if (!other.body.isNpc && !other.tell && (!parrot || distance(other) < distance(*parrot))) parrot = &other;
  }
  server->Place(player.Id(), player.body.position, parrot ? parrot->Id() : 0);
}

void Voices::Tick() {
  for (const std::int32_t id : bound) {
    if (const Actor* player = world.Find(id)) Place(*player);
  }
}

void Voices::Leaving(Actor& player) {
  // The terms are kept for his return, but the server forgets his key and draws a new one next
  // time. When the last binding goes, the server goes too.
  if (bound.erase(player.Id()) > 0) server->Dismiss(player.Id());
  if (bound.empty()) server.reset();
}

void AddVoices(World& world) { world.Add<Voices>(); }

}  // namespace orvessa::sandbox
