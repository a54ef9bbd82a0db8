# Imported surfaces lit by sun and sky. With roughness 1 they are fully matt.
shader gltf/MetallicRoughness
tag RenderType Opaque
keywords _ALPHATEST_ON _SURFACE_TYPE_TRANSPARENT _TEXTURE_TRANSFORM _SURFACE_MAP _NORMAL_MAP _OCCLUSION_MAP _EMISSIVE_MAP
property baseColorTexture texture white
property baseColorTexture_ST vec4
property baseColorTexture_Rotation float
property baseColorTexture_Set float
property baseColorFactor vec4 1 1 1 1
property alphaCutoff float 0.5
property metallicRoughnessTexture texture white
property metallicRoughnessTexture_ST vec4
property metallicRoughnessTexture_Rotation float
property metallicRoughnessTexture_Set float
property metallicFactor float 0
property roughnessFactor float 1
property normalTexture texture flat
property normalTexture_ST vec4
property normalTexture_Rotation float
property normalTexture_Set float
property normalScale float 1
property occlusionTexture texture white
property occlusionTexture_ST vec4
property occlusionTexture_Rotation float
property occlusionTexture_Set float
property occlusionStrength float 1
property emissiveTexture texture white
property emissiveTexture_ST vec4
property emissiveTexture_Rotation float
property emissiveTexture_Set float
property emissiveFactor vec4 0 0 0 1
property _SrcBlend blend one
property _DstBlend blend zero
property _ZWrite write on
property _Cull cull back
pass Main blend _SrcBlend _DstBlend write _ZWrite cull _Cull
pass ShadowCaster cull _Cull
--- vertex
include gltf/Vertex
--- fragment
include gltf/Fragment
include gltf/Light
include gltf/Metal
vec3 Shade(vec3 base) { return Lit(MetalSurface(base), ShadingNormal(), SunReaching()); }
