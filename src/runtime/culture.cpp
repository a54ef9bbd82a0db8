/*
 * Formats numbers and compares text by the rules of a culture, with data from ICU. Of makes one
 * object for each tag and never frees it, so references and the pointer in `current` stay valid.
 * The number symbols are read when a culture is made, the collator at its first comparison. The
 * empty tag is the invariant culture, which sorts by ICU's root order.
 */
#include "runtime/culture.h"

#include <unicode/coll.h>
#include <unicode/decimfmt.h>

#include <atomic>
#include <map>
#include <mutex>

#include "runtime/errors.h"
#include "runtime/number_format.h"
#include "runtime/reset.h"

namespace runtime {

namespace {

constexpr std::string_view firstCulture = "ru";

// Null until a culture is chosen; Current then falls back to firstCulture.
std::atomic<const Culture*> current = nullptr;

icu::Locale LocaleOf(const std::string& tag) {
  const icu::Locale locale = icu::Locale::createCanonical(tag.c_str());
  return tag.empty() || locale.isBogus() ? icu::Locale::getRoot() : locale;
}

std::string ToText(const icu::UnicodeString& text) {
  std::string result;
  return text.toUTF8String(result);
}

NumberSymbols SymbolsOf(icu::Locale locale) {
  UErrorCode status = U_ZERO_ERROR;
  locale.setKeywordValue("numbers", "latn", status);  // the symbols that go with the digits 0 to 9
  // A percent format gives both the separators and the text around a percentage: Turkish has the
  // sign in front, French a space and the sign behind. ICU calls do nothing after a failure, so
  // one look at `status` covers both.
  const std::unique_ptr<icu::NumberFormat> format(icu::NumberFormat::createPercentInstance(locale, status));
  const auto* percent = dynamic_cast<const icu::DecimalFormat*>(format.get());
  if (U_FAILURE(status) || !percent) return {};
  const icu::DecimalFormatSymbols& symbols = *percent->getDecimalFormatSymbols();
  icu::UnicodeString before, after;
  return {.point = ToText(symbols.getSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol)),
          .group = ToText(symbols.getSymbol(icu::DecimalFormatSymbols::kGroupingSeparatorSymbol)),
          .percentBefore = ToText(percent->getPositivePrefix(before)),
          .percentAfter = ToText(percent->getPositiveSuffix(after))};
}

}  // namespace

// Made at the first comparison: most programs and tests never sort.
struct Culture::Collation {
  std::once_flag made;
  std::unique_ptr<icu::Collator> collator;
};

Culture::Culture(std::string name) : tag(std::move(name)), collation(std::make_unique<Collation>()) {
  // Without a tag the symbols keep their defaults and do not depend on ICU's data.
  if (!tag.empty()) symbols = SymbolsOf(LocaleOf(tag));
}

Culture::~Culture() = default;

const Culture& Culture::Of(std::string_view tag) {
  struct Known {
    std::mutex mutex;
    std::map<std::string, std::unique_ptr<Culture>, std::less<>> cultures;
  };
  // Never deleted, so that cultures can still be used while static objects are destroyed at exit.
  static Known* const known = new Known;
  const std::lock_guard lock(known->mutex);
  // The key is the tag as written, so "en-us" and "en-US" are two objects. If the constructor
  // throws, the entry stays null and the next call tries again.
  std::unique_ptr<Culture>& culture = known->cultures[std::string(tag)];
  if (!culture) culture.reset(new Culture(std::string(tag)));
  return *culture;
}

const Culture& Culture::Invariant() {
  static const Culture& invariant = Of("");
  return invariant;
}

const Culture& Culture::Current() {
  // Read once into a local, so a reset on another thread cannot turn it into null between the test
  // and the use.
  if (const Culture* chosen = current) return *chosen;
  static const Culture& first = Of(firstCulture);
  return first;
}

void Culture::SetCurrent(std::string_view tag) {
  static std::once_flag registered;
  // Registered only once, however often the culture changes.
  std::call_once(registered, [] { AddRuntimeReset([] { current = nullptr; }); });
  current = &Of(tag);
}

std::string Culture::Number(const Value& value, std::string_view format) const {
  return detail::FormatNumber(value, format, symbols);
}

int Culture::Compare(std::string_view a, std::string_view b) const {
  UErrorCode status = U_ZERO_ERROR;
  std::call_once(collation->made,
                 [&] { collation->collator.reset(icu::Collator::createInstance(LocaleOf(tag), status)); });
  // A failed creation is not tried again, because the flag is spent: each later comparison in this
  // culture throws too.
  if (!collation->collator) throw NotSupportedError("There is no order of names for the culture '" + tag + "'");
  return collation->collator->compareUTF8(a, b, status);
}

}  // namespace runtime
