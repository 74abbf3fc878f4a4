/*
 * Adds and deletes rows of patches and reads patches from text, then compares the outcome with
 * values worked out by hand. makeRows gives the points of a row the same x, ten times the row's
 * number, so the x values across the rows show their order and where a new one came in. The row
 * tests run in both directions, with an index map that must lead from an old point to its new
 * place. The text cases go through a memory stream and include texts that end early.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numeric>

#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

// ---- Rows

// A patch with rows in one direction. All rows have the same points
static PatchPtr makeRows(VN_SplineType type, int rows, bool closed, bool alongV)
{
    // Three points lie across the rows, so a point has the index row * 3 + across with rows in U,
    // and across * rows + row with rows in V.
    const PatchKind kind = alongV ? PatchKind{VN_SPLINETYPE_LINEAR, type, 3, rows, false, closed}
                                  : PatchKind{type, VN_SPLINETYPE_LINEAR, rows, 3, closed, false};
    return makePatch(kind, [&](int u, int v) {
        return VN_Vector{10.0f * (alongV ? v : u), float(alongV ? u : v), 0};
    });
}

TEST(PatchRows, ComeInWhereTheSurfaceIsPicked)
{
    // A closed cardinal patch picked in segment 3, between rows 4 and 0, gets (40 + 0) / 2 = 20 at
    // its end. The bezier segment 30, 40, 50, 60 is split in two, which adds 35, 45 and 55.
    const struct {
        VN_SplineType type;
        int rows;
        bool closed;
        int segment; // the segment that is picked in its middle; -1: picked at the very start
        std::vector<float> after;
        const char *guards;
    } cases[] = {
        {VN_SPLINETYPE_LINEAR, 3, false, 1, {0, 10, 15, 20}, "linear"},
        {VN_SPLINETYPE_LINEAR, 3, false, -1, {0, 5, 10, 20}, "there is no row in front of the first"},
        {VN_SPLINETYPE_BEZIER, 7, false, 1, {0, 10, 20, 30, 35, 40, 45, 50, 55, 60}, "three at once"},
        {VN_SPLINETYPE_BSPLINE, 5, false, -1, {0, 10, 15, 20, 30, 40}, "inside the first segment's four"},
        {VN_SPLINETYPE_CARDINAL, 5, true, 3, {0, 10, 20, 30, 40, 20}, "between last and first"},
        {VN_SPLINETYPE_BSPLINE, 5, true, 4, {0, 5, 10, 20, 30, 40}, "round the closed border"}};
    for (const auto &c : cases)
        for (const bool alongV : {false, true}) {
            SCOPED_TRACE(std::string(c.guards) + (alongV ? ", V" : ", U"));
            PatchPtr patch = makeRows(c.type, c.rows, c.closed, alongV);
            const PatchPtr before(VN_patchCopy(patch.get()));
            const int steps = alongV ? patch->vStep : patch->uStep;
            // With 8 steps, the middle of segment 1 is 8 + 4 = 12. At least 1 is added, since half
            // of a single step would be 0, the start of the segment.
            const int index = c.segment < 0 ? 0 : c.segment * steps + std::max(steps / 2, 1);
            // Picked points are numbered through the U lines first, then the V lines. This is the
            // start of the second line in the wanted direction.
            const int line =
                alongV ? patch->uLinePoints * patch->nbULines + patch->vLinePoints : patch->uLinePoints;

            std::vector<int> map(size_t(c.rows) * 3);
            std::iota(map.begin(), map.end(), 0);
            VN_patchAddRow(patch.get(), line + index, alongV, map.data());
            std::vector<float> rows;
            for (int i = 0; i < (alongV ? patch->vNbPoints : patch->uNbPoints); ++i)
                rows.push_back(patch->points[alongV ? i : i * 3].x);
            EXPECT_EQ(rows, c.after);
            for (int i = 0; i < c.rows * 3; ++i) {
                EXPECT_EQ(patch->points[map[i]].x, before->points[i].x);
                EXPECT_EQ(patch->points[map[i]].y, before->points[i].y);
            }
        }
}

TEST(PatchRows, LeaveUntilOneIsLeft)
{
    for (const int direction : {0, 1}) {
        PatchPtr patch = makeRows(VN_SPLINETYPE_LINEAR, 3, /*closed=*/false, direction == 0);
        int map[9];
        // Point 4 is in the middle row whichever way the rows run. Its three points map to -1, and
        // the last of nine points becomes the last of six.
        EXPECT_EQ(VN_patchDeleteRow(patch.get(), 4, direction, map), 1); // the row of the middle point
        EXPECT_EQ(std::count(map, map + 9, -1), 3);
        EXPECT_EQ(map[8], 5);
        EXPECT_EQ(patch->points[map[8]].x, 20);
        EXPECT_EQ(VN_patchDeleteRow(patch.get(), 0, direction, nullptr), 1);
        EXPECT_EQ(VN_patchDeleteRow(patch.get(), 0, direction, nullptr), 0);
        EXPECT_EQ(patch->points[2].x, 20);
    }
}

// ---- Text

TEST(PatchText, IsReadAsFarAsItGoes)
{
    // A point is given as its index, x, y, z and w. In the second case the later LINEAR leaves the
    // step at 1 in spite of "ustep 5", while the tension stays.
    const struct {
        const char *text, *guards;
        int points;
        float uTension;
        int uStep;
    } cases[] = {{"patch \"sail\" { utype CARDINAL upoint 2 vpoint 2 colour 7 vclosed ustep 5 "
                  "point 0 1 2 3 1 1 4 5 6 2 2 7 8 9 1 3 1 1 1 1 }",
                  "all of it, with a word that means nothing", 4, 0.5f, 5},
                 {"\"sail\" { utype CARDINAL utens 0.75 utype LINEAR ustep 5 vclosed }",
                  "the later word holds", 0, 0.75f, 1},
                 {"\"sail\" { vclosed upoint 60000 vpoint 60000 point 0 1 2 3 1 1 4", "cut off", 0, 0, 1},
                 {"\"sail\" { vclosed point 0 1 2 3 1 }", "points without counts", 0, 0, 1}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.guards);
        FILE *file = fmemopen(const_cast<char *>(c.text), strlen(c.text), "r");
        const PatchPtr patch(patchRead(file));
        fclose(file);
        EXPECT_STREQ(patch->name, "sail");
        // The pointer is asked first, since the counts alone don't prove that there are points.
        EXPECT_EQ(patch->points ? patch->uNbPoints * patch->vNbPoints : 0, c.points);
        EXPECT_EQ(patch->uTension, c.uTension);
        EXPECT_EQ(patch->uStep, c.uStep);
        EXPECT_EQ(patch->vClosed, 1);
        if (c.points) {
            EXPECT_EQ(patch->points[1].w, 2);
            EXPECT_EQ(patch->points[2].y, 8);
        }
    }
}
