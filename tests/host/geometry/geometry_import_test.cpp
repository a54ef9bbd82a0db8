/*
 * Imports small flag models and map chunks through the host's real loaders and checks pictures,
 * clips, texture sharing, error texts and what remains after a cancellation. The fixture publishes
 * the files as jobs and binds them; a test then loads a model by id or a chunk below an anchor.
 * Textures come from the model's own companion files or, once a test installs it, from the shared
 * bank. Caches, queues and mip reductions are reached through static functions, so tests must let
 * go of what they load before they check that nothing is held.
 */
#include "engine/animation/clip_player.h"
#include "engine/device/device.h"
#include "host/delivery/planned_geometry.h"
#include "import/animation/animation_curve_cache.h"
#include "import/astc/astc_mip_policy.h"
#include "import/astc/editor_astc_decode_scope.h"
#include "import/astc/world_texture_cache.h"
#include "import/pacing/astc_image_read_queue.h"
#include "import/pacing/committed_engine_load_gate.h"
#include "model_site.h"
#include "models/templates/avatar_template_resources.h"
#include "support/import/geometry_only_triangle.h"
#include "world/ground/world_ground_source.h"

namespace orvessa {
namespace {

using support::FlagWithProfile;
using support::SmallBank;
using support::Thrown;
using Store = WorldTextureCache::Store;
namespace faults = support::faults;

class Imports : public ModelSite {
 protected:
  // The anchor is declared after the import and so destroyed before it: the objects go first, then
  // what the import holds for them.
  struct Chunk {
    LoadedImport import;
    Owned<SceneObject> anchor{SceneObject::Create("anchor")};
  };

  // Most tests need no pictures and run without graphics. DrawnImports passes the options for
  // drawing.
  explicit Imports(const EngineOptions& options = {.graphics = Graphics::None}) : ModelSite(options) {
    AddJob("models", "character-flag", Job::Models, body.files);
    AddJob("models", "armor-flag", Job::Models, FlagWithProfile("models/armor-flag/a.glb").files);
    AddJob("models", "npc-flag", Job::Models, FlagWithProfile("models/npc-flag/a.glb", 12, SmallBank::Flag()).files);
    AddJob("world", "town", Job::Maps, ground.files);
    support::WriteAll(site.tree / "textures", paint.files);
    Bind();
  }

  // Separate from the constructor, because several tests need models that use their own pictures
  // while no bank is there.
  void InstallBank() {
    host.content.gameTextureBank = Await(TextureBank::OpenRemote(
        *site.server.Origin().Resolve("textures/"), site.storage / "bank",
        support::Declared(paint.files, "manifest.json"), {}, PartialBanks::Refused, site.Downloads()));
  }

  Task<LoadedImport> BeginChunk(Ref<SceneObject> anchor, CancelToken token = {}) {
    const RoleContent& world = host.content.regions;
    // The job must be bound before its geometry is asked for. This is waited for at once, so a
    // cancellation can only reach the load itself.
    Await(parts->jobs.BindJob(world.session, world.jobs[0]));
    return parts->geometry.LoadGeometry(world.session, world.jobs[0], *world.jobs[0]->FindOutput(ground.path), anchor,
                                        token);
  }

  Chunk LoadChunk(int skip = 0) {
    // Leaves out the given number of largest mips while this load runs: the ground's 256 pixels
    // become 64 with a skip of 2.
    const auto reduced = ASTCMipPolicy::Use(skip);
    Chunk chunk;
    chunk.import = Await(BeginChunk(chunk.anchor));
    return chunk;
  }

  // Checks that nothing is held any more. Objects may still be freed in later frames.
  void ExpectNothingHeld(int objects) {
    StepUntil([&] {
      return LiveObjectCount() <= objects && ASTCImageReadQueue::State().chains == 0 && host.pendingOperations == 0;
    });
    EXPECT_EQ(ASTCImageReadQueue::State().reservedBytes, 0);
    EXPECT_EQ(CommittedEngineLoadGate::State().active, 0);
    // Only the store for actors must become empty. A chunk that a test still holds may rightly
    // keep its texture in the other one.
    StepUntil([] { return WorldTextureCache::Count(Store::Actors) == 0; });
  }

