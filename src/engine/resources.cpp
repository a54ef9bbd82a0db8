#include "engine/resources.h"

#include <algorithm>

#include "runtime/resources.h"
#include "runtime/uri.h"

namespace engine {

Resources::~Resources() { StopTasks(); }

const Owned<Object>* Resources::Kept(std::string_view key) const {
  CheckMainThread("Loading a resource");
  const auto found = loaded.find(key);
  if (found == loaded.end()) return nullptr;
  // Also reloads resources that were destroyed without Unload.
  const Owned<Object>& kept = found->second;
  return kept || kept.Id() == 0 ? &kept : nullptr;
}

Object* Resources::Remember(std::string_view key, Owned<Object> resource) {
  return loaded.insert_or_assign(std::string(key), std::move(resource)).first->second.Get();
}

void Resources::Unload(Ref<Object> resource) {
  RequireMainThread("Unloading a resource");
  if (!resource.WasSet()) return;
  const auto found = std::ranges::find_if(loaded, [&](const auto& kept) { return kept.second.Id() == resource.Id(); });
  // Removes the resource before it is destroyed, because its destructor may call Unload again.
  if (found != loaded.end()) loaded.extract(found);
}

std::string Resources::PackagedRoot() const { return Uri::OfFile(ResourceFolder().parent_path() / "packaged").Text(); }

}  // namespace engine
