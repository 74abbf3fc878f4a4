// Makes a scene with both sample effects: a column that is twisted more and more, and a clock whose pendulum swings

#include "core/anim/custom_value.h"
#include "core/opensyst/custom_effect.h"
#include "samples/scene_maker.h"
#include "sceneapi/element.h"

static const int frames = 48;

// The model is passed by its index, so it must already belong to the scene; both callers show it
// first. A result without an instance counts as a failure too.
static custom_effect_list_struct *apply(const char *effect, __VN_Model *model)
{
    const QLN_Elem picked = {VN_procData->dictIndex, chapters::models, vn_edModelIndex(model), -1, 0};
    custom_effect_list_struct *instance;
    if (vn_cusApply("Model", effect, &picked, /*count=*/1, &instance) <= 0 || !instance)
        throw std::runtime_error(std::string("the effect ") + effect + " can't be applied");
    return instance;
}

static custom_value_struct *valueOf(custom_effect_list_struct *effect, const char *name)
{
    // The first entry is only the head of the list, so the search starts after it.
    for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
        if (vn_textsEqual(value->name, name))
            return value;
    throw std::runtime_error(std::string(effect->name) + " has no value " + name);
}

static void addColumn()
{
    // All sides are 0.8 from the axis. Of the 48 steps around, every sixth is at a multiple of 45
    // degrees, so the corners get points of their own: there the distance is 0.8 / 0.707 = 1.13.
    // Other numbers of steps should be multiples of 8, or the corners are cut off.
    const auto square = [](double round, double up) {
        const double angle = -2 * M_PI * round, side = 0.8 / std::max(fabs(cos(angle)), fabs(sin(angle)));
        return vector(side * cos(angle), 6 * up, side * sin(angle));
    };
    __VN_Model *column = show(
        newModel("column", VN_MODELTYPE_MESH, meshOver(48, 60, /*round=*/true, square), vector(-2.5, 0, 0)),
        newMaterial("marble", vector(0.85, 0.8, 0.7), 0.4f));
    // The angle changes over time, so keys are added to the value's curve; the pendulum's swing
    // below is a plain number.
    fcurve *angle = valueOf(apply("twist", column), "angle")->fcv[0];
    for (const Key &key : {Key{1, 0}, Key{frames, 75}})
        VN_fcurveAddKey(
            angle, VN_fkeyFrameCreate(key.frame, key.value, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
}

static void addPendulum()
{
    Faces faces;
    addBox(faces, vector(0, -1.8, 0), vector(0.06, 1.8, 0.06));
    // The weight is centred 3.8 below the model's origin, which is 5.5 up, so it hangs at a height
    // of 1.7.
    addBox(faces, vector(0, -3.8, 0), vector(0.5, 0.4, 0.2));
    __VN_Model *bob = show(newModel("bob", VN_MODELTYPE_MESH, meshOfFaces(faces), vector(2.5, 5.5, 0)),
                           newMaterial("brass", vector(0.9, 0.65, 0.2), 0.8f));
    valueOf(apply("pendulum", bob), "swing")->fvalue = 35;
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);
    addRoom();
    addColumn();
    addPendulum();
    addLight("sky", VN_LIGHT_INFINITE, vector(0.2, 0.7, 0.7), vector(0.35, 0.37, 0.42), /*shadow=*/false);
    addLight("sun", VN_LIGHT_INFINITE, vector(-0.35, 0.75, 0.6), vector(0.75, 0.7, 0.6), /*shadow=*/true);
    aim(vector(0, 4.5, 17), vector(0, 3, 0));
    // Values of the effects were changed after these were applied, so the scene is updated before
    // it is saved.
    VN_sceneFrameUpdate(VN_frameCurrent);
    save(database, scene, "custom_effects");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "custom_effects DATABASE\nMakes a database with a scene of custom effects.",
                      [](int database, const fs::path &) { makeScene(database); });
}
