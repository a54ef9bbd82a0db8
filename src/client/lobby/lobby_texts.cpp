/*
 * Turns the lobby's raw numbers, the seconds left and the counters of a download, into the Russian
 * text that the player reads. ContentPercent and ContentDetails both prefer bytes to files, so the
 * percentage belongs to the counts printed beside it.
 */
#include "client/lobby/lobby_texts.h"

#include "content/byte_sizes.h"
#include "protocol/localization.h"

namespace orvessa::lobby {
namespace {

constexpr std::int64_t Minute = 60, Hour = 60 * Minute, Day = 24 * Hour;

}  // namespace

std::string Duration(std::int64_t seconds) {
  if (seconds >= Day) return L::F("{0} д {1} ч", seconds / Day, seconds % Day / Hour);
  if (seconds >= Hour) return L::F("{0} ч {1} мин", seconds / Hour, seconds % Hour / Minute);
  if (seconds >= Minute) return L::F("{0} мин {1} с", seconds / Minute, seconds % Minute);
  return L::F("{0} с", seconds);
}

std::int64_t ShownSeconds(std::int64_t seconds) {
  // The thresholds must match those in Duration. 90061 seconds exceed a day, so the remainder of
  // an hour, 61, is dropped and 90000 is left; Duration gives "1 д 1 ч" for both.
  return seconds - seconds % (seconds >= Day ? Hour : seconds >= Hour ? Minute : 1);
}

std::string DeleteText(std::int64_t secondsLeft) {
  return secondsLeft < 1 ? L::T("Удаляется…") : L::F("Будет удалён через {0}", Duration(secondsLeft));
}

int ContentPercent(const std::optional<GameUpdateProgress>& progress) {
  if (!progress) return -1;
  if (progress->totalBytes > 0) return int(progress->readyBytes * 100 / progress->totalBytes);
  // Widened before the multiplication, so the product is computed in 64 bits. The division rounds
  // down: 999 of 1000 files give 99.
  if (progress->totalFiles > 0) return int(std::int64_t(progress->readyFiles) * 100 / progress->totalFiles);
  return -1;
}

std::string ContentDetails(const std::optional<GameUpdateProgress>& progress, const std::string& failure) {
  // A failure takes the place of the progress detail, but the counts below are still added.
  std::string text = !failure.empty()                        ? failure
                     : progress && !progress->detail.empty() ? progress->detail
                                                             : L::T("Подготовка ресурсов игры…");
  if (!progress) return text;
  const int percent = ContentPercent(progress);
  if (progress->totalBytes > 0) {
    text += '\n' + L::F("Загружено {0} из {1} МБ ({2}%)", progress->readyBytes / Mebibyte,
                        progress->totalBytes / Mebibyte, percent);
  } else if (progress->totalFiles > 0) {
    text += '\n' + L::F("Файлов: {0} из {1} ({2}%)", progress->readyFiles, progress->totalFiles, percent);
  }
  return text + '\n' + L::T("Вход в игру станет доступен, когда ресурсы будут готовы.");
}

// Works on whole code points, so a white-space sign of several bytes is removed completely.
std::string NoSpaces(std::string_view text) {
  std::string kept;
  for (const char32_t sign : CodePoints(text))
    if (!IsWhiteSpace(sign)) AppendCodePoint(kept, sign);
  return kept;
}

}  // namespace orvessa::lobby
