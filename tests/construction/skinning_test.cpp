/*
 * Makes skins over rows of section curves, as meshes, patches and NURBS surfaces, and checks that
 * they pass through their sections, enclose the right volume and follow sections that change.
 * polygons(), patch() and nurbs() fill in the settings. The fixture's skin() makes a model once,
 * while skinThatFollows() also ties it to its sections, so that a later at() brings it up to date.
 * Tests of this relation therefore move a section with lift(), call at() and read the points
 * again.
 */
#include "core/construction/skinning.h"

#include <cmath>

#include "tests/construction/curve_scene.h"

namespace
{

// IS_PATCH stays 0, which asks for a mesh. CAP closes the two ends of the skin, and CLOSE joins
// the last section to the first.
__VN_SkinningData polygons(bool cap, bool close, int subdivision = 12)
{
    __VN_SkinningData data{};
    data.CAP = int16_t(cap);
    data.CLOSE = int16_t(close);
    data.SUBDIVISION = subdivision;
    return data;
}

__VN_SkinningData patch(VN_SplineType across, int close = 0)
{
    __VN_SkinningData data{};
    data.IS_PATCH = 1;
    data.SPL_TYPE = across;
    data.CLOSE = int16_t(close);
    data.STEP = 3;
    return data;
}

// The values are passed on as NRB_TYPE, so their order matters.
enum { LINEAR, QUADRATIC, CUBIC }; // how the surface interpolates between sections

__VN_SkinningData nurbs(int across, int close = 0, int uniformity = VN_KNOTS_UNIFORM)
{
    // The spline type only fills its field here. For NURBS sections, NRB_TYPE says how the surface
    // runs across them.
    __VN_SkinningData data = patch(VN_SPLINETYPE_LINEAR, close);
    data.NRB_TYPE = int16_t(across);
    data.NRB_UNIFORMITY = int16_t(uniformity);
    return data;
}

struct Skinning : CurveScene {
    // The first section decides for all: splines go to one function, and everything else, faces
    // included, to the other. If the sections can't be skinned there is no model, which the tests
    // check for. NB_SPLINE is taken from the list, so callers needn't set it.
    __VN_Model *skin(std::vector<__VN_Model *> sections, __VN_SkinningData data)
    {
        data.NB_SPLINE = int(sections.size());
        __VN_Model *skin = nullptr;
        const bool splines = sections[0]->type == VN_MODELTYPE_SPLINE;
        (splines ? vn_createSkinFromSpline : VN_createSkinFromNurbs)(sections.data(), &skin, &data);
        return addMade(skin);
    }

    __VN_Model *skinThatFollows(std::vector<__VN_Model *> sections, const __VN_SkinningData &settings)
    {
        __VN_Model *model = skin(sections, settings);
        if (!model)
            return nullptr;
        // The relation gets a block of settings of its own, since `settings` may be a temporary of
        // the caller.
        auto *data = VN_skinningDataAllocate();
        *data = settings;
        // Has to be set here again, because skin() wrote the number into its own copy only.
        data->NB_SPLINE = int(sections.size());
        VN_edModelSetSkinning(model, sections.data(), data);
        return model;
    }
};

// Counterclockwise, seen from +Z
Points square(float height, float half = 1)
{
    return {{-half, -half, height}, {half, -half, height}, {half, half, height}, {-half, half, height}};
}

Points circle(int count, double radius, float height)
{
    // The points are spread evenly from +X on. The first one isn't repeated at the end, so a
    // closed curve gets no double point.
    Points points;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * M_PI * i / count;
        points.push_back(vector(radius * cos(angle), radius * sin(angle), height));
    }
    return points;
}

int nbBorderEdges(const VN_Mesh *mesh)
{
    // Edges are numbered from 1, and a side without a polygon is negative. A solid has a polygon
    // on both sides of each edge, so its count is 0.
    int count = 0;
    for (int i = 1; i <= mesh->nbEdges; ++i)
        count += vn_meshEdge(mesh, i).polygon1 < 0 || vn_meshEdge(mesh, i).polygon2 < 0;
    return count;
}

