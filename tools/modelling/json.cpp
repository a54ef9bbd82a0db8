/*
 * Builds JSON as finished text: each value is serialised when it is made, and larger values join
 * the texts of smaller ones.
 */
#include "modelling/json.h"

namespace modelling {

Json::Json(std::string_view value) : text("\"") {
  for (const char letter : value) {
    if (letter == '"' || letter == '\\') {
      text += {'\\', letter};
    } else if (static_cast<unsigned char>(letter) < ' ') {
      text.append("\\u00").append({"01"[letter >> 4], "0123456789abcdef"[letter & 15]});
    } else {
      text += letter;
    }
  }
  text += '"';
}

Json Json::Object(const Members& members) {
  std::string text = "{";
  for (const auto& [name, value] : members)
    text.append(text.size() > 1 ? "," : "").append(Json(name).text).append(":").append(value.text);
  return Raw(text + '}');
}

Json Json::Raw(std::string text) {
  Json json;
  json.text = std::move(text);
  return json;
}

}  // namespace modelling
