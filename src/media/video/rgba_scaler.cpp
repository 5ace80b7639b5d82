#include "media/video/rgba_scaler.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <span>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace vh::video {
namespace {

constexpr int one = 1 << 14;
constexpr int downShift = 8, acrossShift = 20;  // Together they take both weights out again.

// Both return the first source pixel of a position and fill in the weights from there on.
int areaWeights(std::int64_t source, std::int64_t target, int position, std::span<std::int16_t> weights) {
    const std::int64_t begin = position * source, end = begin + source, first = begin / target;
    for (std::int64_t k = first; k * target < end; ++k) {
        const std::int64_t overlap = std::min(end, (k + 1) * target) - std::max(begin, k * target);
        weights[k - first] = static_cast<std::int16_t>((overlap * one + source / 2) / source);
    }
    *std::ranges::max_element(weights) += one - std::accumulate(weights.begin(), weights.end(), 0);
    return static_cast<int>(first);
}

int linearWeights(std::int64_t source, std::int64_t target, int position, std::span<std::int16_t> weights) {
    const std::int64_t pixel = 2 * target;
    const std::int64_t centre =
        std::clamp<std::int64_t>(source * (2 * position + 1) - target, 0, (source - 1) * pixel);
    weights[1] = static_cast<std::int16_t>(centre % pixel * one / pixel);
    weights[0] = static_cast<std::int16_t>(one - weights[1]);
    return static_cast<int>(centre / pixel);
}

#ifdef __SSE2__

__m128i load(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }

__m128i pairAt(const std::int16_t* weights) {
    std::int32_t both;
    std::memcpy(&both, weights, sizeof both);
    return _mm_set1_epi32(both);
}

// Both do as many places as fill whole vectors, and return how many those were.
int filterDownFast(std::span<const std::uint8_t* const> rows, const std::int16_t* weights, int bytes,
                   std::int16_t* out) {
    const __m128i zero = _mm_setzero_si128(), half = _mm_set1_epi32(1 << (downShift - 1));
    int at = 0;
    for (; at + 16 <= bytes; at += 16) {
        __m128i a = half, b = half, c = half, d = half;
        for (std::size_t tap = 0; tap < rows.size(); tap += 2) {
            const __m128i upper = load(rows[tap] + at), lower = load(rows[tap + 1] + at);
            const __m128i left = _mm_unpacklo_epi8(upper, lower), right = _mm_unpackhi_epi8(upper, lower);
            const __m128i pair = pairAt(weights + tap);
            a = _mm_add_epi32(a, _mm_madd_epi16(_mm_unpacklo_epi8(left, zero), pair));
            b = _mm_add_epi32(b, _mm_madd_epi16(_mm_unpackhi_epi8(left, zero), pair));
            c = _mm_add_epi32(c, _mm_madd_epi16(_mm_unpacklo_epi8(right, zero), pair));
            d = _mm_add_epi32(d, _mm_madd_epi16(_mm_unpackhi_epi8(right, zero), pair));
        }
        auto* const into = reinterpret_cast<__m128i*>(out + at);
        _mm_storeu_si128(into, _mm_packs_epi32(_mm_srai_epi32(a, downShift), _mm_srai_epi32(b, downShift)));
        _mm_storeu_si128(into + 1,
                         _mm_packs_epi32(_mm_srai_epi32(c, downShift), _mm_srai_epi32(d, downShift)));
    }
    return at;
}

int filterAcrossFast(const std::int16_t* row, std::span<const int> first, const std::int16_t* weights,
                     int taps, std::uint8_t* out) {
    const __m128i half = _mm_set1_epi32(1 << (acrossShift - 1));
    const auto term = [&](int x, int tap) {
        const __m128i two = load(row + 4 * (first[x] + tap));
        return _mm_madd_epi16(_mm_unpacklo_epi16(two, _mm_srli_si128(two, 8)),
                              pairAt(weights + x * taps + tap));
    };
    int x = 0;
    for (; x + 4 <= std::ssize(first); x += 4) {
        __m128i a = half, b = half, c = half, d = half;
        for (int tap = 0; tap < taps; tap += 2) {
            a = _mm_add_epi32(a, term(x, tap));
            b = _mm_add_epi32(b, term(x + 1, tap));
            c = _mm_add_epi32(c, term(x + 2, tap));
            d = _mm_add_epi32(d, term(x + 3, tap));
        }
        const __m128i left = _mm_packs_epi32(_mm_srai_epi32(a, acrossShift), _mm_srai_epi32(b, acrossShift));
        const __m128i right = _mm_packs_epi32(_mm_srai_epi32(c, acrossShift), _mm_srai_epi32(d, acrossShift));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(out + 4 * x), _mm_packus_epi16(left, right));
    }
    return x;
}

