/*
 * Feeds scripted packets through a real session into a drain and checks what its consumers,
 * observers and owner get to see. Packets wait in the session's queue until a call to the drain,
 * which applies a limited number and returns how many. What the callbacks are told, the crash
 * reports and the log lines are collected in the fixture, so a test can compare both the order of
 * events and the treatment of failing packets.
 */
#include "session/drain/event_drain.h"

#include "measure/crash_reports.h"
#include "scripted_server.h"
#include "state/packet_checks.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

class Drain : public SessionTest {
 protected:
  // The second byte of a packet decides how its consumer fares.
  enum Fate : Byte { Fine, Malformed, Unsupported, Bug, Slow };

  // This consumer reads the second byte unchecked, so a packet that reaches it must have at least
  // two.
  Drain() {
    chain.Set(PacketConsumer::World, [this](const WorldPacket& packet) {
      Demand(packet.bytes[1] != Malformed, "Truncated packet");
      DemandSupported(packet.bytes[1] != Unsupported, "Unsupported mask");
      if (packet.bytes[1] == Bug) throw KeyNotFoundError("No such window");
      // Time passes inside the consumer, which makes the packet use up the drain's time allowance.
      if (packet.bytes[1] == Slow) clock.Advance(0.03);
      return true;
    });
  }

  // Waits for what was left over plus the new packets, so that the drain never runs before they
  // have arrived. An empty list just drains the remainder.
  int Apply(const std::vector<Bytes>& packets) {
    const int queued = session->ReadQueueMetrics().count;
    for (const Bytes& packet : packets) server->Send(packet);
    WaitForEvents(queued + static_cast<int>(packets.size()));
    return drain.Drain(session);
  }

  std::vector<std::string> told;
  std::vector<std::string> reports;
  const Subscription reporter = CrashReports::Reported().Subscribe(
      [this](const CrashReports::Problem& problem) { reports.push_back(Concat(problem.kind, ": ", problem.title)); });
  support::LogLines log;
  PacketChain chain;
  EventDrain drain{
      chain,
      {.showMessage = [this](const std::string& text) { told.push_back(text); },
       .observeEvent = [this](GameSession&, const SessionEvent& event) { told.emplace_back(StageName(event.stage)); },
       .prepareWorld = [this](GameSession&, ByteSpan packet) { told.push_back(Hex(packet)); }},
      clock};
};

TEST_F(Drain, HandsTheSessionsOwnEventsToItsOwner) {
  ReachLobby();
  const Task<> selection = session->SelectCharacter(0);
  server->ConfirmSelection();
  Await(selection);
  drain.Drain(session);
  session->Abort(std::make_exception_ptr(IoError("Связи нет")));
  drain.Drain(session);
  // The confirmation 0b42 goes to prepareWorld alone: no stage name follows it, unlike the two
  // messages.
  EXPECT_THAT(told, ElementsAre("Вход в игровой мир…", "Entering", "0b42", "Связи нет", "Failed"));
  EXPECT_THAT(reports, ElementsAre("disconnect: Связи нет"));
}

TEST_F(Drain, TheFirstConsumerThatTakesAPacketEndsTheChainAndObserversSeeAll) {
  ReachWorld();
  const auto taking = [this](const char* name, Byte opcode) {
    return [=, this](const WorldPacket& packet) { return told.emplace_back(name), packet.bytes[0] == opcode; };
  };
  chain.Set(PacketObserver::GroundItems, [&](const WorldPacket& packet) { told.push_back(Hex(packet.bytes)); });
  chain.Set(PacketConsumer::Combat, taking("combat", 0x33));
  chain.Set(PacketConsumer::Weather, taking("weather", 0x44));
  Apply({{0x44, Bug}, {0x33, Bug}});
  // Weather is asked before combat although it was set later, so the order of setting does not
  // count. Each packet reaches the observer after its consumer.
  EXPECT_THAT(told, ElementsAre("weather", "4403", "weather", "combat", "3303"));
}

TEST_F(Drain, TakesMoreOnlyWhenTheQueueIsBothLongAndLate) {
  ReachWorld();
  EXPECT_EQ(Apply(std::vector<Bytes>(200, {0x4A, Fine})), 64);
  clock.Advance(1);
  // Of 200 packets 136 are left, but an age of one second is not yet late. At 1.25 seconds the
  // remaining 72 go in one call.
  EXPECT_EQ(Apply({}), 64);
  clock.Advance(0.25);
  EXPECT_EQ(Apply({}), 72);

  // One packet of 0.03 s exhausts the usual allowance. With 66 waiting and late, two fit; with 64
  // left the queue no longer counts as long, and it is one again.
  EXPECT_EQ(Apply(std::vector<Bytes>(67, {0x4A, Slow})), 1);
  clock.Advance(1.25);
  EXPECT_EQ(Apply({}), 2);
  EXPECT_EQ(Apply({}), 1);
}

TEST_F(Drain, TheSixthMalformedPacketOfAWindowEndsTheSession) {
  ReachWorld();
  const Bytes bad{0x4A, Malformed};
  Apply({{0x11, Malformed}, {0x5F, Malformed}, {0x21, Malformed}, bad, bad});
  EXPECT_THAT(Requests(), ElementsAre("14", testing::StartsWith("50"), "14"));
  // More than ten seconds later a new window has begun, so five more faults are borne. The seven
  // log lines are the two bad packets from before and these five.
  clock.Advance(10.5);
  Apply({bad, bad, bad, bad, bad});
  EXPECT_EQ(log.Count("dropped packet 0x4a (2 bytes): DataError: Truncated packet"), 7);
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);

  // The sixth fault stops the drain at once: the good packet behind it is not applied. The next
  // call delivers the failure.
  EXPECT_EQ(Apply({bad, {0x4A, Fine}}), 1);
  Apply({});
  EXPECT_THAT(told, ElementsAre("Ошибка пакета: Truncated packet", "Truncated packet", "Failed"));
  EXPECT_THAT(reports, ElementsAre("packet-fault: DataError: Truncated packet", testing::StartsWith("disconnect: ")));
  EXPECT_EQ(session->Stage(), SessionStage::Failed);
  EXPECT_FALSE(session->Recoverable());
}

TEST_F(Drain, NeitherWhatWeDoNotSupportNorOurOwnBugsEndIt) {
  ReachWorld();
  Apply(std::vector<Bytes>(9, {0x11, Unsupported}));
  EXPECT_EQ(log.Count("Unsupported mask"), 9);
  EXPECT_THAT(Requests(), testing::IsEmpty());

  // The two bytes after 0xFE are read low byte first, so Bug and 0x00 give 0003. The log stops
  // after three equal lines, while each of the nine is reported.
  Apply(std::vector<Bytes>(9, {0xFE, Bug, 0x00}));
  EXPECT_EQ(log.Count("packet 0xfe:0003 handler failed, packet dropped: "), 3);
  EXPECT_EQ(reports, std::vector<std::string>(9, "packet-handler: 0xfe:0003 KeyNotFoundError"));
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);
}

}  // namespace
}  // namespace orvessa
