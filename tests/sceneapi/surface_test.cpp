// Faces and surfaces with curves on them, triangles, and the appearance of single polygons

#include "core/anim/updlist.h"
#include "core/construction/live_trim.h"
#include "core/database/elemdict.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/trim.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/control_vertex.h"
#include "sceneapi/face.h"
#include "sceneapi/material.h"
#include "sceneapi/nurbs_curve.h"
#include "sceneapi/nurbs_surface.h"
#include "sceneapi/polygon_looks.h"
#include "sceneapi/spline.h"
#include "sceneapi/surface_curve.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "sceneapi/triangle.h"
#include "tests/sceneapi/models.h"

namespace
{

// Builds outlines, sheets and cubes in the scene "other" through the client calls, cuts or
// decorates them, and reads the result back through sub-element handles. Handles come from one
// call and are passed to the next, and some calls write a status into them, so their order and
// number matter. The tests tell two failures apart: VN_ERR_SUBELEMENTS when no entry of a list
// could be handled, QLN_ERR_SUBELEMENT when only some failed and the rest took effect. Adding
// holes to a face is different, since one bad curve refuses the whole list. Some tests also reach
// into the core records behind the handles, to check or set up what they need.
class Surfaces : public Models
{
  protected:
    // Makes a square around (x, 0) as a spline or a NURBS curve.
    QLN_Elem square(double x, double half, bool nurbs = false, bool closed = true)
    {
        // The corners run counterclockwise from the lower left, and "half" is half a side:
        // square(5, 1) spans x from 4 to 6 and y from -1 to 1.
        const QLN_DVector corners[] = {
            {x - half, -half, 0, 1}, {x + half, -half, 0, 1}, {x + half, half, 0, 1}, {x - half, half, 0, 1}};
        QLN_Elem made;
        // EXPECT rather than ASSERT, because a fatal assertion can only be used in a function that
        // returns void.
        EXPECT_EQ(0, nurbs ? QLN_nurbsCurveCreate(&other, 1, 0, closed, 4, corners, &made)
                           : QLN_splineCreate(&other, VN_SPLINETYPE_LINEAR, closed, 4, corners, &made))
            << said();
        return made;
    }

    // Makes a sheet that is 30 wide and lies 5 below the squares.
    QLN_Elem sheet()
    {
        QLN_DVector grid[16];
        // The remainder picks the column and the quotient the row, both at -15, -5, 5 or 15. Point
        // 6, for example, is in column 2 and row 1, so it lies at (5, -5, -5).
        for (int i = 0; i < 16; ++i)
            grid[i] = {double(i % 4) * 10 - 15, double(i / 4) * 10 - 15, -5, 1};
        // Four control points are the fewest that degree 3 allows, so the sheet is a single patch.
        const int degree[] = {3, 3}, counts[] = {4, 4};
        const short open[] = {0, 0};
        QLN_Elem made;
        EXPECT_EQ(0, QLN_nurbsSurfaceCreate(&other, degree, 0, open, counts, grid, &made)) << said();
        return made;
    }

    int nbHoles(const QLN_Elem &face)
    {
        QLN_SubElem holes[5];
        QLN_faceGetHoles(&other, &face, QLN_GEOM_ORIGINAL, /*index=*/0, 5, holes);
        // Holes are counted by the entries whose kind is set, so the answer can't exceed 5. A test
        // that makes more holes needs a larger array here.
        return int(std::count_if(holes, holes + 5, [](const QLN_SubElem &hole) { return hole.kind != 0; }));
    }

