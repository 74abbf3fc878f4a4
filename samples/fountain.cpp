// Makes a scene with a fountain: drops leave its pipe and fall into the basin again and again, and coins are thrown
// into it. The drops of a flock are one mesh with animated shapes; each coin is a model.
//
//     fountain DATABASE
//
// If the scene exists, a new version is saved.

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/particle.h"
#include "samples/scene_maker.h"

constexpr int frames = 96, flight = 32;

struct Ring {
    double radius, height;
};

// Makes a solid of revolution with sharp edges. The profile starts outside at the bottom and goes up.
static __VN_Model *addTurned(const char *name, const std::vector<Ring> &profile)
{
    constexpr int sides = 48;
    Faces faces;
    for (size_t i = 0; i + 1 < profile.size(); ++i)
        for (int k = 0; k < sides; ++k) {
            const auto at = [k](const Ring &ring, int side) {
                return turned(double(k + side) / sides, ring.radius, ring.height);
            };
            faces.push_back(
                {at(profile[i], 0), at(profile[i], 1), at(profile[i + 1], 1), at(profile[i + 1], 0)});
        }
    return newModel(name, VN_MODELTYPE_MESH, meshOfFaces(faces), {});
}

static void addBasin()
{
    __VN_Material *stone = newMaterial("stone", vector(0.62, 0.57, 0.5), 0.2f);
    show(addTurned("basin", {{3.1, 0}, {3.1, 0.7}, {2.8, 0.7}, {2.8, 0.1}}), stone);
    show(addTurned("column", {{0.45, 0}, {0.25, 0.3}, {0.2, 1.2}, {0.32, 1.4}, {0.16, 1.4}, {0.16, 0.9}}),
         stone);
    show(addTurned("surface", {{2.85, 0.45}, {0.01, 0.45}}),
         newMaterial("pool", vector(0.08, 0.25, 0.35), 0.9f, 0.35f));
    show(addTurned("ground", {{14, 0}, {0.01, 0}}), newMaterial("grass", vector(0.25, 0.42, 0.16), 0));
}

// Each flock starts one frame after the one before, and again as soon as it has landed. The drops land at different
// depths below the surface, so that their speeds differ.
static void addWater(VN_ParticleStatus setup)
{
    const auto drop = [](double round, double up) { return onSphere(round, up, 0.045); };
    setup.Name = const_cast<char *>("water");
    setup.SourceModel = show(addTurned("pipe", {{0.12, 1.1}, {0.02, 1.1}}));
    setup.ParticleModel = show(newModel("drop", VN_MODELTYPE_MESH, meshOver(8, 6, /*round=*/true, drop), {}),
                               newMaterial("water", vector(0.6, 0.8, 0.95), 1));
    setup.Gravity = 14;
    setup.Number = 24;
    setup.Shapes = 10;
    setup.Start = 1;
    setup.Stop = 1 + flight;
    setup.Offset = 1;
    setup.SeedOffset = 5;
    for (int i = 1; i <= flight; ++i) {
        __VN_Model *flock = vn_particleCreateAnimation(&setup, i);
        fcurve *shapes = flock ? VN_edFindFcv(VN_edGetElemFromShape(flock, nullptr), VN_RELGR_PARAM,
                                              VN_ATTR_SHAPE_INTERPOLATION)
                               : nullptr;
        if (!shapes)
            throw std::runtime_error("the fountain has no water");
        shapes->preExtrap = shapes->postExtrap = VN_EXTRAP_CYCLE;
    }
}

static void addCoins(VN_ParticleStatus setup)
{
    setup.Name = const_cast<char *>("coins");
    setup.SourceModel = show(newModel("hand", VN_MODELTYPE_MESH, octahedron(0.3, 0.3), vector(-6, 1.5, 3)));
    setup.ParticleModel = show(newModel("coin", VN_MODELTYPE_MESH, octahedron(0.16, 0.04), {}),
                               newMaterial("gold", vector(0.95, 0.7, 0.15), 1));
    setup.CreateMotionPaths = 1;
    setup.JitterRotate = 1;
    setup.JitterRotateAmp = {0.5f, 0.5f, 0.5f};
    setup.Gravity = 8;
    setup.Number = 6;
    setup.Shapes = 9;
    setup.Start = 10;
    setup.Stop = 50;
    setup.Offset = 12;
    setup.SeedOffset = 1;
    for (int i = 1; i <= 3; ++i)
        if (!vn_particleCreateAnimation(&setup, i))
            throw std::runtime_error("nobody throws coins");
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(640, 480);
    addBasin();

    VN_ParticleStatus setup = vn_particleStatus;
    setup.DestModel = show(addTurned("landing", {{2.5, 0.3}, {1.2, -1.6}}));
    addWater(setup);
    addCoins(setup);

    addLight("sun", VN_LIGHT_INFINITE, vector(0.5, 1, 0.6), vector(0.9, 0.87, 0.8), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(-0.6, 0.5, 0.4), vector(0.3, 0.35, 0.45), /*shadow=*/false);
    aim(vector(0, 4.5, 13), vector(0, 2.1, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "fountain");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "fountain DATABASE\nMakes a database with a scene of a fountain.",
                      [](int database, const fs::path &) { makeScene(database); });
}
