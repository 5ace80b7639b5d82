#pragma once

#include <memory>
#include <string>

struct ssl_ctx_st;

namespace vh::net {

// The settings and certificates from which TLS sessions are made: version 1.2 or later, no renegotiation, no
// compression, no tickets. It never changes, so any number of connections and threads may share one. The
// three makers throw a text for the operator.
class TlsContext {
  public:
    // Verifies servers against the roots that the system trusts.
    static std::shared_ptr<TlsContext> client();
    // The chain is PEM: the server's own certificate first, then the intermediates.
    static std::shared_ptr<TlsContext> server(const std::string& certificateChainFile,
                                              const std::string& privateKeyFile);
    static std::shared_ptr<TlsContext> serverPem(std::string_view certificateChainPem,
                                                 std::string_view privateKeyPem);

    ssl_ctx_st* native() const { return context.get(); }

  private:
    enum class Side { Client, Server };

    std::unique_ptr<ssl_ctx_st, void (*)(ssl_ctx_st*)> context;

    explicit TlsContext(Side side);
};

}  // namespace vh::net
