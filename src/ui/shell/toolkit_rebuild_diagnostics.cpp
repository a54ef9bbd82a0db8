/*
 * Turns differences between two key rows into text for the rebuild reason and the log. NoteChange
 * collects notes from owners of separate keys, and Reason appends and empties them, so notes must
 * come before the Reason that is to show them. The two logging methods are static and leave the
 * notes alone.
 */
#include "ui/shell/toolkit_rebuild_diagnostics.h"

#include <algorithm>
#include <vector>

#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Change = ToolkitRebuildDiagnostics::Change;

constexpr std::string_view Tag = "OVHudRebuild";
constexpr std::size_t LongestNote = 160;

// Compares only the length that both rows share. With names {stage}, before {1, 5} and after {1,
// 7}, it yields "#1", or " #1=5->7" with values; the leading space lets callers join those with
// nothing between.
std::vector<std::string> Differences(const Change& change, bool withValues) {
  std::vector<std::string> all;
  for (std::size_t i = 0; i < std::min(change.before.size(), change.after.size()); ++i) {
    if (change.before[i] == change.after[i]) continue;
    const std::string name = i < change.names.size() ? std::string(change.names[i]) : Concat('#', i);
    all.push_back(withValues ? Concat(' ', name, '=', change.before[i], "->", change.after[i]) : name);
  }
  return all;
}

}  // namespace

void ToolkitRebuildDiagnostics::NoteChange(std::string_view owner, const Change& change) {
  // Tested before appending, so the last note is kept whole and may pass the limit; later ones are
  // dropped until Reason empties the text.
  if (pendingDetail.size() > LongestNote) return;
  pendingDetail += Concat(pendingDetail.empty() ? "" : " ", owner, '(', Join(Differences(change, false), ","), ')');
}

std::string ToolkitRebuildDiagnostics::Reason(const Change& change, bool ownersChanged, bool languageChanged,
                                              bool dirty) {
  std::vector<std::string> reasons = Differences(change, false);
  if (ownersChanged) reasons.push_back("owners");
  if (languageChanged) reasons.push_back("language");
  if (dirty) reasons.push_back("dirty");
  std::string text = Join(reasons, ", ");
  if (!pendingDetail.empty()) text += " · " + std::exchange(pendingDetail, {});
  return text.empty() ? "unknown" : text;
}

void ToolkitRebuildDiagnostics::KeyChanged(std::string_view owner, const Change& change, std::string_view detail) {
  LogInfo(Tag, " key=", owner, " frame=", MainThread::Frame(), Join(Differences(change, true), ""),
          detail.empty() ? "" : " | ", detail);
}

void ToolkitRebuildDiagnostics::Rebuild(const Change& change, bool ownersChanged, bool languageChanged,
                                        std::string_view dirtySource) {
  LogInfo(Tag, " REBUILD frame=", MainThread::Frame(), Join(Differences(change, true), ""),
          ownersChanged ? " owners" : "", languageChanged ? " language" : "", dirtySource.empty() ? "" : " dirty<-",
          dirtySource);
}

}  // namespace orvessa
