#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "modelling/scene.h"

namespace modelling {

/// A file as all catalogs name it.
struct FileRecord {
  std::string path, sha256;
  size_t bytes = 0;

  static FileRecord Of(std::string path, std::string_view content);
  operator Json() const { return Json::Object({{"path", path}, {"sha256", sha256}, {"bytes", bytes}}); }
};

/// The files that a client requests together, such as a model or a region.
struct Job {
  std::string id, kind;
  std::vector<FileRecord> outputs;

  operator Json() const;
};

/// The source of the role "world", "models" or "collision", or a part of it: files at the paths that the client knows
/// them by, and a manifest.json of jobs. Jobs may share files.
class JobFolder {
 public:
  explicit JobFolder(std::filesystem::path folder) : folder(std::move(folder)) {}

  /// The returned reference remains valid while others are added.
  Job& AddJob(const std::string& id, const std::string& kind);
  FileRecord AddFile(Job& job, const std::string& path, std::string_view content);
  /// The GLB at `path` with its companions PATH.astc.json and PATH.profile.json, and all mips of its pictures. A scene
  /// without any picture becomes geometry-only content. Gives the record of the GLB.
  FileRecord AddModel(Job& job, const std::string& path, const Scene& scene);
  /// A picture that no GLB has to name: puts its mips into the job, and gives their files, the largest first.
  std::vector<FileRecord> AddPicture(Job& job, const std::shared_ptr<const Raster>& picture);

  /// Writes manifest.json: the last call.
  void Finish() const;

 private:
  struct Texture {
    FileRecord source;
    std::vector<FileRecord> mips;
    Json description;
    size_t rgbaBytes = 0, payloadBytes = 0;
  };

  FileRecord Save(const std::string& path, std::string_view content);
  const Texture& TextureOf(const std::shared_ptr<const Raster>& picture);
  void AddCompanions(Job& job, const FileRecord& geometry, const std::vector<const Texture*>& images);
  void AddGeometryOnlyCompanions(Job& job, const FileRecord& geometry);

  const std::filesystem::path folder;
  std::map<std::string, Job> jobs;
  std::map<std::string, std::string> saved;  // the hash at each path
  std::map<std::shared_ptr<const Raster>, Texture> textures;
};

}  // namespace modelling
