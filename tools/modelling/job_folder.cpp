/*
 * Saves the files of conversion jobs in a folder and records their paths, hashes and sizes for a
 * manifest. While a model is written, WriteGlb asks for the address of each picture, and answering
 * encodes and saves that picture's mip levels. Two companion files then describe the model and its
 * textures. Saved files and textures are remembered across jobs, so shared ones are written once
 * but listed in each job that uses them. Finish writes the jobs as they stand and therefore comes
 * last.
 */
#include "modelling/job_folder.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <stdexcept>

#include "modelling/glb_writer.h"
#include "modelling/output.h"

namespace modelling {
namespace {

// Lists a path once in a job, however many models share it. Comparing paths is enough, because
// Save refuses other content under the same path.
void List(Job& job, const FileRecord& file) {
  if (std::ranges::find(job.outputs, file.path, &FileRecord::path) == job.outputs.end()) job.outputs.push_back(file);
}

}  // namespace

// The path is not part of the hash and may be filled in later, as TextureOf does for PNG files.
FileRecord FileRecord::Of(std::string path, std::string_view content) {
  return {std::move(path), Sha256(content), content.size()};
}

Job::operator Json() const {
  return Json::Object({{"id", id}, {"kind", kind}, {"status", "converted"}, {"outputs", Json::List(outputs)}});
}

Job& JobFolder::AddJob(const std::string& id, const std::string& kind) {
  // If the id is taken, the first job stays as it was.
  const auto [entry, isNew] = jobs.try_emplace(id, Job{id, kind});
  if (!isNew) throw std::invalid_argument("There are two jobs " + id);
  return entry->second;
}

FileRecord JobFolder::AddFile(Job& job, const std::string& path, std::string_view content) {
  // Saving goes first, so a conflicting file throws before it is listed.
  const FileRecord file = Save(path, content);
  List(job, file);
  return file;
}

FileRecord JobFolder::AddModel(Job& job, const std::string& path, const Scene& scene) {
  // Filled in the order of the file's images, on which the image indices in the companions rely.
  // The pointers lead into the textures that the folder remembers.
  std::vector<const Texture*> images;
  const std::string glb = WriteGlb(scene, [&](const std::shared_ptr<const Raster>& picture) {
    images.push_back(&TextureOf(picture));
    return images.back()->source.path;
  });
  const FileRecord geometry = AddFile(job, path, glb);
  images.empty() ? AddGeometryOnlyCompanions(job, geometry) : AddCompanions(job, geometry, images);
  return geometry;
}

// For a picture that is used without a model: it lists the mip levels but writes no companions.
std::vector<FileRecord> JobFolder::AddPicture(Job& job, const std::shared_ptr<const Raster>& picture) {
  const Texture& texture = TextureOf(picture);
  for (const FileRecord& mip : texture.mips) List(job, mip);
  return texture.mips;
}

void JobFolder::Finish() const {
  std::vector<Json> all;
  for (const auto& [id, job] : jobs) all.push_back(job);
  // Goes past Save, so the manifest is not among the remembered files.
  SaveFile(folder / "manifest.json", Json::Object({{"schema_version", 1}, {"jobs", Json::List(all)}}).Text());
}

FileRecord JobFolder::Save(const std::string& path, std::string_view content) {
  const FileRecord file = FileRecord::Of(path, content);
  // The same content under a known path is accepted without writing again; different content
  // throws before the file is touched.
  const auto [entry, isNew] = saved.try_emplace(path, file.sha256);
  if (entry->second != file.sha256) throw std::invalid_argument("There are two different files " + path);
  if (isNew) SaveFile(folder / path, content);
  return file;
}

// The PNG files are declared, as the format asks, but only the ASTC files are delivered.
const JobFolder::Texture& JobFolder::TextureOf(const std::shared_ptr<const Raster>& picture) {
  constexpr size_t AstcHeaderBytes = 16;
  // A picture is known by its pointer. The second request returns the finished texture without
  // encoding.
  const auto [entry, isNew] = textures.try_emplace(picture);
  Texture& texture = entry->second;
  if (!isNew) return texture;

  std::vector<Json> mips;
  for (const Raster& level : MipChain(*picture)) {
    FileRecord png = FileRecord::Of("", EncodePng(level.width, level.height, level.rgba));
    // The PNG of the largest level stands for the picture. Its hash names the folder of all
    // levels, so it has to be set before the first path is built.
    if (mips.empty()) texture.source = {"images/" + png.sha256 + ".png", png.sha256, png.bytes};
    // The count of finished levels is the number of this one, written with two digits: mip-03,
    // mip-10. Equal pictures behind different pointers get the same paths.
    const std::string stem = "textures/srgb/" + texture.source.sha256 + (mips.size() < 10 ? "/mip-0" : "/mip-") +
                             std::to_string(mips.size());
    png.path = stem + ".png";
    const FileRecord astc = Save(stem + ".astc", AstcFile(level));
    mips.push_back(Json::Object(
        {{"level", mips.size()}, {"width", level.width}, {"height", level.height}, {"png", png}, {"astc", astc}}));
    texture.mips.push_back(astc);
    texture.rgbaBytes += level.rgba.size();
    // Counts the compressed blocks alone, so a file of 80 bytes adds 64.
    texture.payloadBytes += astc.bytes - AstcHeaderBytes;
  }
  texture.description = Json::Object({{"source_uri", texture.source.path},
                                      {"source_sha256", texture.source.sha256},
                                      {"width", picture->width},
                                      {"height", picture->height},
                                      {"mips", Json::List(mips)}});
  return texture;
}

void JobFolder::AddCompanions(Job& job, const FileRecord& geometry, const std::vector<const Texture*>& images) {
  std::vector<Json> bindings, descriptions;
  // Two images with the same PNG hash get two bindings but one description, and their bytes are
  // counted once.
  std::set<std::string> described;
  size_t rgbaBytes = 0, payloadBytes = 0;
  for (const Texture* texture : images) {
    // The size before the push is the index of this image in the model file.
    bindings.push_back(Json::Object({{"image_index", bindings.size()},
                                     {"source_buffer_view", 0},
                                     {"bytes", texture->source.bytes},
                                     {"uri", texture->source.path},
                                     {"mime_type", "image/png"},
                                     {"sha256", texture->source.sha256}}));
    if (!described.insert(texture->source.sha256).second) continue;
    descriptions.push_back(texture->description);
    rgbaBytes += texture->rgbaBytes;
    payloadBytes += texture->payloadBytes;
    for (const FileRecord& mip : texture->mips) List(job, mip);
  }
  const Json profile = Json::Object({{"schema_version", 1},
                                     {"source_sha256", geometry.sha256},
                                     {"geometry_sha256", geometry.sha256},
                                     {"geometry_bytes", geometry.bytes},
                                     {"images", Json::List(bindings)}});
  // The profile is saved first because the manifest contains its hash. The version is derived from
  // that hash, so it changes with the geometry and the images.
  const std::string profileHash = AddFile(job, geometry.path + ".profile.json", profile.Text()).sha256;
  const Json manifest = Json::Object({{"schema_version", 1},
                                      {"version", Sha256(profileHash)},
                                      {"profile_sha256", profileHash},
                                      {"geometry_sha256", geometry.sha256},
                                      {"encoder_sha256", Sha256("astcenc")},
                                      {"color_space", "srgb"},
                                      {"block_size", "6x6"},
                                      {"mip_algorithm", "area-linear-premultiplied-alpha-v1"},
                                      {"quality", "medium"},
                                      {"image_bindings", Json::List(bindings)},
                                      {"textures", Json::List(descriptions)},
                                      {"rgba_mip_chain_bytes", rgbaBytes},
                                      {"astc_payload_bytes", payloadBytes}});
  AddFile(job, geometry.path + ".astc.json", manifest.Text());
}

// The counterpart of AddCompanions for a model without pictures. It writes the same two file
// names, but with another schema version and a content mode.
void JobFolder::AddGeometryOnlyCompanions(Job& job, const FileRecord& geometry) {
  using namespace std::string_literals;
  // The empty lists are written out, not left out.
  const Json none = Json::List({});
  const Json profile = Json::Object({{"schema_version", 2},
                                     {"content_mode", "geometry-only-v1"},
                                     {"source_sha256", geometry.sha256},
                                     {"geometry_sha256", geometry.sha256},
                                     {"geometry_bytes", geometry.bytes},
                                     {"images", none}});
  const std::string profileHash = AddFile(job, geometry.path + ".profile.json", profile.Text()).sha256;
  // The version is the hash of a label and the whole profile text. The suffix s keeps the zero
  // byte that ends the label, which a plain literal would lose.
  const Json metadata = Json::Object({{"schema_version", 2},
                                      {"content_mode", "geometry-only-v1"},
                                      {"version", Sha256("ov-geometry-only-v1\0"s + profile.Text())},
                                      {"profile_sha256", profileHash},
                                      {"geometry_sha256", geometry.sha256},
                                      {"geometry_bytes", geometry.bytes},
                                      {"image_bindings", none},
                                      {"textures", none},
                                      {"rgba_mip_chain_bytes", 0},
                                      {"astc_payload_bytes", 0}});
  AddFile(job, geometry.path + ".astc.json", metadata.Text());
}

}  // namespace modelling
