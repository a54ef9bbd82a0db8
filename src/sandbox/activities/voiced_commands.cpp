/*
 * Serves small chat pages: the blessings, a word about the player's character, and the switch of
 * the hard path. Links in the pages send bypass commands that come back to the handlers registered
 * here, so the command text in a link and the name of its handler must agree. The handlers build
 * the text, and Page wraps it in HTML and sends it to the player who asked. The only state is the
 * switch, kept by player id.
 */
#include "runtime/text.h"
#include "sample_game/skills.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/skills.h"
#include "sandbox/world/world.h"
#include "state/messages/message_opcodes.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

struct Blessed {
  int skill;
  const char* caption;
};
// The position in this array is the number that the "bless" command carries, so links and handler
// depend on the same order.
constexpr Blessed Blessings[] = {{sample::skill::Blessing, "Благословение маяка"},
                                 {sample::skill::Tailwind, "Попутный ветер"}};

// The command goes into the attribute unchanged, so it must hold no double quote.
std::string Link(std::string_view command, std::string_view caption) {
  return Concat("<a action=\"bypass -h ", command, "\">", caption, "</a>");
}

// Answers the menu buttons that send a line of chat, and gives the blessings.
class VoicedCommands final : public Feature {
 public:
  explicit VoicedCommands(World& world) : Feature(world) {
    world.On(SidebarRequest::Buffs,
             [](Request r) { TellBlessings(r.player, "Маяк светит всем. Что тебе нужно в дорогу?"); });
    world.OnBypass("bless", [&world](const Command& c) {
      // A number out of range is clamped, not refused: with two blessings, 7 picks index 1 and -3
      // picks index 0.
      const Blessed& chosen = Blessings[std::clamp(c.Number(0), 0, int(std::size(Blessings)) - 1)];
      world.Get<Skills>().AddEffect(c.player, chosen.skill, 1, sample::FindSkill(chosen.skill)->seconds);
      TellBlessings(c.player, "Сделано. В добрый путь.");
    });
    world.OnBypass("whoami", [](const Command& c) {
      Show(c.player, packets::Spoken("Ты {0}, уровень {1}. В книге гавани за тобой долгов нет.", c.player.body.name,
                                     c.player.body.level));
    });
    world.OnBypass("hardcore", [this](const Command& c) {
      // The first question creates the entry as off. This is a reference into the map, so flipping
      // it stores the new state.
      bool& on = hardcore[c.player.Id()];
      const bool switches = c.Word(0, "") == "switch";
      if (switches) on = !on;
      // The text is chosen after the flip. Off has two meanings: just ended if the player has
      // switched, otherwise an offer to begin.
      const std::string_view text = on         ? "Суровый путь начат: павший теряет вдвое больше опыта."
                                    : switches ? "Суровый путь окончен."
                                               : "Суровый путь: вдвое больше добычи, но и павший теряет вдвое больше "
                                                 "опыта.";
      // No link back here: it would appear right where the player has just pressed.
      Show(c.player,
           switches ? std::string(text) : Concat(text, Link("hardcore switch", on ? "Сойти с него" : "Начать")));
    });
  }

 private:
  static void Page(const Actor& player, int opcode, std::string_view body) {
    const std::string html = packets::Spoken(Concat("<html><body>", body, "</body></html>"));
    WireWriter w = packets::Begin(opcode).D(0).S(html, int(html.size())).D(0).D(0);
    // The two page packets share their layout except for this last byte, which the NPC page alone
    // carries.
    if (opcode == MessageOpcode::NpcPage) w.C(0);
    player.Tell(w.Bytes());
  }
  static void Show(const Actor& player, std::string_view body) { Page(player, MessageOpcode::NpcPage, body); }

  // The same page answers the first request and each blessing given, so the player can pick
  // another at once.
  static void TellBlessings(const Actor& player, std::string_view text) {
    std::string body = Concat("<p>", text, "</p>");
    for (int i = 0; i < int(std::size(Blessings)); ++i) body += Link(Concat("bless ", i), Blessings[i].caption);
    Page(player, MessageOpcode::PremiumPage, body);
  }

  std::map<std::int32_t, bool> hardcore;  // by player
};

}  // namespace

void AddVoicedCommands(World& world) { world.Add<VoicedCommands>(); }

}  // namespace orvessa::sandbox
