#pragma once

#include "runtime/files.h"

namespace orvessa {

// Gives a data folder what a first start of the sample game leaves in it, and returns the folder. That start is made
// once for each release and kept in the build folder. Call it while there is no engine.
runtime::FilePath WithInstalledGame(const runtime::FilePath& dataFolder);

}  // namespace orvessa
