// Makes a scene of deformed models: an eel along a swinging curve, a ring of beads on a closed curve, studs on a sail,
// and a jelly cube with a cherry in an animated lattice.

#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "samples/scene_maker.h"

// The mesh must be modelled along Y, because both callers then move it along the curve by
// animating the fitting's Y translation. The curve is given twice, to the fitting and to
// VN_edModelSetFitting, and both must get the same one.
static VN_SplFitting *bendAlong(__VN_Model *model, __VN_Model *curve)
{
    VN_SplFitting *fitting = model->nodeSplFit = VN_fittingAllocate();
    fitting->curve = curve;
    VN_edModelSetFitting(model, curve, /*curve=*/1, /*branch=*/0);
    VN_modelUpdateDependency(model, nullptr);
    return fitting;
}

static void addEel()
{
    __VN_Model *path = show(newModel(
        "way", VN_MODELTYPE_SPLINE,
        splineThrough({vector(-9, 0.5, 4), vector(-7, 0.5, 3), vector(-4, 0.8, 5), vector(-1, 0.6, 2),
                       vector(2, 1.5, 4), vector(5, 0.6, 4), vector(8, 0.5, 6), vector(10, 0.5, 5)}),
        {}));
    // The root of the sine gives blunt ends: the radius is 0 at both tips and 0.45 in the middle.
    // The body reaches from -6 to 0 in Y.
    const auto skin = [](double round, double up) {
        return turned(round, 0.45 * pow(sin(M_PI * up), 0.5), 6 * up - 6);
    };
    __VN_Model *eel = show(newModel("eel", VN_MODELTYPE_MESH, meshOver(32, 200, /*round=*/true, skin), {}),
                           newMaterial("eel", vector(0.15, 0.55, 0.45), 0.9f));
    bendAlong(eel, path);
    // The shift moves the body from the stretch 0 to 6 to the stretch 12 to 18. The straight lines
    // between the points of the path add up to about 23, so the head doesn't run off its end.
    animate(eel, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 6}, {48, 18}});
}

static void addBeads()
{
    __VN_NurbsCrv *circle = VN_nurbsCrvAllocate();
    circle->dir.closed = 1;
    circle->dir.noPoints = 8;
    circle->points = VN_nurbsPointsAllocate(8);
    for (int i = 0; i < 8; ++i) {
        // Even points lie 0.7 below the centre and odd ones 0.7 above it, so the ring goes up and
        // down four times. The number of points must stay even, or two neighbours at the seam
        // would have the same height.
        const VN_Vector p = turned(i / 8.0, 2.4, i % 2 ? 0.7 : -0.7);
        circle->points[i] = {p.x, p.y, p.z, 1, 0};
    }
    circle->uniformity = VN_KNOTS_OPEN_UNIFORM;
    // The knots depend on the number of points and on whether the curve is closed, so both are set
    // before. The length below is measured on the finished curve.
    VN_knotsCrvReparametrization(circle);
    __VN_Model *ring = show(newModel("ring", VN_MODELTYPE_NURBS_CURVE, circle, vector(-4.5, 2.6, -1.5)));
    const double length = VN_nurbsCurveLength(circle);

    // The sine has 12 half waves, so there are 12 beads with 40 rows of the mesh each, between
    // 0.12 and 0.4 thick. The string is exactly as long as the ring, so its ends meet.
    const auto beads = [=](double round, double up) {
        return turned(round, 0.12 + 0.28 * fabs(sin(12 * M_PI * up)), length * up);
    };
    __VN_Model *necklace =
        show(newModel("beads", VN_MODELTYPE_MESH, meshOver(16, 480, /*round=*/true, beads), {}),
             newMaterial("pearl", vector(0.85, 0.75, 0.6), 0.9f));
    bendAlong(necklace, ring);
    // A third of the length is four whole beads, so the necklace looks the same in the last frame
    // as in the first. With another number of beads, the shift should still be a whole number of
    // them.
    animate(necklace, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y, VN_INTERP_LINEAR,
            {{1, 0}, {48, float(length / 3)}});
}

// Makes a patch with open borders and four segments in each direction.
static VN_Patch *sheet()
{
    // A cubic B-spline has three segments fewer than points, so 7 points give 4.
    constexpr int SIDE = 7;
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
    patch->uNbPoints = patch->vNbPoints = SIDE;
    patch->uStep = patch->vStep = 8;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(SIDE * SIDE, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(SIDE * SIDE, sizeof(uint16_t)));
    for (int i = 0; i < SIDE * SIDE; ++i) {
        // The points are stored column by column: y changes fastest and goes down. Point 0 is at x
        // -4 and y 3, point 6 at x -4 and y -3, and point 7 starts the next column.
        const double x = double(i / SIDE) / (SIDE - 1) - 0.5, y = 0.5 - double(i % SIDE) / (SIDE - 1);
        const VN_Vector p = vector(8 * x, 6 * y, 2 * sin(7 * x + 1) * cos(5 * y));
        patch->points[i] = {p.x, p.y, p.z, 1};
    }
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}

