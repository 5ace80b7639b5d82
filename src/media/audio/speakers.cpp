/*
 * Computes the gains that carry sound from one speaker layout to another, or from a position to
 * the speakers. The layout table gives the channel of each speaker, and the rest is written in
 * terms of speakers: a gain for one that the layout lacks simply vanishes. Downmixing routes each
 * input speaker on its own, then scales down the outputs that could overflow. Nothing here keeps
 * state, so any thread may call it.
 */
#include "media/audio/speakers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vh::audio {

namespace {

using enum Speaker;

// The square root of one half: two speakers at this gain give together the power of one at full
// gain.
constexpr float halfPower = 0.70710677F;

// Row n - 1 is the layout of n channels. The unnamed rest of a row is zero, which reads as Mono,
// so a row must be searched only up to its count, as speakersOf cuts it.
constexpr Speaker layouts[maxChannels][maxChannels] = {
    {Mono},
    {FrontLeft, FrontRight},
    {FrontLeft, FrontRight, LowFrequency},
    {FrontLeft, FrontRight, BackLeft, BackRight},
    {FrontLeft, FrontRight, LowFrequency, BackLeft, BackRight},
    {FrontLeft, FrontRight, FrontCenter, LowFrequency, BackLeft, BackRight},
    {FrontLeft, FrontRight, FrontCenter, LowFrequency, BackCenter, SideLeft, SideRight},
    {FrontLeft, FrontRight, FrontCenter, LowFrequency, BackLeft, BackRight, SideLeft, SideRight}};

bool has(int channels, Speaker speaker) { return speakerIndex(channels, speaker) >= 0; }

// Only these layouts have speakers both in front and behind, on both sides.
bool surrounds(int channels) { return channels == 4 || channels == 6 || channels == 8; }

// Gains for the channels of one layout, given by speaker. What the layout lacks is dropped.
struct SpeakerGains {
    int channels;
    Gains gains{};

    void add(Speaker speaker, float gain) {
        if (const int index = speakerIndex(channels, speaker); index >= 0) gains[index] += gain;
    }
    void addPair(Speaker left, Speaker right, float gain) {
        add(left, gain);
        add(right, gain);
    }
};

// Where one speaker of the source is heard in a target of at least two channels.
Gains routeOf(Speaker speaker, int source, int target) {
    SpeakerGains out{target};
    // For a back or side speaker that the target lacks. The other pair on the same side takes it,
    // at reduced gain if the source feeds that pair as well; failing that, the front does.
    const auto standIn = [&](Speaker partner, Speaker front) {
        if (has(target, partner)) return out.add(partner, has(source, partner) ? halfPower : 1);
        out.add(front, halfPower);
    };
    if (has(target, speaker)) {
        out.add(speaker, 1);
    } else if (speaker == Mono || speaker == FrontCenter) {
        out.addPair(FrontLeft, FrontRight, halfPower);
    } else if (speaker == BackLeft || speaker == SideLeft) {
        standIn(speaker == BackLeft ? SideLeft : BackLeft, FrontLeft);
    } else if (speaker == BackRight || speaker == SideRight) {
        standIn(speaker == BackRight ? SideRight : BackRight, FrontRight);
    } else if (speaker == BackCenter && has(target, BackLeft)) {
        out.addPair(BackLeft, BackRight, halfPower);
    } else if (speaker == BackCenter) {
        out.addPair(FrontLeft, FrontRight, 0.5F);
    }
    // A subwoofer channel matches no branch when the target has none, so its gains stay 0.
    return out.gains;
}

Matrix downmixToMono(int source) {
    Matrix matrix{};
    if (source <= 1) {
        matrix[0][0] = 1;
        return matrix;
    }
    // Goes by way of stereo, whose rows sum to at most 1, so their average does too.
    const Matrix stereo = downmixMatrix(source, 2);
    for (int i = 0; i < maxChannels; ++i) matrix[0][i] = (stereo[0][i] + stereo[1][i]) * 0.5F;
    return matrix;
}

// Where one side of a stereo track is heard.
Gains spreadOf(int target, Speaker front, Speaker back, Speaker side) {
    SpeakerGains out{target};
    // Takes effect only in a mono target, where the two sides add up to 1. The front, back and
    // side gains find no speaker there.
    out.add(Mono, 0.5F);
    if (!surrounds(target)) {
        out.add(front, 1);
        return out.gains;
    }
    for (const Speaker speaker : {front, back, side}) out.add(speaker, 0.5F);
    // Both sides reach the centre, which adds up to the 0.5 of the other speakers.
    out.add(FrontCenter, 0.25F);
    return out.gains;
}

}  // namespace

