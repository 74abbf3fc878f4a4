/*
 * Makes surfaces from four border curves, as spline patches or as NURBS, and measures whether
 * their borders, corners and inner points lie where the curves demand. The tests get their curves
 * from `border`, spoil, turn or move them, and hand them to `make`, which picks the builder and
 * keeps its message. Surfaces are then sampled on a scale from 0 to 1, whatever their kind. The
 * last test leaves the building to relations, which are evaluated with the scene.
 */
#include "core/construction/four_sided.h"

#include <cmath>
#include <random>

#include "tests/construction/curve_scene.h"

namespace
{

// A point of the surface, with u and v from 0 to 1
VN_Vector atFactors(const __VN_Model *surface, double u, double v)
{
    if (surface->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
        // Only the end of each range is used as a scale, which relies on parameters that begin at
        // 0.
        return toFloat(VN_nurbsSrfValue(srf, u * srf->uDir.end, v * srf->vDir.end));
    }
    auto *patch = static_cast<VN_Patch *>(surface->definition);
    int nU, nV, step;
    // Patch parameters count segments, so the number in each direction is needed to scale the
    // factors: with 4 segments, u = 0.5 becomes 2.
    VN_splineNbSegmentStep(patch->uType, patch->uNbPoints, /*closed=*/0, &nU, &step);
    VN_splineNbSegmentStep(patch->vType, patch->vNbPoints, /*closed=*/0, &nV, &step);
    VN_Vector point;
    VN_patchValue(patch, float(u * nU), float(v * nV), &point);
    return point;
}

// How far a curve is from the border of the surface that is nearest to it
float apartFromBorder(__VN_Model *curve, const __VN_Model *surface)
{
    float least = HUGE_VALF;
    // The three bits of `side` stand for the direction of travel, the choice between two opposite
    // borders, and the parameter that runs. For 5 the points are (1 - t, 0): the border v = 0,
    // backwards.
    for (int side = 0; side < 8; ++side) {
        float largest = 0;
        // A sixteenth is exact in binary, so the sum reaches 1 without rounding and the end of the
        // curve is tested too.
        for (double t = 0; t <= 1; t += 1 / 16.0) {
            const double along = side & 1 ? 1 - t : t, across = side & 2 ? 1 : 0;
            const VN_Vector point =
                side & 4 ? atFactors(surface, along, across) : atFactors(surface, across, along);
            // The worst sample counts for each border, so a curve that merely touches or crosses
            // one doesn't pass as lying on it.
            largest = std::max(largest, length(atFactor(curve, t) - point));
        }
        least = std::min(least, largest);
    }
    return least;
}

// Curves and surfaces stay in the scene for the whole test, so one set of curves can serve several
// calls of `make`.
struct FourSided : CurveScene {
    // Curves round a bent region of 6 by 4, each of which begins where the one before ends
    template <class Add>
    std::vector<__VN_Model *> border(int along, int across, Add addCurve)
    {
        const VN_Vector corners[] = {{0, 0, 0}, {6, 0, 1}, {6, 4, -1}, {0, 4, 2}};
        std::vector<__VN_Model *> curves;
        for (int side = 0; side < 4; ++side) {
            // Sides 0 and 2 lie opposite each other and get `along` points; sides 1 and 3 get
            // `across`. Side 3 leads back to the first corner.
            const int count = side % 2 ? across : along;
            Points points;
            for (int i = 0; i < count; ++i) {
                // The bend fades to practically nothing at both ends, so neighbouring curves still
                // meet at the corners. `count` must be at least 2, or the division is by zero.
                const float t = float(i) / float(count - 1), bend = std::sin(3.14159f * t);
                points.push_back((1 - t) * corners[side] + t * corners[(side + 1) % 4] +
                                 bend * vector(0.3 * side, -0.2, 1));
            }
            curves.push_back(addCurve(points));
        }
        return curves;
    }

