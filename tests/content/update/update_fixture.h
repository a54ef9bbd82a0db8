/*
 * Gives the update tests a content site and turns what lies on disk into hashes that can be
 * compared by value. A role goes from session to jobs, from each job's index into one shared plan,
 * and the finished root is read back as a map from path to hash. The update itself runs through a
 * new client each time and yields only the text of its failure.
 */
#pragma once

#include <gmock/gmock.h>

#include "content/release/game_role_content.h"
#include "content/update/game_download_plan.h"
#include "support/await.h"
#include "support/content/content_site.h"

namespace orvessa {

using Shape = ReleaseOptions::Shape;

struct UpdateFixture : testing::Test, support::ContentSite {
  std::string FailureOfUpdate(double transferTimeout = 120) const {
    return support::Thrown([&] { NewClient(transferTimeout).Update(); });
  }

  // Checks that each blob has the bytes of its name, which must hold at any time.
  void ExpectOnlyVerifiedBlobs() const {
    for (const std::string& path : support::FilesIn(cache / "blobs")) {
      const std::string name = FilePath(path).filename();
      // Names that are not hashes are skipped, so other files may lie in the folder.
      if (IsHash(name)) EXPECT_EQ(support::HashOf(ReadFile(cache / "blobs" / path, MaxBlobBytes)), name);
    }
  }

  // Assembles the files of a role without the network, and returns their hashes by path.
  static std::map<std::string, std::string> Assembled(const support::ContentClient& client, const GameSnapshot& release,
                                                      const std::string& role) {
    const auto session = support::Await(GameRoleContent(client.coordinator).OpenContent(release, role, true, {}));
    const auto plan = std::make_shared<GameDownloadPlan>();
    for (const ContentDeliveryJob& job : session->Jobs()) {
      const auto index = support::Await(session->LoadJob(job.id, {}));
      for (const CatalogDeliveryFile& file : index->Files()) plan->Add(session, job.id, file);
    }
    // The files of all jobs have joined the plan by now; the root may be hashed only after this
    // one wait.
    support::Await(plan->Ensure({}), 400);
    return HashesIn(session->Root());
  }

  static std::map<std::string, std::string> HashesIn(const FilePath& root) {
    std::map<std::string, std::string> hashes;
    for (const std::string& path : support::FilesIn(root))
      hashes[path] = support::HashOf(ReadFile(root / path, MaxBlobBytes));
    return hashes;
  }
};

}  // namespace orvessa
