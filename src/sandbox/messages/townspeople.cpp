/*
 * Lets players talk to townspeople and use a notice board. Talking sends a page with the NPC's
 * greeting and a link for each service that its trade offers and that some feature handles. A
 * pressed link comes back as a bypass command, and the handlers here take the NPC from the
 * player's target, so the target has to be set before a conversation starts. The board is a fixed
 * page into which the latest notice of a player is inserted.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using namespace sample;

// A service of a trade. A townsman offers those of his trade for which a feature has called World::OnBypass.
struct Service {
  Trade trade;
  // The command may contain arguments after a blank, as in "Olympiad 3". Without an icon the link
  // has an empty one.
  const char *command, *caption, *icon = "";
};
// Links appear in the order of this table. A trade may have several rows, and each is offered or
// left out separately.
constexpr Service Services[] = {
    {Shop, "shop", "Покажите товар"},
    {TryOn, "try_on", "Хочу примерить"},
    {Warehouse, "deposit", "Оставить вещи на складе"},
    {Warehouse, "withdraw", "Забрать вещи"},
    {Freight, "freight", "Отправить посылку"},
    {Multisell, "multisell", "Что у вас на обмен?"},
    {Augmentation, "augment", "Вплавить камень в вещь"},
    {Augmentation, "augment_remove", "Вынуть камень из вещи"},
    {Recipes, "recipes", "Покажите рецепты"},
    {Henna, "henna", "Нанести татуировку"},
    {Henna, "henna_list", "Какие узоры на мне?"},
    {Henna, "henna_gift", "У меня нет красок"},
    {SkillLearning, "learn_skills", "Научите меня"},
    {SkillEnchant, "enchant_skills", "Улучшить навык"},
    {ClassTree, "class_tree", "Сменить профессию"},
    {Teleports, "teleports", "Мне нужно в дорогу", "teleport"},
    {ClanAffairs, "clan_affairs", "О делах клана"},
    {ClanAffairs, "emblem", "Логотип резиденции"},
    {ClanAffairs, "learn_clan_skills", "Чему учатся кланы?"},
    {Alliance, "alliance", "Об альянсе"},
    {Residences, "residences", "Кому принадлежат замки?"},
    {Manor, "manor", "Семена и урожай"},
    {Quests, "quests", "Есть работа?", "quest"},
    {Ferry, "ferry", "Мне нужен паром", "teleport"},
    {Ferry, "notices", "Что на доске объявлений?", "quest"},
    {ClanAffairs, "register", "Записаться в книгу гавани", "quest"},
    {Olympiad, "Olympiad 3", "Какие бои идут на арене?"},
    {Observation, "observation", "Посмотреть со стены"},
    {Pets, "pets", "О питомцах"},
    {Mounts, "mounts", "Мне бы верхом"},
};

// This page contains every tag that the client renders.
constexpr std::string_view NoticeBoard = R"html(<html><head><title>Доска объявлений</title></head><body>
<center><font color=LEVEL size=3>Доска объявлений</font><br1><img src="OVUI.SquareGray" width=160 height=1></center><br>
<p>Паром ходит <b>днём и ночью</b>, <i>даже в туман</i>. Груз тяжелее <u>сорока мер</u> оплачивается отдельно:
<strong>12 &lt; цена &lt; 40</strong>, <em>по уговору</em>.</p>
<table width=100% cellpadding=4 cellspacing=2><thead><tr bgcolor=#fff4e214><th width=50%><font color=A9B3AC>Рейс</font></th>
<th width=25% align=center><font color=A9B3AC>В пути</font></th><th width=25% align=right><font color=A9B3AC>Цена</font></th></tr></thead>
<tbody><tr><td width=50%>Остров</td><td width=25% align=center>1 мин</td><td width=25% align=right>даром</td></tr>
<tr><td width=50%>Маяк</td><td width=25% align=center><font color=F59A86>закрыт</font></td><td width=25% align=right>—</td></tr></tbody></table>
<hr><table width=100%><tr><td width=40 valign=middle><img src="icon.item_9010" width=32 height=32></td>
<td width=400 valign=middle><font color=8ED1A5>Найдена жемчужина.<br>Хозяина просят зайти к Тильде.</font></td></tr></table><hr>
<div>Оставить своё объявление</div>
<table width=100% cellpadding=2><tr><td><combobox var="kind" list="Куплю;Продам;Ищу"></td><td colspan=2><edit var="thing" value="верёвку"></td>
<td><input var="amount" value="2"></td></tr></table>
<multiedit var="remark" height=60>
<div align=right><button value="Повесить" action="bypass -h notices_post $kind $thing × $amount $remark" width=140 height=44></div>
<a action="bypass -h npc_page" icon=return>Назад</a><a>Срывать объявления запрещено.</a>
</body></html>)html";

// Joins its arguments as they are, so a caption from a player has to go through Escaped first.
std::string Link(std::string_view command, std::string_view caption, std::string_view icon = {}) {
  return Concat("<a action=\"bypass -h ", command, "\" icon=\"", icon, "\">", caption, "</a>");
}

// The ampersand must be replaced first, or the one in a new "&lt;" would be replaced again. "a<b &
// c" becomes "a&lt;b &amp; c".
std::string Escaped(std::string_view text) { return Replace(Replace(text, "&", "&amp;"), "<", "&lt;"); }

// Conversations with townspeople. Links concern the player's target. Command: "talk NAME", from any distance.
class Townspeople final : public Feature {
 public:
  explicit Townspeople(World& world) : Feature(world) {
    world.OnBypass("npc_page", [this](const Command& c) { Greet(c.player); });
    world.OnBypass("Chat", [this](const Command& c) { Greet(c.player); });
    world.OnBypass("npc_news", [this](const Command& c) {
      c.player.Tell(packets::NpcAnswer(c.player.targetId, Speaker(c.player).news.ru));
    });
    // Registering this name is also what makes the link to the board appear, since Greet leaves
    // out services without a handler.
    world.OnBypass("notices",
                   [this](const Command& c) { c.player.Tell(packets::NpcPage(c.player.targetId, Board())); });
    world.OnBypass("notices_post", [this](const Command& c) {
      // Stored in escaped form, because both the confirmation and the board put it straight into
      // markup. A new notice takes the place of the previous one for all players.
      notice = Escaped(c.Rest(0));
      Show(c.player, packets::Spoken("Объявление висит: «{0}».", notice), Link("notices", "К доске", "return"));
    });
    world.OnCommand("talk", [this, &world](const Command& c) {
      // Greet looks only at the target, so it has to be set first.
      c.player.targetId = world.Named(c.Rest(0), c.player).Id();
      Greet(c.player);
    });
  }

 private:
  std::string Board() const {
    // Must match NoticeBoard exactly, line break included, or Replace finds nothing and the notice
    // does not appear. The board has another hr, but that one is followed by a table, so the
    // notice is inserted once.
    constexpr std::string_view End = "<hr>\n<div>";  // end of the notices on the board
    return notice.empty() ? std::string(NoticeBoard)
                          : Replace(NoticeBoard, End, Concat("<hr><p>", notice, "</p>", End));
  }
  static void Show(const Actor& player, std::string_view text, std::string_view links) {
    player.Tell(packets::NpcPage(player.targetId, Concat("<html><body><p>", text, "</p>", links, "</body></html>")));
  }
  // Accepts null, so the result of FindNpc can be passed directly.
  static bool Talks(const NpcTemplate* npc) { return npc && !npc->greeting.ru.empty(); }
  // Throws if the target is gone, has no template or has no greeting. Callers can therefore use
  // the result without a check.
  const NpcTemplate& Speaker(const Actor& player) const {
    const Actor* target = world.Find(player.targetId);
    const NpcTemplate* npc = target ? FindNpc(target->body.templateId) : nullptr;
    if (!Talks(npc)) throw ArgumentError("The target has nothing to say");
    return *npc;
  }

  // Returns false for an NPC without a greeting, before anything has changed. The player's target
  // must already be this NPC, because Greet reads the target and not the argument.
  bool Talk(Actor& player, Actor& npc) override {
    if (!Talks(FindNpc(npc.body.templateId))) return false;
    // An NPC that walks or fights keeps its heading. Otherwise it turns to the player, and
    // everyone is told, so that they all see it face the same way.
    if (!npc.body.moving && npc.foeId == 0) {
      npc.body.heading = HeadingOfTravel(npc.body.position, player.body.position, npc.body.heading);
      world.TellAll(packets::RotationEnd(npc.Id(), npc.body.heading));
    }
    Greet(player);
    return true;
  }

  void Greet(Actor& player) const {
    // Comes first because it may throw, and then the player's partner stays as it was.
    const NpcTemplate& npc = Speaker(player);
    player.partnerId = player.targetId;
    std::string links;
    for (const Service& service : Services) {
      const std::string_view command = service.command;
      // Handlers are registered under the first word alone, so "Olympiad 3" is looked up as
      // "Olympiad". If there is no blank, find returns npos and substr keeps the whole command.
      if (!npc.Offers(service.trade) || !world.HasBypass(command.substr(0, command.find(' ')))) continue;
      // The client recognises the master of the arena and the teacher of clan skills by a link that contains their id.
      const bool names = service.trade == Olympiad || command == "learn_clan_skills";
      // For a target with id 268 the arena's command becomes "npc_268_Olympiad 3". Other commands
      // stay as they are in the table.
      const std::string named = names ? Concat("npc_", player.targetId, '_', command) : std::string(command);
      links += Link(named, service.caption, service.icon);
    }
    const std::string news = Link("npc_news", "Что нового в Дунмаре?");
    // Pages are aligned at the bottom. Who presses the last link repeatedly must meet "Назад" next, not a teleport.
    Show(player, npc.greeting.ru, npc.Offers(Teleports) ? news + links : links + news);
  }

  // Empty until the first post, and then the board is sent unchanged.
  std::string notice;  // the latest notice pinned up by a player
};

}  // namespace

void AddTownspeople(World& world) { world.Add<Townspeople>(); }

}  // namespace orvessa::sandbox
