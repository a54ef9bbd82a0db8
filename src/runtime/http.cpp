/*
 * Searches and edits a list of headers in place, matching names without case and keeping the order
 * of those that remain.
 */
#include "runtime/http.h"

#include "runtime/text.h"

namespace runtime {

void HttpHeaders::Set(std::string name, std::string value) {
  // Must come before name is moved from. The new header ends up last, not at the old position.
  Remove(name);
  Add(std::move(name), std::move(value));
}

void HttpHeaders::Remove(std::string_view name) {
  std::erase_if(list, [&](const HttpHeader& header) { return EqualsNoCase(header.name, name); });
}

std::optional<std::string> HttpHeaders::Find(std::string_view name) const {
  for (const HttpHeader& header : list) {
    if (EqualsNoCase(header.name, name)) return header.value;
  }
  return std::nullopt;
}

std::vector<std::string> HttpHeaders::FindAll(std::string_view name) const {
  std::vector<std::string> values;
  for (const HttpHeader& header : list) {
    if (EqualsNoCase(header.name, name)) values.push_back(header.value);
  }
  return values;
}

}  // namespace runtime
