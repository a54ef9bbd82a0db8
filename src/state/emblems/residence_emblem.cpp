/*
 * Handles the upload of a residence emblem. OpenUpload sends the command that asks an NPC for the
 * upload, IsUploadPage recognises the page by its marker, and UploadCommand reads the NPC's id
 * back out of such a command. Part then cuts the file into numbered pieces, and TryReadAck returns
 * the number of a piece that the server has taken.
 */
#include "state/emblems/residence_emblem.h"

#include "runtime/text.h"
#include "state/messages/message_opcodes.h"

namespace orvessa {
namespace {

constexpr std::string_view CommandStart = "npc_", CommandEnd = "_emblem upload";
// An acknowledgement is a 3-byte key and a 4-byte part number; the largest 32-bit id has ten
// digits.
constexpr std::size_t ShortestPage = 7, AckBytes = 7, LongestId = 10;

}  // namespace

Bytes ResidenceEmblem::OpenUpload(std::int32_t npcObjectId) {
  RequireArgument(npcObjectId >= 1, "npcObjectId");
  return BeginRequest(MessageRequestOpcode::Bypass).S(Concat(CommandStart, npcObjectId, CommandEnd)).Bytes();
}

Bytes ResidenceEmblem::Part(ByteSpan dds, int part) {
  if (dds.size() != ImageBytes) throw ArgumentError("Residence emblem must be a 256×256 DXT3 DDS", "dds");
  RequireArgument(Between(part, 0, Parts - 1), "part");
  // Parts 0 to 3 carry 14336 bytes each, and part 4 the remaining 8320.
  const int size = PartSize(part);
  return BeginRequest(ResidenceEmblemRequest::Part)
      .D(part)
      .D(ImageBytes)
      .D(size)
      .B(dds.subspan(std::size_t(part) * ChunkSize, std::size_t(size)))
      .Bytes();
}

bool ResidenceEmblem::IsUploadPage(ByteSpan packet) {
  if (packet.size() < ShortestPage || packet[0] != ResidenceEmblemOpcode::TutorialShowHtml) return false;
  try {
    WireReader reader(packet.subspan(1));
    reader.Skip(4);
    return reader.S(MaximumHtml).find(UploadMarker) != std::string::npos;
  } catch (const DataError&) {
    return false;
  }
}

std::optional<int> ResidenceEmblem::TryReadAck(ByteSpan packet) {
  if (packet.size() != AckBytes || PacketKey(packet) != ResidenceEmblemOpcode::PartTaken) return {};
  return WirePacket::Int32At(packet, 3);
}

std::optional<std::int32_t> ResidenceEmblem::UploadCommand(std::string_view command) {
  command = Trim(command);
  // The length check is needed because start and end can share an underscore: "npc_emblem upload"
  // passes both tests with 17 characters, but removing both pieces takes 18.
  if (!command.starts_with(CommandStart) || !command.ends_with(CommandEnd) ||
      command.size() < CommandStart.size() + CommandEnd.size())
    return {};
  command.remove_prefix(CommandStart.size());
  command.remove_suffix(CommandEnd.size());
  const std::optional<std::int32_t> id = ParseDigits<std::int32_t>(command);
  return command.size() <= LongestId && id && *id > 0 ? id : std::nullopt;
}

}  // namespace orvessa
