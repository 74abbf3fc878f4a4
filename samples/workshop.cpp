// Makes a scene of models that are constructed from curves: a vase on a potter's wheel with a growing profile, letters
// with bevelled edges, and a rail that is swept along a moving track.
//
//     workshop DATABASE
//
// If the scene exists, a new version is saved.

#include "core/construction/extrusion.h"
#include "core/construction/revolution.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "samples/scene_maker.h"

// Makes curves first and then solids that refer to them: a revolution of a profile, extrusions of
// letter faces and a section swept along a track. Profile and track get shape keys, so the vase
// and the rail change with their curves. The solids start as empty models; their geometry is made
// when makeScene updates the frame, which therefore comes after all parts are added and before
// saving.
constexpr int frames = 96;

using Loop = std::vector<VN_Vector>;

// Animates the shape of the curve: at each of these frames, shapeAt(frame) returns its points.
template <class ShapeAt>
static __VN_Model *addMovingCurve(const char *name, bool closed, const std::vector<int> &keys,
                                  ShapeAt shapeAt)
{
    const auto make = [&](int frame) {
        VN_Spline *spline = splineThrough(shapeAt(frame));
        spline->closed = closed;
        VN_splineTouch(spline);
        return spline;
    };
    // The first spline becomes the definition of the model, so it isn't disposed of here. keys
    // must not be empty.
    __VN_Model *model = show(newModel(name, VN_MODELTYPE_SPLINE, make(keys[0]), {}));
    for (const int frame : keys) {
        // The shape key is added at the current frame, so this has to be set first.
        VN_frameCurrent = frame;
        VN_Spline *shape = make(frame);
        // Writes the points into the model's own spline, from which the key is taken. The
        // temporary spline is then free to go.
        VN_splineTransferPoints(shape, static_cast<VN_Spline *>(model->definition));
        VN_splineDispose(&shape);
        VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    }
    // The loop leaves the last key's frame current; the scene should go on from its first.
    VN_frameCurrent = 1;
    return model;
}

// ---- The vase

// Returns the profile: from the axis along the foot, up the wall, over the rim and back inside. It has an extra key
// beyond each end.
static Loop vaseAt(int frame)
{
    // done grows from 0 to 1. At frame 1 all wall points have radius 1, a plain cylinder 0.6 high;
    // at frame 96 the height is 3 and the third point has radius 1 + 0.15 * 1.1 = 1.165. Each
    // frame gives 15 points, so the points of all keys correspond.
    const double done = double(frame - 1) / (frames - 1), tall = 0.6 + 2.4 * done;
    const double wall[][2] = {{0.75, 0}, {0.95, 0.12}, {1.15, 0.35}, {0.9, 0.7}, {0.55, 0.88}, {0.7, 1}};
    Loop points = {vector(-0.4, 0, 0), vector(0, 0, 0)};
    for (const auto &[radius, height] : wall)
        points.push_back(vector(1 + done * (radius - 1) * 1.1, tall * height, 0));
    // Goes back down the wall, 0.12 further inside, from the rim (i = 5) to the second wall point.
    // The first two points are the ones at the axis, hence the offset of 2. The inner rim is
    // raised by 0.02 to round the edge.
    for (int i = 5; i > 0; --i)
        points.push_back(points[size_t(2) + i] + vector(-0.12, i == 5 ? 0.02 : 0, 0));
    points.push_back(vector(0, 0.12, 0));
    points.push_back(vector(-0.4, 0.12, 0));
    return points;
}

static void addVase()
{
    __VN_Model *profile = addMovingCurve("profile", /*closed=*/false, {1, 32, 64, frames}, vaseAt);
    __VN_RevolutionData *data = VN_revolutionDataAllocate();
    // The angle is in radians, despite the name: a full turn.
    data->DEGREE = float(2 * M_PI);
    data->STEP = 48;
    data->SUBDIVISION = 4;

    // The vase stays a surface of revolution of its profile.
    __VN_Model *vase = show(newModel("vase", VN_MODELTYPE_NULL, /*geometry=*/nullptr, vector(-3.2, 0.35, 0)),
                            newMaterial("clay", vector(0.75, 0.38, 0.22), 0.5f));
    VN_edModelSetRevolution(vase, profile, /*axis=*/nullptr, data);

    const auto disc = [](double round, double up) {
        // Three rows: the lower edge, the upper edge and the centre of the top, at 0.35, where the
        // vase stands. There is no underside, as it would lie on the floor.
        return up < 0.5 ? turned(round, 1.5, 0.35 * 2 * up) : turned(round, 1.5 * 2 * (1 - up), 0.35);
    };
    show(newModel("wheel", VN_MODELTYPE_MESH, meshOver(48, 2, true, disc), vector(-3.2, 0, 0)),
         newMaterial("steel", vector(0.45, 0.47, 0.5), 0.8f, 0.1f));
}

