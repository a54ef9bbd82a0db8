/*
 * Derives from the JSON chunk of a binary glTF file which materials need an alpha cutoff, opaque
 * drawing or brightening, and applies that to the imported materials. Compute checks the header,
 * hashes the JSON and asks the cache; on a miss PolicyOf searches the text and parses it if
 * needed. The rules read the source graph, layers and shader code in each material's extras. Apply
 * comes last and relies on materials in the same order as in the file.
 */
#include "models/materials/legacy_actor_alpha.h"

#include <algorithm>
#include <mutex>

#include "content/byte_sizes.h"
#include "engine/gltf/names.h"
#include "engine/render/shader.h"
#include "import/geometry/glb_header.h"
#include "models/material_graphs/material_graph.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

using Policy = LegacyActorAlpha::Policy;
namespace names = gltf::names;

constexpr std::size_t LargestJson = 8 * Mebibyte;
constexpr std::string_view ConstantAlphaTail = "a1=temp;a1=1.f-a1;result.xyz=c1.xyz;result.w=a1.w;";
constexpr int OutputNormal = 0, OutputBrighten = 5, OneBitAlphaFormat = 3;
// Apply skips negative cutoffs, so NoCutoff keeps a material's place in the list without changing
// it.
constexpr float HardCutoff = 0.55f, SoftCutoff = 0.1f, NoCutoff = -1;

// ---- Data read from the file

struct Property {
  static constexpr int ByteData = 1, Boolean = 3;

  bool IsTrue() const { return type == Boolean && flag; }
  // Returns nothing unless the value is exactly one byte.
  std::optional<int> OneByte() const {
    // Other types are not decoded; they give empty bytes and so end as nothing, like data of the
    // wrong length.
    const Bytes bytes = type == ByteData ? FromBase64(data) : Bytes();
    return bytes.size() == 1 ? std::optional<int>(bytes[0]) : std::nullopt;
  }

  std::string name, data;
  int type = 0, index = 0;
  bool flag = false;
};

void Fields(auto& json, Property& property) {
  json("name", property.name);
  json("data", property.data);
  json("type", property.type);
  json("index", property.index);
  json("bool", property.flag);
}

struct Node {
  // Returns the properties of that name. Only the first value of an array is used.
  std::vector<const Property*> Named(std::string_view name) const {
    std::vector<const Property*> found;
    // A node without a property list counts here as having no match. RootShaderOf still tells it
    // from one with an empty list and refuses it.
    if (!properties) return found;
    for (const Property& property : *properties)
      if (property.index == 0 && property.name == name) found.push_back(&property);
    return found;
  }
  bool Has(std::string_view name) const { return !Named(name).empty(); }
  // If the name occurs more than once, a single true value is enough.
  bool IsSet(std::string_view name) const { return std::ranges::any_of(Named(name), &Property::IsTrue); }

  std::string kind, object;
  int exportIndex = 0;
  std::optional<std::vector<Property>> properties;
};

void Fields(auto& json, Node& node) {
  json("class", node.kind);
  json("object", node.object);
  json("export_index", node.exportIndex);
  json("properties", node.properties);
}

struct Graph {
  int rootExportIndex = 0;
  std::vector<Node> nodes;
};

void Fields(auto& json, Graph& graph) {
  json("root_export_index", graph.rootExportIndex);
  json("nodes", graph.nodes);
}

struct Code {
  std::string text;
};

void Fields(auto& json, Code& code) { json("text", code.text); }

struct Captured {
  Code shaderCode;
};

void Fields(auto& json, Captured& captured) { json("shader_code", captured.shaderCode); }

struct Native {
  std::string kind, object;
  Captured captured;
};

void Fields(auto& json, Native& native) {
  json("class", native.kind);
  json("object", native.object);
  json("orvessa_native", native.captured);
}

struct Source {
  Graph graph;
  std::vector<Node> layers;  // the outermost first
  std::vector<Native> serializedObjects;
};

void Fields(auto& json, Source& source) {
  json("graph", source.graph);
  json("layers", source.layers);
  json("serialized_objects", source.serializedObjects);
}

