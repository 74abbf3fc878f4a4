// Makes a scene with a boat made of curves: the hull is a skin over ribs and changes with them, and the sail is a patch
// between four ropes that fills with wind.
//
//     sailing_boat DATABASE
//
// If the scene exists, a new version is saved.

#include "core/construction/four_sided.h"
#include "core/construction/skinning.h"
#include "core/deform/shape.h"
#include "samples/scene_maker.h"

constexpr int frames = 96;

// Makes a rib of the hull, from rail to rail around the keel. Its direction makes the skin face outwards.
static __VN_NurbsCrv *rib(double width, double depth, double height)
{
    const double shape[][2] = {{-1, height},  {-1.05, 0.3}, {-0.8, -depth}, {0, -1.2 * depth},
                               {0.8, -depth}, {1.05, 0.3},  {1, height}};
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.noPoints = int(std::size(shape));
    curve->points = VN_nurbsPointsAllocate(curve->dir.noPoints);
    for (int i = 0; i < curve->dir.noPoints; ++i)
        curve->points[i] = {0, shape[i][1], -width * shape[i][0], 1, 0};
    VN_knotsCrvReparametrization(curve);
    return curve;
}

// Adds the ribs, and for each a beam of the deck, which is a skin, too.
static void addRibs(__VN_Model *boat, std::vector<__VN_Model *> &ribs, std::vector<__VN_Model *> &beams)
{
    constexpr int count = 9;
    constexpr double stem = 0.0001; // not 0, so that ribs at the ends keep a width
    for (int i = 0; i < count; ++i) {
        const double along = double(i) / (count - 1), full = sin(M_PI * pow(along, 0.8));
        const double height = 1.1 + 1.4 * pow(2 * along - 1, 2);
        ribs.push_back(newModel(("rib" + std::to_string(i)).c_str(), VN_MODELTYPE_NURBS_CURVE,
                                rib(stem + 1.7 * full, 0.2 + 0.9 * full, height),
                                vector(10 * along - 5, 0, 0), {}, boat));

        VN_Spline *beam = VN_splineAllocate();
        for (const double side : {1, -1}) {
            const VN_Vector end = vector(0, 0.6, side * std::max(1.7 * full - 0.15, 0.5 * stem));
            VN_splineAddPoint(beam, beam->nbKey, &end);
        }
        beams.push_back(
            newModel(("beam" + std::to_string(i)).c_str(), VN_MODELTYPE_SPLINE, beam, {}, {}, ribs.back()));
    }
}

// Returns a point of the sail. across, down: 0 to 1. The wind blows along X.
static VN_Vector onSail(double across, double down, double wind)
{
    const double width = 2 + 0.9 * down, belly = 4 * across * (1 - across) * down + 3 * down * (1 - down);
    return vector(0.3 + wind * belly, 8.4 - 5.4 * down, width * (2 * across - 1));
}

// Makes a rope along an edge of the sail: side 0 at the top, 1 and 2 at the sides, 3 at the bottom. It has an extra key
// beyond each end.
static VN_Spline *rope(int side, double wind)
{
    constexpr int pieces = 6;
    std::vector<VN_Vector> points;
    for (int i = -1; i <= pieces + 1; ++i) {
        const double t = double(i) / pieces;
        points.push_back(side == 0   ? onSail(t, 0, wind)
                         : side == 3 ? onSail(t, 1, wind)
                                     : onSail(side - 1, t, wind));
    }
    return splineThrough(points);
}

static void fillWithWind(__VN_Model *const ropes[4])
{
    for (const auto &[frame, wind] : {std::pair{1, -0.1}, {30, 0.9}, {48, 0.6}, {70, 1.1}, {frames, 0.8}}) {
        VN_frameCurrent = frame;
        for (int side = 0; side < 4; ++side) {
            VN_Spline *shape = rope(side, wind);
            VN_splineTransferPoints(shape, static_cast<VN_Spline *>(ropes[side]->definition));
            VN_splineDispose(&shape);
            VN_shapeAddKey(ropes[side], /*ask=*/0, /*fromDefinition=*/0);
        }
    }
    VN_frameCurrent = 1;
}