// ---- Letters

static VN_Spline *polygon(const Loop &corners)
{
    VN_Spline *spline = VN_splineAllocate();
    // nbKey is the current number of points, so each corner is added at the end.
    for (const VN_Vector &corner : corners)
        VN_splineAddPoint(spline, spline->nbKey, &corner);
    spline->closed = 1;
    return spline;
}

static VN_Face *letter(const Loop &outline, const Loop &hole)
{
    VN_Face *face = VN_faceAllocate();
    if (!hole.empty()) {
        // Has to exist before the loop below asks vn_faceSpline for curve 0, which is this hole.
        // Curve -1 is the outline.
        face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
        face->nbHoles = 1;
        VN_splineInit(face->holes);
    }
    for (const auto &[corners, curve] : {std::pair(outline, -1), std::pair(hole, 0)})
        if (!corners.empty()) {
            VN_Spline *spline = polygon(corners);
            VN_splineTransfer(spline, vn_faceSpline(face, curve));
            VN_splineDispose(&spline);
        }
    return face;
}

// Adds a half circle below the centre, from left to right or, if clockwise, from right to left.
static void addBow(Loop &loop, VN_Vector middle, double radius, bool clockwise)
{
    constexpr int steps = 12;
    for (int i = 0; i <= steps; ++i) {
        // The angle runs from 180 to 360 degrees, or back if clockwise. Both ends are included, so
        // a bow has 13 points and joins the straight edges exactly.
        const double angle = M_PI * (1 + double(clockwise ? steps - i : i) / steps);
        loop.push_back(middle + vector(radius * cos(angle), radius * sin(angle), 0));
    }
}