struct Extras {
  Source source;
};

void Fields(auto& json, Extras& extras) { json("source_material", extras.source); }

struct Slot {
  std::string alphaMode;
  Extras extras;
};

void Fields(auto& json, Slot& slot) {
  json("alphaMode", slot.alphaMode);
  json("extras", slot.extras);
}

// Only the number of skins matters, so nothing inside them is read.
struct Skin {};

void Fields(auto&, Skin&) {}

struct Document {
  std::vector<Skin> skins;
  std::vector<Slot> materials;
};

void Fields(auto& json, Document& document) {
  json("skins", document.skins);
  json("materials", document.materials);
}

// ---- The rules

float CutoffOf(const Slot& slot) {
  const Graph& graph = slot.extras.source.graph;
  // Only a blended material whose whole graph is one texture gets a cutoff.
  if (slot.alphaMode != "BLEND" || graph.nodes.size() != 1) return NoCutoff;
  const Node& node = graph.nodes[0];
  if (node.kind != MaterialClass::Texture || node.exportIndex != graph.rootExportIndex) return NoCutoff;
  int format = -1;
  // The last readable value wins, and an unreadable one keeps what was found before. Without any,
  // format stays -1, which equals no format tested below.
  for (const Property* property : node.Named("Format")) format = property->OneByte().value_or(format);
  if (!node.IsSet("bAlphaTexture")) return NoCutoff;
  // A format byte of 3 gives 0.55 even without "bMasked". A format byte of 5 gives 0.55 with
  // "bMasked" set and 0.1 otherwise.
  return format == OneBitAlphaFormat || node.IsSet("bMasked") ? HardCutoff : SoftCutoff;
}

// The outermost layer is only the fallback: a graph node with the root's export index replaces it,
// even when that node then fails the test below. The result is null unless the chosen node is a
// shader with a property list.
const Node* RootShaderOf(const Source& source) {
  const Node* root = source.layers.empty() ? nullptr : &source.layers[0];
  for (const Node& node : source.graph.nodes)
    if (node.exportIndex == source.graph.rootExportIndex) root = &node;
  return root && root->kind == MaterialClass::Shader && root->properties ? root : nullptr;
}

bool HasConstantAlpha(const Source& source, const Node& root) {
  // Without a name the root could match any other unnamed shader.
  if (root.object.empty()) return false;
  for (const Native& native : source.serializedObjects) {
    if (native.kind != MaterialClass::Shader || native.object != root.object) continue;
    const std::string_view text = native.captured.shaderCode.text;
    // The explicit length 5 is needed because the set of trimmed characters begins with a NUL. For
    // a text of nothing but such characters the search gives npos, adding 1 wraps to 0, and the
    // empty rest does not match. The first shader with the root's name decides.
    return text.substr(0, text.find_last_not_of(std::string_view("\0 \n\r\t", 5)) + 1).ends_with(ConstantAlphaTail);
  }
  return false;
}

// There are two ways to qualify. A "MASK" material needs shader code with the constant alpha
// ending, whether skinned or not; a "BLEND" material needs a skinned file and no active alpha
// test. `proven` only says that the ending occurs somewhere in the JSON, so HasConstantAlpha still
// has to tie it to this shader.
bool IsOpaque(const Slot& slot, bool skinned, bool proven) {
  const bool constant = proven && slot.alphaMode == "MASK";
  const Node* root = RootShaderOf(slot.extras.source);
  if (!root || !(constant ? HasConstantAlpha(slot.extras.source, *root) : skinned && slot.alphaMode == "BLEND"))
    return false;
  // A property that is absent passes, since all_of holds for an empty list. One that is present
  // but has another type does not count as off.
  const auto isOff = [](const Property* test) { return test->type == Property::Boolean && !test->flag; };
  // An unreadable value compares unequal to 0, so it prevents opaque drawing.
  const auto isNormal = [](const Property* blending) { return blending->OneByte() == OutputNormal; };
  return !root->Has("Opacity") && (constant || std::ranges::all_of(root->Named("AlphaTest"), isOff)) &&
         std::ranges::all_of(root->Named("OutputBlending"), isNormal);
}

