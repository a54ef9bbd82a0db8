#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"
#include "host/job_list.h"
#include "runtime/task.h"

namespace orvessa {

// Reads manifest.json of a packaged folder. With a `pin` its bytes must have that hash.
Task<Manifest> ReadManifest(std::string root, CancelToken token, std::int64_t largest = MaxBlobBytes,
                            std::string pin = {});

// Returns the converted jobs of one kind, in the manifest's order.
JobList UsableJobs(const Manifest& manifest, const char* kind);

// Rules for a packaged folder of additional models, and the error messages for violations.
struct ModelFolderRules {
  const char* idPrefix;
  std::size_t mostJobs;
  std::int64_t largestManifest;
  const char *needsLocalContent, *invalidManifest, *invalidEntry;
};

inline constexpr ModelFolderRules AdditionalModelRules{"",
                                                       64,
                                                       MaxBlobBytes,
                                                       "Packaged additional models require local preview",
                                                       "Additional model manifest invalid",
                                                       "Additional model entry incomplete/repeated"};
inline constexpr ModelFolderRules CharacterModelRules{"character-",
                                                      32,
                                                      Mebibyte,
                                                      "Packaged character models require local content",
                                                      "Character model manifest invalid",
                                                      "Character model entry incomplete/repeated"};
inline constexpr ModelFolderRules ArmorModelRules{"armor-",
                                                  8192,
                                                  16 * Mebibyte,
                                                  "Packaged armor models require local content",
                                                  "Armor model manifest",
                                                  "Armor model entry incomplete/repeated"};

// Adds all jobs of the manifest, whose files are below `root`. On a DataError none are added.
void AppendModels(JobList& models, Manifest manifest, const std::string& root, const ModelFolderRules& rules);

}  // namespace orvessa
