#pragma once

#include <bit>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

// Describes what a view was built from: numbers, enumerations, texts, and snapshots by their identity. The values are
// added again in every frame and compared in place with the previous ones, so an unchanged view allocates nothing.
class ViewKey {
 public:
  void Add(const auto&... values) { (AddOne(values), ...); }

  // Ends the values of this frame. The result increases by one whenever they differ from the previous ones.
  std::int64_t Finish() {
    revision += changed || next != parts.size();
    parts.resize(next);
    changed = false;
    next = 0;
    return revision;
  }

 private:
  struct Part {
    std::int64_t number = 0;
    std::string text;
    std::shared_ptr<const void> identity;  // kept alive, or its address could be reused
  };

  template <class T>
  void AddOne(const T& value) {
    if constexpr (std::is_floating_point_v<T>) {
      Keep(&Part::number, std::bit_cast<std::int64_t>(double(value)));
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      Keep(&Part::number, std::int64_t(value));
    } else {
      Keep(&Part::text, std::string_view(value));
    }
  }
  template <class T>
  void AddOne(const std::shared_ptr<T>& snapshot) {
    Keep(&Part::identity, snapshot);
  }
  template <class T>
  void AddOne(const std::optional<T>& value) {
    AddOne(value.has_value());
    if (value) AddOne(*value);
  }

  void Keep(auto field, const auto& value) {
    if (next == parts.size()) {
      parts.emplace_back();
      changed = true;
    }
    auto& kept = parts[next++].*field;
    if (kept == value) return;
    kept = value;
    changed = true;
  }

  std::vector<Part> parts;
  std::size_t next = 0;
  bool changed = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
