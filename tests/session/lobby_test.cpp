/*
 * Plays the lobby's conversations against a scripted server: creating, deleting, restoring and
 * choosing a character, entering the world and coming back. An operation is a task that stays open
 * until the server's closing packet, and while it runs other requests are refused. A refused
 * request reports through its own task, whereas a broken protocol or a timeout ends the whole
 * session. Since a failed session is of no further use, tests with several cases restart it and
 * reach the lobby anew each time.
 */
#include "scripted_server.h"
#include "state/lobby/character_selection_prompt.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using Server = ScriptedServer;

class Lobby : public SessionTest {
 protected:
  Lobby() { ReachLobby(); }

  // The operation is started before this function is entered, so a refusal has to arrive through
  // the task. An exception thrown by the call itself would escape to the test.
  static std::string Refusal(Task<> operation) {
    return Thrown([&] { Await(operation); });
  }

  // The events of the request are thrown away, so the tests see only those of the creation that
  // follows.
  CharacterTemplate FetchTemplate() {
    const Task<> request = session->RequestCharacterTemplates();
    server->Answer(WireWriter().C(0x0D).D(1).D(1).D(18).Zeros(72).Bytes());
    Await(request);
    TakeEvents();
    return session->Lobby()->Templates()->at(0);
  }

  // The selection's task is finished when the prompt is there; the choice itself remains open
  // until the prompt is answered or dismissed.
  Snapshot<CharacterSelectionPrompt> GetPrompt(bool withActions) {
    const Task<> selection = session->SelectCharacter(0);
    server->Answer(Server::Prompt(withActions));
    Await(selection);
    return session->SelectionPrompt();
  }
};

TEST_F(Lobby, ACreationEndsWithTheListThatTheClientAsksFor) {
  EXPECT_EQ(Refusal(session->CreateCharacter("Ann", {}, 0, 0, 0, 0)), "InvalidOperationError: Создание недоступно");
  const CharacterTemplate elf = FetchTemplate();

  Task<> creation = session->CreateCharacter("Ann", elf, 1, 6, 0, 0);
  server->Answer({0x10, 2, 0, 0, 0});
  Await(creation);
  EXPECT_THAT(TakeEvents(), ElementsAre("Characters: Создание персонажа…", "Characters: Это имя уже занято."));

  // The refusal of the first name did not use up the templates: the same one serves again.
  creation = session->CreateCharacter("Bea", elf, 1, 6, 0, 0);
  server->Answer({0x0F, 1, 0, 0, 0});
  // Answer has consumed the creation request, so this is the client's own request for the list.
  // Until that list arrives the operation remains Create and blocks the others.
  EXPECT_EQ(Hex(server->Receive()), "d03300");
  EXPECT_EQ(session->LobbyOperation(), CharacterOperation::Create);
  EXPECT_EQ(Refusal(session->RefreshCharacters()), "InvalidOperationError: Дождись завершения предыдущего действия");
  EXPECT_EQ(Refusal(session->SelectCharacter(0)), "InvalidOperationError: Character unavailable");
  server->Send(Server::CharacterList({{501, 0}, {502, 0}}));
  Await(creation);
  EXPECT_THAT(TakeEvents(), ElementsAre("Characters: Создание персонажа…", "Characters: 2 characters",
                                        "Characters: Выбери персонажа"));
  // After the success even the template that worked before is refused.
  EXPECT_EQ(Refusal(session->CreateCharacter("Cy", elf, 0, 0, 0, 0)), "InvalidOperationError: Создание недоступно");
}

TEST_F(Lobby, ADeletedCharacterCanOnlyBeRestored) {
  EXPECT_EQ(Refusal(session->RestoreCharacter(0)), "InvalidOperationError: Удаление этого персонажа не запланировано");
  const Task<> deletion = session->DeleteCharacter(0);
  EXPECT_EQ(Hex(server->Receive()), "0d00000000");
  server->Send({0x1D});
  // A second number other than zero marks a character whose deletion is pending. It stays in the
  // list but can be neither chosen nor deleted again.
  server->Send(Server::CharacterList({{501, 600}}));
  Await(deletion);
  EXPECT_EQ(Refusal(session->DeleteCharacter(0)), "InvalidOperationError: Персонаж недоступен для удаления");
  EXPECT_EQ(Refusal(session->SelectCharacter(0)), "InvalidOperationError: Character unavailable");

  const Task<> restoration = session->RestoreCharacter(0);
  EXPECT_EQ(Hex(server->Receive()), "7b00000000");
  // No acknowledgement precedes the list here: a restoration is complete with the list alone.
  server->Send(Server::CharacterList());
  Await(restoration);
  ReachWorld();
}

