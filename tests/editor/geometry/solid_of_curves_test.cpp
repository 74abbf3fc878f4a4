/*
 * Builds solids from curves and faces by extruding or revolving them, and checks their parts,
 * volumes, extents and normals. Later tests tie a solid to its curves, change these, evaluate the
 * scene again with at() and look at what has followed. The fixture's extrusion, revolution and
 * path are shared settings: a test sets them before it makes a solid, and they keep their values
 * for the next solid of that test. A solid that follows has settings of its own, which are reached
 * through dataOf().
 */
#include <algorithm>
#include <functional>
#include <random>
#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/construction/extrusion.h"
#include "core/construction/live_surface.h"
#include "core/construction/model_mesh.h"
#include "core/construction/revolution.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_frame.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/revolution/revolve.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/unsaved.h"
#include "core/render/hiddenline/line_scene.h"
#include "editor/geometry/solid_command.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_patch.h"

// Extrusions and revolutions as models of a scene, which follow their curves

namespace
{

// The area is 4 and its centre lies at x = 2, so depth 5 gives a volume of 20, and a quarter turn
// about the Y axis gives about 4 * 2 * pi / 2 = 12.6. As x is at least 1, the square stays clear
// of that axis.
const Points square = {{1, 0, 0}, {3, 0, 0}, {3, 2, 0}, {1, 2, 0}};
const Points clockwise(square.rbegin(), square.rend()); // as NURBS curves are drawn
// Runs the other way round than the square and has area 1 about the same centre, so a face of both
// has area 3 and a volume of 15 at depth 5.
const Points hole = {{1.5f, 0.5f, 0}, {1.5f, 1.5f, 0}, {2.5f, 1.5f, 0}, {2.5f, 0.5f, 0}};
// Lies in the plane x = 0 and leans towards Y from its first segment on, so a section along it
// starts neither upright nor flat.
const Points bend = {{0, 0, 0}, {0, 1, 4}, {0, 4, 10}, {0, 9, 14}, {0, 16, 16}};

// The outline is a separate spline, reached with index -1, and holes[] has just the inner curves.
// One hole therefore means nbHoles = 1, unlike in nurbsFace().
VN_Face *splineFace()
{
    VN_Face *face = VN_faceAllocate();
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    face->nbHoles = 1;
    VN_splineInit(face->holes);
    // The outline must be paired with -1 and the hole with 0, its place in the array allocated
    // above. A further hole would need a larger array and a higher nbHoles.
    for (const auto &[keys, curve] : {std::pair(square, -1), std::pair(hole, 0)}) {
        VN_Spline *spline = splineOf(VN_SPLINETYPE_LINEAR, keys, /*closed=*/true);
        VN_splineTransfer(spline, vn_faceSpline(face, curve));
        VN_splineDispose(&spline);
    }
    return face;
}

// Here the outline is the first element of the array and counts as well: the square goes to index
// 0, the hole to index 1, and nbHoles ends at 2 for the same shape for which splineFace() has 1.
VN_Face *nurbsFace()
{
    VN_Face *face = VN_faceAllocate();
    face->isSpline = 0;
    face->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(2, sizeof(__VN_NurbsCrv)));
    for (const Points &points : {square, hole}) {
        __VN_NurbsCrv *curve = nurbsOf(points, 2, /*closed=*/true);
        VN_nurbsCrvInit(&face->nurbsCurves[face->nbHoles++], curve);
        VN_nurbsCrvDispose(&curve);
    }
    return face;
}

// Returns the name and type of the model and its sons, without the numbers in their names.
std::string partsOf(const __VN_Model *model)
{
    std::string text = model->name;
    // "extru12" becomes "extru", so that the expected texts don't depend on how many models were
    // named before. For a name of digits alone the search gives npos, and npos + 1 is 0, which
    // leaves an empty text.
    text.resize(text.find_last_not_of("0123456789") + 1);
    text += " " + std::to_string(model->type);
    for (const __VN_Model *son = model->son; son; son = son->brother)
        text += ", " + partsOf(son);
    return text;
}

// Tests change these members directly. A path stays set until it is replaced or set to null, but
// whether it is used depends on extrusion.SIMPLE.
struct SolidOfCurves : CurveScene {
    __VN_ExtrusionData extrusion{};
    __VN_RevolutionData revolution{};
    __VN_Model *path = nullptr;
    std::string why;

    void SetUp() override
    {
        CurveScene::SetUp();
        // The settings are copied by value and the allocated ones freed at once. Each test thus
        // begins with what the allocators set, apart from the fields assigned below: depth 5,
        // closed ends and a quarter turn.
        __VN_ExtrusionData *data = VN_extrusionDataAllocate();
        extrusion = *data;
        free(data);
        extrusion.DEPTH = 5;
        extrusion.CLOSE = 1;
        __VN_RevolutionData *turn = VN_revolutionDataAllocate();
        revolution = *turn;
        free(turn);
        revolution.CLOSE = 1;
        revolution.DEGREE = float(M_PI / 2);
    }

    // Uses the extrusion and path that are set at the moment of the call. If the contour is
    // refused, solid stays null, the reason is in why, and the caller gets that null back.
    __VN_Model *extruded(__VN_Model *contour)
    {
        __VN_Model *solid = nullptr;
        vn_extrudeModel(contour, path, &solid, extrusion, &why);
        return addMade(solid);
    }

    // Makes an extrusion that follows its contour.
    __VN_Model *follower(__VN_Model *contour)
    {
        __VN_Model *solid = extruded(contour);
        // The relation gets a separate copy, so later changes of the fixture's extrusion don't
        // reach solids that already follow. Change those through dataOf().
        auto *data = VN_extrusionDataAllocate();
        *data = extrusion;
        VN_edModelSetExtrusion(solid, contour, path, data);
        // Evaluates the new relation once, so that the tests compare with a solid that has already
        // been through an update.
        at(0);
        return solid;
    }

    // Looks up the settings of the relation itself, so writing to them changes how the solid is
    // made at the next evaluation. The result is null once the relation has ended, which some
    // tests check. Solids of revolution aren't found, as the search is for
    // VN_REL_EXTRUDED_SURFACE.
    __VN_ExtrusionData *dataOf(__VN_Model *solid)
    {
        VN_sceneUpdateTopolist();
        int cursor = 0;
        VN_UpdNode *node =
            VN_edFindUpdateNode(&vn_currentDict()->updList, solid, VN_REL_EXTRUDED_SURFACE, &cursor);
        return node ? static_cast<__VN_ExtrusionData *>(node->data) : nullptr;
    }

    // Only for curves whose definition is a VN_Spline: the cast isn't checked, so a NURBS curve
    // must not be passed.
    static void moveKey(__VN_Model *curve, int key, VN_Vector to)
    {
        auto *spline = static_cast<VN_Spline *>(curve->definition);
        VN_splineChangePoint(spline, key, &to);
        VN_splineTouch(spline);
    }

