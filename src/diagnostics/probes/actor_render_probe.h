#pragma once

#include <map>
#include <string>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// Shows developers the cost of the bodies in the scene, and how the picture looks when they are drawn more cheaply.
// Each switch returns the number of changed renderers or materials.
class ActorRenderProbe {
 public:
  explicit ActorRenderProbe(Engine& engine) : engine(engine) {}

  std::string Describe() const;
  int Shadows(bool on);
  // Sets how many bones may move a vertex; 0 restores the original number of each body.
  int Quality(int bones);
  int Hide(bool hide) const;
  // Switches between simple lighting and the importer's shader.
  int Lit(bool on) const;

 private:
  struct OrderById {
    bool operator()(const Ref<SkinnedRenderer>& a, const Ref<SkinnedRenderer>& b) const { return a.Id() < b.Id(); }
  };

  std::vector<SkinnedRenderer*> Skins() const;

  Engine& engine;
  std::vector<Ref<SkinnedRenderer>> shadowsOff;
  std::map<Ref<SkinnedRenderer>, int, OrderById> qualityBefore;
};

}  // namespace orvessa