    // Changes the end points so that the b-spline begins and ends where the given points do
    static Points clampedBspline(Points points)
    {
        const auto draw = [](VN_Vector &end, VN_Vector next, VN_Vector outer) {
            // A uniform cubic b-spline begins at (p0 + 4 p1 + p2) / 6, which is solved here for
            // p0. For 0, 1, 2 the end becomes -6, and (-6 + 4 + 2) / 6 is 0 again. With fewer than
            // 4 points the second call would read an end that the first has already changed.
            end = 6 * end - 4 * next - outer;
        };
        const size_t last = points.size() - 1;
        draw(points[0], points[1], points[2]);
        draw(points[last], points[last - 1], points[last - 2]);
        return points;
    }

    __VN_Model *make(std::vector<__VN_Model *> curves, int parametrization = 0)
    {
        __VN_Model *surface = nullptr;
        __VN_FourSidedData data = {parametrization, 0}, *record = &data;
        // Emptied first, so that a reason left by an earlier call can't be taken for that of this
        // one.
        message[0] = 0;
        // The first curve decides for all four, so callers must not mix splines with NURBS curves.
        // The parametrization matters for NURBS only.
        if (curves[0]->type == VN_MODELTYPE_SPLINE)
            vn_createFourSidedPatch(curves.data(), &surface, message);
        else
            vn_createFourSidedNurbs(curves.data(), &surface, message, /*interactive=*/0, &record);
        return addMade(surface);
    }

    // What the latest `make` had to say; tests print it when a surface is missing.
    char message[67];
};

} // namespace

// The curves are picked in any order, and run in either direction.
TEST_F(FourSided, PatchesBeginAtTheirCurves)
{
    const struct {
        VN_SplineType type;
        int along, across;
    } cases[] = {{VN_SPLINETYPE_LINEAR, 2, 2},  {VN_SPLINETYPE_LINEAR, 7, 3},
                 {VN_SPLINETYPE_BEZIER, 2, 4},  {VN_SPLINETYPE_CARDINAL, 4, 9},
                 {VN_SPLINETYPE_BSPLINE, 9, 6}, {VN_SPLINETYPE_BSPLINE, 5, 4}};
    // A fixed seed gives the same sequence of numbers in every run, so a failure can be repeated.
    std::mt19937 random(3);
    for (const auto &[type, along, across] : cases) {
        std::vector<__VN_Model *> curves = border(along, across, [&, type = type](Points points) {
            if (type == VN_SPLINETYPE_CARDINAL) { // a cardinal spline begins at its second key
                // Mirrors the neighbour at each end to get an extra key: before 0 and 1 comes -1.
                // The curve then covers all the given points, and 4 of them become 6 keys.
                points.insert(points.begin(), 2 * points[0] - points[1]);
                points.push_back(2 * points.back() - points[points.size() - 2]);
            }
            return addSpline(type, type == VN_SPLINETYPE_BSPLINE ? clampedBspline(points) : points);
        });
        for (__VN_Model *curve : curves)
            if (random() % 2)
                VN_splineInverse(static_cast<VN_Spline *>(curve->definition));
        std::shuffle(curves.begin(), curves.end(), random);

        const __VN_Model *surface = make(curves);
        ASSERT_TRUE(surface) << type << ": " << message;
        for (__VN_Model *curve : curves)
            EXPECT_LT(apartFromBorder(curve, surface), 1e-4f) << type << ", " << along << " by " << across;
    }
}

// Where curves don't meet, the corner lies halfway between their ends. This also holds for b-splines so short that the
// same points shape both ends.
TEST_F(FourSided, CurvesThatDontMeetGoToTheMiddle)
{
    for (const int count : {4, 5, 8})
        for (size_t moved = 0; moved < 4; ++moved) {
            std::vector<__VN_Model *> curves = border(count, count, [&](const Points &points) {
                return addSpline(VN_SPLINETYPE_BSPLINE, clampedBspline(points));
            });
            // The ends are taken before the curve moves. The neighbours stay there while this
            // curve goes up by 0.5, so the corner is expected 0.25 higher.
            const VN_Vector corners[] = {atFactor(curves[moved], 0), atFactor(curves[moved], 1)},
                            shift = {0, 0, 0.5f};
            float matrix[4][4];
            VN_matrixTranslation(&shift, matrix);
            VN_splineTransform(static_cast<VN_Spline *>(curves[moved]->definition), matrix);

            const __VN_Model *surface = make(curves);
            ASSERT_TRUE(surface) << message;
            for (const VN_Vector corner : corners) {
                float least = HUGE_VALF;
                // Which corner of the surface belongs to which end isn't fixed, so the nearest of
                // the four is taken.
                for (const double u : {0, 1})
                    for (const double v : {0, 1})
                        least = std::min(least, length(atFactors(surface, u, v) - corner - 0.5f * shift));
                EXPECT_LT(least, 1e-4f) << count << " keys, curve " << moved;
            }
        }
}

