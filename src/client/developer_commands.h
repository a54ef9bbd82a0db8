#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace orvessa {

struct ClientFeatures;

// Commands that inspect the running client or change how it draws. The sandbox's servers have commands of their own.
class DeveloperCommands {
 public:
  explicit DeveloperCommands(ClientFeatures& features);
  ~DeveloperCommands();

  // Returns the answer, or nullopt for a command that is none of these. Throws ArgumentError when words are missing.
  std::optional<std::string> Run(std::span<const std::string_view> words);

 private:
  struct Probes;

  ClientFeatures& f;
  const std::unique_ptr<Probes> probes;
};

}  // namespace orvessa