// How far a section is from the surface line of the skin that is nearest to it
float apartFromSkin(__VN_Model *section, const __VN_Model *skin)
{
    // For each line of the surface, the largest distance at 17 places along the section counts,
    // and the result is the least of these. A line that only crosses the section somewhere is thus
    // not taken for it.
    float least = HUGE_VALF;
    const auto *srf = static_cast<VN_NurbsSrf *>(skin->definition);
    auto *patch = static_cast<VN_Patch *>(skin->definition);
    const bool nurbs = skin->type == VN_MODELTYPE_NURBS_SURFACE;
    int lines, step;
    if (!nurbs)
        VN_splineNbSegmentStep(patch->uType, patch->uNbPoints, patch->uClosed, &lines, &step);
    // On a patch, sections lie at whole values of u, and v runs along them. On a NURBS surface
    // they lie at knots of v, and u runs along them. So this goes over the ends of the segments in
    // u or over the knots of v.
    for (int line = 0; line <= (nurbs ? srf->vDir.noKnots - 1 : lines); ++line) {
        float largest = 0;
        for (double t = 0; t <= 1; t += 1 / 16.0) {
            VN_Vector point;
            if (nurbs) {
                point = toFloat(VN_nurbsSrfValue(srf, srf->uDir.start + t * (srf->uDir.end - srf->uDir.start),
                                                 srf->vDir.knots[line]));
            } else {
                // v of a patch counts segments, so t is stretched by their number: with 5
                // segments, t = 0.5 is v = 2.5.
                const int along = VN_splineNbSegment(static_cast<VN_Spline *>(section->definition));
                VN_patchValue(patch, float(line), float(t * along), &point);
            }
            // The height of the model is added to the point of its curve, because a lifted section
            // has to be met where it stands.
            largest =
                std::max(largest, length(atFactor(section, t) + vector(0, 0, section->trans.z) - point));
        }
        least = std::min(least, largest);
    }
    return least;
}

} // namespace

TEST_F(Skinning, MeshesOverClosedSectionsAreSolid)
{
    const __VN_SkinningData capped = polygons(/*cap=*/true, /*close=*/false),
                            open = polygons(/*cap=*/false, /*close=*/false);
    // Also checks the number of open edges, so a call is of use even if its result is dropped.
    const auto volume = [](const __VN_Model *model, int borderEdges) {
        float volume = 0, surface;
        auto *mesh = static_cast<VN_Mesh *>(model->definition);
        EXPECT_EQ(borderEdges, nbBorderEdges(mesh));
        VN_meshComputesVolumeSurface(mesh, &volume, &surface);
        return volume;
    };

    std::vector<__VN_Model *> squares, circles, splines, faces;
    for (const float height : {0.0f, 1.0f, 3.0f}) {
        squares.push_back(addSpline(VN_SPLINETYPE_LINEAR, square(height), /*closed=*/true));
        circles.push_back(addNurbs(circle(32, 2, height), 4, /*closed=*/true));
        splines.push_back(addSpline(VN_SPLINETYPE_CARDINAL, circle(32, 2, height), /*closed=*/true));

        VN_Face *face = VN_faceAllocate();
        VN_nurbsConvertToFace(static_cast<__VN_NurbsCrv *>(circles.back()->definition), face);
        faces.push_back(add("face", VN_MODELTYPE_FACE, face));
    }
    const __VN_Model *box = skin(squares, capped);
    ASSERT_TRUE(box);
    // A base of 2 * 2 and a height of 3 make 12. The three squares have 4 corners each, hence the
    // 12 vertices below.
    EXPECT_NEAR(12, volume(box, 0), 1e-4);
    EXPECT_EQ(12, static_cast<VN_Mesh *>(box->definition)->nbVertices) << "straight sections aren't divided";
    // Radius 2 and height 3 make 12 pi. The tolerance is wider for NURBS curves, which run a
    // little inside their control points, while a cardinal spline passes through its keys.
    EXPECT_NEAR(12 * M_PI, volume(skin(splines, capped), 0), 0.05);
    EXPECT_NEAR(12 * M_PI, volume(skin(circles, capped), 0), 0.5);
    // The sign is left open here, as faces may give a solid that looks inwards. With OUTWARDS,
    // below, it must be positive.
    EXPECT_NEAR(12 * M_PI, fabs(volume(skin(faces, capped), 0)), 0.5);
    // Without caps, the first and last squares stay open: 2 * 4 = 8 edges.
    volume(skin(squares, open), 8);

    // A square that goes once round the Y axis, at a distance of 4
    std::vector<__VN_Model *> ring;
    for (int i = 0; i < 64; ++i) {
        Points points;
        for (const VN_Vector &corner : square(0))
            points.push_back(turned(i / 64.0, 4 + corner.x, corner.y));
        ring.push_back(addSpline(VN_SPLINETYPE_LINEAR, points, /*closed=*/true));
    }
    // The area of the square times the way of its centre: 4 * (2 * pi * 4) = 32 pi. CLOSE joins
    // section 63 to section 0, so no edge may stay open.
    EXPECT_NEAR(4 * 8 * M_PI, fabs(volume(skin(ring, polygons(/*cap=*/true, /*close=*/true)), 0)), 0.5);

    // Whatever the order and the direction of the sections, booleans need solids that face outwards.
    __VN_SkinningData outwards = capped, closed = polygons(/*cap=*/true, /*close=*/true);
    outwards.OUTWARDS = closed.OUTWARDS = 1;
    EXPECT_NEAR(12 * M_PI, volume(skin(faces, outwards), 0), 0.5);
    EXPECT_NEAR(12, volume(skin(squares, outwards), 0), 1e-4);
    // In this order the sections run downwards, but the volume has to stay positive.
    EXPECT_NEAR(12, volume(skin({squares[2], squares[1], squares[0]}, outwards), 0), 1e-4);
    EXPECT_NEAR(4 * 8 * M_PI, volume(skin(ring, closed), 0), 0.5);
}