static void addLetters()
{
    const auto p = [](double x, double y) { return vector(x, y, 0); };
    // The outline goes down the inner side, through the small bow from x = 1.1 to 0.5, up, over to
    // the left edge and through the large bow from 0 to 1.6. Closing the curve adds the right
    // edge.
    Loop u = {p(1.6, 2), p(1.1, 2)};
    addBow(u, p(0.8, 0.8), 0.3, /*clockwise=*/true);
    u.insert(u.end(), {p(0.5, 2), p(0, 2)});
    addBow(u, p(0.8, 0.8), 0.8, /*clockwise=*/false);
    // Outlines run anticlockwise and the hole of the A clockwise; a new letter should keep to
    // this. width is the distance to the next letter, including the gap.
    const struct {
        const char *name;
        double width;
        Loop outline, hole;
    } letters[] = {
        {"L", 1.65, {p(0, 0), p(1.3, 0), p(1.3, 0.5), p(0.5, 0.5), p(0.5, 2), p(0, 2)}, {}},
        {"U", 1.85, u, {}},
        {"M",
         2.1,
         {p(0, 0), p(0.5, 0), p(0.5, 1.1), p(0.95, 0.5), p(1.4, 1.1), p(1.4, 0), p(1.9, 0), p(1.9, 2),
          p(1.4, 2), p(0.95, 1.35), p(0.5, 2), p(0, 2)},
         {}},
        {"A",
         2,
         {p(0, 0), p(0.52, 0), p(0.68, 0.45), p(1.32, 0.45), p(1.48, 0), p(2, 0), p(1.25, 2), p(0.75, 2)},
         {p(0.83, 0.85), p(1, 1.35), p(1.17, 0.85)}},
    };

    __VN_Material *gold = newMaterial("gold", vector(0.85, 0.62, 0.2), 0.9f, 0.2f);
    double at = -0.9;
    for (const auto &[name, width, outline, hole] : letters) {
        __VN_Model *face = show(
            newModel((std::string("outline") + name).c_str(), VN_MODELTYPE_FACE, letter(outline, hole), {}));
        // The flat face is hidden, not removed, because the solid is extruded from it.
        VN_findGlData(vn_currentGrafList(), face, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
        __VN_Model *solid =
            show(newModel(name, VN_MODELTYPE_NULL, /*geometry=*/nullptr, vector(at, 0, 0.6)), gold);
        // Each letter turns about its own left edge, as its outline starts at x = 0.
        animate(solid, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_SPLINE, {{1, 35}, {frames, -35}});
        __VN_ExtrusionData *data = VN_extrusionDataAllocate();
        data->DEPTH = 0.6f;
        data->STEP = 1;
        data->BEVEL = 1;
        data->BEVEL_SIDE = 0;
        data->RADIUS = 0.07f;
        data->NB_BEVEL = 4;
        VN_edModelSetExtrusion(solid, face, /*path=*/nullptr, data);
        // Puts the letters at -0.9, 0.75, 2.6 and 4.7.
        at += width;
    }
}

// ---- The rail

static Loop trackAt(int frame)
{
    Loop points;
    for (int i = 0; i < 16; ++i) {
        // Three waves around the track. They move on by one whole wave in 96 frames, so the shapes
        // at frames 1 and 97 are the same.
        const double round = i / 16.0, wave = sin(2 * M_PI * (3 * round + double(frame) / frames));
        // The radius varies twice per turn, between 6.2 and 7.8, which makes the track oval; the
        // height stays between 0.5 and 1.1.
        points.push_back(turned(round, 7 + 0.8 * cos(4 * M_PI * round), 0.8 + 0.3 * wave));
    }
    return points;
}

static void addRail()
{
    std::vector<int> keys;
    // The keys are at 1, 13 and so on up to 97, one beyond the last frame, so that the motion
    // closes smoothly.
    for (int frame = 1; frame <= frames + 1; frame += 12)
        keys.push_back(frame);
    __VN_Model *track = addMovingCurve("track", /*closed=*/true, keys, trackAt);

    // H-shaped, so that rotations are visible
    const double h[][2] = {{-3, -2}, {-2, -2}, {-2, -0.5}, {2, -0.5}, {2, -2}, {3, -2},
                           {3, 2},   {2, 2},   {2, 0.5},   {-2, 0.5}, {-2, 2}, {-3, 2}};
    Loop corners;
    for (const auto &[x, y] : h)
        corners.push_back(vector(0.1 * x, 0.1 * y, 0));
    __VN_Model *section = show(newModel("section", VN_MODELTYPE_SPLINE, polygon(corners), {}));

    __VN_Model *rail = show(newModel("rail", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {}),
                            newMaterial("enamel", vector(0.15, 0.4, 0.65), 0.8f, 0.1f));
    __VN_ExtrusionData *data = VN_extrusionDataAllocate();
    // Selects sweeping along a path, here the track; the letters are extruded without one.
    data->SIMPLE = VN_EXTRUDE_PATH;
    data->STEP = 8;
    VN_edModelSetExtrusion(rail, section, track, data);
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    // Reaches to z = 40, behind the camera at z = 17.
    const auto floor = [](double x, double y) { return vector(80 * x - 40, 0, 40 - 80 * y); };
    show(newModel("floor", VN_MODELTYPE_MESH, meshOver(1, 1, false, floor), {}),
         newMaterial("boards", vector(0.5, 0.45, 0.4), 0.1f));
    addVase();
    addLetters();
    addRail();

    addLight("lamp", VN_LIGHT_INFINITE, vector(-0.4, 0.8, 0.7), vector(0.8, 0.77, 0.7), /*shadow=*/true);
    addLight("window", VN_LIGHT_INFINITE, vector(0.7, 0.5, 0.4), vector(0.35, 0.38, 0.45), /*shadow=*/false);
    aim(vector(1, 6, 17), vector(0.3, 1.9, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // makes the solids
    save(database, scene, "workshop");
}

int main(int count, char **arguments)
{
    return makeScenes(
        count, arguments,
        "workshop DATABASE\nMakes a database with a scene of turned, extruded and swept curves.", makeScene);
}
