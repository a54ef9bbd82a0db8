/*
 * Checks which archives a Bundle accepts, how it reads entries and what becomes of the objects it
 * keeps. Zip() builds an archive in memory from a manifest and one style sheet, and Open() writes
 * it to a temporary folder and waits for the bundle.
 */
#include "engine/bundle.h"

#include <algorithm>

#include "support/engine/engine_fixture.h"
#include "support/temp_folder.h"

namespace engine {
namespace {

constexpr std::string_view Ours = R"({"format": 1, "engine": "1.0"})";

Bytes Zip(std::string_view manifest, std::string manifestName = "bundle.json") {
  const ZipSource sources[] = {{manifestName, ToBytes(manifest)}, {"sheet.css", Bytes(1000, 'x')}};
  return MakeZip(sources);
}

class Bundles : public EngineFixture {
 protected:
  std::shared_ptr<Bundle> Open(const Bytes& file) { return Await(Bundle::Open(folder.Write("bundle", file))); }

  support::TempFolder folder;
};

TEST_F(Bundles, WhatWasNotMadeForThisEngineGivesNothing) {
  // Each archive fails in one way: the manifest's name, format, engine or syntax, or no archive at
  // all. These give null, whereas a missing file throws.
  for (const Bytes& file : {Zip(Ours, "other.json"), Zip(R"({"format": 2, "engine": "1.0"})"),
                            Zip(R"({"format": 1, "engine": "1.1"})"), Zip("{"), ToBytes("no archive"), Bytes()}) {
    EXPECT_EQ(Open(file), nullptr);
  }
  EXPECT_THROW(Await(Bundle::Open(folder / "missing")), NotFoundError);
}

TEST_F(Bundles, WhatWasLoadedGoesWithTheBundleNewestFirst) {
  struct Loaded : Object {
    // The diary is held by reference, so it must outlive the bundle, whose end calls Dispose().
    Loaded(std::string name, std::string& diary) : Object(std::move(name)), diary(diary) {}
    void Dispose() override { diary += name; }
    std::string& diary;
  };
  std::string diary;
  std::shared_ptr<Bundle> bundle = Open(Zip(Ours));
  EXPECT_EQ(bundle->Read("sheet.css"), Bytes(1000, 'x'));
  EXPECT_EQ(bundle->Read("Sheet.css"), std::nullopt);
  for (const char* name : {"a", "b", "c"}) bundle->Keep(MakeOwned<Loaded>(name, diary));
  bundle.reset();
  EXPECT_EQ(diary, "cba");
}

TEST_F(Bundles, AnEntryThatLiesAboutItsSizeOrIsTooLargeIsRefused) {
  constexpr std::array<Byte, 4> DirectoryEntry{'P', 'K', 1, 2}, LocalEntry{'P', 'K', 3, 4};
  for (const std::uint32_t size : {999u, 1001u, std::uint32_t(Bundle::LargestEntry) + 1}) {
    Bytes file = Zip(Ours);
    // A zip states the unpacked size in the central directory, 24 bytes after the signature, and
    // in the local header, 22 bytes after it. Both are changed alike, so they do not contradict
    // each other. The last match belongs to the sheet, the second entry.
    for (const auto& [signature, sizeAt] : {std::pair(DirectoryEntry, 24), std::pair(LocalEntry, 22)}) {
      WriteLittle(file, std::size_t(std::ranges::find_end(file, signature).begin() - file.begin() + sizeAt), size);
    }
    const std::shared_ptr<Bundle> bundle = Open(file);
    // The false size does not prevent opening; it is noticed when the entry is read.
    ASSERT_TRUE(bundle);
    EXPECT_THROW(bundle->Read("sheet.css"), DataError) << size;
  }
}

}  // namespace
}  // namespace engine