TEST_F(Skinning, SurfacesPassThroughTheirSections)
{
    // Each section stands at an angle of its own and has its own waves, so a surface line can't
    // fit the wrong section by chance.
    const auto section = [](int i, int points) {
        Points keys;
        for (int k = 0; k < points; ++k)
            keys.push_back(turned(i / 9.0, 3 + i % 3 + 0.3 * k, k + sin(2.0 * k + i)));
        return keys;
    };
    for (const VN_SplineType along : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BSPLINE})
        for (const VN_SplineType across :
             {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BSPLINE})
            for (const int count : {2, 3, 7})
                for (const int close : {0, 1}) {
                    // A ring of two sections would run back on itself, so closing is tried from
                    // three on.
                    if (close && count < 3)
                        continue;
                    std::vector<__VN_Model *> sections;
                    for (int i = 0; i < count; ++i)
                        sections.push_back(addSpline(along, section(i, 6)));
                    // The model is moved and not its keys, so the skin has to take sections where
                    // they are in the world.
                    lift(sections[1], 2);
                    const __VN_Model *surface = skin(sections, patch(across, close));
                    ASSERT_TRUE(surface);
                    for (__VN_Model *each : sections)
                        EXPECT_LT(apartFromSkin(each, surface), 1e-4f)
                            << along << " " << across << " " << count << " " << close;
                }
}

// This also holds for sections with different knots, weights or numbers of points, and for closed ones.
TEST_F(Skinning, NurbsSurfacesPassThroughTheirSections)
{
    const auto section = [&](int i, int points, bool closed) {
        Points shape = circle(points, 1 + 0.3 * (i % 3), 0);
        for (VN_Vector &point : shape)
            point = turned(i / 7.0 + 0.02 * (i % 2), 4 + point.x, point.y);
        __VN_Model *model = addNurbs(shape, 4, closed);
        auto *curve = static_cast<__VN_NurbsCrv *>(model->definition);
        VN_NurbsPoint &heavy = curve->points[2];
        // The coordinates are stored multiplied by the weight, so they grow with it. The point
        // stays in its place and only pulls the curve more strongly.
        heavy = {1.5 * heavy.x, 1.5 * heavy.y, 1.5 * heavy.z, 1.5, 0};
        return model;
    };
    for (const int uniformity : {VN_KNOTS_UNIFORM, VN_KNOTS_NON_UNIFORM})
        for (const int across : {LINEAR, CUBIC})
            for (const int count : {3, 6})
                for (const int close : {0, 1})
                    for (const bool closed : {false, true}) {
                        std::vector<__VN_Model *> sections;
                        // Section 1 has 9 points and the others have 8. The sections must be
                        // brought to common knots before their points can be joined across.
                        for (int i = 0; i < count; ++i)
                            sections.push_back(section(i, i == 1 ? 9 : 8, closed));
                        lift(sections[2], 1);
                        const __VN_Model *surface = skin(sections, nurbs(across, close, uniformity));
                        ASSERT_TRUE(surface);
                        // Checked only where there are enough sections for a cubic, as three are
                        // joined by parabolas.
                        if (across == CUBIC && count == 6) {
                            EXPECT_EQ(uniformity, static_cast<VN_NurbsSrf *>(surface->definition)->uniformity)
                                << "by which later edits space the knots";
                        }
                        for (__VN_Model *each : sections)
                            EXPECT_LT(apartFromSkin(each, surface), 1e-4f)
                                << uniformity << " " << across << " " << count << " " << close << " "
                                << closed;
                    }
}

