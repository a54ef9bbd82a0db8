#pragma once

#include <string>

#include "support/content/content_site.h"

namespace orvessa {

// The smallest game that the client accepts, written by the code of the build: three models, a packed region and one of
// chunks, one item.
struct SmallGame {
  static constexpr int Coat = 9201, Sword = 9101, Wolf = 60001;
  static constexpr const char *Town = "maps/world-22-22/22_22", *Wood = "maps/world-21-22/21_22";

  // Replaces the site's sources.
  void Write(const support::ContentSite& site) const;

  std::string itemName = "Плащ";
  int groundSeed = 1;  // another seed makes another world
  std::string indexJob = "world-location-index", indexFile = "world-location-index.json";
  bool secondPack = false;
};

}  // namespace orvessa