// For flat borders with evenly spaced points, the inner points of the surface are an even grid.
TEST_F(FourSided, FlatBordersGiveAFlatEvenGrid)
{
    const auto line = [](VN_Vector from, VN_Vector to, int pieces) {
        Points points;
        // Both ends are included: 5 pieces give 6 points, and 4 give 5.
        for (int i = 0; i <= pieces; ++i)
            points.push_back(from + float(i) / float(pieces) * (to - from));
        return points;
    };
    // The corners go round a parallelogram, so opposite curves run in opposite directions and the
    // builder has to match them up.
    const VN_Vector u = {5, 1, 0}, v = {1, 4, 0}, corners[] = {{}, u, u + v, v};
    for (const bool nurbs : {false, true}) {
        std::vector<__VN_Model *> curves;
        for (int side = 0; side < 4; ++side) {
            const Points points = line(corners[side], corners[(side + 1) % 4], side % 2 ? 4 : 5);
            curves.push_back(nurbs ? addNurbs(points) : addSpline(VN_SPLINETYPE_LINEAR, points));
        }

        const __VN_Model *surface = make(curves);
        ASSERT_TRUE(surface) << message;
        Points grid; // for NURBS surfaces it begins where the first two curves meet
        // Five rows along v of six points along u. For NURBS the columns run backwards, so the
        // first point is u, the end of the first curve.
        for (int i = 0; i < 5; ++i)
            for (int k = 0; k < 6; ++k)
                grid.push_back(float(i) / 4 * v + float(nurbs ? 5 - k : k) / 5 * u);
        expectNear(grid, pointsOf(surface));
    }
}

TEST_F(FourSided, NurbsSurfacesBeginAtTheirCurves)
{
    std::mt19937 random(5);
    for (int turn = 0; turn < 8; ++turn) {
        // The counts go through 5 to 7 and 4 to 5, and eight turns cover all six pairs.
        const std::vector<__VN_Model *> curves =
            border(5 + turn % 3, 4 + turn % 2, [&](const Points &points) { return addNurbs(points); });
        for (__VN_Model *curve : curves)
            if (random() % 2)
                VN_nurbsCrvInverse(static_cast<__VN_NurbsCrv *>(curve->definition));
        const __VN_Model *surface = make(curves);
        ASSERT_TRUE(surface) << message;
        for (__VN_Model *curve : curves)
            EXPECT_LT(apartFromBorder(curve, surface), 1e-4f) << turn;
    }

    // Opposite curves have 4 and 7 points
    std::vector<__VN_Model *> curves = border(4, 4, [&](const Points &points) { return addNurbs(points); });
    // The corners don't depend on the count, so this curve with more points still meets its
    // neighbours.
    curves[2] = border(7, 4, [&](const Points &points) { return addNurbs(points); })[2];
    // The order matters: the index of each entry is the parametrization number passed to `make`.
    const int uniformities[] = {VN_KNOTS_UNIFORM, VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL,
                                VN_KNOTS_NON_UNIFORM};
    for (int choice = 0; choice < 4; ++choice) {
        const __VN_Model *surface = make(curves, choice);
        ASSERT_TRUE(surface) << message;
        const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
        // The direction with unequal curves takes the larger count, 7, rather than being refused
        // as splines are.
        EXPECT_EQ(7, srf->uDir.noPoints);
        EXPECT_EQ(uniformities[choice], srf->uniformity);
        EXPECT_TRUE(vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir));
    }
}

