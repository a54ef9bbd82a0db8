/*
 * Carries requests over libcurl on one detached thread per transport. CurlTransport checks a
 * request on the calling thread, pairs it with an HttpTransfer and gives both to Mover, which
 * wraps them in a Job. Each round of Mover::Run starts added jobs, lets the library move data,
 * finishes the ended ones, then looks after deadlines, paused bodies and delivery before it sleeps
 * in a poll. The library calls back into Job, which collects the head with HeadReader and offers
 * the body to the transfer. Mover's mutex guards just the list of added jobs and the retired flag;
 * the running jobs belong to the thread.
 */
#include <curl/curl.h>
#include <openssl/ssl.h>
#include <pthread.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <list>
#include <set>
#include <thread>

#include "runtime/clock.h"
#include "runtime/http.h"
#include "runtime/http_transfer.h"
#include "runtime/numbers.h"
#include "runtime/openssl_handles.h"
#include "runtime/socket_address.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace runtime {

using detail::HttpTransfer;
using openssl::Handle;

namespace {

constexpr long receiveBufferSize = 128 * 1024;
// The library keeps one more buffer of a paused transfer.
constexpr std::size_t mostAhead = 1024 * 1024 - receiveBufferSize;
constexpr std::size_t largestHead = 128 * 1024;
// A poll does not count the time in which the device sleeps; deadlines do.
constexpr double longestPoll = 1;

bool IsToken(std::string_view text) {
  constexpr std::string_view allowed = "!#$%&'*+-.^_`|~0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  return !text.empty() && text.find_first_not_of(allowed) == text.npos;
}

// A tab is the one control character allowed. CR and LF are refused, because they would start
// another header line.
bool IsHeaderValue(std::string_view text) {
  return std::ranges::none_of(text, [](Byte c) { return (c < ' ' && c != '\t') || c == 0x7f; });
}

// A template, so that the cause is stored with its own type and can be caught as TimeoutError or
// SocketError.
template <class Cause>
std::exception_ptr Failure(const Cause& cause) {
  return std::make_exception_ptr(HttpError("The request failed: " + cause.Message(), std::make_exception_ptr(cause)));
}

// Reads the status line and the headers before a body.
class HeadReader {
 public:
  // True at the empty line.
  bool Take(std::string_view raw) {
    // Never reset, so the lines of interim responses count towards the limit, too.
    size += raw.size();
    const std::string text = DecodeUtf8Lossy(AsBytes(raw));
    const std::string_view line = Trim(text);
    const std::size_t colon = line.find(':');
    if (raw.starts_with("HTTP/")) {
      headers.clear();  // drops those of an interim response
    } else if ((raw.starts_with(' ') || raw.starts_with('\t')) && !headers.empty()) {
      headers.back().value.append(" ").append(line);
    } else if (colon != line.npos) {
      headers.emplace_back(std::string(line.substr(0, colon)), std::string(Trim(line.substr(colon + 1))));
    }
    return raw == "\r\n" || raw == "\n";
  }

  bool IsTooLarge() const { return size > largestHead; }

  // Transfer-Encoding overrides Content-Length, so the length stays empty then. Repeated lengths
  // must agree as text: 5 and 5 give 5, while 5 and 6, or a first one that is no number, fail the
  // request.
  HttpResponse ToResponse(int status) const {
    HttpResponse response{.status = status};
    for (const HttpHeader& header : headers) response.headers.Add(header.name, header.value);
    const std::vector<std::string> lengths = response.headers.FindAll("Content-Length");
    if (lengths.empty() || response.headers.Has("Transfer-Encoding")) return response;
    response.length = ParseDigits<std::int64_t>(lengths.front());
    if (!response.length || std::ranges::count(lengths, lengths.front()) != std::ssize(lengths)) {
      throw FormatError("The answer has no clear length");
    }
    return response;
  }

 private:
  std::vector<HttpHeader> headers;
  std::size_t size = 0;
};

// A request in the library. Once constructed it belongs to the HTTP thread.
class Job {
 public:
  // The time runs from here, so waiting for a free connection counts against it. An infinite
  // timeout gives a deadline that is never reached.
  Job(HttpRequest sent, std::shared_ptr<HttpTransfer> transfer)
      : transfer(std::move(transfer)), deadline(Clock::System().Now() + sent.timeout), request(std::move(sent)) {}

