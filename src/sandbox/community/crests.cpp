/*
 * Keeps the pictures of the clan in memory and serves them on request. Small crests go through
 * Take, which stores the picture and has Wear put its id on the clan and its members; the large
 * emblem arrives in parts through TakePart and leaves in chunks through TellEmblem. Players get
 * ids first and ask for the bytes by id later. Crests and emblems take their ids from the same
 * counter, so an uploaded picture shares its id with no other.
 */
#include <array>
#include <map>

#include "runtime/text_numbers.h"
#include "sample_game/townspeople.h"
#include "sandbox/community/clans.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/world/world.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/pledge_emblem.h"
#include "state/emblems/residence_emblem.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

using Kind = PledgeCrestKind;
using Crest = PledgeCrest;

// A lantern for the clan, and a wave under a star for its alliance: "." is the ground.
constexpr std::array<std::string_view, Crest::Height> Lantern{
    "................", ".......##.......", "......####......", ".....#oooo#.....",
    "....#oowwoo#....", "....#owwwwo#....", "....#owwwwo#....", "....#oowwoo#....",
    ".....#oooo#.....", "......####......", ".......##.......", "................"};
constexpr std::array<std::string_view, Crest::Height> Wave{"........", "...w....", "..www...", "...w....",
                                                           "........", "........", ".##.....", "#..#..##",
                                                           "....##..", ".##.....", "#..#..##", "....##.."};

// Turns each sign into four bytes, red, green, blue and full opacity, row by row from the top. The
// ground 0x24406a becomes 0x24, 0x40, 0x6a, 255. The lantern's 12 rows of 16 signs give 768 bytes,
// the wave's 12 rows of 8 give 384.
Bytes Drawn(Kind kind, const std::array<std::string_view, Crest::Height>& rows, std::uint32_t ground) {
  Bytes pixels;
  for (const std::string_view row : rows) {
    for (const char sign : row) {
      const std::uint32_t color = sign == 'o' ? 0xf2b867 : sign == 'w' ? 0xf1ebdf : sign == '#' ? 0xc9a661 : ground;
      pixels.insert(pixels.end(), {Byte(color >> 16), Byte(color >> 8), Byte(color), 255});
    }
  }
  return Crest::Encode(kind, pixels);
}

// The crests of clans and alliances, and the emblem that the harbour's steward wears for the last clan that uploaded
// one.
class Crests final : public Feature {
 public:
  explicit Crests(World& world) : Feature(world) {
    world.On(CrestRequest::Clan, [this](Request r) {
      const std::int32_t clan = r.fields.D(), crest = r.fields.D();
      Tell(r.player, WireWriter().C(CrestOpcode::Clan).D(clan).D(crest), crest);
    });
    world.On(CrestRequest::Ally, [this](Request r) {
      // The first field is read only to get past it; the third is sent back as it came, after the
      // crest.
      r.fields.D();
      const std::int32_t crest = r.fields.D();
      Tell(r.player, WireWriter().C(CrestOpcode::Ally).D(crest).D(r.fields.D()), crest);
    });
    world.On(CrestRequest::UploadClan, [this](Request r) { Take(r, Kind::Clan); });
    world.On(CrestRequest::UploadAlly, [this](Request r) { Take(r, Kind::Ally); });
    world.On(PledgeEmblemRequest::Large, [this](Request r) { TellEmblem(r.player, r.fields.D()); });
    world.On(ResidenceEmblemRequest::Part, [this](Request r) { TakePart(r); });
    // "emblem upload" opens the upload, any other wording shows the page whose link leads there.
    // The link carries the id of the player's target.
    world.OnBypass("emblem", [](const Command& c) {
      if (c.Word(0, "") == "upload") return OpenUpload(c.player);
      c.player.Tell(packets::NpcPage(
          c.player.targetId,
          Concat("<html><body><p>Я ношу знак того дома, чей логотип у меня последним.</p><a action=\"bypass -h npc_",
                 c.player.targetId, "_emblem upload\">Вот наш</a></body></html>")));
    });
  }

 private:
  // The pictures are stored before their ids are handed out, so a player who asks at once gets the
  // bytes. Wear fetches Clans from the world, so that feature has to be there by now.
  void Populate() override {
    crests = {{LanternCrest, Drawn(Kind::Clan, Lantern, 0x24406a)}, {WaveCrest, Drawn(Kind::Ally, Wave, 0x2f5558)}};
    Wear(Kind::Clan, LanternCrest);
    Wear(Kind::Ally, WaveCrest);
  }

  // Completes an answer that the caller began with opcode and ids. The length is written twice,
  // then the bytes; an unknown crest, such as id 0 after a deletion, is answered with a single
  // zero length.
  void Tell(const Actor& player, WireWriter answer, std::int32_t crest) const {
    const auto found = crests.find(crest);
    if (found == crests.end()) return player.Tell(answer.D(0).Bytes());
    const int length = int(found->second.size());
    player.Tell(answer.D(length).D(length).B(found->second).Bytes());
  }

