/*
 * Sends the requests for content and checks them in both directions. Send tests a request against
 * the origin, the path rules and the range rules, then starts a Transfer. That object sends it,
 * checks the head of the answer and stays on as the body of the response, so the caller's reads
 * run through its byte counts and its deadline. Errors of the network beneath are sorted into a
 * few types: timeouts and network failures go to NetworkFailureReport before they are thrown,
 * while a cancellation or a broken rule is thrown without a record.
 */
#include "content/transfer/asset_http_transport.h"

#include <limits>

#include "content/split.h"
#include "content/transfer/asset_headers.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/transfer/network_failure_report.h"
#include "content/transfer/transfer_retry.h"
#include "content/trust/release_names.h"
#include "measure/load_profiler.h"
#include "runtime/buffers.h"
#include "runtime/demand.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

using Stage = NetworkFailureReport::Stage;
constexpr std::size_t MaxPathLength = 4096;
constexpr std::string_view PathCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-._/";
constexpr const char* MalformedHeader = "Malformed asset HTTPS header";
constexpr const char* NoncanonicalPath = "Non-canonical asset path";

// `path` has no leading slash. Dot segments must be checked before a URI is made from it, because that resolves them.
void CheckPath(std::string_view path) {
  // The allowed set has no percent sign, backslash or colon, so escaped or absolute forms do not
  // pass. One trailing slash is taken off before the segments are checked, since the path of a
  // folder ends with one.
  Demand(path.size() <= MaxPathLength && path.find_first_not_of(PathCharacters) == path.npos &&
             (path.empty() || HasPlainSegments(path.ends_with('/') ? path.substr(0, path.size() - 1) : path)),
         NoncanonicalPath);
}

// The content of an archive is hashed as a whole before it is used, so it may be resumed without a validator.
void CheckRange(const HttpHeaders& headers, bool archive) {
  constexpr const char* invalid = "Invalid asset range validator";
  constexpr std::string_view unit = "bytes=";
  const auto ranges = headers.FindAll("Range"), validators = headers.FindAll("If-Range");
  if (ranges.empty() && validators.empty()) return;
  Demand(ranges.size() == 1 && validators.size() <= 1 && ranges[0].starts_with(unit) &&
             ranges[0].find(',') == std::string::npos,
         invalid);
  // A well-formed tag has to be strong in either mode, so "*" and W/"x" are refused. A validator
  // that is missing or is no tag, such as a date, passes only for archives.
  Demand(!validators.empty() && IsEntityTag(validators[0]) ? IsStrongEntityTag(validators[0]) : archive, invalid);
  const auto ends = SplitExactly<2>(std::string_view(ranges[0]).substr(unit.size()), '-');
  // "bytes=100-" passes, while "bytes=0-" and "bytes=100-199" do not. RequestFor sends no Range at
  // all for offset 0.
  Demand(ends && ParseDigits<std::int64_t>((*ends)[0]) > 0 && (*ends)[1].empty(),
         "Only open-ended asset resume ranges are supported");
}

HttpResponse CheckedHead(const HttpResponse& answer, std::int64_t maximumBytes) {
  const int family = answer.status / 100;
  HttpResponse response{.status = answer.status};
  if (family == 4 || family == 5) return response;  // regardless of the error page's format
  // Redirects end up here, because a 3xx answer is neither an error to hand back nor content.
  if (family != 2) throw AssetHttpStatusError(answer.status);
  const auto take = [&](const char* name) {
    const auto values = answer.headers.FindAll(name);
    if (values.empty()) return std::optional<std::string>();
    Demand(values.size() == 1 && values[0].size() <= MaxHeaderLength &&
               values[0].find_first_of("\r\n") == std::string::npos,
           "Ambiguous native HTTPS header");
    response.headers.Add(name, values[0]);
    return std::optional(values[0]);
  };
  if (const auto length = take("Content-Length")) {
    response.length = ParseDigits<std::int64_t>(*length);
    // Without the first test a length that is no number would pass, because an empty optional
    // compares less than any value.
    Demand(response.length && response.length <= maximumBytes, "Native HTTPS body length exceeds limit");
  }
  if (const auto range = take("Content-Range")) Demand(ContentRange::Parse(*range).has_value(), MalformedHeader);
  Demand(!answer.headers.Has("Content-Encoding"), "Encoded asset response is forbidden");
  if (const auto tag = take("ETag")) Demand(IsEntityTag(*tag), MalformedHeader);
  return response;
}

}  // namespace