  // Cancels `begin` after no frame, after one, and so on, until it finishes.
  template <class T>
  void CancelAtEveryWait(const std::function<Task<T>(CancelToken)>& begin, const std::function<void(T)>& drop) {
    // The baseline below is counted after this complete run, or things that are made once and kept
    // would look like leaks.
    drop(Await(begin({})));  // shaders and cache files are there from now on
    Step();
    const int objects = LiveObjectCount();
    // A load can end in two ways: its caller cancels it, or the loaders are replaced while it
    // runs. Both must clean up equally well.
    for (const bool hostEnds : {false, true}) {
      bool through = false, cancelled = false;
      // One finished load isn't enough to stop. At least one must also have been caught in the
      // middle, or the cancellation was not tested.
      for (int frames = 0; !through || !cancelled; ++frames) {
        if (through) frames = 0;  // the workers were so fast that there was no wait
        CancelSource wanted;
        Task<T> load = begin(wanted.Token());
        // Background work is finished before each step, so that the same number of frames leads to
        // much the same point of the load on fast and slow machines.
        for (int i = 0; i < frames && !load.IsCompleted(); ++i) {
          while (!WorkersAreIdle()) std::this_thread::yield();
          Step();
        }
        through = load.IsCompleted();
        cancelled |= !through;
        if (through) drop(Await(std::move(load)));
        // Replacing the parts destroys the old loaders with the load still running. The new ones
        // serve the next round.
        hostEnds ? void(parts.emplace(host, site.storage)) : wanted.Cancel();
        if (!through) EXPECT_THROW(Await(std::move(load)), CancelledError) << frames;
        ExpectNothingHeld(objects);
      }
    }
  }

  const FlagWithProfile body{"models/character-flag/a.glb"};
  // Ground has neither skin nor clips. Renaming "animations" to "extras", a member in which glTF
  // allows free data, keeps the file valid while its clips are no longer seen.
  const FlagWithProfile ground{"maps/town/a.glb", 256,
                               gltf::GlbFile::Flag().With(R"("skin":0,)", "").With("animations", "extras")};
  const SmallBank paint;
};

class DrawnImports : public Imports {
 protected:
  DrawnImports() : Imports(Pictures) {}

