#include "actors/templates/actor_templates.h"

#include "engine/gltf/import.h"
#include "host/asset_gallery.h"
#include "measure/load_profiler.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

enum Race { Human, Elf, DarkElf, Orc, Dwarf };

bool IsHumanMystic(int classId) { return (classId >= 10 && classId <= 18) || (classId >= 94 && classId <= 98); }
bool IsOrcShaman(int classId) { return (classId >= 49 && classId <= 52) || classId == 115 || classId == 116; }

}  // namespace

struct ActorTemplates::Template {
  gltf::Import import{std::make_shared<gltf::FrameBudgetAgent>()};
  Owned<SceneObject> shelf;  // inactive, above the body; it goes before the import
};

ActorTemplates::ActorTemplates(ActorState& actors, AssetGallery& host) : actors(actors), host(host) {}

ActorTemplates::~ActorTemplates() {
  StopTasks();
  actors.templates.clear();
}

std::string_view ActorTemplates::ResolveCharacterModel(int race, int sex, int classId) {
  const auto body = [sex](std::string_view male, std::string_view female) { return sex == 1 ? female : male; };
  switch (race) {
    case Human:
      return IsHumanMystic(classId) ? body("character-mmagic", "character-fmagic")
                                    : body("character-mfighter", "character-ffighter");
    case Elf: return body("character-melf", "character-felf");
    case DarkElf: return body("character-mdarkelf", "character-fdarkelf");
    case Orc:
      return IsOrcShaman(classId) ? body("character-mshaman", "character-fshaman")
                                  : body("character-morc", "character-forc");
    case Dwarf: return body("character-mdwarf", "character-fdwarf");
    default: return {};
  }
}

std::string_view ActorTemplates::ResolveCharacterModel(const WorldEntity& entity) {
  return ResolveCharacterModel(entity.race, entity.sex, entity.classId);
}

std::string ActorTemplates::ResolveModel(std::string_view job) const {
  if (job.starts_with(BodyPrefix)) {
    std::string equipped = Concat(BodyPrefix, "equipped-", job.substr(BodyPrefix.size()));
    if (host.HasNetworkModel(equipped)) return equipped;
  }
  return std::string(job);
}

Task<Ref<SceneObject>> ActorTemplates::LoadTemplate(std::string job, CancelToken token) {
  const auto cached = actors.templates.find(job);
  if (cached != actors.templates.end() && cached->second) return Task<Ref<SceneObject>>::Done(cached->second);
  return loading.Run(job, [&] { return Load(job); }).Until(token);
}

Task<Ref<SceneObject>> ActorTemplates::Load(std::string job) {
  co_await host.StartupEnded();
  if (!host.HasNetworkModel(job))
    throw InvalidOperationError(Concat(L::T("Модель выбранной расы отсутствует в выпуске ресурсов"), ": ", job));
  try {
    const Ref<SceneObject> body = co_await Import(job);
    co_return actors.templates[job] = body;
  } catch (const CancelledError&) {
    throw;
  } catch (const std::exception& error) {
    LogWarning("[Actors] ", job, " was not loaded: ", ErrorName(error), ": ", error.what());
    throw InvalidOperationError(L::T("Не удалось загрузить модель персонажа"), std::current_exception());
  }
}

Task<Ref<SceneObject>> ActorTemplates::Import(std::string job) {
  const std::int64_t started = LoadProfiler::Timestamp();
  const SharedBytes file = Share(co_await host.ReadModel(job, {}));
  auto made = std::make_unique<Template>();
  if (!co_await made->import.Load(file, job)) throw DataError(made->import.Problem());
  made->shelf = Owned<SceneObject>(&SceneObject::Create(job));
  made->shelf->SetActive(false);
  const Ref<SceneObject> body = co_await made->import.Instantiate(made->shelf);
  body->SetActive(false);
  body->name = job;
  made->import.Slim();
  loaded.push_back(std::move(made));
  LoadProfiler::SpanSince("model", job, started, std::ssize(*file));
  co_return body;
}

}  // namespace orvessa
