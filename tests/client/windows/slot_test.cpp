/*
 * Tests how GameWindows shares one window slot among several windows: which of them is open, who
 * gets a packet, and what a failure costs. The Slot fixture adds Probe windows to a table of its
 * own, feeds it packets written as hex, and compares the callbacks that the probes have recorded.
 * Failures come from the probes on request, so the limits on faults and the isolation between
 * windows can be tested step by step. The last test opens and closes the client's real windows
 * instead.
 */
#include "state/packet_checks.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using Kind = GameWindowKind;
using testing::ElementsAre;

// A window that takes the packets with its opcode, records its callbacks, and fails where the test says so.
class Probe final : public GameWindow {
 public:
  Probe(WindowSlot& slot, Byte opcode) : GameWindow(slot), opcode(opcode) {}

  // Empties the list as it hands it over, so an expectation covers what happened since the
  // previous call.
  std::vector<std::string> Heard() { return std::exchange(heard, {}); }

  std::string failsIn;

 private:
  // Records first and throws afterwards, so a hook that fails is still heard. `failsIn` is
  // searched for the name and can therefore hold several hooks.
  void Note(std::string hook) {
    heard.push_back(hook);
    if (failsIn.find(hook) != std::string::npos) throw InvalidOperationError("told to");
  }
  // A foreign opcode is declined, and the packet can go on to another window. With its own opcode
  // a second byte makes the packet malformed, which throws before anything is recorded.
  bool Apply(const WorldPacket& packet) override {
    if (packet.bytes[0] != opcode) return false;
    Demand(packet.bytes.size() == 1, "too long");
    Note("Apply");
    return true;
  }
  void Rejected() override { Note("Rejected"); }
  void Open() override { Note("Open"); }
  void Leaving() override { Note("Leaving"); }
  void Close() override { Note("Close"); }
  void Reset() override { Note("Reset"); }
  WindowFrame Frame() const override { return {.title = "Проба"}; }
  void Key(ViewKey&) const override {}
  // Recorded just when it has to fail, so that drawing does not add entries to the other
  // expectations.
  void Build(const ToolkitWindow&) override {
    if (failsIn == "Build") Note("Build");
  }

  const Byte opcode;
  std::vector<std::string> heard;
};

// A slot with windows of its own, independent of the client's.
struct Slot : testing::Test {
  void Apply(std::string_view hex) { taken = windows.Apply({support::FromHex(hex)}); }

  // The order matters: `windows` refers to the rig and to `ui`, and the probes are created inside
  // `windows`.
  WindowRig rig;
  UiState ui;
  GameWindows windows{rig.client, ui, rig.features.document.toolkit};
  Probe& mail = windows.Add<Probe>(Kind::Mail, 0xEA);
  Probe& freight = windows.Add<Probe>(Kind::Freight, 0xEA);  // gets the packets first
  Probe& pet = windows.Add<Probe>(Kind::Pet, 0xEB);          // has no route
  bool taken = false;
};

TEST_F(Slot, TellsAWindowThatLosesItAndClosesAReplacedRouteOnce) {
  windows.Open(Kind::Mail);
  windows.Observe();
  // Neither Dialogue nor Duel has been added here, so opening them must leave the mail window
  // where it is.
  windows.Open(Kind::Dialogue);
  windows.Open(Kind::Duel);  // no such window was added
  EXPECT_EQ(windows.Window(), Kind::Mail);
  // Show puts the window up without its Open hook, which is why the pet window hears nothing. The
  // second Observe must not close the mail route again.
  windows.Show(Kind::Pet);
  windows.Observe();
  windows.Observe();
  EXPECT_THAT(mail.Heard(), ElementsAre("Open", "Leaving", "Close"));
  EXPECT_THAT(pet.Heard(), ElementsAre());
  EXPECT_TRUE(ui.open.gameWindow);
  EXPECT_THROW(windows.Add<Probe>(Kind::Pet, 0), InvalidOperationError);
}

TEST_F(Slot, AMalformedPacketCostsARouteNothing) {
  windows.Show(Kind::Freight);
  // Six malformed packets are one more than the five faults that disable a route. They are logged
  // once and do not count as faults, so the valid packet that follows is still applied.
  for (int i = 0; i < 6; ++i) Apply("ea 00");
  EXPECT_TRUE(taken);
  EXPECT_EQ(rig.log.Count("[Problem] window: Freight Apply 0xea: DataError"), 1);
  Apply("ea");
  EXPECT_THAT(freight.Heard(), ElementsAre("Apply"));
  EXPECT_EQ(windows.Window(), Kind::Freight);
}