// smooth: a single smooth surface; otherwise one plank after the other
static void addSkin(const char *name, std::vector<__VN_Model *> &sections, bool smooth,
                    __VN_Material *material)
{
    __VN_SkinningData *data = VN_skinningDataAllocate();
    data->NB_SPLINE = int(sections.size());
    data->IS_PATCH = smooth;
    data->NRB_TYPE = 2; // cubic
    data->STEP = 6;

    __VN_Model *skin = nullptr;
    if (!(smooth ? VN_createSkinFromNurbs : vn_createSkinFromSpline)(sections.data(), &skin, data))
        throw std::runtime_error(std::string("no skin can be laid over the sections of the ") + name);
    VN_modelChangeName(skin, name);
    show(skin, material);
    VN_edModelSetSkinning(skin, sections.data(), data);
}

static void addBoat()
{
    __VN_Model *boat = newModel("boat", VN_MODELTYPE_NULL, nullptr, vector(0, 0.3, 0)), *ropes[4];
    std::vector<__VN_Model *> ribs, beams;
    addRibs(boat, ribs, beams);
    for (int side = 0; side < 4; ++side)
        ropes[side] = newModel(("rope" + std::to_string(side)).c_str(), VN_MODELTYPE_SPLINE, rope(side, 0),
                               {}, {}, boat);

    const auto pole = [](double radius, double length) {
        return meshOver(16, 1, /*round=*/true,
                        [=](double round, double up) { return turned(round, radius, length * up); });
    };
    newModel("mast", VN_MODELTYPE_MESH, pole(0.12, 9.5), vector(0, -0.5, 0), {}, boat);
    newModel("yard", VN_MODELTYPE_MESH, pole(0.08, 4.6), vector(0.2, 8.45, -2.3), vector(90, 0, 0), boat);
    show(boat, newMaterial("wood", vector(0.5, 0.3, 0.15), 0.3f));

    // The boat rolls, and its ribs spread one after the other.
    animate(boat, VN_FCV_MODEL_ROTATION_X, VN_INTERP_SPLINE, {{1, -6}, {32, 8}, {64, -7}, {frames, 6}});
    animate(boat, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_SPLINE, {{1, 2}, {24, -3}, {56, 3}, {frames, -2}});
    for (size_t i = 0; i < ribs.size(); ++i) {
        const int start = 1 + 3 * int(i);
        animate(ribs[i], VN_FCV_MODEL_SCALING_Z, VN_INTERP_SPLINE, {{start, 0.3f}, {start + 24, 1}});
    }
    fillWithWind(ropes);

    addSkin("hull", ribs, /*smooth=*/true, newMaterial("planks", vector(0.65, 0.2, 0.12), 0.7f));
    addSkin("deck", beams, /*smooth=*/false, newMaterial("deck", vector(0.7, 0.5, 0.3), 0.2f));
    __VN_Model *sail = nullptr;
    char reason[67];
    if (!vn_createFourSidedPatch(ropes, &sail, reason))
        throw std::runtime_error(reason);
    VN_modelChangeName(sail, "sail");
    show(sail, newMaterial("canvas", vector(0.9, 0.85, 0.7), 0.1f));
    VN_edModelSetFourSided(sail, ropes, nullptr);
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    const auto sea = [](double x, double y) { return vector(300 * x - 150, 0, 150 - 300 * y); };
    show(newModel("sea", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, sea), {}),
         newMaterial("water", vector(0.08, 0.25, 0.35), 0.6f, 0.35f));
    addBoat();

    addLight("sun", VN_LIGHT_INFINITE, vector(0.5, 0.8, 0.6), vector(0.9, 0.85, 0.75), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(-0.4, 0.7, 0.3), vector(0.3, 0.33, 0.4), /*shadow=*/false);
    aim(vector(13, 6, 15), vector(0, 3.4, 0));
    save(database, scene, "sailing_boat");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "sailing_boat DATABASE\nMakes a database with a boat made of curves.",
                      makeScene);
}
