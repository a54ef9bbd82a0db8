#pragma once

#include "modelling/scene.h"
#include "sample_game/scenery.h"

namespace modelling::land {

namespace sample = orvessa::sample;

/// The meshes of a thing that is no tree: on the origin with its front towards +z, in the models' metres.
std::vector<SceneMesh> MeshesOf(const sample::Thing& thing);
/// The same for a floor, around the middle of its top at its northern end. North is -z.
SceneMesh MeshOf(const sample::Floor& floor);

/// Facets with places in a picture, which the client chooses by the name of the material.
ScenePrimitive Named(std::string material, Shape shape);
/// An upright rectangle that shows the whole of such a picture, `repeats` times from bottom to top.
Shape PicturePanel(const Pose& place, Vec2 half, Vec2 repeats = Vec2(1));

}  // namespace modelling::land
