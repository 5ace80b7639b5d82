#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vh {

// Overwrites with zeros in a way that the optimiser may not drop.
inline void wipe(void* data, std::size_t size) {
    volatile unsigned char* const bytes = static_cast<unsigned char*>(data);
    for (std::size_t i = 0; i < size; ++i) bytes[i] = 0;
}

// Leaves the text empty. What a longer text left behind its end is overwritten too.
inline void wipe(std::string& text) {
    text.resize(text.capacity());
    wipe(text.data(), text.size());
    text.clear();
}

// A password, token or key. It leaves no copy in freed memory, and it converts to nothing by itself, so that
// it cannot slip into a log line.
class Secret {
  public:
    Secret() = default;
    explicit Secret(std::string_view value) : text(value) {}
    Secret(const Secret&) = default;
    Secret(Secret&& other) : text(other.text) { other.clear(); }
    Secret& operator=(Secret other) {
        text.swap(other.text);
        return *this;
    }
    ~Secret() { clear(); }

    std::string_view view() const { return text; }
    const char* c_str() const { return text.c_str(); }
    std::size_t size() const { return text.size(); }
    bool empty() const { return text.empty(); }
    bool operator==(const Secret&) const = default;

    void append(std::string_view more) {
        // Growing in place would free the old block unwiped.
        Secret longer;
        longer.text.reserve(text.size() + more.size());
        longer.text.append(text).append(more);
        text.swap(longer.text);
    }
    // Keeps at most the first `length` bytes.
    void cut(std::size_t length) { *this = Secret(view().substr(0, length)); }
    void clear() { wipe(text); }

  private:
    std::string text;
};

}  // namespace vh