    // Returns the volume of all parts together. Surfaces that face inwards make it negative.
    static float volumeOf(__VN_Model *solid)
    {
        // Adds the signed volumes that the single polygons contribute, so walls and caps that are
        // separate models still give the volume of the whole. This needs all of them: without its
        // caps, a prism gives no meaningful sum.
        float volume = 0;
        // Starts with the sons if there are any, which leaves out the null object above them. A
        // solid without sons is its own part, and must then have no brothers, since the loop would
        // go on to them.
        for (__VN_Model *part = solid->son ? solid->son : solid; part; part = part->brother) {
            VN_Mesh *mesh = VN_modelConvertToMesh(part);
            for (int i = 0; mesh && i < mesh->nbPolygons; ++i) {
                float more = 0, area = 0;
                VN_meshPolygonVolumeSurface(mesh, i, /*scale=*/1, &more, &area);
                volume += more;
            }
            VN_meshDispose(&mesh);
        }
        return volume;
    }

    // Takes the maximum of each coordinate by itself, so the result needn't be a point of the
    // solid. It is in the solid's own coordinates, without its matrix. A solid without points
    // gives -99 for all three.
    static VN_Vector highest(__VN_Model *solid)
    {
        VN_Vector high = {-99, -99, -99};
        for (const __VN_Model *part = solid->son ? solid->son : solid; part; part = part->brother)
            for (const VN_Vector &point : pointsOf(part))
                high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
        return high;
    }
};

// Curves are extruded in pieces, which mustn't limit the bevels at the ends of a straight segment. They don't lie on one
// line exactly, and the less so the larger they are.
TEST_F(SolidOfCurves, BevelsAreAsWideOnAnyContour)
{
    extrusion.BEVEL = 1;
    extrusion.BEVEL_SIDE = 0;
    // Both contours have the shape of the square, but each side is now a curved piece that happens
    // to be straight. The NURBS curve is derived from the Bezier spline, so the two can be
    // compared point by point.
    VN_Spline *lines = splineOf(VN_SPLINETYPE_LINEAR, square, /*closed=*/true),
              *bezier = VN_splineConvertToBezier(lines);
    __VN_NurbsCrv *nurbs = VN_spline2NurbsCrvKeepCurve(bezier);
    VN_splineDispose(&lines);
    Points first;
    for (__VN_Model *contour :
         {add("curve", VN_MODELTYPE_SPLINE, bezier), add("curve", VN_MODELTYPE_NURBS_CURVE, nurbs)})
        for (const float size : {1.0f, 1000.0f}) {
            // The rotation about Z gives coordinates that floats can't hold exactly, so the points
            // along a side deviate a little from a line. With size 1000 these deviations are
            // larger too.
            const VN_Vector scaling = {size, size, size}, rotation = {0, 0, 0.3f}, position = {};
            VN_modelSetState(contour, &scaling, &rotation, &position);
            extrusion.DEPTH = size;
            // Depth and bevel grow with the contour, which makes all results similar. At size 1000
            // the depth is 1000 and the radius 400, and dividing the points by 1000 must give
            // those of size 1.
            extrusion.RADIUS = 0.4f * size;
            const Points points = pointsOf(extruded(contour));
            if (first.empty())
                first = points;
            // The first solid serves as the measure for the other three. Their points may come in
            // another order, so each point just needs a near partner somewhere in the first, and
            // equal counts keep additional points from going unnoticed.
            ASSERT_EQ(points.size(), first.size());
            for (const VN_Vector &point : points)
                EXPECT_TRUE(std::ranges::any_of(
                    first, [&](const VN_Vector &each) { return length(point * (1 / size) - each) < 1e-4f; }));
        }
}

// Each contour is extruded in each way. The resulting models and their extent are compared.
TEST_F(SolidOfCurves, EachContourIsExtrudedIntoItsParts)
{
    __VN_Model *line = addSpline(VN_SPLINETYPE_LINEAR, square);
    __VN_Model *spline = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true);
    __VN_Model *nurbs = addNurbs(clockwise, 2, /*closed=*/true);
    __VN_Model *face = add("face", VN_MODELTYPE_FACE, splineFace());
    __VN_Model *nurbsHole = add("face", VN_MODELTYPE_FACE, nurbsFace());
    // Both straight paths run from z = 0 to z = 5, the same as DEPTH, so that the checks of height
    // and volume below hold with and without a path.
    __VN_Model *straight = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 0, 5}});
    __VN_Model *round = addNurbs({{0, 0, 0}, {0, 0, 2}, {0, 0, 4}, {0, 0, 5}});
    // These paths bend at the start, which shows how the first section is turned.
    __VN_Model *bent = addSpline(VN_SPLINETYPE_CARDINAL, bend), *bentNurbs = addNurbs(bend);
    // In the expected texts the number after a name is the model's type: 0 for a null object, 1
    // for a patch, 2 for a face and 4 for polygons. Walls of NURBS contours have type 10. Surfaces
    // get one wall for each curve, so a face with a hole has two, whereas polygons are a single
    // model. An open spline has no caps and needs no null object.
    const struct {
        const char *what;
        __VN_Model *contour, *path;
        int surface;
        const char *parts;
    } cases[] = {
        {"open spline", line, nullptr, 1, "extru 1"},
        {"spline", spline, nullptr, 1, "null 0, bottom 2, extru 1, top 2"},
        {"NURBS curve", nurbs, nullptr, 1, "null 0, bottom 2, extru 10, top 2"},
        {"face", face, nullptr, 1, "null 0, bottom 2, extru 1, extru 1, top 2"},
        {"NURBS face", nurbsHole, nullptr, 1, "null 0, bottom 2, extru 10, extru 10, top 2"},
        {"spline to polygons", spline, nullptr, 0, "extru 4"},
        {"NURBS curve to polygons", nurbs, nullptr, 0, "extru 4"},
        {"face to polygons", face, nullptr, 0, "extru 4"},
        {"spline along a spline", spline, straight, 1, "null 0, bottom 2, extru 1, top 2"},
        {"NURBS curve along a spline", nurbs, straight, 1, "null 0, bottom 2, extru 10, top 2"},
        {"NURBS face along a NURBS curve", nurbsHole, round, 1,
         "null 0, bottom 2, extru 10, extru 10, top 2"},
        {"face along a spline, polygons", face, straight, 0, "extru 4"},
        {"face along a bent spline, polygons", face, bent, 0, "extru 4"},
        {"face along a bent spline", face, bent, 1, "null 0, bottom 2, extru 1, extru 1, top 2"},
        {"NURBS face along a bent curve", nurbsHole, bentNurbs, 1,
         "null 0, bottom 2, extru 10, extru 10, top 2"},
        {"NURBS curve along a bent curve", nurbs, bentNurbs, 1, "null 0, bottom 2, extru 10, top 2"},
        {"NURBS curve along a bent curve, polygons", nurbs, bentNurbs, 0, "extru 4"},
        {"NURBS curve along a NURBS curve, polygons", nurbs, round, 0, "extru 4"},
    };
    for (const auto &[what, contour, along, surface, parts] : cases) {
        SCOPED_TRACE(what);
        path = along;
        extrusion.SIMPLE = along ? VN_EXTRUDE_PATH : VN_EXTRUDE_Z;
        extrusion.IS_PATCH = int16_t(surface);
        // A face has the same model type whether it consists of splines or NURBS curves, so the
        // NURBS face has to be recognised by its pointer.
        extrusion.SPL_TYPE = contour->type == VN_MODELTYPE_NURBS_CURVE || contour == nurbsHole ? 1 : 0;
        __VN_Model *solid = extruded(contour);
        ASSERT_NE(solid, nullptr) << why;
        EXPECT_EQ(partsOf(solid), parts);
        // Along a bend, height and volume aren't as simple as 5 times the area. The lower bound
        // still tells whether the solid looks outwards, as one turned inside out has a negative
        // volume.
        if (along == bent || along == bentNurbs) {
            EXPECT_GT(volumeOf(solid), 40);
            continue;
        }
        EXPECT_NEAR(highest(solid).z, 5, 1e-4f);
        // The open line has no caps and so encloses nothing. The others have 4 * 5 = 20, or 3 * 5
        // = 15 with the hole.
        if (contour != line) {
            EXPECT_NEAR(volumeOf(solid), contour->type == VN_MODELTYPE_FACE ? 15 : 20, 1e-2f);
        }
    }

    // Only NURBS contours can follow a NURBS path.
    path = round;
    extrusion.SIMPLE = VN_EXTRUDE_PATH;
    EXPECT_EQ(extruded(spline), nullptr);
    EXPECT_NE(why, "");
}

