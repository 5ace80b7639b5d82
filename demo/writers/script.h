#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Unit scripts, written in C++ as they would be in their own language:
//
//     script.function("AimPrimary", [&] {
//         const Variable heading = script.local(), pitch = script.local();
//         script.turn(turret, Axis::Y, heading, degrees(120));
//         script.waitForTurn(turret, Axis::Y);
//         script.giveBack(1);
//     });
namespace vh::demo {

// Angles are 16 bits a turn, lengths are 16.16 map units. Speeds are the same a second.
constexpr std::int32_t degrees(double angle) { return static_cast<std::int32_t>(angle * 65536 / 360); }
constexpr std::int32_t length(double units) { return static_cast<std::int32_t>(units * 65536); }

enum class Axis : std::uint32_t { X, Y, Z };

// Code that leaves one value on the stack.
struct Value {
    std::vector<std::uint32_t> words;

    Value(std::int32_t constant);
    explicit Value(std::vector<std::uint32_t> code) : words(std::move(code)) {}
};

// One that threads share, or a local one of the function. Arguments are the first locals.
struct Variable {
    bool shared = false;
    std::uint32_t number = 0;

    operator Value() const;
};

Value operator-(const Value& a);
Value operator!(const Value& a);
Value operator+(const Value& a, const Value& b);
Value operator-(const Value& a, const Value& b);
Value operator*(const Value& a, const Value& b);
Value operator/(const Value& a, const Value& b);
Value operator<(const Value& a, const Value& b);
Value operator>(const Value& a, const Value& b);
Value operator==(const Value& a, const Value& b);

// What a script reads and sets of its unit.
enum class Fact : std::int32_t {
    Active = 1,
    Health = 4,  // percent
    ReadyToBuild = 5,
    Busy = 6,
    PlaceOfPiece = 7,  // x and z in one number
    PlaceOfUnit = 9,
    HeadingTo = 12,    // the difference of two places, against the unit's back
    DistanceTo = 13,   // the difference of two places
    LeftToBuild = 17,  // percent; 0 = finished
    YardOpen = 18,
    ClearTheYard = 19,
};

class Script {
  public:
    using Body = std::function<void()>;

    std::uint32_t piece(std::string_view name);  // names it on first use
    Variable shared();
    Variable local();  // only at the start of a function: each one takes a place on the stack

    void function(std::string_view name, const Body& body);
    void set(Variable variable, const Value& value);
    void set(Fact fact, const Value& value);
    Value get(Fact fact) const;
    Value get(Fact fact, const Value& of) const;  // of a unit, a piece, a place
    Value random(std::int32_t low, std::int32_t high) const;
    void when(const Value& condition, const Body& then);
    void repeatWhile(const Value& condition, const Body& body);
    void forever(const Body& body);
    void giveBack(const Value& value);

    void start(std::string_view function, const std::vector<Value>& arguments = {});
    void call(std::string_view function, const std::vector<Value>& arguments = {});
    void signal(std::int32_t threads);      // ends every thread with one of these marks
    void markThread(std::int32_t threads);  // functions that this one starts inherit the mark
    void sleep(const Value& milliseconds);

    // Forwards is -z on the model, but a move along x or z counts the other way round.
    void move(std::uint32_t piece, Axis axis, const Value& to, const Value& speed);
    void moveNow(std::uint32_t piece, Axis axis, const Value& to);
    void turn(std::uint32_t piece, Axis axis, const Value& to, const Value& speed);
    void turnNow(std::uint32_t piece, Axis axis, const Value& to);
    void spin(std::uint32_t piece, Axis axis, const Value& speed, const Value& acceleration);
    void stopSpin(std::uint32_t piece, Axis axis, const Value& deceleration);
    void waitForTurn(std::uint32_t piece, Axis axis);
    void waitForMove(std::uint32_t piece, Axis axis);
    void show(std::uint32_t piece);
    void hide(std::uint32_t piece);
    void dontCache(std::uint32_t piece);  // its textures animate, and it casts no shadow
    void dontShade(std::uint32_t piece);
    void emit(std::uint32_t piece, std::int32_t effect);
    void attach(const Value& unit, std::int32_t piece);  // -1 stows it away
    void drop(const Value& unit);
    void explode(std::uint32_t piece, std::int32_t how);
    void playSound(std::string_view name);  // makes the file a version 6 one

    bool has(std::string_view function) const;
    Bytes write() const;

  private:
    struct Function {
        std::string name;
        std::uint32_t code = 0;
        bool defined = false;
    };

    std::uint32_t numberOf(std::string_view function);
    void add(std::initializer_list<std::uint32_t> words) { code.insert(code.end(), words); }
    void add(const Value& value) { code.insert(code.end(), value.words.begin(), value.words.end()); }
    void addCall(std::uint32_t op, std::string_view function, const std::vector<Value>& arguments);
    void addMotion(std::uint32_t op, std::uint32_t piece, Axis axis, std::initializer_list<Value> operands);

    std::vector<Function> functions;
    std::vector<std::string> pieces, sounds;
    std::vector<std::uint32_t> code;
    std::uint32_t sharedCount = 0, localCount = 0;
};

}  // namespace vh::demo
