#include "protocol/failure_text.h"

#include <algorithm>
#include <string_view>

#include "protocol/localization.h"
#include "runtime/disk_full_error.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

template <class... Kinds>
bool IsAny(const std::exception& error) {
  return (dynamic_cast<const Kinds*>(&error) || ...);
}

struct Happening {
  bool (*tells)(const std::exception& error);
  const char* text;
};

// Texts for types of errors. The first entry that matches the error or one of its causes is used, because a broken
// download also ends as damaged data.
constexpr Happening Happenings[] = {
    {IsAny<DiskFullError>, "На устройстве закончилось свободное место"},     // untranslated
    {IsAny<AccessError>, "Нет доступа к файлам на устройстве"},              // untranslated
    {IsAny<SocketError, HttpError, TimeoutError>, "Нет связи с сервером"},   // untranslated
    {IsAny<DataError, CryptoError, EndOfStreamError>, "Данные повреждены"},  // untranslated
};
constexpr const char* Otherwise = "Что-то пошло не так";  // untranslated

// Letters of the Russian alphabet take two bytes, of which the first is one of these.
bool HasRussianLetters(std::string_view text) { return text.find_first_of("\xD0\xD1") != std::string_view::npos; }

bool Tells(const Happening& happening, const std::exception* error) {
  while (error && !happening.tells(*error)) {
    const auto* ours = dynamic_cast<const Error*>(error);
    error = ours ? ErrorAs<std::exception>(ours->Cause()) : nullptr;
  }
  return error != nullptr;
}

}  // namespace

std::string FailureText(const std::exception& error) {
  if (L::Language() != "ru" || HasRussianLetters(error.what())) return error.what();
  const auto* known = std::ranges::find_if(Happenings, [&](const Happening& one) { return Tells(one, &error); });
  const char* text = known == std::end(Happenings) ? Otherwise : known->text;
  LogWarning("[Failure] shown as: ", text, " · ", DescribeCauses(error));
  return text;
}

}  // namespace orvessa
