#pragma once

// FFmpeg's messages may quote the address of a stream, which ends in the key. So those of a stream's worker
// are never printed; all that is kept of them is whether a certificate was refused, which no result code
// tells.
namespace vh::video {

// Takes effect once in a process. The messages of other threads are printed as before.
void installLogFilter();

// These are for the calling thread.
void keepLogPrivate();
bool certificateWasRejected();
void forgetRejectedCertificate();

}  // namespace vh::video
