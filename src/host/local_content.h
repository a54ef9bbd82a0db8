#pragma once

#include <memory>
#include <vector>

#include "host/host_configuration.h"
#include "host/host_state.h"
#include "runtime/files.h"

namespace orvessa {

class AssetBlobDownloader;
struct ModelFolderRules;

// Start-up without a game release: the content is packaged with the program, or its roles have separate origins.
class LocalContent final : public MainTasks {
 public:
  LocalContent(HostState& host, const HostSettings& settings, FilePath persistentRoot)
      : host(host), settings(settings), persistentRoot(std::move(persistentRoot)) {}
  ~LocalContent();

  // Reads the catalogs and binds them; loads no model or region.
  Task<> Open();
  std::string PackagedRoot(std::string_view directory) const;

  // Reads the index of the maps, once the regions are bound. Unset, no map is found for any place.
  std::function<Task<>()> loadWorldLocations;

 private:
  Task<RoleContent> OpenContent(std::string role, const char* kind, ReleaseSource source);
  Task<> AddModelFolder(BoundContent* content, const ModelFolderRules* rules, PackagedFolder folder);
  Task<> AddWorldNPCs(BoundContent* content);
  Task<> AddModelCatalog(BoundContent* content);
  Task<> AddAnimationBank(BoundContent* content);
  Task<> AddNativeNPCs(BoundContent* content);
  Task<> AddLegacyNPC(BoundContent* content);

  HostState& host;
  const HostSettings& settings;
  const FilePath persistentRoot;
  std::vector<std::shared_ptr<AssetBlobDownloader>> downloaders;
};

}  // namespace orvessa