static void addSail()
{
    __VN_Model *sail = show(newModel("sail", VN_MODELTYPE_PATCH, sheet(), vector(0.8, 2.6, -3)),
                            newMaterial("cloth", vector(0.35, 0.45, 0.7), 0.2f));

    // Each direction has six half waves. Where the product of the sines is negative, the cover is
    // flat, so studs and gaps alternate like the squares of a chessboard. The added 0.01 keeps the
    // flat parts off the sail, as the two would otherwise coincide.
    const auto studs = [](double x, double y) {
        const double height = sin(6 * M_PI * x) * sin(6 * M_PI * y);
        return vector(x, 0.25 * std::max(height, 0.0) + 0.01, 1 - y);
    };
    __VN_Model *cover =
        show(newModel("studs", VN_MODELTYPE_MESH, meshOver(120, 120, /*round=*/false, studs), {}),
             newMaterial("brass", vector(0.8, 0.5, 0.15), 0.9f));
    VN_PtchFitting *fitting = cover->nodePtchFit = VN_pfittingAllocate();
    fitting->surface = sail;
    // The cover is 1 wide before scaling and 2.2 after it. With the largest shift below, 1.8, its
    // far edge comes to 4, the number of the sail's segments in each direction. Change these
    // numbers together.
    fitting->scaling = {2.2f, 1, 2.2f};
    // The matrix is derived from the scaling, so it is updated after that was set.
    VN_pfittingUpdateMatrix(fitting);
    VN_edModelSetFitting(cover, sail, /*curve=*/0, /*branch=*/0);
    VN_modelUpdateDependency(cover, nullptr);
    animate(cover, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 0}, {48, 1.8f}});
    animate(cover, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Z, VN_INTERP_SPLINE,
            {{1, 0}, {24, 1.8f}, {48, 0}});
}

// The lattice deforms the cube and the cherry, which is a child of the cube.
static void addJelly()
{
    const auto side = [](double round, double up) {
        // The rows first run outwards on the bottom, then up, then inwards on the top, so one
        // formula makes a closed cube with soft edges. At up = 1/8, the height is still 0 and the
        // width is half; at 0.5, the point is halfway up at full width.
        const double height = std::clamp(1.5 * up - 0.25, 0.0, 1.0),
                     width = std::min({4 * up, 4 * (1 - up), 1.0});
        // Dividing by the larger of cosine and sine turns the circle into a square. A corner would
        // be 1.41 from the axis; the limit of 1.25 rounds it off.
        const double angle = 2 * M_PI * round, square = std::max(fabs(cos(angle)), fabs(sin(angle)));
        return turned(round, width * std::min(1 / square, 1.25), 2 * height);
    };
    __VN_Model *jelly =
        newModel("jelly", VN_MODELTYPE_MESH, meshOver(64, 60, /*round=*/true, side), vector(5.5, 0, -0.5));
    const auto ball = [](double round, double up) { return onSphere(round, up, 0.4); };
    // The ball's lowest point is at 2.3 - 0.4 = 1.9, so it sinks a little into the top of the cube
    // at 2.
    __VN_Model *cherry = newModel("cherry", VN_MODELTYPE_MESH, meshOver(32, 16, /*round=*/true, ball),
                                  vector(0, 2.3, 0), {}, jelly);
    show(jelly, newMaterial("jelly", vector(0.8, 0.15, 0.25), 0.9f));
    VN_materialAssociate(cherry, newMaterial("cherry", vector(0.5, 0.02, 0.05), 0.9f));

    // The box must enclose both models: the cube is 1 wide on each side of the axis, and the
    // cherry ends at 2.7.
    VN_Lattice *lattice =
        VN_latticeInitialize(3, 5, 3, VN_LATINTERP_BSPLINE, VN_LATINTERP_BSPLINE, VN_LATINTERP_BSPLINE,
                             vector(-1.2, 0, -1.2), vector(1.2, 2.8, 1.2));
    VN_modelAddILattice(jelly, /*branch=*/1, /*index=*/0, lattice);
    VN_edAddLattice(jelly, /*branch=*/1);
    for (const auto &[frame, lean, height] :
         {std::tuple{1, 0.0, 1.0}, {12, 1.2, 0.8}, {24, 0.0, 1.3}, {36, -1.2, 0.8}, {48, 0.0, 1.0}}) {
        // Each pose starts from the undeformed box; without the reset, the poses would add up.
        VN_latticeReset(lattice);
        for (int i = 0; i < 3 * 5 * 3; ++i) {
            VN_Vector &point = lattice->points[i];
            // The lean grows with the square of the height, so the base stays in place. In frame
            // 12, the top moves 1.2 sideways, but a point at half height only 0.3. Dividing both
            // widths by the root of the height keeps the volume: 0.8 times as high, 1.12 times as
            // wide and deep.
            const float up = point.y / 2.8f;
            point = vector(point.x / sqrt(height) + lean * up * up, point.y * height, point.z / sqrt(height));
        }
        // The key is set at the current frame, as vn_latticeAddKey isn't given one.
        VN_frameCurrent = frame;
        vn_latticeAddKey(jelly, /*branch=*/1);
    }
    VN_frameCurrent = 1;
    VN_modelUpdateDependency(jelly, nullptr);
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    // The animations above end at frame 48 with keys of their own, so a different length needs
    // changes there too.
    setFrames(48);
    setSize(960, 540);

    const auto floor = [](double x, double y) { return vector(100 * x - 50, 0, 50 - 100 * y); };
    show(newModel("floor", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, floor), {}),
         newMaterial("stone", vector(0.6, 0.65, 0.7), 0.1f, 0.1f));
    addEel();
    addBeads();
    addSail();
    addJelly();

    addLight("lamp", VN_LIGHT_POINT, vector(-6, 11, 10), vector(0.9, 0.85, 0.8), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.8, 0.5), vector(0.3, 0.33, 0.4), /*shadow=*/false);
    aim(vector(0, 6, 15), vector(0, 1.6, 0));
    save(database, scene, "bent");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "bent_models DATABASE\nMakes a database with the scene bent.",
                      makeScene);
}
