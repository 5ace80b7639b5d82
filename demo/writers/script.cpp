/*
 * Assembles unit scripts: calls on Script append 32-bit words to one code vector, and write() lays
 * that out as a file with its tables. Expressions are built apart, as Value objects that hold
 * stack code, and enter the script when a statement adds them. Functions, pieces and sounds go by
 * an index given at first mention, so a function can be called before its body exists. Bodies run
 * at once while they are recorded, so the order of the C++ calls is the order of the code, and
 * write() belongs after the last function.
 */
#include "demo/writers/script.h"

#include "demo/writers/writers.h"

#include <algorithm>
#include <stdexcept>

namespace vh::demo {
namespace {

namespace op {
// Each is a whole word of code. Some take plain words behind them, such as the number after
// constant or the target after jump; other operands come from the stack.
constexpr std::uint32_t move = 0x10001000, turn = 0x10002000, spin = 0x10003000, stopSpin = 0x10004000,
                        show = 0x10005000, hide = 0x10006000, dontCache = 0x10008000, dontShade = 0x1000e000,
                        moveNow = 0x1000b000, turnNow = 0x1000c000, emit = 0x1000f000, waitTurn = 0x10011000,
                        waitMove = 0x10012000, sleep = 0x10013000, constant = 0x10021001,
                        getLocal = 0x10021002, getShared = 0x10021004, newLocal = 0x10022000,
                        setLocal = 0x10023002, setShared = 0x10023004, drop = 0x10024000, add = 0x10031000,
                        subtract = 0x10032000, multiply = 0x10033000, divide = 0x10034000,
                        random = 0x10041000, getFact = 0x10042000, getFactOf = 0x10043000, less = 0x10051000,
                        greater = 0x10053000, equal = 0x10055000, isZero = 0x1005a000, start = 0x10061000,
                        call = 0x10062000, jump = 0x10064000, giveBack = 0x10065000, jumpIfZero = 0x10066000,
                        signal = 0x10067000, mark = 0x10068000, explode = 0x10071000, playSound = 0x10072000,
                        setFact = 0x10082000, attach = 0x10083000, letGo = 0x10084000;
}

// Operands first, operation last: 2 + 3 becomes constant 2, constant 3, add. Both sides are
// copied, so a Value can serve in several expressions, and its code is then repeated in each.
Value joined(const Value& a, const Value& b, std::uint32_t operation) {
    Value result = a;
    result.words.insert(result.words.end(), b.words.begin(), b.words.end());
    result.words.push_back(operation);
    return result;
}

// Gives a known name its old index and appends a new one. The index is taken before emplace_back,
// which may move the storage and leave found dangling; for a new name it equals the old size, the
// slot about to be filled.
std::uint32_t indexOf(std::vector<std::string>& names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    const auto index = static_cast<std::uint32_t>(found - names.begin());
    if (found == names.end()) names.emplace_back(name);
    return index;
}

}  // namespace

Value::Value(std::int32_t constant) : words{op::constant, static_cast<std::uint32_t>(constant)} {}
Variable::operator Value() const {
    return Value(std::vector<std::uint32_t>{shared ? op::getShared : op::getLocal, number});
}

Value operator-(const Value& a) { return joined(0, a, op::subtract); }
Value operator!(const Value& a) {
    Value result = a;
    result.words.push_back(op::isZero);
    return result;
}
Value operator+(const Value& a, const Value& b) { return joined(a, b, op::add); }
Value operator-(const Value& a, const Value& b) { return joined(a, b, op::subtract); }
Value operator*(const Value& a, const Value& b) { return joined(a, b, op::multiply); }
Value operator/(const Value& a, const Value& b) { return joined(a, b, op::divide); }
Value operator<(const Value& a, const Value& b) { return joined(a, b, op::less); }
Value operator>(const Value& a, const Value& b) { return joined(a, b, op::greater); }
Value operator==(const Value& a, const Value& b) { return joined(a, b, op::equal); }

std::uint32_t Script::piece(std::string_view name) { return indexOf(pieces, name); }
// These numbers run on through the whole script, whereas local numbers restart with each function.
Variable Script::shared() { return {true, sharedCount++}; }
// Arguments hold the first places, so a function with two arguments calls this twice before it
// makes locals of its own.
Variable Script::local() {
    add({op::newLocal});
    return {false, localCount++};
}

// An unknown name gets an entry without a body, which function() fills in later; write() throws if
// that has not happened.
std::uint32_t Script::numberOf(std::string_view function) {
    const auto found = std::ranges::find(functions, function, &Function::name);
    const auto number = static_cast<std::uint32_t>(found - functions.begin());
    if (found == functions.end()) functions.push_back({std::string(function)});
    return number;
}

bool Script::has(std::string_view function) const {
    const auto found = std::ranges::find(functions, function, &Function::name);
    return found != functions.end() && found->defined;
}

// The entry is marked before the body runs, so has() already answers true inside it. Do not define
// another function from within a body: its code would land in the middle of this one and the local
// numbers would restart.
void Script::function(std::string_view name, const Body& body) {
    const std::uint32_t number = numberOf(name);
    if (functions[number].defined) throw std::logic_error("unit script: two functions " + std::string(name));
    functions[number].defined = true;
    functions[number].code = static_cast<std::uint32_t>(code.size());
    localCount = 0;
    body();
    // Closes each function, so that a body without a return of its own does not run on into the
    // code behind it.
    giveBack(0);
}

void Script::set(Variable variable, const Value& value) {
    add(value);
    add({variable.shared ? op::setShared : op::setLocal, variable.number});
}
// Unlike a variable's number, the fact is an operand on the stack, pushed before the value.
void Script::set(Fact fact, const Value& value) {
    add(Value(static_cast<std::int32_t>(fact)));
    add(value);
    add({op::setFact});
}
Value Script::get(Fact fact) const {
    Value result(static_cast<std::int32_t>(fact));
    result.words.push_back(op::getFact);
    return result;
}
// Five operands go on the stack: the fact, its subject and three zeros for the places not used
// here.
Value Script::get(Fact fact, const Value& of) const {
    Value result(static_cast<std::int32_t>(fact));
    for (const Value& argument : {of, Value(0), Value(0), Value(0)})
        result.words.insert(result.words.end(), argument.words.begin(), argument.words.end());
    result.words.push_back(op::getFactOf);
    return result;
}
Value Script::random(std::int32_t low, std::int32_t high) const { return joined(low, high, op::random); }

// The jump is written with a target of 0 and patched after the body. Targets are word indexes from
// the start of the whole code: with a two-word condition at word 0 the target sits in word 3, and
// a two-word body makes it 6. An index is kept, not a pointer, because the code grows in between
// and may move.
void Script::when(const Value& condition, const Body& then) {
    add(condition);
    add({op::jumpIfZero, 0});
    const std::size_t target = code.size() - 1;
    then();
    code[target] = static_cast<std::uint32_t>(code.size());
}

// The top is taken before the condition is added, so each pass tests it again. The jump back sits
// inside the guarded part, and a failed test lands just behind it.
void Script::repeatWhile(const Value& condition, const Body& body) {
    const auto top = static_cast<std::uint32_t>(code.size());
    when(condition, [&] {
        body();
        add({op::jump, top});
    });
}

// The loop has no exit of its own: the body has to give back, or a signal has to end the thread.
void Script::forever(const Body& body) {
    const auto top = static_cast<std::uint32_t>(code.size());
    body();
    add({op::jump, top});
}

void Script::giveBack(const Value& value) {
    add(value);
    add({op::giveBack});
}

// Arguments go on the stack first to last; the function's number and their count follow the
// operation as plain words.
void Script::addCall(std::uint32_t op, std::string_view function, const std::vector<Value>& arguments) {
    for (const Value& argument : arguments) add(argument);
    add({op, numberOf(function), static_cast<std::uint32_t>(arguments.size())});
}
void Script::start(std::string_view function, const std::vector<Value>& arguments) {
    addCall(op::start, function, arguments);
}
void Script::call(std::string_view function, const std::vector<Value>& arguments) {
    addCall(op::call, function, arguments);
}
void Script::signal(std::int32_t threads) {
    add(Value(threads));
    add({op::signal});
}
void Script::markThread(std::int32_t threads) {
    add(Value(threads));
    add({op::mark});
}
void Script::sleep(const Value& milliseconds) {
    add(milliseconds);
    add({op::sleep});
}

// Operands go on the stack in the order listed, while piece and axis are words behind the
// operation. The callers list speed before target, and acceleration before speed, the reverse of
// their own parameters, so keep that order when adding a motion.
void Script::addMotion(std::uint32_t op, std::uint32_t piece, Axis axis,
                       std::initializer_list<Value> operands) {
    for (const Value& operand : operands) add(operand);
    add({op, piece, static_cast<std::uint32_t>(axis)});
}
void Script::move(std::uint32_t piece, Axis axis, const Value& to, const Value& speed) {
    addMotion(op::move, piece, axis, {speed, to});
}
void Script::moveNow(std::uint32_t piece, Axis axis, const Value& to) {
    addMotion(op::moveNow, piece, axis, {to});
}
void Script::turn(std::uint32_t piece, Axis axis, const Value& to, const Value& speed) {
    addMotion(op::turn, piece, axis, {speed, to});
}
void Script::turnNow(std::uint32_t piece, Axis axis, const Value& to) {
    addMotion(op::turnNow, piece, axis, {to});
}
void Script::spin(std::uint32_t piece, Axis axis, const Value& speed, const Value& acceleration) {
    addMotion(op::spin, piece, axis, {acceleration, speed});
}
void Script::stopSpin(std::uint32_t piece, Axis axis, const Value& deceleration) {
    addMotion(op::stopSpin, piece, axis, {deceleration});
}
void Script::waitForTurn(std::uint32_t piece, Axis axis) { addMotion(op::waitTurn, piece, axis, {}); }
void Script::waitForMove(std::uint32_t piece, Axis axis) { addMotion(op::waitMove, piece, axis, {}); }
void Script::show(std::uint32_t piece) { add({op::show, piece}); }
void Script::hide(std::uint32_t piece) { add({op::hide, piece}); }
void Script::dontCache(std::uint32_t piece) { add({op::dontCache, piece}); }
void Script::dontShade(std::uint32_t piece) { add({op::dontShade, piece}); }
void Script::emit(std::uint32_t piece, std::int32_t effect) {
    add(Value(effect));
    add({op::emit, piece});
}
void Script::attach(const Value& unit, std::int32_t piece) {
    for (const Value& operand : {unit, Value(piece), Value(0)}) add(operand);
    add({op::attach});
}
void Script::drop(const Value& unit) {
    add(unit);
    add({op::letGo});
}
void Script::explode(std::uint32_t piece, std::int32_t how) {
    add(Value(how));
    add({op::explode, piece});
}
// The name joins the sound table on first use. The drop goes in together with the sound, so that
// no result stays on the stack.
void Script::playSound(std::string_view name) {
    add(Value(1));
    add({op::playSound, indexOf(sounds, name), op::drop});
}

// Six words of header are followed by a table of 5 words, or 7 with sounds, which is filled in as
// each block is written. The word at tables + 16 is never patched. The script itself stays
// unchanged.
Bytes Script::write() const {
    Writer out;
    out.u32(sounds.empty() ? 4 : 6);
    out.u32(functions.size());
    out.u32(pieces.size());
    out.u32(code.size());
    out.u32(sharedCount);
    out.u32(0);
    const std::uint32_t tables = out.at();  // functions, their names, pieces, code, none, sounds, their count
    out.field({}, sounds.empty() ? 20 : 28);

    out.patch32(tables + 12, out.at());
    for (const std::uint32_t word : code) out.u32(word);

    out.patch32(tables, out.at());
    // These are word indexes into the code, as in the jumps, not byte offsets like those in the
    // tables.
    for (const Function& function : functions) {
        if (!function.defined) throw std::logic_error("unit script: no function " + function.name);
        out.u32(function.code);
    }

    // Writes a row of offsets and then the texts, each in a field one byte longer than itself.
    // With the row at 100, the names a and bc land at 108 and 110. The row is reserved first
    // because the places of the texts come out only as they are written.
    const auto addNames = [&](std::uint32_t table, const auto& names) {
        std::uint32_t entry = out.at();
        out.patch32(table, entry);
        out.field({}, 4 * names.size());
        for (const std::string& name : names) {
            out.patch32(entry, out.at());
            out.field(name, name.size() + 1);
            entry += 4;
        }
    };
    std::vector<std::string> names;
    for (const Function& function : functions) names.push_back(function.name);
    addNames(tables + 4, names);
    addNames(tables + 8, pieces);
    if (!sounds.empty()) {
        addNames(tables + 20, sounds);
        out.patch32(tables + 24, static_cast<std::uint32_t>(sounds.size()));
    }
    return std::move(out.bytes);
}

}  // namespace vh::demo