// Compares the normal of each cap with the side on which it lies. A wrong direction of the contour
// or of the hole would show up here even if the parts themselves were right.
TEST_F(SolidOfCurves, CapsLookAwayFromTheirSolid)
{
    // A cap is flat, so the normal of its first polygon holds for the whole cap.
    const auto normalOf = [](const __VN_Model *cap) {
        VN_Mesh *mesh = VN_faceConvertToMesh(static_cast<VN_Face *>(cap->definition), /*cleanup=*/1);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        const VN_Vector normal = mesh->polygons[0].normal;
        VN_meshDispose(&mesh);
        return normal;
    };
    // Caps are models of their own only when surfaces are made. With polygons they would be part
    // of one mesh, and the loops below would find no face to check.
    extrusion.IS_PATCH = revolution.IS_PATCH = 1;
    extrusion.SPL_TYPE = revolution.SPL_TYPE = 1;
    const struct {
        const char *what;
        __VN_Model *contour;
    } cases[] = {{"spline", addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true)},
                 {"NURBS curve", addNurbs(clockwise, 2, /*closed=*/true)},
                 {"face", add("face", VN_MODELTYPE_FACE, splineFace())},
                 {"NURBS face", add("face", VN_MODELTYPE_FACE, nurbsFace())}};
    for (const auto &[what, contour] : cases) {
        SCOPED_TRACE(what);
        const __VN_Model *solid = extruded(contour);
        for (const __VN_Model *cap = solid->son; cap; cap = cap->brother)
            if (cap->type == VN_MODELTYPE_FACE) {
                // The bottom lies at z = 0 and the top at z = 5, so any limit between them tells
                // them apart. A point at 5 demands the normal +Z, and a point at 0 demands -Z.
                EXPECT_NEAR(normalOf(cap).z, pointsOf(cap)[0].z > 2 ? 1 : -1, 1e-4f) << cap->name;
            }

        __VN_Model *turned = nullptr;
        ASSERT_TRUE(vn_revolveModel(contour, nullptr, &turned, revolution, &why));
        addMade(turned);
        ASSERT_TRUE(turned->son);
        // A quarter turn gives about 12.6 for the square and 3 * 2 * pi / 2 = 9.4 for the faces
        // with a hole. The bound of 8 leaves room for the coarse steps and still excludes solids
        // that look inwards.
        EXPECT_GT(volumeOf(turned), 8);
        for (const __VN_Model *cap = turned->son; cap; cap = cap->brother)
            if (cap->type == VN_MODELTYPE_FACE) { // towards +Z at 0, towards -X after a quarter turn
                const VN_Vector normal = normalOf(cap);
                // The first cap still lies in the plane z = 0 of the contour. After a quarter
                // turn, x has become the distance along Z, which is at least 1 for each point, so
                // one point is enough to tell the caps apart.
                const bool start = std::fabs(pointsOf(cap)[0].z) < 0.01f;
                EXPECT_NEAR(start ? normal.z : -normal.x, 1, 1e-4f) << cap->name;
            }
    }
}

// For each kind of closed contour, drawn in either direction
TEST_F(SolidOfCurves, ClosedContoursBecomeSolidsThatLookOutwards)
{
    // kind 0 to 3: a spline of each type; 4 to 6: a NURBS curve of order 2 to 4; 7, 8: a face of splines or NURBS
    const auto model = [&](int kind, bool turned) {
        const Points &points = turned ? clockwise : square;
        // The first three points of either order form a right triangle of area 2 with its centre
        // at x = 7/3. Although they are different triangles, both must give the same volume when
        // extruded and when revolved.
        if (kind == 0) // a triangle
            return addSpline(VN_SPLINETYPE_LINEAR, {points[0], points[1], points[2]}, /*closed=*/true);
        if (kind < 4)
            return addSpline(VN_SplineType(kind), points, /*closed=*/true);
        if (kind < 7)
            return addNurbs(points, kind - 2, /*closed=*/true);
        VN_Face *face = kind == 7 ? splineFace() : nurbsFace();
        // The face functions have no choice of direction, so the finished face is reversed, the
        // outline together with its hole.
        if (turned)
            VN_faceInverse(face);
        return add("face", VN_MODELTYPE_FACE, face);
    };
    __VN_Model *paths[] = {addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 0, 5}}),
                           addSpline(VN_SPLINETYPE_CARDINAL, bend)};
    for (int kind = 0; kind < 9; ++kind)
        for (const int surface : {0, 1}) {
            // Kinds 4 to 6 are NURBS curves and 8 is the face made of them. Kind 7 lies between
            // them but consists of splines.
            const bool isNurbs = kind > 3 && kind != 7;
            __VN_Model *both[] = {model(kind, false), model(kind, true)};
            const auto expectSolids = [&](const char *what, auto make) {
                // Both directions must give a positive volume, so neither solid is inside out, and
                // the two may differ by 1 % at most. The lower bound of 0.5 also rules out solids
                // that have collapsed.
                const float volumes[] = {volumeOf(make(both[0])), volumeOf(make(both[1]))};
                EXPECT_GT(volumes[0], 0.5f) << what << " of kind " << kind << ", surface " << surface;
                EXPECT_NEAR(volumes[1], volumes[0], 0.01f * volumes[0])
                    << what << " of kind " << kind << ", surface " << surface;
            };
            const auto extrude = [&](__VN_Model *contour) { return extruded(contour); };
            extrusion.IS_PATCH = revolution.IS_PATCH = int16_t(surface);
            extrusion.SPL_TYPE = revolution.SPL_TYPE = isNurbs ? 1 : 0;
            extrusion.BEVEL = 0;
            // A negative depth swaps bottom and top. Walls and caps that were right for +5 would
            // look inwards if the direction weren't taken into account.
            for (const float depth : {5.0f, -5.0f}) {
                extrusion.SIMPLE = VN_EXTRUDE_Z;
                extrusion.DEPTH = depth;
                expectSolids("an extrusion", extrude);
                // Bevels are tried with polygons only. They are switched off again at once,
                // because the extrusions along a path below use the same settings.
                if (!surface) {
                    extrusion.BEVEL = 1;
                    expectSolids("a bevelled extrusion", extrude);
                    extrusion.BEVEL = 0;
                }
            }
            for (__VN_Model *along : paths) {
                path = along;
                extrusion.SIMPLE = VN_EXTRUDE_PATH;
                expectSolids("an extrusion along a path", extrude);
            }
            path = nullptr;
            // A quarter turn in either direction and a whole turn, which comes back to its start.
            // As with the depth, the sign of the angle must not decide which way the surface
            // looks.
            for (const float angle : {float(M_PI / 2), float(-M_PI / 2), float(2 * M_PI)}) {
                revolution.DEGREE = angle;
                revolution.STEP = 12;
                expectSolids("a revolution", [&](__VN_Model *contour) {
                    __VN_Model *solid = nullptr;
                    vn_revolveModel(contour, nullptr, &solid, revolution, &why);
                    return addMade(solid);
                });
            }
        }
}

