# Imported surfaces without lighting.
shader gltf/Unlit
tag RenderType Opaque
keywords _ALPHATEST_ON _SURFACE_TYPE_TRANSPARENT _TEXTURE_TRANSFORM
property baseColorTexture texture white
property baseColorTexture_ST vec4
property baseColorTexture_Rotation float
property baseColorTexture_Set float
property baseColorFactor vec4 1 1 1 1
property alphaCutoff float 0.5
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
vec3 Shade(vec3 base) { return base; }
