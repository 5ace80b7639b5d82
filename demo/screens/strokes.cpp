/*
 * Holds the alphabet as line drawings and answers two questions about it: which strokes make a
 * letter, and how far a point is from them. `strokeLetter` looks up a drawing and has `strokesOf`
 * cut it into strokes. From these `largeLetter` makes a bitmap, while a painter of headings can
 * ask `offsetFrom` for the distance at any scale. Nothing is cached, so each call parses the
 * drawing again.
 */
#include "demo/screens/strokes.h"

#include "base/strings.h"
#include "demo/art/noise.h"

#include <algorithm>

namespace vh::demo {
namespace {

// The drawing is in the notation of `strokesOf`. "000858" for L goes from 0, 0 down to 0, 8 and
// then right to 5, 8.
struct Letter {
    char code;
    std::string_view drawing;
};
// clang-format off
constexpr Letter alphabet[] = {
    {'A', "080220305258 0555"}, {'B', "080040515344 044455574808"}, {'C', "5140100107184857"},
    {'D', "00305256380800"}, {'E', "50000858 0444"}, {'F', "500008 0444"}, {'G', "51401001071848575434"},
    {'H', "0008 5058 0454"}, {'I', "0020 1018 0828"}, {'J', "404738180706"}, {'K', "0008 501404 1458"},
    {'L', "000858"}, {'M', "0800336068"}, {'N', "0800 0156 5058"}, {'O', "100107184857514010"},
    {'P', "08004051534404"}, {'Q', "100107184857514010 3669"}, {'R', "08004051534404 245758"},
    {'S', "514010010314445557481807"}, {'T', "0060 3038"}, {'U', "000718485750"}, {'V', "0002386260"},
    {'W', "0008356860"}, {'X', "00016768 60610708"}, {'Y', "0001346160 3438"}, {'Z', "005051060858"},
    {'a', "12324348 4515060718 1848"}, {'b', "000838474332 3202"}, {'c', "4332120307183847"},
    {'d', "40481807031242"}, {'e', "054543321203071848"}, {'f', "30201118 0333"},
    {'g', "471706031242493a1a"}, {'h', "0008 02324348"}, {'i', "00 0208"}, {'j', "20 22291a0a"},
    {'k', "0008 421505 1548"}, {'l', "000718"}, {'m', "0802526368 3238"}, {'n', "0802324348"},
    {'o', "120307183847433212"}, {'p', "0a023243473808"}, {'q', "4a421203071848"}, {'r', "0208 042232"},
    {'s', "421203041535464738 3808"}, {'t', "10172838 0232"}, {'u', "0207184842"}, {'v', "0206284642"},
    {'w', "020718283748586762 3437"}, {'x', "02034748 42430708"}, {'y', "02061747 42493a1a"}, {'z', "024243070848"},
    {'0', "100107183847413010"}, {'1', "022028 0848"}, {'2', "0110304143070848"}, {'3', "011030414334 1434454738 381807"},
    {'4', "3830030545"}, {'5', "400003334447381807"}, {'6', "3010010718384744 443303"}, {'7', "0040422428"},
    {'8', "140301103041433414050718384745 4534"}, {'9', "1838474130100104 041545"},
    {'!', "0005 08"}, {'"', "0002 2022"}, {'#', "1117 4147 0353 0555"}, {'$', "411102031434454637 3707 2028"},
    {'%', "0010110100 5207 4757584847"}, {'&', "58030110203132 320507183856"}, {'\'', "0002"}, {'(', "20020729"},
    {')', "00222709"}, {'*', "2125 0244 4204"}, {'+', "2226 0444"}, {',', "171809"}, {'-', "0535"}, {'.', "08"},
    {'/', "4008"}, {':', "03 08"}, {';', "13 171809"}, {'<', "310437"}, {'=', "0343 0646"}, {'>', "013407"},
    {'?', "01103041422425 28"}, {'@', "581807011050616525 252343 4345"}, {'[', "20000929"}, {'\\', "0048"},
    {']', "00202909"}, {'^', "022042"}, {'_', "0959"}, {'`', "0011"}, {'{', "302011130415182939"}, {'|', "0009"},
    {'}', "001021233425281909"}, {'~', "051424354554"},
    {'\xE4', "12324348 4515060718 1848 10 30"}, {'\xF6', "120307183847433212 10 30"}, {'\xFC', "0207184842 10 30"},
    {'\xE9', "054543321203071848 2030"}, {'\xDF', "0801102031332434454738 3828"}};
// clang-format on

double digitOf(char c) { return c <= '9' ? c - '0' : c - 'a' + 10; }

}  // namespace

// The first point of a line makes a stroke of no length, from the point to itself. That is how a
// lone "08" becomes a dot, and why "000858" gives three strokes and not two. Digits are not
// checked, and an odd one at the end of a line is dropped.
Strokes strokesOf(std::string_view drawing) {
    Strokes strokes;
    for (const std::string_view line : piecesOf(drawing, ' '))
        for (std::size_t at = 0; at + 1 < line.size(); at += 2) {
            const std::size_t from = at == 0 ? 0 : at - 2;
            strokes.push_back(
                {digitOf(line[from]), digitOf(line[from + 1]), digitOf(line[at]), digitOf(line[at + 1])});
        }
    return strokes;
}

// With no strokes the length stays at 1e9, far enough to leave no cover. Of equally near strokes
// the first one wins.
Offset offsetFrom(const Strokes& strokes, double x, double y) {
    Offset nearest{0, 0, 1e9};
    for (const Stroke& s : strokes) {
        const double alongX = s.x1 - s.x0, alongY = s.y1 - s.y0, square = alongX * alongX + alongY * alongY;
        // The place of the nearest point along the stroke, held between its two ends. A dot has no
        // direction to project on, so it takes 0, which also avoids dividing by zero.
        const double t = square > 0 ? clamped(((x - s.x0) * alongX + (y - s.y0) * alongY) / square, 0, 1) : 0;
        const double dx = x - s.x0 - t * alongX, dy = y - s.y0 - t * alongY;
        // The larger of the straight and the diagonal measure, so points at equal length form an
        // octagon: an offset of 3, 4 gives 4.95, and 4, 0 gives 4.
        const double length = std::max({std::abs(dx), std::abs(dy), (std::abs(dx) + std::abs(dy)) * 0.7071});
        if (length < nearest.length) nearest = {dx, dy, length};
    }
    return nearest;
}

Strokes strokeLetter(unsigned char code) {
    // The cast lets codes above 127 match entries such as '\xE4' whether or not plain char is
    // signed.
    const Letter* const found = std::ranges::find(alphabet, static_cast<char>(code), &Letter::code);
    return found == std::end(alphabet) ? Strokes{} : strokesOf(found->drawing);
}

int lastColumn(const Strokes& letter) {
    // Looking at `x1` alone is enough, since each point of a drawing is the end of some stroke. A
    // letter without strokes counts as 2, which makes the space three pixels wide.
    double last = letter.empty() ? 2 : 0;
    for (const Stroke& stroke : letter) last = std::max(last, stroke.x1);
    return static_cast<int>(last);
}

Canvas largeLetter(unsigned char code) {
    const Strokes letter = strokeLetter(code);
    // Has to come before the width is taken, or a missing letter would get the width of a space.
    if (letter.empty() && code != ' ') return {};
    Canvas picture(lastColumn(letter) + 1, letterRows);
    for (const Stroke& s : letter) {
        // One sample for each pixel along the longer axis leaves no holes. From 0, 2 to 3, 8 that
        // is 6 steps and seven pixels, one on each row. The least value of 1 keeps the division
        // valid for dots.
        const double steps = std::max({1.0, std::abs(s.x1 - s.x0), std::abs(s.y1 - s.y0)});
        for (int i = 0; i <= steps; ++i)
            picture.set(floored(mixed(s.x0, s.x1, i / steps) + 0.5),
                        floored(mixed(s.y0, s.y1, i / steps) + 0.5), 1);
    }
    return picture;
}

}  // namespace vh::demo
