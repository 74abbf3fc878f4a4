// Makes a scene of models that change their shape: a vase becomes a bottle and a ball, a face mixes expressions by
// weights, and a pudding has horns that are clusters of points.
//
//     shape_shifters DATABASE
//
// If the scene exists, a new version is saved.

#include <math.h>

#include <functional>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/model/control_points.h"
#include "samples/scene_maker.h"

// The last keys of the models lie at frames + 1 = 97 and repeat the state of frame 1, so that
// frame 96 leads back to the start without a jump.
constexpr int frames = 96;

// ---- Shapes are set like in the editor: the points are moved, and a key is saved at the current frame.

using Move = std::function<VN_Vector(double round, double up)>;

// Needs a round mesh from meshOver() with the same columns and rows, since the index is split as
// it was there: with 48 columns and 40 rows, vertex 50 gets round = 2/48 and up = 1/40.
static void setPoints(__VN_Model *model, int columns, int rows, const Move &at)
{
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = at(double(i % columns) / columns, double(i / columns) / rows);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}

// Leaves the mesh in the saved shape and VN_frameCurrent at the frame of the key; callers that
// need another state must restore it.
static void saveShape(__VN_Model *model, int frame, int columns, int rows, const Move &at)
{
    setPoints(model, columns, rows, at);
    VN_frameCurrent = frame;
    VN_shapeAddKey(model, /*ask=*/0, /*fromDefinition=*/0);
}

// ---- A vase

static void addVase()
{
    constexpr int columns = 48, rows = 40;
    const Move vase = [](double round, double up) {
        return turned(round, 0.15 + 1.1 * sin(M_PI * up) * sin(M_PI * up) + 0.6 * up * up * up, 4 * up);
    };
    const Move bottle = [](double round, double up) {
        // The two parts of the outline meet at up = 0.6, where both give a radius of about 1.1;
        // the neck then narrows to 0.3. In the lower part the sine stays positive, as pow() needs
        // for a fractional exponent.
        return turned(round,
                      up < 0.6 ? 1.1 * pow(sin(M_PI * (0.08 + 0.7 * up)), 0.3) : 0.3 + 6 * pow(1 - up, 2.2),
                      5 * up);
    };
    const Move star = [](double round, double up) {
        // The cosine has five periods per turn, which gives five ridges, and the sine lets them
        // fade towards the poles.
        const double spikes = 1 + 0.35 * cos(10 * M_PI * round) * sin(M_PI * up);
        // The height on the sphere runs only from 0.02 to 0.98, so the end rings keep a small
        // radius instead of shrinking to a point.
        const VN_Vector p = onSphere(round, 0.02 + 0.96 * up, 1.5);
        return vector(p.x * spikes, p.y + 1.6, p.z * spikes);
    };

    __VN_Model *model = show(newModel("vase", VN_MODELTYPE_MESH,
                                      meshOver(columns, rows, /*round=*/true, vase), vector(-4.2, 0, 0)),
                             newMaterial("glaze", vector(0.15, 0.4, 0.65), 0.8f));
    model->shapeInterp = VN_SHAPES_CARDINAL;
    saveShape(model, 1, columns, rows, vase);
    saveShape(model, 33, columns, rows, bottle);
    saveShape(model, 65, columns, rows, star);
    saveShape(model, frames + 1, columns, rows, vase);
}

// ---- A face

// Returns a soft spot on the front of the unit sphere: 1 at its centre, falling to 0 outside.
static double spot(const VN_Vector &p, double x, double y, double size)
{
    const double away = (pow(p.x - x, 2) + pow(p.y - y, 2)) / (size * size);
    return p.z > 0 ? exp(-away) : 0;
}

struct Expression {
    double smile, mouth, brows; // corners up, open, raised
};

static VN_Vector onFace(const Expression &look, double round, double up)
{
    // The quarter turn puts the seam of the mesh at the back; the middle of the front is at round
    // = 0.5.
    const VN_Vector p = onSphere(round + 0.25, up, 1);
    VN_Vector position = vector(1.5 * p.x, 1.75 * p.y, 1.5 * p.z);
    // Each spot is measured on the unit sphere p, not on the moved position, so the features add
    // up independently of their order.
    position.z += float(0.55 * spot(p, 0, 0, 0.16));               // nose
    const double lips = p.y + 0.42 - look.smile * 0.9 * p.x * p.x; // the curve of the mouth
    // A band around lips = 0 that reaches about 0.05 each way when closed and 0.17 when open. The
    // sixth power keeps it nearly even in the middle and ends it steeply near x = 0.42.
    const double mouth = exp(-pow(lips / (0.05 + 0.12 * look.mouth), 2)) * exp(-pow(p.x / 0.42, 6));
    position.z -= float(p.z > 0 ? 0.3 * mouth : 0);
    for (const double side : {-0.38, 0.38}) {
        position.z -= float(0.28 * spot(p, side, 0.25, 0.13));                    // eyes
        position.z += float(0.22 * spot(p, side, 0.5 + 0.14 * look.brows, 0.12)); // brows
    }
    return position;
}

