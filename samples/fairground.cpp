// Makes a scene in which everything follows paths: balls race around a track, a bead with a lamp climbs a tower, a
// spotlight follows the leader, and the camera flies past.
//
//     fairground DATABASE
//
// If the scene exists, a new version is saved.

#include <math.h>

#include <string>
#include <vector>

#include "core/anim/path.h"
#include "core/anim/updlist.h"
#include "editor/motion/paths.h"
#include "samples/scene_maker.h"

// Builds a scene step by step and saves it once the last object has its motion. The closed track
// made from onTrack carries three balls and the aim of a spotlight, and its posts are placed with
// the same function. A spiral guides the bead, two open ways guide the camera and its point of
// interest, and the kite's path is built key by key. The last of these steps works through the
// global current frame, so it has to be put back before the final update and save.
constexpr int lastFrame = 96;

// ---- Paths

static VN_Vector onTrack(double round)
{
    // The radius swings twice a round between 5.74 and 8.26, and the height three times between
    // 0.5 and 1.9. Whole numbers of swings make round 1 end exactly where round 0 starts; a
    // fraction would leave a step in the closed track.
    const double bend = 1 + 0.18 * cos(4 * M_PI * round);
    return turned(round, 7 * bend, 1.2 + 0.7 * sin(6 * M_PI * round));
}

static __VN_Model *addTrack()
{
    std::vector<VN_Vector> points;
    // The last point is at 23/24 of a round. The first one isn't repeated, as the closed flag
    // joins the ends.
    for (int i = 0; i < 24; ++i)
        points.push_back(onTrack(i / 24.0));
    VN_Spline *spline = splineThrough(points);
    spline->closed = 1;
    VN_splineTouch(spline);
    return show(newModel("track", VN_MODELTYPE_SPLINE, spline, {}));
}

static __VN_Model *addSpiral()
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    for (int i = 0; i <= 24; ++i) {
        // Three rounds lead from height 0.5 to 5.78 while the radius shrinks from 1.7 to 0.98. The
        // tower narrows too, so the curve stays over 0.4 units outside its wall, enough for a bead
        // of radius 0.2.
        const VN_Vector p = turned(i / 8.0, 1.7 - 0.03 * i, 0.5 + 0.22 * i);
        VN_nurbsCrvAddPoint(curve, i, /*u=*/0, p.x, p.y, p.z, /*w=*/1);
    }
    return show(newModel("spiral", VN_MODELTYPE_NURBS_CURVE, curve, {}));
}

static __VN_Model *addWay(VN_SplineType type, const std::vector<VN_Vector> &points)
{
    __VN_Model *path = VN_pathNew(type);
    auto *spline = static_cast<VN_Spline *>(path->definition);
    // The index is worked out anew for each point. With phantom set, a point goes in before the
    // last key, which thus stays at the end; otherwise it is appended.
    for (const VN_Vector &point : points)
        VN_splineAddPoint(spline, spline->nbKey - (spline->phantom ? 1 : 0), &point);
    return path;
}

// A refused path throws, so that makeScene never reaches save with an object that stands still.
static void follow(void *item, VN_GrafType type, __VN_Model *path, int start, int end)
{
    if (!vn_itemFollowPath(item, type, path, start, end, /*newTiming=*/true))
        throw std::runtime_error("an item can't follow its path");
}

// ---- Static objects

static void addGround()
{
    // z falls from 30 to -30 as y grows, which makes the cross product of the x and y directions
    // point up.
    VN_Mesh *mesh = meshOver(1, 1, /*round=*/false,
                             [](double x, double y) { return vector(60 * x - 30, 0, 30 - 60 * y); });
    show(newModel("lawn", VN_MODELTYPE_MESH, mesh, {}), newMaterial("grass", vector(0.25, 0.4, 0.2), 0));

    // Posts support the track.
    __VN_Material *wood = newMaterial("wood", vector(0.7, 0.55, 0.35), 0.2f);
    Faces faces;
    for (int i = 0; i < 72; ++i) {
        // The half height is also the height of the centre, so a post reaches from the ground to
        // 0.35 below the track. The track's lowest point, 0.5, still leaves a post of 0.15.
        const VN_Vector top = onTrack(i / 72.0), half = vector(0.05, 0.5 * (top.y - 0.35), 0.05);
        addBox(faces, vector(top.x, half.y, top.z), half);
    }
    show(newModel("posts", VN_MODELTYPE_MESH, meshOfFaces(faces), {}), wood);

    const auto tower = [](double round, double up) { return turned(round, 1.2 - 0.7 * up, 6 * up); };
    show(newModel("tower", VN_MODELTYPE_MESH, meshOver(32, 12, /*round=*/true, tower), {}),
         newMaterial("brick", vector(0.6, 0.3, 0.22), 0.1f));
}

