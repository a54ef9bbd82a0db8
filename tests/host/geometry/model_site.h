/*
 * Publishes model jobs on a test content server and loads them through the host's own import
 * classes. AddJob gathers jobs in one manifest per role; Bind publishes what has been written and
 * fills host.content from one release; LoadModel then runs the importers in parts, which are built
 * on that same host. Jobs therefore have to be added before Bind, and Bind comes before a load of
 * a published model.
 */
#pragma once

#include "content/release/game_role_content.h"
#include "engine/gltf/import.h"
#include "host/geometry/bank_geometry.h"
#include "host/host_configuration.h"
#include "host/models/model_files.h"
#include "import/texture_bank/texture_bank.h"
#include "runtime/json.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/engine/drawing_fixture.h"
#include "support/import/textured_files.h"

namespace orvessa {

// The importing part of a host, and a server whose jobs it knows. The camera shows x and y as a file has them.
class ModelSite : public DrawingFixture {
 protected:
  struct Importers {
    Importers(HostState& host, const FilePath& storage)
        : jobs(host),
          bank(host, jobs, storage),
          geometry(host, jobs, bank, settings, storage),
          models(host, jobs, bank, geometry, settings) {}

    // Members are built in the order of declaration, so settings, jobs and bank exist before the
    // importers that take them.
    HostSettings settings{.packagedRoot = "/packaged"};
    ContentJobs jobs;
    BankGeometry bank;
    GeometryImport geometry;
    ModelFiles models;
  };

  explicit ModelSite(const EngineOptions& options = {.graphics = Graphics::None}) : DrawingFixture(options) {
    camera.Owner().SetLocal({{0, 0, 10}, Turn({0, 180, 0})});
    // Flat white light has no direction and no tint, so a picture shows the colours of the
    // material.
    drawing.surroundings.sun.on = false;
    drawing.surroundings.flatAmbient = true;
    drawing.surroundings.ambient = {1, 1, 1};
  }

  void AddJob(const std::string& role, const std::string& id, const char* kind, const support::Files& files) {
    Job& job = listed[role].jobs.emplace_back(Job{id, kind, Job::Converted});
    for (const auto& [path, content] : files) job.outputs.push_back(support::Declared(files, path));
    support::WriteAll(site.source / role, files);
    // The whole manifest is written again each time, so it lists the role's earlier jobs too.
    site.WriteSource(role + "/manifest.json", AsBytes(ToJson(listed[role])));
  }

  // Publishes the jobs and binds them. None of their files is fetched.
  void Bind() {
    site.WriteRequiredRoles();
    site.Publish();
    client.emplace(site.NewClient());
    const GameSnapshot release = Await(client->coordinator->CheckForUpdate({}));
    const GameRoleContent roles(client->coordinator);
    host.content = {
        .gameSnapshot = release,
        .models = ContentJobs::RoleJobs(Await(roles.OpenContent(release, "models", false, {})), Job::Models),
        .regions = ContentJobs::RoleJobs(Await(roles.OpenContent(release, "world", false, {})), Job::Maps),
        .contentUsesASTC = true,
        .contentASTCYFlip = true};
  }

  Task<Ref<SceneObject>> LoadModel(const std::string& id, CancelToken token = {}) {
    return parts->models.LoadNetworkAvatar(id, {}, token);
  }

  // Needs a renderer below the root; at(0) throws if it has no material, or the material no
  // texture.
  static Texture* TextureBelow(const SceneObject& root) {
    const Material& material = *root.FindBelow<Renderer>(Include::Everything)->materials.at(0);
    return material.values.TextureOf(material.Textures().at(0));
  }

  support::ContentSite site;
  std::map<std::string, Manifest> listed;
  std::optional<support::ContentClient> client;
  HostState host;
  // Declared after host and site, so it is destroyed before them.
  std::optional<Importers> parts{std::in_place, host, site.storage};
};

}  // namespace orvessa
