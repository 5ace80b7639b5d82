#pragma once

namespace vh {
class Gpu;
}

namespace vh::client {

class VoiceChat;
struct Seats;

// Lists who is talking, at the left edge of the renderer's viewport, which is `width` wide. The list begins
// at `top`, and moves `top` below itself.
void drawVoiceIndicator(Gpu& gpu, const VoiceChat& chat, const Seats& seats, int width, float& top);

}  // namespace vh::client
