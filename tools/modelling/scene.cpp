/*
 * Sorts facets into primitives by whether they glow, and adds meshes and nodes to a scene, where
 * nodes refer to meshes by index.
 */
#include "modelling/scene.h"

#include <algorithm>

namespace modelling {

SceneMesh PaintedMesh(std::string name, const Shape& shape) {
  SceneMesh mesh{std::move(name), {{}, {.finish = {.name = "glowing", .unlit = true}}}};
  for (const Facet& facet : shape) mesh.primitives[facet.surface == Surface::Glowing].shape.push_back(facet);
  std::erase_if(mesh.primitives, [](const ScenePrimitive& primitive) { return primitive.shape.empty(); });
  return mesh;
}

int Scene::AddMesh(SceneMesh mesh) {
  meshes.push_back(std::move(mesh));
  return int(meshes.size()) - 1;
}

SceneNode& Scene::Add(const std::string& nodeName, const Shape& shape) {
  nodes.push_back({.name = nodeName, .mesh = AddMesh(PaintedMesh(nodeName, shape)), .skinned = !skeleton.empty()});
  // Valid only until another node is added, since the vector may then move its elements.
  return nodes.back();
}

}  // namespace modelling
