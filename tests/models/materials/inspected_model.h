/*
 * Gives material tests a scratch copy of the program's resources, a row of skinned squares to draw
 * on, a two-coloured picture and a way to read the result. A test can add shaders to the copy,
 * build the model, shoot, and then compare the upper and lower half of each square.
 */
#pragma once

#include <filesystem>

#include "runtime/resources.h"
#include "settings/base.h"
#include "support/content/content_site.h"
#include "support/engine/drawing_fixture.h"
#include "support/models/captured_bank.h"

namespace orvessa {

// Lets a test add files to the program's resources.
class MoreResources {
 public:
  MoreResources() {
    std::filesystem::copy(shipped, folder.Path(), std::filesystem::copy_options::recursive);
    SetResourceFolder(folder.Path());
  }
  // This body runs before the members are destroyed, so the program leaves the scratch folder
  // while it still exists.
  ~MoreResources() { SetResourceFolder(shipped); }

  void Add(const std::string& file, const std::string& text) const {
    folder.Write(file, text);
    SetResourceFolder(folder.Path());
  }

 private:
  // Read before the constructor's body moves the resource folder.
  const FilePath shipped = ResourceFolder();
  const support::TempFolder folder;
};

// A row of squares, 2 m apart, on one bone: each is a part with a slot for a material.
class InspectedModel : protected MoreResources, public DrawingFixture {
 protected:
  SkinnedRenderer& Model(int parts) {
    const MeshData quad = MeshData::Quad();
    std::vector<MeshData::Placed> row;
    for (int part = 0; part < parts; ++part) row.push_back({&quad, 0, Place({{2.0f * part, 0, 0}})});
    MeshData data = MeshData::Combine(row);
    data.boneCounts.assign(data.vertexCount, 1);
    data.weights.assign(data.vertexCount, {1, 0});
    data.bindPoses = {Mat4(1)};
    auto& model = SceneObject::Create("model").Add<SkinnedRenderer>();
    model.mesh = Hold(Mesh::Create(data, true));
    model.bones = {model.Owner()};
    for (int part = 0; part < parts; ++part) model.materials.push_back(Unlit(WhiteLight));
    return model;
  }

  // A picture that is red above blue.
  static Bytes Flag(int side = support::CapturedBank::WeaveSide) {
    Bitmap bitmap{side, side, Bytes(4 * side * side, 255)};
    for (int i = 0; i < side * side; ++i) {
      // Row 0 is at the bottom. With a side of 11, rows 5 to 10 are red and rows 0 to 4 blue.
      const bool top = i / side >= side / 2;
      bitmap.pixels[4 * i] = top ? 255 : 0;
      bitmap.pixels[4 * i + 1] = 0;
      bitmap.pixels[4 * i + 2] = top ? 0 : 255;
    }
    return EncodePng(bitmap);
  }

  // The upper half comes first, so an unchanged flag reads as red, blue.
  std::pair<Pixel, Pixel> Shown(float x) const { return {At(x, 0.25f), At(x, -0.25f)}; }
};

}  // namespace orvessa