#else

int filterDownFast(auto&&...) { return 0; }
int filterAcrossFast(auto&&...) { return 0; }

#endif

void filterDown(std::span<const std::uint8_t* const> rows, const std::int16_t* weights, int bytes,
                std::int16_t* out) {
    for (int at = filterDownFast(rows, weights, bytes, out); at < bytes; ++at) {
        int sum = 1 << (downShift - 1);
        for (std::size_t tap = 0; tap < rows.size(); ++tap) sum += weights[tap] * rows[tap][at];
        out[at] = static_cast<std::int16_t>(sum >> downShift);
    }
}

void filterAcross(const std::int16_t* row, std::span<const int> first, const std::int16_t* weights, int taps,
                  std::uint8_t* out) {
    for (int x = filterAcrossFast(row, first, weights, taps, out); x < std::ssize(first); ++x)
        for (int channel = 0; channel < 4; ++channel) {
            int sum = 1 << (acrossShift - 1);
            for (int tap = 0; tap < taps; ++tap)
                sum += weights[x * taps + tap] * row[4 * (first[x] + tap) + channel];
            out[4 * x + channel] = static_cast<std::uint8_t>(std::clamp(sum >> acrossShift, 0, 255));
        }
}

}  // namespace

void RgbaScaler::Axis::build(int sourceLength, int targetLength) {
    if (source == sourceLength && target == targetLength) return;
    source = sourceLength;
    target = targetLength;
    const bool shrinks = target < source;
    int most = 2;
    for (std::int64_t i = 0; shrinks && i < target; ++i)
        most = std::max<int>(most, ((i + 1) * source + target - 1) / target - i * source / target);
    taps = most + most % 2;
    first.resize(target);
    weights.assign(std::size_t(target) * taps, 0);
    for (int i = 0; i < target; ++i) {
        const auto own = std::span(weights).subspan(std::size_t(i) * taps, taps);
        first[i] = shrinks ? areaWeights(source, target, i, own) : linearWeights(source, target, i, own);
    }
}

int RgbaScaler::usualHelpers() {
    const unsigned threads = std::thread::hardware_concurrency();
    return threads >= 16 ? 4 : threads >= 8 ? 2 : threads >= 4 ? 1 : 0;
}

RgbaScaler::RgbaScaler(int helperCount) : scratch(helperCount + 1) {
    for (int index = 1; index <= helperCount; ++index)
        helpers.emplace_back([this, index](std::stop_token stop) { helper(stop, index); });
}

void RgbaScaler::scale(const RgbaSource& from, const RgbaTarget& to) {
    if (std::min({from.width, from.height, to.width, to.height}) < 1) return;
    if (from.width == to.width && from.height == to.height) {
        for (int y = 0; y < to.height; ++y) std::copy_n(from.at(0, y), 4 * to.width, to.at(0, y));
        return;
    }
    source = from;
    target = to;
    across.build(from.width, to.width);
    down.build(from.height, to.height);
    for (Scratch& own : scratch) {
        own.row.resize(4 * std::size_t(from.width + across.taps));  // Spare weights reach past the row.
        own.sourceRows.resize(down.taps);
    }

    // For a small picture, waking the helpers costs more than they save.
    const std::int64_t pixels = std::int64_t{from.width} * from.height + std::int64_t{to.width} * to.height;
    if (helpers.empty() || pixels < 1'000'000 || to.height < 8) return band(0, 1);
    std::unique_lock lock(mutex);
    ++generation;
    working = static_cast<int>(helpers.size());
    lock.unlock();
    workGiven.notify_all();
    band(0, static_cast<int>(scratch.size()));
    lock.lock();
    workDone.wait(lock, [this] { return working == 0; });
}

void RgbaScaler::helper(std::stop_token stop, int index) {
    std::unique_lock lock(mutex);
    for (std::uint64_t served = 0; workGiven.wait(lock, stop, [&] { return generation != served; });
         ++served) {
        lock.unlock();
        band(index, static_cast<int>(scratch.size()));
        lock.lock();
        if (--working == 0) workDone.notify_one();
    }
}

void RgbaScaler::band(int index, int bands) {
    Scratch& own = scratch[index];
    for (int y = target.height * index / bands; y < target.height * (index + 1) / bands; ++y) {
        for (int tap = 0; tap < down.taps; ++tap)
            own.sourceRows[tap] = source.at(0, std::min(down.first[y] + tap, source.height - 1));
        filterDown(own.sourceRows, down.weightsAt(y), 4 * source.width, own.row.data());
        filterAcross(own.row.data(), across.first, across.weights.data(), across.taps, target.at(0, y));
    }
}

}  // namespace vh::video
