/*
 * Stands in for the game when the path search is tested. The search asks it which seats and units
 * take part, where a unit starts and what kind of ground a cell has, and hands the finished route
 * back. Each prepare, release and deliver is written to one log in the order it happens, so a test
 * can compare the whole course of a search as text.
 */
#pragma once

#include "sim/search/path_service.h"

#include <map>
#include <string>
#include <vector>

namespace vh::sim::test {

// A host over a grid drawn as text: '#' blocks, 'r' is rough, 'b' another body, '=' road, all else plain.
struct DrawnGrid : PathHost {
    explicit DrawnGrid(std::vector<std::string> drawn) : rows(std::move(drawn)) {}
    DrawnGrid(std::int32_t width, std::int32_t height)
        : rows(static_cast<std::size_t>(height), std::string(static_cast<std::size_t>(width), '.')) {}

    // The span points into seatsOf, so it ends when that player's list is changed.
    std::span<const std::int32_t> seats(int player) const override {
        const auto found = seatsOf.find(player);
        return found == seatsOf.end() ? std::span<const std::int32_t>() : found->second;
    }
    // Unit 0 is turned away unless a test sets refused to another id.
    bool admits(std::int32_t unit) override { return unit != refused; }
    PathStart prepare(std::int32_t unit, Standing) override {
        log += "prepare " + std::to_string(unit) + "\n";
        return start;
    }
    int classOf(std::int32_t, PathCell cell) override {
        // Off the drawing counts as blocked. This has to come first, because the rows are indexed
        // without a check.
        if (cell.x < 0 || cell.z < 0 || cell.x >= width() || cell.z >= height()) return 0;
        switch (rows[static_cast<std::size_t>(cell.z)][static_cast<std::size_t>(cell.x)]) {
            case '#':
                return 0;
            case 'r':
                return 4;
            case 'b':
                return 5;
            case '=':
                return 7;
            default:
                return 6;
        }
    }
    void release(std::int32_t unit) override { log += "release " + std::to_string(unit) + "\n"; }
    void deliver(std::int32_t unit, const PathRoute& route, Fixed, Fixed) override {
        // A route without corners is logged as "nothing", which tells a failed search from a found
        // path.
        log += "deliver " + std::to_string(unit) + (route.corners.empty() ? " nothing\n" : "\n");
        delivered.push_back(unit);
        lastRoute = route;
    }

    // Needs at least one row, and takes the first as the width of all.
    std::int32_t width() const { return static_cast<std::int32_t>(rows[0].size()); }
    std::int32_t height() const { return static_cast<std::int32_t>(rows.size()); }
    PathTask task(const PathGoal& goal) const { return {.goal = goal, .width = width(), .height = height()}; }

    std::vector<std::string> rows;
    std::map<int, std::vector<std::int32_t>> seatsOf;
    PathStart start;
    std::int32_t refused = 0;
    std::string log;
    std::vector<std::int32_t> delivered;
    PathRoute lastRoute;
};

}  // namespace vh::sim::test
