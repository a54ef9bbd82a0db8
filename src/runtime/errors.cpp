#include "runtime/errors.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace runtime {
namespace {

const std::exception* CauseOf(const std::exception& error) {
  auto* ours = dynamic_cast<const Error*>(&error);
  return ours ? detail::ExceptionOf(ours->Cause()) : nullptr;
}

std::function<void(const std::exception*)>& FatalHandler() {
  static auto& handler = *new std::function<void(const std::exception*)>;
  return handler;
}

[[noreturn]] void Terminate() {
  const std::exception_ptr current = std::current_exception();
  const std::exception* error = detail::ExceptionOf(current);
  try {
    if (error) std::fprintf(stderr, "Uncaught %s\n", DescribeError(*error).c_str());
    if (FatalHandler()) FatalHandler()(error);
  } catch (...) {
    // The program ends either way.
  }
  std::abort();
}

}  // namespace

Error::Error(std::string message, std::exception_ptr cause) : message(std::move(message)), cause(std::move(cause)) {
  birthSize = std::size_t(std::max(0, backtrace(birth.data(), int(birth.size()))));
}

const std::exception* detail::ExceptionOf(const std::exception_ptr& error) noexcept {
  if (!error) return nullptr;
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& thrown) {
    return &thrown;  // the object itself, which `error` keeps alive
  } catch (...) {
    return nullptr;
  }
}

std::string ErrorName(const std::exception& error) {
  const char* mangled = typeid(error).name();
  std::unique_ptr<char, decltype(&std::free)> plain(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr), std::free);
  std::string_view name = plain ? plain.get() : mangled;
  name = name.substr(0, name.find('<'));
  return std::string(name.substr(name.rfind(':') + 1));
}

std::string DescribeCauses(const std::exception& error) {
  std::string text;
  for (const std::exception* link = &error; link; link = CauseOf(*link)) {
    if (!text.empty()) text += " <- ";
    text += ErrorName(*link) + ": " + link->what();
  }
  return text;
}

std::string DescribeBirth(const std::exception& error) {
  auto* ours = dynamic_cast<const Error*>(&error);
  if (!ours) return {};
  std::string text;
  for (void* address : ours->Birth()) {
    // Module and offset: what addr2line wants, and the same in every run.
    Dl_info module{};
    dladdr(address, &module);
    std::string_view path = module.dli_fname ? module.dli_fname : "?";
    char offset[24];
    std::snprintf(offset, sizeof offset, "+0x%zx", std::uintptr_t(address) - std::uintptr_t(module.dli_fbase));
    text.append(text.empty() ? "  at " : "\n  at ").append(path.substr(path.rfind('/') + 1)).append(offset);
  }
  return text;
}

std::string DescribeError(const std::exception& error) {
  std::string birth = DescribeBirth(error);
  return birth.empty() ? DescribeCauses(error) : DescribeCauses(error) + "\n" + birth;
}

const std::exception& RootCause(const std::exception& error) {
  const std::exception* root = &error;
  while (const std::exception* cause = CauseOf(*root)) root = cause;
  return *root;
}

void SetFatalHandler(std::function<void(const std::exception*)> handler) {
  FatalHandler() = std::move(handler);
  std::set_terminate(Terminate);
}

void Fatal(const char* message) noexcept {
  std::fprintf(stderr, "%s\n", message);
  std::terminate();
}

}  // namespace runtime