    QLN_Elem addMaterial(const QLN_Elem &model)
    {
        QLN_Elem made;
        EXPECT_EQ(0, QLN_materialCreate(&other, &made));
        EXPECT_EQ(0, QLN_modelRelationCreateMat(&other, &model, &made)) << said();
        return made;
    }
};

TEST_F(Surfaces, FacesTakeHolesAllOrNone)
{
    for (const bool nurbs : {false, true}) {
        // The second curve is made around the origin and then moved by (5, 5), so its hole belongs
        // at 4 to 6 in x and y. If its translation were ignored, the hole would lie in the middle
        // of the face.
        const QLN_Elem outline = square(0, 10, nurbs), moved = square(0, 1, nurbs);
        QLN_Elem face;
        ASSERT_EQ(0, QLN_faceCreate(&other, &outline, QLN_GEOM_ORIGINAL, 0, &face)) << said();
        ASSERT_EQ(0, QLN_modelSetTranslation(&other, &moved, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, {5, 5, 0, 0}));
        // The list "open" begins with a usable curve, so that a call that adds holes until it
        // meets a bad one would leave one behind. The list "mixed" holds a closed curve of the
        // other type than the outline, which is refused too.
        const QLN_Elem good[] = {square(-5, 1, nurbs), moved},
                       open[] = {square(-5, 1, nurbs), square(5, 1, nurbs, false)},
                       mixed[] = {square(5, 1, !nurbs)};
        EXPECT_EQ(VN_ERR_ERROR, QLN_faceAddHoles(&other, &face, 2, open));
        EXPECT_EQ(VN_ERR_ERROR, QLN_faceAddHoles(&other, &face, 1, mixed));
        EXPECT_EQ(0, nbHoles(face));
        ASSERT_EQ(0, QLN_faceAddHoles(&other, &face, 2, good)) << said();
        EXPECT_EQ(2, nbHoles(face));

        QLN_SubElem holes[2];
        int counts[2], total = 0;
        ASSERT_EQ(0, QLN_faceGetHoles(&other, &face, QLN_GEOM_ORIGINAL, /*index=*/0, 2, holes));
        ASSERT_EQ(0, QLN_holeGetNbVertices(&other, &face, 2, holes, counts)) << said();
        EXPECT_EQ(4, counts[1]);
        // The 4 are the corners of the outline alone; the 8 of the two holes aren't counted.
        ASSERT_EQ(0, QLN_faceGetNbVertices(&other, &face, &total));
        EXPECT_EQ(4, total);
        QLN_Elem curve[2];
        ASSERT_EQ(0, QLN_holeExtract(&other, &face, 2, holes, curve)) << said();
        const QLN_DVector movedCorner = vertex(curve[1], QLN_GEOM_ORIGINAL, 0);
        // The corners of the moved square have x = 4 or x = 6, and both are 1 away from 5. So the
        // check doesn't depend on the corner at which the extracted curve starts.
        EXPECT_EQ(1, std::abs(movedCorner.x - 5)) << "where the curve had been moved to";
        ASSERT_EQ(0, QLN_holeDestroy(&other, &face, 2, holes)) << said();
        EXPECT_EQ(0, nbHoles(face));
    }
}

// Also outlines that cross though no corner of one is inside the other
TEST_F(Surfaces, FacesRefuseHolesThatCrossSomethingOrLieBesideThem)
{
    // The bars cross at the origin, yet corner (1, 9) of one is outside the other, whose y ends at
    // 1. Likewise "beyond" crosses the outline at y = -10 and y = 10 while its corners are at -20
    // and 20. Testing corners alone would accept both.
    const QLN_DVector upright[] = {{-1, -9, 0, 1}, {1, -9, 0, 1}, {1, 9, 0, 1}, {-1, 9, 0, 1}},
                      across[] = {{-9, -1, 0, 1}, {9, -1, 0, 1}, {9, 1, 0, 1}, {-9, 1, 0, 1}},
                      beyond[] = {{-9, -20, 0, 1}, {-8, -20, 0, 1}, {-8, 20, 0, 1}, {-9, 20, 0, 1}};
    const auto curve = [&](const QLN_DVector *corners) {
        QLN_Elem made;
        EXPECT_EQ(0, QLN_splineCreate(&other, VN_SPLINETYPE_LINEAR, /*closed=*/1, 4, corners, &made))
            << said();
        return made;
    };
    // Sharing an edge is judged by what is shared. Two holes may touch, as squares from -4 to 0
    // and from 0 to 4 do at x = 0, but a hole may not coincide with the outline. The square around
    // 10 reaches from 8 to 12 and so crosses the side at 10.
    const struct {
        const char *what;
        std::vector<QLN_Elem> holes;
        int status;
    } cases[] = {{"over a side", {square(10, 2)}, VN_ERR_ERROR},
                 {"beside the face", {square(20, 2)}, VN_ERR_ERROR},
                 {"right through it", {curve(beyond)}, VN_ERR_ERROR},
                 {"the outline itself", {square(0, 10)}, VN_ERR_ERROR},
                 {"a cross", {curve(upright), curve(across)}, VN_ERR_ERROR},
                 {"one in the other", {square(0, 3), square(0, 1)}, VN_ERR_ERROR},
                 {"side by side", {square(-3, 2), square(3, 2)}, 0},
                 {"touching each other", {square(-2, 2), square(2, 2)}, 0}};
    for (const auto &[what, holes, status] : cases) {
        // A new outline and face for each case, so that holes accepted in one can't get in the way
        // of the next.
        const QLN_Elem outline = square(0, 10);
        QLN_Elem face;
        ASSERT_EQ(0, QLN_faceCreate(&other, &outline, QLN_GEOM_ORIGINAL, 0, &face)) << said();
        EXPECT_EQ(status, QLN_faceAddHoles(&other, &face, int(holes.size()), holes.data())) << what;
        // A refused list must leave no hole at all, even where its first curve would have been
        // fine alone, as in the cross.
        EXPECT_EQ(status ? 0 : int(holes.size()), nbHoles(face)) << what;
    }
}

TEST_F(Surfaces, AreTrimmedByCurves)
{
    // The cutter lies at z = 0 and the sheet at z = -5, so the curve must be projected along
    // "down" to reach it. It spans -4 to 4, well inside the sheet's -15 to 15.
    const QLN_Elem surface = sheet(), cutter = square(0, 4, /*nurbs=*/true);
    const QLN_DVector centre = {0, 0, 0, 0}, down = {0, 0, -1, 0};
    ASSERT_EQ(0, QLN_nurbsSurfaceTrim(&other, &surface, 1, &cutter, QLN_CURVES_BOTH, trimOpHole,
                                      trimProjParallel, /*flag=*/1, &centre, &down, /*step=*/0))
        << said();
    int count = -1;
    ASSERT_EQ(0, QLN_nurbsSurfaceGetNbTrimCurves(&other, &surface, QLN_CURVES_BOTH, &count)) << said();
    // One cutter leaves two curves on the surface: the projected one and the trim curve made from
    // it.
    ASSERT_EQ(2, count);

    // Slot 0 receives the projected curve and slot 1 the trim curve, an order on which the
    // removals below rely. Slot 2 is kept for the iso curve, so that the sampling, highlighting
    // and extracting calls get three kinds of curve at once.
    QLN_SubElem curves[3];
    ASSERT_EQ(0,
              QLN_nurbsSurfaceGetTrimCurves(&other, &surface, QLN_GEOM_CURRENT, /*index=*/0, 3, 2, curves));
    const double middle = 0.5;
    ASSERT_EQ(0, QLN_nurbsSurfaceGetIsoCurves(&other, &surface, QLN_GEOM_CURRENT, /*index=*/0, 1, 1, &middle,
                                              &curves[2]));
    int samples[3];
    ASSERT_EQ(0, QLN_surfaceCurveGetNbLinearSamples(&other, &surface, 3, curves, samples)) << said();
    // The samples of the three curves stand one after another in the same arrays, so these need
    // the sum of the counts. The last value belongs to the iso curve, on which v stays at 0.5.
    std::vector<double> u(samples[0] + samples[1] + samples[2]), v(u.size());
    ASSERT_EQ(0, QLN_surfaceCurveGetLinearSamples(&other, &surface, 3, curves, samples, u.data(), v.data()));
    EXPECT_EQ(0.5, v.back());

    const short all[] = {1, 1, 1};
    ASSERT_EQ(0, QLN_surfaceCurveSetHighlight(&other, &surface, 3, curves, all)) << said();
    QLN_Elem extracted[3];
    ASSERT_EQ(0, QLN_surfaceCurveExtract(&other, &surface, 3, curves, extracted)) << said();
    // Extracted curves are curves in space, so they must lie on the sheet at z = -5 and not at the
    // cutter's height of 0.
    for (const QLN_Elem &curve : extracted)
        EXPECT_NEAR(-5, vertex(curve, QLN_GEOM_ORIGINAL, 1).z, 1e-3);

    char name[20] = "";
    ASSERT_EQ(0, QLN_elementGetName(&other, &extracted[0], sizeof name, name));
    EXPECT_EQ("nurbs", std::string(name).substr(0, 5));

    // Removing a trim curve changes the numbers of the others, so only one can be removed at a time.
    QLN_SubElem trims[] = {curves[1], curves[1]}, mixed[] = {curves[1], curves[0], curves[1]};
    // The first list names only the trim curve, twice, and nothing is removed. The second has the
    // projected curve between the two, and that one is removed although the call reports an error.
    // Callers can't take an error to mean that nothing has changed.
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_trimCurveDestroy(&other, &surface, 2, trims));
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_trimCurveDestroy(&other, &surface, 3, mixed));
    ASSERT_EQ(0, QLN_nurbsSurfaceGetNbTrimCurves(&other, &surface, QLN_CURVES_BOTH, &count));
    EXPECT_EQ(1, count) << "the projected one has gone";
    ASSERT_EQ(0, QLN_trimCurveDestroy(&other, &surface, 1, &curves[1])) << said();
    ASSERT_EQ(0, QLN_nurbsSurfaceGetNbTrimCurves(&other, &surface, QLN_CURVES_TRIM, &count));
    EXPECT_EQ(0, count);
    // Nothing is left to destroy by now, and the call must still succeed.
    ASSERT_EQ(0, QLN_nurbsSurfaceDestroyTrimCurves(&other, &surface, QLN_CURVES_BOTH));
    ASSERT_EQ(0, QLN_nurbsSurfaceGetNbTrimCurves(&other, &surface, QLN_CURVES_BOTH, &count));
    EXPECT_EQ(0, count);
}

