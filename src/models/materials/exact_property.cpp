/*
 * Looks up node properties strictly: a duplicate, an array element or another type is refused
 * instead of read. ByteOf builds on BytesOf, which decodes the Base64 data and checks its length.
 */
#include "models/materials/exact_property.h"

#include <algorithm>

#include "measure/base.h"
#include "runtime/base64.h"
#include "runtime/demand.h"

namespace orvessa {

const MaterialProperty* ExactProperty(const MaterialNode& node, std::string_view name, int type,
                                      std::string_view refusal) {
  const auto found = std::ranges::find(node.properties, name, &MaterialProperty::name);
  // Absence is no error here, so callers that need the property must test for null.
  if (found == node.properties.end()) return nullptr;
  Demand(std::ranges::count(node.properties, name, &MaterialProperty::name) == 1 && found->index == 0 &&
             found->type == type,
         refusal);
  return &*found;
}

Bytes BytesOf(const MaterialProperty& property, std::size_t count, std::string_view refusal) {
  Bytes bytes = FromBase64(property.data);
  Demand(bytes.size() == count, refusal);
  return bytes;
}

int ByteOf(const MaterialProperty& property, std::string_view refusal) { return BytesOf(property, 1, refusal)[0]; }

}  // namespace orvessa
