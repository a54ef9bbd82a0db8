/*
 * Connects the small crest cache and the large emblems to the packets, nameplates and siege lists.
 * Before each use the cache is told the current session and world, so a lookup is made for the
 * account that is playing now.
 */
#include "client/wiring/crests.h"

#include "actors/actor_features.h"
#include "client/client_features.h"
#include "community/residences/residences_window.h"
#include "hud/others_hud.h"
#include "windows/game_windows.h"

namespace orvessa {

void WireCrests(ClientFeatures& f) {
  // The callbacks below copy this function, because the local one is gone when the wiring returns.
  const auto bind = [&f]() -> SmallCrestCache& {
    f.crests.Begin(f.client.session, f.client.selectedAccountWorld);
    return f.crests;
  };
  f.signIn.loginServerChanged = [&f] {
    f.crests.Begin({}, 0);
    f.actorFeatures->emblems.Forget();
  };
  f.packets.Set(PacketObserver::ResidenceEmblem, [&f, bind](const WorldPacket& packet) {
    // The small crests get the packet first; only what they do not accept goes on to the large
    // emblems.
    if (!bind().Accept(packet.bytes)) f.actorFeatures->emblems.Observe(packet.bytes);
  });
  f.othersHud->nameplates.hooks.crests = [&f, bind](const WorldEntity& player) {
    // The cache is bound and the clock read once per player, so both crests of a nameplate share
    // them.
    const auto crest = [&, &crests = bind(), now = f.client.clock.Now()](PledgeCrestKind kind, std::int32_t id) {
      return Ref<Texture>(crests.Get(kind, id, player.clanId, player.allyId, now));
    };
    return NameplateCrests{.ally = crest(PledgeCrestKind::Ally, player.allyCrestId),
                           .clan = crest(PledgeCrestKind::Clan, player.clanCrestId)};
  };
  f.windows->Get<ResidencesWindow>().crest = [&f, bind](bool ofAlliance, const SiegeClanEntry& clan) {
    return Ref<Texture>(bind().Get(ofAlliance ? PledgeCrestKind::Ally : PledgeCrestKind::Clan,
                                   ofAlliance ? clan.allyCrestId : clan.crestId, clan.clanId, clan.allyId,
                                   f.client.clock.Now()));
  };
}

}  // namespace orvessa