// A hole that was cut by hand must stay when the curve of a live trim moves.
TEST_F(Surfaces, CutsOfLiveTrimsJoinTheirRelation)
{
    const QLN_Elem source = sheet(), live = sheet(), first = square(-5, 2, /*nurbs=*/true),
                   second = square(5, 2, /*nurbs=*/true);
    __VN_Model *models[] = {record(live), record(source), record(first)};
    // Moves the curve of the live trim, updates the scene and counts the trim curves. The update
    // has to come between the two, as the count is to show the result of the relation for the new
    // position.
    const auto holesAt = [&](float x) {
        const QLN_Vector position = {x, 0, 0, 0};
        EXPECT_EQ(0, QLN_modelSetTranslation(&other, &first, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, position))
            << said();
        qln_inScene(&other, [&] {
            VN_sceneUpdateItems(x, 1, nullptr, 0);
            return 0;
        });
        int count = -1;
        EXPECT_EQ(0, QLN_nurbsSurfaceGetNbTrimCurves(&other, &live, QLN_CURVES_TRIM, &count)) << said();
        return count;
    };
    qln_inScene(&other, [&] {
        __VN_TrimmingData *down = VN_trimmingDataAllocate();
        down->coordType = trimCoordGlobal;
        vn_trimAddRelation(models[0], models[1], models[2], down);
        return 0;
    });
    ASSERT_EQ(1, holesAt(0));
    const QLN_DVector centre = {0, 0, 0, 0}, down = {0, 0, -1, 0};
    ASSERT_EQ(0, QLN_nurbsSurfaceTrim(&other, &live, 1, &second, QLN_CURVES_TRIM, trimOpHole,
                                      trimProjParallel, /*flag=*/1, &centre, &down, /*step=*/0))
        << said();
    EXPECT_EQ(2, holesAt(0));
    // The moved curve now spans x from -6 to -2 and the cut by hand 3 to 7, so the holes stay
    // apart. A count of 1 would mean that the relation had rebuilt its own hole and dropped the
    // other.
    EXPECT_EQ(2, holesAt(1));
}

