/*
 * Checks that contours with holes are cut into triangles that cover them exactly once, and tests
 * two helpers for crossing segments and for points in loops. A contour is a list of point indices
 * in which -1 starts the next loop; the outer loop normally runs counterclockwise and the holes
 * clockwise. Most tests go through Cut, which triangulates in its constructor and keeps the
 * answer, the triangles and the points as the call left them. contourArea gives the expected area
 * independently of the triangulation, and the generated cases compare it with the summed triangle
 * areas. The random generators have fixed seeds, so a failing round or attempt can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <stdlib.h>
#include <vector>

#include "core/geometry/contour.h"
#include "core/geometry/triangles.h"

namespace
{

struct Cut {
    std::vector<VN_Vector> points;
    std::vector<int> indices;
    int answer = 0;
    std::vector<VN_Itriangle> triangles;

    // Both vectors are taken by value because the triangulation rounds the points in place; the
    // caller's copy stays as it was. The triangles are copied whatever the answer is, so the call
    // has to set count and cut on failure too. The returned array is released with free.
    Cut(std::vector<VN_Vector> allPoints, std::vector<int> contour)
        : points(std::move(allPoints)), indices(std::move(contour))
    {
        int count;
        VN_Itriangle *cut;
        answer = VN_triangulateContour(int(points.size()), points.data(), int(indices.size()), indices.data(),
                                       &count, &cut);
        triangles.assign(cut, cut + count);
        free(cut);
    }

    // Half the cross product of two sides, ignoring z: positive if the corners run
    // counterclockwise in the xy plane. Coordinates are widened before subtracting to keep the
    // precision of small differences.
    double area(const VN_Itriangle &t) const
    {
        const VN_Vector &a = points[size_t(t.a)], &b = points[size_t(t.b)], &c = points[size_t(t.c)];
        return ((double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x)) / 2;
    }
    // The sum of all triangles. If triangles overlap, it is larger than the area of the contour.
    double area() const
    {
        double sum = 0;
        // Without fabs, a triangle turned the wrong way would cancel another one and hide an
        // overlap.
        for (const VN_Itriangle &t : triangles)
            sum += std::fabs(area(t));
        return sum;
    }
};

// Adds up the shoelace formula for each loop. Clockwise loops count as negative, so holes are
// subtracted: the square below with its hole gives 9 - 1 = 8. An empty loop adds nothing.
double contourArea(const std::vector<VN_Vector> &points, const std::vector<int> &indices)
{
    double sum = 0;
    // Runs one step past the end, because the last loop has no -1 after it and would otherwise be
    // left out.
    for (size_t first = 0, i = 0; i <= indices.size(); ++i) {
        if (i < indices.size() && indices[i] != -1)
            continue;
        for (size_t k = first; k < i; ++k) {
            const VN_Vector &p = points[size_t(indices[k])];
            const VN_Vector &q = points[size_t(indices[k + 1 < i ? k + 1 : first])];
            sum += (double(p.x) * q.y - double(q.x) * p.y) / 2;
        }
        first = i + 1;
    }
    return sum;
}

const std::vector<VN_Vector> square = {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0},
                                       {1, 1, 0}, {1, 2, 0}, {2, 2, 0}, {2, 1, 0}};

// The corners must match in order, so a rotated triangle is not equal. The tests write a == b
// inside EXPECT_TRUE because EXPECT_EQ would look the operator up by its arguments, and that
// doesn't search an unnamed namespace.
bool operator==(const VN_Itriangle &a, const VN_Itriangle &b)
{
    return a.a == b.a && a.b == b.b && a.c == b.c;
}

} // namespace

TEST(Contour, TrianglesComeInOrderAndTurnAsTheContour)
{
    const Cut quad(square, {0, 1, 2, 3});
    ASSERT_EQ(quad.triangles.size(), 2u);
    EXPECT_TRUE(quad.triangles[0] == (VN_Itriangle{0, 1, 2}));
    EXPECT_TRUE(quad.triangles[1] == (VN_Itriangle{0, 2, 3}));

    EXPECT_EQ(Cut(square, {0, 1, 1, 2, 3, 0}).triangles.size(), 2u); // repeated corners
    EXPECT_EQ(Cut(square, {3, 2, 1, 0}).triangles.size(), 2u);       // runs the wrong way round
    // Too few distinct corners is a success without triangles, while an index beyond the 8 points
    // makes the call fail.
    EXPECT_EQ(Cut(square, {0, 1}).answer, 1);
    EXPECT_EQ(Cut(square, {5, 5, 5}).triangles.size(), 0u);
    EXPECT_EQ(Cut(square, {0, 1, 17}).answer, 0);
}

TEST(Contour, PointsAreRoundedByTheirSize)
{
    // Digits are cut off towards zero: 1234.5678 becomes 1234.56, not 1234.57, and the negative
    // value loses its last digit in the same way. From 12345.678 on nothing is removed here. The
    // contour is empty, so the rounding doesn't depend on which points are used.
    const Cut cut({{0.1234567f, 12.345678f, 1234.5678f}, {-0.1234567f, 12345.678f, 0}}, {});
    EXPECT_EQ(cut.points[0].x, 0.123456f);
    EXPECT_EQ(cut.points[0].y, 12.3456f);
    EXPECT_EQ(cut.points[0].z, 1234.56f);
    EXPECT_EQ(cut.points[1].x, -0.123456f);
    EXPECT_EQ(cut.points[1].y, 12345.678f);
}

TEST(Contour, HolesStayOpen)
{
    const Cut one(square, {0, 1, 2, 3, -1, 4, 5, 6, 7});
    // A polygon with n corners gives n - 2 triangles, and joining a hole to the outline passes two
    // corners a second time. So 8 corners and one hole give 8 + 2 - 2 = 8.
    EXPECT_EQ(one.triangles.size(), 8u);
    EXPECT_NEAR(one.area(), 8, 1e-5);

    // Four holes in a row, each in the way of the next. Then the last one is moved outside the contour.
    std::vector<VN_Vector> points = {{0, 0, 0}, {9, 0, 0}, {9, 3, 0}, {0, 3, 0}};
    std::vector<int> indices = {0, 1, 2, 3};
    for (int i = 0; i < 4; ++i) {
        const float x = float(2 * i) + 1;
        indices.push_back(-1);
        for (const VN_Vector &p : {VN_Vector{x, 1, 0}, {x, 2, 0}, {x + 1, 2, 0}, {x + 1, 1, 0}}) {
            indices.push_back(int(points.size()));
            points.push_back(p);
        }
    }
    const Cut four(points, indices);
    EXPECT_EQ(four.triangles.size(), 4u + 16 + 2 * 4 - 2);
    EXPECT_NEAR(four.area(), 27 - 4, 1e-4);

    // Only the last hole has corners at x = 7 and 8, and it moves to 17 and 18, beyond the border
    // at 9. These small whole numbers are exact in float, so comparing with == works.
    for (VN_Vector &p : points)
        p.x += p.x == 7 || p.x == 8 ? 10 : 0;
    EXPECT_EQ(Cut(points, indices).answer, 0);
    EXPECT_EQ(Cut(square, {0, 1, 2, 3, -1}).answer, 0); // an empty hole
}

// Star-shaped contours with up to 300 corners and deep notches, each with a hole.
TEST(Contour, RandomContoursAreCoveredOnce)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<float> radius(3, 10);
    for (int round = 0; round < 300; ++round) {
        // Every third round has no hole. The others have one with 3 to 22 corners.
        const int count = 3 + round, holeCorners = round % 3 ? 3 + round % 20 : 0;
        std::vector<VN_Vector> points;
        std::vector<int> indices;
        const auto add = [&](double angle, float size) {
            indices.push_back(int(points.size()));
            points.push_back({float(size * std::cos(angle)), float(size * std::sin(angle)), 1});
        };
        for (int i = 0; i < count; ++i)
            add(2 * M_PI * i / count, radius(random));
        if (holeCorners)
            indices.push_back(-1);
        // The negative angle makes the hole run clockwise. Its corners are at most 1 from the
        // centre, and with four or more outer corners at radius 3 or above, no outer edge comes
        // nearer than about 2.1, so the hole stays inside.
        for (int i = 0; i < holeCorners; ++i)
            add(-2 * M_PI * i / holeCorners, radius(random) / 10);

        const Cut cut(points, indices);
        ASSERT_EQ(cut.answer, 1) << round;
        EXPECT_EQ(int(cut.triangles.size()), count + holeCorners - (holeCorners ? 0 : 2));
        // The expected area uses the rounded points, since the triangles were made from these.
        const double area = contourArea(cut.points, indices);
        EXPECT_NEAR(cut.area(), area, area * 1e-4) << round;
    }
}

// Fields are removed from a board. The outlines of the holes touch each other, themselves and the border, and points
// lie on edges. Most boards are turned, so that coordinates are rounded.
TEST(Contour, HolesMayTouchEverywhere)
{
    std::mt19937 random(3);
    for (int attempt = 0; attempt < 400; ++attempt) {
        const int side = 3 + int(random() % 8), pieces = 1 + int(random() % 12);
        std::vector<int> states(size_t(side * side));
        for (int &field : states)
            field = random() % 5 < 3;
        const auto stateOf = [&](int x, int y) {
            return x >= 0 && y >= 0 && x < side && y < side ? states[size_t(y * side + x)] : 0;
        };
        // Only fields connected to the first kept field stay, so that there is a single contour.
        states[0] = 2;
        // A round carries the mark at least one field further, and no path is longer than the
        // number of fields, so this many rounds reach everything connected. Contact at a corner
        // doesn't count. Fields left at 1 are treated as removed from here on.
        for (int round = 0; round < side * side; ++round)
            for (int i = 0; i < side * side; ++i) {
                const int x = i % side, y = i / side;
                if (states[size_t(i)] == 1 && std::max({stateOf(x - 1, y), stateOf(x + 1, y),
                                                        stateOf(x, y - 1), stateOf(x, y + 1)}) == 2)
                    states[size_t(i)] = 2;
            }

        // A multimap is needed because two edges start at a corner where kept fields touch only
        // diagonally.
        std::multimap<int, int> edges; // these have a kept field on their left
        const auto corner = [&](int x, int y) { return y * (side + 1) + x; };
        for (int i = 0; i < side * side; ++i) {
            const int x = i % side, y = i / side;
            if (stateOf(x, y) != 2)
                continue;
            if (stateOf(x, y - 1) != 2)
                edges.insert({corner(x, y), corner(x + 1, y)});
            if (stateOf(x + 1, y) != 2)
                edges.insert({corner(x + 1, y), corner(x + 1, y + 1)});
            if (stateOf(x, y + 1) != 2)
                edges.insert({corner(x + 1, y + 1), corner(x, y + 1)});
            if (stateOf(x - 1, y) != 2)
                edges.insert({corner(x, y + 1), corner(x, y)});
        }

        // Every fourth board stays unturned, the others are turned by attempt radians. Sizes go
        // from 0.001 to 1000.
        const double angle = attempt % 4 ? attempt : 0, size = std::pow(10.0, attempt % 7 - 3);
        std::vector<VN_Vector> points;
        std::vector<int> indices;
        const auto add = [&](int from, int to, double fraction) {
            // Odd attempts shift each coordinate by up to a millionth of a field. A corner used by
            // two loops is added twice with different noise, so the loops then nearly touch
            // instead of meeting exactly.
            const auto noise = [&] { return attempt % 2 * 1e-6 * (random() % 1000 / 500.0 - 1); };
            const double x = from % (side + 1) * (1 - fraction) + to % (side + 1) * fraction + noise(),
                         y = from / (side + 1) * (1 - fraction) + to / (side + 1) * fraction + noise();
            indices.push_back(int(points.size()));
            points.push_back({float(size * (x * std::cos(angle) - y * std::sin(angle))),
                              float(size * (x * std::sin(angle) + y * std::cos(angle))), 0});
        };
        const auto addEdge = [&](int from, int to) {
            // The end point is left out because the next edge of the loop begins with it.
            for (int i = 0; i < pieces; ++i)
                add(from, to, double(i) / pieces);
        };
        if (attempt % 12 == 0) { // each field is a hole of its own, with walls of width 0 between them
            const int rim[] = {corner(0, 0), corner(side, 0), corner(side, side), corner(0, side)};
            for (int i = 0; i < 4; ++i)
                addEdge(rim[i], rim[(i + 1) % 4]);
            // The holes are written field by field here, so the traced edges must go, or the loop
            // below would add the same outlines again.
            edges.clear();
            for (int i = 0; i < side * side; ++i) {
                if (stateOf(i % side, i / side) == 2)
                    continue;
                const int x = i % side, y = i / side;
                const int field[] = {corner(x, y), corner(x, y + 1), corner(x + 1, y + 1), corner(x + 1, y)};
                indices.push_back(-1);
                for (int k = 0; k < 4; ++k)
                    addEdge(field[k], field[(k + 1) % 4]);
            }
        }
        // Field 0 is kept, so corner 0 has the smallest key and the outer contour is traced first.
        // Each corner has as many edges coming in as going out, so a walk can only end where it
        // started. Where two edges leave a corner, one is picked at random, which lets a loop
        // touch itself or splits it in two.
        while (!edges.empty()) { // the first edge belongs to the outer contour
            if (!indices.empty())
                indices.push_back(-1);
            const int start = edges.begin()->first;
            int current = start;
            do {
                const auto [first, last] = edges.equal_range(current);
                const auto edge = std::next(first, std::distance(first, last) > 1 && random() % 2);
                addEdge(current, edge->second);
                // The end must be read before the edge is erased, as erasing invalidates the
                // iterator.
                current = edge->second;
                edges.erase(edge);
            } while (current != start);
        }

        const double area = contourArea(points, indices);
        VN_ContourCutter cutter;
        ASSERT_TRUE(cutter.cut(int(points.size()), points.data(), int(indices.size()), indices.data()))
            << attempt;
        double covered = 0;
        // contourArea also takes a single triangle as a loop of three indices. Only the area is
        // compared, not the number of triangles.
        for (const auto &[a, b, c] : cutter.triangles)
            covered += std::fabs(contourArea(points, {a, b, c}));
        EXPECT_NEAR(covered, area, area * 1e-4) << attempt;
    }
}

TEST(Contour, SegmentsCrossWhereInnerPointsMeet)
{
    const struct {
        VN_Vector p[4];
        int crosses;
        const char *what;
    } cases[] = {
        {{{0, 0, 0}, {2, 2, 0}, {0, 2, 0}, {2, 0, 0}}, 1, "an X"},
        {{{0, 0, 0}, {2, 0, 0}, {1, 0, 0}, {1, 5, 0}}, 1, "a T"},
        {{{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 5, 0}}, 0, "a common end"},
        {{{0, 0, 0}, {2, 0, 0}, {1, 0, 0}, {3, 0, 0}}, 0, "one line"},
        {{{0, 0, 0}, {2, 2, 0}, {0, 1, 0}, {1, 3, 0}}, 0, "side by side"},
        {{{0, 0, 0}, {1, 1, 0}, {0, 3, 0}, {3, 0, 0}}, 0, "too short"},
    };
    // An end of one segment inside the other counts as crossing, but a shared end or an overlap
    // along one line doesn't. The second call swaps the segments and reverses both, and must give
    // the same answer.
    for (const auto &[p, crosses, what] : cases) {
        EXPECT_EQ(VN_segmentIntersect(&p[0], &p[1], &p[2], &p[3]), crosses) << what;
        EXPECT_EQ(VN_segmentIntersect(&p[3], &p[2], &p[1], &p[0]), crosses) << what;
    }
}

TEST(Contour, APointIsInsideTheContourAndOutsideItsHoles)
{
    const int indices[] = {0, 1, 2, 3, -1, 4, 5, 6, 7};
    EXPECT_EQ(vn_pointInLoops({0.5f, 0.5f, 0}, square.data(), 9, indices), 1);
    EXPECT_EQ(vn_pointInLoops({1.5f, 1.5f, 0}, square.data(), 9, indices), 0);
    EXPECT_EQ(vn_pointInLoops({4, 1, 0}, square.data(), 9, indices), 0);
    // The horizontal line through this point runs along the hole's lower edge and through its
    // corners (1, 1) and (2, 1). A test that counts crossed edges must not count such corners in a
    // way that flips the answer.
    EXPECT_EQ(vn_pointInLoops({2.5f, 1, 0}, square.data(), 9, indices), 1); // at the height of corners
}
