/*
 * Exercises the session's event queue directly, without a server or a second thread. Packets are
 * offered until the queue hands back a task, which completes once enough room is free; taking
 * events creates that room. The tests cover the limits by count and by bytes, the thinning out of
 * movement while the consumer lags, and the merging, dropping and status summary of background
 * mode. Expected packets are compared byte for byte, so the order of what remains counts as well.
 */
#include <gmock/gmock.h>

#include "protocol/wire_writer.h"
#include "runtime/errors.h"
#include "session/queue/session_event_queue.h"
#include "support/allocations.h"

namespace orvessa {
namespace {

// Me is the id that GoToBackground seeds as the own character; Other stands for somebody else.
constexpr int Me = 5, Other = 77;
constexpr int Hp = 9, Mp = 11, Cp = 32;

// A packet about an actor: the bytes before the actor's id, the id, and a mark that distinguishes it from similar
// packets.
Bytes About(Bytes opening, int actor, int mark = 0) { return WireWriter().B(opening).D(actor).C(mark).Bytes(); }

Bytes Move(int actor, int mark = 0) { return WireWriter().C(0x2F).D(actor).D(mark).Zeros(20).Bytes(); }

Bytes Status(int actor, std::vector<std::pair<int, int>> values, int flag = 0) {
  WireWriter writer;
  writer.C(0x18).D(actor).D(0).C(flag).C(static_cast<int>(values.size()));
  for (const auto& [id, value] : values) id == Hp ? writer.C(id).Q(value) : writer.C(id).D(value);
  return writer.Bytes();
}

class EventQueue : public testing::Test {
 protected:
  // Publishes a packet. Returns the wait for room, if there is none.
  std::optional<Task<>> Offer(Bytes packet) { return queue.PublishWorld(packet, clock.Now()); }

  // An assertion that fails here leaves only this helper, not the test that called it.
  void Arrive(const std::vector<Bytes>& packets) {
    for (const Bytes& packet : packets) ASSERT_FALSE(Offer(packet));
  }

  // Returns the wait of the first packet that found no room. This ends only with a packet that the
  // current mode neither merges nor drops, such as 0x4A.
  Task<> Fill(const Bytes& packet = {0x4A}) {
    while (true) {
      if (const auto wait = Offer(packet)) return *wait;
    }
  }

  // The number is checked before an event is taken, since the other order would lose one. The last
  // event stays in the member, where a test can look at its stage.
  std::vector<Bytes> Take(int most = INT_MAX) {
    std::vector<Bytes> packets;
    while (std::ssize(packets) < most && queue.TryEvent(event)) packets.push_back(event.packet);
    return packets;
  }

  // The summary is seeded before the switch, so the first background packet already has a status
  // to change.
  void GoToBackground() {
    queue.SeedBackgroundStatus(Me, {.name = "Hero", .level = 1, .hp = 50});
    queue.SetBackground(true);
  }