static void addFace()
{
    constexpr int columns = 160, rows = 120;
    const auto with = [](const Expression &look) {
        return [=](double round, double up) { return onFace(look, round, up); };
    };
    const Expression calm = {};
    __VN_Model *model = show(newModel("face", VN_MODELTYPE_MESH,
                                      meshOver(columns, rows, /*round=*/true, with(calm)), vector(0, 1.9, 0)),
                             newMaterial("clay", vector(0.8, 0.5, 0.35), 0.2f));
    model->shapeInterp = VN_SHAPES_WEIGHTED;
    model->shapeWeight = 1; // each shape adds its difference from the calm face
    const Expression looks[] = {{0.6, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    VN_modelCopyOrgDef(model, model->data[0]);
    // The frames 1 to 3 just keep the three keys apart; the timing comes from the weight curves
    // below.
    for (int i = 0; i < 3; ++i)
        saveShape(model, 1 + i, columns, rows, with(looks[i]));
    // saveShape() left the raised brows in the mesh, so the calm face is put back before
    // VN_modelCopyOrgDef() is called again.
    setPoints(model, columns, rows, with(calm));
    VN_modelCopyOrgDef(model, model->data[0]);

    // One list for each entry of looks, in the same order. A weight of -1 subtracts the
    // difference, so the smile becomes a frown at frame 70.
    const std::vector<Key> weights[] = {{{1, 0}, {20, 1}, {50, 1}, {70, -1}, {frames + 1, 0}},
                                        {{25, 0}, {40, 1}, {55, 0}, {70, 0}, {80, 0.6f}, {frames + 1, 0}},
                                        {{1, 0.2f}, {30, 1}, {60, -1}, {frames + 1, 0.2f}}};
    fcurve *curves[3];
    const int count = VN_edFindFcvs(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM,
                                    VN_ATTR_SHAPE_WEIGHTS, 3, curves);
    for (int i = 0; i < count; ++i) {
        VN_fcurveRemoveAllKeys(curves[i]);
        for (const Key &key : weights[i])
            VN_fcurveAddKey(curves[i], VN_fkeyFrameCreate(key.frame, key.value, /*slope=*/0, /*slopeFlags=*/0,
                                                          VN_INTERP_FLAT));
    }
}

// ---- A pudding with horns

static void addPudding()
{
    constexpr int columns = 72, rows = 48;
    // The upper half of a flattened sphere: up = 0 gives the widest ring at height 0, up = 1 the
    // top at 1.35.
    const Move pudding = [](double round, double up) {
        const VN_Vector p = onSphere(round, 0.5 * up + 0.5, 1.5);
        return vector(p.x, p.y * 0.9, p.z);
    };
    __VN_Model *model = show(newModel("pudding", VN_MODELTYPE_MESH,
                                      meshOver(columns, rows, /*round=*/true, pudding), vector(4.2, 0, 0)),
                             newMaterial("jelly", vector(0.75, 0.15, 0.3), 0.7f));
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);

    for (const double side : {-0.7, 0.7}) {
        kluster *horn = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
        // Depends on x and z only: 1 on the axis of the horn, and 0.01 about 0.48 away from it.
        // The two axes are 1.4 apart, so the horns tag no common points.
        const auto toTip = [=](const VN_Vector &p) {
            return exp(-(pow(p.x - side, 2) + pow(p.z, 2)) / 0.05);
        };
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].flags = toTip(mesh->vertices[i].position) > 0.01;
        vn_klusterSetFromTagged(model, horn);
        horn->state = VN_CLUSTERSTATE_ACTIVE;

        // The right horn peaks 16 frames after the left one, at frame 41 instead of 25.
        const int shift = side < 0 ? 0 : 16;
        const std::vector<Key> heights = {{1, 0}, {25 + shift, 2.2f}, {50 + shift, 0.3f}, {frames + 1, 0}};
        for (const Key &key : heights) {
            setPoints(model, columns, rows, [&](double round, double up) {
                VN_Vector p = pudding(round, up);
                const double fraction = toTip(p);
                // The sideways part uses the square, so the tip leans outwards more than the foot:
                // at height 2.2 the tip shifts by 0.46, a point with fraction 0.5 only by 0.12.
                return vector(p.x + 0.3 * side * key.value * fraction * fraction, p.y + key.value * fraction,
                              p.z);
            });
            VN_frameCurrent = key.frame;
            if (vn_clusterAddKey(model) < 0)
                throw std::runtime_error("a horn gets no key");
        }
        // The second horn chooses its points by their position, so the mesh must be the plain
        // pudding again by then.
        setPoints(model, columns, rows, pudding);
    }
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    // z falls as y grows, which turns the front of the ground upwards.
    const auto ground = [](double x, double y) { return vector(400 * x - 200, 0, 20 - 400 * y); };
    show(newModel("ground", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, ground), {}),
         newMaterial("table", vector(0.6, 0.6, 0.62), 0));
    addVase();
    addFace();
    addPudding();

    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.6, 0.8), vector(0.35, 0.36, 0.4), /*shadow=*/false);
    addLight("sun", VN_LIGHT_INFINITE, vector(-0.6, 0.8, 0.5), vector(0.75, 0.7, 0.62), /*shadow=*/true);
    aim(vector(0, 4.2, 15), vector(0, 2.3, 0));
    // Adding the keys left the current frame at 97.
    VN_frameCurrent = 1;
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "shape_shifters");
}

int main(int count, char **arguments)
{
    return makeScenes(
        count, arguments,
        "shape_shifters DATABASE\nMakes a database with a scene whose models change their shape.",
        [](int database, const fs::path &) { makeScene(database); });
}
