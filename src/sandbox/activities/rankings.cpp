/*
 * Builds the ranking windows from companions in the world and, for the level ranking, the player
 * himself. Nothing is stored: Listed sorts the bodies anew for each request, and PlaceOf finds the
 * player in that order. The Olympiad, heroes and history replies derive their figures by simple
 * arithmetic from list position or day, so equal lists give equal figures.
 */
#include <algorithm>

#include "sandbox/activities/season.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/companions.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr int ListedPlayers = 24, WorldId = 1, Heroes = 3, Season = 30, Days = 5, DaySeconds = 24 * 3600;

// Rankings by level of the companions, the crowd and the player himself.
class Rankings final : public Feature {
 public:
  explicit Rankings(World& world) : Feature(world) {
    world.On(SidebarRequest::RankingInfo, [this](Request r) {
      const int place = PlaceOf(r.player);
      r.player.Tell(packets::Words(SidebarOpcode::MyRanks, {place, place, 0, 0, 1, 0}));
    });
    world.On(SidebarRequest::Rankers, [this](Request r) { TellRankers(r); });
    world.On(SidebarRequest::OlympiadMine, [](Request r) {
      r.player.Tell(packets::Words(SidebarOpcode::MyOlympiad, {0, 0, 0, 12, season::Wins, season::Losses, season::Draws,
                                                               0, season::Points, 9, 15, 6, 61, 0, 0, 0}));
    });
    world.On(SidebarRequest::Olympiad, [this](Request r) { TellOlympiad(r); });
    world.On(SidebarRequest::Heroes, [this](Request r) { TellHeroes(r.player); });
    world.On(SidebarRequest::RankingHistory, [this](Request r) { TellHistory(r.player); });
  }

 private:
  std::vector<WorldEntity> Listed(const Actor& player) {
    std::vector<WorldEntity> bodies = Companions(world, ListedPlayers);
    bodies.push_back(player.body);
    // Highest level first. The sort is stable and the player was added last, so he stands behind
    // companions of his own level: with 50, 40 and 40 before him, a level 40 player is fourth.
    std::ranges::stable_sort(bodies, std::greater(), &WorldEntity::level);
    return bodies;
  }

  int PlaceOf(const Actor& player) {
    const std::vector<WorldEntity> bodies = Listed(player);
    // Places count from 1. The search cannot fail, because Listed includes the player.
    return int(std::ranges::find(bodies, player.Id(), &WorldEntity::objectId) - bodies.begin()) + 1;
  }

  static WireWriter& Named(WireWriter& w, const WorldEntity& body) {
    const OtherClan* other = FindClan(body.clanId);
    // The player clan's name comes from Clans and the others from FindClan; a body without a known
    // clan gets an empty name.
    const char* clan = body.clanId == Clans::ClanId ? Clans::ClanName : other ? other->name : "";
    return w.SS(body.name).SS(packets::Spoken(clan));
  }

  void TellRankers(Request r) {
    // The fields are read in packet order, since declarations in one statement are initialised
    // from left to right.
    const int group = r.fields.C(), scope = r.fields.C(), race = r.fields.D(), classId = r.fields.D();
    // Any other group value, such as 0, lists everybody.
    enum Group { OwnRace = 1, OwnClan, Friends, OwnClass };
    const std::vector<WorldEntity> bodies = Listed(r.player);
    const int own = PlaceOf(r.player);
    const std::int32_t ownClan = r.player.body.clanId;
    // Holds places in the full ranking, so a filtered list still shows the overall rank.
    // Collecting them first also gives the count that must precede the rows.
    std::vector<int> places;
    for (int place = 1; place <= std::ssize(bodies); ++place) {
      const WorldEntity& body = bodies[place - 1];
      const bool listed = group == OwnRace    ? body.race == race
                          : group == OwnClass ? body.classId == classId
                          : group == OwnClan  ? place == own || (ownClan != 0 && body.clanId == ownClan)
                          : group == Friends  ? place == own
                                              : true;
      // A scope other than 0 keeps only neighbours up to three places away: for place 10 these are
      // 7 to 13, if they pass the group filter too.
      if (listed && (scope == 0 || std::abs(place - own) <= 3)) places.push_back(place);
    }
    WireWriter w = packets::Begin(SidebarOpcode::Rankers);
    w.C(group).C(scope).D(race).D(classId).D(int(places.size()));
    for (const int place : places) {
      const WorldEntity& body = bodies[place - 1];
      Named(w, body).D(WorldId).D(body.level).D(body.classId).D(body.race).D(place).D(place + 1).D(1).D(1);
    }
    r.player.Tell(w.Bytes());
  }

  void TellOlympiad(Request r) {
    const int category = r.fields.C(), scope = r.fields.C(), current = r.fields.C(), classId = r.fields.D();
    const std::vector<WorldEntity> bodies = Companions(world, ListedPlayers);
    WireWriter w = packets::Begin(SidebarOpcode::OlympiadRankers);
    // The request's choices are sent back as they came and do not filter the list.
    w.C(category).C(scope).C(current).D(classId).D(0).D(int(bodies.size())).D(15).D(int(bodies.size()));
    for (int i = 0; i < std::ssize(bodies); ++i) {
      // Made up from the position: index 4 gets 26 wins and 2 losses, so 28 matches. The list must
      // not go past index 30, or the wins turn negative.
      const int wins = Season - i, losses = i / 2;
      Named(w, bodies[i]).D(i + 1).D(i + 2).D(wins + losses).D(WorldId).D(bodies[i].level).D(bodies[i].classId);
      w.D(3).D(wins).D(losses).D(0).D(wins * 3).D(i < Heroes).D(0);
    }
    r.player.Tell(w.Bytes());
  }

  void TellHeroes(const Actor& player) {
    const std::vector<WorldEntity> bodies = Companions(world);
    // Returns finished bytes instead of writing to the packet, because the legend's size has to be
    // known before it is written.
    const auto record = [](const WorldEntity& body, int place) {
      WireWriter w;
      Named(w, body).D(WorldId).D(body.race).D(body.sex).D(body.classId).D(body.level);
      return w.D(Heroes - place).D(Season - place).D(place).D(0).D(90 - place).D(3).Bytes();
    };
    const Bytes legend = record(bodies.front(), 0);
    WireWriter w = packets::Begin(SidebarOpcode::Heroes);
    // The size counts its own two bytes as well, hence the + 2. The heroes that follow have a
    // count but no sizes.
    w.H(int(legend.size()) + 2).B(legend).D(Heroes);
    // Relies on the world having at least as many companions as Heroes; the first of them is also
    // the legend above.
    for (int place = 0; place < Heroes; ++place) w.B(record(bodies[place], place));
    player.Tell(w.Bytes());
  }

  void TellHistory(const Actor& player) {
    const std::int64_t now = ToUnix(world.Utc());
    WireWriter w = packets::Begin(SidebarOpcode::RankingHistory);
    w.D(Days);
    // Goes back one day per row and one place down: a player now fourth is shown as 4, 5, 6, 7 and
    // 8. The experience is today's in each row, or 0 if unknown.
    for (int day = 0; day < Days; ++day)
      w.D(int(now - day * DaySeconds)).D(PlaceOf(player) + day).Q(player.body.characterStats.experience.value_or(0));
    player.Tell(w.Bytes());
  }
};

}  // namespace

void AddRankings(World& world) { world.Add<Rankings>(); }

}  // namespace orvessa::sandbox