  void ExpectUpright(const char* road) {
    Shoot();
    // The upper point must be red and the lower one blue, so a picture upside down fails at both.
    // The wide limits leave room for what compression changes.
    EXPECT_TRUE(At(2.5, 1.7).r > 100 && At(2.5, 1.7).b < 60 && At(2.5, 0.3).b > 100 && At(2.5, 0.3).r < 60) << road;
  }
};

TEST_F(DrawnImports, EveryRoadShowsThePictureUpright) {
  InstallBank();
  for (const char* id : {"armor-flag", "npc-flag"}) {
    const Ref<SceneObject> model = Await(LoadModel(id));
    // A playing clip would move the flag away from the two points that are compared.
    if (auto* player = model->FindBelow<ClipPlayer>(Include::Everything)) player->playsOnStart = false;
    ExpectUpright(id);
    // The model must be gone before the next is drawn at the same place, or the old one could pass
    // the test for it.
    AvatarTemplateResources::Retire(model);
  }
  const Chunk chunk = LoadChunk();  // in many slices
  ExpectUpright("chunk");
  EXPECT_EQ(chunk.anchor->Find<WorldGroundSource>()->geometrySha256, ground.manifest.geometrySha256);
}

TEST_F(DrawnImports, ALargePictureIsAllocatedAsideAndGoesWhenNobodyWaits) {
  const FlagWithProfile large("models/npc-large/a.glb", 384);
  // The files lie on the device already, so this load needs no server.
  Job job{"npc-large", Job::Models, Job::Converted, {}, site.storage / "large", /*verifiedCatalog=*/true};
  for (const auto& [path, content] : large.files) job.outputs.push_back(support::Declared(large.files, path));
  support::WriteAll(job.localRoot, large.files);
  host.content.models.jobs.Add(job);
  const Ref<SceneObject> model = Await(LoadModel("npc-large"));
  model->FindBelow<ClipPlayer>(Include::Everything)->playsOnStart = false;
  ExpectUpright("large");

  const int objects = LiveObjectCount();
  CancelSource wanted;
  // At four bytes a pixel, 512 × 512 pixels fill the rented mebibyte exactly.
  auto upload =
      TextureUploadScheduler::Upload({.width = 512, .height = 512}, RentBuffer(Mebibyte), nullptr, wanted.Token());
  EXPECT_EQ(TextureUploadScheduler::Pending(), 1);
  wanted.Cancel();
  EXPECT_THROW(Await(std::move(upload)), CancelledError);
  // A worker may still be busy with the cancelled upload. After it has finished, one more frame
  // lets the main thread free the result.
  StepUntil([] { return WorkersAreIdle(); });
  Step();
  ExpectNothingHeld(objects);
  EXPECT_EQ(TextureUploadScheduler::Pending(), 0);
}

TEST_F(Imports, ClipsAreTheSameWhetherBuiltOrCachedAndArmorHasNone) {
  const FilePath cache = *AnimationCurveCache::PathFor(site.storage, body.manifest.geometrySha256);
  const auto tipAfterHalfASecond = [&] {
    const Ref<SceneObject> model = Await(LoadModel("character-flag"));
    ClipPlayer& player = *model->FindBelow<ClipPlayer>(Include::Everything);
    ClipPlayer::Sample(*player.State("wave")->clip, 0.5f, player.Owner());
    // The curves are written to the cache in the background. Without this wait the next load might
    // build them again instead of reading them.
    StepUntil([&] { return InfoOf(cache).has_value(); });
    // Sampled a second time, so that the position returned also holds after the cache file has
    // been written.
    ClipPlayer::Sample(*player.State("wave")->clip, 0.5f, player.Owner());
    return player.Owner().AtPath("hip/tip")->LocalPosition();
  };
  EXPECT_EQ(tipAfterHalfASecond(), Vec3(-3, 1, 0));
  EXPECT_EQ(tipAfterHalfASecond(), Vec3(-3, 1, 0));
  // An unreadable cache must not spoil the clip. The first and third loads build it and the second
  // reads it, which gives the counts two and one.
  WriteFileSafely(cache, std::string_view("rubbish"));
  EXPECT_EQ(tipAfterHalfASecond(), Vec3(-3, 1, 0));
  EXPECT_EQ(std::pair(log.Count("OVAnimationImport built"), log.Count("OVAnimationImport cached")), std::pair(2, 1));
  EXPECT_TRUE(AnimationCurveCache::Read(cache));
  log.Clear();
  EXPECT_FALSE(Await(LoadModel("armor-flag"))->FindBelow<ClipPlayer>(Include::Everything));
}

TEST_F(Imports, ACancelledModelLeavesNothingBehind) {
  InstallBank();
  // The first model has only its own pictures, while the second can take its texture from the
  // bank, so both ways are interrupted.
  for (const char* id : {"character-flag", "npc-flag"})
    CancelAtEveryWait<Ref<SceneObject>>([&](CancelToken token) { return LoadModel(id, token); },
                                        AvatarTemplateResources::Retire);
}

TEST_F(Imports, ACancelledChunkLeavesNothingBehindAndTakesNoTextureFromAnother) {
  // Holds the 64-pixel texture through all the cancelled loads that follow.
  const Chunk neighbour = LoadChunk(2);
  const Ref<Texture> shared = TextureBelow(*neighbour.anchor);
  const Owned<SceneObject> anchor(SceneObject::Create("anchor"));
  // With a skip of 2 the new chunk wants the neighbour's size and must share its texture. With 1
  // it wants 128 pixels and needs another.
  for (const int skip : {2, 1}) {
    const auto reduced = ASTCMipPolicy::Use(skip);
    CancelAtEveryWait<LoadedImport>([&](CancelToken token) { return BeginChunk(anchor, token); },
                                    [&](LoadedImport) {
                                      EXPECT_EQ(TextureBelow(*anchor) == shared.Get(), skip == 2);
                                      // The anchor serves every round, so a finished chunk is
                                      // taken off it before the next begins.
                                      Destroy(anchor->Child(0));
                                    });
    EXPECT_TRUE(shared);
    // What is left is the neighbour's texture. Interrupted loads may neither take it away nor add
    // their own.
    EXPECT_EQ(WorldTextureCache::Count(), 1);
  }
}

TEST_F(Imports, AFailedImportSaysWhyAndLeavesNothingBehind) {
  AvatarTemplateResources::Retire(Await(LoadModel("armor-flag")));
  const int objects = LiveObjectCount();
  const auto refusal = [&](const char* id = "armor-flag") { return Thrown([&] { Await(LoadModel(id)); }); };
  EXPECT_EQ(refusal("npc-none"), "InvalidOperationError: Модель ещё не включена в APK: npc-none");
  // The faults are added one upon another, and each new one is reported instead of the last. The
  // checks therefore run in the order orientation setting, format, size. The size fails first
  // because the flag's 12 pixels exceed the limit of 8.
  engine.device.facts.maxTextureSize = 8;
  EXPECT_EQ(refusal(), "NotSupportedError: Размер ASTC-текстуры превышает возможности устройства");
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  EXPECT_EQ(refusal(), "NotSupportedError: Устройство не поддерживает ASTC6×6");
  host.content.contentUsesASTC = false;
  EXPECT_EQ(refusal(), "DataError: ASTC content requires an explicit texture orientation setting");
  // Thirty zero bytes have no GLB header. The message names the file without its folder.
  EXPECT_EQ(Thrown([&] { Await(parts->geometry.Load("/packaged/bad.glb", camera.Owner(), {}, Share(Bytes(30)))); }),
            "DataError: Некорректный GLB: bad.glb");
  ExpectNothingHeld(objects);
}

TEST_F(Imports, AFarChunkGetsSharpWhenThePlayerNearsAlsoAfterAFailure) {
  const Chunk chunk = LoadChunk(2), twin = LoadChunk(2);
  twin.anchor->SetPosition({0, 40, 0});  // far, because another storey counts four times
  const auto pumpUntil = [&](Vec3 position, const std::function<bool()>& done) {
    StepUntil([&] { return ASTCMipPolicy::Pump(position, 10, false), done(); });
  };
  // Neither a player at a distance of 35 nor one at 21 under memory pressure makes a chunk
  // sharper, so both stay reduced.
  ASTCMipPolicy::Pump({0, 0, 35}, 10, false);
  ASTCMipPolicy::Pump({0, 0, 21}, 10, /*memoryPressure=*/true);
  EXPECT_EQ(ASTCMipPolicy::ReducedChunks(), 2);

  const std::string& top = ground.manifest.textures[0].mips[0].astc.path;
  const FilePath file = host.content.regions.session->Root() / top;
  // Without the file of the largest mip the first attempt to sharpen the chunk has to fail.
  DeleteFile(file);
  pumpUntil({}, [&] { return log.Count("could not be made sharper") == 1; });
  const double failedAt = engine.frame.now;
  // After the failure the chunk keeps its reduced texture, 256 / 4 = 64 pixels wide, and is not
  // left without one.
  EXPECT_EQ(TextureBelow(*chunk.anchor)->Width(), 64);
  WriteFileSafely(file, ground.files.at(top));
  pumpUntil({}, [&] { return TextureBelow(*chunk.anchor)->Width() == 256; });
  // A failed chunk is not tried again in every frame: at least five seconds of engine time lie
  // between the two attempts.
  EXPECT_GE(engine.frame.now - failedAt, 5);
  EXPECT_EQ(TextureBelow(*twin.anchor)->Width(), 64);
  EXPECT_EQ(ASTCMipPolicy::ReducedChunks(), 1);
  log.Clear();
}

TEST_F(Imports, CreaturesShareTheBanksTextureAndFallBackToTheirOwnForAMinute) {
  InstallBank();
  const std::string payload = paint.package.textures[0].blob.sha256;
  site.server.Misbehave(payload, faults::Status(404));
  constexpr double NoTime = 1e-6;  // a busy machine needs many frames, which must not last until the minute is over
  // The first six letters tell the source: "images" for the model's own files, "Paint." for the
  // bank.
  const auto sourceOf = [&] { return TextureBelow(*Await(LoadModel("npc-flag"), NoTime))->name.substr(0, 6); };
  EXPECT_EQ(sourceOf(), "images");
  EXPECT_EQ(log.Count("OVTextureBank unavailable; using signed model companion · npc-flag"), 1);
  log.Clear();
  site.server.Behave();
  // The server works again, but after 50 seconds the minute is not over and the bank is still left
  // alone. Ten more complete it.
  Step(1, 50);
  EXPECT_EQ(sourceOf(), "images");
  Step(1, 10);
  EXPECT_EQ(sourceOf(), "Paint.");
  EXPECT_EQ(sourceOf(), "Paint.");
  // Both loads after the minute show the same texture, so it was uploaded once.
  EXPECT_EQ(WorldTextureCache::Uploads(Store::Actors), 1);
}

TEST_F(Imports, PreparationsAreSharedAndAfterwardsTheLoadNeedsNoServer) {
  InstallBank();
  for (const char* id : {"character-flag", "npc-flag"}) {
    CancelSource first;
    // Two callers wait for one preparation. The first one leaving must not end it for the second.
    const Task<> leaves = parts->models.PrepareNetworkAvatarFiles(id, first.Token()),
                 stays = parts->models.PrepareNetworkAvatarFiles(id);
    EXPECT_TRUE(parts->models.NetworkAvatarFilesInFlight(id));
    first.Cancel();
    EXPECT_THROW(Await(leaves), CancelledError);
    Await(stays);
    EXPECT_FALSE(parts->models.NetworkAvatarFilesInFlight(id));
    // Only the requests of the load itself are counted from here on.
    site.server.ForgetRequests();
    EXPECT_TRUE(Await(LoadModel(id)));
    EXPECT_EQ(site.server.Count(), 0) << id;
  }
}

TEST_F(Imports, InsideTheEditorADecoderStandsInForTheGpu) {
  struct Decoder : IEditorASTCDecoder {
    Task<Owned<Texture>> Decode(Read read, int width, int height, int, bool, CancelToken token) override {
      // The lambda captures nothing, because it is gone before the coroutine resumes. Its
      // parameters are kept in the coroutine's own frame.
      return [](Task<PooledBuffer> chain, TextureOptions options) -> Task<Owned<Texture>> {
        // Mips of 12, 6, 3 and 1 pixels in blocks of 6 × 6 take 4 + 1 + 1 + 1 = 7 blocks of 16
        // bytes each.
        EXPECT_EQ((co_await std::move(chain)).size(), 7 * 16u);
        co_return Texture::Create(options);
      }(read(token), {.width = width, .height = height});
    }
  };
  InstallBank();
  EXPECT_EQ(Thrown([] { EditorASTCDecodeScope(std::make_shared<Decoder>()); }),
            "InvalidOperationError: CPU preparation decode is Editor-only");
  engine.device.facts.isEditor = true;
  // Without this format the device could not show the texture, so only the decoder can make the
  // load succeed.
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  const EditorASTCDecodeScope decoding(std::make_shared<Decoder>());
  for (const char* id : {"armor-flag", "npc-flag"})
    EXPECT_EQ(TextureBelow(*Await(LoadModel(id)))->Options().format, TextureFormat::Rgba8);
}

class PackagedImports : public ModelSite {
 protected:
  // The flag, and a triangle that needs no pictures.
  PackagedImports() {
    // Set by hand, as an ASTC model is refused while the orientation of its textures is not
    // stated.
    host.content.contentUsesASTC = true;
    Package("npc-flag", FlagWithProfile("a.glb").files);
    Package("npc-plain", support::GeometryOnlyTriangle().At("a.glb"));
  }

