/*
 * Writes a small folder tree and fetches addresses through the transport of SandboxContent. Files
 * of the tree must come back with their sizes; a folder or a path outside is refused with 404, and
 * a foreign origin throws.
 */
#include "sandbox/sandbox_content.h"

#include <gtest/gtest.h>

#include "protocol/deployment.h"
#include "support/await.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

TEST(SandboxContent, ServesItsTreeUnderItsOwnNamesAndNothingElse) {
  const support::TempFolder folder;
  folder.Write("tree/game.release.json", "four");
  folder.Write("tree/web/film.mp4", "film!");
  folder.Write("secret", "private");
  const SandboxContent content(folder / "tree");
  const std::shared_ptr<HttpTransport> network = content.Network();
  // Returns the size of the file, or the status of a refusal.
  const auto get = [&](const std::string& address) {
    const HttpResponse answer = support::Await(network->Send({.uri = Uri::Parse(address).value()}, {}));
    // One number serves for both outcomes, since the files here are 4 and 5 bytes long and cannot
    // be mistaken for a status.
    return answer.status == 200 ? answer.length.value() : answer.status;
  };
  const std::string origin = SandboxContent::Origin().Text();
  EXPECT_EQ(get(origin + "game.release.json"), 4);
  // The public web host maps to the tree's web folder, so the path leaves out "web".
  EXPECT_EQ(get("https://" + Deployment::Current().publicWebHost + "/film.mp4"), 5);
  EXPECT_EQ(get(origin + "web"), 404);
  EXPECT_EQ(get(origin + (folder / "secret").string()), 404);
  for (const char* other : {"https://content.sandbox.invalid/game.release.json", "https://127.0.0.1:1/"})
    EXPECT_THROW(get(other), ArgumentError) << other;
}

}  // namespace
}  // namespace orvessa
