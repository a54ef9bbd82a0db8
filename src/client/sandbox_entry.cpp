/*
 * Signs in to the servers inside the app and runs developer commands there. Both ways of signing
 * in end in SignInWith, which keeps a weak reference to the session it opened. IsVisited compares
 * the client's current session with that reference, and commands and map teleports depend on the
 * answer. The first Enter creates the servers; later sign-ins use the same ones.
 */
#include "client/sandbox_entry.h"

#include "client/sign_in/sign_in.h"
#include "measure/perf_flags.h"
#include "runtime/preferences.h"
#include "sandbox/sandbox_servers.h"

namespace orvessa {
namespace {

constexpr std::string_view MapTeleportKey = "sandbox.mapteleport";

}  // namespace

SandboxEntry::SandboxEntry(ClientState& client, SignIn& signIn) : client(client), signIn(signIn) {}

// Defined here because unique_ptr needs the complete SandboxServers type to delete it.
SandboxEntry::~SandboxEntry() = default;

bool SandboxEntry::TrySandboxSignIn() {
  const std::string_view login = Trim(client.login);
  // Without the check for an empty login, a blank field would match a deployment that sets no
  // access word.
  if (!login.empty() && EqualsNoCase(login, Deployment::Current().sandboxAccessWord))
    Enter();
  else if (servers && EqualsNoCase(login, servers->Login()))
    SignInWith(Secret::Take(client.password));
  else
    return false;
  return true;
}

void SandboxEntry::Enter() {
  client.login = Deployment::Current().sandboxAccessWord;
  Wipe(client.password);
  if (!servers) servers = std::make_unique<SandboxServers>(SandboxOptions{.clock = &client.clock});
  SignInWith(Secret(servers->Password()));
}

std::string SandboxEntry::RunSandboxCommand(std::string_view line) {
  if (!IsVisited()) throw InvalidOperationError("The client is not in the sandbox");
  const std::vector<std::string_view> words = Split(Trim(line), ' ');
  std::optional<std::string> answer;
  // A command whose hook is unset falls through to `tools`, and from there to the servers.
  if (words.front() == "devpack" && devPacks) {
    answer = devPacks(words.back() == "clear");
  } else if (words.front() == "viewer" && openViewer) {
    openViewer();
    return {};
  } else if (words.front() == "mapteleport") {
    // Any last word other than "0" switches it on. So does the bare command, whose last word is
    // "mapteleport" itself.
    Prefs().Set(MapTeleportKey, int(words.back() != "0"));
    return {};
  } else if (words.front() == "perf") {
    // Exactly three words are accepted, the last an integer; "perf KEY" alone ends in the
    // ArgumentError below.
    const std::optional<int> value = words.size() == 3 ? ParseInteger<int>(words[2]) : std::nullopt;
    if (!value) throw ArgumentError("It is written as: perf KEY VALUE");
    if (!PerfFlags::Set(words[1], *value)) throw ArgumentError(Concat("unknown perf flag ", words[1]));
    LogInfo("OVSandbox ", PerfFlags::Compact());
    return PerfFlags::Compact();
  } else if (tools) {
    answer = tools(words);
  }
  if (answer) {
    LogInfo("OVSandbox ", words.front(), ' ', *answer);
    return *answer;
  }
  servers->RunCommand(line);
  return {};
}

bool SandboxEntry::TryMapTeleport(int serverX, int serverY) {
  if (!IsVisited() || Prefs().GetInt(MapTeleportKey, 1) == 0) return false;
  try {
    servers->RunCommand(Concat("teleport ", serverX, ' ', serverY));
    return true;
  } catch (const ArgumentError&) {
    return false;  // there is no ground at that place; the walk that is tried instead reports this
  }
}

void SandboxEntry::SignInWith(Secret password) {
  // Holding the old session keeps its address from being reused, so the comparison below cannot
  // mistake a new session for it.
  const std::shared_ptr<GameSession> before = client.session;
  signIn.SignInAsGuest({servers->Transport(), servers->Host(), servers->Port()}, servers->Login(), std::move(password))
      .Detach();
  // A sign-in that opened no session must not mark the earlier one as a sandbox visit.
  if (client.session != before) visit = client.session;
}

}  // namespace orvessa
