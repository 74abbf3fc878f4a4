// Makes a scene of surfaces that are trimmed by curves: a lamp with letters, a ball with a moving star, and a wavy leaf
// that grows out of its outline. The surfaces follow their curves in each frame.

#include "core/anim/attribute_value.h"
#include "core/construction/live_trim.h"
#include "core/geometry/trim/trim.h"
#include "samples/scene_maker.h"

// Makes a surface around the Y axis or, if `round` is false, an open one. It faces outwards, like those of shapes.h.
template <class At>
static VN_NurbsSrf *surfaceOver(int columns, int rows, bool round, At at)
{
    // The points are stored row by row, with u changing fastest. A round surface divides by the
    // number of columns, so that the last point doesn't repeat the first: 12 columns end at 11/12,
    // while 9 open ones end at 1. There must be at least two rows, and two columns if it is open.
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    srf->uDir.noPoints = columns;
    srf->uDir.closed = round;
    srf->vDir.noPoints = rows;
    srf->noPoints = columns * rows;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    srf->uNoStep = srf->vNoStep = 8;
    for (int i = 0; i < srf->noPoints; ++i) {
        const VN_Vector p =
            at(double(i % columns) / (round ? columns : columns - 1), double(i / columns) / (rows - 1));
        srf->points[i] = {p.x, p.y, p.z, 1, 0};
    }
    // The knots are derived from the counts and the closed flag, so these come first.
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// The order decides the look: 2 joins the points with straight lines, 4 makes a smooth curve that
// is only drawn towards them. The curve is closed, so the first point must not be repeated at the
// end.
static __VN_Model *addOutline(const char *name, int order, const std::vector<VN_Vector> &points,
                              VN_Vector position)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.order = order;
    curve->dir.closed = 1;
    curve->dir.noPoints = int(points.size());
    curve->points = VN_nurbsPointsAllocate(curve->dir.noPoints);
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x, points[i].y, points[i].z, 1, 0};
    VN_knotsCrvReparametrization(curve);
    return show(newModel(name, VN_MODELTYPE_NURBS_CURVE, curve, position));
}

// Trims a copy of the surface and hides the original.
struct CutSurface {
    // The source takes the shape itself and the cut one gets a copy, so that each model has its
    // own geometry. Both have the same position.
    CutSurface(const char *name, VN_NurbsSrf *shape, VN_Vector position, __VN_Material *material)
        : source(
              newModel((std::string(name) + "_whole").c_str(), VN_MODELTYPE_NURBS_SURFACE, shape, position)),
          cut(newModel(name, VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSrfCopy(shape), position))
    {
        show(source);
        show(cut, material);
        // The source is hidden but has to stay in the scene, because each trim relation refers to
        // it.
        VN_modelSetHiddenParam(VN_findGlData(vn_currentGrafList(), source, VN_GRAF_MODEL), source,
                               vn_elementOf(source), VN_SHOW_HIDDEN, /*branch=*/0);
    }

    // Trims the surface by the projection of the curve along z. excluded: projected curves to ignore, counted from the
    // front
    void by(__VN_Model *curve, trimOpType region, const std::vector<int16_t> &excluded = {})
    {
        // This can be called repeatedly; each call adds one more relation between the same two
        // surfaces and another curve. The axis is in global coordinates and points to the back, so
        // the outlines are placed in front of the surface.
        __VN_TrimmingData *data = VN_trimmingDataAllocate();
        data->coordType = trimCoordGlobal;
        data->paraAxis = {0, 0, -1};
        data->trimRegion = region;
        data->nbProjCurve = int32_t(excluded.size());
        data->projCurve = static_cast<int16_t *>(VN_calloc(unsigned(excluded.size()), sizeof(int16_t)));
        std::copy(excluded.begin(), excluded.end(), data->projCurve);
        vn_trimAddRelation(cut, source, curve, data);
    }

    // The order matters: members are initialised in the order of their declaration, and the source
    // comes first.
    __VN_Model *source, *cut;
};

static void addLamp()
{
    const VN_Vector position = vector(-4.2, 0, 0);
    // These are control points, so the surface is a little smoother than the formula. The lowest
    // ring is at -0.3, below the floor at -0.2, so no gap shows under the lamp. No row closes the
    // top.
    const auto side = [](double round, double up) {
        return turned(round, 1.5 + 0.45 * sin(5.5 * up - 0.6) - 0.5 * up, 5.4 * up - 0.3);
    };
    CutSurface lamp("lamp", surfaceOver(12, 9, /*round=*/true, side), position,
                    newMaterial("clay", vector(0.75, 0.3, 0.15), 0.3f));

    // Each letter is a single outline, from its lower left corner, up to 0.8 wide and 1.2 high. A
    // letter with an inner hole, such as O, would need a second curve.
    const struct {
        const char *name;
        std::vector<VN_Vector> points;
    } letters[] = {
        {"L", {{0, 0, 0}, {.7f, 0, 0}, {.7f, .25f, 0}, {.28f, .25f, 0}, {.28f, 1.2f, 0}, {0, 1.2f, 0}}},
        {"U",
         {{0, .2f, 0},
          {.2f, 0, 0},
          {.6f, 0, 0},
          {.8f, .2f, 0},
          {.8f, 1.2f, 0},
          {.54f, 1.2f, 0},
          {.54f, .25f, 0},
          {.26f, .25f, 0},
          {.26f, 1.2f, 0},
          {0, 1.2f, 0}}},
        {"X",
         {{0, 0, 0},
          {.3f, 0, 0},
          {.4f, .3f, 0},
          {.5f, 0, 0},
          {.8f, 0, 0},
          {.55f, .6f, 0},
          {.8f, 1.2f, 0},
          {.5f, 1.2f, 0},
          {.4f, .9f, 0},
          {.3f, 1.2f, 0},
          {0, 1.2f, 0},
          {.25f, .6f, 0}}},
    };
    // The letters are centred on the lamp: the first starts at -1.25, and the last starts at 0.45
    // and ends at 1.25. The step of 0.85 leaves 0.05 between letters of full width.
    double x = -1.25;
    for (const auto &letter : letters) {
        lamp.by(addOutline(letter.name, 2, letter.points, position + vector(x, 1.2, 6)), trimOpHole, {0, 1});
        x += 0.85;
    }
    // The light is inside the lamp and casts shadows, so its wall holds the light back except
    // where it is cut or open.
    addLight("flame", VN_LIGHT_POINT, position + vector(0, 1.8, 0), vector(1, 0.75, 0.4), /*shadow=*/true);
}