// One request from its start to the end of its body. The caller reads the body through it.
class AssetHttpTransport::Transfer final : public Reader, public WorkerTasks {
 public:
  Transfer(const AssetHttpTransport& owner, std::string path, const CancelToken& token)
      : report{owner.origin, owner.network, std::move(path)},
        timeoutMs(RoundTo<std::int64_t>(owner.timeout * 1000)),
        maximumBytes(owner.mode == Mode::Archives ? MaximumArchiveBytes : MaximumBodyBytes),
        ownerLifetime(owner.lifetime.Token()),
        caller(token),
        deadline(caller, ownerLifetime) {
    // Runs from construction, so slow headers leave less time for the body: with 120 seconds and
    // headers after 20, 100 remain.
    deadline.CancelAfter(owner.timeout);
  }

  ~Transfer() override {
    // The status is 0 until an answer has arrived. FailRequest profiles the timeouts and network
    // failures that come before one, so they are not written again here.
    if (status != 0 && LoadProfiler::Active()) Profile(received, Concat("ttfb=", headersMs, " status=", status));
  }

  Task<HttpResponse> Start(HttpRequest request) {
    request.timeout = std::numeric_limits<double>::infinity();  // the deadline replaces it
    const std::string address = request.uri.Text();
    try {
      deadline.Token().ThrowIfCancelled();
      const HttpResponse answer = co_await report.network->Send(std::move(request), deadline.Token());
      deadline.Token().ThrowIfCancelled();
      headersMs = ElapsedMs();
      status = answer.status;
      if (status / 100 != 2) LogWarning("[AssetDownload] ", address, " was answered with status ", status);
      HttpResponse response = CheckedHead(answer, maximumBytes);
      declared = response.length;
      body = answer.body;
      // The caller holds the transfer as the body, which keeps the deadline and the counts alive
      // until the body is released. shared_from_this needs the shared pointer that Send creates.
      response.body = std::static_pointer_cast<Transfer>(shared_from_this());
      co_return response;
    } catch (const Error& error) {
      FailRequest(error);
    }
  }

  Task<std::size_t> Read(std::span<Byte> into, CancelToken token) override {
    // An empty buffer must not reach the body: its count of 0 would look like the end to Count.
    // After the real end the body is not read again, so a success is counted once.
    if (ended || into.empty()) co_return 0;
    try {
      token.ThrowIfCancelled();
      deadline.Token().ThrowIfCancelled();
      const std::size_t count = co_await body->Read(into, token);
      Count(count);
      co_return count;
    } catch (const Error& error) {
      body->Close();
      FailRead(error, token);
    }
  }

  void Close() override { body->Close(); }

 private:
  void Count(std::size_t count) {
    // With a declared length of 100, pieces of 60 and 40 followed by 0 end the body. 60 and 50
    // fail at 110, and 60 followed by 0 is an early end, which FailRead records as "truncated
    // 60/100 bytes".
    received += static_cast<std::int64_t>(count);
    Demand(received <= maximumBytes, "Native HTTPS body exceeds limit");
    Demand(!declared || received <= *declared, "Asset HTTPS response exceeds Content-Length");
    if (count > 0) return;
    if (declared && received != *declared) throw EndOfStreamError("The body is shorter than its Content-Length");
    ended = true;
    NetworkFailureReport::Success();
  }

