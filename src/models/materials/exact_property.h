#pragma once

#include <string_view>

#include "models/material_graphs/material_graph.h"
#include "runtime/bytes.h"

namespace orvessa {

// Returns the only property of that name; null when there is none. DataError with the text `refusal` unless it is a
// scalar of the given type.
const MaterialProperty* ExactProperty(const MaterialNode& node, std::string_view name, int type,
                                      std::string_view refusal);
// Returns the property's value. DataError unless it has the given length.
runtime::Bytes BytesOf(const MaterialProperty& property, std::size_t count, std::string_view refusal);
int ByteOf(const MaterialProperty& property, std::string_view refusal);

}  // namespace orvessa
