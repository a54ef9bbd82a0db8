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
    Slide,   // along the line that it has found
    HeadOn,  // into that line, or into a corner
  };

  // What the server has said of the player last.
  struct Report {
    int routeRevision;
    Plan position, destination;
    bool moving;
    Plan body;  // where the client has him
  };

  // For each command, in this order. A pause of half a second makes it forget the wall.
  void Observe(double now, const Report& report);
  Plan Steer(Plan wish, double now);
  void Sent(Plan heading, double length, double now);
  void Reset() { Forget(lastSteer.value_or(-1)); }

  // From 0.4 to 1: how much of the usual look-ahead the server has been granting.
  double LeadScale() const { return leadScale; }
  Mode CurrentMode() const { return mode; }
  int Stops() const { return stops; }
  std::string State() const;
  std::function<void(const std::string&)> Trace;  // if set, it gets a line for each verdict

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
  std::optional<Plan> probePoint;  // where the first probe ended; then the other side is tried
  Plan tangent{}, normal{};        // the normal points away from the wall
  bool forced = false;             // a probe got through: even a wish straight into the wall slides
  double bias = 0;                 // degrees away from the wall
  std::optional<Plan> corner;      // the wish with which sliding gave up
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