  // FailRequest and FailRead must be called while `error` is being handled.
  [[noreturn]] void FailRequest(const Error& error) {
    // The deadline is linked to the caller and to the transport's lifetime, so it is cancelled in
    // all three cases, whatever type the network threw. The two tokens then tell a cancellation
    // from a timeout.
    if (deadline.Token().IsCancelled()) {
      Profile(-1, "timeout");
      if (caller.IsCancelled() || ownerLifetime.IsCancelled())
        throw CancelledError(caller, "Asset HTTPS request cancelled");
      throw IoError(Concat("Asset HTTPS request timed out after ", timeoutMs, " ms"), RecordTimeout(Stage::Request));
    }
    if (dynamic_cast<const FormatError*>(&error)) throw DataError(MalformedHeader, std::current_exception());
    if (dynamic_cast<const DataError*>(&error) || dynamic_cast<const AssetHttpStatusError*>(&error)) throw;
    const std::string reason = NetworkFailureReport::FailureReason(error);
    Profile(-1, "failed " + reason);
    Record(Stage::Request, error);
    throw HttpError("Android HTTPS request failed (" + reason + ")", std::current_exception());
  }

  [[noreturn]] void FailRead(const Error& error, const CancelToken& token) {
    // The token of this read can differ from the one given to Send. Cancellation is tested before
    // the deadline, because the caller and the lifetime cancel that as well.
    if (token.IsCancelled() || caller.IsCancelled() || ownerLifetime.IsCancelled()) {
      throw CancelledError(token.IsCancelled() ? token : caller, "Asset HTTPS read cancelled");
    }
    if (deadline.Token().IsCancelled()) throw IoError("Asset HTTPS read timed out", RecordTimeout(Stage::Read));
    if (dynamic_cast<const DataError*>(&error) || dynamic_cast<const DisposedError*>(&error)) throw;
    if (dynamic_cast<const EndOfStreamError*>(&error)) {
      Record(Stage::Read, IoError(Concat("truncated ", received, "/", declared ? Concat(*declared) : "?", " bytes")));
      throw IoError("Truncated asset HTTPS response");
    }
    Record(Stage::Read, error);
    throw IoError("Android HTTPS read failed (" + NetworkFailureReport::FailureReason(error) + ")",
                  std::current_exception());
  }

  std::exception_ptr RecordTimeout(Stage stage) {
    // The report gets the limit in milliseconds, so 120 seconds read as "timeout 120000ms". The
    // returned error becomes the cause inside the IoError.
    Record(stage, TimeoutError(Concat("timeout ", timeoutMs, "ms")));
    return std::make_exception_ptr(TimeoutError("timeout"));
  }

  void Record(Stage stage, const Error& error) {
    report.stage = stage;
    report.elapsedMs = ElapsedMs();
    NetworkFailureReport::Record(report, error);
  }

  void Profile(std::int64_t bytes, const std::string& detail) const {
    LoadProfiler::SpanSince("http", report.path, started, bytes, -1, detail);
  }

  std::int64_t ElapsedMs() const { return RoundTo<std::int64_t>(LoadProfiler::Ms(started, LoadProfiler::Timestamp())); }

  NetworkFailureReport::FailedTransfer report;
  const std::int64_t timeoutMs, maximumBytes;
  const std::int64_t started = LoadProfiler::Timestamp();
  const CancelToken ownerLifetime, caller;
  CancelSource deadline;
  std::shared_ptr<Reader> body;
  std::optional<std::int64_t> declared;
  std::int64_t received = 0, headersMs = 0;
  int status = 0;
  bool ended = false;
};

