/*
 * Keeps both sides of clan recruiting: the board of clans that advertise and the lists of
 * characters who want a clan. Board requests are answered from Recruiting(), which joins the fixed
 * OtherClans with the player's own clan while advert is set. A player's application waits in
 * searches, and AwaitAnswer() turns it into membership after a delay if it went to the own clan.
 * Companions from the lists are taken in by name through Enlist(). Membership and privileges
 * belong to Clans, which this feature fetches from the world.
 */
#include <algorithm>
#include <map>

#include "runtime/text.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/companions.h"
#include "sandbox/community/other_clans.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/clan_search/clan_recruit_requests.h"
#include "state/packet_checks.h"

namespace orvessa::sandbox {
namespace {

using Opcode = ClanRecruitRequest;
using Store = ClanRecruitStore;

constexpr double ThinkingSeconds = 3;
constexpr int TextLimit = 512, Applicants = 2, Seekers = 3, FirstSeeker = 40;

// The board of clans that look for members, and the list of characters that look for a clan.
class ClanRecruiting final : public Feature {
 public:
  explicit ClanRecruiting(World& world) : Feature(world) {
    world.On(Opcode::BoardSearch, [this](Request r) { TellBoard(r); });
    world.On(Opcode::BoardDetail, [this](Request r) { TellDetail(r.player, r.fields.D()); });
    world.On(Opcode::BoardAccess, [this](Request r) { ChangeAdvert(r); });
    world.On(Opcode::ApplyStatus, [this](Request r) { TellStatus(r.player); });
    world.On(Opcode::Apply, [this](Request r) { Apply(r); });
    // A clanId of 0 marks a search without an application. The lookup creates such an entry for a
    // player who has none, and then nothing is sent.
    world.On(Opcode::Applied, [this](Request r) {
      const ClanRecruitApplication& own = searches[r.player.Id()].application;
      if (own.clanId != 0) r.player.Tell(packets::ClanApplication(own));
    });
    // Joins at once, without the wait that follows Apply(), but only the own clan and only while
    // its advert allows open application. Without such an advert the request is refused before its
    // field is read.
    world.On(Opcode::OpenJoin, [this](Request r) {
      const bool open = advert && advert->applicationType == ClanRecruitEntry::OpenApplication;
      if (!open || r.fields.D() != Clans::ClanId) return r.Refuse();
      Join(r.player);
    });
    world.On(Opcode::DraftApply, [this](Request r) {
      searches[r.player.Id()].listed = r.fields.D() != 0;
      TellStatus(r.player);
    });
    world.On(Opcode::DraftSearch, [this](Request r) { TellSeekers(r); });
    world.On(Opcode::InviteByName, [this](Request r) { InviteSeeker(r.fields.S(TextLimit)); });
    world.On(Opcode::Applicants, [this](Request r) { r.player.Tell(packets::ClanApplicants(applicants)); });
    // The first field is read just to reach the second, which the answer carries back.
    world.On(Opcode::Applicant, [](Request r) {
      r.fields.D();
      r.player.Tell(packets::ClanApplicantMessage(r.fields.D(), "Вожу лодку, чиню сети, не боюсь тумана."));
    });
    world.On(Opcode::Answer, [this](Request r) {
      const bool accepted = r.fields.D() != 0;
      const std::int32_t id = r.fields.D();
      const auto found = std::ranges::find(applicants, id, &ClanRecruitPlayer::playerId);
      // Enlist() gets a view of the name inside the applicant's entry, so the entry may be erased
      // only afterwards; a rejected applicant is erased too. Plain world would name the
      // constructor's parameter, which the lambda does not capture, hence this->.
      if (found != applicants.end() && this->world.Get<Clans>().Allows(r.player, ClanPrivilege::Invite)) {
        if (accepted) Enlist(found->name);
        applicants.erase(found);
      }
      r.player.Tell(packets::ClanApplicants(applicants));
    });
  }

