/*
 * Simulates what a colour-blind viewer sees, takes the part of each colour that is lost to him,
 * and adds that part to other channels.
 */
#include "world/picture/color_vision_correction.h"

namespace orvessa {
namespace {

// glm builds a matrix from columns; transposing lets the tables be written row by row.
Mat3 Rows(Vec3 red, Vec3 green, Vec3 blue) { return glm::transpose(Mat3(red, green, blue)); }

// Colours as the viewer sees them, after Machado, Oliveira and Fernandes (2009) at full severity.
Mat3 Simulation(ColorVision vision) {
  switch (vision) {
    case ColorVision::Normal: break;
    case ColorVision::Protanopia:
      return Rows({0.152286, 1.052583, -0.204868}, {0.114503, 0.786281, 0.099216}, {-0.003882, -0.048116, 1.051998});
    case ColorVision::Deuteranopia:
      return Rows({0.367322, 0.860646, -0.227968}, {0.280085, 0.672501, 0.047413}, {-0.011820, 0.042940, 0.968881});
    case ColorVision::Tritanopia:
      return Rows({1.255528, -0.076749, -0.178779}, {-0.078411, 0.930809, 0.147602}, {0.004733, 0.691367, 0.303900});
  }
  return Mat3(1);
}

}  // namespace

Mat3 ColorVisionCorrection(ColorVision vision) {
  // Seven tenths of the error in blue go to red and green, or else those in red to green and blue.
  const Mat3 shift = vision == ColorVision::Tritanopia ? Rows({1, 0, 0.7}, {0, 1, 0.7}, {0, 0, 0})
                                                       : Rows({0, 0, 0}, {0.7, 1, 0}, {0.7, 0, 1});
  return Mat3(1) + shift * (Mat3(1) - Simulation(vision));
}

}  // namespace orvessa