  void Take(Request r, Kind kind) {
    Clans& clans = world.Get<Clans>();
    const int length = r.fields.D();
    // The alliance's crest is for the leader alone, the clan's for whoever has the privilege.
    if (kind == Kind::Ally ? !clans.Leads(r.player) : !clans.Allows(r.player, ClanPrivilege::Crest))
      return r.player.Tell(packets::SystemMessage({MessageId::NotAllowed}));
    // A length of zero or less means deletion, which needs no clan level.
    if (length > 0 && clans.level < Crest::MinimumClanLevel)
      return r.player.Tell(packets::SystemMessage({MessageId::CrestNeedsLevel}));
    // The bytes are kept as received. Each upload gets a new id, from 101 on, and the older
    // pictures stay available under theirs.
    if (length > 0) crests[++lastCrest] = r.fields.B(length);
    Wear(kind, length > 0 ? lastCrest : 0);
    r.player.Tell(packets::SystemMessage({length > 0 ? MessageId::CrestSaved : MessageId::CrestDeleted}));
  }

  // Updates the crest of all members, and the data sent about the clan.
  void Wear(Kind kind, std::int32_t crest) {
    Clans& clans = world.Get<Clans>();
    (kind == Kind::Ally ? clans.allyCrestId : clans.crestId) = crest;
    // The clan must have the new id before this loop, because Dress copies the crests from the
    // clan to the member. Show comes last, so that others see the dressed body.
    for (auto& [id, actor] : world.Actors()) {
      if (actor.body.isNpc || actor.body.clanId != Clans::ClanId) continue;
      clans.Dress(actor.body);
      world.Show(actor);
    }
    clans.TellAll();
  }

  static void OpenUpload(const Actor& player) {
    player.Tell(WireWriter()
                    .C(ResidenceEmblemOpcode::TutorialShowHtml)
                    .D(0)
                    .S(Concat("<html><body>", ResidenceEmblem::UploadMarker, "</body></html>"))
                    .Bytes());
  }

  // Part 0 starts a new file, and the parts are joined in order of arrival. Each is acknowledged
  // by its number, also the last. With a total of 20'000, a part of 14'000 bytes only waits for
  // more, and another of 6'000 completes the emblem.
  void TakePart(Request r) {
    const std::int32_t part = r.fields.D(), total = r.fields.D(), length = r.fields.D();
    if (part == 0) upload.clear();
    const Bytes bytes = r.fields.B(length);
    upload.insert(upload.end(), bytes.begin(), bytes.end());
    r.player.Tell(WireWriter().C(WirePacket::ServerExtended).H(0x0134).D(part).Bytes());
    if (std::ssize(upload) < total) return;
    emblems[++lastCrest] = std::move(upload);
    // A moved vector has no guaranteed content, so it is emptied explicitly.
    upload.clear();
    for (auto& [id, actor] : world.Actors()) {
      if (actor.body.templateId != sample::TownsmanNamed("Radan").id || !actor.body.isNpc) continue;
      actor.body.npcPledgeId = Clans::ClanId;
      actor.body.npcLargeCrestId = lastCrest;
      world.Show(actor);
    }
  }

  // Sends the file in chunks of at most Size bytes, each with its index, the whole length and its
  // own. A file of 2 * Size + 1 bytes takes three packets, the last with one byte. An unknown
  // emblem gets no answer.
  void TellEmblem(const Actor& player, std::int32_t crest) const {
    constexpr int Size = PledgeEmblemAssembler::ChunkSize;
    const auto found = emblems.find(crest);
    if (found == emblems.end()) return;
    const ByteSpan file = found->second;
    for (int index = 0; index * Size < std::ssize(file); ++index) {
      const ByteSpan chunk = file.subspan(std::size_t(index) * Size)
                                 .first(std::min<std::size_t>(Size, file.size() - std::size_t(index) * Size));
      player.Tell(WireWriter()
                      .C(WirePacket::ServerExtended)
                      .H(0x001B)
                      .D(0)
                      .D(Clans::ClanId)
                      .D(crest)
                      .D(index)
                      .D(int(file.size()))
                      .D(int(chunk.size()))
                      .B(chunk)
                      .Bytes());
    }
  }

  // Both lie below the start of `lastCrest`, so uploads never replace the built-in pictures.
  static constexpr std::int32_t LanternCrest = 11, WaveCrest = 12;

  std::map<std::int32_t, Bytes> crests, emblems;
  Bytes upload;
  std::int32_t lastCrest = 100;
};

}  // namespace

void AddCrests(World& world) { world.Add<Crests>(); }

}  // namespace orvessa::sandbox
