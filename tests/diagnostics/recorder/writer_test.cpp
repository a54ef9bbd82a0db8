/*
 * Checks how records become JSON lines and how the writer puts them into files: formatting,
 * cutting a run into parts, limits on bytes and queue, removal of old runs, and failures. A writer
 * is given a run, takes records through its queue and writes them on its own thread. Tests
 * therefore wait for it to drain before they read its files or final counts. Where the order of
 * queueing and writing matters, a record that blocks inside its own writing holds the thread
 * still.
 */
#include <gmock/gmock.h>

#include <latch>

#include "diagnostics/recorder/performance_records.h"
#include "diagnostics/recorder/record_line.h"
#include "runtime/json_document.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using Writer = GamePerformanceWriter;
using support::Thrown;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Le;
using testing::StartsWith;

constexpr double Patience = 60;

// Has a chosen size and claims a chosen number of frames, which the writer counts as lost if it
// drops the record. The size is that of the filler; the whole line is 30 bytes longer, plus its
// line break.
struct Padding : Writer::Record {
  explicit Padding(std::size_t size, int rows = 0) : size(size), rows(rows) {}
  void Write(std::string& text) const override {
    RecordLine(text).Object([&] { RecordLine(text)("type", "padding")("filler", std::string(size, 'x')); });
  }
  int Rows() const override { return rows; }

  std::size_t size;
  int rows;
};

// Keeps the writer's thread busy until it is let go.
struct Stone : Writer::Record {
  explicit Stone(std::latch& reached, std::latch& leave) : reached(reached), leave(leave) {}
  void Write(std::string& text) const override {
    reached.count_down();
    leave.wait();
    text += "{}";
  }

  std::latch &reached, &leave;
};

std::unique_ptr<Writer::Event> Last(std::string reason = "manual") {
  auto event = std::make_unique<Writer::Event>();
  event->type = Writer::Event::Stop;
  event->reason = std::move(reason);
  return event;
}

class Recordings : public testing::Test {
 protected:
  // The header must be a JSON object. The writer adds the run's id and the part's index to it, at
  // the top of each part.
  Writer::Run RunOf(std::int64_t part = Writer::SessionByteLimit, std::int64_t whole = Writer::RunByteLimit) const {
    return {folder.Path(), "session-1-abc.jsonl", R"({"type":"session"})", "abc", part, whole};
  }
  // Returns the lines of a file, each of which must be a JSON object.
  std::vector<std::string> Lines(const std::string& file) const {
    const std::string text = folder.ReadText(file);
    // Each record ends with a line break. The last one is cut off before splitting, or an empty
    // text would follow and fail as JSON.
    EXPECT_TRUE(text.ends_with('\n'));
    std::vector<std::string> lines;
    for (const std::string_view line : Split(std::string_view(text).substr(0, text.size() - 1), '\n')) {
      EXPECT_EQ(JsonDocument(line).Root().Kind(), JsonKind::Object);
      lines.emplace_back(line);
    }
    return lines;
  }
  std::vector<std::string> Files() const {
    std::vector<std::string> names;
    for (const FileInfo& file : ListFolder(folder.Path())) names.push_back(file.path.filename().string());
    return names;
  }

  support::TempFolder folder;
};

TEST(RecordLine, WritesNumbersAndTextsThatAnyReaderTakes) {
  // At most six decimals are written, without trailing zeros or an exponent. A tiny negative
  // number becomes "0", not "-0", and NAN and infinity become null, since JSON has neither.
  const std::pair<double, const char*> numbers[] = {
      {1.5, "1.5"},   {2, "2"},          {0.0000004, "0"}, {1234567.25, "1234567.25"}, {0.1234564, "0.123456"},
      {-2.5, "-2.5"}, {-0.0000001, "0"}, {NAN, "null"},    {-INFINITY, "null"},        {1e20, "100000000000000000000"},
      {100, "100"}};
  for (const auto& [number, expected] : numbers) {
    std::string text;
    RecordLine::Number(text, number);
    EXPECT_EQ(text, expected);
  }
  std::string text;
  RecordLine::Quote(text, "a\t\"\\\n\r\fж\x01\xFF");
  EXPECT_EQ(text, "\"a\\t\\\"\\\\\\n\\r\\u000cж\\u0001\uFFFD\"");
}

