#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "actors/avatar_clothes.h"
#include "actors/portrait_studio.h"
#include "runtime/clock.h"
#include "runtime/event.h"

namespace orvessa {

class ContentHost;

// Animated portrait of one character in a transparent texture, for the lobby. The body stands far below the world on a
// layer of its own. While hidden, the preview has no body and no texture, and its camera is off.
class CharacterPreview final : public MainTasks {
 public:
  static constexpr double RetrySeconds = 3, DressingSeconds = 45;

  using TemplateLoader = std::function<Task<Ref<SceneObject>>(std::string modelId)>;

  // `content` may be null.
  CharacterPreview(Engine& engine, Clock& clock, const ContentHost* content, TemplateLoader loadTemplate);
  ~CharacterPreview();

  const TemplateLoader LoadTemplate;
  // The following callbacks are optional.
  std::function<std::string(std::string_view modelId)> resolveModel;
  DressAvatar Dress;
  std::function<void(const std::string& modelId, const std::vector<std::string>& gear)> posed;
  std::function<std::vector<std::string>()> rememberedModels;

  // Call in every frame with the wanted character; repeating the same one costs nothing. The previous body stays in
  // view until the new one is ready, and a failure is retried after a pause.
  void Show(std::string_view modelId, const EquipmentAppearance* appearance, CharacterLook look);
  // Hiding releases the body and cancels its loads.
  void SetVisible(bool value);
  // While the picture is covered, nothing is drawn but the body is kept.
  void SetCovered(bool value);

  void Rotate(float degrees);
  float Rotation() const { return rotation; }
  void BeginRotation(const void* owner, float degreesPerSecond);
  void EndRotation(const void* owner);
  void StopRotation() { rotationOwner = nullptr; }

  // Loads ahead what is likely to be shown next, one model at a time and each model once.
  void Prewarm(std::string_view modelId);
  void PrewarmRemembered();
  void PrewarmLooks(std::string_view modelId, int sex, CharacterLook look);
  bool Prewarming() const { return !warming.IsCompleted(); }

  // None while no character is shown.
  Ref<RenderTexture> Texture() const;
  bool Loading() const { return loading; }
  const std::string& Message() const { return message; }  // progress, a warning or the failure
  const std::string& Model() const { return model; }      // id of the posed model; empty while there is none
  int WeaponCount() const { return actor.clothes ? actor.clothes->WeaponCount() : 0; }
  int ArmorPartCount() const { return actor.clothes ? actor.clothes->ArmorPartCount() : 0; }
  int EquippedItem(int slot) const { return request ? request->appearance.Effective(slot) : 0; }

 private:
  struct Request {
    std::string modelId, resolved;
    EquipmentAppearance appearance;
    CharacterLook look;
    std::optional<double> retryAt{};  // set after a failure
  };
  struct Avatar {
    void Drop();

    Owned<SceneObject> body;
    std::unique_ptr<AvatarClothes> clothes;
    std::vector<std::string> gear;
  };

  bool ContentReady() const;
  std::string Resolved(std::string_view modelId) const;
  bool RetryDue() const;
  void AwaitContent();
  void Forget();
  Task<> Load(int number);
  void MakeActor(SceneObject& original);
  Task<Ref<SceneObject>> LoadPart(int number, std::string modelId, CancelToken token);
  void Pose();
  void Publish(std::int64_t started, std::int64_t templateReady);
  void Fail(std::string reason);
  Task<> LogGearRenderers(int number);
  Task<> FitVisiblePortrait(int number);
  void SyncCamera();
  Task<> Spin();
  void Queue(std::deque<std::string>& queue, std::string modelId);
  Task<> Warm();

  Engine& engine;
  Clock& clock;
  const ContentHost* const content;
  std::optional<PortraitStudio> studio;  // made for the first body
  Avatar actor, outgoing;

  std::optional<Request> request;
  int revision = 0;  // requests with an older number are superseded
  bool visible = false, covered = false, loading = false;
  std::string message, model;

  float rotation = 180, rotationSpeed = 0;
  const void* rotationOwner = nullptr;
  Task<> spinning = Task<>::Done();

  std::deque<std::string> lookQueue, warmQueue;
  std::set<std::string> warmed;
  Task<> warming = Task<>::Done();

  Subscription focusChanges, pauseChanges;
};

}  // namespace orvessa
