/*
 * Checks a store of named settings that lives in memory and is copied to a JSON file. Set and
 * Remove change only the memory, Save writes in its own time, and Flush has written when it
 * returns. Most tests therefore change something, write it, and open the file a second time to see
 * what a new start would find. Writing merges this store's own changes into the present file,
 * which lets two stores share it.
 */
#include "runtime/preferences.h"

#include <gmock/gmock.h>

#include "runtime/reset.h"
#include "runtime/wait.h"
#include "support/await.h"
#include "support/full_disk.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

class StoredPreferences : public testing::Test {
 protected:
  // Returns the value that the next start would find if the program were killed now.
  int AfterAKill(std::string_view key) const { return Preferences(file).GetInt(key, -1); }

  // The order matters: each member is built from the one before it, and the store is destroyed
  // before its folder.
  support::TempFolder folder;
  const FilePath file = folder / "data/preferences.json";
  Preferences preferences{file};
};

TEST_F(StoredPreferences, ReachTheDiskBySaveAndFlushOnly) {
  preferences.Set("volume", 1);
  EXPECT_EQ(preferences.GetInt("volume"), 1);
  EXPECT_EQ(AfterAKill("volume"), -1);

  preferences.Save();
  // Save may return before the file is written, so the test keeps the main thread running until
  // the value appears.
  MainThread::RunUntil([&] { return AfterAKill("volume") == 1; });

  preferences.Set("volume", 2);
  preferences.Flush();
  EXPECT_EQ(AfterAKill("volume"), 2);

  preferences.Remove("volume");
  preferences.Flush();
  EXPECT_EQ(AfterAKill("volume"), -1);
}

TEST_F(StoredPreferences, KeepTheirTypesThroughTheFile) {
  // The explicit length keeps the zero byte inside the string; "я" accounts for two of the six
  // bytes.
  const std::string odd("a\x1e\"\0я", 6);
  preferences.Set("int", 2);
  preferences.Set("float", 2.0f);
  preferences.Set("endless", INFINITY);
  preferences.Set(odd, odd);
  preferences.Flush();

  const Preferences reopened(file);
  // The same answers are expected from memory and from the file. Asking for another type gives the
  // fallback, so 2.0 must not return as the whole number 2. Infinity gives the fallback too,
  // although its key counts as present.
  for (const Preferences* store : {&std::as_const(preferences), &reopened}) {
    EXPECT_EQ(store->GetInt("int", 9), 2);
    EXPECT_EQ(store->GetFloat("int", 9), 9);
    EXPECT_EQ(store->GetFloat("float", 9), 2);
    EXPECT_EQ(store->GetInt("float", 9), 9);
    EXPECT_EQ(store->GetText("float", "-"), "-");
    EXPECT_EQ(store->GetFloat("endless", 9), 9);
    EXPECT_EQ(store->GetText(odd), odd);
    EXPECT_TRUE(store->Has("endless") && !store->Has("missing"));
  }
}

TEST_F(StoredPreferences, ACutFileIsSetAside) {
  support::LogLines log;
  folder.Write(file, R"({"a": 1, "b")");
  preferences.Open(file);
  EXPECT_FALSE(preferences.Has("a"));
  // The unreadable bytes are kept under another name, so the next write cannot destroy them.
  EXPECT_EQ(folder.ReadText("data/preferences.json.bad"), R"({"a": 1, "b")");
  EXPECT_EQ(log.Count("[Preferences]"), 1);
}

TEST_F(StoredPreferences, AFailedWriteIsReportedAndMadeUpFor) {
  preferences.Set("a", 1);
  preferences.Flush();
  preferences.Set("a", 2);
  const std::string error = support::Thrown([&] {
    support::FullDisk full;
    preferences.Flush();
  });
  EXPECT_THAT(error, testing::StartsWith("DiskFullError"));
  EXPECT_EQ(AfterAKill("a"), 1);
  // Nothing was set since the failure, so this writes only if the failed Flush left its change
  // pending.
  preferences.Flush();
  EXPECT_EQ(AfterAKill("a"), 2);
}

TEST_F(StoredPreferences, TwoProgramsKeepEachOthersChanges) {
  for (const char* key : {"kept", "theirs", "removed"}) preferences.Set(key, 1);
  preferences.Flush();
  Preferences other(file);
  other.Set("theirs", 2);
  other.Set("new", 2);
  other.Flush();
  // This store still holds 1 for "theirs", but did not change it since its last write. Flush must
  // put only its own changes over the file, or the other program's 2 would be lost.
  preferences.Set("ours", 3);
  preferences.Remove("removed");
  preferences.Flush();
  const std::pair<const char*, int> expected[] = {{"kept", 1}, {"theirs", 2}, {"new", 2}, {"ours", 3}, {"removed", -1}};
  for (const auto& [key, value] : expected) EXPECT_EQ(AfterAKill(key), value) << key;

  preferences.Refresh("theirs");
  EXPECT_EQ(preferences.GetInt("theirs"), 2);
  // A change not yet written outranks the file: Refresh leaves the 3 and does not fetch the 2.
  preferences.Set("new", 3);
  preferences.Refresh("new");
  EXPECT_EQ(preferences.GetInt("new"), 3);
}

TEST_F(StoredPreferences, AFileThatIsGoneOrSpoiltMeanwhileIsWrittenWhole) {
  preferences.Set("a", 1);
  preferences.Flush();
  // There is nothing left to merge with, so Flush has to write every value it knows, not just the
  // changed "b".
  folder.Write(file, "{");
  preferences.Set("b", 2);
  preferences.Flush();
  EXPECT_EQ(AfterAKill("a"), 1);
  DeleteFile(file);
  preferences.Set("b", 3);
  preferences.Flush();
  EXPECT_EQ(AfterAKill("a"), 1);
}

TEST_F(StoredPreferences, TheLastSaveOfManyThreadsIsWhatStays) {
  const auto count = [this](std::string key) {
    return RunOnWorker([this, key] {
      for (int i = 1; i <= 200; ++i) {
        preferences.Set(key, i);
        preferences.Save();
      }
    });
  };
  support::Await(WhenAll(std::vector{count("a"), count("b"), count("c")}));
  // Saves may still be under way when the workers end. Changing to another file must first let
  // them reach the old one, or the last value of 200 could be missing.
  preferences.Open({});
  for (const char* key : {"a", "b", "c"}) EXPECT_EQ(AfterAKill(key), 200);
}

TEST(ProgramPreferences, AreEmptyAfterAReset) {
  Prefs().Set("a", 1);
  ResetRuntime();
  EXPECT_FALSE(Prefs().Has("a"));
}

}  // namespace
}  // namespace runtime
