/*
 * Makes, signs and stores X.509 certificates with their private keys through OpenSSL. A draft
 * starts with a new key and the fields that roots and servers share, takes extensions one by one,
 * and ends with the signature, which must come last because it covers everything set before. A
 * root signs with its own key; a server's certificate is signed with the key of the identity that
 * issues it. Between calls both are kept as DER bytes and parsed again when needed.
 */
#include "runtime/tls_identity.h"

#include <openssl/x509v3.h>

#include "runtime/openssl_handles.h"

namespace runtime {

using openssl::Certificate;
using openssl::Check;
using openssl::Handle;
using openssl::Key;

namespace {

constexpr const char* action = "make a certificate";
// Must stay before lastDayOfExpired: an expired certificate then still has a proper span, from two
// days ago to one day ago.
constexpr int firstValidDay = -2;  // counted from today
constexpr int lastValidDay = 3650;
constexpr int lastDayOfExpired = -1;

Bytes ToDer(X509* certificate) {
  return ToBytes(openssl::Written([&](BIO* bio) { return i2d_X509_bio(bio, certificate); }));
}

Bytes ToDer(EVP_PKEY* key) {
  return ToBytes(openssl::Written([&](BIO* bio) { return i2d_PrivateKey_bio(bio, key); }));
}

// A certificate in the making, with a new key.
class Draft {
 public:
  Draft(std::string_view name, int lastDay) {
    X509* const x = certificate.get();
    std::array<Byte, 8> serial;
    RandomBytes(serial);
    const Bytes commonName = ToBytes(name);
    Check(X509_set_version(x, X509_VERSION_3), action);
    // The lowest bit is set so that the serial number cannot be zero: eight zero bytes would give
    // 1.
    Check(ASN1_INTEGER_set_uint64(X509_get_serialNumber(x), ReadLittle<std::uint64_t>(serial, 0) | 1), action);
    Check(X509_time_adj_ex(X509_getm_notBefore(x), firstValidDay, 0, nullptr), action);
    Check(X509_time_adj_ex(X509_getm_notAfter(x), lastDay, 0, nullptr), action);
    Check(X509_NAME_add_entry_by_NID(X509_get_subject_name(x), NID_commonName, MBSTRING_UTF8, commonName.data(),
                                     static_cast<int>(commonName.size()), -1, 0),
          action);
    Check(X509_set_pubkey(x, key.get()), action);
    // The identifier is a hash of the public key, so the key must be set before this.
    Extend(NID_subject_key_identifier, "hash");
  }

  // The value is in the syntax of OpenSSL's configuration files, where a leading "critical," marks
  // the extension. The issuer matters only to extensions that refer to it, such as the authority
  // key identifier.
  void Extend(int extension, const std::string& value, X509* issuer = nullptr) {
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, certificate.get(), nullptr, nullptr, 0);
    X509V3_set_ctx_nodb(&context);
    const Handle<X509_EXTENSION, X509_EXTENSION_free> made(
        Check(X509V3_EXT_nconf_nid(nullptr, &context, extension, value.c_str()), action));
    // Adds a copy at the end, so the handle still frees its own extension.
    Check(X509_add_ext(certificate.get(), made.get(), -1), action);
  }

  TlsIdentity Sign(X509* issuer, EVP_PKEY* issuerKey) {
    // Copies the issuer's subject key identifier and fails if there is none. For a root the issuer
    // is the draft itself, which got its identifier in the constructor.
    Extend(NID_authority_key_identifier, "keyid:always", issuer);
    Check(X509_set_issuer_name(certificate.get(), X509_get_subject_name(issuer)), action);
    Check(X509_sign(certificate.get(), issuerKey, EVP_sha256()), action);
    return {ToDer(certificate.get()), ToDer(key.get())};
  }

  TlsIdentity SignItself() { return Sign(certificate.get(), key.get()); }

 private:
  Key key{Check(EVP_EC_gen("P-256"), action)};
  Certificate certificate{Check(X509_new(), action)};
};

std::string AlternativeNames(const std::vector<std::string>& names) {
  std::string list;
  for (const std::string& name : names) {
    const Handle<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free> address(a2i_IPADDRESS(name.c_str()));
    list.append(list.empty() ? "" : ",").append(address ? "IP:" : "DNS:").append(name);
  }
  return list;
}

}  // namespace

TlsIdentity TlsIdentity::MakeRoot(std::string_view name) {
  Draft draft(name, lastValidDay);
  draft.Extend(NID_basic_constraints, "critical,CA:TRUE");
  draft.Extend(NID_key_usage, "critical,keyCertSign");
  return draft.SignItself();
}

TlsIdentity TlsIdentity::Issue(const std::vector<std::string>& names, Validity validity) const {
  Draft draft("Local server", validity == Validity::Expired ? lastDayOfExpired : lastValidDay);
  draft.Extend(NID_basic_constraints, "critical,CA:FALSE");
  draft.Extend(NID_key_usage, "critical,digitalSignature");
  draft.Extend(NID_ext_key_usage, "serverAuth");
  draft.Extend(NID_subject_alt_name, AlternativeNames(names));
  // The parsed issuer and its key are temporaries that live until the end of this statement, thus
  // through the whole of Sign.
  return draft.Sign(openssl::CertificateFromDer(certificate).get(), openssl::KeyFromDer(privateKey).get());
}

TlsIdentity TlsIdentity::FromPem(std::string_view pem) {
  // The list is never empty, as ReadCertificates throws instead. Further certificates in the text
  // are dropped.
  const Bytes certificate = ReadCertificates(AsBytes(pem)).front();
  const Key key = openssl::KeyFromPem(pem);
  Check(X509_check_private_key(openssl::CertificateFromDer(certificate).get(), key.get()), "use the key");
  return {certificate, ToDer(key.get())};
}

std::string TlsIdentity::ToPem() const {
  return CertificatePem() + openssl::KeyToPem(openssl::KeyFromDer(privateKey).get());
}

std::string TlsIdentity::CertificatePem() const {
  const Certificate parsed = openssl::CertificateFromDer(certificate);
  return openssl::Written([&](BIO* bio) { return PEM_write_bio_X509(bio, parsed.get()); });
}

std::vector<Bytes> ReadCertificates(ByteSpan pemOrDer) {
  std::vector<Bytes> found;
  const openssl::Bio text = openssl::Reading(pemOrDer);
  while (const Certificate next{PEM_read_bio_X509(text.get(), nullptr, nullptr, nullptr)}) {
    found.push_back(ToDer(next.get()));
  }
  // The read that ends the loop leaves an error in OpenSSL's queue, which a later call could
  // mistake for its own.
  ERR_clear_error();
  // DER holds no PEM block, so the loop finds nothing and the whole input is parsed as one
  // certificate.
  if (found.empty()) found.push_back(ToDer(openssl::CertificateFromDer(pemOrDer).get()));
  return found;
}

}  // namespace runtime
