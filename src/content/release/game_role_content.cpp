/*
 * Gives access to the roles of a game snapshot, with OwnRole refusing a disposed coordinator or a
 * snapshot it does not own before any role is looked up. OpenContent hands the role's release to a
 * delivery session on a worker, while MediaBankRole reads the manifest on the calling thread and
 * returns the role only if it fits the bank.
 */
#include "content/release/game_role_content.h"

namespace orvessa {

Task<std::shared_ptr<ContentDeliverySession>> GameRoleContent::OpenContent(GameSnapshot snapshot, std::string role,
                                                                           bool offline, CancelToken token) const {
  // Captured by value, since the worker may run this after the caller's arguments and this object
  // are gone.
  const auto open = [self = *this, snapshot, role, offline] {
    const GameRoleSnapshot& own = self.OwnRole(snapshot, role);
    return ContentDeliverySession::OpenFromAccepted(
        role, self.coordinator->Downloader(), own.Release(),
        {own.ScopePrefix(), offline, self.coordinator->Capabilities(), snapshot->Index().RendererABI()});
  };
  return RunOnWorker(open, token);
}

const GameRoleSnapshot& GameRoleContent::MediaBankRole(const GameSnapshot& snapshot, const MediaBank& bank) const {
  const GameRoleSnapshot& role = OwnRole(snapshot, bank.role);
  StrictJsonReader reader(role.Release().ManifestBytes(), true);
  int schema = 0;
  std::string version;
  bool complete = false;
  const auto member = [&](const std::string& name) {
    if (name == "schema_version") {
      schema = reader.PositiveInt();
    } else if (name == "version") {
      version = reader.String();
    } else if (name == "complete") {
      complete = reader.Boolean();
    } else {
      reader.Skip(1);
    }
  };
  reader.Members(member, FieldNames::IgnoringCase);
  // A missing "schema_version" or "complete" leaves 0 or false and is refused too; AudioMediaBank,
  // for example, needs 2 and true.
  Demand(reader.End() && schema == bank.schemaVersion && version == role.Reference().version && complete,
         "Signed media bank schema, version or completeness rejected");
  return role;
}

const GameRoleSnapshot& GameRoleContent::OwnRole(const GameSnapshot& snapshot, std::string_view role) const {
  coordinator->ThrowIfDisposed();
  Demand(coordinator->Owns(snapshot), "Foreign game snapshot");
  return snapshot->Role(role);
}

}  // namespace orvessa
