#include "net/link/tls_context.h"

#include "net/link/owned.h"
#include "platform/trusted_roots.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <stdexcept>

namespace vh::net {

namespace {

// A call to a silent server may still be under way when the program ends, so the library must not clean up
// before it. This comes first, because the first call decides.
[[maybe_unused]] const int keptAtExit = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

constexpr std::size_t largestPem = 1 << 20;

using Certificate = Owned<X509, X509_free>;

// Faults that stay in the library's queue would be blamed on this thread's next connection.
void requireTls(bool done, const char* fault) {
    ERR_clear_error();
    if (!done) throw std::runtime_error(fault);
}

Owned<BIO, BIO_free> readerOf(std::string_view pem) {
    Owned<BIO, BIO_free> reader(BIO_new_mem_buf(pem.empty() ? "" : pem.data(), static_cast<int>(pem.size())));
    requireTls(reader != nullptr, "cannot allocate TLS bundle reader");
    return reader;
}

// Without this the library asks for the passphrase of an encrypted key on the terminal.
int noPassphrase(char*, int, int, void*) { return 0; }

void addIntermediates(SSL_CTX* context, BIO* chain) {
    constexpr const char* fault = "invalid TLS certificate chain";
    while (const Certificate next{PEM_read_bio_X509(chain, nullptr, noPassphrase, nullptr)})
        requireTls(SSL_CTX_add1_chain_cert(context, next.get()) == 1, fault);
    requireTls(ERR_GET_REASON(ERR_peek_last_error()) == PEM_R_NO_START_LINE, fault);
}

}  // namespace

TlsContext::TlsContext(Side side)
    : context(SSL_CTX_new(side == Side::Server ? TLS_server_method() : TLS_client_method()), SSL_CTX_free) {
    requireTls(context && SSL_CTX_set_min_proto_version(native(), TLS1_2_VERSION) == 1,
               "cannot initialize TLS");
    SSL_CTX_set_options(native(), SSL_OP_NO_RENEGOTIATION | SSL_OP_NO_COMPRESSION | SSL_OP_NO_TICKET);
    // A connection's send buffer may grow, and so move, between a write and its repetition.
    SSL_CTX_set_mode(native(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    SSL_CTX_set_num_tickets(native(), 0);
    SSL_CTX_set_default_passwd_cb(native(), noPassphrase);
}

std::shared_ptr<TlsContext> TlsContext::client() {
    std::shared_ptr<TlsContext> made(new TlsContext(Side::Client));
    SSL_CTX_set_verify(made->native(), SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_default_verify_paths(made->native());
    for (const Bytes& der : platform::trustedRoots()) {
        const std::uint8_t* next = der.data();
        const Certificate root(d2i_X509(nullptr, &next, static_cast<long>(der.size())));
        if (root) X509_STORE_add_cert(SSL_CTX_get_cert_store(made->native()), root.get());
    }
    ERR_clear_error();
    return made;
}

std::shared_ptr<TlsContext> TlsContext::server(const std::string& certificateChainFile,
                                               const std::string& privateKeyFile) {
    std::shared_ptr<TlsContext> made(new TlsContext(Side::Server));
    SSL_CTX* const settings = made->native();
    requireTls(SSL_CTX_use_certificate_chain_file(settings, certificateChainFile.c_str()) == 1 &&
                   SSL_CTX_use_PrivateKey_file(settings, privateKeyFile.c_str(), SSL_FILETYPE_PEM) == 1 &&
                   SSL_CTX_check_private_key(settings) == 1,
               "cannot load TLS certificate/private key");
    return made;
}

std::shared_ptr<TlsContext> TlsContext::serverPem(std::string_view certificateChainPem,
                                                  std::string_view privateKeyPem) {
    requireTls(certificateChainPem.size() <= largestPem && privateKeyPem.size() <= largestPem,
               "TLS certificate bundle too large");
    std::shared_ptr<TlsContext> made(new TlsContext(Side::Server));
    SSL_CTX* const settings = made->native();
    const auto chain = readerOf(certificateChainPem);
    const Certificate own(PEM_read_bio_X509_AUX(chain.get(), nullptr, noPassphrase, nullptr));
    const Owned<EVP_PKEY, EVP_PKEY_free> key(
        PEM_read_bio_PrivateKey(readerOf(privateKeyPem).get(), nullptr, noPassphrase, nullptr));
    requireTls(own && key && SSL_CTX_use_certificate(settings, own.get()) == 1 &&
                   SSL_CTX_use_PrivateKey(settings, key.get()) == 1 &&
                   SSL_CTX_check_private_key(settings) == 1,
               "invalid TLS certificate/private key bundle");
    addIntermediates(settings, chain.get());
    return made;
}

}  // namespace vh::net
