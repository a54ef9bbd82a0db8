/*
 * Checks file operations on a real temporary folder, above all that a safe write shows either the
 * old content or the new and never something between. Kills, a full disk and two competing writers
 * each try to break that promise, and listing the folder afterwards shows whether a temporary file
 * was left behind. The remaining tests fix which kind of error a failure has, how links are
 * treated, and the order and times that a listing reports. The traced child process is needed
 * because a kill inside the test process would end the tests too.
 */
#include "runtime/files.h"

#include <gmock/gmock.h>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "runtime/file.h"
#include "support/await.h"
#include "support/full_disk.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

using namespace testing;
using support::Thrown;

class Files : public Test {
 protected:
  // Gives paths relative to the test folder, in the order of ListFolder; the expectations below
  // depend on that order.
  std::vector<std::string> Names(bool deep = true) const {
    std::vector<std::string> names;
    for (const FileInfo& info : ListFolder(folder.Path(), deep)) {
      names.push_back(info.path.lexically_relative(folder.Path()));
    }
    return names;
  }

  support::TempFolder folder;
};

// Killed means the requested stop was reached, Finished that the work ended before it, and
// NotTraceable that the child never made its first stop.
enum class Ending { Killed, Finished, NotTraceable };

// Runs `work` in a process of its own, which is killed when it has entered or left a system call `stops` times.
Ending KillAtSystemCall(int stops, const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    // The child leaves through _exit, which skips the exit handlers and the buffered output it
    // inherited from the test program.
    if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) _exit(1);
    // Hands control to the parent before the work begins, so that counting starts there. With zero
    // stops the child is killed without having done anything.
    raise(SIGSTOP);
    work();
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (!WIFSTOPPED(status)) return Ending::NotTraceable;
  for (int i = 0; i < stops; ++i) {
    // Lets the child run to its next entry into or return from a system call, so a call normally
    // takes two rounds.
    ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
    waitpid(child, &status, 0);
    if (!WIFSTOPPED(status)) return Ending::Finished;
  }
  kill(child, SIGKILL);
  // Collects the killed child; once this returns, it can no longer change the files that the test
  // is about to read.
  waitpid(child, &status, 0);
  return Ending::Killed;
}

TEST_F(Files, AStopBetweenAnyTwoStepsLeavesTheOldOrTheNewContent) {
  std::set<std::string> leftByAKill;
  // Each round restores the old content and kills one stop later, until a kill leaves the new
  // content behind. The loop thus passes through every stop up to the one where the change becomes
  // visible.
  for (int stops = 0; !leftByAKill.contains("the new one"); ++stops) {
    const FilePath path = folder.Write("state", "old");
    const Ending ending = KillAtSystemCall(stops, [&] { WriteFileSafely(path, "the new one"); });
    if (ending == Ending::NotTraceable) GTEST_SKIP() << "This system lets no process be traced";
    // Finished would mean that the work ended without the new content being seen after any kill.
    ASSERT_EQ(ending, Ending::Killed);
    leftByAKill.insert(folder.ReadText("state"));
  }
  // A set keeps each distinct content once, so an empty or half-written file would show up as a
  // third element.
  EXPECT_THAT(leftByAKill, ElementsAre("old", "the new one"));
}

TEST_F(Files, AFullDiskLosesNothingAndLeavesNothing) {
  const FilePath state = folder.Write("state", "old"), large = folder.Write("large", Bytes(100, 1));
  std::vector<std::string> errors;
  {
    support::FullDisk full(10);
    // Both errors are collected while the disk is full, but compared only after the scope has
    // ended, when files can be written again.
    errors = {Thrown([&] { WriteFileSafely(state, Bytes(100, 2)); }), Thrown([&] { CopyFile(large, state); })};
  }
  // The message has to name the file being written, also for the copy, where the source is a
  // different file.
  EXPECT_THAT(errors, Each(AllOf(StartsWith("DiskFullError: "), HasSubstr(state.string()))));
  EXPECT_EQ(folder.ReadText("state"), "old");
  EXPECT_THAT(Names(), ElementsAre("large", "state"));
}

