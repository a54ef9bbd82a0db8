/*
 * Holds the decoder that applies to the current flow. Opening a scope checks and sets it, and an
 * import add-on picks it up through Current when it is created.
 */
#include "import/astc/editor_astc_decode_scope.h"

#include "engine/device/device.h"
#include "engine/engine.h"

namespace orvessa {
namespace {

constinit FlowLocal<std::shared_ptr<IEditorASTCDecoder>> current;

// Runs before the value is set, so a refused decoder never takes effect.
std::shared_ptr<IEditorASTCDecoder> Admitted(std::shared_ptr<IEditorASTCDecoder> decoder) {
  RequireMainThread("Opening a decode scope");
  if (!Engine::Current().device.facts.isEditor) throw InvalidOperationError("CPU preparation decode is Editor-only");
  if (!decoder) throw NullArgumentError("decoder");
  return decoder;
}

}  // namespace

EditorASTCDecodeScope::EditorASTCDecodeScope(std::shared_ptr<IEditorASTCDecoder> decoder)
    : scope(current.With(Admitted(std::move(decoder)))) {}

std::shared_ptr<IEditorASTCDecoder> EditorASTCDecodeScope::Current() { return current.Get(); }

}  // namespace orvessa
