/*
 * Converts between seconds since 1970 and the written forms of a moment. Both readers run a
 * Scanner over the text from left to right, collect the fields in a Date and leave the ranges and
 * the counting of days to unixTime. A mismatch does not stop the scan but clears a flag, so a
 * reader judges the whole text once, at its end. utcText goes the other way.
 */
#include "server/certificates/dates.h"

#include "base/ascii.h"
#include "base/report.h"

#include <algorithm>
#include <chrono>

namespace vh::srv::acme {

namespace {

namespace chrono = std::chrono;

// Takes a text apart from the left. After the first mismatch `ok` stays false.
struct Scanner {
    std::string_view rest;
    bool ok = true;

    bool atDigit() const { return !rest.empty() && rest[0] >= '0' && rest[0] <= '9'; }

    // The case of letters does not count.
    bool skip(std::string_view word) {
        // substr stops at the end of the text, so a rest that is too short simply fails to match.
        // A failed match consumes nothing and leaves `ok` alone, which lets callers try optional
        // parts.
        const bool found = sameName(rest.substr(0, word.size()), word);
        if (found) rest.remove_prefix(word.size());
        return found;
    }

    // Needs exactly `digits` digits and then the follower: with two digits wanted, "7:" stops
    // after the 7 and clears `ok`. The value is then partial and must not be used.
    int number(int digits, std::string_view follower = "") {
        int value = 0;
        for (; digits > 0 && atDigit(); --digits, rest.remove_prefix(1)) value = value * 10 + (rest[0] - '0');
        ok = ok && digits == 0 && skip(follower);
        return value;
    }

    // Returns the place of the word in the list, counted from 1.
    int oneOf(std::initializer_list<std::string_view> words, std::string_view follower) {
        // The search stops at the first match, and by then `skip` has already taken that word off
        // the text.
        const auto found = std::ranges::find_if(words, [&](std::string_view word) { return skip(word); });
        ok = ok && found != words.end() && skip(follower);
        return static_cast<int>(found - words.begin()) + 1;
    }
};

void readTimeOfDay(Scanner& in, Date& date) {
    date.hour = in.number(2, ":");
    date.minute = in.number(2, ":");
    date.second = in.number(2);
}

// Returns by how many seconds the zone is ahead of UTC.
int readZone(Scanner& in) {
    if (in.skip("Z")) return 0;
    const int sign = in.oneOf({"+", "-"}, "") == 1 ? 1 : -1;
    const int hours = in.number(2, ":");
    const int minutes = in.number(2);
    in.ok = in.ok && hours < 24 && minutes < 60;
    // "+01:30" gives 5400, and "-01:30" gives -5400.
    return sign * (hours * 3600 + minutes * 60);
}

}  // namespace

UnixTime unixNow() {
    return chrono::floor<chrono::seconds>(chrono::system_clock::now()).time_since_epoch().count();
}

std::optional<UnixTime> unixTime(const Date& d) {
    if (d.month < 1 || d.month > 12 || d.day < 1 || d.day > 31 || d.hour > 23 || d.minute > 59 ||
        d.second > 60)
        return {};
    const UnixTime days = chrono::sys_days(chrono::year(d.year) / d.month / d.day).time_since_epoch().count();
    // A leap second has no number of its own in Unix time, so 23:59:60 counts as 23:59:59.
    return days * 86400 + d.hour * 3600 + d.minute * 60 + std::min(d.second, 59);
}

std::optional<UnixTime> rfc3339(std::string_view text) {
    Scanner in{text};
    Date date;
    date.year = in.number(4, "-");
    date.month = in.number(2, "-");
    date.day = in.number(2, "T");
    readTimeOfDay(in, date);
    // A fraction needs at least one digit after its point. Its value is dropped, so the time is
    // rounded down to the second.
    if (in.skip(".")) {
        do in.number(1);
        while (in.atDigit());
    }
    const int ahead = readZone(in);
    const std::optional<UnixTime> local = unixTime(date);
    if (!in.ok || !in.rest.empty() || !local) return {};
    // A zone ahead of UTC reaches the same clock time earlier: 12:00 at +01:00 is 11:00 UTC.
    return *local - ahead;
}

std::optional<UnixTime> httpDate(std::string_view text) {
    Scanner in{text};
    Date date;
    in.oneOf({"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"}, ", ");
    date.day = in.number(2, " ");
    date.month =
        in.oneOf({"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"}, " ");
    date.year = in.number(4, " ");
    readTimeOfDay(in, date);
    return in.ok && in.skip(" GMT") ? unixTime(date) : std::nullopt;
}

std::string utcText(UnixTime time) {
    const chrono::sys_seconds moment{chrono::seconds(time)};
    // floor rounds towards the past even before 1970, so `second` stays between 0 and 86399. A
    // time of -1 gives 1969-12-31 and 86399, which is written as 23:59:59.
    const chrono::sys_days midnight = chrono::floor<chrono::days>(moment);
    const chrono::year_month_day date(midnight);
    const int second = static_cast<int>((moment - midnight).count());
    return formatted("%04d-%02u-%02u %02d:%02d:%02d UTC", static_cast<int>(date.year()),
                     static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()), second / 3600,
                     second / 60 % 60, second % 60);
}

}  // namespace vh::srv::acme
