#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/event.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {

// A row of a table that gives a number of the protocol its source text.
struct CodedText {
  int code;
  const char* source;
};

// Every text that a player reads passes through here. Texts are written in Russian where they are used, and those
// source texts are the keys of the language packs: pass them whole, never put together from pieces.
// The pack is process-wide, and may be read from any thread; Publish({}, nullptr) resets it.
class L {
 public:
  struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  using Pack = std::unordered_map<std::string, std::string, TextHash, std::equal_to<>>;

  // The translation, or the source text when the pack has none. If other languages need different words for one source
  // text, add a remark, which is never shown: "Войти##sign-in".
  static std::string T(std::string_view source);

  // Translates, then formats in the current culture: L::F("Осталось {0:N0}", count).
  // A translation with faulty placeholders gives way to the source text.
  template <class... A>
  static std::string F(std::string_view source, const A&... arguments) {
    return Format(source, std::array<Value, sizeof...(A)>{Value(arguments)...});
  }
  static std::string Format(std::string_view source, std::span<const Value> arguments);

  // Marks a text in a table or a constant, which is translated later, where it is shown.
  static constexpr const char* N(const char* source) { return source; }

  // The translated text of a code; for one that the table lacks, the translated `otherwise` followed by the number.
  static std::string Coded(std::span<const CodedText> table, int code, std::string_view otherwise);

  static std::string Language();
  static int Revision();
  // Raised by Publish, on its thread.
  static Event<>& Changed();
  // Sets the language and its pack. An empty code means "ru", a null pack an empty one.
  static void Publish(std::string code, Snapshot<Pack> pack);

  // A table of labels that is translated once for each publication instead of on each draw. For one thread at a time;
  // what it hands out is valid until it is read again after the next publication.
  class Strings {
   public:
    Strings(std::initializer_list<std::string_view> sources) : sources(sources.begin(), sources.end()) {}

    const std::vector<std::string>& Current() const;
    const std::string& operator[](int index) const;  // RangeError outside the table
    int Count() const { return static_cast<int>(sources.size()); }
    int Length() const { return Count(); }
    auto begin() const { return Current().begin(); }
    auto end() const { return Current().end(); }

   private:
    std::vector<std::string> sources;
    mutable std::vector<std::string> current;
    mutable int currentRevision = -1;
  };
};

}  // namespace orvessa
