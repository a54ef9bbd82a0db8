/*
 * Rejects a manifest with a wrong schema, absent lists or sizes over the limits, before the bank
 * builds entries from it.
 */
#include "actors/animation/skill_clip_manifest.h"

#include "content/trust/sha256_digest.h"
#include "runtime/text.h"

namespace orvessa {

void SkillClipManifest::Validate() const {
  if (schemaVersion != 1 || !IsHash(version) || !bodies || std::ssize(*bodies) > MaximumBodies)
    throw DataError("Invalid skill clip manifest");
  std::size_t total = 0;
  for (const SkillClipBody& body : *bodies) {
    // The total runs across bodies, so the limit holds for the whole manifest and is checked
    // before a body's clips are walked.
    if (body.body.empty() || !body.clips || (total += body.clips->size()) > MaximumClips)
      throw DataError("Invalid skill clip body");
    for (const SkillClipEntry& clip : *body.clips) {
      if (clip.name.empty() || Length16(clip.name) > LongestName) throw DataError("Invalid skill clip name");
      ValidateBlob(clip.blob);
      if (clip.blob.bytes > MaximumClipBytes) throw DataError("Skill clip exceeds limit");
    }
  }
}

}  // namespace orvessa
