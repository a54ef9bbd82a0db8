/*
 * Keeps the instances of a template packed in one array, with the index in each handle kept in
 * step, and cross-fades an instance between clips.
 */
#include "actors/crowd/crowd_template.h"

namespace orvessa {

void CrowdInstance::Play(Ref<Clip> clip, const CrowdClip& rows, float time, double now) {
  if (source.WasSet() && source != clip) {
    // The w of frameA holds the fade and not part of the pose, so it is cleared in the copy.
    frameB = Vec4(Vec3(frameA), 0);
    fadeStart = now;
  }
  source = clip;
  if (fadeStart && now - *fadeStart >= FadeSeconds) fadeStart.reset();
  // The weight of the old pose falls from 1 to 0: after 0.05 of the 0.15 seconds it is 0.67.
  frameA = Vec4(rows.Frame(time), fadeStart ? float(1 - (now - *fadeStart) / FadeSeconds) : 0);
}

CrowdInstances::~CrowdInstances() {
  while (!all.empty()) Remove(*all.back().handle);
}

void CrowdInstances::Add(CrowdHandle& handle) {
  if (handle.Registered()) handle.crowd->instances.Remove(handle);
  handle.crowd = &owner;
  handle.index = int(all.size());
  all.push_back({.handle = &handle});
}

void CrowdInstances::Remove(CrowdHandle& handle) {
  if (handle.crowd != &owner) return;
  // If the last instance itself is removed, it is copied onto itself, and its index is reset
  // below.
  all[handle.index] = all.back();
  all.back().handle->index = handle.index;
  all.pop_back();
  handle.crowd = nullptr;
  handle.index = -1;
}

}  // namespace orvessa
