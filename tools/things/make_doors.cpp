// make_doors FOLDER: the models of the town's doors, and the table that says how they move.
#include "cast/scenes.h"
#include "modelling/carver.h"
#include "modelling/glb_writer.h"
#include "modelling/json.h"
#include "modelling/output.h"
#include "sample_game/places.h"

namespace modelling {
namespace {

namespace sample = orvessa::sample;

constexpr uint32_t Boards = 0x7a5a3c, Battens = 0x54402f, Fittings = 0x34322f;
// In metres. Both the shapes and the table entries use these, so a door's listed width and height
// follow its model.
constexpr Vec2 SliderSize{3.1f, 3.05f}, GrilleSize{6.6f, 4.9f};

// Planks with a frame and a cross, on two wheels.
Shape Slider() {
  constexpr int Planks = 10;
  constexpr float Half = SliderSize.x / 2, High = SliderSize.y;
  Carver c(1);
  Dice dice(1);
  for (int i = 0; i < Planks; ++i) {
    c.Paint(Boards, dice(0.78f, 1));
    // The centres run from -1.395 to 1.395. Taking 0.008 off each half width leaves gaps of 16
    // millimetres between the planks.
    c.Box({((2 * i + 1.0f) / Planks - 1) * Half, High / 2, 0}, {Half / Planks - 0.008f, High / 2, 0.04f});
  }
  c.Paint(Battens);
  for (const float y : {0.25f, High - 0.25f}) c.Box({0, y, 0.05f}, {Half, 0.1f, 0.04f});
  // Each pass adds one beam of the cross, from low on its own side to high on the other, and one
  // wheel. The paint is set anew each time because the pass before ended with the fittings'
  // colour.
  for (const float side : {-1.0f, 1.0f}) {
    c.Paint(Battens);
    c.Beam({side * (Half - 0.15f), 0.3f, 0.05f}, {-side * (Half - 0.15f), High - 0.3f, 0.05f}, 0.04f, 0.08f);
    c.Paint(Fittings);
    c.Rod({side * 1.1f, High, 0}, {side * 1.1f, High, 0.12f}, 0.14f, 0.14f, 8);
  }
  // Still in the fittings' colour, from the last pass of the loop.
  c.Box({Half - 0.25f, 1.35f, 0.1f}, {0.03f, 0.2f, 0.04f});
  return c.shape;
}

// A grille whose bars less than `broken` places from the middle one are broken off.
Shape Grille(int broken) {
  constexpr int Side = 6;
  Carver c(2);
  Dice dice(2);
  for (int i = -Side; i <= Side; ++i) {
    // Thirteen bars, with half a gap left at either edge by the added 0.5. With `broken` at 2 the
    // bars -1, 0 and 1 end at a random height between 1.4 and 3.4; with 0 none do.
    const float x = GrilleSize.x / 2 * i / (Side + 0.5f), foot = std::abs(i) < broken ? dice(1.4f, 3.4f) : 0.3f;
    c.Paint(Battens, dice(0.85f, 1.15f));
    // Only the foot varies, the top stays at the grille's full height: a foot of 0.3 gives a
    // centre of 2.6 and a half height of 2.3, so the bar reaches from 0.3 to 4.9.
    c.Box({x, (foot + GrilleSize.y) / 2, 0}, {0.08f, (GrilleSize.y - foot) / 2, 0.07f});
    c.Paint(Fittings);
    // Whole bars end in a spike that tapers down to the ground.
    if (std::abs(i) >= broken) c.Rod({x, foot, 0}, {x, 0, 0}, 0.11f, 0.01f, 4);
  }
  // Crossbars go missing from below: with 6 broken, rows 0 to 2 are left out and the lowest hangs
  // at 3.35.
  for (int row = broken / 2; row < 5; ++row) c.Box({0, 0.8f + 0.85f * row, 0}, {GrilleSize.x / 2, 0.06f, 0.09f});
  return c.shape;
}

Json Triple(Vec3 v) { return Json::Object({{"x", v.x}, {"y", v.y}, {"z", v.z}}); }

// The table entry of a door. `out` is the position at which it hangs, `slide` the movement that opens it; both are in
// the model's metres, along the server's axes.
Json Door(int id, const sample::Spot& spot, Vec2 size, Vec3 out, Vec3 slide, const std::vector<std::string>& grades) {
  constexpr auto Units = float(sample::UnitsInModelMetre);
  // The spot is already in the server's units, while `out` and `slide` are metres and need the
  // factor. Neither is turned by the spot's facing, so a door that faces another way needs its own
  // values.
  const Vec3 closed = Vec3(spot.at.x, spot.at.y, spot.at.z) + out * Units;
  // A full circle is 65536, so 90 degrees from south become 16384. The same turn serves for closed
  // and open, since these doors only slide.
  const Json turn = Triple({0, (spot.facing - sample::South) * 65536 / 360, 0});
  const Json hinge = Json::Object({{"glide", 1},
                                   {"moveTime", 1.6},
                                   {"grades", Json::List(grades)},
                                   {"closedPosition", Triple(closed)},
                                   {"openPosition", Triple(closed + slide * Units)},
                                   {"closedRotation", turn},
                                   {"openRotation", turn},
                                   {"pivot", Triple({})},
                                   {"scale", Triple(Vec3(1))}});
  // "x", "y" and "z" give the bare spot, the centre and base the place where the door hangs.
  // "angle" stays in degrees, unlike the rotations above.
  return Json::Object({{"id", id},
                       {"x", spot.at.x},
                       {"y", spot.at.y},
                       {"z", spot.at.z},
                       {"centerX", closed.x},
                       {"centerY", closed.y},
                       {"baseZ", closed.z},
                       {"width", size.x * Units},
                       {"depth", 6},
                       {"height", size.y * Units},
                       {"angle", spot.facing - sample::South},
                       {"original", hinge}});
}

void MakeDoors(const std::filesystem::path& folder) {
  // Saves a model and returns its name for the table, which goes without the ".glb" ending.
  const auto model = [&](const std::string& name, const Shape& shape) {
    SaveFile(folder / "Doors" / (name + ".glb"), WriteGlb(cast::RigidScene(name, shape)));
    return "Doors/" + name;
  };
  // Made once and named several times below, so each file is written only once.
  const std::string slider = model("warehouse", Slider()), whole = model("gate", Grille(0)),
                    damaged = model("gate-damaged", Grille(2));
  // Each door lists seven grades. The warehouse door looks the same in all; the gate is whole in
  // three, damaged in three and ruined in the last. The slider moves 2.8 of its 3.1 metres aside,
  // and the gate rises by 2.7 of its 4.9.
  const std::vector<Json> doors{
      Door(sample::places::WarehouseDoorId, sample::places::WarehouseDoor, SliderSize, {0, 0.26f, 0.14f}, {2.8f, 0, 0},
           std::vector(7, slider)),
      Door(sample::places::WestGateId, sample::places::WestGate, GrilleSize, {}, {0, 0, 2.7f},
           {whole, whole, whole, damaged, damaged, damaged, model("gate-ruined", Grille(6))})};
  SaveFile(folder / "WorldDoors.json",
           Json::Object({{"schema", 1}, {"native_schema", 1}, {"doors", Json::List(doors)}}).Text());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeDoors); }
