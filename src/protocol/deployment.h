#pragma once

#include <array>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The route of the protected tunnel, and the one root that it trusts.
struct GuardProfile {
  std::string host;  // the trusted host; also the name that its certificate must carry
  int loginPort = 0;
  int gamePort = 0;
  std::string serverId;  // the game world behind gamePort, in decimal
  Bytes root;            // DER
  std::string rootHash;  // its SHA-256, in lower-case hexadecimal
};

struct DeployedReleaseKey {
  std::string id;  // 64 lower-case hexadecimal digits
  std::string modulusBase64;
  std::string exponentBase64;
};

// The settings that differ between installations of the game. The build fills them from deployment.cmake.
struct Deployment {
  static const Deployment& Current();

  std::string packageName;
  std::string versionName;
  int versionCode = 0;

  std::string defaultHost;
  int defaultPort = 0;
  std::string sandboxAccessWord;
  GuardProfile guard;

  std::array<Byte, 16> loginStaticKey{};  // deciphers the login server's first packet
  std::array<Byte, 8> gameKeySuffix{};    // completes the key that the game server sends

  std::string signingDomain;  // 27 characters; with a zero byte behind them they begin every signed message
  DeployedReleaseKey currentReleaseKey;
  DeployedReleaseKey previousReleaseKey;

  std::string reportKey;      // goes with every problem report
  std::string publicWebHost;  // the only host from which the town's video screen plays

  std::string cabinetLink, forumLink, telegramLink, tikTokLink;

  bool sampleContent = false;  // the sample game is played, from the server inside the app
  std::string contentOrigin;
  // The only origins without TLS. Empty when the deployment has none.
  std::string migrationOrigin;
  std::string legacyOrigin;
};

}  // namespace orvessa
