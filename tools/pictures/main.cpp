// make_pictures FOLDER: paints the built-in pictures into the folder of resources.
#include "modelling/output.h"
#include "pictures/deck.h"
#include "pictures/harbour.h"
#include "pictures/name.h"

namespace modelling {
namespace {

void MakePictures(const std::filesystem::path& resources) {
  SaveFile(resources / "MobileInterface/name.png", PaintName().Png());
  // The file takes its name from the cutout, so names must differ, or a later picture replaces an
  // earlier one.
  const auto save = [&](const parallax::Cutout& cutout, const Picture& picture) {
    SaveFile(resources / parallax::Folder / (std::string(cutout.name) + ".png"), picture.Png());
  };
  save(parallax::Sky, PaintHarbour());
  save(parallax::Mist, PaintMist());
  save(parallax::Ship, PaintDeck());
  // The cutout is passed twice: once for the file name, once for the part of the stage to paint.
  save(parallax::RigLeft, PaintShrouds(parallax::RigLeft, -1));
  save(parallax::RigRight, PaintShrouds(parallax::RigRight, 1));
  save(parallax::FrameTop, PaintFrame(true));
  save(parallax::FrameBottom, PaintFrame(false));
  // PaintGull has flights for six gulls, so Birds must not hold more.
  for (size_t i = 0; i < parallax::Birds.size(); ++i) save(parallax::Birds[i], PaintGull(i));
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakePictures); }
