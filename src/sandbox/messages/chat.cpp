/*
 * Routes the lines that players type and lets companions speak as if they were players. A typed
 * line is either followed as a link, whispered, said among a party or clan, or told to the whole
 * world. Replies by companions go through World::After, so they arrive a moment after the line
 * itself. Apart from that, Tick sends a prepared remark at intervals while the world has
 * inhabitants.
 */
#include "runtime/text.h"
#include "sample_game/messages.h"
#include "sandbox/community/channels.h"
#include "sandbox/community/clans.h"
#include "sandbox/community/companions.h"
#include "sandbox/community/parties.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "state/messages/message_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr double ThinkingSeconds = 1, RemarkSeconds = 45;
constexpr int LocationCommand = 0;

struct Remark {
  std::int32_t channel;
  const char* text;
};
// Lines that the companions say on their own, in turn.
constexpr Remark Remarks[] = {
    {ChatChannel::Shout, "Новичкам: у Корта на причале есть работа, это вниз по улице к кораблям."},
    {ChatChannel::Shout, "Кому нужна группа или клан, шепните мне: «группа» или «клан»."},
    {ChatChannel::Trade, "Куплю волчьи шкуры, десять штук."},
    {ChatChannel::Shout, "Волки — за западными воротами."},
    {ChatChannel::World, "На перевале опять снег. Берите плащи."},
    {ChatChannel::Trade, "Продам жемчуг, недорого."},
};

// Marks companions as player speakers too, so one helper serves both.
ChatMessage Spoken(const WorldEntity& speaker, std::int32_t channel, std::string text) {
  return {.objectId = speaker.objectId,
          .channel = channel,
          .speakerLevel = speaker.level,
          .name = speaker.name,
          .text = std::move(text),
          .playerSpeaker = true};
}

// Callers pass word stems: "групп" is found in both "группа" and "Группу".
bool Mentions(std::string_view text, std::string_view russian, std::string_view english) {
  return FindNoCase(text, russian) != text.npos || FindNoCase(text, english) != text.npos;
}

// Commands: "say CHANNEL TEXT" for a companion's line, "announce TEXT" and "screen POSITION TEXT".
class Chat final : public Feature {
 public:
  explicit Chat(World& world) : Feature(world) {
    world.On(MessageRequestOpcode::Hello, [](Request) {});
    world.On(MessageRequestOpcode::Say, [this](Request r) { Say(r); });
    // Channels gets the first chance at the id. Only what it declines is compared with
    // LocationCommand, and the rest is refused.
    world.On(MessageRequestOpcode::UserCommand, [&world](Request r) {
      const std::int32_t id = r.fields.D();
      if (world.Get<Channels>().UserCommand(r.player, id)) return;
      if (id != LocationCommand) return r.Refuse();
      r.player.Tell(
          packets::SystemMessage({sample::message::Location,
                                  {{.type = SystemMessageArgument::Position, .position = r.player.body.position}}}));
    });
    world.OnCommand("say", [&world](const Command& c) {
      c.player.Tell(packets::Chat(Spoken(Companions(world).front(), c.Number(0), c.Rest(1))));
    });
    world.OnCommand("announce", [&world](const Command& c) {
      world.TellAll(packets::Chat(
          {.channel = ChatChannel::Announcement, .name = packets::Spoken("Глашатай"), .text = c.Rest(0)}));
    });
    world.OnCommand("screen", [](const Command& c) {
      c.player.Tell(packets::ScreenText({.position = c.Number(0), .text = c.Rest(1)}));
    });
  }

 private:
  void Populate() override { remarkAt = world.Now() + RemarkSeconds / 3; }

  // The next time is counted from now, so a late tick brings one remark, not several. In an empty
  // world remarkAt can fall into the past, and then the first tick with an inhabitant speaks at
  // once.
  void Tick() override {
    if (world.inhabitants == 0 || world.Now() < remarkAt) return;
    remarkAt = world.Now() + RemarkSeconds;
    const std::vector<WorldEntity> speakers = Companions(world);
    // One counter picks both line and speaker: with six remarks and, say, four companions, count 6
    // gives remark 0 and speaker 2. It goes up in the call below, after the remark is chosen. The
    // modulo needs at least one companion.
    const Remark& remark = Remarks[remarks % std::size(Remarks)];
    world.TellAll(
        packets::Chat(Spoken(speakers[remarks++ % speakers.size()], remark.channel, packets::Spoken(remark.text))));
  }

