/*
 * Keeps the recent history that reports quote: events, log lines and distinct problems. OnLog
 * first checks each line for a problem, then adds it to the log or counts it as a repeat. The
 * public methods lock `gate`, while Observe and RepeatLine expect it to be locked already and must
 * not call a public method. Additions set `dirty`, by which the owner can skip saving an unchanged
 * log.
 */
#include "diagnostics/reports/report_journal.h"

#include <algorithm>

#include "measure/crash_reports.h"
#include "runtime/format.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int EventChars = 200, SampleChars = 500, SignatureChars = 100;

// Words that make a warning count as a problem.
constexpr std::string_view FailureWords[] = {
    "fail",      "unavailable", "missing", "invalid", "corrupt",  "timeout", "time out",   "timedout", "timed out",
    "exception", "denied",      "refused", "reset",   "overflow", "budget",  "не удалось", "ошибк",  // untranslated
};

char LetterOf(LogLevel level) { return "IWEX"[int(level)]; }

bool IsProblem(const LogLine& line) {
  // Calls of CrashReports result in a report of their own.
  if (line.level == LogLevel::Info || line.message.empty() || line.message.starts_with(CrashReports::LogMark))
    return false;
  if (line.level != LogLevel::Warning) return true;
  // The words are found anywhere in the text, so "fail" also covers "Failed" and "failure". New
  // entries must be in lower case to match.
  const std::string lower = ToLower(line.message);
  return std::ranges::any_of(FailureWords, [&](std::string_view word) { return lower.find(word) != lower.npos; });
}

// Removes the numbers: messages that differ only in these are the same problem.
std::string SignatureOf(std::string_view message) {
  std::string signature;
  bool inNumber = false;
  for (const char c : message) {
    // The exchange returns whether the previous character was a digit and stores whether this one
    // is; the right side then reads the new value. In "slot 12", '1' gives '#' and '2' gives
    // nothing, so the result is "slot #".
    const bool continues = std::exchange(inNumber, c >= '0' && c <= '9') && inNumber;
    if (!continues) signature += inNumber ? '#' : c == '\n' ? ' ' : c;
  }
  return std::string(Cut16(signature, SignatureChars));
}

std::string Shortened(std::string_view text, int limit) {
  const std::string_view kept = Cut16(text, limit);
  return Concat(kept, kept.size() < text.size() ? "…" : "");
}

// Drops one line per added line, which is enough because a ring grows only here. The limit must be
// above 0, or pop_front would run on an empty ring.
void Push(std::deque<std::string>& ring, std::size_t limit, std::string line) {
  if (ring.size() == limit) ring.pop_front();
  ring.push_back(std::move(line));
}

std::string Joined(const std::deque<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text.append(text.empty() ? "" : "\n").append(line);
  return text;
}

}  // namespace

void ReportJournal::Event(std::string_view text) {
  std::string line = Concat(FormatTime(clock.Utc(), "HH:mm:ss"), ' ', Cut16(text, EventChars));
  const std::lock_guard lock(gate);
  Push(events, EventLimit, std::move(line));
  dirty = true;
}

bool ReportJournal::OnLog(const LogLine& line) {
  const std::lock_guard lock(gate);
  dirty = true;
  // Comes before the check for repeats, so that a repeated problem still raises its count.
  Observe(line);
  // Without the check for an empty log, an empty Info line at the very start would equal the
  // initial values and pass for a repeat.
  if (!log.empty() && line.level == lastLogLevel && line.message == lastLogMessage) {
    ++repeatedLog;
    return false;
  }
  // Lines A, A, A, B are kept as A, a note with ×2, and B.
  if (repeatedLog > 0) Push(log, LogLines, RepeatLine());
  repeatedLog = 0;
  lastLogLevel = line.level;
  lastLogMessage = line.message;
  Push(log, LogLines,
       Concat(FormatTime(clock.Utc(), "HH:mm:ss.fff"), ' ', LetterOf(line.level), ' ',
              Shortened(line.message, LineChars), line.stack.empty() ? "" : "\n    ",
              Shortened(line.stack, StackChars)));
  return true;
}

void ReportJournal::Observe(const LogLine& line) {
  if (!IsProblem(line)) return;
  const std::string signature = SignatureOf(line.message);
  Issue* issue = issues.Find(signature);
  if (!issue) {
    // Once 300 problems are known, new ones are ignored, while known ones are still counted.
    if (issues.size() == IssueLimit) return;
    issue = &issues.Set(
        signature,
        {.sample = std::string(Cut16(line.message, SampleChars)), .first = clock.Utc(), .level = LetterOf(line.level)});
  }
  ++issue->count;
  issue->last = clock.Utc();
}

std::vector<std::string> ReportJournal::FlushIssues() {
  const std::lock_guard lock(gate);
  std::vector<std::string> lines;
  for (auto& [signature, issue] : issues) {
    // The count is the one at this moment; later occurrences raise it in IssuesText but return no
    // further line.
    if (!std::exchange(issue.reported, true))
      lines.push_back(Concat('[', issue.level, "] ×", issue.count, ' ', issue.sample));
  }
  return lines;
}

bool ReportJournal::TakeDirty() {
  const std::lock_guard lock(gate);
  return std::exchange(dirty, false);
}

std::string ReportJournal::RepeatLine() const { return Concat("    (previous line repeated ×", repeatedLog, ')'); }

std::string ReportJournal::EventsText() const {
  const std::lock_guard lock(gate);
  return Joined(events);
}

std::string ReportJournal::LogText() const {
  const std::lock_guard lock(gate);
  // Adds the note for repeats still being counted, without storing it in the ring.
  return Joined(log) + (repeatedLog > 0 ? '\n' + RepeatLine() : "");
}

std::string ReportJournal::IssuesText() const {
  const std::lock_guard lock(gate);
  // The pointers lead into the map and are valid only while the lock is held. Problems with equal
  // counts keep the map's order.
  std::vector<const Issue*> sorted;
  for (const auto& [signature, issue] : issues) sorted.push_back(&issue);
  std::ranges::stable_sort(sorted, std::greater(), &Issue::count);
  std::string text;
  for (const Issue* issue : sorted) {
    text += Concat('[', issue->level, "] ×", issue->count, ' ', FormatTime(issue->first, "HH:mm:ss"), "–",
                   FormatTime(issue->last, "HH:mm:ss"), ' ', issue->sample, '\n');
  }
  return text;
}

}  // namespace orvessa