// Each curve that the commands accept must give a visible surface, however few keys it has.
TEST_F(SolidOfCurves, EachCurveThatIsDrawnLeavesPolygons)
{
    const Points all = {{1, 0, 0}, {3, 0, 0}, {3, 2, 0}, {1, 2, 0}};
    revolution.STEP = 12;
    int drawn = 0;
    for (int kind = 0; kind < 7; ++kind)
        for (const bool closed : {false, true})
            for (size_t count = 1; count <= all.size(); ++count) {
                const Points points(all.begin(), all.begin() + ptrdiff_t(count));
                __VN_Model *curve = kind < 4 ? addSpline(VN_SplineType(kind), points, closed)
                                             : addNurbs(points, kind - 2, closed);
                // Skips curves that have too few keys for their kind, by the same test that
                // decides what is drawn. What passes must then succeed in all ways of making a
                // solid.
                if (!vn_contourIsDrawn(curve))
                    continue;
                ++drawn;
                for (const int surface : {0, 1}) {
                    SCOPED_TRACE("kind " + std::to_string(kind) + (closed ? " closed, " : ", ") +
                                 std::to_string(count) + " keys, surface " + std::to_string(surface));
                    extrusion.IS_PATCH = revolution.IS_PATCH = int16_t(surface);
                    extrusion.SPL_TYPE = revolution.SPL_TYPE = kind > 3 ? 1 : 0;
                    __VN_Model *turned = nullptr;
                    ASSERT_TRUE(vn_revolveModel(curve, nullptr, &turned, revolution, &why));
                    for (__VN_Model *solid : {extruded(curve), addMade(turned)}) {
                        ASSERT_TRUE(solid);
                        // With caps, the first son is the bottom and the second the wall. The wall
                        // is what must have polygons here, since a visible cap could hide that it
                        // is empty.
                        const __VN_Model *body = solid->son ? solid->son->brother : solid;
                        VN_Mesh *mesh = VN_modelConvertToMesh(const_cast<__VN_Model *>(body));
                        EXPECT_TRUE(mesh && mesh->nbPolygons > 0);
                        VN_meshDispose(&mesh);
                    }
                }
            }
    // 7 kinds, open or closed, with 1 to 4 keys make 56 curves. Without this count the test would
    // also pass if each of them were skipped.
    EXPECT_GT(drawn, 25);
}

// "From bottom to top" must mean the same for both kinds of curves.
TEST_F(SolidOfCurves, OpenProfilesOfBothKindsTurnIntoTheSameSolid)
{
    // Starts and ends on the axis, so a whole turn encloses a cylinder of radius 1 and height 2
    // without any caps. The reversed profile must give the same sign.
    const Points profile = {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}},
                 down(profile.rbegin(), profile.rend());
    __VN_Model *curves[] = {addSpline(VN_SPLINETYPE_LINEAR, profile), addNurbs(profile, 2),
                            addSpline(VN_SPLINETYPE_LINEAR, down), addNurbs(down, 2)};
    revolution.DEGREE = float(2 * M_PI);
    revolution.STEP = 24;
    for (const int surface : {0, 1}) {
        revolution.IS_PATCH = int16_t(surface);
        for (__VN_Model *curve : curves) {
            revolution.SPL_TYPE = curve->type == VN_MODELTYPE_NURBS_CURVE ? 1 : 0;
            __VN_Model *solid = nullptr;
            ASSERT_TRUE(vn_revolveModel(curve, nullptr, &solid, revolution, &why));
            // The cylinder has the volume pi * 1 * 2 = 6.28. As a prism with 24 sides it has 24 *
            // sin(15 degrees) = 6.21, which the tolerance of 0.1 allows.
            EXPECT_NEAR(volumeOf(addMade(solid)), 2 * M_PI, 0.1) << surface;
        }
    }
}

// The points of such solids are referred to by number, and inversions were saved with them.
TEST_F(SolidOfCurves, SolidsOfOlderFilesStayAsTheyWere)
{
    // With OUTWARDS = 0 the direction of the contour decides, and the two kinds of curves react
    // oppositely: a clockwise spline and a counterclockwise NURBS curve both give about -20.
    // Correcting this would turn the surfaces of such scenes over.
    extrusion.OUTWARDS = revolution.OUTWARDS = 0;
    EXPECT_LT(volumeOf(extruded(addSpline(VN_SPLINETYPE_LINEAR, clockwise, /*closed=*/true))), -19);
    EXPECT_LT(volumeOf(extruded(addNurbs(square, 2, /*closed=*/true))), -19);

    // The left side has two more keys at y = 3 and y = 6 between its ends. These are the points
    // that a bevelled solid may leave out or keep.
    __VN_Model *contour =
        addNurbs({{0, 0, 0}, {0, 3, 0}, {0, 6, 0}, {0, 9, 0}, {9, 9, 0}, {9, 0, 0}}, 2, /*closed=*/true);
    extrusion.BEVEL = 1;
    const size_t corners = pointsOf(extruded(contour)).size();
    // The count before was taken with the setting from the allocator. With 0, the keys within the
    // straight side appear in the solid too, so there must be more points than before.
    extrusion.WHOLE_EDGES = 0;
    EXPECT_GT(pointsOf(extruded(contour)).size(), corners); // also has the points between them

    // In some versions, profiles that close their solid at the axis didn't count as closed.
    __VN_Model *half = addSpline(VN_SPLINETYPE_LINEAR, {{0, 2, 0}, {1, 1, 0}, {0, 0, 0}}), *ball = nullptr;
    // Only the rule for open profiles is the old one now, which shows that the two settings act
    // separately.
    revolution.OUTWARDS = 1;
    revolution.OPEN_OUTWARDS = 0;
    ASSERT_TRUE(vn_revolveModel(half, nullptr, &ball, revolution, &why));
    // The profile encloses two cones of radius 1 and height 1, together 2 * pi / 3 = 2.09. A
    // quarter turn of that is 0.52, and the sign is negative because the surface still looks
    // inwards.
    EXPECT_LT(volumeOf(addMade(ball)), -0.5f);
    revolution.OUTWARDS = 0;

    __VN_Model *curve = addNurbs(square, 4, /*closed=*/true), *solid = nullptr;
    revolution.IS_PATCH = 1;
    revolution.CLOSE = 0;
    ASSERT_TRUE(vn_revolveModel(curve, nullptr, &solid, revolution, &why));
    const Points made = pointsOf(addMade(solid));
    // The points come in four groups, one for each point of the contour, and rows is the size of a
    // group. Turning about the Y axis leaves y alone, so the first point of a group tells its
    // place: y must be 2, 2, 0, 0, the square read backwards.
    const size_t rows = made.size() / 4;
    for (size_t i = 0; i < 4; ++i)
        EXPECT_NEAR(made[i * rows].y, square[3 - i].y, 1e-5f) << i;
}

