#include <gmock/gmock.h>

#include <cstdlib>
#include <deque>

#include "restless_player.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// For a longer hunt: ORVESSA_RESTLESS_MINUTES=10 lets each seed play the whole sample game for that time,
// ORVESSA_RESTLESS_SEEDS=20-24 chooses the seeds. With ORVESSA_RESTLESS_SERIES=1 he taps in series of five, 0.3 s
// apart. ORVESSA_RESTLESS_SCRIPT=FILE plays the steps that a failure has printed.
std::string Asked(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

std::vector<unsigned> Seeds() {
  const std::string asked = Asked("ORVESSA_RESTLESS_SEEDS");
  const std::vector<std::string_view> ends = Split(asked, '-');
  const unsigned first = ParseInteger<unsigned>(ends.front()).value_or(1);
  const unsigned last = asked.empty() ? 2 : ParseInteger<unsigned>(ends.back()).value_or(first);
  std::vector<unsigned> seeds(last - first + 1);
  std::iota(seeds.begin(), seeds.end(), first);
  return seeds;
}

// The number of packets that the client or one of its windows has dropped.
int DroppedPackets(const support::LogLines& log) { return log.Count("dropped packet") + log.Count(" dropped: "); }

class RestlessPlayerTest : public testing::TestWithParam<unsigned> {};
INSTANTIATE_TEST_SUITE_P(Seeds, RestlessPlayerTest, testing::ValuesIn(Seeds()));

TEST_P(RestlessPlayerTest, BreaksNothingAndCanAlwaysGoOn) {
  constexpr int MovesInRound = 25, ShortRounds = 4, LargestScript = 1 << 24;
  static std::deque<ManualClock> clocks;
  const support::LogLines log;  // also records how the application ends
  const double minutes = ParseDouble(Asked("ORVESSA_RESTLESS_MINUTES")).value_or(0);
  const double end = Clock::System().Now() + 60 * minutes;
  const std::string script = Asked("ORVESSA_RESTLESS_SCRIPT");
  std::string steps;
  {
    RestlessPlayer player(GetParam(), clocks.emplace_back(),
                          {.sampleGame = minutes > 0, .tapsInSeries = !Asked("ORVESSA_RESTLESS_SERIES").empty()});
    const auto goesOn = [&](int round) {
      return !player.HasQuit() && !HasFailure() && log.All(LogLevel::Error).empty() && player.HastyDeeds().empty() &&
             (player.HasBadLine() || DroppedPackets(log) == 0) &&
             (minutes > 0 ? Clock::System().Now() < end : round < ShortRounds);
    };
    if (!script.empty()) player.Play(DecodeUtf8(ReadFile(script, LargestScript)));
    for (int round = 0; script.empty() && goesOn(round); ++round) {
      for (int move = 0; move < MovesInRound; ++move) player.Move();
      EXPECT_NO_THROW(player.FindWayOn());
    }
    if (!player.HasBadLine()) EXPECT_EQ(DroppedPackets(log), 0);
    EXPECT_THAT(player.HastyDeeds(), testing::IsEmpty());
    steps = player.Steps();
    if (minutes > 0) std::cout << "# seed " << GetParam() << " came to: " << player.Journey() << "\n";
  }
  EXPECT_THAT(log.All(LogLevel::Error), testing::IsEmpty());
  EXPECT_THAT(log.All(LogLevel::Exception), testing::IsEmpty());
  if (HasFailure()) std::cout << "# seed " << GetParam() << "\n" << steps;
}

}  // namespace
}  // namespace orvessa
