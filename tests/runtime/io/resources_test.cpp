/*
 * Checks that resources are looked up by path and kind within one folder. The set of files is read
 * when the folder is set, and later queries answer from it, so a new file is found only after
 * setting the folder again.
 */
#include "runtime/resources.h"

#include <gmock/gmock.h>

#include "runtime/reset.h"
#include "support/temp_folder.h"

namespace runtime {
namespace {

using namespace testing;

TEST(Resources, AreFoundByPathAndKindInsideTheirFolderOnly) {
  const FilePath usual = ResourceFolder();
  support::TempFolder folder;
  // The kind is what follows the last dot, so "Sea.v2" remains the name. Reading as text drops the
  // byte order mark.
  folder.Write("top/Maps/Sea.v2.json", "\uFEFF{}");
  // FF never occurs in UTF-8: the bytes can be read, the text cannot.
  folder.Write("top/Maps/Sea.v2.png", "\xff");
  folder.Write("top/Maps/Deep/Reef.json", "");
  // Must not be listed under "Maps", which is a folder and not just a beginning of the name.
  folder.Write("top/Maps2/Other.json", "");
  folder.Write("outside.json", "");
  SetResourceFolder(folder / "top");

  EXPECT_EQ(ReadTextResource("Maps/Sea.v2"), "{}");
  EXPECT_EQ(ReadResource("Maps/Sea.v2", "png"), Bytes{0xff});
  EXPECT_THROW(ReadTextResource("Maps/Sea.v2", "png"), FormatError);
  EXPECT_FALSE(ReadResource("Maps/Sea.v2", "txt"));
  EXPECT_FALSE(ReadTextResource("../outside"));
  EXPECT_FALSE(ReadTextResource((folder / "outside").string()));
  EXPECT_THAT(ListResources("Maps"),
              ElementsAre(ResourceName{"Maps/Sea.v2", "json"}, ResourceName{"Maps/Sea.v2", "png"}));
  EXPECT_THAT(ListResources("Maps", true), SizeIs(3));

  folder.Write("top/Late.json", "");
  EXPECT_FALSE(ReadTextResource("Late")) << "the disk is not asked again";
  SetResourceFolder(folder / "top");
  EXPECT_TRUE(HasResource("Late", "json"));

  ResetRuntime();
  EXPECT_EQ(ResourceFolder(), usual);
  EXPECT_FALSE(HasResource("Late", "json"));
}

}  // namespace
}  // namespace runtime