TEST_F(Lobby, TheRefusalOfADeletionOutlastsTheListThatFollowsIt) {
  Task<> deletion = session->DeleteCharacter(0);
  server->Answer({0x1E, 2, 0, 0, 0});
  // Reason 2 does not end the operation; the list still belongs to it. The refusal must be told
  // last, or the list's message would cover it.
  WaitForEvents(2);
  EXPECT_TRUE(session->LobbyBusy());
  server->Send(Server::CharacterList());
  Await(deletion);
  EXPECT_EQ(TakeEvents().back(), "Characters: Сначала выйди из клана.");

  deletion = session->DeleteCharacter(0);
  // With reason 1 the operation ends at once, without a list.
  server->Answer({0x1E, 1, 0, 0, 0});
  Await(deletion);
  EXPECT_EQ(TakeEvents().back(), "Characters: Удаление не выполнено. Повтори позже.");
}

TEST_F(Lobby, WhatNobodyAskedForEndsTheSession) {
  // A refresh is pending in each case, so the packets fail not for want of an operation but
  // because they belong to another one. The two forms of 0x20 show that a surplus byte makes the
  // packet malformed.
  const std::pair<Bytes, const char*> cases[] = {
      {{0x0D, 0, 0, 0, 0}, "Unrequested character templates"},
      {{0x0F, 1, 0, 0, 0}, "Unrequested character creation acknowledgement"},
      {{0x10, 1, 0, 0, 0}, "Unrequested character creation failure"},
      {{0x1D}, "Unrequested character deletion acknowledgement"},
      {{0x1E, 1, 0, 0, 0}, "Unrequested character deletion failure"},
      {{0x4A}, "Unexpected character lobby packet 0x4A"},
      {{0x20}, "Соединение с сервером закрыто. Войди снова."},
      {{0x20, 0}, "Malformed ServerClose"},
      {{0x0A, 0, 0, 0, 0, 7, 0, 0, 0}, "Аккаунт уже используется. Заверши предыдущий сеанс."},
  };
  for (const auto& [packet, text] : cases) {
    const Task<> refresh = session->RefreshCharacters();
    server->Send(packet);
    // The refresh ends without an exception; the reason is found only in the session.
    Await(refresh);
    EXPECT_EQ(session->LastFailure(), text);
    EXPECT_FALSE(session->LobbyBusy());
    EXPECT_FALSE(session->Recoverable());
    Restart();
    ReachLobby();
  }
}

TEST_F(Lobby, AnEventForWhichThereIsNoRoomEndsTheSession) {
  const std::function<Task<>()> next[] = {
      [&] { return server->Send(Server::CharacterList()), Task<>::Done(); },
      [&] { return session->RefreshCharacters(); },
      [&] { return session->SelectCharacter(0); },
  };
  for (const auto& publish : next) {
    // Each list publishes two events, so 256 of them fill the queue to its limit of 512. Whatever
    // publishes next, a packet or an operation of the client, finds no room.
    for (int i = 0; i < 256; ++i) server->Send(Server::CharacterList());
    WaitForEvents(512);
    Await(publish());
    EXPECT_EQ(Failure(), "Incoming queue limit");
    Restart();
    ReachLobby();
  }
}

TEST_F(Lobby, ASilentServerEndsTheSession) {
  const std::pair<std::function<Task<>()>, const char*> cases[] = {
      {[&] { return session->DeleteCharacter(0); }, "Сервер не завершил действие с персонажем за 25 секунд"},
      {[&] { return session->SelectCharacter(0); }, "Сервер не подтвердил выбор персонажа за 25 секунд"},
      {[&] {
         const auto prompt = GetPrompt(true);
         return session->AnswerCharacterSelection(prompt, prompt->Confirm());
       },
       "Сервер не завершил выбор персонажа за 25 секунд"},
  };
  for (const auto& [ask, text] : cases) {
    // The operation must have begun before the clock moves, so that its 25 seconds run from here.
    const Task<> operation = ask();
    clock.Advance(25);
    Await(operation);
    EXPECT_EQ(session->LastFailure(), text);
    // A session that has failed answers later requests with the reason for its failure.
    EXPECT_EQ(Refusal(session->EnterWorld()), Concat("InvalidOperationError: ", text));
    Restart();
    ReachLobby();
  }
}

