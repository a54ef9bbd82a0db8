/*
 * Runs real client sessions against the sandbox servers, from sign-in through the lobby to the
 * world and back. Most tests build a SandboxStage, script a fault for a coming step with Fail
 * where they need one, act through the player and then read his status or stores. Time on the
 * stage's clock passes when a test advances it or calls LiveUntil. CatchUp is awaited before
 * checking what the servers have sent in answer.
 */
#include <set>

#include "protocol/game_packet_crypt.h"
#include "protocol/guard/guard_stream.h"
#include "protocol/packet_connection.h"
#include "runtime/tls.h"
#include "sample_game/items.h"
#include "sample_game/townspeople.h"
#include "sandbox/packets/handshake_packets.h"
#include "sandbox_stage.h"
#include "session/senders/action_senders.h"
#include "session/senders/inventory_senders.h"
#include "session/senders/message_senders.h"
#include "session/senders/movement_senders.h"
#include "state/lobby/character_selection_prompt.h"
#include "state/messages/chat.h"

namespace orvessa {
namespace {

using namespace testing;

TEST(SandboxLobby, CreatesOnlyWhatItsRulesAllow) {
  SandboxStage stage(SandboxRoad::Direct, {.maximumSlots = 6});
  SandboxPlayer& player = stage.player;
  stage.ReachLobby(player);
  // The first name differs from an existing one in case alone and still counts as taken.
  for (const auto& [name, text] :
       {std::pair{"мИРТА", "Это имя уже занято."}, std::pair{"Два слова", "Сервер не разрешает такое имя."}}) {
    EXPECT_FALSE(Await(player.Create(name)));
    EXPECT_EQ(player.Status(), text);
  }

  const CharacterTemplate kind = player.Session().Lobby()->Templates()->at(5);
  Await(player.Settle(player.Session().CreateCharacter("Вея", kind, 1, 6, 3, 2)));
  const CharacterSlot* made = player.FindCharacter("Вея");
  ASSERT_TRUE(made);
  EXPECT_THAT((std::array{made->race, made->classId, made->sex, made->hairStyle, made->hairColor, made->face}),
              ElementsAre(kind.race, kind.classId, 1, 6, 3, 2));
  // This one creation has filled the last of the six slots.
  EXPECT_FALSE(player.Session().Lobby()->HasRoom());
}

TEST(SandboxLobby, ANewCharacterHasANumberThatNoEarlierStartGave) {
  std::set<int> numbers;
  for (int start = 0; start < 2; ++start) {
    SandboxStage stage;
    // Each stage has a clock of its own, so the second start is moved an hour on, before the
    // character is created, to differ from the first.
    stage.clock.Advance(3600 * start);
    stage.ReachLobby(stage.player);
    ASSERT_TRUE(Await(stage.player.Create("Вея")));
    numbers.insert(stage.player.FindCharacter("Вея")->objectId);
  }
  EXPECT_EQ(numbers.size(), 2u);
}

TEST(SandboxLobby, DeletionTakesItsTimeAndCanBeTakenBack) {
  SandboxStage stage;
  SandboxPlayer& player = stage.player;
  stage.ReachLobby(player);
  GameSession& session = player.Session();
  // The fault is used up by one request: the first deletion is refused, and the same call below
  // goes through.
  stage.servers.Fail(SandboxStep::Delete, SandboxFault::Refuse(2));
  Await(player.Settle(session.DeleteCharacter(1)));
  EXPECT_EQ(player.Status(), "Сначала выйди из клана.");

  Await(player.Settle(session.DeleteCharacter(1)));
  Await(player.Settle(session.RestoreCharacter(4)));
  EXPECT_TRUE(player.FindCharacter("Гарук")->CanEnter());
  // Stops one second short of the end, so that the remaining time reads 1 and the character is
  // still listed. The next second removes him.
  stage.clock.Advance(player.FindCharacter("Дорн")->deleteSeconds - 1);
  Await(player.Settle(session.RefreshCharacters()));
  EXPECT_EQ(player.FindCharacter("Дорн")->deleteSeconds, 1);

  stage.clock.Advance(1);
  Await(player.Settle(session.RefreshCharacters()));
  EXPECT_FALSE(player.FindCharacter("Дорн"));
  // The list is now shorter, and the name must still lead to the right character.
  Await(player.Enter("Гарук"));
  EXPECT_EQ(player.Self().name, "Гарук");
}

TEST(SandboxLobby, AsksAndTellsBeforeEnteringAndMayKeepThePlayer) {
  SandboxStage stage;
  SandboxPlayer& player = stage.player;
  // Has to be scripted before ReachWorld, which sends the selection that it answers.
  stage.servers.Fail(SandboxStep::Select, SandboxFault::EntryNotice("Подожди минуту"));
  stage.ReachWorld();
  GameSession& session = player.Session();
  EXPECT_EQ(player.Status(), "Сервер сообщил об ограничении входа");
  session.DismissCharacterSelection(session.SelectionPrompt());

  stage.servers.Fail(SandboxStep::Select, SandboxFault::StillInGame());
  Await(player.Enter("Лиора"));
  Await(
      player.Settle(session.AnswerCharacterSelection(session.SelectionPrompt(), session.SelectionPrompt()->Cancel())));
  EXPECT_EQ(player.Status(), "Выбери персонажа");

  Await(player.Enter("Лиора"));
  stage.servers.Fail(SandboxStep::Return, SandboxFault::Refuse());
  // The first request uses up the refusal, so the second one succeeds.
  EXPECT_FALSE(Await(player.ReturnToLobby()));
  EXPECT_TRUE(Await(player.ReturnToLobby()));
  // Мирта was the first to be selected, but the highlight belongs to Лиора, who entered last.
  EXPECT_TRUE(player.FindCharacter("Лиора")->highlighted);
  EXPECT_FALSE(player.FindCharacter("Мирта")->highlighted);
}

TEST(SandboxServers, ASilencedStepIsDoneAfterResume) {
  SandboxStage stage(SandboxRoad::Direct, {.worlds = SandboxWorld::Several()});
  stage.servers.Fail(SandboxStep::WorldList, SandboxFault::Silence());
  const Task<> signIn = stage.player.SignIn("SandBox", Secret(stage.servers.Password()));
  // Resuming before the request has arrived would prove nothing, so the test first waits until the
  // step is reached, then gives a wrong completion five frames to show itself.
  WaitUntil([&] { return stage.servers.Reached(SandboxStep::WorldList) == 1; });
  support::RunFrames(5);
  EXPECT_FALSE(signIn.IsCompleted());
  stage.servers.Resume();
  Await(signIn);
  EXPECT_THAT(stage.player.Worlds(),
              ElementsAre(Field(&GameServerEntry::characterCount, 5), Field(&GameServerEntry::players, 500),
                          Field(&GameServerEntry::up, false)));
}

TEST(SandboxServers, TheGameServerTakesNobodyWhomTheLoginServerHasNotSent) {
  SandboxStage stage;
  stage.servers.Fail(SandboxStep::GameKey, SandboxFault::Cut());  // leaves the account's keys unused
  EXPECT_THROW(stage.ReachLobby(stage.player), PlayerStoppedError);
  const auto game = std::make_shared<PacketConnection>();
  Await(game->Connect(stage.servers.Host(), stage.player.Worlds()[0].port, {}));
  Await(game->Send(WireWriter().C(0x0E).D(520).Bytes(), {}));
  const Bytes key = Await(game->Receive({}));
  // The opening and its answer travel without the crypt, because the key is in that answer: eight
  // bytes after the first two. Everything later must pass through it.
  game->SetCrypt(std::make_shared<GamePacketCrypt>(ByteSpan(key).subspan(2, 8), true));
  Await(game->Send(WireWriter().C(0x2B).S(stage.servers.Login()).Zeros(16).Bytes(), {}));
  EXPECT_EQ(Await(game->Receive({})), packets::Kick(4));

  const GuardProfile route = stage.servers.Transport(SandboxRoad::Tunnelled).profile;
  const auto tunnel =
      std::make_shared<GuardStream>(Await(ConnectTls(route.host, route.gamePort, {.onlyRoots = {route.root}}, {})));
  // The TLS connection is made outside the expectation with the route's own root, so the refusal
  // has to come from opening the tunnel.
  EXPECT_THROW(Await(tunnel->Open({GuardOpening::GameRole, route.serverId, std::string(64, 'a')}, {})),
               GuardRejectedError);
}

TEST(SandboxServers, ATicketAdmitsForAMinuteByTheClockOfTheServers) {
  static ManualClock ahead;  // the player's clock, which his workers read for a moment after his end
  ManualClock clock;
  // The player's clock runs an hour ahead. If it counted for the ticket, the try after 59 seconds
  // would fail as well.
  ahead.SetUtc(clock.Utc() + 3600 * TicksPerSecond);
  SandboxServers servers({.clock = &clock});
  TransportOptions transport = servers.Transport(SandboxRoad::Tunnelled);
  transport.clock = &ahead;
  for (const int seconds : {60, 59}) {
    SandboxPlayer player(transport, servers.Host(), servers.Port(SandboxRoad::Tunnelled));
    Await(player.SignIn(servers.Login(), Secret(servers.Password())));
    const int before = servers.Reached(SandboxStep::GameTunnel);
    // Silence holds the request at the tunnel while the ticket ages. Both tries share the servers,
    // so the wait compares with the count taken before.
    servers.Fail(SandboxStep::GameTunnel, SandboxFault::Silence());
    const Task<> choice = player.ChooseWorld(1);
    WaitUntil([&] { return servers.Reached(SandboxStep::GameTunnel) > before; });
    clock.Advance(seconds);
    servers.Resume();
    // Thrown gives an empty text when nothing is thrown: 59 seconds must pass, and 60 must already
    // fail.
    EXPECT_EQ(Thrown([&] { Await(choice); }).empty(), seconds < 60) << seconds;
  }
}

TEST(SandboxServers, TheWorldsTimeRunsOnlyForAPlayerAndStopEndsEverything) {
  ManualClock clock;
  SandboxServers servers({.clock = &clock});
  TransportOptions transport = servers.Transport();
  // The player gets another clock, so that his own timers do not appear in the counts below.
  transport.clock = &SandboxStage::NewClock();
  SandboxPlayer player(transport, servers.Host(), servers.Port());
  Await(player.SignIn(servers.Login(), Secret(servers.Password())));
  Await(player.ChooseWorld(1));
  EXPECT_EQ(clock.Timers(), 0);
  Await(player.Enter("Мирта"));
  EXPECT_EQ(clock.Timers(), 1);
  Await(player.ReturnToLobby());
  EXPECT_EQ(clock.Timers(), 0);

  Await(player.Enter("Дорн"));
  servers.Stop();
  EXPECT_EQ(clock.Timers(), 0);
  // Connections close and the player learns of it some time after Stop, so both are waited for,
  // unlike the timer, which is gone at once.
  WaitUntil([&] { return servers.Connections() == 0 && !player.LastFailure().empty(); });
}

TEST(SandboxWorld, ItsInhabitantsWalkFightTalkAndComeBack) {
  SandboxStage stage;
  stage.ReachWorld();
  const WorldState& world = stage.player.Stores().world;
  // Counts neither doors, seats and screens nor players who sit in their stores.
  const auto isAlive = [](const auto& entry) { return !entry.second->door && !entry.second->HasStoreSign(); };
  // The one on top is the player himself.
  EXPECT_EQ(std::ranges::count_if(world.Entities(), isAlive), SandboxOptions::AllInhabitants + 1);
  std::set<int> walkers;
  stage.LiveUntil([&] {
    for (const auto& [id, actor] : world.Entities()) {
      if (actor->moving) walkers.insert(id);
    }
    // The townspeople are taken off because they stay in place. The comparison is exact, so a
    // townsman who walked would keep the wait from ending.
    return walkers.size() == SandboxOptions::AllInhabitants - std::size(sample::Townspeople) &&
           stage.log.Count(" rises again") > 0 && stage.log.Count(" speaks") > 0;
  });
  EXPECT_THAT(stage.log.All(LogLevel::Warning), IsEmpty());
  // The value is negative until a round trip has been measured.
  stage.LiveUntil([&] { return stage.player.Session().RoundTripMilliseconds() >= 0; });
}

TEST(SandboxWorld, CorrectsOnlyAPositionThatIsFarOff) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  for (const int off : {100, 1000}) {
    Await(
        senders::ReportPosition(stage.player.Session(), {SandboxSquare.x + off, SandboxSquare.y, SandboxSquare.z}, 0));
    Await(stage.player.CatchUp());
    // The log count adds up over both passes, so the small offset goes first and must leave it at
    // 0; the large one brings it to 1.
    EXPECT_EQ(stage.log.Count("is put back to (82550, 148200)"), off == 1000);
  }
}

TEST(SandboxWorld, AFallenPlayerRestartsOnTheSquare) {
  CharacterSlot frail = SandboxCharacter("Хилый", 1);
  // With a single point of health the first blow that lands is enough.
  frail.hp = 1;
  frail.position = {80000, 148000, -3470};  // before the gate, where the wolf is
  SandboxStage stage(SandboxRoad::Direct, {.accounts = {{"a", "secret", {frail}}}, .inhabitants = 1});
  stage.ReachWorld("Хилый");
  SandboxPlayer& player = stage.player;
  player.AttackBeast().Ignore();
  stage.LiveUntil([&] { return player.Self().dead; });
  const DeathOptions death = *player.Stores().world.lifecycle.Deaths().Find(player.Self().objectId);
  Await(player.Session().SendWorld(WorldActionRequests::Restart(death, 0)));
  Await(player.CatchUp());
  EXPECT_FALSE(player.Self().dead);
  EXPECT_EQ(player.Self().hp, frail.maxHp);
  EXPECT_EQ(player.Self().position, SandboxSquare);
}

TEST(SandboxWorld, AKilledBeastIsDeselectedWhileItStillLiesThere) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  const WorldStores& stores = stage.player.Stores();
  stage.servers.RunCommand("mobs 1 60");
  stage.player.AttackBeast().Ignore();
  // The id has to be noted while the beast is selected, since the target falls back to 0 at its
  // death.
  stage.LiveUntil([&] { return stores.TargetId() != 0; });
  const int beast = stores.TargetId();
  stage.LiveUntil([&] { return stores.TargetId() == 0; });
  EXPECT_TRUE(stores.world.Find(beast)->dead);
}

