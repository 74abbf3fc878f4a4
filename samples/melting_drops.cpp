// Makes a scene of metaballs: drops melt off a hanging blob, fall and sink into a puddle. One ball, a pearl, belongs to
// the same system but doesn't blend with the others.
//
//     melting_drops DATABASE
//
// If the scene exists, a new version is saved.

#include "core/deform/metaball.h"
#include "samples/scene_maker.h"

constexpr int frames = 96;

static __VN_Model *addSystem(const char *name, float cell, float fineCell)
{
    VN_MetaSystem *system = VN_metaSystemAllocate();
    system->step = cell;
    system->fineStep = fineCell;
    return system->owner = newModel(name, VN_MODELTYPE_META_SYSTEM, system, {});
}

// radius: that of the surface if the ball is alone
static __VN_Model *addBall(const std::string &name, __VN_Model *system, VN_Vector position, float radius,
                           VN_Vector shape = {1, 1, 1})
{
    __VN_Model *model = VN_modelAllocate(name.c_str());
    VN_Metaball *ball = VN_metaballAllocate(model);
    VN_modelAddDefinition(model, VN_MODELTYPE_METABALL, ball);
    VN_modelCreateParentship(system, model);
    const VN_Vector scaling = shape * float(radius / ball->ratio), rotation = {};
    VN_modelSetState(model, &scaling, &rotation, &position);
    return model;
}

// The drop swells, hangs on a thread and falls.
static void letFall(__VN_Model *drop, int start, float top, float bottom)
{
    animate(drop, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_SPLINE,
            {{start, top}, {start + 20, top - 1.1f}, {start + 28, top - 2.6f}, {start + 36, bottom}});
}

// Puts the last ball of the system into a separate group that doesn't blend.
static void keepApart(__VN_Model *system)
{
    auto *record = static_cast<VN_MetaSystem *>(system->definition);
    metaGroup *clay, *pearl;
    VN_metaSystemAddGroup(record, "clay", &clay);
    VN_metaSystemAddGroup(record, "pearl", &pearl);
    for (__VN_Model *ball = system->son; ball; ball = ball->brother)
        vn_metaGroupAddBall(ball->brother ? clay : pearl, static_cast<VN_Metaball *>(ball->definition));
    vn_metaSystemSetBlending(record, clay, pearl, /*blend=*/false);
}

static void makeDrops(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(480, 360);
    aim({0, 4.5f, 15}, {0, 2.9f, 0});
    addLight("key", VN_LIGHT_POINT, {-7, 10, 9}, {0.95f, 0.92f, 0.85f}, /*shadow=*/true);
    addLight("fill", VN_LIGHT_POINT, {9, 5, 7}, {0.25f, 0.3f, 0.4f}, /*shadow=*/false);

    addRoom();

    __VN_Model *clay = addSystem("clay", 0.2f, 0.025f);
    addBall("blob", clay, {0, 5.9f, 0}, 0.9f, {2.2f, 0.8f, 1.4f});
    addBall("puddle", clay, {0, 0, 0}, 0.9f, {2.6f, 0.35f, 2.0f});
    const struct {
        float x, z, radius;
        int start;
    } drops[] = {
        {-1.1f, 0.2f, 0.42f, 1}, {0.9f, 0.4f, 0.5f, 14}, {-0.2f, -0.3f, 0.36f, 30}, {0.3f, 0.6f, 0.45f, 48}};
    constexpr float top = 5.4f;
    std::vector<__VN_Model *> models;
    for (const auto &drop : drops)
        models.push_back(
            addBall("drop" + std::to_string(models.size() + 1), clay, {drop.x, top, drop.z}, drop.radius));
    show(clay, newMaterial("clay", {0.85f, 0.25f, 0.15f}, 0.8f));
    for (size_t i = 0; i < models.size(); ++i)
        letFall(models[i], drops[i].start, top, i + 1 < models.size() ? 0.1f : 0.6f);
    keepApart(clay);

    save(database, scene, "melting_drops");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "melting_drops DATABASE",
                      [](int database, const fs::path &) { makeDrops(database); });
}