TEST_F(Lobby, PacketsBetweenChoiceAndEntryAreHeldBackAndPrecedeTheStage) {
  const Task<> selection = session->SelectCharacter(0);
  // A world packet is no confirmation, so entering is still refused after it.
  server->Answer({0x4A, 1});
  EXPECT_EQ(Refusal(session->EnterWorld()), "InvalidOperationError: Confirmed character selection required");
  server->Send({0x4A, 2});
  server->Send({0x0B, 0x42});
  Await(selection);
  // The two early packets are not among these events. They are held until EnterWorld and then come
  // before the message of the new stage, with live packets after it.
  EXPECT_THAT(TakeEvents(), ElementsAre("Entering: Вход в игровой мир…", "Entering: 0b42"));

  Await(session->EnterWorld());
  server->Send({0x4A, 3});
  WaitForEvents(4);
  EXPECT_THAT(TakeEvents(), ElementsAre("InWorld: 4a01", "InWorld: 4a02", "InWorld: В игровом мире", "InWorld: 4a03"));
}

TEST_F(Lobby, NoRequestOfAnotherThreadGetsAheadOfTheEntry) {
  ReachEntering();
  std::atomic<bool> trying = false;
  const Task<> eager = RunOnWorker([&] {
    // The flag is set before the loop starts, so the main thread enters the world only when the
    // worker is already watching the stage. Its packet is then sent as soon as the stage changes.
    for (trying = true; session->Stage() == SessionStage::Entering;) continue;
    session->SendWorld({0x99}).Detach();
  });
  WaitUntil([&] { return trying.load(); });
  ReachWorld();
  Await(eager);
  EXPECT_THAT(Requests(), ElementsAre("99"));
}

TEST_F(Lobby, AWrongAnswerToTheChoiceEndsTheSession) {
  // The updates held back are bounded twice. 3969 tiny packets exceed the number allowed; 129
  // packets of 65533 bytes are few, but make 8,453,757 bytes, just over 8 MiB.
  const std::pair<std::vector<Bytes>, const char*> cases[] = {
      {{{0x0B}, {0x0B}}, "Repeated character selection confirmation"},
      {{{0x18, 1}}, "Truncated packet"},
      {{{0x14, 1, 0, 0, 0}}, "Ошибка на игровом сервере. Попробуй войти позже."},
      {std::vector<Bytes>(3969, {0x4A}), "Character selection update limit"},
      {std::vector<Bytes>(129, Bytes(65533, 0x4A)), "Character selection update limit"},
  };
  for (const auto& [packets, text] : cases) {
    // The result is read from the session, so nobody waits for the task.
    session->SelectCharacter(0).Detach();
    for (const Bytes& packet : packets) server->Send(packet);
    EXPECT_EQ(Failure(), text);
    Restart();
    ReachLobby();
  }
}

TEST_F(Lobby, ARefusedChoiceLeavesNothingBehind) {
  const Task<> selection = session->SelectCharacter(0);
  server->Answer({0x4A, 1});
  // A list in place of the confirmation ends the choice. The packet held back until then must go
  // with it, or it would turn up in the world entered later.
  server->Send(Server::CharacterList());
  Await(selection);
  EXPECT_EQ(TakeEvents().back(), "Characters: 1 characters");
  ReachEntering();
  Await(session->EnterWorld());
  EXPECT_THAT(TakeEvents(), ElementsAre("InWorld: В игровом мире"));
}

TEST_F(Lobby, APromptIsConfirmedInTimeOrCancelled) {
  auto prompt = GetPrompt(true);
  EXPECT_EQ(TakeEvents().back(), "Characters: Персонаж уже в игре. Подтверди вход или отмени.");
  EXPECT_EQ(Refusal(session->SelectCharacter(0)), "InvalidOperationError: Character unavailable");
  // A prompt that offers actions needs an answer and cannot just be dismissed. This call throws
  // directly, not through a task.
  EXPECT_THROW(session->DismissCharacterSelection(prompt), InvalidOperationError);
  // After 30.5 seconds the prompt may no longer be confirmed, but cancelling still works, so the
  // player is not trapped in it.
  clock.Advance(30.5);
  EXPECT_THAT(Refusal(session->AnswerCharacterSelection(prompt, prompt->Confirm())), testing::HasSubstr("устарело"));

  Task<> answer = session->AnswerCharacterSelection(prompt, prompt->Cancel());
  EXPECT_EQ(server->Receive(), WireWriter().C(0x23).S("char_login cancel 7").Bytes());
  // After the cancellation the lobby stays busy as a refresh until the list arrives.
  EXPECT_EQ(session->LobbyOperation(), CharacterOperation::Refresh);
  server->Send(Server::CharacterList());
  Await(answer);

  // Both prompts were built from the same scripted packet, yet only the current one may be
  // answered. Its predecessor is kept here to show that.
  const auto stale = std::exchange(prompt, GetPrompt(true));
  EXPECT_EQ(Refusal(session->AnswerCharacterSelection(stale, stale->Cancel())),
            "InvalidOperationError: Current character selection prompt required");
  answer = session->AnswerCharacterSelection(prompt, prompt->Confirm());
  EXPECT_EQ(server->Receive(), WireWriter().C(0x23).S("char_login confirm 7 501").Bytes());
  server->Send({0x0B});
  Await(answer);
  ReachWorld();
}