// ---- Following

TEST_F(SolidOfCurves, ASolidFollowsItsCurvesInPlace)
{
    for (const int surface : {0, 1}) {
        SCOPED_TRACE(surface);
        extrusion.IS_PATCH = int16_t(surface);
        __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true),
                   *solid = follower(curve);
        // With surfaces the wall is the second son, after the bottom. With polygons the solid
        // itself has the geometry.
        const __VN_Model *body = surface ? solid->son->brother : solid;
        const void *still = body->definition;
        at(1);
        // The same pointer means that the solid wasn't made anew. Building it at each frame would
        // give the same shape, but at a cost.
        EXPECT_EQ(body->definition, still); // nothing has changed

        moveKey(curve, 2, {3, 9, 0});
        at(1);
        EXPECT_NEAR(highest(solid).y, 9, 1e-5f);
        // The shape was replaced but the model is the same one, so whatever refers to that model
        // still finds it.
        EXPECT_EQ(surface ? solid->son->brother : solid, body);
        lift(curve, 2);
        at(2);
        // Depth 5 on a curve lifted by 2. highest() ignores matrices, so this shows that the
        // points themselves were made anew at the place of the curve.
        EXPECT_NEAR(highest(solid).z, 7, 1e-5f);
    }
}

// Showing all edges of round letters would look like combs.
TEST_F(SolidOfCurves, OutlinesShowTheSidesOfBevelledPrismsButNotOfRoundSolids)
{
    // One step in each direction, so that no subdivision adds edges to those that are counted.
    extrusion.STEP = extrusion.SUBDIVISION = extrusion.NB_BEVEL = 1;
    extrusion.DEPTH = 1;
    extrusion.RADIUS = 0.1f;
    extrusion.BEVEL = 1;
    extrusion.BEVEL_SIDE = 0;
    const auto linesOf = [this](int sides) {
        Points corners;
        for (int i = 0; i < sides; ++i)
            corners.push_back({float(cos(2 * M_PI * i / sides)), float(sin(2 * M_PI * i / sides)), 0});
        vn_LineScene outlines(VN_identite, /*twoSided=*/false, /*allEdges=*/false);
        outlines.add(follower(addSpline(VN_SPLINETYPE_LINEAR, corners, /*closed=*/true)));
        return std::ranges::count(outlines.edges, true, &vn_LineEdge::isDrawn);
    };
    // Neighbouring sides meet at 45 degrees here, which is sharp enough for a line: 8 on the
    // border and 8 between the sides. With 24 sides the angle is 15 degrees, and just the border
    // remains.
    EXPECT_EQ(linesOf(8), 2 * 8) << "the border, and the edges between the sides";
    EXPECT_EQ(linesOf(24), 24) << "the border";
}

// The parts are made anew, which must not count as unsaved work.
TEST_F(SolidOfCurves, ASolidOfSeveralPartsThatOnlyFollowedIsNoWork)
{
    extrusion.IS_PATCH = 1;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true), *solid = follower(curve);
    // A linear rise from 0 at time 0 to 9 at time 9, so the curve is 1 higher at each whole step,
    // and the solid has to be made anew each time.
    fcurve *rise = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_Z, nullptr);
    for (const float time : {0.0f, 9.0f})
        VN_fcurveAddKey(rise, VN_fkeyCreate(time, time, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    __VN_Elem *elem = vn_elementOf(curve);
    VN_edFcvAdd(rise, elem, chapters::models, elem->index);
    at(1);
    // Must come after the relation, the keys and a first evaluation, since those do count as work.
    // From here on only the time changes.
    vn_noteAllSaved();
    const float before = highest(solid).z;
    at(2);
    // Ensures that the solid really moved. If it had stood still, the check below would prove
    // nothing.
    ASSERT_NE(highest(solid).z, before);
    EXPECT_FALSE(vn_hasUnsavedWork());
}

TEST_F(SolidOfCurves, ATunnelFollowsItsHole)
{
    __VN_Model *face = add("face", VN_MODELTYPE_FACE, splineFace()), *solid = follower(face);
    float before, after, area;
    VN_meshComputesVolumeSurface(static_cast<VN_Mesh *>(solid->definition), &before, &area);
    // Pulls one corner of the hole outwards from (1.5, 0.5), which widens it from area 1 to 1.4.
    // At depth 5 the solid loses a volume of 2, from 15 to 13.
    static_cast<VN_Face *>(face->definition)->holes[0].keys[0].position = {1.1f, 0.1f, 0};
    at(1);
    VN_meshComputesVolumeSurface(static_cast<VN_Mesh *>(solid->definition), &after, &area);
    EXPECT_LT(after, before - 1);
}

TEST_F(SolidOfCurves, ASolidFollowsItsPathAndItsAxis)
{
    path = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 0, 4}});
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true);
    extrusion.SIMPLE = VN_EXTRUDE_PATH;
    __VN_Model *rail = follower(curve);
    // Changes the path after the relation was made. The extrusion must then end at z = 7 rather
    // than 4, whatever DEPTH says.
    moveKey(path, 1, {0, 0, 7});

    __VN_Model *turned = nullptr;
    revolution.AXIS = VN_REVOL_PICKED_CURVE;
    revolution.DEGREE = float(2 * M_PI);
    __VN_Model *axis = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 1, 0}});
    ASSERT_TRUE(vn_revolveModel(curve, axis, &turned, revolution, &why));
    addMade(turned);
    auto *data = VN_revolutionDataAllocate();
    *data = revolution;
    VN_edModelSetRevolution(turned, curve, axis, data);
    // Both keys of the axis move by 6, so it stays parallel to Y, and no evaluation happens
    // between the two changes.
    moveKey(axis, 0, {6, 0, 0});
    moveKey(axis, 1, {6, 1, 0});
    at(1);
    EXPECT_NEAR(highest(rail).z, 7, 1e-5f);
    // The side of the square at x = 1 is the farthest from the axis, at distance 5. It starts
    // opposite to +X, so the corners of the pentagon that reach farthest are 36 degrees off that
    // direction: 6 + 5 * 0.809 = 10.05.
    EXPECT_NEAR(highest(turned).x, 6 + 5 * std::cos(M_PI / 5), 1e-3f); // a pentagon
}

