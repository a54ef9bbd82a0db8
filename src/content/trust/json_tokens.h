#pragma once

#include <string>
#include <string_view>

namespace orvessa {

// Error messages for one kind of document.
struct JsonWording {
  const char* size = "Game JSON exceeds bound";
  const char* encoding = "Game JSON is not valid UTF-8";
  const char* complexity = "Game JSON nesting exceeds limit";
  const char* truncated = "Truncated game JSON";
  const char* malformed = "Malformed game JSON";
  const char* duplicate = "Duplicate game JSON field";
  const char* cutString = "Truncated game JSON string";
  const char* control = "Unescaped game JSON control character";
  const char* cutEscape = "Truncated game JSON escape";
  const char* badEscape = "Invalid game JSON escape";
  const char* cutUnicode = "Truncated game JSON Unicode escape";
  const char* badUnicode = "Invalid game JSON Unicode escape";
  const char* surrogate = "Unpaired game JSON surrogate";
  const char* badInteger = "Invalid game integer";
  const char* overflow = "Game integer overflow";
  const char* cutNumber = "Invalid JSON number";
  const char* badNumber = "Invalid JSON number";
  const char* fraction = "Invalid JSON number";
  const char* exponent = "Invalid JSON number";
};

// Common base of all strict JSON readers. Every violation is a DataError. The text must outlive the reader.
class JsonTokens {
 public:
  // End, Take and Expect skip white space first.
  bool End() {
    Space();
    return position == text.size();
  }
  bool Take(char token) { return !End() && Next(token); }
  void Expect(char token);

  std::string_view Rest() const { return text.substr(position); }

 protected:
  JsonTokens(std::string_view text, const JsonWording& wording) : text(text), wording(wording) {}

  void Space() {
    while (Next(' ') || Next('\n') || Next('\t') || Next('\r')) {
    }
  }
  bool Next(char character) {
    if (position == text.size() || text[position] != character) return false;
    ++position;
    return true;
  }
  bool Word(std::string_view word);
  bool Digits();
  // Returns the number as written.
  std::string_view Number();
  // Appends the character that an escape sequence stands for.
  void Escape(std::string& to);

  const std::string_view text;
  const JsonWording wording;
  std::size_t position = 0;

 private:
  char16_t Unicode();
};

}  // namespace orvessa