TEST_F(Recordings, ARunIsCutIntoPartsWithinTheirLimit) {
  constexpr int PartLimit = 8192;
  Writer writer(RunOf(PartLimit));
  // A line takes 2031 bytes with its break. Four of them and the header of 49 come to 8173, which
  // leaves no room for a footer within 8192, so five records need a second part.
  for (int i = 0; i < 5; ++i) ASSERT_TRUE(writer.Enqueue(std::make_unique<Padding>(2000)));
  writer.Complete(Last());
  ASSERT_TRUE(writer.WaitForDrain(Patience));
  EXPECT_EQ(writer.Error(), "");
  // The later part is listed first, because '-' sorts before '.'.
  ASSERT_THAT(Files(), ElementsAre("session-1-abc-part-0001.jsonl", "session-1-abc.jsonl"));

  const std::vector<std::string> first = Lines("session-1-abc.jsonl"), second = Lines("session-1-abc-part-0001.jsonl");
  // Five records, and a header and a footer in each of the two parts.
  EXPECT_EQ(first.size() + second.size(), 5 + 2 + 2u);
  EXPECT_EQ(first.front(), R"({"type":"session","run_id":"abc","part_index":0})");
  EXPECT_EQ(second.front(), R"({"type":"session","run_id":"abc","part_index":1})");
  EXPECT_THAT(first.back(), AllOf(HasSubstr(R"("reason":"rotation")"), HasSubstr(R"("part_index":0)")));
  EXPECT_THAT(second.back(), AllOf(HasSubstr(R"("reason":"manual")"), HasSubstr(R"("part_index":1)")));
  for (const FileInfo& file : ListFolder(folder.Path())) EXPECT_THAT(file.size, Le(PartLimit));
}

TEST_F(Recordings, ARunEndsAtItsLimitAndSaysWhatItLost) {
  constexpr int Limit = 16384;
  // With equal limits for a part and the whole run there is no second part to move on to.
  Writer writer(RunOf(Limit, Limit));
  std::latch reached(1), leave(1);
  ASSERT_TRUE(writer.Enqueue(std::make_unique<Stone>(reached, leave)));
  reached.wait();
  ASSERT_TRUE(writer.Enqueue(std::make_unique<Padding>(Limit)));  // fits in no part
  for (int i = 0; i < 12; ++i) ASSERT_TRUE(writer.Enqueue(std::make_unique<Padding>(2000, 10)));
  leave.count_down();
  ASSERT_TRUE(writer.WaitForDrain(Patience));

  EXPECT_EQ(writer.Error(), "Достигнут лимит записи 128 МБ; профиль неполный");
  const std::vector<std::string> lines = Lines("session-1-abc.jsonl");
  // 13 records can be lost: the oversized one and the twelve after it. If the file had 10 lines, 7
  // of them would be padding and 6 records lost.
  const std::int64_t lost = 13 - (std::ssize(lines) - 3);  // without the lines of header, stone and footer
  EXPECT_EQ(writer.Dropped(), lost);
  // The oversized record claims no frames, so it is left out: 6 lost records would mean 5 × 10 =
  // 50 frames.
  EXPECT_EQ(writer.DroppedFrames(), (lost - 1) * 10);
  EXPECT_THAT(lines.back(), AllOf(HasSubstr(R"("reason":"run_size_limit")"), HasSubstr(R"("incomplete":true)"),
                                  HasSubstr(Concat("\"dropped\":", lost))));
  EXPECT_THAT(ListFolder(folder.Path()).front().size, Le(Limit));
  // The run has ended at its limit without being completed by the test, and takes nothing more.
  EXPECT_FALSE(writer.Enqueue(std::make_unique<Padding>(1)));
}

TEST_F(Recordings, TheLastPlaceInTheQueueIsTheFinalRecords) {
  Writer writer(RunOf());
  std::latch reached(1), leave(1);
  ASSERT_TRUE(writer.Enqueue(std::make_unique<Stone>(reached, leave)));
  reached.wait();
  // Counts from 1 because one place is not open to ordinary records. The next one is refused and
  // its 7 frames count as lost, yet the final event still gets in.
  for (std::size_t i = 1; i < Writer::MaximumQueue; ++i) EXPECT_TRUE(writer.Enqueue(std::make_unique<Padding>(1)));
  EXPECT_FALSE(writer.Enqueue(std::make_unique<Padding>(1, 7)));
  EXPECT_EQ(writer.DroppedFrames(), 7);
  writer.Complete(Last());
  leave.count_down();
  ASSERT_TRUE(writer.WaitForDrain(Patience));
  EXPECT_THAT(Lines("session-1-abc.jsonl").back(),
              AllOf(HasSubstr(R"("reason":"manual")"), HasSubstr(R"("dropped":1,"lost_frames":7,"incomplete":true)")));
}

