#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace orvessa {

struct ClientFeatures;

// Commands that look into the running client or change how it draws. The sandbox's servers have their own.
class DeveloperCommands {
 public:
  explicit DeveloperCommands(ClientFeatures& features);
  ~DeveloperCommands();

  // The answer; nothing for a command that is none of these. ArgumentError when words are missing.
  std::optional<std::string> Run(std::span<const std::string_view> words);

 private:
  struct Probes;

  ClientFeatures& f;
  const std::unique_ptr<Probes> probes;
};

}  // namespace orvessa
