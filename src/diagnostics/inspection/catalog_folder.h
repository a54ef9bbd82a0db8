#pragma once

#include <memory>

#include "data/catalog/sharded_catalog.h"

namespace orvessa {

// Opens the catalog that a converter has written to a folder. The catalog's description is checked against the folder's
// manifest. Blocks.
std::shared_ptr<ShardedCatalog> OpenCatalogFolder(const FilePath& folder, const CancelToken& token = {});

}  // namespace orvessa