TEST_F(Recordings, OldRunsMakeRoomAsAWhole) {
  // The oldest run has two parts, and 59 others follow. Other files do not count.
  UtcTicks written = FromUnix(1'000'000);
  // Each file is dated one second after the one before, so their ages never tie.
  const auto add = [&](const std::string& name) { SetWritten(folder.Write(name, "{}\n"), written += TicksPerSecond); };
  add("session-00-part-0001.jsonl");
  for (int i = 10; i < 69; ++i) add(Concat("session-", i, ".jsonl"));
  // Written after all other sessions, yet it has to go together with its old part. Judged by its
  // own date alone it would stay.
  add("session-00.jsonl");
  add("report-00.html");
  Writer writer(RunOf());
  writer.Complete(Last());
  ASSERT_TRUE(writer.WaitForDrain(Patience));
  const std::vector<std::string> files = Files();
  // The two extra files are the new run's own and the report. Of the 61 old files 13 go: both of
  // session-00 and those from 10 to 20.
  EXPECT_EQ(std::ssize(files), Writer::NewestFiles + 2);
  EXPECT_THAT(files, testing::IsSupersetOf({"report-00.html", "session-1-abc.jsonl", "session-21.jsonl"}));
  EXPECT_THAT(files, Not(testing::Contains(testing::AnyOf(StartsWith("session-00"), "session-20.jsonl"))));
}

TEST_F(Recordings, AFailureIsTheRunsResult) {
  folder.Write("session-1-abc.jsonl", "somebody else's");
  Writer writer(RunOf());
  // A failed run counts as drained too, so waiting does not hang; the error has to be asked for
  // separately.
  ASSERT_TRUE(writer.WaitForDrain(Patience));
  EXPECT_EQ(writer.Error(), "Ошибка сохранения профиля: FileExistsError");
  EXPECT_EQ(folder.ReadText("session-1-abc.jsonl"), "somebody else's");

  EXPECT_THAT(Thrown([&] { Writer(RunOf(4095)); }), StartsWith("RangeError"));
  EXPECT_THAT(Thrown([&] { Writer(RunOf(8192, Writer::RunByteLimit + 1)); }), StartsWith("RangeError"));
  Writer::Run headless = RunOf();
  headless.header = "";
  // The braces are needed: with parentheses this would declare a variable named headless instead
  // of making a writer.
  EXPECT_THAT(Thrown([&] { Writer{headless}; }), HasSubstr("JSON session header required"));
}

TEST(PerformanceWindow, SumsUpItsFrames) {
  const auto tables = std::make_shared<FrameTables>();
  const auto written = [&](std::initializer_list<double> times) {
    Writer::Window window(tables);
    window.frames.clear();
    for (const double ms : times) {
      FrameRow& row = window.frames.emplace_back();
      // Columns left at NAN are written as null, so only the frame time carries a number.
      row.fill(NAN);
      row[FrameColumn::FrameMs] = ms;
    }
    std::string text;
    window.Write(text);
    EXPECT_EQ(JsonDocument(text).Root().Find("samples")->ItemCount(), times.size());
    return text;
  };
  EXPECT_THAT(written({}), HasSubstr(R"("frame_ms":{"count":0,"mean":null,"p50":null,"p95":null,"p99":null,"max":null,)"
                                     R"("over_33":0,"over_50":0,"over_100":0,"over_250":0},"samples":[],)"));
  // Sorted, the times are 10, 20, 50 and 300. Percentiles take an existing value: p50 is the
  // second, 20, not the midpoint 35, and p95 is the fourth. The limits are strict, so 50 counts as
  // over 33 but not as over 50.
  EXPECT_THAT(written({10, 300, 50, 20}),
              HasSubstr(R"("frame_ms":{"count":4,"mean":95,"p50":20,"p95":300,"p99":300,"max":300,)"
                        R"("over_33":2,"over_50":1,"over_100":1,"over_250":1},"samples":[[null,null,10,null,)"));
}

}  // namespace
}  // namespace orvessa