TEST_F(Lobby, ANoticeIsDismissedWithoutAWordToTheServer) {
  // Dismissing is no task: the lobby is free as soon as the call returns, and the next choice can
  // begin.
  session->DismissCharacterSelection(GetPrompt(false));
  EXPECT_THAT(TakeEvents(), ElementsAre(testing::_, "Characters: Сервер сообщил об ограничении входа",
                                        "Characters: Выбери другого персонажа или повтори позже"));
  ReachWorld();
}

TEST_F(Lobby, TheWayBackFromTheWorldMayBeRefusedAndTriedAgain) {
  EXPECT_EQ(Thrown([&] { Await(session->ReturnToCharacters()); }), "InvalidOperationError: Персонаж не в игре");
  ReachWorld();
  Task<bool> returned = session->ReturnToCharacters();
  EXPECT_EQ(Thrown([&] { Await(session->ReturnToCharacters()); }), "InvalidOperationError: Запрос уже отправлен");
  EXPECT_EQ(Hex(server->Receive()), "57");
  // The number after the opcode decides: 0 refuses and leaves the player in the world, 1 consents.
  server->Send({0x71, 0, 0, 0, 0});
  EXPECT_FALSE(Await(returned));
  // With no return pending, the same opcode is an ordinary world packet and reaches the queue,
  // even at another length.
  server->Send({0x71, 9});
  WaitForEvents(1);

  returned = session->ReturnToCharacters();
  server->Answer({0x71, 1, 0, 0, 0});
  server->Send(Server::CharacterList());
  EXPECT_TRUE(Await(returned));
  EXPECT_THAT(TakeEvents(), ElementsAre("InWorld: 7109", "Characters: Выбери персонажа", "Characters: 1 characters"));
  // In the lobby a world request is not an error; its task merely yields false.
  EXPECT_FALSE(Await(session->SendWorld({0x99})));
  ReachWorld();
}

TEST_F(Lobby, AReturnThatIsNotAnsweredFailsBothItselfAndTheSession) {
  const std::string text = "Сервер не подтвердил выход. Подключитесь заново.";
  ReachWorld();
  Task<bool> returned = session->ReturnToCharacters();
  // 2 is neither consent nor refusal. The player reads the same text as after a silence, and the
  // detail keeps the real cause.
  server->Answer({0x71, 2, 0, 0, 0});
  EXPECT_EQ(Thrown([&] { Await(returned); }), "TimeoutError: " + text);
  EXPECT_THAT(session->LastFailureDetail(), testing::HasSubstr("Invalid restart response"));

  Restart();
  ReachWorld();
  returned = session->ReturnToCharacters();
  // The wait for this answer ends after 20 seconds, not after the 25 of the other lobby
  // operations.
  clock.Advance(20);
  EXPECT_EQ(Thrown([&] { Await(returned); }), "TimeoutError: " + text);
  EXPECT_EQ(session->LastFailure(), text);
}

TEST_F(Lobby, ALineThatBreaksIsMendedUnlessThePlayerWasLeaving) {
  for (const bool refused : {true, false}) {
    ReachWorld();
    const Task<bool> returned = session->ReturnToCharacters();
    if (refused) server->Answer({0x71, 0, 0, 0, 0});
    if (refused) EXPECT_FALSE(Await(returned));
    server->Hang();
    EXPECT_EQ(Failure(), "Соединение с сервером закрыто. Войди снова.");
    // After a refusal the player is still in the world, so the connection may be restored. With
    // the answer outstanding, restoring it would bring back a player who wanted to leave.
    EXPECT_EQ(session->Recoverable(), refused);
    Restart();
  }
}

}  // namespace
}  // namespace orvessa
