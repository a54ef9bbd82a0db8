/*
 * Reads a captured armour shader graph into a flat set of textures and numbers, accepting only one
 * form of graph. The constructor walks from the shader root to its combiner, on to the panner
 * behind the combiner's second material, and last to the optional specular source. Each of these
 * nodes is wrapped in a Part, which refuses unexpected or repeated fields at once and then gives
 * typed access to the rest. Because of that check, nothing in those nodes is silently ignored.
 */
#include "models/materials/armor_combiner_binding.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "models/materials/exact_property.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Location = ArmorCombinerBinding::Location;

// For graphs that are intact but of another form. Demand is used instead where the data itself is
// damaged or incomplete.
void Support(bool holds, const std::string& message) {
  if (!holds) throw NotSupportedError(message);
}

// One node of the supported form, which may have only the expected properties and links.
class Part {
 public:
  // Keeps references to the catalog and the location, so both must outlive the part; the
  // constructor below holds the locations in locals or members.
  Part(const MaterialGraphCatalog& catalog, const MaterialNodeLocation& location, std::set<std::string_view> allowed)
      : catalog(catalog), location(location), node(location.node) {
    // Properties and links are tracked apart, so a name may occur once in each. A property with an
    // index other than 0, such as a second array element, is refused.
    std::set<std::string_view> properties, links;
    for (const MaterialProperty& property : node.properties)
      Support(property.index == 0 && allowed.contains(property.name) && properties.insert(property.name).second,
              Unknown);
    for (const MaterialLink& link : node.references)
      Support(allowed.contains(link.field) && links.insert(link.field).second, Unknown);
  }

  const MaterialProperty* Find(std::string_view name, int type) const {
    return ExactProperty(node, name, type, PropertyRequired(name));
  }
  // For properties without a default: absence is an error here, while Find returns null.
  const MaterialProperty& Need(std::string_view name, int type) const {
    const MaterialProperty* property = Find(name, type);
    Demand(property, PropertyRequired(name));
    return *property;
  }
  bool Boolean(std::string_view name) const { return Need(name, MaterialProperty::BooleanType).boolean; }
  int Byte(std::string_view name) const { return ByteOf(Need(name, MaterialProperty::ByteType), BadByte); }
  // Keeps an absent value apart from a stored 0, so that the user of the binding can choose the
  // default.
  std::optional<int> OptionalByte(std::string_view name) const {
    const MaterialProperty* property = Find(name, MaterialProperty::ByteType);
    return property ? std::optional(ByteOf(*property, BadByte)) : std::nullopt;
  }
  // The return type is qualified because this method's own name hides the type inside the class.
  runtime::Bytes Bytes(std::string_view name, int type, std::size_t count) const {
    return BytesOf(Need(name, type), count, Concat("Armor property byte count: ", name));
  }

  // Returns null when the link is absent or empty.
  Location Optional(std::string_view field) const {
    const auto link = std::ranges::find(node.references, field, &MaterialLink::field);
    if (link == node.references.end()) return nullptr;
    if (link->index != 0) return catalog.Resolve(location, *link);
    // Index 0 is an empty link and has to be named None; any other name with it is a contradiction
    // in the data.
    Demand(link->object == "None", Concat("Unexpected empty armor link: ", field));
    return nullptr;
  }
  // The strict counterpart of Optional: neither a missing nor an empty link is accepted.
  Location Target(std::string_view field) const {
    const auto link = std::ranges::find(node.references, field, &MaterialLink::field);
    Demand(link != node.references.end(), Concat("Exact armor link required: ", field));
    Demand(link->index != 0, Concat("Unexpected empty armor link: ", field));
    return catalog.Resolve(location, *link);
  }
  Location OptionalTexture(std::string_view field) const { return AsTexture(Optional(field), field); }
  Location Texture(std::string_view field) const { return AsTexture(Target(field), field); }

 private:
  static constexpr const char *Unknown = "Armor material contains duplicate or unsupported source state",
                              *BadByte = "Armor enum byte count";

  static std::string PropertyRequired(std::string_view name) { return Concat("Exact armor property required: ", name); }
  // Null passes through, so that optional textures can use the same check.
  static Location AsTexture(Location target, std::string_view field) {
    Support(!target || target->node.className == MaterialClass::Texture,
            Concat("Armor input is not an exact texture: ", field));
    return target;
  }