TEST_F(Files, KeepLeavesAPresentTargetAlone) {
  // Keep writes normally if the target does not exist yet.
  WriteFileSafely(folder / "a", "first", Existing::Keep);
  folder.Write("b", "second");
  EXPECT_THROW(WriteFileSafely(folder / "a", "third", Existing::Keep), FileExistsError);
  EXPECT_THROW(MoveFile(folder / "b", folder / "a", Existing::Keep), FileExistsError);
  EXPECT_EQ(folder.ReadText("a"), "first");
  // The refused move must leave its source in place, and the refused write no temporary file.
  EXPECT_THAT(Names(), ElementsAre("a", "b"));

  MoveFile(folder / "b", folder / "a", Existing::Replace);
  CopyFile(folder / "a", folder / "c");
  EXPECT_EQ(folder.ReadText("c"), "second");
  EXPECT_THAT(Names(), ElementsAre("a", "c"));
}

TEST_F(Files, TwoSafeWritersNeverShowAMixture) {
  const FilePath path = folder.Write("state", Bytes(1000, 1));
  // Length and byte value both depend on the writer: 1000 ones or 2000 twos. A mixture of the two
  // is therefore recognisable by either.
  const auto writer = [path](Byte value) {
    return RunOnWorker([=] {
      for (int i = 0; i < 10; ++i) WriteFileSafely(path, Bytes(1000 * value, value));
    });
  };
  const Task<> one = writer(1), two = writer(2);
  while (!one.IsCompleted() || !two.IsCompleted()) {
    // The limit is the size of the larger content, so ReadFile would also refuse anything longer.
    const Bytes seen = ReadFile(path, 2000);
    EXPECT_TRUE(seen == Bytes(1000, 1) || seen == Bytes(2000, 2));
  }
  one.Wait();
  two.Wait();
  EXPECT_THAT(Names(), ElementsAre("state"));
}

TEST_F(Files, ASecondWriterIsRefusedButAReaderIsNot) {
  const FilePath path = folder.Write("part", "0123456789");
  // The optional lets the test close the file midway with reset; the claim on writing lasts as
  // long as the object.
  std::optional<File> writer(std::in_place, path, File::Mode::Write);
  EXPECT_THAT(Thrown([&] { File(path, File::Mode::Write); }), StartsWith("IoError"));
  writer->Seek(2);
  writer->Write(AsBytes("ab"));
  EXPECT_EQ(folder.ReadText("part"), "01ab456789");
  writer->SetSize(5);
  // SetSize leaves the position alone: seeking to 2 and writing two bytes led to 4.
  EXPECT_EQ(writer->Position(), 4);
  writer.reset();
  // Opening for writing neither creates the file anew nor cuts it: the five bytes are still there.
  EXPECT_EQ(File(path, File::Mode::Write).Size(), 5);

  File reader(path, File::Mode::Read);
  // The safe write puts another file under the name, so a reader opened earlier keeps seeing the
  // old content to its end.
  WriteFileSafely(path, "replaced");
  Bytes bytes(20);
  bytes.resize(reader.Read(bytes));
  EXPECT_EQ(AsText(bytes), "01ab4");
  EXPECT_THROW(reader.ReadExactly(bytes), EndOfStreamError);
}

