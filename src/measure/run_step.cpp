/*
 * Turns a caught exception into one log line and one problem report.
 */
#include "measure/run_step.h"

#include "measure/crash_reports.h"
#include "runtime/cancel.h"

namespace orvessa {

void ReportFailedStep(StepArea area, std::string_view name, const std::exception_ptr& failure) {
  const std::exception* error = ErrorAs<std::exception>(failure);
  if (!error || ErrorAs<CancelledError>(failure)) return;
  // The title carries ErrorName instead of the full description, so failures that differ only in
  // their details count as the same one.
  const std::string title = Concat(name, ": ", ErrorName(*error));
  if (CrashReports::IsKnown(area.kind, title)) return;
  const std::string details = DescribeError(*error);
  LogError(area.tag, ' ', name, " failed: ", details);
  CrashReports::Report(area.kind, title, details);
}

}  // namespace orvessa