 private:
  // A player's search for a clan.
  struct Search {
    ClanRecruitApplication application;
    bool listed = false;  // for clans that look for members
  };

  // Asks for 40 + 2 + 3 = 45 companions and uses the tail: 40 and 41 become applicants, 42 to 44
  // seekers. Companions() has to return at least that many, since the index is not checked. The
  // full bodies stay in people because Enlist() needs them later.
  void Populate() override {
    people = Companions(world, FirstSeeker + Applicants + Seekers);
    for (int i = 0; i < Applicants + Seekers; ++i) {
      const WorldEntity& body = people[FirstSeeker + i];
      (i < Applicants ? applicants : seekers).push_back({body.objectId, body.classId, body.level, i % 4, body.name});
    }
    advert = {1, ClanRecruitEntry::OpenApplication, "Зажигаем огни на берегу.",
              "Вечерами ходим к маяку, по воскресеньям чиним пирс."};
  }

  // Returns the clans with an advert, including the one that the player can join.
  std::vector<ClanRecruitEntry> Recruiting() const {
    // Built anew for each call, so the own clan's level and size are current. Without an advert
    // the own clan is missing here, and so Apply() cannot find it either.
    std::vector<ClanRecruitEntry> clans;
    for (const OtherClan& clan : OtherClans)
      clans.push_back({clan.id, clan.level, clan.members, clan.style, 0, 0, packets::Spoken(clan.name),
                       packets::Spoken(clan.leader), clan.advert});
    if (const Clans& own = world.Get<Clans>(); advert)
      clans.push_back({Clans::ClanId, own.level, own.Size(), advert->karma, advert->applicationType, 0,
                       packets::Spoken(Clans::ClanName), own.LeaderName(), advert->information});
    return clans;
  }

  void Apply(Request r) {
    // Skips a field to reach the clan's id. The list needs a variable of its own because clan
    // points into it until the application has been copied.
    r.fields.D();
    const std::vector<ClanRecruitEntry> clans = Recruiting();
    const auto clan = std::ranges::find(clans, r.fields.D(), &ClanRecruitEntry::clanId);
    if (clan == clans.end()) return TellStatus(r.player);
    // Replaces any earlier application, so a player has one at a time; the listed flag is left
    // alone.
    searches[r.player.Id()].application = {clan->clanId,   clan->level,      clan->members,     clan->karma,
                                           clan->clanName, clan->leaderName, clan->information, r.fields.S(TextLimit)};
    TellStatus(r.player);
    AwaitAnswer(r.player);
  }

  // The application is checked when the time is up, not when the wait starts. Someone who applies
  // to the own clan and one second later to another is not taken in. Two applications to the own
  // clan start two waits, but the first one's Join() erases the search and the second finds clanId
  // 0.
  void AwaitAnswer(const Actor& player) {
    world.After(ThinkingSeconds, player, [this](Actor& applicant) {
      if (searches[applicant.Id()].application.clanId == Clans::ClanId) Join(applicant);
    });
  }
  // Searches are kept when a player leaves, so an application still open is answered after he
  // enters again.
  void Entered(Actor& player) override { AwaitAnswer(player); }

  void Join(Actor& player) {
    // Erased even for someone who is a member already, so that no later wait finds the
    // application.
    searches.erase(player.Id());
    if (!world.Get<Clans>().IsMember(player)) world.Get<Clans>().Join(player);
  }

  void Enlist(std::string_view name) {
    const auto body = std::ranges::find(people, name, &WorldEntity::name);
    if (body != people.end()) world.Get<Clans>().Enlist(*body);
  }

  void InviteSeeker(const std::string& name) {
    std::erase_if(seekers, [&](const ClanRecruitPlayer& player) { return player.name == name; });
    Enlist(name);
  }

