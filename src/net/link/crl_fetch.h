#pragma once

#include <string>

namespace vh::net {

// Downloads a revocation list over plain HTTP/1.0, within one time limit for all of it. It follows no
// redirect and decodes no encoding. False leaves the reason in `error`.
bool fetchCrl(const std::string& url, int timeoutMs, std::string& crlDer, std::string& error);

}  // namespace vh::net