  // The library keeps pointers to this job, its error buffer, its body and its header list, so a
  // job must not move or change them while the handle exists. It does copy strings such as the
  // URL, which is a temporary here.
  CURL* Start(X509_STORE* roots) {
    easy.reset(curl_easy_init());
    if (!easy) throw HttpError("The request cannot be started");
    const Uri& uri = request.uri;
    Set(CURLOPT_URL, (uri.Origin() + uri.Path() + uri.Query()).c_str());
    Set(CURLOPT_PRIVATE, this);
    Set(CURLOPT_ERRORBUFFER, errorText);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_QUICK_EXIT, 1L);  // ending a transfer does not wait for its lookup
    Set(CURLOPT_PROXY, "");
    Set(CURLOPT_TCP_KEEPALIVE, 1L);
    Set(CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_1});  // with version 2 a paused body piles up in the library
    Set(CURLOPT_BUFFERSIZE, receiveBufferSize);
    Set(CURLOPT_HEADERFUNCTION, &OnHeader);
    Set(CURLOPT_HEADERDATA, this);
    Set(CURLOPT_WRITEFUNCTION, &OnBody);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2});
    Set(CURLOPT_CAINFO, static_cast<const char*>(nullptr));
    Set(CURLOPT_CAPATH, static_cast<const char*>(nullptr));
    Set(CURLOPT_SSL_CTX_FUNCTION, &OnTlsContext);
    Set(CURLOPT_SSL_CTX_DATA, roots);
    SetMethodAndBody();
    SetHeaders();
    return easy.get();
  }

  CURL* Easy() const { return easy.get(); }
  bool IsSecure() const { return request.uri.Scheme() == "https"; }

  void ResumeIfRead() {
    if (!paused || !transfer->HasRoomAgain()) return;
    // Cleared first, because the call below may run OnBody at once, and that may pause the
    // transfer again.
    paused = false;
    if (const CURLcode code = curl_easy_pause(easy.get(), CURLPAUSE_CONT)) transfer->Abandon(ErrorOf(code));
  }

  void Finish(CURLcode code) {
    // Success without a final status would leave the caller's task without an answer, so it
    // becomes an error.
    if (code == CURLE_OK && !answered) code = CURLE_GOT_NOTHING;
    transfer->End(code == CURLE_OK ? nullptr : ErrorOf(code));
  }

  const std::shared_ptr<HttpTransfer> transfer;
  const double deadline;

 private:
  // The library reads the value through variable arguments, so its type must be exact: plain
  // numbers go as long, hence 1L and long{...}, and the body size as curl_off_t.
  void Set(CURLoption option, auto value) {
    const CURLcode code = curl_easy_setopt(easy.get(), option, value);
    if (code != CURLE_OK) throw HttpError(std::string("The request cannot be set up: ") + curl_easy_strerror(code));
  }

  // The body options make the library choose POST, and the custom request then replaces just the
  // name of the method. HEAD needs NOBODY, or the library would wait for a body that never comes;
  // a body given with it is not sent.
  void SetMethodAndBody() {
    const std::string& method = request.method;
    const ByteSpan body = request.body ? ByteSpan(*request.body) : ByteSpan();
    if (method == "HEAD") {
      Set(CURLOPT_NOBODY, 1L);
    } else if (!body.empty() || method == "POST" || method == "PUT" || method == "PATCH") {
      Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
      Set(CURLOPT_POSTFIELDS, body.empty() ? "" : AsText(body).data());
    }
    Set(CURLOPT_CUSTOMREQUEST, method.c_str());
  }

  // To the library "Name:" means "leave yours out", and "Name;" an empty value.
  void SetHeaders() {
    const auto add = [&](const std::string& line) {
      headers.reset(curl_slist_append(headers.release(), line.c_str()));
    };
    for (const auto& [name, value] : request.headers) add(IsBlank(value) ? name + ";" : name + ": " + value);
    // Left alone, the library would add an Accept header, a form Content-Type for a posted body,
    // and Expect for a large one.
    for (const std::string name : {"Accept", "Content-Type", "Expect"}) {
      if (!request.headers.Has(name)) add(name + ":");
    }
    Set(CURLOPT_HTTPHEADER, headers.get());
  }

  static CURLcode OnTlsContext(CURL*, void* context, void* roots) {
    // set1 takes a reference of its own, so the Mover keeps its store and can use it for further
    // connections.
    const long done = SSL_CTX_set1_verify_cert_store(static_cast<SSL_CTX*>(context), static_cast<X509_STORE*>(roots));
    return done ? CURLE_OK : CURLE_SSL_CACERT_BADFILE;
  }

  // An exception must not pass through the library's C code. Returning 0 instead of size stops the
  // transfer, and the reason given to Abandon stays, because End does nothing afterwards.
  static std::size_t OnHeader(char* text, std::size_t, std::size_t size, void* self) {
    Job& job = *static_cast<Job*>(self);
    try {
      if (!job.answered) job.TakeHeadLine({text, size});
      return size;
    } catch (const Error& error) {
      job.transfer->Abandon(std::make_exception_ptr(HttpError(error.Message(), std::current_exception())));
      return 0;
    }
  }

  void TakeHeadLine(std::string_view line) {
    constexpr int firstFinalStatus = 200;
    const bool complete = head.Take(line);
    if (head.IsTooLarge()) throw DataError("The headers of the answer are too large");
    if (!complete) return;
    const int status = static_cast<int>(Info(CURLINFO_RESPONSE_CODE));
    if (status < firstFinalStatus) return;
    HttpResponse response = head.ToResponse(status);
    answered = true;
    hasLength = response.length.has_value();
    transfer->Answer(std::move(response));
  }

  static std::size_t OnBody(char* bytes, std::size_t, std::size_t size, void* self) {
    Job& job = *static_cast<Job*>(self);
    if (!job.answered) return 0;
    // Offer takes all bytes or none. On a pause the library keeps them and passes the same ones
    // again after ResumeIfRead.
    job.paused = !job.transfer->Offer(AsBytes(std::string_view(bytes, size)));
    return job.paused ? CURL_WRITEFUNC_PAUSE : size;
  }

  long Info(CURLINFO what) const {
    long value = 0;
    curl_easy_getinfo(easy.get(), what, &value);
    return value;
  }

  std::exception_ptr ErrorOf(CURLcode code) const {
    const std::string text = errorText[0] ? errorText : curl_easy_strerror(code);
    // A body cut short is reported as such, not as an HttpError. A receive error counts as that
    // only if a length was announced; otherwise it becomes a reset below.
    if (code == CURLE_PARTIAL_FILE || (code == CURLE_RECV_ERROR && hasLength)) {
      return std::make_exception_ptr(EndOfStreamError("The body of the answer ended too early: " + text));
    }
    const int systemCode = static_cast<int>(Info(CURLINFO_OS_ERRNO));
    switch (code) {
      case CURLE_COULDNT_RESOLVE_HOST: return Failure(SocketError(SocketError::Reason::Unresolved, text));
      case CURLE_COULDNT_CONNECT:
        return Failure(detail::SocketErrorOf("Cannot connect to " + request.uri.Authority(), systemCode));
      case CURLE_SEND_ERROR:
      case CURLE_RECV_ERROR:
      case CURLE_GOT_NOTHING: return Failure(SocketError(SocketError::Reason::Reset, text));
      case CURLE_OPERATION_TIMEDOUT: return Failure(TimeoutError(text));
      case CURLE_SSL_CONNECT_ERROR:
      case CURLE_PEER_FAILED_VERIFICATION: return Failure(CryptoError(text));
      default: return Failure(FormatError(text));
    }
  }

  const HttpRequest request;
  HeadReader head;
  bool answered = false, hasLength = false, paused = false;
  char errorText[CURL_ERROR_SIZE] = "";
  Handle<curl_slist, curl_slist_free_all> headers;
  // Declared last and so destroyed first, while the header list, the error buffer and the body it
  // points to still exist.
  Handle<CURL, curl_easy_cleanup> easy;
};

