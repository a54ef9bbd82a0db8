/*
 * Builds a tiny binary glTF file and two JSON documents that are tied to it by hashes. The order
 * is fixed: the file gives the hash, the hash goes into the profile, the profile gives the
 * version, and the metadata names them all.
 */
#include "support/import/geometry_only_triangle.h"

#include "runtime/text.h"
#include "support/content/content_site.h"
#include "support/hex.h"

namespace support {

using namespace runtime;
using namespace std::string_literals;

// The buffer holds three positions of 12 bytes and three indices of 2 bytes: 36 + 6 = 42.
engine::gltf::GlbFile GeometryOnlyTriangle::Glb() {
  return {
      R"({"asset":{"version":"2.0"},"buffers":[{"byteLength":42}],"images":[],
"bufferViews":[{"buffer":0,"byteLength":36,"target":34962},{"buffer":0,"byteOffset":36,"byteLength":6}],
"accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[0,0,0],"max":[1,0.1,0]},
 {"bufferView":1,"componentType":5123,"count":3,"type":"SCALAR"}],
"materials":[{"pbrMetallicRoughness":{"metallicFactor":0.5},"alphaMode":"MASK"}],
"meshes":[{"primitives":[{"attributes":{"POSITION":0},"indices":1,"material":0}]}],
"nodes":[{"children":[1],"rotation":[0,0,0,1.00004]},{"mesh":0,"scale":[2,2,2]},{"name":"spare"}],
"scenes":[{"nodes":[0]},{"nodes":[2]}]})",
      FromHex("00000000 00000000 00000000  0000803F 00000000 00000000  00000000 CDCCCC3D 00000000  0000 0100 0200")};
}

GeometryOnlyTriangle::GeometryOnlyTriangle() : glb(*Glb().Pack()), hash(HashOf(glb)) {
  // The object stays open here, because the profile and the metadata both continue it.
  const std::string head = Concat(R"({"schema_version":2,"content_mode":"geometry-only-v1","geometry_sha256":")", hash,
                                  R"(","geometry_bytes":)", glb.size());
  profile = head + R"(,"source_sha256":")" + hash + R"(","images":[]})";
  // The suffix s keeps the zero byte in the hashed text; a plain literal would end before it.
  version = HashOf(AsBytes("ov-geometry-only-v1\0"s + profile));
  metadata = head + R"(,"version":")" + version + R"(","profile_sha256":")" + HashOf(AsBytes(profile)) +
             R"(","image_bindings":[],"textures":[],"rgba_mip_chain_bytes":0,"astc_payload_bytes":0})";
}

Files GeometryOnlyTriangle::At(const std::string& path) const {
  return {{path, glb},
          {path + ".profile.json", ToBytes(AsBytes(profile))},
          {path + ".astc.json", ToBytes(AsBytes(metadata))}};
}

}  // namespace support
