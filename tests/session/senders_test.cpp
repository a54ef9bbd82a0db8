#include "scripted_server.h"
#include "session/senders/action_senders.h"
#include "session/senders/automation_senders.h"
#include "session/senders/message_senders.h"
#include "session/senders/movement_senders.h"
#include "session/senders/pet_senders.h"
#include "session/senders/prebuilt_senders.h"
#include "session/senders/world_senders.h"

namespace orvessa {
namespace {

using namespace senders;
using testing::ElementsAre;
using testing::StartsWith;
using Senders = SessionTest;

TEST_F(Senders, SayWhetherBytesLeft) {
  ReachEntering();
  EXPECT_FALSE(Await(Appearing(*session)));
  ReachWorld();
  EXPECT_TRUE(Await(MoveToward(*session, 0x0102)));
  EXPECT_THAT(Requests(), ElementsAre("4a02010000"));

  const Task<bool> pending = Clog();
  server->Hang();
  EXPECT_FALSE(Await(pending));
  Failure();
  EXPECT_TRUE(session->Recoverable());
  EXPECT_FALSE(ErrorAs<DisposedError>(session->LastError()));
}

TEST_F(Senders, ACommandFollowsAHello) {
  ReachWorld();
  const auto hello = StartsWith("d0000f"), chat = StartsWith("49");
  for (const char* text : {" /LOC ", ".menu", ".5"}) Await(Say(*session, text, 0));
  for (const char* command : {"", "open"}) Await(TavrinCommand(*session, command));
  EXPECT_THAT(Requests(), ElementsAre(StartsWith("b3"), hello, chat, chat, hello, StartsWith("236f00")));
}

TEST_F(Senders, WhatIsRefusedSendsNothing) {
  ReachWorld();
  EXPECT_TRUE(ErrorAs<ArgumentError>(Say(*session, "." + std::string(100, 'a'), 0).Error()));
  EXPECT_EQ(Thrown([&] { RegisterAutoHuntSkill(*session, 0, {.id = 1, .passive = true}, true).Ignore(); }),
            "ArgumentError: An available active skill is required");
  EXPECT_THROW(RegisterAutoUseSkill(*session, 0, {.id = 1, .disabled = true}, true).Ignore(), ArgumentError);
  EXPECT_THROW(SendSidebar(*session, {0xD0, 1}).Ignore(), ArgumentError);
  EXPECT_THROW(SendPrimeShop(*session, {0xD1, 1, 0}).Ignore(), ArgumentError);
  EXPECT_THAT(Requests(), testing::IsEmpty());
}

TEST_F(Senders, ACancelledMacroWithdrawsOnlyItsOwnRequests) {
  ReachWorld();
  Clog().Detach();
  const CancelSource macro;
  const auto step = [&] { return Say(*session, ".buff", 0); };
  const Task<bool> withdrawn = GameSession::WithMacroRequest(step, macro.Token());
  Ping(*session).Detach();
  macro.Cancel();
  EXPECT_THROW(Await(withdrawn), CancelledError);
  EXPECT_THROW(Await(GameSession::WithMacroRequest([]() -> Task<bool> { throw IoError("ran"); }, macro.Token())),
               CancelledError);
  EXPECT_THAT(Requests(), ElementsAre("b1"));
}

TEST_F(Senders, DisposalCompletesThoseThatWait) {
  ReachWorld();
  const Task<bool> writing = Clog(), waiting = Ping(*session);
  session->Dispose();
  EXPECT_FALSE(Await(writing));
  EXPECT_FALSE(Await(waiting));
}

}  // namespace
}  // namespace orvessa