std::span<const Speaker> speakersOf(int channels) {
    const auto count = static_cast<std::size_t>(std::clamp(channels, 1, maxChannels));
    return {layouts[count - 1], count};
}

int speakerIndex(int channels, Speaker speaker) {
    const std::span<const Speaker> layout = speakersOf(channels);
    const auto found = std::ranges::find(layout, speaker);
    return found == layout.end() ? -1 : static_cast<int>(found - layout.begin());
}

Matrix downmixMatrix(int source, int target) {
    if (target <= 1) return downmixToMono(source);
    Matrix matrix{};
    const std::span<const Speaker> inputs = speakersOf(source);
    for (std::size_t i = 0; i < inputs.size(); ++i) {
        const Gains route = routeOf(inputs[i], source, target);
        for (int j = 0; j < maxChannels; ++j) matrix[j][i] = route[j];
    }
    // Keeps full-scale inputs from overflowing. From 5.1 to stereo, the left row holds 1 for the
    // front and 0.707 each for centre and back, 2.414 in all, and becomes 0.414, 0.293 and 0.293.
    for (Gains& row : matrix)
        if (const float sum = std::accumulate(row.begin(), row.end(), 0.0F); sum > 1)
            for (float& gain : row) gain /= sum;
    return matrix;
}

Matrix spreadMatrix(int source, int target) {
    if (source > 2) return downmixMatrix(source, target);
    target = std::clamp(target, 1, maxChannels);
    const Gains left = spreadOf(target, FrontLeft, BackLeft, SideLeft);
    const Gains right = spreadOf(target, FrontRight, BackRight, SideRight);
    Matrix matrix{};
    for (int j = 0; j < maxChannels; ++j) {
        matrix[j][0] = left[j];
        // A mono source has both sides in column 0, so the right is added to the left already
        // there.
        matrix[j][source == 2 ? 1 : 0] += right[j];
    }
    return matrix;
}

Gains panGains(int channels, float x, float y) {
    if (channels <= 1) return {1};
    // The squares of two opposite shares sum to 1, so the power stays even as a sound moves
    // across. At x = 0.5, left is 0.5 and right 0.866. The clamp keeps the root's argument from
    // going negative when x or y is out of range.
    const auto share = [](float towards) { return std::sqrt(std::clamp((1 + towards) / 2, 0.0F, 1.0F)); };
    const float left = share(-x), right = share(x);
    if (!surrounds(channels)) return {left, right};
    constexpr float fill = 0.7F;  // of the speakers between the corners
    const float front = share(-y), back = share(y);
    SpeakerGains out{channels};
    out.add(FrontLeft, left * front);
    out.add(FrontRight, right * front);
    // Strongest for a sound in the middle and gone at either edge, where the corner speaker alone
    // carries the front.
    out.add(FrontCenter, fill * (1 - std::abs(x)) * front);
    out.add(BackLeft, left * back);
    out.add(BackRight, right * back);
    // The sides take no account of y, so they stay level while a sound moves from front to rear.
    out.add(SideLeft, fill * left);
    out.add(SideRight, fill * right);
    return out.gains;
}

}  // namespace vh::audio
