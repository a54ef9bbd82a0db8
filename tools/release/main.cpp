/*
 * Publishes the content of a source folder to a release tree from the command line. Make reads the
 * options and the two folders, chooses the key and leaves the work to ReleaseMaker. Refusals
 * arrive as exceptions, so main prints a single message and returns 1.
 */
#include <cstdio>
#include <string>
#include <vector>

#include "content/trust/release_names.h"
#include "protocol/deployment.h"
#include "release/release_maker.h"

namespace orvessa {
namespace {

constexpr const char* Usage = "usage: make_release SOURCE TREE [--channel] [--sequence N] [--key PRIVATE.pem]";

void Make(const std::vector<std::string>& arguments) {
  std::vector<FilePath> folders;
  ReleaseOptions options;
  std::optional<ReleaseSigner> signer;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    const bool hasValue = i + 1 < arguments.size();
    if (argument == "--channel") {
      options.shape = ReleaseOptions::Shape::Channel;
    } else if (argument == "--sequence" && hasValue && ParseSequence(arguments[i + 1])) {
      options.sequence = ParseSequence(arguments[++i]);
    } else if (argument == "--key" && hasValue) {
      signer = ReleaseSigner::Deployed(RsaPrivateKey::FromPem(AsText(ReadFile(arguments[++i], Mebibyte))));
    } else if (argument.starts_with("-")) {
      throw ArgumentError(Usage);
    } else {
      // Folders count by their position, the source first and the tree second, and options may
      // stand between them.
      folders.emplace_back(argument);
    }
  }
  if (folders.size() != 2) throw ArgumentError(Usage);

  const ReleaseMaker maker(folders[1], signer ? *signer : ReleaseSigner::Development());
  const Deployment& deployment = Deployment::Current();
  std::printf("Signing for %s, \"%s\", with the key %s\n", deployment.packageName.c_str(),
              deployment.signingDomain.c_str(), signer ? "that you named" : "that this build made");
  // PublishAll returns before the first line is printed, so nothing is listed when it throws
  // halfway.
  for (const auto& [kind, sequence] : maker.PublishAll(folders[0], options))
    std::printf("%s %s\n", kind.c_str(), std::to_string(sequence).c_str());
}

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  try {
    orvessa::Make({arguments + 1, arguments + count});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
