#pragma once

#include <optional>
#include <string>
#include <vector>

#include "modelling/job_folder.h"

namespace modelling {

/// The joint of an NPC's skeleton that holds an item.
struct NpcHand {
  int item = 0;
  std::string bone;
  float scale = 1;
};

struct NpcAppearance {
  int npcId = 0;
  /// The job of a model that was added with AddNpcModel.
  std::string job;
  std::string name, title;
  float scale = 1;
  /// The speeds, in server units a second, that the clips "run" and "walk" are made for. 0: not known.
  float runSpeed = 0, walkSpeed = 0;
  std::optional<NpcHand> rightHand, leftHand;
};

struct ArmorPiece {
  /// The job that AddArmorModel returned.
  std::string job;
  /// The mesh, as names separated by dots: "traveller.mfighter_u".
  std::string mesh;
  /// One of u l g b t c k a e.
  std::string part;
};

/// The role "models": a job for each model, and the index job with the catalogs that the client finds them by.
class ModelsRole {
 public:
  explicit ModelsRole(std::filesystem::path folder) : files(std::move(folder)) {}

  /// Under any id: "character-PROFILE", "look-…", "weapon-NUMBER", "vehicle-…".
  void AddModel(const std::string& job, const Scene& scene);
  /// Adds a model, and returns the id of its job: ArmorJob(name).
  std::string AddArmorModel(const std::string& name, const Scene& scene);
  /// The id begins with "npc-", and at least one appearance has to use it.
  void AddNpcModel(const std::string& job, const Scene& scene);
  static std::string ArmorJob(const std::string& name);

  void BindNpc(const NpcAppearance& appearance);
  /// Assigns a model to a weapon. `job` is "weapon-NUMBER". The families "Dual" and "Fist" hold it in both hands, or
  /// JOB-left in the left one if that has been added; "shield" is held on the left.
  void BindWeapon(int item, const std::string& job, const std::string& family);
  /// Assigns the model that an item has on the ground.
  void BindGroundItem(int item, const std::string& job);
  /// Assigns models to a piece of armor. `hidden` lists the body parts that it hides: some of u l g b h.
  void BindArmor(int item, int slot, const std::string& profile, const std::vector<ArmorPiece>& pieces,
                 const std::vector<std::string>& hidden = {});

  /// The records that BindWeapon and BindArmor add, for the built-in tables of the same form.
  static Json WeaponBinding(int item, const std::string& job, const std::string& family, bool hasLeftModel = false);
  static Json ArmorBinding(int item, int slot, const std::string& profile, const std::vector<ArmorPiece>& pieces,
                           const std::vector<std::string>& hidden = {});

  /// Writes the index job: the last call.
  void Finish();

 private:
  const Job& AddJob(const std::string& id, const Scene& scene);
  Json MountOf(const std::string& job, const std::optional<NpcHand>& hand) const;

  JobFolder files;
  std::map<std::string, Skeleton> skeletons;  // by job
  std::vector<Json> models, npcModels, npcs, weapons, groundItems, armor;
};

}  // namespace modelling