TEST(SandboxWorld, AFallenCompanionStaysSelectedForAScrollOfRevival) {
  constexpr int PetAttack = 16;
  constexpr double Wait = 3;
  SandboxStage stage;
  stage.ReachWorld();
  const WorldStores& stores = stage.player.Stores();
  for (const char* command : {"teleport isle", "pet", "target Белый волк"}) stage.servers.RunCommand(command);
  Await(senders::UseAction(stage.player.Session(), PetAttack, false, false));
  // The attack goes through the session while the commands act on the servers directly. Without
  // this wait the target could change to the cub before the attack on the wolf is handled.
  Await(stage.player.CatchUp());
  stage.servers.RunCommand("target Волчонок");
  stage.servers.RunCommand(Concat("give ", sample::item::ScrollOfRevival));
  Await(stage.player.CatchUp());
  const int cub = stores.TargetId();
  stage.LiveUntil([&] { return stores.world.Find(cub)->dead; });
  // Leaves time for a deselection to happen. The scroll is then used without naming a target, so
  // the revival shows that the cub has stayed selected.
  const double later = stage.clock.Now() + Wait;
  stage.LiveUntil([&] { return stage.clock.Now() > later; });

  for (const auto& [id, item] : *stores.inventorySkills.Items()) {
    if (item->itemId == sample::item::ScrollOfRevival) Await(senders::UseInventoryItem(stage.player.Session(), id));
  }
  Await(stage.player.CatchUp());
  EXPECT_FALSE(stores.world.Find(cub)->dead);
}

