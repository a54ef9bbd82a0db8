/*
 * Covers the value-like basics: the error hierarchy, number conversions, byte access, buffer and
 * object pools, and small collections. Tables pair inputs with exact results, chosen at the edges
 * where a range ends, a tie is rounded or an entry is evicted. Most cases stand alone, but the
 * buffer pool is shared by the whole process, so its test depends on what was rented and returned
 * before.
 */
#include <gmock/gmock.h>

#include "runtime/buffers.h"
#include "runtime/cancel.h"
#include "runtime/collections.h"
#include "runtime/numbers.h"
#include "support/await.h"

namespace runtime {
namespace {

using testing::ElementsAre;

// Builds one character per kind, in the order given: x where ErrorAs finds the error to be of that
// kind, a dot where not.
template <class... Kinds>
std::string CaughtAs(const std::exception_ptr& error) {
  std::string kinds;
  ((kinds += ErrorAs<Kinds>(error) ? 'x' : '.'), ...);
  return kinds;
}

TEST(Errors, AreCaughtAsTheKindsAboveThem) {
  // Taking the error by value with its own type matters, since make_exception_ptr stores the
  // static type it is given.
  const auto make = [](auto error) { return std::make_exception_ptr(error); };
  // The marks stand for Error, DataError, IoError, ArgumentError and InvalidOperationError.
  // FormatError is thus "xx...", and a standard exception matches none, though ErrorName still
  // names it.
  const std::tuple<std::exception_ptr, const char*, const char*> table[] = {
      {make(FormatError("m")), "FormatError", "xx..."},
      {make(OverflowError("m")), "OverflowError", "xx..."},
      {make(NotFoundError("m")), "NotFoundError", "x.x.."},
      {make(FileExistsError("m")), "FileExistsError", "x.x.."},
      {make(EndOfStreamError("m")), "EndOfStreamError", "x.x.."},
      {make(SocketError(SocketError::Reason::Reset, "m")), "SocketError", "x.x.."},
      {make(HttpError("m")), "HttpError", "x.x.."},
      {make(AccessError("m")), "AccessError", "x...."},
      {make(TimeoutError("m")), "TimeoutError", "x...."},
      {make(CancelledError()), "CancelledError", "x...."},
      {make(CryptoError("m")), "CryptoError", "x...."},
      {make(NullArgumentError("p")), "NullArgumentError", "x..x."},
      {make(RangeError("m", "p")), "RangeError", "x..x."},
      {make(DisposedError("o")), "DisposedError", "x...x"},
      {make(std::out_of_range("m")), "out_of_range", "....."},
  };
  for (const auto& [error, name, kinds] : table) {
    EXPECT_EQ(ErrorName(*ErrorAs<std::exception>(error)), name);
    EXPECT_EQ((CaughtAs<Error, DataError, IoError, ArgumentError, InvalidOperationError>(error)), kinds) << name;
  }
  EXPECT_FALSE(IsExactly<DataError>(FormatError("m")));
  EXPECT_EQ(ErrorAs<Error>(nullptr), nullptr);
}

TEST(Errors, TellTheirCausesInOrderAndThenTheirBirth) {
  const IoError error("outer",
                      std::make_exception_ptr(HttpError("middle", std::make_exception_ptr(TimeoutError("in")))));
  // The causes are told from the outside in, and the place comes after the last one. What follows
  // "at" is left open.
  EXPECT_THAT(DescribeError(error),
              testing::StartsWith("IoError: outer <- HttpError: middle <- TimeoutError: in\n  at "));
  EXPECT_STREQ(RootCause(error).what(), "in");
}

TEST(ErrorsDeathTest, TheFatalHandlerSeesWhatNobodyCaught) {
  // EXPECT_DEATH runs this in a child process, so the handler does not stay set for other tests.
  // The error leaves the thread's function, which ends in std::terminate, and the handler's output
  // to stderr is what gets matched.
  const auto crash = [] {
    SetFatalHandler([](const std::exception* error) { std::fprintf(stderr, "handler saw %s\n", error->what()); });
    std::thread([] { throw DataError("this"); }).join();
  };
  EXPECT_DEATH(crash(), "handler saw this");
}

TEST(Numbers, HalvesGoToTheEvenNeighbour) {
  // Ties go to the even side: 1.5 and 2.5 both give 2, while 2.51 is no tie and gives 3.
  for (const auto& [value, whole] :
       {std::pair{0.5, 0}, {-0.5, 0}, {1.5, 2}, {-1.5, -2}, {2.5, 2}, {-2.5, -2}, {2.51, 3}})
    EXPECT_EQ(RoundTo<int>(value), whole) << value;
}

TEST(Numbers, StopAtTheirLimits) {
  constexpr int top = INT32_MAX, bottom = INT32_MIN;
  EXPECT_EQ(RoundTo<int>(top), top);
  EXPECT_EQ(RoundTo<int>(bottom), bottom);
  // The limit plus 0.5 is a tie whose even neighbour is 2147483648, one too many for int, so the
  // check has to consider the rounded value.
  for (double beyond : {top + 1.0, top + 0.5, bottom - 1.0, double(NAN), double(INFINITY)})
    EXPECT_THROW(RoundTo<int>(beyond), OverflowError) << beyond;
  // A double cannot hold INT64_MAX and rounds it up to 2^63, so a test against that limit alone
  // would let this value through. The lower limit, -2^63, is exact.
  EXPECT_THROW(RoundTo<std::int64_t>(0x1p63), OverflowError);
  EXPECT_EQ(RoundTo<std::int64_t>(-0x1p63), INT64_MIN);

  // Truncating never throws: it stops at the nearer limit and turns NaN into 0.
  for (const auto& [value, whole] : {std::pair{top + 1.0, top},
                                     {top - 1.0, top - 1},
                                     {bottom - 1.0, bottom},
                                     {bottom + 1.0, bottom + 1},
                                     {-1.9, -1},
                                     {NAN, 0}})
    EXPECT_EQ(TruncateTo<int>(value), whole) << value;
  EXPECT_EQ(TruncateTo<std::uint64_t>(0x1p64), UINT64_MAX);
  EXPECT_EQ(TruncateTo<Byte>(-3), 0);

  EXPECT_EQ(AddChecked(top - 1, 1), top);
  EXPECT_THROW(AddChecked(top, 1), OverflowError);
  // Negating the lowest int gives 2147483648, which does not fit.
  EXPECT_THROW(MultiplyChecked(bottom, -1), OverflowError);
  EXPECT_EQ(AddSaturating(top, 1), top);
  EXPECT_EQ(AddSaturating(bottom, -1), bottom);
  EXPECT_EQ(MultiplySaturating(bottom, -1), top);
  EXPECT_EQ(MultiplySaturating(top, -2), bottom);
  // With crossed bounds the lower one wins; std::clamp leaves this case undefined.
  EXPECT_EQ(Clamp(3, 5, 1), 5);
  // NaN sorts below everything and is equal to itself, which gives the strict weak order that
  // sorting needs.
  EXPECT_TRUE(DoubleLess(NAN, -INFINITY));
  EXPECT_FALSE(DoubleLess(NAN, NAN));
}

TEST(Numbers, HalfFloats) {
  // Ties go to the even pattern here too. 65504 is the largest finite half; 65520 lies midway to
  // 65536 and becomes infinity, 65519 does not. 2^-25 is midway between 0 and the smallest half
  // and gives 0, 1.5 * 2^-24 gives 2, and 2049 falls back to 2048.
  const std::pair<float, int> table[] = {{1, 0x3C00},     {-2, 0xC000},       {65504, 0x7BFF},    {65519, 0x7BFF},
                                         {65520, 0x7C00}, {0x1p-14f, 0x0400}, {0x1p-15f, 0x0200}, {0x1p-24f, 1},
                                         {0x1p-25f, 0},   {0x1.8p-24f, 2},    {2047.9f, 0x6800},  {2049, 0x6800}};
  for (const auto& [value, half] : table) EXPECT_EQ(ToHalf(value), half) << value;
  for (int half = 0; half < 0x10000; ++half) {
    const float value = FromHalf(std::uint16_t(half));
    // NaN patterns are left out because their payload need not survive.
    if (!std::isnan(value)) ASSERT_EQ(ToHalf(value), half);
  }
  EXPECT_TRUE(std::isnan(FromHalf(ToHalf(NAN))));
}

TEST(Bytes, AreReadAndWrittenInsideTheirSpanOnly) {
  Bytes bytes(6);
  WriteLittle<std::int32_t>(bytes, 2, -2);
  EXPECT_EQ(Hex(bytes), "0000feffffff");
  EXPECT_EQ(ReadLittle<std::uint16_t>(bytes, 1), 0xFE00);
  EXPECT_THROW(ReadLittle<std::int32_t>(bytes, 3), DataError);
  // The offset plus 4 wraps round to 2, which would look as if it lay inside the 6 bytes.
  EXPECT_THROW(ReadLittle<std::int32_t>(bytes, SIZE_MAX - 1), DataError);
  EXPECT_THROW(WriteLittle<double>(bytes, 0, 1), DataError);
  EXPECT_EQ(Fnv32(AsBytes("foobar")), 0xBF9CF968);
  EXPECT_EQ(Fnv64(AsBytes("foobar")), 0x85944171F73967E8);
  EXPECT_THAT(NewId(), testing::MatchesRegex("[0-9a-f]{32}"));
}

TEST(Buffers, ThePoolUsesBlocksAgainAndKeeps64MiBAtMost) {
  // The buffer goes back to the pool at the end of this statement, so the pointer may be compared
  // but not read through.
  const Byte* first = RentBuffer(1000).data();
  const PooledBuffer again = RentBuffer(900);
  EXPECT_EQ(again.data(), first);
  EXPECT_EQ(ByteSpan(again).size(), 900u);
  std::vector<PooledBuffer> many;
  // Ten blocks of 8 MiB come back and eight fit under the limit; the other two are freed.
  for (int i = 0; i < 10; ++i) many.push_back(RentBuffer(8 << 20));
  many.clear();
  EXPECT_EQ(PooledBytes(), 64u << 20);
}

TEST(Buffers, AnObjectPoolClearsWhatReturnsAndMayDieFirst) {
  struct Thing {
    int value = 0, clears = 0;
    void Clear() { value = 0, ++clears; }
  };
  // The pool keeps one object. Of the two that come back one is cleared and kept, the other is
  // dropped, so the next pair is one used and one new.
  auto pool = std::make_unique<ObjectPool<Thing>>(1);
  {
    auto a = pool->Rent(), b = pool->Rent();
    a->value = b->value = 7;
  }
  auto kept = pool->Rent(), fresh = pool->Rent();
  EXPECT_EQ(std::tie(kept->value, kept->clears, fresh->clears), std::tuple(0, 1, 0));
  // The two objects still rented are returned after their pool has gone.
  pool.reset();
}

TEST(Collections, AnOrderedMapKeepsTheOrderOfInsertion) {
  OrderedMap<int, std::string> map{{3, "c"}, {1, "a"}, {2, "b"}, {4, "d"}};
  // Setting an existing key keeps its place, while a key that was removed and added again goes to
  // the end: 3, 2, 1.
  map.Set(3, "C");
  map.Remove(1);
  map[1] = "A";
  map.RemoveIf([](int key, const std::string&) { return key == 4; });
  const auto copy = map;
  map.Clear();
  EXPECT_THAT(copy, ElementsAre(std::pair(3, "C"), std::pair(2, "b"), std::pair(1, "A")));
  EXPECT_EQ(*copy.Find(2), "b");
  EXPECT_FALSE(copy.Contains(4));
}

TEST(Collections, ARecentMapDropsWhatWasUsedLongestAgo) {
  // Holds at most 3 entries and a total cost of 10; the last argument of Set is the cost.
  RecentMap<std::string, int> map(3, 10);
  // Find counts as a use, so the keys are looked up in a copy to leave the order in the map alone.
  const auto kept = [&] {
    auto looked = map;
    std::string keys;
    for (const char* key : {"a", "b", "c", "d", "e"}) keys += looked.Find(key) ? key : "";
    return keys;
  };
  for (const char* key : {"a", "b", "c"}) map.Set(key, 0, 2);
  map.Find("a");
  map.Set("d", 0, 2);
  EXPECT_EQ(kept(), "acd");
  // An entry dearer than the whole budget is refused and pushes nothing out.
  map.Set("e", 0, 11);
  EXPECT_EQ(kept(), "acd");
  // The order of use is c, a, d with a cost of 6. Adding 8 makes 14, so c and then a must go,
  // which leaves exactly 10.
  map.Set("e", 0, 8);
  EXPECT_EQ(kept(), "de");
  EXPECT_EQ(map.Cost(), 10);
}

TEST(Collections, PublishingEqualContentStillMakesANewSnapshot) {
  Published<int> number;
  const Snapshot<int> before = number.Get();
  number.Set(0);
  // Snapshots compare by identity, not by content: both hold 0.
  EXPECT_NE(number.Get(), before);
  EXPECT_EQ(number.Revision(), 1u);
}

}  // namespace
}  // namespace runtime