  // The fields are read in packet order: text, channel, a skipped part and, for a whisper only,
  // the recipient. Reading them in another order would misplace the rest.
  void Say(Request r) {
    std::string text = r.fields.S(ChatRequests::MaximumTextLength);
    const std::int32_t channel = r.fields.Count(ChatChannel::World);
    r.fields.Skip(1);
    // A line like ".register" works like a link with that command.
    if (ChatRequests::IsVoicedCommand(text)) return world.FollowLink(r.player, Trim(text).substr(1));
    const ChatMessage line = Spoken(r.player.body, channel, std::move(text));
    switch (channel) {
      case ChatChannel::Whisper: return Whisper(r.player, line, r.fields.S(ChatRequests::MaximumRecipientLength));
      case ChatChannel::Party: {
        const std::vector<std::string> members = world.Get<Parties>().Members(r.player);
        return members.empty() ? r.Refuse() : SayAmong(r.player, line, members.front(), "Иду за тобой.");
      }
      // Both channels ask for clan membership, and the answer comes back in the channel that was
      // used.
      case ChatChannel::Clan:
      case ChatChannel::Alliance:
        if (!world.Get<Clans>().IsMember(r.player)) return r.Refuse();
        return SayAmong(r.player, line, Companions(world).back().name, "Слышим тебя. Вечером сбор у маяка.");
      default: world.TellAll(packets::Chat(line));
    }
  }

  // The line is shown to its speaker alone. The listener must be a companion's name, since value()
  // throws otherwise.
  void SayAmong(Actor& player, const ChatMessage& line, std::string_view listener, const char* answer) {
    player.Tell(packets::Chat(line));
    // The reply is built now, while the lambda is created, so the listener's name need not outlive
    // this call.
    world.After(ThinkingSeconds, player,
                [reply = packets::Chat(Spoken(FindCompanion(world, listener).value(), line.channel,
                                              packets::Spoken(answer)))](Actor& asker) { asker.Tell(reply); });
  }

  // A companion is looked up only if there is no player of that name who has a tell function.
  void Whisper(Actor& player, ChatMessage line, const std::string& recipient) {
    const Actor* listener = world.FindPlayer(recipient);
    const auto companion = listener && listener->tell ? std::nullopt : FindCompanion(world, recipient);
    if (!listener && !companion) {
      player.Tell(sample::message::NotOnline, {{.text = recipient}});
      return player.Tell(packets::ScreenText({.text = packets::Spoken("{0} сейчас не в игре", recipient)}));
    }
    if (listener) listener->Tell(packets::Chat(line));
    // The answer comes after this call has ended, so the lambda holds its own copies of the
    // companion and the text.
    if (companion)
      world.After(ThinkingSeconds, player,
                  [this, body = *companion, text = line.text](Actor& asker) { AnswerWhisper(asker, body, text); });
    // From here on the line is the sender's echo, under the recipient's id and a name such as
    // "->Name". The listener has to be told before this change.
    line.objectId = listener ? listener->Id() : companion->objectId;
    line.name = "->" + recipient;
    player.Tell(packets::Chat(line));
  }

  // Membership is checked when the answer is due, not when the whisper was sent. A text that
  // mentions both party and clan can bring two invitations, and one that the player already
  // belongs to is left out.
  void AnswerWhisper(Actor& player, const WorldEntity& companion, std::string_view text) {
    const bool party = Mentions(text, "групп", "party"), clan = Mentions(text, "клан", "clan");  // untranslated
    const bool lacksParty = party && world.Get<Parties>().Members(player).empty(),
               lacksClan = clan && !world.Get<Clans>().IsMember(player);
    const char* answer = lacksParty || lacksClan ? "Сейчас придёт приглашение."
                         : party || clan         ? "Зачем? У тебя уже есть."
                                                 : "Привет. Нужна группа или клан? Только скажи.";
    player.Tell(packets::Chat(Spoken(companion, ChatChannel::Whisper, packets::Spoken(answer))));
    if (lacksParty) world.Get<Parties>().Invite(player, companion.name);
    if (lacksClan) world.Get<Clans>().Invite(player, companion.name);
  }

  double remarkAt = 0;
  std::size_t remarks = 0;
};

}  // namespace

void AddChat(World& world) { world.Add<Chat>(); }

}  // namespace orvessa::sandbox