TEST_F(Slot, WhoNoListNamesHearsAHookAfterTheOthers) {
  Probe& party = windows.Add<Probe>(Kind::Party, 0xEA);
  Apply("ea");
  EXPECT_THAT(freight.Heard(), ElementsAre("Apply"));
  EXPECT_THAT(party.Heard(), ElementsAre());
  // The freight, mail and party windows decline this opcode, so the packet gets through to the pet
  // window.
  Apply("eb");
  EXPECT_TRUE(taken);
  EXPECT_THAT(pet.Heard(), ElementsAre("Apply"));
}

TEST_F(Slot, TheFifthFaultDisablesARouteUntilTheNextReset) {
  rig.expectsErrors = true;
  freight.failsIn = "Apply";
  windows.Show(Kind::Freight);
  Apply("ea");
  EXPECT_THAT(freight.Heard(), ElementsAre("Apply", "Reset"));
  EXPECT_TRUE(taken && !windows.IsOpen());
  // These bring the faults to five. Until then the failing window still counts as the taker, and
  // the mail window gets nothing.
  for (int i = 0; i < 4; ++i) Apply("ea");
  EXPECT_THAT(mail.Heard(), ElementsAre());
  EXPECT_EQ(rig.log.Count("[GameWindows] Freight Apply 0xea failed (5)"), 1);
  Apply("ea");
  EXPECT_THAT(mail.Heard(), ElementsAre("Apply"));
  windows.Open(Kind::Freight);
  EXPECT_FALSE(windows.IsOpen());

  freight.failsIn = "";
  // One failure during a reset is enough to disable the mail route, while the same reset gives the
  // freight route back. The last Open therefore changes nothing.
  mail.failsIn = "Reset";
  windows.Reset();
  windows.Open(Kind::Freight);
  windows.Open(Kind::Mail);
  EXPECT_EQ(windows.Window(), Kind::Freight);
}

TEST_F(Slot, AFailingHookStopsNoNeighbourAndAFailingViewCloses) {
  rig.expectsErrors = true;
  freight.failsIn = "Rejected";
  // No probe takes this packet. It is the server's refusal, which reaches the windows through
  // their Rejected hook.
  Apply("1f");
  EXPECT_FALSE(taken);
  EXPECT_THAT(mail.Heard(), ElementsAre("Rejected"));
  pet.failsIn = "Build";
  windows.Show(Kind::Pet);
  const Owned<Element> layer = Make();
  EXPECT_THROW(windows.BuildToolkit(layer), InvalidOperationError);
  EXPECT_FALSE(windows.IsOpen());
}

TEST_F(Slot, OneRequestIsOutUntilItsAnswerARefusalOrFiveSeconds) {
  int runs = 0;
  // The task's result says whether the request has left: false stands for a missing connection.
  const auto run = [&](bool leaves) {
    windows.Run([&runs, leaves] { return ++runs, Task<bool>::Done(leaves); }).Detach();
  };
  windows.Show(Kind::Pet);
  run(true);
  // Swallowed, because the first request is still out. The answer for another window does not end
  // the wait, and neither do exactly five seconds.
  run(true);
  windows.Answered(Kind::Mail);
  rig.Advance(5);
  windows.Observe();
  EXPECT_TRUE(windows.slot.Pending() && runs == 1);
  rig.Advance(0.1);
  windows.Observe();
  EXPECT_EQ(windows.slot.notice, "Сервер пока не ответил. Можно повторить запрос.");
  run(true);
  Apply("1f");
  EXPECT_EQ(windows.slot.notice, "Действие отклонено сервером");
  run(false);
  EXPECT_EQ(windows.slot.notice, "Нет соединения с сервером");
  run(true);
  windows.Answered(Kind::Pet);
  // Four requests ran: the first, and one each after the timeout, the refusal and the lost
  // connection.
  EXPECT_TRUE(!windows.slot.Pending() && windows.slot.notice.empty() && runs == 4);
}

TEST(WindowTable, EveryKindOpensBuildsClosesAndResetsWithoutData) {
  WindowRig rig;
  for (int number = 1; number <= int(Kind::Last); ++number) {
    const Kind kind{number};
    if (!rig.windows.Has(kind)) continue;
    rig.Open(kind);
    // A window may decline to open without data. Then its shell must be missing as well, so the
    // two are compared with each other.
    EXPECT_EQ(rig.Sees(".modal-shell"), rig.windows.IsOpen()) << NameOf(kind);
    // A spinner keeps moving, so its window is never still and is left out of the measurement.
    if (!rig.Sees(".spinner")) EXPECT_EQ(rig.AllocationsWhileStill(), 0) << NameOf(kind);
    if (rig.windows.IsOpen()) rig.Tap("#window-close");
    EXPECT_FALSE(rig.windows.IsOpen() || rig.Sees(".modal-shell")) << NameOf(kind);
    rig.windows.Open(kind);
    rig.windows.Reset();
    EXPECT_FALSE(rig.windows.IsOpen()) << NameOf(kind);
  }
}

}  // namespace
}  // namespace orvessa
