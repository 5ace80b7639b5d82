#pragma once

#include "net/link/owned.h"
#include "net/link/tls_context.h"
#include "tests/support/temp_folder.h"

#include <cstdlib>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace vh::test {

// A certificate authority that the clients of this process trust while it lives.
class Authority {
  public:
    using Certificate = net::Owned<X509, X509_free>;

    // It also serves as the key of every server.
    const net::Owned<EVP_PKEY, EVP_PKEY_free> key{EVP_EC_gen("P-256")};
    const Certificate root = issue("root", {{"basicConstraints", "CA:TRUE"}}, nullptr);

    Authority() { setenv("SSL_CERT_FILE", folder.write("root.pem", pemOf(root)).c_str(), 1); }
    ~Authority() { unsetenv("SSL_CERT_FILE"); }

    // `names` is as in "IP:127.0.0.1" or "DNS:localhost".
    Certificate serverCertificate(const std::string& names, const std::string& crlUrl = {}) {
        Extensions extensions = {{"subjectAltName", names}};
        if (!crlUrl.empty()) extensions.push_back({"crlDistributionPoints", "URI:" + crlUrl});
        return issue("server", extensions, root.get());
    }

    std::shared_ptr<net::TlsContext> contextFor(const Certificate& server) const {
        return net::TlsContext::serverPem(pemOf(server), keyPem());
    }

    // A list in DER that was issued an hour before `due`.
    std::string crl(std::time_t due, X509* revoked = nullptr, const std::string& scope = {}) const {
        const net::Owned<X509_CRL, X509_CRL_free> list(X509_CRL_new());
        const net::Owned<ASN1_TIME, ASN1_TIME_free> from(ASN1_TIME_set(nullptr, due - 3600)),
            to(ASN1_TIME_set(nullptr, due));
        X509_CRL_set_version(list.get(), 1);
        X509_CRL_set_issuer_name(list.get(), X509_get_subject_name(root.get()));
        X509_CRL_set1_lastUpdate(list.get(), from.get());
        X509_CRL_set1_nextUpdate(list.get(), to.get());
        if (revoked) {
            X509_REVOKED* const entry = X509_REVOKED_new();
            X509_REVOKED_set_serialNumber(entry, X509_get_serialNumber(revoked));
            X509_REVOKED_set_revocationDate(entry, from.get());
            X509_CRL_add0_revoked(list.get(), entry);
        }
        if (!scope.empty())
            X509_CRL_add_ext(list.get(), extension("issuingDistributionPoint", scope).get(), -1);
        X509_CRL_sign(list.get(), key.get(), EVP_sha256());
        return written([&](BIO* out) { i2d_X509_CRL_bio(out, list.get()); });
    }

    static std::string pemOf(const Certificate& certificate) {
        return written([&](BIO* out) { PEM_write_bio_X509(out, certificate.get()); });
    }
    std::string keyPem() const {
        return written([&](BIO* out) {
            PEM_write_bio_PrivateKey(out, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
        });
    }

  private:
    using Extensions = std::vector<std::pair<std::string, std::string>>;

    TempFolder folder;

    static std::string written(auto write) {
        const net::Owned<BIO, BIO_free> out(BIO_new(BIO_s_mem()));
        write(out.get());
        char* data = nullptr;
        const long size = BIO_get_mem_data(out.get(), &data);
        return std::string(data, data + size);
    }

    static net::Owned<X509_EXTENSION, X509_EXTENSION_free> extension(const std::string& name,
                                                                     const std::string& value) {
        X509V3_CTX context{};
        return net::Owned<X509_EXTENSION, X509_EXTENSION_free>(
            X509V3_EXT_nconf(nullptr, &context, name.c_str(), value.c_str()));
    }

    Certificate issue(const char* name, const Extensions& extensions, X509* issuer) const {
        static long serial = 0;
        Certificate made(X509_new());
        X509_set_version(made.get(), 2);
        ASN1_INTEGER_set(X509_get_serialNumber(made.get()), ++serial);
        X509_NAME_add_entry_by_txt(X509_get_subject_name(made.get()), "CN", MBSTRING_ASC, viewOf(name).data(),
                                   -1, -1, 0);
        X509_set_issuer_name(made.get(), X509_get_subject_name(issuer ? issuer : made.get()));
        X509_gmtime_adj(X509_getm_notBefore(made.get()), -3600);
        X509_gmtime_adj(X509_getm_notAfter(made.get()), 86400);
        X509_set_pubkey(made.get(), key.get());
        for (const auto& [kind, value] : extensions)
            X509_add_ext(made.get(), extension(kind, value).get(), -1);
        X509_sign(made.get(), key.get(), EVP_sha256());
        return made;
    }
};

}  // namespace vh::test
