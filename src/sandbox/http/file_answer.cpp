/*
 * Turns a request for a path below a folder into a complete answer in memory: status, headers and
 * the bytes of the file from the wanted offset on. To checks the path, opens the file and gets the
 * offset from OffsetOf; Send then writes the result to the exchange.
 */
#include "sandbox/http/file_answer.h"

#include <algorithm>

#include "runtime/file.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

using namespace runtime;

bool StaysInside(const FilePath& path) { return path.is_relative() && std::ranges::count(path, FilePath("..")) == 0; }

// Returns the offset at which the answer begins. Supports only open ranges, and only for the same version of the file.
std::int64_t OffsetOf(const HttpHeaders& request, const std::string& tag) {
  const std::string range = request.Find("Range").value_or("");
  // The offset of bytes=500- is 500. Ranges with an end, such as bytes=0-99, and suffixes, such as
  // bytes=-500, give 0 and so the whole file.
  if (!range.starts_with("bytes=") || !range.ends_with("-") || request.Find("If-Range").value_or(tag) != tag) return 0;
  return ParseDigits<std::int64_t>(range.substr(6, range.size() - 7)).value_or(0);
}

}  // namespace

FileAnswer FileAnswer::To(const ReceivedRequest& request, const FilePath& tree, std::string_view relative) {
  const auto found = StaysInside(relative) ? InfoOf(tree / relative) : std::nullopt;
  if (!found || found->folder) return {404, {{"Content-Length", "0"}}};

  File file(found->path, File::Mode::Read);
  // Size and tag come from the opened file, since it may have changed after the look-up by path.
  const FileInfo info = file.Info();
  const std::string tag = Concat("\"", info.size, "-", info.changed, "\"");
  const std::int64_t offset = OffsetOf(request.headers, tag);
  if (offset > 0 && offset >= info.size) return {416, {{"Content-Length", "0"}}};
  // For offset 400 of 1000 bytes the status is 206, the length 600 and the range bytes
  // 400-999/1000.
  FileAnswer answer{offset > 0 ? 206 : 200, {{"Content-Length", Concat(info.size - offset)}, {"ETag", tag}}};
  if (offset > 0) answer.headers.Add("Content-Range", Concat("bytes ", offset, "-", info.size - 1, "/", info.size));
  answer.body.resize(info.size - offset);
  file.Seek(offset);
  file.ReadExactly(answer.body);
  return answer;
}

void FileAnswer::Send(HttpExchange& exchange) const {
  exchange.SendHead(status, headers);
  if (!body.empty() && exchange.Request().method != "HEAD") exchange.Send(body);
}

}  // namespace orvessa
