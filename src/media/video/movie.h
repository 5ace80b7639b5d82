#pragma once

#include "base/bytes.h"

#include <memory>

namespace vh::video {

// Decodes a movie that lies in memory, a picture at a time, on the calling thread. The bytes may be
// anybody's: whatever they say, no other file and no address is opened.
class Movie {
  public:
    static constexpr int largestSide = 8192;

    Movie();
    Movie(Movie&&) noexcept;
    Movie& operator=(Movie&&) noexcept;
    ~Movie();

    // False when the bytes cannot be played; the movie is then closed. Sound that cannot be decoded is left
    // out.
    bool open(Bytes bytes);
    bool isOpen() const { return decoder != nullptr; }
    void close();

    // The size of the latest picture, and 0 while the movie is closed.
    int width() const { return facts.width; }
    int height() const { return facts.height; }
    double fps() const { return facts.fps; }
    // The width of a pixel divided by its height.
    double pixelAspect() const { return facts.pixelAspect; }
    // An estimate, or 0 when the file does not tell.
    int frameCount() const { return facts.frameCount; }
    // Both are 0 for a movie without sound.
    int audioRate() const { return facts.audioRate; }
    int audioChannels() const { return facts.audioChannels; }

    // Replaces `rgba` with the next picture, top row first. False at the end and at damage.
    bool nextFrame(Bytes& rgba);
    // Appends the sound that was passed on the way to the pictures so far, as interleaved 16-bit samples. Of
    // sound that nobody takes, the newest 2 MiB are kept.
    void drainAudio(Bytes& out);
    // Goes back to the first picture. Sound that has been decoded stays.
    void rewind();

  private:
    struct Decoder;
    struct Facts {
        int width = 0, height = 0;
        double fps = 30, pixelAspect = 1;
        int frameCount = 0;
        int audioRate = 0, audioChannels = 0;
    };

    std::unique_ptr<Decoder> decoder;
    Facts facts;
};

}  // namespace vh::video