TEST_F(Files, RefusalsHaveTheirKinds) {
  const FilePath file = folder.Write("file", "12345");
  // Each step must fail with the named kind. The size limit of ReadFile is inclusive: five bytes
  // are refused with a limit of 4 and accepted below with 5.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"NotFoundError", [&] { ReadFile(folder / "none", 9); }},
      {"NotFoundError", [&] { WriteFileSafely(folder / "none/file", "x"); }},
      {"NotFoundError", [&] { ListFolder(folder / "none"); }},
      {"NotFoundError", [&] { MoveFile(folder / "none", folder / "other", Existing::Keep); }},
      {"FileExistsError", [&] { File(file, File::Mode::CreateNew); }},
      {"FileExistsError", [&] { MakeFolders(file); }},
      {"AccessError", [&] { File("/proc/sys/kernel/osrelease", File::Mode::Write); }},  // also for the superuser
      {"IoError", [&] { ReadFile(folder.Path(), 9); }},
      {"DiskFullError", [&] { File("/dev/full", File::Mode::Write).Write(AsBytes("x")); }},
      {"DataError", [&] { ReadFile(file, 4); }},
      {"DataError", [&] { ReadFile("/proc/self/status", 99999); }},  // claims to be empty, and then has content
  };
  // The " /" demands that every message contains an absolute path.
  for (const auto& [kind, step] : cases) EXPECT_THAT(Thrown(step), AllOf(StartsWith(kind), HasSubstr(" /")));
  EXPECT_EQ(ReadFile(file, 5).size(), 5u);
}

TEST_F(Files, LinksAreSeenButNotFollowed) {
  folder.Write("real/deep/file", "x");
  MakeFolders(folder / "tree/inner/");
  std::filesystem::create_directory_symlink(folder / "real", folder / "tree/link");
  std::filesystem::create_directory_symlink(folder / "real", folder / "second");

  EXPECT_TRUE(HasLink(folder / "tree/link"));
  EXPECT_TRUE(HasLink(folder / "tree/link/deep/not/there"));
  // Shortening "link/.." before looking would lose the link, so the path has to be examined as it
  // is written.
  EXPECT_TRUE(HasLink(folder / "tree/link/../real"));
  EXPECT_FALSE(HasLink(folder / "real/deep/not/there"));
  // The end of the path need not exist; the part that does is resolved, and the trailing slash
  // goes.
  EXPECT_EQ(RealPath(folder / "tree/link/deep/new/"), folder / "real/deep/new");
  EXPECT_TRUE(InfoOf(folder / "second")->link && !InfoOf(folder / "second")->folder);
  EXPECT_THAT(Names(), ElementsAre("real", "real/deep", "real/deep/file", "second", "tree", "tree/inner", "tree/link"));

  // "second/" ends in a slash, which usually makes the system follow a link. Only the link may go;
  // the listing below shows that its target kept its content. A missing name is no error.
  for (const char* name : {"tree", "second/", "none"}) DeleteTree(folder / name);
  EXPECT_THAT(Names(), ElementsAre("real", "real/deep", "real/deep/file"));
  EXPECT_TRUE(DeleteFile(folder / "real/deep/file"));
  EXPECT_FALSE(DeleteFile(folder / "real/deep/file"));
}

TEST_F(Files, AListingIsSortedBySixteenBitUnits) {
  // U+10000 begins with the unit D800 in UTF-16 and so precedes U+FF21. Comparing UTF-8 bytes
  // would reverse them, since F0 is greater than EF.
  for (const char* name : {"\uFF21", "a/x", "\U00010000", "B"}) folder.Write(name, "");
  EXPECT_THAT(Names(false), ElementsAre("B", "a", "\U00010000", "\uFF21"));
}

TEST_F(Files, OnlyTheTimeOfTheContentCanBeSet) {
  const FilePath path = folder.Write("file", "abc");
  // A moment in 2001 with an odd fraction of a second, so that rounding to seconds or microseconds
  // would be noticed.
  const UtcTicks past = FromUnix(1'000'000'000) + 1234567;
  SetWritten(path, past);
  EXPECT_EQ(InfoOf(path)->written, past);
  // The system itself stamps the change of the file's data, so this time is recent although the
  // content claims to be from 2001.
  EXPECT_GT(InfoOf(path)->changed, FromUnix(1'600'000'000));
  // The folder does not exist yet, so the answer has to come from an existing one above it.
  EXPECT_GT(FreeBytes(folder / "not/yet/there"), 0);
}

}  // namespace
}  // namespace runtime