// In older scenes the relation has no frame, and the solid moves twice as far as its group. That must be kept.
TEST_F(SolidOfCurves, OfAnOlderSceneMovesAsBeforeUntilItsGroupIsMovedOrKeyed)
{
    // These two have nothing to do with the solid. They form the cycle at the end of the test.
    __VN_Model *const ends[] = {newModel("a"), newModel("b")};
    for (__VN_Model *model : ends)
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true), *solid = follower(curve),
               *group = newModel("group");
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (__VN_Model *model : {solid, curve})
        vn_modelJoinInPlace(VN_findGlData(list, group, VN_GRAF_MODEL),
                            VN_findGlData(list, model, VN_GRAF_MODEL));
    float time = 0;
    // Measures how far the solid gets in the world when its group rises by 3. The points and the
    // matrix are added because both can move: 3 is right, and 6 means that the group acted twice,
    // once through the curve and once as the father. The group is put back to 0 so that the next
    // measurement starts alike.
    const auto distanceFollowed = [&] {
        lift(group, 0);
        at(++time);
        const float before = pointsOf(solid)[0].z + solid->gmat[3][2];
        lift(group, 3);
        at(++time);
        const float after = pointsOf(solid)[0].z + solid->gmat[3][2];
        lift(group, 0);
        at(++time);
        return after - before;
    };
    EXPECT_EQ(distanceFollowed(), 3);

    const auto moveByHand = [&] {
        // The object must exist before the group is moved, and follow() comes after it, so that it
        // can relate the places before and after.
        vn_MoveSurfaceFrames frames(vn_MoveSurfaceFrames::STAY);
        lift(group, 1);
        frames.follow();
    };
    // An empty frame makes the relation look like one from an older scene, and the distance
    // doubles from 3 to 6. Moving the group by hand then gives the normal behaviour.
    dataOf(solid)->frame = {};
    EXPECT_EQ(distanceFollowed(), 6);
    moveByHand();
    EXPECT_EQ(distanceFollowed(), 3);

    dataOf(solid)->frame = {};
    at(++time);
    // The key has the value 0 in Y and doesn't change the distance in Z. Setting it must be enough
    // to end the doubled movement.
    const auto key = [&] { VN_savekeyModel(group, VN_FCV_MODEL_TRANSLATION_Y, /*value=*/0, /*link=*/0); };
    key();
    EXPECT_EQ(distanceFollowed(), 3);

    dataOf(solid)->frame = {}; // a film may depend on this
    at(++time);
    // The group already has its key from above. In this state neither another key nor a move by
    // hand may change the doubled distance.
    key();
    moveByHand();
    EXPECT_EQ(distanceFollowed(), 6);

    // Whatever depends on a cycle isn't evaluated. The solid must not jump when the cycle ends.
    relate(ends[0], ends[1], VN_REL_POSITION_CONSTRAINT);
    // With the second relation each of the two models depends on the other. Both must be in place
    // before the surfaces are remembered.
    relate(ends[1], ends[0], VN_REL_POSITION_CONSTRAINT);
    at(++time);
    vn_rememberSurfaces();
    VN_elemdictRemoveRelationId(dict, &VN_RD, ends[1]->elem, VN_REL_POSITION_CONSTRAINT);
    // Remembering the surfaces during the cycle must not have given the solid a frame, so it still
    // moves by 6.
    EXPECT_EQ(distanceFollowed(), 6);
}

// Moved, turned and scaled, in two steps of one command
TEST_F(SolidOfCurves, StaysWithItsCurveWhoeverOfThemIsMoved)
{
    // Either the solid hangs below its curve, or both hang below a group. In the first case the
    // curve is the top model that gets moved.
    enum Hanging { BELOW_CURVE, BELOW_GROUP };
    const struct {
        const char *what;
        Hanging hanging;
        bool isCurveKeyed;
        VN_SelectMode moved; // the top model, alone or with its branch
    } cases[] = {{"the curve alone", BELOW_CURVE, false, VN_ONLY_NODE},
                 {"the curve with the solid below it", BELOW_CURVE, false, VN_WHOLE_BRANCH},
                 {"a keyed curve alone", BELOW_CURVE, true, VN_ONLY_NODE},
                 {"the group alone", BELOW_GROUP, false, VN_ONLY_NODE},
                 {"the group with both", BELOW_GROUP, false, VN_WHOLE_BRANCH},
                 {"the group alone, whose curve is keyed", BELOW_GROUP, true, VN_ONLY_NODE},
                 {"the group with both, whose curve is keyed", BELOW_GROUP, true, VN_WHOLE_BRANCH}};
    // The three functions take the same arguments, so one loop can test moving, turning and
    // scaling. The position in this array is the number of the way in a failure's trace.
    constexpr decltype(&VN_modelSetTranslation) setters[] = {VN_modelSetTranslation, VN_modelSetRotation,
                                                             VN_modelSetScaling};
    float time = 0;
    for (const auto &[what, hanging, isCurveKeyed, moved] : cases)
        for (const auto &setter : setters) {
            SCOPED_TRACE(what + std::string(", way ") + std::to_string(&setter - setters));
            __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square), *solid = follower(curve),
                       *top = hanging == BELOW_CURVE ? curve : newModel("group");
            if (top != curve)
                VN_graflistAddData(list, top, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            for (__VN_Model *model : {solid, curve})
                if (model != top)
                    vn_modelJoinInPlace(VN_findGlData(list, top, VN_GRAF_MODEL),
                                        VN_findGlData(list, model, VN_GRAF_MODEL));
            // Below a group the curve is keyed before the move. A keyed curve that is moved itself
            // gets its key after the move instead, further down.
            if (isCurveKeyed && top != curve)
                for (const int axis : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Y})
                    VN_savekeyModel(curve, axis, /*value=*/0, /*link=*/0);
            at(++time);
            {
                // One object spans both steps, and follow() is called after each, as when a
                // command updates while the pointer is dragged. It goes out of scope before the
                // next evaluation.
                vn_MoveSurfaceFrames frames(vn_MoveSurfaceFrames::STAY);
                // The same numbers serve as distances, angles and factors. None of them is 0, so
                // scaling never flattens the models.
                for (const VN_Vector to : {VN_Vector{3, 1, 1}, {0.5f, 2, 1.5f}}) {
                    setter(top, &to, moved, VN_POINTS_FOLLOW);
                    frames.follow();
                }
            }
            if (isCurveKeyed && top == curve)
                VN_savekeyModel(curve, VN_FCV_MODEL_TRANSLATION_X, /*value=*/0, /*link=*/0);
            at(++time);
            // Each key of the curve must coincide in the world with some point of the solid, which
            // begins at its curve. Both matrices are applied because either model may have been
            // moved, and comparing local points would miss an error in them.
            for (const VN_Vector &key : pointsOf(curve)) {
                float nearest = 99;
                for (const VN_Vector &point : pointsOf(solid)) {
                    VN_Vector positions[] = {key, point};
                    VN_vectorMultiplyMatrix(&positions[0], curve->gmat, &positions[0], /*count=*/1);
                    VN_vectorMultiplyMatrix(&positions[1], solid->gmat, &positions[1], /*count=*/1);
                    nearest = std::min(nearest, length(positions[0] - positions[1]));
                }
                EXPECT_LT(nearest, 1e-3f);
            }
        }
    std::erase_if(models, [](const __VN_Model *model) { return model->father; }); // freed with their fathers
}

