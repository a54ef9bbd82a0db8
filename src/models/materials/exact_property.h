#pragma once

#include <string_view>

#include "models/material_graphs/material_graph.h"
#include "runtime/bytes.h"

namespace orvessa {

// The only property of that name, which must be a scalar of the type: else a DataError with this refusal. Null when
// there is none.
const MaterialProperty* ExactProperty(const MaterialNode& node, std::string_view name, int type,
                                      std::string_view refusal);
// Its value, which must have that length.
runtime::Bytes BytesOf(const MaterialProperty& property, std::size_t count, std::string_view refusal);
int ByteOf(const MaterialProperty& property, std::string_view refusal);

}  // namespace orvessa