  // For a member the status tells whether the clan has an advert, for anyone else whether he has
  // applied or is listed. The lookup may add an empty search, which is why this method is not
  // const.
  void TellStatus(const Actor& player) {
    const bool member = world.Get<Clans>().IsMember(player);
    const Search& own = searches[player.Id()];
    const bool held = member ? advert.has_value() : own.application.clanId != 0 || own.listed;
    player.Tell(packets::Words(ClanRecruitOpcode::ApplyInfo, {!held    ? Store::StatusNone
                                                              : member ? Store::StatusRegistered
                                                                       : Store::StatusWaiting}));
  }

  void TellBoard(Request r) const {
    // A negative level or style matches every clan. The query is compared with the leader's name
    // or the clan's, depending on the third field, and all matches go out as a single page.
    const std::int32_t level = r.fields.D(), style = r.fields.D(), by = r.fields.D();
    const std::string query = r.fields.S(TextLimit);
    const std::int32_t sort = r.fields.D(), order = r.fields.D();
    Store::Board board{.page = 1, .pageCount = 1};
    // The list is a temporary that belongs to the loop, so a matching entry can be moved out. The
    // subject refers into that entry and must be used before the move.
    for (ClanRecruitEntry& clan : Recruiting()) {
      const std::string& subject = by == ClanBoardFilter::Leader ? clan.leaderName : clan.clanName;
      if ((level < 0 || clan.level == level) && (style < 0 || clan.karma == style) &&
          FindNoCase(subject, query) != subject.npos)
        board.clans.push_back(std::move(clan));
    }
    std::ranges::sort(board.clans, [&](const ClanRecruitEntry& a, const ClanRecruitEntry& b) {
      switch (sort) {
        case 2: return a.leaderName < b.leaderName;
        case 3: return a.level < b.level;
        case 4: return a.karma < b.karma;
        default: return a.clanName < b.clanName;
      }
    });
    // The sort is ascending, so descending order is made by reversing the result.
    if (order == 2) std::ranges::reverse(board.clans);
    r.player.Tell(packets::ClanBoardPage(board));
  }

  void TellDetail(const Actor& player, std::int32_t id) const {
    // Once the own advert is removed, a request for it gets no reply from this line.
    if (id == Clans::ClanId && advert) player.Tell(packets::ClanBoardAdvert(id, *advert));
    if (const OtherClan* clan = FindClan(id))
      player.Tell(packets::ClanBoardAdvert(id, {clan->style, 0, clan->advert, clan->details}));
  }

  void ChangeAdvert(Request r) {
    if (!world.Get<Clans>().Allows(r.player, ClanPrivilege::ManageRanks)) return r.Refuse();
    if (r.fields.D() == int(ClanAdvertAction::Remove)) {
      advert.reset();
    } else {
      // Starts from a fresh advert, so nothing of the old one survives. The four values must be
      // read in this order, and for a removal none of them is read.
      advert = ClanRecruitDetail{.karma = r.fields.D()};
      advert->information = r.fields.S(TextLimit);
      advert->detailedInformation = r.fields.S(TextLimit);
      advert->applicationType = r.fields.D();
    }
    TellStatus(r.player);
  }

  void TellSeekers(Request r) const {
    const std::int32_t lowest = r.fields.D(), highest = r.fields.D();
    // Skipped to reach the query; the value has no effect on the result.
    r.fields.D();
    const std::string query = r.fields.S(TextLimit);
    std::vector<ClanRecruitPlayer> found;
    for (const ClanRecruitPlayer& player : seekers) {
      if (Between(player.level, lowest, highest) && FindNoCase(player.name, query) != std::string::npos)
        found.push_back(player);
    }
    r.player.Tell(packets::ClanSeekers(found));
  }

  std::vector<WorldEntity> people;
  std::vector<ClanRecruitPlayer> applicants, seekers;
  std::optional<ClanRecruitDetail> advert;
  std::map<std::int32_t, Search> searches;  // by player
};

}  // namespace

void AddClanRecruiting(World& world) { world.Add<ClanRecruiting>(); }

}  // namespace orvessa::sandbox
