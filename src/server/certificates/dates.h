#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vh::srv::acme {

// Seconds since 1970 in UTC. Certificates and their schedules outlive the process, so they go by the
// calendar.
using UnixTime = std::int64_t;

UnixTime unixNow();

// Months and days count from 1. A day past the end of its month counts on into the next.
struct Date {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};
// Returns nothing when a field is out of its range.
std::optional<UnixTime> unixTime(const Date& date);

// Reads "2025-03-01T12:00:00.5+01:00".
std::optional<UnixTime> rfc3339(std::string_view text);
// Reads "Sat, 01 Mar 2025 12:00:00 GMT".
std::optional<UnixTime> httpDate(std::string_view text);
// Writes "2025-03-01 12:00:00 UTC".
std::string utcText(UnixTime time);

}  // namespace vh::srv::acme
