#include "base/report.h"

#include "base/ascii.h"
#include "base/utf8.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdarg>
#include <cstdio>
#include <functional>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

namespace vh {

namespace {

std::string formattedList(const char* format, std::va_list values) {
    std::va_list again;
    va_copy(again, values);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(length > 0 ? static_cast<std::size_t>(length) : 0, '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, values);
    return text;
}

// Beyond ASCII, terminals also obey the second set of control characters and the marks of writing direction.
bool isHarmless(char32_t character) {
    constexpr std::pair<char32_t, char32_t> obeyed[] = {
        {0, 0x1F},        {0x7F, 0x9F},     {0x61C, 0x61C},   {0x200B, 0x200F},   {0x2028, 0x202E},
        {0x2060, 0x206F}, {0xFEFF, 0xFEFF}, {0xFFF9, 0xFFFD}, {0xE0000, 0x10FFFF}};
    return std::ranges::none_of(
        obeyed, [&](const auto& range) { return character >= range.first && character <= range.second; });
}

}  // namespace

// Shared with the thread, which may hang in its last print when the program ends.
struct LogWriter::Queue {
    Print print;
    std::mutex mutex;
    std::condition_variable changed;
    std::string lines;  // also those that are being printed
    std::size_t leftOut = 0;
    bool closed = false;

    std::string noteOfGap() const {
        return leftOut ? formatted("(%zu lines left out: nobody was reading)\n", leftOut) : "";
    }

    void add(const std::string& line) {
        constexpr std::size_t most = 256 << 10;
        const std::lock_guard lock(mutex);
        const std::string gap = noteOfGap();
        if (lines.size() + gap.size() + line.size() > most) {
            ++leftOut;
            return;
        }
        lines += gap + line;
        leftOut = 0;
        changed.notify_all();
    }

    void work() {
        std::unique_lock lock(mutex);
        for (;;) {
            changed.wait(lock, [this] { return closed || !lines.empty(); });
            if (lines.empty()) return;
            const std::string batch = lines;
            lock.unlock();
            print(batch);
            lock.lock();
            lines.erase(0, batch.size());
            changed.notify_all();
        }
    }

    void finish() {
        std::unique_lock lock(mutex);
        lines += noteOfGap();
        closed = true;
        changed.notify_all();
        changed.wait_for(lock, std::chrono::seconds(1), [this] { return lines.empty(); });
    }
};

namespace {

void printToErrorStream(const std::string& lines) { std::fwrite(lines.data(), 1, lines.size(), stderr); }

// A plain pointer, because lines may still come while the program's statics are being destroyed.
std::mutex outletMutex;
LogWriter::Queue* outlet = nullptr;

void printLine(std::string_view text) {
    const std::string line = harmless(text) + '\n';
    const std::lock_guard lock(outletMutex);
    if (outlet) outlet->add(line);
    else printToErrorStream(line);
}

}  // namespace

std::string formatted(const char* format, ...) {
    std::va_list values;
    va_start(values, format);
    std::string text = formattedList(format, values);
    va_end(values);
    return text;
}

std::string harmless(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const std::string_view before = text;
        const bool keeps = isHarmless(takeCharacter(text));
        for (const char byte : before.substr(0, before.size() - text.size()))
            if (keeps) result += byte;
            else result += formatted("\\x%02x", static_cast<unsigned char>(byte));
    }
    return result;
}

void logLine(const char* format, ...) {
    std::va_list values;
    va_start(values, format);
    const std::string text = formattedList(format, values);
    va_end(values);
    printLine(text);
}

void reportOnce(const std::string& line) {
    // Strangers' maps and mods can have any number of faults, and each may quote a name of megabytes.
    constexpr std::size_t most = 10000;
    static std::mutex mutex;
    static std::set<std::size_t> reported;  // By their hashes.
    const std::lock_guard lock(mutex);
    if (reported.size() < most && reported.insert(std::hash<std::string>()(line)).second) printLine(line);
}

LogWriter::LogWriter(Print print) : queue(std::make_shared<Queue>()) {
    queue->print = print ? std::move(print) : printToErrorStream;
    std::thread([shared = queue] { shared->work(); }).detach();
    const std::lock_guard lock(outletMutex);
    outlet = queue.get();
}

LogWriter::~LogWriter() {
    {
        const std::lock_guard lock(outletMutex);
        outlet = nullptr;
    }
    queue->finish();
}

}  // namespace vh
