/*
 * Tracks which clones still use each registered template, and runs the template's release action
 * when none is left. Clone adds to an entry's list. Retire destroys the template and releases at
 * once if it can; otherwise the entry waits for a later Collect. CloseOwner does not wait, but
 * destroys the clones itself.
 */
#include "models/templates/avatar_template_resources.h"

#include <algorithm>
#include <map>
#include <vector>

#include "measure/game_performance.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

struct Entry {
  // Also drops destroyed clones from the list, so its size afterwards is the number of live ones.
  bool HasLiveClones() {
    std::erase_if(clones, [](const Ref<SceneObject>& clone) { return !clone; });
    return !clones.empty();
  }

  const void* owner = nullptr;
  Action release;
  bool retired = false;
  std::vector<Ref<SceneObject>> clones{};
};

using Registry = std::map<Ref<SceneObject>, Entry>;

// The map is never deleted, so it stays usable during static destruction. A runtime reset empties
// it without running the release actions.
Registry& Entries() {
  static Registry* const entries = [] {
    AddRuntimeReset([] { Entries().clear(); });
    return new Registry;
  }();
  return *entries;
}

// Also called with templates that are already destroyed, so a reference must keep its place in the
// map's order after its object is gone.
Entry* Find(Ref<SceneObject> original) {
  const auto found = Entries().find(original);
  return found == Entries().end() ? nullptr : &found->second;
}

// Returns a copy, because a release action may change the registry during the iteration.
std::vector<Ref<SceneObject>> Templates() {
  std::vector<Ref<SceneObject>> all;
  for (const auto& [original, entry] : Entries()) all.push_back(original);
  return all;
}

void Release(Entry& entry) {
  if (!entry.release) return;
  const auto scope = GamePerformance::Measure("Actors.ReleaseTemplateResources");
  // Emptied before the call, so a nested Release finds nothing to run. The entry is not touched
  // afterwards, because the action may have changed the registry.
  std::exchange(entry.release, {})();
  GamePerformance::Increment("Actors.TemplateImportsReleased");
}

}  // namespace

void AvatarTemplateResources::Register(const void* owner, Ref<SceneObject> original, Action release) {
  if (!owner || !original || !release) throw ArgumentError("Imported avatar resource ownership");
  if (Find(original)) throw InvalidOperationError("Avatar template already registered");
  Entries().emplace(original, Entry{owner, std::move(release)});
}

SceneObject& AvatarTemplateResources::Clone(Ref<SceneObject> original, SceneObject* parent, Keep keep) {
  const auto scope = GamePerformance::Measure("Actors.CloneTemplate");
  Entry* entry = Find(original);
  // Comes before the null check: a retired template is already destroyed, and would otherwise be
  // reported as a missing argument.
  if (entry && entry->retired) throw DisposedError("Avatar template");
  if (!original) throw NullArgumentError("template");
  SceneObject& clone = original->Clone(parent, keep);
  if (entry) {
    // Removes dead clones before the list grows, so that it stays short without separate cleanup.
    if (entry->clones.size() == entry->clones.capacity()) entry->HasLiveClones();
    entry->clones.emplace_back(clone);
  }
  GamePerformance::Increment("Actors.TemplateClonesCreated");
  return clone;
}

// False once the template itself is destroyed, even while clones live. RetainsResources still
// tells whether the import is held.
bool AvatarTemplateResources::InUse(Ref<SceneObject> original) {
  Entry* entry = Find(original);
  return original && entry && entry->HasLiveClones();
}

bool AvatarTemplateResources::RetainsResources(Ref<SceneObject> original) {
  const Entry* entry = Find(original);
  return entry && entry->release;
}

int AvatarTemplateResources::Count(const void* owner) {
  return int(std::ranges::count_if(
      Entries(), [owner](const auto& known) { return known.second.owner == owner && known.second.release; }));
}

void AvatarTemplateResources::Retire(Ref<SceneObject> original) {
  if (!original) return;
  Destroy(original);
  if (Entry* entry = Find(original)) {
    // The entry stays even after its release, so that Clone can report the template as retired
    // until Collect removes it.
    entry->retired = true;
    if (!entry->HasLiveClones()) Release(*entry);
  }
}

void AvatarTemplateResources::Collect() {
  const auto scope = GamePerformance::Measure("Actors.TemplateResources.Collect");
  std::int64_t clones = 0, retained = 0, retiredRetained = 0;
  std::vector<Ref<SceneObject>> finished;
  for (auto& [original, entry] : Entries()) {
    // A template destroyed by other means than Retire counts as retired too.
    if (!original) entry.retired = true;
    // HasLiveClones stands first so that it runs for every entry; the clone count below relies on
    // the shortened lists.
    if (!entry.HasLiveClones() && entry.retired) {
      finished.push_back(original);
      continue;
    }
    clones += std::ssize(entry.clones);
    retained += bool(entry.release);
    retiredRetained += entry.release && entry.retired;
  }
  // Releases run after the loop, since an action may change the registry. For the same reason an
  // entry may already be gone here.
  for (const Ref<SceneObject> original : finished)
    if (auto taken = Entries().extract(original)) Release(taken.mapped());
  GamePerformance::Counter("Actors.TrackedTemplateEntries", std::ssize(Entries()));
  GamePerformance::Counter("Actors.LiveTemplateClones", clones);
  GamePerformance::Counter("Actors.RetainedTemplateImports", retained);
  GamePerformance::Counter("Actors.RetiredRetainedImports", retiredRetained);
}

void AvatarTemplateResources::CloseOwner(const void* owner) {
  for (const Ref<SceneObject> original : Templates()) {
    const Entry* entry = Find(original);
    // Looked up anew each time, because releasing an earlier template may have removed this one.
    if (!entry || entry->owner != owner) continue;
    auto taken = Entries().extract(original);
    // Clones and template go before the import whose meshes and materials they share.
    for (const Ref<SceneObject> clone : taken.mapped().clones) Destroy(clone);
    Destroy(original);
    Release(taken.mapped());
  }
}

}  // namespace orvessa
