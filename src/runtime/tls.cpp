/*
 * Runs TLS 1.2 or later over sockets with OpenSSL, as client and as server. ConnectTls calls the
 * chosen connector, by default ConnectOwnTls, which moves to a worker, connects a socket and
 * performs the handshake; TlsGreeting returns a function that greets an accepted socket. Both ways
 * build a TlsStream, which needs BeClientOf or BeServer before Handshake. Its reads, writes and
 * handshake steps pass through Call, which turns OpenSSL's outcome into a Progress for the socket
 * driver, an empty result or an exception.
 */
#include "runtime/tls.h"

#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <mutex>

#include "runtime/openssl_handles.h"
#include "runtime/reset.h"
#include "runtime/socket_stream.h"

namespace runtime {

using namespace detail;
using openssl::Check;

namespace {

constexpr const char* setUp = "set up TLS";

using Context = std::shared_ptr<SSL_CTX>;

Context NewContext(const SSL_METHOD* method) {
  Context context(Check(SSL_CTX_new(method), setUp), SSL_CTX_free);
  Check(SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION), setUp);
  // Forbids renegotiation, so that a write never takes bytes that a waiting read is watching for. Accepts an end
  // without a TLS close message, as many servers send none; the protocols used over TLS have lengths of their own,
  // which reveal truncation.
  SSL_CTX_set_options(context.get(), SSL_OP_NO_RENEGOTIATION | SSL_OP_IGNORE_UNEXPECTED_EOF);
  // Lets a write end after part of the bytes; WriteSome passes on how many through `count`.
  SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE);
  return context;
}

// Writes to a socket without raising SIGPIPE when the peer has gone, as the library's own function would.
int SendQuietly(BIO* bio, const char* data, int size) {
  const int sent = static_cast<int>(::send(BIO_get_fd(bio, nullptr), data, size, MSG_NOSIGNAL));
  BIO_clear_retry_flags(bio);
  // Without this flag, OpenSSL would report a full socket buffer as a broken connection instead of
  // asking to write again.
  if (sent < 0 && errno == EAGAIN) BIO_set_retry_write(bio);
  return sent;
}

// Built once and kept for the life of the process. Everything but writing is borrowed from
// OpenSSL's socket BIO.
const BIO_METHOD* QuietSocketMethod() {
  static const BIO_METHOD* const method = [] {
    BIO_METHOD* const made = Check(BIO_meth_new(BIO_TYPE_SOCKET, "quiet socket"), setUp);
    BIO_meth_set_create(made, BIO_meth_get_create(BIO_s_socket()));
    BIO_meth_set_destroy(made, BIO_meth_get_destroy(BIO_s_socket()));
    BIO_meth_set_ctrl(made, BIO_meth_get_ctrl(BIO_s_socket()));
    BIO_meth_set_read(made, BIO_meth_get_read(BIO_s_socket()));
    BIO_meth_set_write(made, SendQuietly);
    return made;
  }();
  return method;
}

class TlsStream final : public SocketStream {
 public:
  TlsStream(std::shared_ptr<SocketDriver> driver, const Context& context)
      : SocketStream(std::move(driver)), session(Check(SSL_new(context.get()), setUp)) {}
  // Closes here, not in the base class, because the farewell needs `session`, which is gone by the
  // time the base is destroyed.
  ~TlsStream() override { Close(); }

  void BeServer() { SSL_set_accept_state(session.get()); }

  void BeClientOf(std::string name) {
    // An IPv6 address may come in brackets, which the address parser below does not accept.
    if (name.starts_with('[') && name.ends_with(']')) name = name.substr(1, name.size() - 2);
    SSL_set_connect_state(session.get());
    SSL_set_verify(session.get(), SSL_VERIFY_PEER, nullptr);
    X509_VERIFY_PARAM* const wanted = SSL_get0_param(session.get());
    // An empty name would switch the check off, and one with a leading dot would match all below it.
    Check(!name.empty() && !name.starts_with('.') && name.find('\0') == name.npos, "check the server's name");
    // An address is matched against the certificate's addresses. It returns early because the
    // server name extension carries only host names.
    if (X509_VERIFY_PARAM_set1_ip_asc(wanted, name.c_str())) return;
    X509_VERIFY_PARAM_set_hostflags(wanted, X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS);
    Check(X509_VERIFY_PARAM_set1_host(wanted, name.data(), name.size()), setUp);
    Check(SSL_set_tlsext_host_name(session.get(), name.c_str()), setUp);
  }

  Task<> Handshake(CancelToken token) { co_await driver->Run(std::bind_front(&TlsStream::HandshakeSome, this), token); }

  void Close() override {
    driver->Close([this] {
      // OpenSSL forbids a shutdown after a fatal error, and it makes no sense before the handshake
      // is over. The result is ignored, and the queue is cleared so that no later call on this
      // thread finds its errors.
      if (!failed && SSL_is_init_finished(session.get())) SSL_shutdown(session.get());  // a farewell, if there is room
      ERR_clear_error();
    });
  }

 private:
  Progress HandshakeSome(int socket) {
    // The BIO is made on the first step, when the socket is known, and later steps reuse it. The
    // session owns the BIO, but BIO_NOCLOSE leaves the socket open when it is freed.
    if (!SSL_get_rbio(session.get())) {
      BIO* const bio = Check(BIO_new(QuietSocketMethod()), setUp);
      BIO_set_fd(bio, socket, BIO_NOCLOSE);
      SSL_set_bio(session.get(), bio, bio);
    }
    const std::optional<Progress> progress = Call([&] { return SSL_do_handshake(session.get()); });
    if (!progress) throw SocketError(SocketError::Reason::Reset, "The peer hung up during the TLS handshake");
    return *progress;
  }

