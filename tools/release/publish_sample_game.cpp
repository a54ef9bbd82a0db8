// publish_sample_game TREE FOLDER...: publishes what has changed. Each FOLDER is a part of a source: …/KIND/PART.
#include <chrono>
#include <cstdio>

#include "content/trust/release_names.h"
#include "release/release_maker.h"

namespace orvessa {
namespace {

void Publish(const FilePath& tree, const std::vector<FilePath>& parts) {
  SourceFolders roles, others;
  for (const FilePath& part : parts) {
    const std::string kind = part.parent_path().filename().string();
    (IsChildRole(kind) ? roles : others)[kind].push_back(part);
  }
  // Uses the time as the sequence, because a data folder rejects a lower sequence than it has seen, and the time still
  // increases when the tree is deleted.
  const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  const ReleaseOptions options{.leastSequence = static_cast<std::uint64_t>(now.time_since_epoch().count()),
                               .onlyIfChanged = true};
  const ReleaseMaker maker(tree, ReleaseSigner::Development());
  // The developers' panels take these roles from the root, without a game release. The world there is the ASTC profile,
  // not the land.
  for (const std::string kind : {"ui", "catalog", "material"}) {
    if (const auto role = roles.find(kind); role != roles.end()) others.insert(*role);
  }
  if (auto profile = others.extract("astc_profile")) {
    profile.key() = "world";
    others.insert(std::move(profile));
  }
  for (const auto& [kind, folders] : others) maker.PublishStandalone(kind, folders, options);
  maker.PublishGame(roles, options);
  maker.DeleteOldScopes();
}

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  try {
    if (count < 3) throw orvessa::ArgumentError("usage: publish_sample_game TREE FOLDER...");
    orvessa::Publish(arguments[1], {arguments + 2, arguments + count});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
