/*
 * Runs each player's party with companions, stored by the player's id as a list of companion
 * names, a leader and a loot rule. Changes to the membership or leader work on a copy and end in
 * Form, which replaces the stored party and sends the whole roster again. An empty leader name
 * means that the player leads, and LedBy guards the actions reserved for that case. Companions
 * answer through short timers that check the party again when they fire. Tick regularly reports
 * the companions' condition, and Leaving clears what is kept for the player.
 */
#include "sandbox/community/parties.h"

#include <algorithm>

#include "sandbox/community/companions.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/social_packets.h"
#include "sandbox/world/skills.h"
#include "state/party/party_requests.h"
#include "state/party/party_store.h"

namespace orvessa::sandbox {
namespace {

constexpr int UsualMembers = 2, PlayerKind = 0;
constexpr double ReportSeconds = 2, ThinkingSeconds = 1;

// Fills the record by position, so the order here must follow the order of its fields.
PartyMember RecordOf(const WorldEntity& body) {
  using packets::Whole;
  return {body.objectId,  body.level,        body.classId,   body.race,         Whole(body.cp), Whole(body.maxCp),
          Whole(body.hp), Whole(body.maxHp), Whole(body.mp), Whole(body.maxMp), body.name,      body.position};
}

}  // namespace

Parties::Parties(World& world) : Feature(world) {
  world.On(PartyRequest::Answer, [this](Request r) { Answer(r); });
  world.On(PartyRequest::Invite, [this](Request r) { InviteCompanion(r); });
  world.On(PartyRequest::Leave, [this](Request r) { Form(r.player, {}); });
  world.On(PartyRequest::Kick, [this](Request r) { Kick(r); });
  world.On(PartyRequest::Leader, [this](Request r) { ChangeLeader(r); });
  world.On(PartyRequest::LootRule, [this](Request r) { Propose(r); });
  world.On(PartyRequest::LootVote, [this](Request r) { Vote(r); });
  world.OnCommand("invite-party",
                  [this, &world](const Command& c) { Invite(c.player, c.Word(0, Companions(world).front().name)); });
  world.OnCommand("party", [this, &world](const Command& c) {
    Party party;
    // One place is kept for the player. A bare "party" brings two companions, while 0 gives an
    // empty party, which Form treats as the end.
    const int others = std::clamp(c.Number(0, UsualMembers), 0, PartyStore::MaximumMembers - 1);
    for (const WorldEntity& body : Companions(world, others)) party.members.push_back(body.name);
    Form(c.player, std::move(party));
  });
  world.OnCommand("party-vote", [this](const Command& c) {
    const auto party = parties.find(c.player.Id());
    // A vote makes sense only when a companion leads; where the player leads, Propose is used
    // instead.
    if (party == parties.end() || party->second.leader.empty()) throw ArgumentError("No companion leads the party");
    // The proposal is stored before the player is asked, because Vote ignores an answer that has
    // no proposal waiting.
    party->second.proposed = std::clamp<int>(c.Number(0, PartyLootRule::ByTurn), 0, PartyLootRule::Last);
    c.player.Tell(packets::PartyVoteRequest(party->second.leader, *party->second.proposed));
  });
}

std::vector<std::string> Parties::Members(const Actor& player) const {
  // Searches without creating an entry, since a stored empty party would make Invite believe that
  // the player has one.
  const auto found = parties.find(player.Id());
  return found == parties.end() ? std::vector<std::string>() : found->second.members;
}

void Parties::Invite(Actor& player, std::string_view inviter) {
  const auto companion = FindCompanion(world, inviter);
  if (!companion) throw ArgumentError(Concat("No companion is called ", inviter));
  if (parties.contains(player.Id())) throw ArgumentError("The player is in a party already");
  // A newer invitation replaces one that is still open, so an answer applies to the latest
  // inviter.
  inviters[player.Id()] = companion->name;
  player.Tell(packets::PartyInvitation(companion->name, Party().rule));
}

void Parties::Answer(Request request) {
  // Takes the invitation out whatever the answer is, so it can be answered only once. An answer
  // without an invitation does nothing.
  auto inviter = inviters.extract(request.player.Id());
  if (inviter && request.fields.D() == 1)
    Form(request.player, {.members = {inviter.mapped()}, .leader = inviter.mapped()});
}

// Invites a companion, who always joins.
void Parties::InviteCompanion(Request request) {
  const auto companion = FindCompanion(world, request.fields.S(MaximumPlayerNameLength));
  const std::int32_t rule = request.fields.Count(PartyLootRule::Last);
  if (!companion) return request.player.Tell(packets::PartyJoinAnswer(false));
  world.After(ThinkingSeconds, request.player, [this, name = companion->name, rule](Actor& player) {
    // The sent rule applies only to a new party; an existing one keeps its own. Working on a copy
    // matters, because Form erases the stored party.
    Party party = parties.contains(player.Id()) ? parties[player.Id()] : Party{.rule = rule};
    // Checked after the delay, when the party may have changed. The companion stays out if another
    // companion leads or if he is already a member, as after a double invitation.
    const bool joins = party.leader.empty() && std::ranges::count(party.members, name) == 0;
    player.Tell(packets::PartyJoinAnswer(joins));
    if (!joins) return;
    party.members.push_back(name);
    Form(player, std::move(party));
  });
}

// The pointer leads into the map and dies when Form erases the entry, so callers copy the party
// before they pass it on.
Parties::Party* Parties::LedBy(const Actor& player) {
  const auto found = parties.find(player.Id());
  return found != parties.end() && found->second.leader.empty() ? &found->second : nullptr;
}

void Parties::Kick(Request request) {
  const auto companion = FindCompanion(world, request.fields.S(MaximumPlayerNameLength));
  const Party* party = LedBy(request.player);
  if (!companion || !party) return request.Refuse();
  Party rest = *party;
  // Removing the only companion leaves an empty list, so Form then ends the party. A name that
  // isn't in the party changes nothing, but the roster is sent again.
  std::erase(rest.members, companion->name);
  Form(request.player, std::move(rest));
}

void Parties::ChangeLeader(Request request) {
  const auto companion = FindCompanion(world, request.fields.S(MaximumPlayerNameLength));
  const Party* party = LedBy(request.player);
  // The new leader must be a member, or Form would find no record for him and name the player as
  // leader.
  if (!companion || !party || std::ranges::count(party->members, companion->name) == 0) return request.Refuse();
  Party led = *party;
  // From now on LedBy returns null for this player, so further invitations, kicks and proposals
  // fail.
  led.leader = companion->name;
  Form(request.player, std::move(led));
}

// Proposes a loot rule. The companions accept every rule that gives something to everybody.
void Parties::Propose(Request request) {
  const std::int32_t rule = request.fields.Count(PartyLootRule::Last);
  if (!LedBy(request.player)) return request.Refuse();
  world.After(ThinkingSeconds, request.player, [this, rule](Actor& player) {
    // Asked a second time, since within the delay the party may have ended or passed to another
    // leader.
    Party* party = LedBy(player);
    if (!party) return;
    const bool accepted = rule != PartyLootRule::Finder;
    if (accepted) party->rule = rule;
    // Sends the rule now in force: the new one if accepted, otherwise the old one.
    player.Tell(packets::PartyVoteResult(accepted, party->rule));
  });
}

void Parties::Vote(Request request) {
  const bool accepted = request.fields.D() == 1;
  const auto found = parties.find(request.player.Id());
  if (found == parties.end() || !found->second.proposed) return;
  Party& party = found->second;
  // Clears the proposal as it is read, so a repeated vote has no effect.
  const std::int32_t proposed = *std::exchange(party.proposed, std::nullopt);
  if (accepted) party.rule = proposed;
  request.player.Tell(packets::PartyVoteResult(accepted, party.rule));
}

// Replaces the player's party. A party without members ends.
void Parties::Form(Actor& player, Party party) {
  // The party is taken by value, so this erasure can't destroy the data being stored.
  parties.erase(player.Id());
  if (party.members.empty()) return player.Tell(packets::Words(PartyOpcode::Ended, {}));
  const std::vector<PartyMember> records = Records(party);
  // An empty leader name matches no companion, and the player's own id is then sent as the
  // leader's.
  const auto leader = std::ranges::find(records, party.leader, &PartyMember::name);
  player.Tell(packets::PartyMembers(leader == records.end() ? player.Id() : leader->id, party.rule, records));
  player.Tell(packets::PartyPositions(records));
  parties[player.Id()] = std::move(party);
}

std::vector<PartyMember> Parties::Records(const Party& party) const {
  std::vector<PartyMember> records;
  // Looks the companions up on each call, so levels, health and positions are current. Every
  // stored name must still belong to a companion, because value() fails on an empty result.
  for (const std::string& name : party.members) records.push_back(RecordOf(FindCompanion(world, name).value()));
  return records;
}

void Parties::Leaving(Actor& player) {
  // Must happen when the player leaves, because Tick looks up the owner of each stored party and
  // uses the result without a check.
  parties.erase(player.Id());
  inviters.erase(player.Id());
}

void Parties::Tick() {
  if (world.Now() < reportAt) return;
  // Counts from the present time and not from the missed deadline, so a long pause brings one
  // report and not several in a row. After a report at 10.0, the next comes with the first tick at
  // or after 12.0.
  reportAt = world.Now() + ReportSeconds;
  for (const auto& [id, party] : parties) {
    const Actor& player = *world.Find(id);
    const std::vector<PartyMember> records = Records(party);
    for (const PartyMember& member : records) {
      player.Tell(packets::PartyMemberStats(member));
      player.Tell(packets::PartyEffects(PlayerKind, member.id, world.Get<Skills>().EffectsOn(member.id)));
    }
    player.Tell(packets::PartyPositions(records));
  }
}

void AddParties(World& world) { world.Add<Parties>(); }

}  // namespace orvessa::sandbox