// The guest is a son of the solid but not one of its parts. It must keep its place after the parts
// and its points through each change.
TEST_F(SolidOfCurves, PartsComeAndGoWithTheCurveAndLeaveOtherSonsAlone)
{
    extrusion.IS_PATCH = 1;
    extrusion.CLOSE = 0;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true), *solid = follower(curve);
    __VN_Model *guest = add("guest", VN_MODELTYPE_FACE, splineFace());
    VN_modelCreateParent(VN_findGlData(list, solid, VN_GRAF_MODEL), VN_findGlData(list, guest, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    std::erase(models, guest); // freed with its father
    const std::vector<VN_Vector> guestPoints = pointsOf(guest);
    EXPECT_EQ(partsOf(solid), "extru 1, guest 2");

    dataOf(solid)->CLOSE = 1;
    at(1);
    // The model that was the wall has become the null object: it keeps its name but has type 0,
    // and a new son has the surface. References to the solid thus still lead to the whole of it.
    EXPECT_EQ(partsOf(solid), "extru 0, bottom 2, extru 1, top 2, guest 2");

    auto *spline = static_cast<VN_Spline *>(curve->definition);
    // Opens the curve and closes it again. The caps stay as models and are merely emptied, then
    // get their 4 points back, so the list of parts doesn't change.
    for (const int closed : {0, 1}) {
        SCOPED_TRACE(closed);
        spline->closed = int16_t(closed);
        VN_splineTouch(spline);
        at(2);
        EXPECT_EQ(partsOf(solid), "extru 0, bottom 2, extru 1, top 2, guest 2");
        EXPECT_EQ(pointsOf(solid->son).size(), closed ? 4u : 0u); // an open curve has no caps
        EXPECT_STREQ(vn_sceneFault(), nullptr);
    }
    expectNear(pointsOf(guest), guestPoints);
}

// Without caps at the end of its parts, another surface below the solid must not be taken for one of them.
TEST_F(SolidOfCurves, ASurfaceBelowAnOpenSolidIsNoPartOfIt)
{
    // Without caps, the parts are the walls of the outline and of the hole. The guest is a patch
    // like them and comes right behind them, so neither its type nor its place tells it apart.
    extrusion.IS_PATCH = 1;
    extrusion.CLOSE = 0;
    __VN_Model *contour = add("face", VN_MODELTYPE_FACE, splineFace()), *solid = follower(contour);
    __VN_Model *guest =
        add("guest", VN_MODELTYPE_PATCH,
            makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 5, false, false}).release());
    const std::vector<VN_Vector> guestPoints = pointsOf(guest);
    VN_modelCreateParent(VN_findGlData(list, solid, VN_GRAF_MODEL), VN_findGlData(list, guest, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    std::erase(models, guest); // freed with its father
    vn_endEditedRelations();
    ASSERT_TRUE(dataOf(solid)) << "the relation has ended";

    auto *face = static_cast<VN_Face *>(contour->definition);
    // Growing the array may move it, so pointers to its elements must be taken afterwards. The new
    // element is initialised before anything is transferred to it.
    face->holes = static_cast<VN_Spline *>(VN_realloc(face->holes, 2 * sizeof(VN_Spline)));
    VN_splineInit(&face->holes[face->nbHoles++]);
    VN_Spline *second =
        splineOf(VN_SPLINETYPE_LINEAR, {{1.1f, 0.1f, 0}, {1.1f, 0.4f, 0}, {1.4f, 0.4f, 0}}, /*closed=*/true);
    VN_splineTransfer(second, &face->holes[1]);
    VN_splineDispose(&second);
    at(1);
    // The second hole needs a third wall, which must be put before the guest rather than take its
    // surface.
    EXPECT_EQ(partsOf(solid), "null 0, extru 1, extru 1, extru 1, guest 1");

    // Holes are counted from 1 here, so 2 means holes[1], the triangle that was just added.
    VN_faceDeleteHole(face, 2);
    VN_faceTouch(face);
    at(2);
    EXPECT_EQ(partsOf(solid), "null 0, extru 1, extru 1, extru 1, guest 1");
    // The third wall belongs to the second hole. As with the caps, the model stays and loses its
    // points.
    EXPECT_TRUE(pointsOf(solid->son->brother->brother).empty()) << "the wall of a hole that has gone";
    expectNear(pointsOf(guest), guestPoints);
}

// A linear path needs two keys, whereas three aren't enough for a b-spline. When the relation
// ends, the solid keeps the shape it had last.
TEST_F(SolidOfCurves, WithTooFewPointsARelationEndsAndItsSolidStays)
{
    const struct {
        const char *what;
        VN_SplineType type;
        int keys;
        bool ends;
    } cases[] = {{"linear path", VN_SPLINETYPE_LINEAR, 2, false},
                 {"one key", VN_SPLINETYPE_LINEAR, 1, true},
                 {"b-spline path", VN_SPLINETYPE_BSPLINE, 3, true}};
    for (const auto &[what, type, keys, ends] : cases) {
        SCOPED_TRACE(what);
        path = addSpline(type, {{0, 0, 0}, {0, 0, 1}, {0, 0, 2}, {0, 0, 4}});
        extrusion.SIMPLE = VN_EXTRUDE_PATH;
        __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true);
        // Two relations that end in the same update. Removing the first must not keep the second
        // from being handled.
        __VN_Model *solid = follower(curve), *other = follower(curve); // it depends on the same curves
        const size_t points = pointsOf(solid).size();
        // Only the count is lowered, so the four keys stay allocated and the spline can still be
        // freed as usual.
        static_cast<VN_Spline *>(path->definition)->nbKey = keys;
        testing::internal::CaptureStderr();
        at(1);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(told.find("too few points on the path") != std::string::npos, ends);
        EXPECT_EQ(dataOf(solid) == nullptr, ends);
        EXPECT_EQ(dataOf(other) == nullptr, ends);
        if (ends) {
            EXPECT_EQ(pointsOf(solid).size(), points);
        }
    }
}

// The limit only holds for what the user makes, as renders can't know which limit was set then.
TEST_F(SolidOfCurves, TooManyPolygonsAreToldOnceAndComeBack)
{
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, square, /*closed=*/true), *solid = follower(curve);
    // The limit is global, so it has to be put back for later tests. The solid must follow to y =
    // 3 although the limit is just 10 polygons.
    const int former = std::exchange(VN_nbPolMax, 10);
    moveKey(curve, 2, {3, 3, 0});
    at(0.5f);
    EXPECT_NEAR(highest(solid).y, 3, 1e-5f);
    VN_nbPolMax = former;

    // 1 << 23 is 8388608, half of the number in the message, so more than two polygons for each
    // step exceed it. The square has four sides.
    const int steps = std::exchange(dataOf(solid)->STEP, 1 << 23);
    int messages = 0;
    for (int frame = 1; frame <= 3; ++frame) {
        moveKey(curve, 2, {3, float(3 + frame), 0});
        testing::internal::CaptureStderr();
        at(float(frame));
        // Adds 1 for each frame that prints the message. The curve changes in all three frames,
        // but only one of them may complain.
        messages += testing::internal::GetCapturedStderr().find("will exceed 16777216") != std::string::npos;
    }
    EXPECT_EQ(messages, 1);
    // The curve has gone on to y = 6 by now, while the solid keeps the last shape that could be
    // made.
    EXPECT_NEAR(highest(solid).y, 3, 1e-5f);

    // The relation has survived the failure, so with the former number of steps the solid follows
    // again.
    dataOf(solid)->STEP = steps;
    moveKey(curve, 2, {3, 8, 0});
    at(4);
    EXPECT_NEAR(highest(solid).y, 8, 1e-5f);
}