// Two sections are joined by straight lines, and three by parabolas. With more, the surface may be smoothed.
TEST_F(Skinning, FewOrSmoothedSectionsMakeSimpleSurfaces)
{
    const auto waves = [](int count) {
        std::vector<Points> sections;
        for (int i = 0; i < count; ++i)
            sections.push_back({{0, 0, float(i)}, {10, 0, float(i)}, {20, 5, float(i)}, {30, 0, float(i)}});
        return sections;
    };
    for (const int across : {QUADRATIC, CUBIC})
        for (const int count : {2, 3, 12}) {
            std::vector<__VN_Model *> sections;
            for (const Points &points : waves(count))
                sections.push_back(addNurbs(points));
            const __VN_Model *surface = skin(sections, nurbs(across));
            ASSERT_TRUE(surface);
            const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
            for (const double u : {0.0, 0.3, 1.0})
                for (const double v : {0.0, 0.5, 1.0}) {
                    // Multiplying by the ends alone relies on both knot ranges beginning at 0.
                    const VN_Vector point =
                        toFloat(VN_nurbsSrfValue(srf, u * srf->uDir.end, v * srf->vDir.end));
                    // All sections have one shape and lie 1 apart in z, so the right surface is
                    // the first section, raised. With 12 sections, v = 0.5 has to be at 0.5 * 11 =
                    // 5.5.
                    const VN_Vector expected = atFactor(sections[0], u) + vector(0, 0, v * (count - 1));
                    EXPECT_LT(length(expected - point), 1e-3)
                        << across << " " << count << " " << u << " " << v;
                }
        }
}

// It is fitted with a tolerance, and clusters refer to its points.
TEST_F(Skinning, AQuadraticSkinHasTheSamePointsAtAnySizeAndPlace)
{
    __VN_SkinningData *data = VN_skinningDataAllocate();
    data->IS_PATCH = 1;
    data->NRB_TYPE = QUADRATIC;
    // Makes the vase at a given size and place and then takes both out of the points again. The
    // results can be equal only if the tolerance of the fit goes with the size of the shape and
    // doesn't depend on its position.
    const auto vase = [&](float size, const VN_Vector &position) {
        std::vector<__VN_Model *> sections;
        for (int i = 0; i < 6; ++i) {
            Points points = circle(8, i % 2 ? 3 : 5, 2.5f * float(i));
            for (VN_Vector &point : points)
                point = (point + position) * size;
            sections.push_back(addNurbs(points, 4, /*closed=*/true));
        }
        const __VN_Model *made = skin(sections, *data);
        // If there is no skin the list stays empty, and the comparisons fail instead of reading
        // from null.
        Points points = made ? pointsOf(made) : Points();
        for (VN_Vector &point : points)
            point = point * (1 / size) - position;
        return points;
    };
    const Points usual = vase(1, {});
    // 8 points along each section times 6 sections.
    EXPECT_EQ(usual.size(), 8 * 6);
    for (const float size : {0.001f, 0.1f, 3.0f, 1000.0f})
        expectNear(vase(size, {}), usual);
    for (const VN_Vector &position : {VN_Vector{0.37f, 0.11f, 0.73f}, VN_Vector{1.85f, 0.55f, 3.65f}})
        expectNear(vase(1, position), usual);
    // These settings were never handed to a model, as skin() takes a copy, so they are freed here.
    free(data);
}

TEST_F(Skinning, SectionsInOnePlaceAreToldOnce)
{
    std::vector<__VN_Model *> sections;
    for (int i = 0; i < 3; ++i)
        sections.push_back(addNurbs(circle(6, 2, float(i))));
    const __VN_Model *surface = skinThatFollows(sections, nurbs(CUBIC, /*close=*/0, VN_KNOTS_CHORD_LENGTH));
    ASSERT_TRUE(surface);

    testing::internal::CaptureStderr();
    // Section 1 comes down from z = 1 to 0 and lies on section 0. Knots by chord length then have
    // no distance between the two to work with. Moving section 2 as well brings about a second
    // update that fails, and this one must not repeat the message.
    lift(sections[1], -1);
    at(0);
    lift(sections[2], -1);
    at(1);
    const std::string messages = testing::internal::GetCapturedStderr(),
                      reason = "Cannot skin such a set of curves.";
    EXPECT_NE(std::string::npos, messages.find(reason));
    // The first and last finds are the same place only if the text occurs once.
    EXPECT_EQ(messages.find(reason), messages.rfind(reason)) << messages;
    EXPECT_FLOAT_EQ(2, pointsOf(surface).back().z) << "the last shape stays";

    // lift() sets a height and doesn't add to the last one: 0 puts section 1 back, and 3 takes
    // section 2 from z = 2 to 5.
    lift(sections[1], 0);
    lift(sections[2], 3);
    at(2);
    EXPECT_FLOAT_EQ(5, pointsOf(surface).back().z) << "and it follows again";
}