TEST_F(Surfaces, ShowTheirTriangles)
{
    const QLN_Elem box = cube(), material = addMaterial(box);
    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &texture, VN_T2D_XY));
    // Six sides of two triangles make 12, with three corners each 36. Corners aren't shared
    // between triangles here.
    QLN_SubElem triangles[12], corners[36];
    ASSERT_EQ(0, QLN_modelGetTriangles(&other, &box, QLN_GEOM_CURRENT, /*index=*/0, 12, triangles)) << said();
    QLN_Elem materials[12];
    ASSERT_EQ(0, QLN_triangleGetMaterials(&other, &box, 12, triangles, materials)) << said();
    EXPECT_EQ(material.elemid, materials[11].elemid);
    ASSERT_EQ(
        0, QLN_triangleGetCtrlVertices(&other, &box, QLN_GEOM_CURRENT, /*index=*/0, 12, triangles, corners));
    QLN_DVector positions[36], normals[36];
    ASSERT_EQ(0, QLN_ctrlVertexGetPositions(&other, &box, 36, corners, positions)) << said();
    ASSERT_EQ(0, QLN_ctrlVertexGetNormals(&other, &box, 36, corners, normals));
    // The cube reaches from -1 to 1, so a corner's position along the outward normal of its side
    // is 1: (1, -1, 1) with normal (1, 0, 0) gives 1. A normal that points inwards would give -1.
    for (int i = 0; i < 36; ++i)
        EXPECT_NEAR(
            1, positions[i].x * normals[i].x + positions[i].y * normals[i].y + positions[i].z * normals[i].z,
            1e-4);

    // The texture is assigned after the triangles were made.
    ASSERT_EQ(0, QLN_materialRelationCreateT2DLoc(&other, &material, &texture)) << said();
    float u[36], v[36];
    ASSERT_EQ(0, QLN_ctrlVertexGetUVTxtCoords(&other, &box, 36, corners, 36, u, v)) << said();
    // Without a global texture in the list the call fails for the whole list. It gets the same u
    // and v as the call before, so the loop below also shows that the values survived.
    EXPECT_EQ(VN_ERR_SUBELEMENTS,
              QLN_triCtrlVertexGetGlobalUVTxtCoords(&other, &box, 36, corners, 0, &texture, u, v));
    for (int i = 0; i < 36; ++i)
        EXPECT_NEAR((positions[i].x + 1) / 2, u[i], 1e-3) << i;
    // Asks for one texture at one corner of the first triangle. The result must agree with what
    // the call for all 36 corners gave for corner 1.
    int one = 1;
    float thisU = -9, thisV = -9;
    ASSERT_EQ(0, QLN_triCtrlVertexGetLocalUVTxtCoords(&other, &box, 1, &corners[1], 1, triangles, &one,
                                                      &texture, &thisU, &thisV))
        << said();
    EXPECT_EQ(u[1], thisU);

    // Global textures belong to the model. Their pairs stand behind those of the material's textures.
    QLN_Elem global[2];
    for (const int i : {0, 1}) {
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &global[i]));
        ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &global[i], i == 0 ? VN_T2D_XZ : VN_T2D_YZ));
        ASSERT_EQ(0, QLN_modelRelationCreateT2DGlb(&other, &box, &global[i])) << said();
    }
    // Two textures at 36 corners make 72 values, ordered by corner and then by texture: corner 5
    // has its XZ value at 10 and its YZ value at 11.
    float globalU[72], globalV[72];
    ASSERT_EQ(0,
              QLN_triCtrlVertexGetGlobalUVTxtCoords(&other, &box, 36, corners, 2, global, globalU, globalV))
        << said();
    for (int i = 0; i < 36; ++i) {
        EXPECT_NEAR((positions[i].x + 1) / 2, globalU[2 * i], 1e-3) << i;
        EXPECT_NEAR((positions[i].z + 1) / 2, globalU[2 * i + 1], 1e-3) << i;
        // v runs against y: the top of the cube at y = 1 has v = 0 and the bottom at y = -1 has v
        // = 1.
        EXPECT_NEAR((1 - positions[i].y) / 2, globalV[2 * i + 1], 1e-3) << i;
    }
    // One bad index among 36 entries gives the error for a partial failure, not the one for a list
    // that failed as a whole.
    corners[0].index = 99;
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_ctrlVertexGetPositions(&other, &box, 36, corners, positions));
}

