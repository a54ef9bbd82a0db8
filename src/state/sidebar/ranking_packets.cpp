/*
 * Reads the ranking packets: the player's own ranks and history, the rankers, the Olympiad and the
 * heroes. ReadRanking selects the layout by opcode, reads the packet into locals, and replaces the
 * stored list and the filters it belongs to after the end of the packet has been checked. Each
 * handled packet raises rankingRevision once. One record type, SidebarRanker, serves the three
 * kinds of ranker rows, with the fields a layout lacks left at their defaults.
 */
#include "state/sidebar/sidebar_fields.h"
#include "state/sidebar/sidebar_store.h"

namespace orvessa {
namespace {

using namespace sidebar;

constexpr int MaximumHistory = 1000, MaximumRankers = 2000, MaximumOlympians = 1000, MaximumHeroes = 1000,
              MaximumName = 64, SizeField = 2;

// The braces fix the order of the three reads; the last field is 64 bits wide.
SidebarRankHistory ReadHistory(WireReader& reader) { return {reader.D(), reader.D(), reader.Q()}; }

SidebarRanker ReadRanker(WireReader& reader) {
  return {.name = reader.SS(MaximumName),
          .clan = reader.SS(MaximumName),
          .world = reader.D(),
          .level = reader.D(),
          .classId = reader.D(),
          .race = reader.D(),
          .rank = reader.D(),
          .previous = reader.D(),
          .previousRace = reader.D(),
          .previousClass = reader.D()};
}

// Reads the fields in the order of the packet, which differs from that of the record.
template <class... Field>
SidebarRanker ReadFields(WireReader& reader, Field... fields) {
  // Both names lead the record in each layout that uses this function. The fold over the comma
  // operator then assigns the fields from left to right, so the order of the arguments is the wire
  // format.
  SidebarRanker ranker{.name = reader.SS(MaximumName), .clan = reader.SS(MaximumName)};
  ((ranker.*fields = reader.D()), ...);
  return ranker;
}

SidebarRanker ReadOlympian(WireReader& reader) {
  using R = SidebarRanker;
  // Reordering these members shifts every later value into the wrong field, without any error,
  // since all are read with the same width.
  return ReadFields(reader, &R::rank, &R::previous, &R::matches, &R::world, &R::level, &R::classId, &R::clanLevel,
                    &R::wins, &R::losses, &R::draws, &R::points, &R::heroCount, &R::legendCount);
}

SidebarRanker ReadHero(WireReader& reader) {
  using R = SidebarRanker;
  return ReadFields(reader, &R::world, &R::race, &R::sex, &R::classId, &R::level, &R::heroCount, &R::wins, &R::losses,
                    &R::draws, &R::points, &R::clanLevel);
}

// For blocks with a fixed number of words: no count precedes them in the packet, so the caller
// supplies it.
std::vector<std::int32_t> ReadWords(WireReader& reader, int count) {
  std::vector<std::int32_t> words(count);
  for (std::int32_t& word : words) word = reader.D();
  return words;
}

}  // namespace

bool SidebarStore::ReadRanking(int opcode, WireReader& reader) {
  switch (opcode) {
    case SidebarOpcode::MyRanks: {
      std::vector<std::int32_t> ranks = ReadWords(reader, MyRankCount);
      reader.End();
      myRanks = std::move(ranks);
      break;
    }
    case SidebarOpcode::RankingHistory: {
      std::vector<SidebarRankHistory> rows = ReadList(reader, MaximumHistory, ReadHistory);
      reader.End();
      rankingHistory = std::move(rows);
      rankHistoryReceived = true;
      break;
    }
    case SidebarOpcode::Rankers: {
      // The filters come before the rows and are stored with them, so that the list can be matched
      // to the request it answers.
      const std::int32_t group = reader.C(), scope = reader.C(), race = reader.D(), classId = reader.D();
      std::vector<SidebarRanker> rows = ReadList(reader, MaximumRankers, ReadRanker);
      reader.End();
      rankers = std::move(rows);
      rankGroup = group;
      rankScope = scope;
      rankRace = race;
      rankClass = classId;
      rankersReceived = true;
      break;
    }
    case SidebarOpcode::MyOlympiad: {
      std::vector<std::int32_t> record = ReadWords(reader, MyOlympiadCount);
      // Accepts an empty list of recent matches alone; any other count rejects the packet before
      // myOlympiad changes.
      Demand(reader.D() == 0, "Unsupported Olympiad recent matches");
      reader.End();
      myOlympiad = std::move(record);
      break;
    }
    case SidebarOpcode::OlympiadRankers: {
      const std::int32_t category = reader.C(), scope = reader.C();
      const bool current = Flag(reader);
      const std::int32_t classId = reader.D(), world = reader.D(), users = reader.D(), qualifying = reader.D();
      std::vector<SidebarRanker> rows = ReadList(reader, MaximumOlympians, ReadOlympian);
      reader.End();
      olympiadRankers = std::move(rows);
      olympiadCategory = category;
      olympiadScope = scope;
      olympiadCurrent = current;
      olympiadClass = classId;
      olympiadWorld = world;
      olympiadUsers = users;
      olympiadQualifying = qualifying;
      olympiadReceived = true;
      break;
    }
    case SidebarOpcode::Heroes: {
      // The legend precedes the heroes, and has a size of its own.
      const int size = reader.H(), start = reader.Position();
      // Read for its length alone; the legend's values are dropped.
      ReadHero(reader);
      // The size includes its own two bytes, but start was taken after them. If the record takes
      // 100 bytes, the size must be 102.
      Demand(reader.Position() - start + SizeField == size, "Invalid legend record size");
      // The heroes share the legend's layout, but have no size field before each row.
      std::vector<SidebarRanker> rows = ReadList(reader, MaximumHeroes, ReadHero);
      reader.End();
      heroes = std::move(rows);
      heroesReceived = true;
      break;
    }
    default: return false;
  }
  ++rankingRevision;
  return true;
}

}  // namespace orvessa
