#pragma once

#include <map>
#include <string>

#include "runtime/bytes.h"

namespace support {

// A model container whose sections a test may change before it is packed.
struct ContainerFile {
  // Offset of the section DATA, which always comes first.
  static constexpr std::uint32_t DataStart = 512;

  // The node "hip" has two triangles: "cape", which follows its child "tip", and the static "plate". Their material
  // "dyed" names a texture of 12 by 12. In "wave" the tip rises by 2 in a second; "rest" has no curve and does not
  // loop. The socket "hand" is the tip.
  static ContainerFile Banner();
  static inline const std::string TextureHash = std::string(64, 'e');

  template <class N>
  ContainerFile With(const std::string& section, std::size_t at, N value) const {
    ContainerFile changed = *this;
    runtime::WriteLittle(changed.sections.at(section), at, value);
    return changed;
  }
  runtime::Bytes Pack() const;
  // Corrects the checksums of a damaged file, as far as its table allows.
  static void Mend(runtime::Bytes& file);

  std::map<std::string, runtime::Bytes> sections;
};

}  // namespace support