TEST_F(Surfaces, PolygonsHaveLooksOfTheirOwn)
{
    const QLN_Elem box = cube(), first = addMaterial(box);
    QLN_Elem second, textures[3], result[3];
    ASSERT_EQ(0, QLN_materialCreate(&other, &second));
    for (QLN_Elem &texture : textures)
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    QLN_SubElem polygons[6];
    ASSERT_EQ(0, QLN_meshGetPolygons(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 6, polygons));
    // The third entry is a model where a material is expected. Only polygon 2 is refused, with the
    // reason in its status, and it keeps the first material, while polygons 0 and 1 get the
    // second.
    const QLN_Elem given[] = {second, second, box};
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_polygonSetMaterials(&other, &box, 3, polygons, given)) << said();
    EXPECT_EQ(QLN_ERR_NO_TEXTURE, polygons[2].status);
    // The second material is listed once with the model, though two polygons use it.
    EXPECT_EQ(2, record(box)->nbMtrl);
    ASSERT_EQ(0, QLN_polygonGetMaterials(&other, &box, 3, polygons, result)) << said();
    EXPECT_EQ(second.elemid, result[1].elemid);
    EXPECT_EQ(first.elemid, result[2].elemid);

    const int two = 2, three = 3;
    int count = -1;
    ASSERT_EQ(0, QLN_polygonSetTexture2D(&other, &box, 1, polygons, &two, textures)) << said();
    // Textures are attached to the material, not to the polygon. Polygons 0 and 1 share the second
    // material, so this texture given to polygon 1 also shows on polygon 0, which then has 3. The
    // new one comes first in the list, before the two given earlier.
    ASSERT_EQ(0, QLN_polygonSetTexture2D_UV(&other, &box, 1, &polygons[1], &textures[2])) << said();
    ASSERT_EQ(0, QLN_polygonGetNbTexture2D(&other, &box, 1, polygons, &count));
    EXPECT_EQ(3, count);
    ASSERT_EQ(0, QLN_polygonGetTexture2D(&other, &box, 1, polygons, &three, result));
    EXPECT_EQ(textures[2].elemid, result[0].elemid);
    EXPECT_EQ(textures[0].elemid, result[1].elemid);
    // Polygon 5 still has the first material, while textures[0] already belongs to the second.
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_polygonSetTexture2D_UV(&other, &box, 1, &polygons[5], textures))
        << "another material has it";
}