  ManualClock clock;
  SessionEventQueue queue{clock};
  SessionEvent event;
};

TEST_F(EventQueue, AFullQueueHoldsTheReceiverUntilAQuarterIsFree) {
  const Task<> room = Fill();
  clock.Advance(2);
  EXPECT_EQ(queue.Metrics().count, 512);
  EXPECT_EQ(queue.Metrics().oldestAgeSeconds, 2);
  EXPECT_TRUE(queue.IsReceiverHeldBack());
  // An event of the session's own cannot wait for room, so it throws where a packet would get a
  // task.
  EXPECT_THROW(queue.Publish({.stage = SessionStage::Characters}), DataError);
  // A quarter of 512 is 128: after 127 the receiver still waits, and one more releases it.
  Take(127);
  EXPECT_FALSE(room.IsCompleted());
  Take(1);
  EXPECT_TRUE(room.IsCompleted());
  Arrive({{0x4A}});
  EXPECT_FALSE(queue.IsReceiverHeldBack());
  // There is room by now; the packet is refused for its length alone.
  EXPECT_THROW(Offer(Bytes(65534)), DataError);
}

TEST_F(EventQueue, BytesAreBoundedInEveryMode) {
  queue.SetBackground(true);
  // 32 MiB hold 1024 packets of 32768 bytes, far fewer than the background's limit by count. A
  // quarter is therefore 256 packets.
  const Task<> room = Fill(Bytes(32768, 0x4A));
  EXPECT_EQ(queue.Metrics().bytes, 32 << 20);
  Take(255);
  EXPECT_FALSE(room.IsCompleted());
  Take(1);
  EXPECT_TRUE(room.IsCompleted());
}

TEST_F(EventQueue, ABacklogRaisesTheLimitUntilItIsWorkedOff) {
  // 600 events exceed the usual 512, and the limit becomes 4096 instead of the backlog being
  // refused.
  queue.PublishBacklog(std::vector<SessionEvent>(600, {.packet = {0x4A}}));
  const Task<> room = Fill();
  EXPECT_EQ(queue.Metrics().count, 4096);
  queue.SetBackground(true);
  EXPECT_TRUE(room.IsCompleted());
  Fill().Ignore();
  EXPECT_EQ(queue.Metrics().count, 16384);

  queue.SetBackground(false);
  // With 513 left the raised limit still holds and a packet fits, making 514. Taking two leaves
  // 512, the usual limit returns, and the queue is full at once.
  Take(16384 - 513);
  EXPECT_FALSE(Offer({0x4A}));
  Take(2);
  EXPECT_TRUE(Offer({0x4A}));
}

TEST_F(EventQueue, ItsEndWakesTheReceiverAndLeavesOnlyTheLastWord) {
  const Task<> room = Fill();
  queue.End({.stage = SessionStage::Failed});
  EXPECT_TRUE(room.IsCompleted());
  // After the end, packets are accepted without a wait but discarded, so a receiver still running
  // is not stuck.
  Arrive({{0x4A}});
  queue.Publish({.stage = SessionStage::Characters});
  EXPECT_EQ(Take().size(), 1);
  EXPECT_EQ(event.stage, SessionStage::Failed);
}

TEST_F(EventQueue, MovementIsThinnedOutOnlyWhileTheMainThreadIsBehind) {
  for (int i = 0; i < 200; ++i) Arrive({Move(Other, i)});
  // The first 128 moves all stay. From then on one place is reused for the newest: 129 kept and 71
  // replaced make 200.
  EXPECT_EQ(queue.Metrics().count, 129);
  EXPECT_EQ(queue.Counts().foregroundSuperseded, 71);

  // The same id after a removal is another actor.
  Arrive({About({0x08}, Other), Move(Other, 200)});
  Take(128);
  EXPECT_EQ(Take(), (std::vector{Move(Other, 199), About({0x08}, Other), Move(Other, 200)}));
  // Replaced packets must give their bytes back too, or the byte limit would slowly fill up.
  EXPECT_EQ(queue.Metrics().bytes, 0);
}

TEST_F(EventQueue, ASteadyStreamAllocatesNothing) {
  std::vector<Bytes> crowd;
  // 300 actors move, and the first hundred of them twice, so both new and repeated ids occur in a
  // frame.
  for (int i = 0; i < 400; ++i) crowd.push_back(Move(1 + i % 300));
  Bytes packet;
  const auto frame = [&] {
    for (const Bytes& move : crowd) {
      // Assigning reuses the capacity of the buffer, so the test adds no allocation of its own.
      packet.assign(move.begin(), move.end());
      ASSERT_FALSE(queue.PublishWorld(packet, 0));
    }
    while (queue.TryEvent(event)) continue;
  };
  // The first frames may allocate until the buffers have grown; only the fourth is counted.
  for (int i = 0; i < 3; ++i) frame();
  const support::Allocations allocations;
  frame();
  EXPECT_EQ(allocations.Count(), 0);
}

TEST_F(EventQueue, TheBackgroundKeepsWhatWillMatterAfterwards) {
  const auto of = [](Byte opcode, int mark = 0) { return About({opcode}, Other, mark); };
  const Bytes ownSkill = About({0x48, 0, 0, 0, 0}, Me);
  Bytes overlong = Status(Other, {{Hp, 1}});
  overlong.push_back(0);
  // Each case pairs what arrives with what is kept. A later packet may make earlier ones of the
  // same actor pointless, as the removal 0x08 does with all five before it, but packets with id 0
  // are never merged. The merged status stands where the newer one stood: Hp becomes 3, Mp stays 2
  // and Cp is appended.
  const std::pair<std::vector<Bytes>, std::vector<Bytes>> cases[] = {
      {{of(0x2F), Move(78), of(0x72), of(0x47), Move(0), Move(0)}, {Move(78), of(0x47), Move(0), Move(0)}},
      {{of(0x2F), of(0x79, 1), of(0x79, 2)}, {of(0x2F), of(0x79, 2)}},
      {{of(0x7A), of(0x28, 1), of(0x61), of(0x28, 2)}, {of(0x61), of(0x28, 2)}},
      {{of(0x2F), of(0x79), of(0x61), of(0x28), Status(Other, {}), of(0x08)}, {of(0x08)}},
      {{of(0x27), of(0x33), of(0x49), About({0x54, 0, 0, 0, 0}, Other), of(0x9E), ownSkill, of(0x4A)},
       {ownSkill, of(0x4A)}},
      {{Status(Other, {{Hp, 1}, {Mp, 2}}, 7), of(0x4A), Status(Other, {{Cp, 4}, {Hp, 3}})},
       {of(0x4A), Status(Other, {{Hp, 3}, {Mp, 2}, {Cp, 4}}, 1)}},
      {{Status(Other, {{Mp, 2}}), overlong}, {Status(Other, {{Mp, 2}}), overlong}},
  };
  GoToBackground();
  for (const auto& [arriving, kept] : cases) {
    Arrive(arriving);
    EXPECT_EQ(Take(), kept);
    EXPECT_EQ(queue.Metrics().bytes, 0);
  }
  // The five dropped packets are all from the fifth case. The merged ones are 2, 1, 2, 5 and 1
  // from the first four cases and the sixth.
  EXPECT_EQ(queue.Counts().backgroundDropped, 5);
  EXPECT_EQ(queue.Counts().backgroundMerged, 11);
}

TEST_F(EventQueue, AnOldStatusIsNeverMovedPastNewerHealth) {
  const Bytes older = Status(Other, {{Hp, 1}}), newer = Status(Other, {{Mp, 2}});
  // The actor's id stands at a different offset in several of these, so each opening shows that it
  // is found there.
  const Bytes openings[] = {
      {0x32}, {0x0C}, {0x8B}, {0x92}, {0xB2, 1}, {0xFE, 0x5F, 0x01}, {0xB6, 1, 0, 0, 0}, {0xFE, 0x55, 0x02, 9, 9}};
  GoToBackground();
  for (const Bytes& opening : openings) {
    Arrive({older, About(opening, Other), newer});
    EXPECT_EQ(Take(), (std::vector{older, About(opening, Other), newer}));
    Arrive({older, About(opening, Other + 1), newer});
    // For another actor the packet is no obstacle: the two statuses become one.
    EXPECT_EQ(Take().size(), 2);
  }

  // Nor is it moved past a status that arrived while the player glanced at the game.
  Arrive({older});
  queue.SetBackground(false);
  Arrive({Status(Other, {{Hp, 9}})});
  queue.SetBackground(true);
  Arrive({newer});
  EXPECT_EQ(Take(), (std::vector{older, Status(Other, {{Hp, 9}}), newer}));
}

TEST_F(EventQueue, TheSummaryTakesAStatusWithATailButNoneThatIsCutShort) {
  Bytes longer = Status(Me, {{Hp, 40}}), shorter = Status(Me, {{Hp, 30}, {Mp, 3}});
  longer.push_back(0);
  shorter.pop_back();
  GoToBackground();
  Arrive({longer, shorter});
  // The cut status had its Hp value of 30 complete, yet nothing is taken from it, so 40 remains.
  EXPECT_EQ(queue.BackgroundStatus().hp, 40);
}

TEST_F(EventQueue, TheSummaryFollowsTheOwnCharacterInTheBackground) {
  std::vector<std::string> seen;
  const Subscription listener = queue.BackgroundStatusChanged().Subscribe([&] {
    const BackgroundCharacterStatus s = queue.BackgroundStatus();
    seen.push_back(
        Concat(s.level, " ", s.hp, "/", s.maxHp, " ", s.mp, s.dead ? " dead" : "", s.autoFarm ? " auto" : ""));
  });
  // Blocks 0 to 4, and 27.
  WireWriter info;
  info.C(0x32).D(Me).D(0).H(30).B(Bytes{0xF8, 0, 0, 0x10}).D(0).H(23).SS("Al").Zeros(11).D(40).H(3).C(0);
  info.H(14).D(900).D(1).D(1).H(14).D(800).D(70).D(1);
  // Initialised from left to right: the first copy is made before the last field is appended, so
  // it differs only in lacking its end.
  const Bytes cut = info.Bytes(), whole = info.H(0).Bytes();

  Arrive({Status(Me, {{Hp, 7}})});
  GoToBackground();
  Arrive({Status(Other, {{Hp, 1}}),
          Status(Me, {{Hp, 50}}),
          Status(Me, {{Hp, 40}, {Mp, 3}}),
          cut,
          About({0x00}, Me),
          whole,
          About({0x01}, Me),
          whole,
          {0xFE, 0x20, 0x02, 0, 0, 2},
          {0xFE, 0x20, 0x02, 0, 0, 1}});
  // An equal status, another's status and the cut packet raise no event. While the character is
  // dead, the full packet changes the level and maximum but neither hp nor mp; after the revival
  // the same packet brings 800 and 70.
  EXPECT_THAT(seen, testing::ElementsAre("1 40/0 3", "1 0/0 3 dead", "40 0/900 3 dead", "40 0/900 3", "40 800/900 70",
                                         "40 800/900 70 auto"));
}

}  // namespace
}  // namespace orvessa