TEST_F(Skinning, UnlikeSectionsMakeNoSkin)
{
    const Points keys = circle(8, 1, 0);
    // All three have the same keys, so it is only the type or the closing that keeps them from
    // being skinned together.
    __VN_Model *straight = addSpline(VN_SPLINETYPE_LINEAR, keys),
               *bent = addSpline(VN_SPLINETYPE_BSPLINE, keys),
               *closed = addSpline(VN_SPLINETYPE_LINEAR, keys, /*closed=*/true);
    EXPECT_FALSE(skin({straight, bent}, polygons(/*cap=*/false, /*close=*/false)));
    EXPECT_FALSE(skin({straight, bent}, patch(VN_SPLINETYPE_LINEAR)));
    EXPECT_FALSE(skin({straight, closed}, patch(VN_SPLINETYPE_LINEAR)));
    EXPECT_FALSE(skin({straight}, polygons(/*cap=*/false, /*close=*/false)));
}

// A curve may have got a point after the skin was made.
TEST_F(Skinning, MeshesFollowNurbsCurvesWithOtherNumbersOfPoints)
{
    // x goes from 0 to 6 with any number of points, so these curves have the same extent though
    // one has 5 points and the others 4.
    const auto line = [&](float z, int count) {
        Points points;
        for (int i = 0; i < count; ++i)
            points.push_back({6.0f * float(i) / float(count - 1), float(i % 2), z});
        return addNurbs(points);
    };
    const std::vector<__VN_Model *> sections = {line(0, 4), line(1, 5), line(2, 4)};
    const __VN_Model *skin = skinThatFollows(sections, polygons(/*cap=*/false, /*close=*/false));
    ASSERT_TRUE(skin);
    at(0);
    lift(sections[1], 5);
    at(1);
    // Section 1 goes from z = 1 to 6, above the others. So 6 is the highest point only if the skin
    // was made anew with the curve of 5 points.
    float high = 0;
    for (const VN_Vector &point : pointsOf(skin))
        high = std::max(high, point.z);
    EXPECT_EQ(high, 6);
}

TEST_F(Skinning, SkinsFollowTheirSections)
{
    std::vector<__VN_Model *> sections;
    for (const float height : {0.0f, 1.0f, 2.0f})
        sections.push_back(addSpline(VN_SPLINETYPE_LINEAR, square(height), /*closed=*/true));
    // A mesh and a patch share the same sections, so one change has to reach both.
    std::vector<__VN_Model *> skins = {skinThatFollows(sections, polygons(/*cap=*/true, /*close=*/false)),
                                       skinThatFollows(sections, patch(VN_SPLINETYPE_LINEAR))};
    ASSERT_TRUE(skins[0] && skins[1]);

    at(0);
    // The addresses are only compared: if a skin had been made anew without need, its geometry
    // could lie elsewhere.
    const void *geometry[] = {skins[0]->data[0], skins[1]->data[0]};
    at(1);
    for (int i : {0, 1})
        EXPECT_EQ(geometry[i], skins[size_t(i)]->data[0]) << "nothing has moved";

    // The last four points are those of the last section.
    lift(sections[2], 5);
    at(2);
    // The last section was made at z = 2, and 5 more is 7.
    for (const __VN_Model *skin : skins)
        EXPECT_FLOAT_EQ(7, pointsOf(skin).back().z);

    // When a section loses a key, both skins end their relation.
    const Points last = pointsOf(skins[0]);
    // This leaves 3 keys in the middle section against 4 in its neighbours.
    VN_splineDeletePoint(static_cast<VN_Spline *>(sections[1]->definition), 1);
    testing::internal::CaptureStderr();
    // The second call shows that nothing more happens to the skins once the relation has ended.
    at(3);
    at(4);
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("Relation deleted: the numbers of points differ."));
    for (const __VN_Model *skin : skins)
        EXPECT_EQ("", relations(vn_elementOf(const_cast<__VN_Model *>(skin))));
    // The skin keeps the shape it had before the key was deleted, and isn't emptied or made from
    // the sections that are left.
    expectNear(last, pointsOf(skins[0]));
}
