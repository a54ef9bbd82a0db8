// make_sounds FOLDER: the role "audio" of the sample game. Each package of effects and each tune is a shard. The
// folder can also be opened as a local bank.
#include <vorbis/vorbisenc.h>

#include <algorithm>
#include <future>
#include <map>
#include <stdexcept>

#include "modelling/json.h"
#include "modelling/output.h"
#include "sounds/sounds.h"

namespace sounds {
namespace {

using modelling::Json, modelling::SaveFile, modelling::Sha256;

// Encodes whole waves to a complete Ogg file in memory. There must be at least one channel, and
// the others must be as long as the first, whose length sets how much is read from each.
std::string EncodeVorbis(const std::vector<Wave>& channels) {
  constexpr float Quality = 0.5f;
  constexpr std::size_t BlockFrames = 4096;
  vorbis_info info;
  vorbis_comment comment;
  vorbis_dsp_state encoder;
  vorbis_block block;
  ogg_stream_state stream;
  vorbis_info_init(&info);
  if (vorbis_encode_init_vbr(&info, long(channels.size()), Rate, Quality) != 0)
    throw std::runtime_error("Vorbis refuses this format");
  vorbis_comment_init(&comment);
  vorbis_analysis_init(&encoder, &info);
  vorbis_block_init(&encoder, &block);
  // The fixed serial number helps to keep the bytes, and so the hash that names the file, the same
  // from run to run.
  ogg_stream_init(&stream, 1);

  std::string file;
  const auto flush = [&] {
    for (ogg_page page; ogg_stream_flush(&stream, &page);)
      file.append(page.header, page.header + page.header_len).append(page.body, page.body + page.body_len);
  };
  ogg_packet headers[3], packet;
  vorbis_analysis_headerout(&encoder, &comment, &headers[0], &headers[1], &headers[2]);
  for (ogg_packet& header : headers) ogg_stream_packetin(&stream, &header);
  // Vorbis wants the sound to start on a new page after the three headers.
  flush();
  // The last block is empty, which ends the stream.
  for (std::size_t done = 0, count = 1; count > 0; done += count) {
    // For 10000 samples the counts are 4096, 4096, 1808 and 0.
    count = std::min(BlockFrames, channels.front().samples.size() - done);
    float** planes = vorbis_analysis_buffer(&encoder, BlockFrames);
    for (const Wave& channel : channels) std::copy_n(channel.samples.data() + done, count, *planes++);
    vorbis_analysis_wrote(&encoder, int(count));
    while (vorbis_analysis_blockout(&encoder, &block) == 1) {
      // The packet can be taken straight from the analysis, because this variable bit rate mode
      // uses no bit rate management.
      vorbis_analysis(&block, &packet);
      ogg_stream_packetin(&stream, &packet);
    }
  }
  flush();

  // The info goes last, since the encoder refers to it.
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&encoder);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return file;
}

struct Shard {
  Json reference;
  std::size_t clips = 0, bytes = 0;
};

Shard MakeShard(const std::filesystem::path& folder, const std::string& name, const std::vector<Recipe>& recipes) {
  // A tune is referred to by its exact name. Effects share a package and are referred to by a
  // prefix such as "ItemSound.", with the dot included so that no longer group name matches.
  const bool isMusic = name.starts_with("music/");
  const std::string source = isMusic ? name + ".ogg" : "Sounds/" + name + ".uax";
  Shard shard{.clips = recipes.size()};
  std::vector<Json> files;
  for (const Recipe& recipe : recipes) {
    std::vector<Wave> channels = recipe.make();
    // One gain for all channels keeps their balance: with a wanted peak of 0.2 and channels at 0.5
    // and 0.4, both are scaled by 0.4. Looking at the first and the last is enough for one or two
    // channels. A silent recipe would have no finite gain.
    const double gain = recipe.peak / std::max(channels.front().Peak(), channels.back().Peak());
    for (Wave& channel : channels) channel.Scale(gain);
    const std::string track = EncodeVorbis(channels), hash = Sha256(track);
    // Blobs are named by their content, so two equal recordings share one file.
    const std::string path = "blobs/" + hash.substr(0, 2) + "/" + hash;
    SaveFile(folder / path, track);
    shard.bytes += track.size();
    const Json blob = Json::Object({{"path", path}, {"sha256", hash}, {"bytes", track.size()}});
    files.push_back(Json::Object({{"id", recipe.id},
                                  {"source", source},
                                  {"source_sha256", Sha256(source)},
                                  {"object", recipe.id},
                                  {"kind", isMusic ? "music" : "effect"},
                                  {"codec", "vorbis"},
                                  {"sample_rate", Rate},
                                  {"channels", channels.size()},
                                  {"duration_seconds", double(channels.front().samples.size()) / Rate},
                                  {"blob", blob}}));
  }
  const std::string document =
      Json::Object(
          {{"schema_version", 1}, {"source", source}, {"source_sha256", Sha256(source)}, {"files", Json::List(files)}})
          .Text();
  // The hash is taken of the finished text, so nothing may be changed in it afterwards.
  const std::string hash = Sha256(document), path = "packages/" + hash + ".json";
  SaveFile(folder / path, document);
  shard.reference = Json::Object({{"source", source},
                                  {"source_sha256", Sha256(source)},
                                  {isMusic ? "exact_id" : "prefix", isMusic ? name : name + "."},
                                  {"path", path},
                                  {"sha256", hash},
                                  {"bytes", document.size()},
                                  {"clips", shard.clips}});
  return shard;
}

void MakeBank(const std::filesystem::path& folder) {
  std::map<std::string, std::vector<Recipe>> packages;
  for (const std::vector<Recipe>& recipes : {Effects(), Tunes()}) {
    // An id without a dot becomes the name of its package as it is, because substr then takes all
    // of it.
    for (const Recipe& recipe : recipes) packages[recipe.id.substr(0, recipe.id.find('.'))].push_back(recipe);
  }
  std::vector<std::future<Shard>> making;
  // Each package gets its own thread. std::async copies the arguments, so the threads do not share
  // the lists of recipes.
  for (const auto& [name, recipes] : packages)
    making.push_back(std::async(std::launch::async, MakeShard, folder, name, recipes));

  std::vector<Json> references;
  std::size_t clips = 0, bytes = 0;
  // Results are fetched in the order of the map, not of completion, so the manifest lists the
  // packages in the same order each time. An error in a thread is thrown again by get, before a
  // manifest is written.
  for (std::future<Shard>& made : making) {
    const Shard shard = made.get();
    references.push_back(shard.reference);
    clips += shard.clips;
    bytes += shard.bytes;
  }
  SaveFile(folder / "manifest.json", Json::Object({{"schema_version", 2},
                                                   {"version", BANK_VERSION},
                                                   {"complete", true},
                                                   {"source_files", references.size()},
                                                   {"converted_sources", references.size()},
                                                   {"clips", clips},
                                                   {"bytes", bytes},
                                                   {"packages", Json::List(references)}})
                                         .Text());
}

}  // namespace
}  // namespace sounds

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, sounds::MakeBank); }
