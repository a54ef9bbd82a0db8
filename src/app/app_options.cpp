/*
 * Turns the command line into AppOptions in one pass from left to right. Parse starts from the
 * default folders and lets each option overwrite its field, so the last of several equal options
 * wins. A word that cannot be used ends the parsing with an ArgumentError.
 */
#include "app/app_options.h"

#include <cstdlib>

#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int LargestSide = 8192;

FilePath DefaultDataFolder() {
  // A variable that is set but empty counts as unset.
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return FilePath(data) / "orvessa";
  const char* home = std::getenv("HOME");
  // Without HOME the folder is relative to the current one.
  return FilePath(home ? home : ".") / ".local/share/orvessa";
}

FilePath Downloads() {
  const char* home = std::getenv("HOME");
  return home ? FilePath(home) / "Downloads" : FilePath();
}

int Positive(std::string_view option, std::string_view text, int highest) {
  // Zero is refused along with text that does not parse. A window side of 9000 fails too, because
  // it is above LargestSide.
  const std::optional<int> number = ParseDigits<int>(text);
  if (!number || *number < 1 || *number > highest) throw ArgumentError(Concat(option, " cannot be '", text, "'"));
  return *number;
}

}  // namespace

const std::string_view AppOptions::Usage = R"(Usage: ./play [OPTION...]
  --sandbox            sign in to the servers inside the app
  --inspect            look into what the sample game delivers, instead of playing it
  --size 1280x720      of the window, in pixels; without it most of the monitor
  --frames N           stop after N frames
  --screenshot FILE    write the last frame as a PNG file
  --script FILE        play taps, keys and waits, one a line, and stop at its end
  --pictures-only      draw only the frames that the script keeps
  --pick FILE          the PNG file that the picture picker picks
  --data FOLDER        keep settings, accounts and content there, not in ~/.local/share/orvessa
)";

AppOptions AppOptions::Parse(std::span<const std::string_view> words) {
  AppOptions options{.dataFolder = DefaultDataFolder(), .downloads = Downloads()};
  // Without --size, a script or a screenshot, both sides become 0 at the end. A script or a
  // screenshot alone keeps the size that EngineOptions starts with.
  bool hasSize = false;
  for (std::size_t at = 0; at < words.size(); ++at) {
    const std::string_view option = words[at];
    // Advances the loop's own index, so the value is not read again as an option. For `--frames
    // 10` at index 0 it returns word 1, and the loop goes on with word 2. It takes the next word
    // whatever it looks like, even another option.
    const auto value = [&] {
      if (++at == words.size()) throw ArgumentError(Concat(option, " needs a value"));
      return words[at];
    };
    if (option == "--sandbox") {
      options.sandbox = true;
    } else if (option == "--inspect") {
      options.inspect = true;
    } else if (option == "--pictures-only") {
      options.picturesOnly = true;
    } else if (option == "--help") {
      // Only sets the flag; the words after it are still parsed and can still throw.
      options.help = true;
    } else if (option == "--size") {
      const std::vector<std::string_view> sides = Split(value(), 'x');
      if (sides.size() != 2) throw ArgumentError("--size is written as 1280x720");
      hasSize = true;
      options.engine.width = Positive(option, sides[0], LargestSide);
      options.engine.height = Positive(option, sides[1], LargestSide);
    } else if (option == "--frames") {
      options.frames = Positive(option, value(), INT32_MAX);
    } else if (option == "--screenshot") {
      options.screenshot = value();
    } else if (option == "--script") {
      options.script = value();
    } else if (option == "--pick") {
      options.pick = value();
    } else if (option == "--data") {
      options.dataFolder = value();
    } else {
      throw ArgumentError(Concat("There is no option ", option));
    }
  }
  // Scripts and pictures must have the same size everywhere; otherwise the window chooses its own.
  if (!hasSize && options.script.empty() && options.screenshot.empty())
    options.engine.width = options.engine.height = 0;
  return options;
}

}  // namespace orvessa
