/*
 * Keeps a ring of GPU queries, with the figures of each timed frame waiting in the slot of its
 * query. Each frame calls Begin if it is to be timed, then End, then Exchange; an untimed frame is
 * returned at once and drops those still waiting.
 */
#include "engine/render/frame/frame_timer.h"

#include "engine/render/gpu/gl.h"

namespace engine {

FrameTimer::~FrameTimer() {
  if (queries[0]) glDeleteQueries(queries.size(), queries.data());
}

void FrameTimer::Begin() {
  if (!queries[0]) glGenQueries(queries.size(), queries.data());
  if (count == MostWaiting) {  // the GPU is far behind: the oldest frame is never reported
    first = (first + 1) % MostWaiting;
    --count;
  }
  glBeginQuery(GL_TIME_ELAPSED_EXT, queries[(first + count) % MostWaiting]);
  timed = true;
}

void FrameTimer::End() {
  if (timed) glEndQuery(GL_TIME_ELAPSED_EXT);
}

std::optional<FrameFigures> FrameTimer::Exchange(const FrameFigures& ended) {
  if (!std::exchange(timed, false)) {
    count = 0;
    return ended;
  }
  // `count` has not changed since Begin, so this is the slot of the query just ended.
  waiting[(first + count++) % MostWaiting] = ended;
  GLint disturbed = GL_FALSE;
  glGetIntegerv(GL_GPU_DISJOINT_EXT, &disturbed);
  std::optional<FrameFigures> complete;
  for (; count > 0; first = (first + 1) % MostWaiting, --count) {
    GLuint available = GL_FALSE, nanoseconds = 0;
    glGetQueryObjectuiv(queries[first], GL_QUERY_RESULT_AVAILABLE, &available);
    // Asking for an unfinished result would make the CPU wait.
    if (!available) break;
    glGetQueryObjectuiv(queries[first], GL_QUERY_RESULT, &nanoseconds);
    complete = waiting[first];
    complete->gpuMs = disturbed ? 0 : nanoseconds / 1e6;
  }
  return complete;
}

}  // namespace engine
