#include "protocol/localization.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "runtime/culture.h"
#include "runtime/errors.h"
#include "runtime/format.h"

namespace orvessa {
namespace {

constexpr const char* SourceLanguage = "ru";

struct Publication {
  std::mutex gate;
  Snapshot<L::Pack> phrases;
  std::string language = SourceLanguage;
  std::atomic<int> revision = 0;
  Event<> changed;
};

// Never destroyed: connections still translate their last words while the program ends.
Publication& Shared() {
  static auto* publication = new Publication;
  return *publication;
}

Snapshot<L::Pack> Phrases() {
  std::lock_guard lock(Shared().gate);
  return Shared().phrases;
}

}  // namespace

std::string L::T(std::string_view source) {
  if (const auto phrases = Phrases(); phrases && !source.empty()) {
    if (const auto found = phrases->find(source); found != phrases->end()) return found->second;
  }
  return std::string(source.substr(0, source.find("##")));
}

std::string L::Format(std::string_view source, std::span<const Value> arguments) {
  try {
    return FormatList(Culture::Current(), T(source), arguments);
  } catch (const FormatError&) {
    return FormatList(Culture::Current(), source, arguments);
  }
}

std::string L::Coded(std::span<const CodedText> table, int code, std::string_view otherwise) {
  const auto found = std::ranges::find(table, code, &CodedText::code);
  return found == table.end() ? Concat(T(otherwise), code) : T(found->source);
}

std::string L::Language() {
  std::lock_guard lock(Shared().gate);
  return Shared().language;
}

int L::Revision() { return Shared().revision; }

Event<>& L::Changed() { return Shared().changed; }

void L::Publish(std::string code, Snapshot<Pack> pack) {
  Publication& shared = Shared();
  {
    std::lock_guard lock(shared.gate);
    shared.phrases.swap(pack);
    shared.language = code.empty() ? SourceLanguage : std::move(code);
    ++shared.revision;
  }
  shared.changed.Raise();
}

const std::vector<std::string>& L::Strings::Current() const {
  if (const int revision = Revision(); revision != currentRevision) {
    current.resize(sources.size());
    for (std::size_t i = 0; i < sources.size(); ++i) current[i] = T(sources[i]);
    currentRevision = revision;
  }
  return current;
}

const std::string& L::Strings::operator[](int index) const {
  if (index < 0 || index >= Count()) throw RangeError("Index is outside the table", "index");
  return Current()[index];
}

}  // namespace orvessa