TEST(SandboxWorld, PlayersSeeAndHearEachOtherAndASecondSignInTakesOver) {
  SandboxStage stage(
      SandboxRoad::Direct,
      {.accounts = {SandboxAccount::Own(), {"guest", "secret", {SandboxCharacter("Гость", 5)}}}, .inhabitants = 0});
  stage.ReachWorld();
  const int hostId = stage.player.Self().objectId;
  SandboxPlayer guest = stage.NewPlayer();
  Await(guest.SignIn("guest", Secret("secret")));
  Await(guest.ChooseWorld(1));
  Await(guest.Enter("Гость"));
  EXPECT_EQ(guest.Stores().world.Find(hostId)->name, "Мирта");

  Await(guest.Say("всем"));
  Await(senders::Say(guest.Session(), "тебе", ChatChannel::Whisper, "мирта"));
  Await(senders::Say(guest.Session(), "не тебе", ChatChannel::Whisper, "Эйра"));
  // The guest goes first, so the servers have handled his messages before the host catches up with
  // what they passed on.
  Await(guest.CatchUp());
  Await(stage.player.CatchUp());
  const auto says = [](const char* text) { return Pointee(Field(&ChatMessage::text, text)); };
  EXPECT_THAT(stage.player.Stores().chat.Messages(), ElementsAre(says("всем"), says("тебе")));

  SandboxPlayer twin = stage.NewPlayer();
  // The twin signs in with the host's account, which ends the host's session and takes his
  // character out of the guest's sight.
  stage.ReachLobby(twin);
  WaitUntil([&] { return !stage.player.LastFailure().empty() && !guest.Stores().world.Find(hostId); });
  EXPECT_EQ(stage.player.LastFailure(), "Аккаунт уже используется. Заверши предыдущий сеанс.");
}

}  // namespace
}  // namespace orvessa