bool Brightens(const Source& source) {
  const std::vector<Node>& layers = source.layers;
  // A glow layer directly over a shader with opacity is enough by itself, whatever the root shader
  // says.
  if (layers.size() >= 2 && layers[0].kind == MaterialClass::Glow && layers[1].kind == MaterialClass::Shader &&
      layers[1].Has("Opacity"))
    return true;
  const Node* root = RootShaderOf(source);
  if (!root) return false;
  bool brighten = false;
  // The last byte property of that name decides. If its data is not exactly one byte, the result
  // goes back to false.
  for (const Property* blending : root->Named("OutputBlending"))
    if (blending->type == Property::ByteData) brighten = blending->OneByte() == OutputBrighten;
  return brighten && !root->Has("Opacity");
}

// For most files a search for a few words is enough, without parsing them.
Snapshot<Policy> PolicyOf(std::string_view json) {
  // The quotes keep longer words that merely contain this one from matching. A false hit costs
  // only the parsing, because the rules test the parsed document again.
  const auto has = [&](std::string_view word) { return json.find(Concat('"', word, '"')) != json.npos; };
  const bool mayBeSkinned = has("skins"), proven = json.find(ConstantAlphaTail) != json.npos;
  const bool wantCutoffs = mayBeSkinned && has("bAlphaTexture");
  const bool wantBrighten = mayBeSkinned && (has("OutputBlending") || has(MaterialClass::Glow));
  const bool wantOpaque = (mayBeSkinned || proven) && has(MaterialClass::Shader);
  if (!wantCutoffs && !wantBrighten && !wantOpaque) return LegacyActorAlpha::None();

  const auto document = FromJson<Document>(json);
  const bool skinned = !document.skins.empty();
  Policy policy;
  for (int index = 0; const Slot& slot : document.materials) {
    // Each material gets an entry, NoCutoff included, so that positions in this list equal
    // material indices. The other two lists store the index itself.
    if (wantCutoffs && skinned) policy.cutoffs.push_back(CutoffOf(slot));
    if (wantOpaque && IsOpaque(slot, skinned, proven)) policy.opaqueShaders.push_back(index);
    if (wantBrighten && skinned && Brightens(slot.extras.source)) policy.brightenShaders.push_back(index);
    ++index;
  }
  if (policy.cutoffs.empty() && policy.opaqueShaders.empty() && policy.brightenShaders.empty())
    return LegacyActorAlpha::None();
  return std::make_shared<const Policy>(std::move(policy));
}

std::uint64_t ChunkHash(ByteSpan json) {
  // Chunks of different lengths start from different values.
  std::uint64_t hash = Fnv64Hash::Start ^ json.size();
  for (const Byte byte : json) hash = Fnv64Hash::Step(hash, byte);
  return hash;
}

// The oldest entry is removed first, however often it is used.
class PolicyCache {
 public:
  Snapshot<Policy> Find(std::uint64_t key) {
    const std::lock_guard lock(gate);
    const Snapshot<Policy>* found = policies.Find(key);
    // The caller gets its own share, so the policy stays valid if another thread removes the
    // entry.
    return found ? *found : nullptr;
  }

  void Add(std::uint64_t key, Snapshot<Policy> policy) {
    const std::lock_guard lock(gate);
    policies.Add(key, std::move(policy));
    // Adding a 257th policy drops the first one.
    if (policies.size() > LegacyActorAlpha::CachedPolicies) policies.Remove(policies.begin()->first);
  }

 private:
  std::mutex gate;
  OrderedMap<std::uint64_t, Snapshot<Policy>> policies;
};

// ---- The materials

// Blend factors as stored in shader files.
constexpr int Zero = 0, One = 1, OneMinusSourceColor = 6;