  Progress ReadSome(int, std::span<Byte> into, std::size_t& count) override {
    // An ended peer is a normal end of reading, so it counts as Done; for WriteSome and the
    // handshake it is an error.
    return Call([&] { return SSL_read_ex(session.get(), into.data(), into.size(), &count); }).value_or(Progress::Done);
  }

  Progress WriteSome(int, ByteSpan bytes, std::size_t& count) override {
    const std::optional<Progress> progress =
        Call([&] { return SSL_write_ex(session.get(), bytes.data(), bytes.size(), &count); });
    if (!progress) throw SocketErrorOf("Cannot send", EPIPE);
    return *progress;
  }

  // Runs a call of the library. Empty when the peer has ended.
  std::optional<Progress> Call(auto call) {
    // SSL_get_error looks at the thread's error queue, so a leftover entry would make a mere wait
    // look like a failure.
    ERR_clear_error();
    errno = 0;
    const int result = call();
    // Saved at once, before another call can change it. Zero means that the system named no cause,
    // and ECONNRESET is reported.
    const int systemCode = errno;
    const int outcome = SSL_get_error(session.get(), result);
    if (outcome == SSL_ERROR_NONE) return Progress::Done;
    // The outcome decides what to wait for, not the kind of call: a read may have to write first,
    // and a write to read.
    if (outcome == SSL_ERROR_WANT_READ) return Progress::WantsRead;
    if (outcome == SSL_ERROR_WANT_WRITE) return Progress::WantsWrite;
    if (outcome == SSL_ERROR_ZERO_RETURN) return std::nullopt;
    // From here on the session is unusable, and Close() must not say farewell.
    failed = true;
    if (outcome == SSL_ERROR_SYSCALL) throw SocketErrorOf("The connection broke", systemCode ? systemCode : ECONNRESET);
    if (const long verdict = SSL_get_verify_result(session.get()); verdict != X509_V_OK) {
      ERR_clear_error();
      throw CryptoError(std::string("The server's certificate was refused: ") + X509_verify_cert_error_string(verdict));
    }
    openssl::Fail("speak TLS with the peer");
  }

  const openssl::Handle<SSL, SSL_free> session;
  bool failed = false;
};

Task<std::shared_ptr<Stream>> ConnectOwnTls(std::string host, int port, TlsOptions options, CancelToken token) {
  using openssl::SystemRoots;
  co_await ToWorker();
  const Context context = NewContext(TLS_client_method());
  // Roots given by the caller replace those of the system; they are not added to them.
  const SystemRoots system = options.onlyRoots.empty() ? SystemRoots::With : SystemRoots::Without;
  // The context takes ownership of the store, hence the release.
  SSL_CTX_set_cert_store(context.get(), openssl::MakeTrustStore(options.onlyRoots, system).release());

  const auto stream = std::make_shared<TlsStream>(co_await ConnectSocket(host, port, token), context);
  stream->BeClientOf(options.serverName.empty() ? host : options.serverName);
  co_await stream->Handshake(token);
  // A cancellation that arrives just as the handshake ends still throws, so the caller gets no
  // stream.
  token.ThrowIfCancelled();
  co_return stream;
}

Task<std::shared_ptr<Stream>> AcceptTls(Context context, std::shared_ptr<SocketDriver> driver, CancelToken token) {
  co_await ToWorker();
  const auto stream = std::make_shared<TlsStream>(std::move(driver), context);
  stream->BeServer();
  co_await stream->Handshake(token);
  co_return stream;
}

// Never destroyed, so it stays usable while the process exits. The first use registers the reset
// that brings back ConnectOwnTls.
struct ChosenConnector {
  static ChosenConnector& Get() {
    static ChosenConnector* const chosen = [] {
      AddRuntimeReset([] { SetTlsConnector({}); });
      return new ChosenConnector;
    }();
    return *chosen;
  }

  std::mutex mutex;
  TlsConnector connector = ConnectOwnTls;
};

}  // namespace

Greeting detail::TlsGreeting(const TlsIdentity& identity) {
  const Context context = NewContext(TLS_server_method());
  // The certificate goes first, so that OpenSSL can check the key against it. The context keeps
  // references of its own, and the handles may go at once.
  Check(SSL_CTX_use_certificate(context.get(), openssl::CertificateFromDer(identity.certificate).get()), setUp);
  Check(SSL_CTX_use_PrivateKey(context.get(), openssl::KeyFromDer(identity.privateKey).get()), setUp);
  SSL_CTX_set_num_tickets(context.get(), 0);  // left unread by a client, they would turn its close into a reset
  // All connections accepted through this greeting share the one context, which the bound copy
  // keeps alive.
  return std::bind_front(AcceptTls, context);
}

Task<std::shared_ptr<Stream>> ConnectTls(std::string host, int port, TlsOptions options, CancelToken token) {
  std::unique_lock lock(ChosenConnector::Get().mutex);
  // Copied under the lock but called without it, so a connector may itself call SetTlsConnector
  // without a deadlock.
  const TlsConnector connector = ChosenConnector::Get().connector;
  lock.unlock();
  return connector(std::move(host), port, std::move(options), std::move(token));
}

void SetTlsConnector(TlsConnector connector) {
  const std::lock_guard lock(ChosenConnector::Get().mutex);
  ChosenConnector::Get().connector = connector ? std::move(connector) : ConnectOwnTls;
}

}  // namespace runtime