TEST_F(Surfaces, PolygonsShowTheWholePictureOfANewTextureOrRefuseIt)
{
    const QLN_Elem box = cube(), material = addMaterial(box);
    QLN_Elem textures[2], result;
    __VN_LclMap *records[2];
    for (int i = 0; i < 2; ++i) {
        __VN_Elem *elem;
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &textures[i]));
        ASSERT_EQ(0, QLN_elemQLN2VANT(&textures[i], &elem));
        records[i] = vn_texture2DOf(elem);
        // These values differ from those expected after the assignment, so the checks pass only if
        // the call really resets the settings.
        records[i]->diffuse = 0.25f;
        records[i]->specular = records[i]->roughness = 0.5f;
        records[i]->cropOn = records[i]->cropU[0] = 1;
        VN_updTxt2dEffects(records[i]);
    }
    QLN_SubElem polygons[6];
    ASSERT_EQ(0, QLN_meshGetPolygons(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 6, polygons));
    // A reference, not a copy: the calls write their status into this entry, and it is read after
    // the failure below.
    QLN_SubElem &polygon = polygons[0];
    const int one = 1;

    ASSERT_EQ(0, QLN_polygonSetTexture2D_UV(&other, &box, 1, &polygon, &textures[0])) << said();
    EXPECT_EQ(1, records[0]->diffuse);
    EXPECT_EQ(0, records[0]->specular);
    EXPECT_EQ(0, records[0]->effectOn[7]) << "no bumps are left";
    EXPECT_EQ(0, records[0]->cropOn);
    EXPECT_EQ(0, records[0]->cropU[0]);

    // If the picture is missing, the polygon keeps its texture, and the new one keeps its settings and can still be
    // used elsewhere.
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &textures[1], "nowhere/lost"));
    // Earlier messages are dropped, so that the text searched for can only come from the next
    // call.
    said().clear();
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_polygonSetTexture2D_UV(&other, &box, 1, &polygon, &textures[1]));
    EXPECT_NE(std::string::npos, said().find("98 Invalid Pic name")) << said();
    EXPECT_EQ(QLN_ERR_PICTURE, polygon.status);
    // Still the 0.5 set above, not the 0 that a successful assignment gave the first texture. The
    // picture must therefore be checked before the settings are changed.
    EXPECT_EQ(0.5f, records[1]->specular);
    ASSERT_EQ(0, QLN_materialRelationGetT2DLocElements(&other, &material, 1, &result)) << said();
    EXPECT_EQ(textures[0].elemid, result.elemid);
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &textures[1], "rsrc/noIcon"));
    // The same texture is accepted once its picture can be found, so the failed attempt hasn't
    // tied it to a material.
    EXPECT_EQ(0, QLN_polygonSetTexture2D(&other, &box, 1, &polygon, &one, &textures[1])) << said();
}

} // namespace