  const MaterialGraphCatalog& catalog;
  const MaterialNodeLocation& location;
  const MaterialNode& node;
};

}  // namespace

ArmorCombinerBinding::ArmorCombinerBinding(const MaterialGraphCatalog& catalog, const MaterialNodeLocation& given)
    : root(catalog.Node(given)) {
  constexpr int MaskBlend = 5;
  constexpr float FastestPan = 1000;
  constexpr std::size_t MaxMatrix = 1024;

  Demand(root->node.className == MaterialClass::Shader, "Armor Shader root required");
  // The list is the whole vocabulary of the root. A further field has to be added here and also be
  // read below, or its effect would be lost unnoticed.
  const Part shader(catalog, *root,
                    {"Diffuse", "Opacity", "Specular", "SpecularityMask", "TwoSided", "AlphaTest", "AlphaRef"});
  twoSided = shader.Boolean("TwoSided");
  alphaTest = shader.Boolean("AlphaTest");
  alphaReference = shader.Byte("AlphaRef");
  // The stored flags are therefore true in every finished binding; a one-sided or uncut shader
  // ends here.
  Support(twoSided && alphaTest, "Armor profile requires captured two-sided alpha test");

  const Location diffuse = shader.Target("Diffuse");
  Demand(diffuse->node.className == MaterialClass::Combiner, "Armor diffuse Combiner required");
  const Part combiner(catalog, *diffuse, {"CombineOperation", "Material1", "Material2", "Mask"});
  colorOperation = combiner.Byte("CombineOperation");
  Support(colorOperation == MaskBlend, "Armor profile requires captured mask blend");
  first = combiner.Texture("Material1");
  mask = combiner.Texture("Mask");

  // Kept in a local because the specular source is compared with it further down.
  const Location moving = combiner.Target("Material2");
  Demand(moving->node.className == MaterialClass::Panner, "Armor layer TexPanner required");
  const Part panner(catalog, *moving, {"PanDirection", "PanRate", "M", "Material"});
  // Three 32-bit integers in 12 bytes, at offsets 0, 4 and 8.
  const Bytes direction = panner.Bytes("PanDirection", MaterialProperty::StructureType, 3 * sizeof(std::int32_t));
  pitch = ReadLittle<std::int32_t>(direction, 0);
  yaw = ReadLittle<std::int32_t>(direction, 4);
  roll = ReadLittle<std::int32_t>(direction, 8);
  panRate = ReadLittle<float>(panner.Bytes("PanRate", MaterialProperty::FloatType, sizeof(float)), 0);
  // Written as an upper limit that must hold, so that NaN fails it as well as infinity. Negative
  // rates down to -1000 pass.
  Demand(std::abs(panRate) <= FastestPan, "Armor pan rate is not finite/bounded");
  if (const MaterialProperty* matrix = panner.Find("M", MaterialProperty::StructureType)) {
    // Decoded only to measure it; the binding keeps the Base64 text as it was captured.
    Demand(FromBase64(matrix->data).size() <= MaxMatrix, "Armor source matrix exceeds limit");
    nativeMatrixBase64 = matrix->data;
  }
  second = panner.Texture("Material");
  opacity = shader.OptionalTexture("Opacity");
  specularityMask = shader.OptionalTexture("SpecularityMask");

  const Location specular = shader.Optional("Specular");
  // Without a specular source the reflection and the environment settings stay empty, which is a
  // valid result.
  if (!specular) return;
  if (specular->node.className == MaterialClass::Panner) {
    // A panner is accepted here only if it is the very one that moves the second layer, since the
    // binding has room for one direction and rate. Then a flag is enough and no further texture is
    // read.
    Support(specular == moving, "Independent specular panner requires another binding");
    specularUsesPanner = true;
    return;
  }
  Support(specular->node.className == MaterialClass::EnvironmentMap, "Unknown armor specular source");
  const Part environment(catalog, *specular, {"EnvMapType", "TexCoordSource", "Material"});
  // Both settings may be absent in the source, but the environment's texture may not.
  environmentType = environment.OptionalByte("EnvMapType");
  environmentTexCoordSource = environment.OptionalByte("TexCoordSource");
  reflection = environment.Texture("Material");
}

}  // namespace orvessa
