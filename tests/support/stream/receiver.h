#pragma once

#include "media/video/stream_records.h"
#include "platform/process.h"
#include "tests/support/stream/footage.h"
#include "tests/support/temp_folder.h"

#include <atomic>
#include <optional>
#include <thread>

namespace vh::test {

// A streaming service on this machine: nginx with its RTMP module behind TLS. It keeps each stream in a file
// that is named after the key.
class Receiver {
  public:
    explicit Receiver(const std::string& certifiedName = "localhost");

    // It trusts the receiver's certificate, and retries at once.
    video::StreamService service() const { return serviceAt(securePort); }
    video::StreamService serviceAt(std::uint16_t port) const;
    Footage recording(const std::string& key) const { return {folder.path / (key + ".flv")}; }

    void start();
    // Returns when its files are complete.
    void stop() { nginx.reset(); }

    const TempFolder folder;
    const std::uint16_t plainPort, securePort;

  private:
    std::optional<platform::Process> nginx;
};

// Stands in front of a receiver with its certificate, takes one connection, and misbehaves when it is told
// to.
class Relay {
  public:
    enum class Manner {
        Forwards,
        HangsUp,  // It says goodbye as TLS wants it, and then reads on, so that the sender gets no reset.
        Stalls    // It keeps the connection and reads no more.
    };

    explicit Relay(const Receiver& behind);
    ~Relay();

    std::atomic<Manner> manner = Manner::Forwards;
    const std::uint16_t port;

  private:
    void run(std::stop_token stop);

    const Receiver& receiver;
    const int listener;
    std::jthread thread;
};

}  // namespace vh::test