static void addBall()
{
    const VN_Vector position = vector(0.3, 1.8, -1);
    const auto globe = [](double round, double up) { return onSphere(round, up, 2); };
    CutSurface ball("ball", surfaceOver(12, 9, /*round=*/true, globe), position,
                    newMaterial("enamel", vector(0.15, 0.35, 0.7), 0.9f));

    std::vector<VN_Vector> star;
    // Tips at 1.5 alternate with notches at 0.5, which makes five points. As `turned` goes around
    // Y, the star lies flat at first; the next loop sets it upright, facing the direction of the
    // projection.
    for (int i = 0; i < 10; ++i)
        star.push_back(turned(i / 10.0, i % 2 ? 0.5 : 1.5, 0));
    for (VN_Vector &point : star)
        point = vector(point.x, -point.z, 0);
    __VN_Model *outline = addOutline("star", 4, star, position + vector(-2.4, 0, 7));
    // A star with five points looks the same after each 72 degrees, so a turn of 144 ends as it
    // began.
    animate(outline, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {48, 144}});
    // The keys replace the model's own x, so they contain the ball's position. The star's centre
    // starts and ends 0.4 outside the ball's radius of 2 and crosses its middle on the way.
    animate(outline, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_SPLINE,
            {{1, position.x - 2.4f}, {48, position.x + 2.4f}});
    ball.by(outline, trimOpHole);
    addLight("glow", VN_LIGHT_POINT, position, vector(0.5, 0.6, 0.9), /*shadow=*/true);
}

static void addLeaf()
{
    const VN_Vector position = vector(5, 2.2, -0.5);
    const auto wave = [](double x, double y) {
        return vector(5 * x - 2.5, 5 * y - 2.5, 0.5 * sin(6 * x) * cos(5 * y));
    };
    CutSurface leaf("leaf", surfaceOver(9, 9, /*round=*/false, wave), position,
                    newMaterial("leaf", vector(0.3, 0.55, 0.2), 0.5f));

    std::vector<VN_Vector> edge;
    for (int i = 0; i < 24; ++i) {
        // The cosine makes five lobes and the odd points add small teeth. The number of points
        // must be even for the teeth to alternate across the seam.
        const double angle = 2 * M_PI * i / 24, radius = 1.4 + 0.35 * cos(5 * angle) + (i % 2 ? 0.12 : 0);
        edge.push_back(vector(radius * cos(angle), radius * sin(angle), 0));
    }
    __VN_Model *outline = addOutline("edge", 4, edge, position + vector(0, 0, 6));
    // The outline grows around its own origin, which is in line with the leaf's centre. Its points
    // are less than 1.87 from there, so at a scale of 1.25 they stay within 2.34, inside the
    // sheet's edge at 2.5.
    for (const VN_FcurveType axis : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y})
        animate(outline, axis, VN_INTERP_SPLINE, {{1, 0.3f}, {48, 1.25f}});
    // The intersection keeps what is inside the outline, whereas the hole below removes it. The
    // drop has no animation, so it keeps its size while the leaf grows.
    leaf.by(outline, trimOpIntersection);

    const std::vector<VN_Vector> drop = {{-.25f, 0, 0}, {0, -.3f, 0}, {.25f, 0, 0}, {0, .8f, 0}};
    leaf.by(addOutline("drop", 4, drop, position + vector(0, -0.1, 6)), trimOpHole);
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    // The keys of the star and the leaf end at frame 48 as well; keep them in step with this
    // length.
    setFrames(48);
    setSize(960, 540);

    const auto floor = [](double x, double y) { return vector(100 * x - 50, -0.2, 50 - 100 * y); };
    show(newModel("floor", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, floor), {}),
         newMaterial("stone", vector(0.6, 0.6, 0.65), 0.1f));
    addLamp();
    addBall();
    addLeaf();

    addLight("evening", VN_LIGHT_INFINITE, vector(-0.3, 0.8, 0.9), vector(0.25, 0.25, 0.33), /*shadow=*/true);
    aim(vector(0, 6.5, 17), vector(0, 1.3, 0.6));
    save(database, scene, "lanterns");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "cut_lanterns DATABASE\nMakes a database with the scene lanterns.",
                      makeScene);
}