// The thread of a transport. It ends by itself after the transport and the last transfer, so nobody waits for it.
class Mover {
 public:
  explicit Mover(const HttpOptions& options) : extraRoots(options.extraRoots) {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    if (started == CURLE_OK) multi.reset(curl_multi_init());
    if (!multi) throw HttpError("HTTP cannot be started");
    const long connections = std::max(options.connections, 1);
    curl_multi_setopt(multi.get(), CURLMOPT_MAX_HOST_CONNECTIONS, connections);
    curl_multi_setopt(multi.get(), CURLMOPT_MAXCONNECTS, connections * 2);  // idle ones, of all hosts
  }

  void Add(HttpRequest request, std::shared_ptr<HttpTransfer> transfer) {
    const std::lock_guard lock(mutex);
    added.emplace_back(std::move(request), std::move(transfer));
    Wake();
  }

  void Retire() {
    const std::lock_guard lock(mutex);
    retired = true;
    Wake();
  }

  // May be called from any thread. A wakeup between two polls is not lost: the next poll returns
  // at once.
  void Wake() { curl_multi_wakeup(multi.get()); }

  void Run() {
    pthread_setname_np(pthread_self(), "HTTP");
    sigset_t brokenPipe;
    sigemptyset(&brokenPipe);
    sigaddset(&brokenPipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);
    for (;;) {
      const bool last = StartAdded();
      int running = 0;
      curl_multi_perform(multi.get(), &running);
      // Goes before the deadline check, so that a transfer that completed in this round is not
      // reported as timed out.
      FinishEnded();
      const double wait = LookAfterJobs();
      if (last && jobs.empty()) return;
      // Rounded up, because 0.0004 seconds would otherwise become 0 ms and the loop would spin
      // until the deadline.
      curl_multi_poll(multi.get(), nullptr, 0, TruncateTo<int>(std::ceil(wait * 1000)), nullptr);
    }
  }

