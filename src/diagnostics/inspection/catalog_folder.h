#pragma once

#include <memory>

#include "data/catalog/sharded_catalog.h"

namespace orvessa {

// The catalog that a converter has left in a folder: its manifest names the catalog's description, and that is checked
// against it. It blocks.
std::shared_ptr<ShardedCatalog> OpenCatalogFolder(const FilePath& folder, const CancelToken& token = {});

}  // namespace orvessa
