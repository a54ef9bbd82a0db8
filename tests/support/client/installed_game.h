#pragma once

#include "runtime/files.h"

namespace orvessa {

// Fills a data folder with what a first start of the sample game leaves in it, and returns the folder. That start
// happens once for each release, and its result is kept in the build folder. Call this while there is no engine.
runtime::FilePath WithInstalledGame(const runtime::FilePath& dataFolder);

}  // namespace orvessa