AssetHttpTransport::AssetHttpTransport(Uri configuredOrigin, double timeout, Mode mode,
                                       std::shared_ptr<HttpTransport> givenNetwork)
    : origin(std::move(configuredOrigin)), timeout(timeout), mode(mode), network(std::move(givenNetwork)) {
  // Since the path of a content directory ends with a slash, the prefix test in CheckRequest stops
  // at a folder boundary: /files/a is below /files/, but /files2/a is not.
  if (!AssetTransportPolicy::IsContentDirectory(origin))
    throw ArgumentError("Configured HTTPS directory origin required");
  CheckPath(std::string_view(origin.Path()).substr(1));
  // Written as a negated range so that NaN is refused too.
  if (!(timeout >= ShortestTimeout && timeout <= LongestTimeout))
    throw RangeError("Invalid transfer timeout", "timeout");
  if (network) return;
  HttpOptions options;
  if (origin.Scheme() == "http") options.plainOrigins.push_back(origin.Origin());
  network = MakeHttpTransport(std::move(options));
}

Task<HttpResponse> AssetHttpTransport::Send(HttpRequest request, CancelToken token) {
  if (lifetime.Token().IsCancelled()) throw DisposedError("AssetHttpTransport");
  CheckRequest(request);
  const auto transfer = std::make_shared<Transfer>(*this, request.uri.Path(), token);
  co_return co_await transfer->Start(std::move(request));
}

HttpRequest AssetHttpTransport::RequestFor(std::string_view relative, std::int64_t offset,
                                           std::string_view entityTag) const {
  CheckPath(relative);
  HttpRequest request{.uri = origin.Resolve(relative).value(), .headers = {{"Accept-Encoding", "identity"}}};
  // A tag has no effect without an offset. Offset 100 with a tag gives "bytes=100-" and If-Range,
  // which asks the server for the whole file if the tag no longer matches.
  if (offset == 0) return request;
  request.headers.Add("Range", Concat("bytes=", offset, "-"));
  // Without a tag, CheckRange accepts the resumed request only in Archives mode.
  if (!entityTag.empty()) request.headers.Add("If-Range", std::string(entityTag));
  return request;
}

void AssetHttpTransport::CheckRequest(const HttpRequest& request) const {
  const Uri& uri = request.uri;
  Demand(request.method == "GET" && !request.body && uri.Origin() == origin.Origin() && uri.UserInfo().empty() &&
             uri.Query().empty() && uri.Fragment().empty() && uri.Path().starts_with(origin.Path()),
         "Asset request escaped configured HTTPS origin");
  CheckPath(std::string_view(uri.Path()).substr(1));
  const std::string_view relative = std::string_view(uri.Path()).substr(origin.Path().size());
  Demand(mode != Mode::Archives || IsPackArchivePath(relative) || IsStableArchivePath(relative),
         "Archive transport requires an approved archive path");
  for (const HttpHeader& header : request.headers) {
    Demand(header.name == "Accept-Encoding" || header.name == "Range" || header.name == "If-Range",
           "Unsupported asset request header");
  }
  // Exactly one such header is required, even without a range. Offsets and lengths then count the
  // bytes of the file itself.
  Demand(request.headers.FindAll("Accept-Encoding") == std::vector<std::string>{"identity"},
         "Asset transfer requires identity encoding");
  CheckRange(request.headers, mode == Mode::Archives);
}

Task<Bytes> ReadBody(std::shared_ptr<Reader> body, std::int64_t limit, const char* tooLong, CancelToken token) {
  PooledBuffer buffer = RentBuffer(64 * Kibibyte);
  Bytes bytes;
  while (const std::size_t count = co_await body->Read(buffer.Span(), token)) {
    // Tested before the piece is added, so the result never grows beyond the limit. cmp_less_equal
    // compares the unsigned size with the signed limit by value, so a negative limit refuses the
    // first piece.
    Demand(std::cmp_less_equal(bytes.size() + count, limit), tooLong);
    bytes.insert(bytes.end(), buffer.Span().begin(), buffer.Span().begin() + count);
  }
  co_return bytes;
}

}  // namespace orvessa
