/*
 * Sends FFmpeg's messages through one callback for the whole process, which decides by flags of
 * the calling thread. A private thread prints nothing; its TLS errors are only searched for a
 * word. A hit sets a flag that stays until the same thread forgets it, so it has to be cleared
 * before each new attempt.
 */
#include "media/video/stream_log.h"

#include "base/ascii.h"
#include "base/secret.h"
#include "media/video/ffmpeg.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>

namespace vh::video {
namespace {

thread_local bool privateStreamLog = false, tlsCertificateRejected = false;

bool isOfTls(void* context) {
    // By FFmpeg's convention a logging context begins with a pointer to its AVClass, so this cast
    // needs no knowledge of the type.
    const AVClass* const kind = context ? *static_cast<const AVClass**>(context) : nullptr;
    const char* const name = kind && kind->item_name ? kind->item_name(context) : nullptr;
    return name && std::string_view(name) == "tls";
}

void logCallback(void* context, int level, const char* format, va_list arguments) {
    if (!privateStreamLog) return av_log_default_callback(context, level, format, arguments);
    if (level > AV_LOG_ERROR || !isOfTls(context)) return;
    char text[256] = {};
    std::vsnprintf(text, sizeof text, format, arguments);
    for (char& c : text) c = lowered(c);
    if (std::string_view(text).find("certificate") != std::string_view::npos) tlsCertificateRejected = true;
    wipe(text, sizeof text);
}

}  // namespace

void installLogFilter() {
    static std::once_flag installed;
    std::call_once(installed, [] { av_log_set_callback(logCallback); });
}

void keepLogPrivate() { privateStreamLog = true; }
bool certificateWasRejected() { return tlsCertificateRejected; }
void forgetRejectedCertificate() { tlsCertificateRejected = false; }

}  // namespace vh::video
