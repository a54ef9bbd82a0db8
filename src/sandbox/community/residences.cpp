/*
 * Holds castles, clan halls and the sign-up lists for their sieges, and answers the players'
 * requests about them. Populate fills the two vectors and both maps; the handlers read and change
 * them in place and answer a change with the new list or date. A castle's id is its index in
 * castles plus one, while attackers and defenders are keyed by residence id, with castles and
 * halls in the same map.
 */
#include <algorithm>

#include "sandbox/community/clans.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"
#include "state/residences/residence_requests.h"

namespace orvessa::sandbox {
namespace {

using Opcode = ResidenceRequestOpcode;
using Entry = SiegeClanEntry;

// Day is in seconds, the others are residence ids. Castles have ids 1 to 9 and halls start at
// LanternHall, which Join relies on to tell them apart.
constexpr std::int32_t Day = 24 * 60 * 60, Dunmar = 1, Besieged = 6, LanternHall = 21;

Entry EntryOf(const OtherClan& clan, std::int32_t kind = Entry::OtherKind) {
  return {.clanId = clan.id, .kind = kind, .name = clan.name, .leader = clan.leader};
}

// The owners of the castles and halls, and the clans that will fight for them. Radan shows the castle of the town.
class Residences final : public Feature {
 public:
  explicit Residences(World& world) : Feature(world) {
    world.On(Opcode::AllCastles, [this](Request r) { r.player.Tell(packets::Castles(castles)); });
    world.On(Opcode::AllFortresses, [](Request r) { r.player.Tell(packets::Words(ResidenceOpcode::Fortresses, {0})); });
    world.On(Opcode::AllHalls, [this](Request r) { r.player.Tell(packets::ClanHalls(halls)); });
    world.On(Opcode::AttackerList, [this](Request r) { TellClans(r.player, r.fields.D(), false); });
    world.On(Opcode::DefenderList, [this](Request r) { TellClans(r.player, r.fields.D(), true); });
    world.On(Opcode::Join, [this](Request r) { Join(r); });
    world.On(Opcode::ConfirmDefender, [this](Request r) {
      const std::int32_t castle = r.fields.D(), clan = r.fields.D();
      SiegeClanList& list = defenders[castle];
      const auto found = std::ranges::find(list, clan, &Entry::clanId);
      // The third field is read only when the clan is on the list: nonzero approves it, zero
      // strikes it off. For an unknown clan nothing changes and the list is sent as it was.
      if (found != list.end() && r.fields.D() != 0) {
        found->kind = Entry::ApprovedKind;
      } else if (found != list.end()) {
        list.erase(found);
      }
      TellClans(r.player, castle, true);
    });
    world.On(Opcode::SetSiegeTime, [this](Request r) {
      const std::int32_t castle = r.fields.D();
      castles.at(castle - 1).siegeDate = r.fields.D();
      TellInfo(r.player, castle);
    });
    world.On(Opcode::HeroWords, [](Request) {});
    world.OnBypass("residences", [this](const Command& c) { TellInfo(c.player, Dunmar); });
    world.OnBypass("siege", [this](const Command& c) { TellInfo(c.player, Dunmar); });
  }

 private:
  void Populate() override {
    // Cuts the time down to the full hour and adds three days: at 14:25 this gives 14:00 three
    // days later. Each castle adds id % 4 days to it, so castle 3 gets three more days and a tax
    // of 15 percent, and castle 4 gets none of either.
    const std::int32_t now = std::int32_t(ToUnix(world.Utc())), first = now - now % 3600 + 3 * Day;
    for (int id = 1; id <= 9; ++id)
      castles.push_back({.id = id, .taxPercent = 5 * (id % 4), .siegeDate = first + id % 4 * Day});
    castles[0].ownerClan = FindClan(HuntersClan)->name;
    castles[2].ownerClan = FindClan(RowersClan)->name;
    castles[Besieged - 1].inProgress = true;
    // The siege in progress is dated to the start of the current hour, so its date does not lie in
    // the future.
    castles[Besieged - 1].siegeDate = now - now % 3600;
    halls = {{LanternHall, ResidenceHallInfo::Siege, FindClan(TarClan)->name, FindClan(TarClan)->leader},
             {22, ResidenceHallInfo::Auction, "", ""},
             {27, ResidenceHallInfo::Auction, FindClan(RowersClan)->name, FindClan(RowersClan)->leader},
             {35, ResidenceHallInfo::Other, "", ""}};
    attackers = {{Dunmar, {EntryOf(*FindClan(RowersClan))}},
                 {Besieged, {EntryOf(*FindClan(TarClan))}},
                 {LanternHall, {EntryOf(*FindClan(MinersClan))}}};
    defenders = {
        {Dunmar,
         {EntryOf(*FindClan(HuntersClan), Entry::OwnerKind), EntryOf(*FindClan(MinersClan), Entry::PendingKind)}}};
  }

  // For an id without a list, operator[] adds an empty one, which is then the answer. This is why
  // the method cannot be const, unlike TellInfo.
  void TellClans(const Actor& player, std::int32_t id, bool defending) {
    player.Tell(packets::SiegeClans(id, defending, (defending ? defenders : attackers)[id]));
  }

  void TellInfo(const Actor& player, std::int32_t id) const {
    const ResidenceCastleInfo& castle = castles.at(id - 1);
    // A castle stores only the name of its owner, so the id and the leader are looked up by it. If
    // no clan is found, they are sent as 0 and empty.
    const OtherClan* owner = FindClan(castle.ownerClan);
    player.Tell(packets::SiegeInfo({.residenceId = id,
                                    .ownerClanId = owner ? owner->id : 0,
                                    .ownerClan = castle.ownerClan,
                                    .ownerLeaderName = owner ? owner->leader : "",
                                    .siegeDate = castle.siegeDate}));
  }

  void Join(Request r) {
    const std::int32_t id = r.fields.D();
    const bool attacking = r.fields.D() != 0, joining = r.fields.D() != 0;
    Clans& own = world.Get<Clans>();
    // Comes before the first access to a list, so a refused request changes nothing.
    if (!own.Allows(r.player, ClanPrivilege::Siege)) return r.Refuse();
    SiegeClanList& list = (attacking ? attackers : defenders)[id];
    // Serves both cases: leaving needs no more than this, and signing up twice for the same side
    // still leaves one entry.
    std::erase_if(list, [](const Entry& entry) { return entry.clanId == Clans::ClanId; });
    if (joining) {
      list.push_back({.clanId = Clans::ClanId,
                      .crestId = own.crestId,
                      .kind = attacking ? Entry::OtherKind : Entry::PendingKind,
                      .allyId = own.allyName.empty() ? 0 : own.allyId,
                      .allyCrestId = own.allyName.empty() ? 0 : own.allyCrestId,
                      .name = Clans::ClanName,
                      .leader = own.LeaderName()});
      r.player.Tell(MessageId::SignedUpForSiege);
    }
    TellClans(r.player, id, false);
    // Halls, with ids from 21 up, get only the list of attackers.
    if (id < LanternHall) TellClans(r.player, id, true);
  }

  std::vector<ResidenceCastleInfo> castles;
  std::vector<ResidenceHallInfo> halls;
  std::map<std::int32_t, SiegeClanList> attackers, defenders;
};

}  // namespace

void AddResidences(World& world) { world.Add<Residences>(); }

}  // namespace orvessa::sandbox
