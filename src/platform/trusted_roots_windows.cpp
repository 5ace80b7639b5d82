/*
 * Copies the certificates of the Windows ROOT store into vectors of their own, which stay valid
 * after the store is closed.
 */
#include "platform/trusted_roots.h"

#define WIN32_LEAN_AND_MEAN
#include <windows.h>
// The next header needs the one above.
#include <wincrypt.h>

namespace vh::platform {

std::vector<Bytes> trustedRoots() {
    const HCERTSTORE store = CertOpenSystemStoreW(0, L"ROOT");
    if (!store) return {};
    std::vector<Bytes> roots;
    // Each call frees the context it is given, so none is left over when the loop ends with null.
    for (PCCERT_CONTEXT root = nullptr; (root = CertEnumCertificatesInStore(store, root));)
        roots.emplace_back(root->pbCertEncoded, root->pbCertEncoded + root->cbCertEncoded);
    CertCloseStore(store, 0);
    return roots;
}

}  // namespace vh::platform