TEST_F(FourSided, OtherCurvesAreRefusedWithTheReason)
{
    // Makes new curves for each case, because the cases spoil theirs. Each set breaks one
    // condition, so that the message can be tied to it.
    const auto curves = [&] {
        return border(4, 4, [&](const Points &points) { return addSpline(VN_SPLINETYPE_LINEAR, points); });
    };
    const auto splineAt = [](const std::vector<__VN_Model *> &of, int i) {
        return static_cast<VN_Spline *>(of[size_t(i)]->definition);
    };

    std::vector<__VN_Model *> closed = curves();
    splineAt(closed, 2)->closed = 1;
    EXPECT_FALSE(make(closed));
    EXPECT_STREQ("All 4 curves should be open", message);

    std::vector<__VN_Model *> unlike = curves();
    // Leaves 3 keys opposite a curve with 4.
    VN_splineDeletePoint(splineAt(unlike, 3), 1);
    EXPECT_FALSE(make(unlike));
    EXPECT_STREQ("Two opposite curves have different topologies.", message);

    // A cubic b-spline needs 4 keys for its first segment. All four curves have 3, so the counts
    // agree and the lack of segments is what remains to complain about.
    std::vector<__VN_Model *> tooShort =
        border(3, 3, [&](const Points &points) { return addSpline(VN_SPLINETYPE_BSPLINE, points); });
    EXPECT_FALSE(make(tooShort));
    EXPECT_STREQ("The curves must have visible segments.", message);

    std::vector<__VN_Model *> nurbs = border(4, 4, [&](const Points &points) { return addNurbs(points); });
    // The number of points stays at 4; only the order differs, 3 against 4.
    nurbs[2] = border(4, 4, [&](const Points &points) { return addNurbs(points, 3); })[2];
    EXPECT_FALSE(make(nurbs));
    EXPECT_STREQ("Two opposite curves have different degrees.", message);
}

// The surfaces follow a curve that moves, keep their geometry while nothing moves, and stay in their last shape when a
// curve doesn't fit any more. Both surfaces use that curve, and one evaluation ends the relations of both.
TEST_F(FourSided, SurfacesFollowTheirCurves)
{
    for (const bool nurbs : {false, true}) {
        const std::vector<__VN_Model *> curves = border(5, 5, [&](const Points &points) {
            return nurbs ? addNurbs(points) : addSpline(VN_SPLINETYPE_LINEAR, points);
        });
        __VN_Model *surfaces[2];
        for (__VN_Model *&surface : surfaces) {
            surface = make(curves);
            ASSERT_TRUE(surface);
            // Each NURBS surface gets a data record of its own, while patches go without one.
            VN_edModelSetFourSided(surface, const_cast<__VN_Model **>(curves.data()),
                                   nurbs ? VN_fourSidedDataAllocate() : nullptr);
        }

        at(0);
        // The address serves as a mark: if it is the same after the next evaluation, the geometry
        // wasn't replaced.
        const void *geometry = surfaces[1]->data[0];
        const Points before = pointsOf(surfaces[1]);
        at(1);
        EXPECT_EQ(geometry, surfaces[1]->data[0]) << "nothing has moved";

        // Moves the models and leaves the points in their definitions alone, so the surfaces must
        // take the placement of the curves into account.
        for (__VN_Model *curve : curves)
            lift(curve, 2);
        at(2);
        Points moved = before;
        for (VN_Vector &point : moved)
            point.z += 2;
        expectNear(moved, pointsOf(surfaces[1]));
        EXPECT_NE("", relations(vn_elementOf(surfaces[0])));

        if (nurbs)
            VN_nurbsCrvClose(static_cast<__VN_NurbsCrv *>(curves[0]->definition), VN_CLOSE_NORMAL);
        else
            static_cast<VN_Spline *>(curves[0]->definition)->closed = 1;
        testing::internal::CaptureStderr();
        at(3);
        // A second evaluation would repeat the message if a relation had survived the first.
        at(4);
        const std::string messages = testing::internal::GetCapturedStderr();
        EXPECT_NE(std::string::npos, messages.find("Your relation has been deleted."));
        // First and last find agree only if the word occurs once, or not at all, which the check
        // before rules out.
        EXPECT_EQ(messages.find("deleted"), messages.rfind("deleted")) << messages;
        for (__VN_Model *surface : surfaces) {
            EXPECT_EQ("", relations(vn_elementOf(surface)));
            expectNear(moved, pointsOf(surface));
        }
    }
}
