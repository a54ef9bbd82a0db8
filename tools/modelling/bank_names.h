#pragma once

#include "modelling/json.h"
#include "modelling/output.h"

// The only package of the sample game's texture bank, as both the bank and the models name it.
namespace modelling::bank {

constexpr const char *PackageSource = "Textures/Sample.utx", *PaletteId = "Sample.Paint.Palette";

inline std::string PackageSha256() { return Sha256(PackageSource); }

/// The extras of an image that is the bank's palette.
inline Json PaletteExtras() {
  return Json::Object({{"ov_texture", Json::Object({{"texture_id", PaletteId},
                                                    {"origin", "top-left"},
                                                    {"source_package_sha256", PackageSha256()},
                                                    {"source_export_index", 1},
                                                    {"source_serialized_sha256", Sha256(PaletteId)}})}});
}

}  // namespace modelling::bank
