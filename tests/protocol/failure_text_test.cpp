#include "protocol/failure_text.h"

#include <gmock/gmock.h>

#include "protocol/localization.h"
#include "runtime/disk_full_error.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

template <class K, class... A>
std::exception_ptr Made(A... arguments) {
  return std::make_exception_ptr(K(arguments...));
}

TEST(FailureText, SaysInRussianWhatHappenedAndKeepsWhatIsWrittenForPlayers) {
  constexpr const char *NoLine = "Нет связи с сервером", *Damaged = "Данные повреждены";
  using Reason = SocketError::Reason;
  const struct {
    std::exception_ptr error;
    const char* russian;
  } cases[] = {
      {Made<DataError>("Сумка полна"), "Сумка полна"},
      {Made<SocketError>(Reason::Unreachable, "Cannot connect to host"), NoLine},
      {Made<TimeoutError>("timeout"), NoLine},
      {Made<HttpError>("The request failed"), NoLine},
      {Made<FormatError>("Invalid descriptor"), Damaged},
      {Made<EndOfStreamError>("The file ends too early"), Damaged},
      {Made<DiskFullError>("Cannot write"), "На устройстве закончилось свободное место"},
      {Made<AccessError>("Cannot write"), "Нет доступа к файлам на устройстве"},
      {Made<InvalidOperationError>("Not now"), "Что-то пошло не так"},
      // The cause says more than the error to which it has led.
      {Made<DataError>("Truncated", Made<IoError>("Cut", Made<SocketError>(Reason::Reset, "Reset"))), NoLine},
  };
  std::string logged;
  const Subscription sink = AddLogSink([&](const LogLine& line) { logged = line.message; });
  for (const auto& c : cases) {
    const auto& error = *ErrorAs<std::exception>(c.error);
    SCOPED_TRACE(error.what());
    logged.clear();
    EXPECT_EQ(FailureText(error), c.russian);
    if (error.what() != std::string(c.russian)) EXPECT_THAT(logged, testing::HasSubstr(error.what()));
    L::Publish("en", nullptr);
    EXPECT_STREQ(FailureText(error).c_str(), error.what());
    L::Publish({}, nullptr);
  }
}

}  // namespace
}  // namespace orvessa
