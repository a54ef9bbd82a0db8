/*
 * Collects the shaders of the materials found under a resource path into a table by name, checks
 * them, and serves glTF materials from that table alone. The table is loaded through the engine's
 * resources, on the main thread. A failed load is stored in the bank instead of thrown: Initialize
 * logs it, while EnsureBank throws it whenever a shader is needed. The material maker handed to
 * the importer finds its shaders through the same checks.
 */
#include "import/geometry/runtime_shader_resources.h"

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gltf/names.h"
#include "engine/render/shader.h"
#include "engine/resources.h"

namespace orvessa {
namespace {

namespace names = gltf::names;

// Kept among the engine's resources, so that it lives as long as its shaders.
struct Bank final : Object {
  RuntimeShaderResources::ShaderTable shaders;
  std::exception_ptr error;
  std::string problem;
};

// Catches only Error; other exceptions reach the caller. When validation throws, the table stays
// empty and the problem is set, so users must look at the error first.
Owned<Bank> LoadBank(Engine& engine) {
  Owned<Bank> bank = MakeOwned<Bank>();
  try {
    const std::vector<Material*> retained = engine.resources.MaterialsIn(RuntimeShaderResources::ResourcePath);
    bank->shaders = RuntimeShaderResources::ValidateBank(retained);
    if (!engine.device.facts.isDevelopmentBuild) return bank;
    for (const auto& [name, shader] : bank->shaders)
      LogInfo("OVRuntimeShaderResources direct name=", name, " supported=", shader->IsSupported(),
              " retained=", retained.size());
  } catch (const Error& error) {
    // Kept so that EnsureBank can attach the original exception as the cause of its own.
    bank->error = std::current_exception();
    bank->problem = error.Message();
  }
  return bank;
}

const Bank& KeptBank() {
  RequireMainThread("Using the runtime shader resources");
  Engine& engine = Engine::Current();
  return *engine.resources.Load<Bank>("shader bank", [&] { return LoadBank(engine); });
}

const RuntimeShaderResources::ShaderTable& EnsureBank() {
  const Bank& bank = KeptBank();
  if (bank.error) throw InvalidOperationError("Runtime shader bank was rejected: " + bank.problem, bank.error);
  return bank.shaders;
}

bool Allowed(std::string_view name) {
  return name == names::MetallicRoughnessShader || name == names::UnlitShader ||
         name == names::SpecularGlossinessShader || name == names::ClearcoatShader;
}

class DirectForwardMaterialGenerator final : public gltf::MaterialMaker {
 public:
  // Only the clear coat shader may be missing.
  Shader& FindShader(std::string_view name) override {
    // The replacement depends on absence alone. A clear coat shader that is in the bank but
    // unsupported still makes RequireShader throw.
    const bool standIn = name == names::ClearcoatShader && !EnsureBank().contains(name);
    return RuntimeShaderResources::RequireShader(standIn ? names::MetallicRoughnessShader : name);
  }
};

}  // namespace

void RuntimeShaderResources::Initialize() {
  // In the editor nothing is loaded here; the first request for a shader loads the bank.
  if (Engine::Current().device.facts.isEditor) return;
  if (const Bank& bank = KeptBank(); bank.error)
    LogError("OVRuntimeShaderResources direct-bank failed: ", bank.problem);
}

RuntimeShaderResources::ShaderTable RuntimeShaderResources::ValidateBank(std::span<Material* const> materials) {
  if (materials.empty()) throw InvalidOperationError("Runtime shader bank contains no retained materials");
  ShaderTable shaders;
  for (const Material* material : materials) {
    Shader* shader = material ? material->LiveShader() : nullptr;
    if (!shader) throw InvalidOperationError("Retained material has no direct shader reference");
    if (!Allowed(shader->name)) throw InvalidOperationError("Unexpected retained runtime shader: " + shader->name);
    // try_emplace keeps an existing entry and returns it, so two materials may share one shader,
    // but two shader objects with one name are refused.
    if (shaders.try_emplace(shader->name, shader).first->second.Get() != shader)
      throw InvalidOperationError("Distinct shader objects have the same name: " + shader->name);
  }
  // The other allowed shaders may be absent; that is noticed only when one is requested.
  if (!shaders.contains(names::MetallicRoughnessShader))
    throw InvalidOperationError(Concat("Retained bank is missing ", names::MetallicRoughnessShader));
  return shaders;
}

Shader& RuntimeShaderResources::RequireShader(std::string_view name) {
  const ShaderTable& shaders = EnsureBank();
  const auto found = shaders.find(name);
  if (found == shaders.end() || !found->second)
    throw InvalidOperationError(Concat("Exact retained glTF shader is missing: ", name));
  if (!found->second->IsSupported())
    throw InvalidOperationError(Concat("Exact retained glTF shader is unsupported by current pipeline/device: ", name));
  return *found->second;
}

std::shared_ptr<gltf::MaterialMaker> RuntimeShaderResources::CreateMaterialGenerator() {
  // Called only for its checks, so an unusable bank fails here and not at the first material.
  RequireShader(names::MetallicRoughnessShader);
  return std::make_shared<DirectForwardMaterialGenerator>();
}

}  // namespace orvessa