TEST_F(SolidOfCurves, DamagedSettingsDoNoHarm)
{
    __VN_Model *curve = addSpline(VN_SPLINETYPE_CARDINAL, square, /*closed=*/true), *solid = follower(curve);
    const std::function<void(__VN_ExtrusionData &)> damages[] = {
        [](__VN_ExtrusionData &data) { data.SIMPLE = 77; },
        [](__VN_ExtrusionData &data) { data.STEP = 0; },
        [](__VN_ExtrusionData &data) { data.STEP = INT32_MAX; },
        [](__VN_ExtrusionData &data) { data.STEP = INT32_MIN; },
        [](__VN_ExtrusionData &data) { data.SUBDIVISION = INT32_MIN; },
        [](__VN_ExtrusionData &data) { data.BEVEL = 1, data.NB_BEVEL = -5; },
        [](__VN_ExtrusionData &data) { data.IS_PATCH = 1, data.STEP = INT32_MAX; },
        [](__VN_ExtrusionData &data) { data.IS_PATCH = 1, data.SPL_TYPE = 99; },
        [](__VN_ExtrusionData &data) { data.IS_PATCH = 1, data.EXTRU_STEP = INT32_MAX; },
        [](__VN_ExtrusionData &data) { data.BEVEL = 1, data.STEP = INT32_MAX; },
    };
    for (size_t i = 0; i < std::size(damages); ++i) {
        SCOPED_TRACE(i);
        *dataOf(solid) = extrusion;
        // The settings are reset before each damage, so the cases don't add up. The height must
        // stay at 5, whether the solid is made with other values or left as it was.
        damages[i](*dataOf(solid));
        at(float(i));
        EXPECT_LT(highest(solid).z, 5.01f);
        EXPECT_GT(highest(solid).z, 4.99f);
    }

    __VN_Model *turned = nullptr;
    // Unlike an existing relation, a new solid of revolution is refused when its steps are
    // unusable. turned must still be null after all these attempts.
    for (const int steps : {0, -3, INT32_MAX})
        for (const int surface : {0, 1}) {
            revolution.STEP = steps;
            revolution.IS_PATCH = int16_t(surface);
            EXPECT_FALSE(vn_revolveModel(curve, nullptr, &turned, revolution, &why));
        }
    // A valid number of steps again, so that the axis alone can be the reason for the refusal.
    revolution.STEP = 5;
    revolution.AXIS = -1;
    EXPECT_FALSE(vn_revolveModel(curve, nullptr, &turned, revolution, &why));
    EXPECT_EQ(turned, nullptr);
}

// Coinciding points, curves that run back and forth or cross themselves, and paths of length 0: the results must still
// be finite and linked.
TEST_F(SolidOfCurves, OddCurvesNeverMakeBrokenSolids)
{
    // The fixed seed lets a trial that fails be repeated by its number.
    std::mt19937 random(11);
    // Gives 0 to most, both included, so upTo(1) is a coin toss and upTo(2) has three outcomes.
    const auto upTo = [&](int most) { return int(random() % unsigned(most + 1)); };
    const auto oddPoints = [&](int least) {
        Points points(size_t(least + upTo(6)));
        // x and y are 0, 1 or 2, which gives just 9 places. One point in four also draws a height,
        // and that is 0 in a third of the cases, so most curves stay nearly flat.
        for (VN_Vector &point : points) // on a coarse grid many coincide or are collinear
            point = {float(upTo(2)), float(upTo(2)), upTo(3) ? 0.0f : float(upTo(2))};
        return points;
    };
    const auto oddCurve = [&] {
        const bool closed = upTo(1);
        // One curve in three is a NURBS curve. Its order is 2 to 4 and it has at least 4 points,
        // so the order never exceeds the number of points. Splines may have a single key.
        if (upTo(2) == 0)
            return VN_modelGetNode(nurbsOf(oddPoints(4), 2 + upTo(2), closed), VN_MODELTYPE_NURBS_CURVE,
                                   "odd");
        VN_Spline *spline = splineOf(VN_SplineType(upTo(3)), oddPoints(1), closed);
        return VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "odd");
    };

    int made = 0;
    testing::internal::CaptureStderr(); // some would need more steps
    for (int trial = 0; trial < 3000; ++trial) {
        SCOPED_TRACE(trial);
        __VN_Model *contour = oddCurve(), *other = oddCurve(), *solid = nullptr;
        // Every third trial revolves and the others extrude. The second curve is offered as axis
        // or path, and the random settings decide whether it is used.
        if (trial % 3 == 0) {
            // The values are given by position, so they must be adapted when a field is added to
            // the struct or moved. The same holds for the extrusion below.
            revolution = {int16_t(upTo(1)),
                          float(upTo(8) - 4),
                          upTo(6),
                          upTo(4),
                          upTo(3),
                          int16_t(upTo(1)),
                          upTo(3),
                          2,
                          upTo(1),
                          upTo(1),
                          0,
                          0};
            vn_revolveModel(contour, other, &solid, revolution, &why);
        } else {
            extrusion = {int16_t(upTo(1)),
                         float(upTo(4) - 2),
                         upTo(4),
                         upTo(3),
                         upTo(3),
                         int16_t(upTo(1)),
                         upTo(3),
                         int16_t(upTo(1)),
                         int16_t(upTo(4)),
                         0.1f * float(upTo(9)),
                         int16_t(upTo(1)),
                         int16_t(upTo(1)),
                         int16_t(upTo(1)),
                         2,
                         upTo(1),
                         upTo(1),
                         nullptr,
                         0,
                         0,
                         0};
            vn_extrudeModel(contour, other, &solid, extrusion, &why);
        }
        made += solid != nullptr;
        for (const __VN_Model *part = solid && solid->son ? solid->son : solid; part; part = part->brother) {
            // Also fails for coordinates that aren't numbers, because any comparison with NaN is
            // false. The limit means a distance of 1000 from the origin, far beyond what curves of
            // this size can yield.
            for (const VN_Vector &point : pointsOf(part))
                ASSERT_LT(dot(point, point), 1e6f);
            if (part->type == VN_MODELTYPE_MESH) {
                ASSERT_EQ(VN_validMesh(static_cast<VN_Mesh *>(part->definition), /*verbose=*/1), 1);
            }
        }
        // These models were never handed to add() or addMade(), so each trial frees its own. The
        // solid is null if it was refused.
        for (__VN_Model *model : {contour, other, solid})
            if (model)
                VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
    testing::internal::GetCapturedStderr();
    // At least half of the 3000 trials must give a solid. Otherwise the checks above could pass
    // simply because most curves were refused.
    EXPECT_GT(made, 1500);
}

} // namespace