  void Package(const std::string& id, const support::Files& files) {
    // The job points to a folder on the device, and its files are declared by size and hash just
    // like delivered ones.
    Job job{id, Job::Models, Job::Converted, {}, site.storage / id};
    for (const auto& [path, content] : files) job.outputs.push_back(support::Declared(files, path));
    support::WriteAll(job.localRoot, files);
    host.content.models.jobs.Add(job);
  }
  std::string Refusal(const std::string& id) {
    return Thrown([&] { Await(LoadModel(id)); });
  }
};

TEST_F(PackagedImports, TakeTheirPicturesFromTheirFolderAndCheckEveryFile) {
  const Texture& picture = *TextureBelow(*Await(LoadModel("npc-flag")));
  EXPECT_EQ(std::pair(picture.Options().format, picture.Width()), std::pair(TextureFormat::Astc6x6, 12));
  EXPECT_EQ(site.server.Count(), 0);

  const std::shared_ptr<Job> job = host.content.models.jobs.Find("npc-flag");
  for (const Output& file : job->outputs) {
    if (file.path.ends_with(".profile.json")) continue;  // its hash stands in the companion; it is not read
    const FilePath path = FilePath(job->localRoot) / file.path;
    // Kept so that each round damages one file alone.
    const Bytes sound = ReadFile(path, Mebibyte);
    Bytes damaged = sound;
    // Flipping one bit leaves the length as it was, so only a check of the content can notice it.
    damaged.back() ^= 1;
    WriteFileSafely(path, damaged);
    EXPECT_THAT(Refusal("npc-flag"), testing::StartsWith("DataError")) << file.path;
    WriteFileSafely(path, sound);
  }
}

TEST_F(PackagedImports, PlainGeometryNeedsANewEnoughProgramAndItsProfile) {
  parts->settings.gameApplicationVersionCode = 33;
  EXPECT_EQ(Refusal("npc-plain"), "DataError: Geometry-only requires the linked ABI3 client/code34");
  parts->settings.gameApplicationVersionCode = 34;
  // Geometry without pictures must load even where the texture format is missing.
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  EXPECT_EQ(Await(LoadModel("npc-plain"))->FindBelow<MeshRenderer>(Include::Everything)->mesh->VertexCount(), 3u);

  support::Files files = support::GeometryOnlyTriangle().At("a.glb");
  // Removed before the job is made, so the profile is not even declared and the refusal concerns
  // the job, not a lost file.
  files.erase("a.glb.profile.json");
  Package("npc-bare", files);
  EXPECT_EQ(Refusal("npc-bare"), "DataError: Geometry-only profile missing from selected job");
}

TEST_F(ModelSite, DeliveredPlainGeometryIsPlannedAndLoaded) {
  AddJob("world", "town", Job::Maps, support::GeometryOnlyTriangle().At("maps/town/a.glb"));
  Bind();
  const RoleContent& world = host.content.regions;
  const auto plan = std::make_shared<GameDownloadPlan>();
  // The plan takes plain geometry too, although there are no mips to add for it.
  Await(AddGeometry(plan, world.session, "town", "maps/town/a.glb", {}));
  Await(plan->Ensure({}));
  // Everything should be on the device now, so a single request during the load would mean that
  // the plan was incomplete.
  site.server.ForgetRequests();

  Await(parts->jobs.BindJob(world.session, world.jobs[0]));
  // Declared before the anchor, so that it outlives the objects below it.
  LoadedImport import;
  const Owned<SceneObject> anchor(SceneObject::Create("anchor"));
  import = Await(parts->geometry.LoadGeometry(world.session, world.jobs[0],
                                              *world.jobs[0]->FindOutput("maps/town/a.glb"), anchor));
  EXPECT_EQ(anchor->FindBelow<MeshRenderer>(Include::ActiveOnly)->mesh->VertexCount(), 3u);
  EXPECT_TRUE(anchor->Find<WorldGroundSource>());
  EXPECT_EQ(site.server.Count(), 0);
}

TEST_F(ModelSite, MaterialsWithoutATextureFindOneInTheBank) {
  const SmallBank paint({{"Paint.Cloth.Flag", 12}, {"Paint.Cloth.Hem_ori", 6}});
  const gltf::GlbFile flag = SmallBank::Flag();
  // Puts a material with only a name at the front of the list, so index 0 now means one without a
  // texture.
  const auto withFirstMaterial = [&](const std::string& name) {
    return support::Files{
        {name + ".glb", *flag.With(R"("materials":[)", R"("materials":[{"name":")" + name + R"("},)").Pack()}};
  };
  AddJob("models", "npc-hem", Job::Models, withFirstMaterial("Hem"));
  AddJob("models", "npc-slot", Job::Models, withFirstMaterial("dummy_material_1"));
  Bind();
  // Without a bank there is nowhere to look for the missing texture, and the load must fail with a
  // reason.
  EXPECT_EQ(Thrown([&] { Await(LoadModel("npc-hem")); }), "DataError: Expected ASTC companion is missing");
  support::WriteAll(site.storage / "bank", paint.files);
  host.content.gameTextureBank =
      Await(TextureBank::OpenLocal(site.storage / "bank", support::Declared(paint.files, "manifest.json"), {}));
  // The material "Hem" is matched to a texture with the suffix "_ori". The other name occurs in no
  // texture, and the flag's is used for it.
  EXPECT_EQ(TextureBelow(*Await(LoadModel("npc-hem")))->name, "Paint.Cloth.Hem_ori");
  EXPECT_EQ(TextureBelow(*Await(LoadModel("npc-slot")))->name, "Paint.Cloth.Flag");
}

}  // namespace
}  // namespace orvessa
