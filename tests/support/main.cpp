#include <gmock/gmock.h>

#include "runtime/errors.h"
#include "runtime/main_thread.h"
#include "runtime/reset.h"

namespace {

// Every test starts from an empty runtime, and fails if it leaves a coroutine behind.
class RuntimeBetweenTests : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    constexpr double patienceOfABusyMachine = 5;
    try {
      runtime::ResetRuntime(patienceOfABusyMachine);
    } catch (const runtime::Error& error) {
      ADD_FAILURE() << error.Message();
    }
  }
};

}  // namespace

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  testing::InitGoogleMock(&count, arguments);
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  testing::UnitTest::GetInstance()->listeners().Append(new RuntimeBetweenTests);
  return RUN_ALL_TESTS();
}
