#pragma once

#include <map>
#include <string>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// For developers: what the bodies of the scene cost, and how the picture fares when they are drawn more cheaply. Each
// switch gives how many renderers or materials changed.
class ActorRenderProbe {
 public:
  explicit ActorRenderProbe(Engine& engine) : engine(engine) {}

  std::string Describe() const;
  int Shadows(bool on);
  // How many bones move a vertex; 0 gives each its own number back.
  int Quality(int bones);
  int Hide(bool hide) const;
  // Cheap light, or the importer's shader.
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