static __VN_Model *addBall(const char *name, VN_Vector colour, double radius)
{
    const auto ball = [=](double round, double up) { return onSphere(round, up, radius); };
    return show(newModel(name, VN_MODELTYPE_MESH, meshOver(32, 16, /*round=*/true, ball), {}),
                newMaterial((std::string(name) + "_paint").c_str(), colour, 0.8f, 0.1f));
}

// ---- Moving objects

static void addRace()
{
    __VN_Model *track = addTrack();
    // On a closed track, frame 97 would show the leader where it was in frame 1, so ending there
    // lets the 96 frames repeat without a doubled position. The others start 6 and 12 frames later
    // and take 102 and 108 frames instead of 96, so they fall further behind.
    follow(addBall("leader", vector(0.9, 0.15, 0.1), 0.4), VN_GRAF_MODEL, track, 1, lastFrame + 1);
    follow(addBall("second", vector(0.95, 0.75, 0.1), 0.4), VN_GRAF_MODEL, track, 7, lastFrame + 13);
    follow(addBall("third", vector(0.15, 0.35, 0.85), 0.4), VN_GRAF_MODEL, track, 13, lastFrame + 25);

    light *spot = addLight("spot", VN_LIGHT_SPOT, vector(0, 14, 0), vector(1, 0.95, 0.8), /*shadow=*/true);
    spot->cone = float(M_PI / 12);
    spot->spread = float(M_PI / 40);
    // The same path and frames as the leader's keep the light aimed at it; change both together.
    follow(spot, VN_GRAF_SPOT_INTEREST, track, 1, lastFrame + 1);
}

static void addClimber()
{
    __VN_Model *spiral = addSpiral();
    __VN_Model *bead = addBall("bead", vector(1, 1, 0.8), 0.2);
    follow(bead, VN_GRAF_MODEL, spiral, 1, lastFrame);
    vn_modelCurrentMaterial(bead)->shadingModel = VN_SHADING_CONSTANT; // glows
    light *lamp = addLight("lamp", VN_LIGHT_POINT, {}, vector(0.9, 0.6, 0.25), /*shadow=*/false);
    lamp->start = 0.5f;
    lamp->end = 6;
    hangLight(lamp, bead);
}

// Makes a path from the positions that the kite has at some frames.
static void addKite()
{
    __VN_Model *kite = show(newModel("kite", VN_MODELTYPE_MESH, octahedron(0.6, 0.25), {}),
                            newMaterial("silk", vector(0.85, 0.3, 0.7), 0.3f));
    __VN_Model *path = VN_pathNew(VN_SPLINETYPE_CARDINAL);
    vn_itemSetPath(kite, VN_GRAF_MODEL, path);
    __VN_Elem *elem = vn_elementOf(kite);
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_PATH, kite);
    VN_edFcvAdd(curve, elem, chapters::models, elem->index);

    const struct {
        int frame;
        VN_Vector position;
    } keys[] = {{1, vector(-6, 4, 3)},   {96, vector(6, 6, 3)},  {40, vector(-1, 7.5, 5)},
                {60, vector(1.5, 5, 5)}, {20, vector(-4, 7, 2)}, {80, vector(4, 7.5, 2)}};
    // The keys aren't in the order of their frames: the two ends come first and the others fall
    // between them. The call takes no frame, so the global one is set before each key.
    for (const auto &[frame, wanted] : keys) {
        VN_Vector position = wanted;
        VN_frameCurrent = frame;
        VN_pathAddKeyPct(static_cast<VN_Spline *>(path->definition), curve, &position, /*link=*/1);
    }
    // The loop leaves frame 80 behind, and makeScene would update and save the scene in that
    // state.
    VN_frameCurrent = 1;
}

static void addFlight()
{
    VN_Camera *camera = VN_procData->camera;
    aim(vector(-14, 5, 14), vector(0, 2, 0));
    // The camera and its point of interest have separate paths over the same frames, so the view
    // turns steadily during the flight. The B-spline is only drawn towards its inner points, while
    // the interest moves along a straight line.
    follow(camera, VN_GRAF_CAMERA,
           addWay(VN_SPLINETYPE_BSPLINE,
                  {vector(-16, 4, 12), vector(-6, 9, 19), vector(6, 9, 19), vector(16, 4, 12)}),
           1, lastFrame);
    follow(camera, VN_GRAF_CAMERA_INTEREST, addWay(VN_SPLINETYPE_LINEAR, {vector(-2, 2, 0), vector(2, 3, 0)}),
           1, lastFrame);
}

static void makeScene(int database, const fs::path &)
{
    VN_uniqueNameFlag = 1;
    const QLN_Scene scene = newScene();
    setFrames(lastFrame);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.8, 0.5), vector(0.35, 0.38, 0.45), /*shadow=*/false);
    addGround();
    addRace();
    addClimber();
    addKite();
    addFlight();
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "fairground");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "fairground DATABASE\nMakes a database with a scene of things that follow paths.",
                      makeScene);
}
