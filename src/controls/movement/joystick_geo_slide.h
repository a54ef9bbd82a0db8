#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Learns from the server's answers alone where a wall is, and bends the stick's heading so that the player slides along
// it. Points and headings are the engine's x and z.
class JoystickGeoSlide {
 public:
  using Plan = glm::dvec2;
  enum class Mode {
    Idle,
    Probe,   // a heading was refused: it tries 40 degrees to one side, then to the other
    Slide,   // moves along the wall
    HeadOn,  // moves into the wall, or into a corner
  };

  // The last state of the player that the server has sent.
  struct Report {
    int routeRevision;
    Plan position, destination;
    bool moving;
    Plan body;             // position on the client
    double roundTrip = 0;  // in seconds
  };

  // Call Observe, Steer and Sent for each command, in this order. After a pause of half a second the wall is forgotten.
  void Observe(double now, const Report& report);
  Plan Steer(Plan wish, double now);
  void Sent(Plan heading, double length, double now);
  void Reset() { Forget(lastSteer.value_or(-1)); }

  // Returns the share of the usual look-ahead that the server has been granting, from 0.4 to 1.
  double LeadScale() const { return leadScale; }
  Mode CurrentMode() const { return mode; }
  int Stops() const { return stops; }
  std::string State() const;
  std::function<void(const std::string&)> trace;  // if set, it gets a line for each verdict

 private:
  enum class Kind { Normal, Probe, Relax, Stall };
  struct Request {
    Plan heading;
    double length, time;
    Kind kind;
    int generation;
  };
  struct Mark {
    Plan point;
    double since;
  };

  bool WatchStall(double now, const Report& report);
  void Verdict(bool open, Plan point, const Request& request, double now);
  void IdleRefused(Plan point, const Request& request, double now);
  void ProbeFailed(Plan point, double now);
  void SlideRefused(Plan point, const Request& request, double now);
  void SetLine(Plan along, Plan refused);
  void EnterSliding(Plan along, Plan point, double now);
  void NewPlan(double now);
  void Forget(double now);

  Mode mode = Mode::Idle;
  Plan first{}, firstPoint{};      // the heading that was refused, and where
  std::optional<Plan> probePoint;  // where the first probe was refused; while set, the other side is tried
  Plan tangent{}, normal{};        // the normal points away from the wall
  bool forced = false;             // a probe got through: even a wish straight into the wall slides
  double bias = 0;                 // degrees away from the wall
  std::optional<Plan> corner;      // direction of the stick in which sliding was given up
  Plan lastPoint{}, lastWish{};
  std::optional<double> lastSteer;
  double relaxSent = 0, leadScale = 1;

  Kind nextKind = Kind::Normal;
  std::vector<Request> sent;  // the oldest first
  int generation = 0, stops = 0;
  double generationSince = 0;
  std::optional<int> knownRevision;
  std::optional<Mark> stall, candidate;
};

}  // namespace orvessa