 private:
  // Starts the added jobs. True when no more can be added.
  bool StartAdded() {
    std::unique_lock lock(mutex);
    std::list<Job> starting = std::exchange(added, {});
    const bool last = retired;
    lock.unlock();
    for (Job& job : starting) {
      try {
        // A job abandoned before its start, or failing in it, is not handed to the library;
        // LookAfterJobs drops it in the same round.
        if (!job.transfer->IsAbandoned()) curl_multi_add_handle(multi.get(), job.Start(RootsFor(job)));
      } catch (const Error&) {
        job.transfer->Abandon(std::current_exception());
      }
    }
    jobs.splice(jobs.end(), starting);
    return last;
  }

  // Loads the trusted roots on this thread and when first needed, because that may take longer than a frame.
  X509_STORE* RootsFor(const Job& job) {
    if (!roots && job.IsSecure()) roots = openssl::MakeTrustStore(extraRoots, openssl::SystemRoots::With);
    return roots.get();
  }

  void FinishEnded() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(multi.get(), &left)) {
      const auto job = std::ranges::find(jobs, message->easy_handle, &Job::Easy);
      job->Finish(message->data.result);
      Remove(job);
    }
  }

  // Checks all jobs, and returns the seconds until the next check is due. Deadlines are handled here, because the
  // library ignores those of waiting jobs.
  double LookAfterJobs() {
    const double now = Clock::System().Now();
    double wait = longestPoll;
    for (auto job = jobs.begin(); job != jobs.end();) {
      if (now >= job->deadline) job->transfer->Abandon(Failure(TimeoutError("The time for it ran out")));
      // Resuming comes before Deliver, so that bytes it brings in reach the reader in this round.
      // Deliver also passes on amounts too small for Offer to wake anyone.
      job->ResumeIfRead();
      job->transfer->Deliver();
      if (job->transfer->IsAbandoned()) {
        Remove(job++);
        wait = 0;  // another may be waiting for its connection
      } else {
        wait = std::min(wait, job++->deadline - now);
      }
    }
    return wait;
  }

  void Remove(std::list<Job>::iterator job) {
    // A job that never started has no handle. Otherwise the handle must leave the multi handle
    // before the job's destructor frees it.
    if (job->Easy()) curl_multi_remove_handle(multi.get(), job->Easy());
    jobs.erase(job);
  }

  const std::vector<Bytes> extraRoots;
  openssl::TrustStore roots;
  Handle<CURLM, curl_multi_cleanup> multi;
  std::list<Job> jobs;
  std::mutex mutex;
  std::list<Job> added;
  bool retired = false;
};

class CurlTransport final : public HttpTransport {
 public:
  explicit CurlTransport(const HttpOptions& options) : mover(std::make_shared<Mover>(options)) {
    for (const std::string& origin : options.plainOrigins) {
      const std::optional<Uri> uri = Uri::Parse(origin);
      if (!uri || uri->Scheme() != "http") throw ArgumentError("'" + origin + "' is no HTTP origin", "options");
      plainOrigins.insert(uri->Origin());
    }
    // Last, because a bad origin throws above, and without a destructor run nobody would retire
    // the thread. The thread shares the Mover, so it may outlive the transport.
    std::thread(&Mover::Run, mover).detach();
  }

  ~CurlTransport() override { mover->Retire(); }

  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override {
    try {
      Check(request);
    } catch (const Error&) {
      return Task<HttpResponse>::Failed(std::current_exception());
    }
    // Holds the Mover weakly, as a body may be kept long after the thread has ended, and a job in
    // the Mover already owns its transfer.
    auto transfer = std::make_shared<HttpTransfer>(mostAhead, [weak = std::weak_ptr(mover)] {
      if (const auto alive = weak.lock()) alive->Wake();
    });
    Task<HttpResponse> answer = transfer->Begin(std::move(token));
    mover->Add(std::move(request), std::move(transfer));
    return answer;
  }

 private:
  void Check(const HttpRequest& request) const {
    const Uri& uri = request.uri;
    if (uri.Scheme() != "https" && !plainOrigins.contains(uri.Origin())) {
      throw ArgumentError("Only HTTPS addresses are allowed", "request");
    }
    if (!uri.UserInfo().empty()) throw ArgumentError("An address must not name a user", "request");
    if (!IsToken(request.method)) throw FormatError("The method of the request is malformed");
    for (const auto& [name, value] : request.headers) {
      if (!IsToken(name) || !IsHeaderValue(value)) throw FormatError("A header of the request is malformed");
    }
  }

  const std::shared_ptr<Mover> mover;
  std::set<std::string> plainOrigins;
};

}  // namespace

std::shared_ptr<HttpTransport> MakeHttpTransport(HttpOptions options) {
  return std::make_shared<CurlTransport>(options);
}

}  // namespace runtime