void Configure(Material& material, float cutoff) {
  // Checked before the first change, so a material that lacks either property is left as it was.
  Demand(material.Uses().Declares(names::ZWrite) && material.Uses().Declares(names::AlphaCutoff),
         "Legacy actor alpha requires glTF depth/alpha properties");
  material.values.Set(names::ZWrite, 1);
  material.values.Set(names::AlphaCutoff, cutoff);
  material.Switch(names::AlphaTest, true);
}

// Both forms switch the alpha test off; they differ in whether the surface hides what lies behind
// it. The transparent form writes no depth, neither here nor in the depth-only pass, and its
// shadow pass is off.
void ConfigureUntested(Material& material, bool transparent) {
  material.values.Set(names::SrcBlend, One);
  // When the two terms are added, a source of 0.5 over 0.5 gives 0.5 + 0.5 * (1 - 0.5) = 0.75.
  // Black in the source leaves the background unchanged.
  material.values.Set(names::DstBlend, transparent ? OneMinusSourceColor : Zero);
  material.values.Set(names::ZWrite, transparent ? 0 : 1);
  material.values.Set(names::AlphaCutoff, 0);
  material.Switch(names::AlphaTest, false);
  material.Switch(names::Transparent, transparent);
  material.SetTag("RenderType", transparent ? "Transparent" : "Opaque");
  material.SetPass(DepthOnlyPass, !transparent);
  material.SetPass(ShadowCasterPass, !transparent);
  material.SetQueue(transparent ? BlendedQueue : OpaqueQueue);
}

}  // namespace

const Snapshot<Policy>& LegacyActorAlpha::None() {
  static const Snapshot<Policy> none = std::make_shared<const Policy>();
  return none;
}

Snapshot<Policy> LegacyActorAlpha::Compute(ByteSpan glb) {
  // Too few bytes for a header means no correction, while longer data that is not version 2 is an
  // error.
  if (glb.size() < GlbHeader::Size) return None();
  const GlbHeader header(glb);
  Demand(header.isVersion2 && header.totalLength <= glb.size() && header.beginsWithJson,
         "Legacy actor material policy requires GLB2");
  // The limits come before the chunk is cut out, hashed or parsed. A chunk of exactly 8 MiB still
  // passes.
  Demand(header.jsonLength <= LargestJson && header.JsonEnd() <= glb.size(), "Actor material JSON exceeds bounds");
  const ByteSpan json = glb.subspan(GlbHeader::Size, header.jsonLength);
  const std::uint64_t key = ChunkHash(json);
  if (Snapshot<Policy> known = ProcessWide<PolicyCache>().Find(key)) return known;
  // The cache is not locked during this work, so other files need not wait, but threads that miss
  // together may compute the same policy twice.
  Snapshot<Policy> policy = PolicyOf(AsText(json));
  ProcessWide<PolicyCache>().Add(key, policy);
  return policy;
}

Task<Snapshot<Policy>> LegacyActorAlpha::Prepare(SharedBytes glb) {
  // The task keeps its own share of the bytes, so the caller may let go of them at once.
  return RunOnWorker([glb = std::move(glb)] { return glb ? Compute(*glb) : None(); });
}

int LegacyActorAlpha::Apply(std::span<const Ref<Material>> materials, const Policy& policy) {
  int changes = 0;
  // Counts each use, so a material on two lists counts twice. A missing slot throws only when its
  // turn comes, and changes made before it remain.
  const auto change = [&](std::size_t index) -> Material& {
    Demand(index < materials.size() && materials[index], "Legacy actor material slot missing");
    ++changes;
    return *materials[index];
  };
  for (std::size_t index = 0; index < policy.cutoffs.size(); ++index)
    if (policy.cutoffs[index] >= 0) Configure(change(index), policy.cutoffs[index]);
  for (const int index : policy.opaqueShaders) ConfigureUntested(change(index), /*transparent=*/false);
  // Last, so brightening wins for a material that is also on another list. ConfigureUntested
  // replaces the cutoff and turns off the test that Configure switched on.
  for (const int index : policy.brightenShaders) ConfigureUntested(change(index), /*transparent=*/true);
  return changes;
}

}  // namespace orvessa
