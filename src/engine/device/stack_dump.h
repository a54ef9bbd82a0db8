#pragma once

namespace engine {

class StackDump {
 public:
  virtual ~StackDump() = default;

  /// Has the system write the stacks of all threads to its traces; the process goes on. Any thread.
  virtual void Request() = 0;
};

}  // namespace engine
