// Makes a scene of soft things: rings spread over a pond, a flag waves, a wave runs through a string of beads, and a
// ball of jelly with a cherry on top hops along.
//
//     ripples DATABASE
//
// If the scene exists, a new version is saved.

#include <string.h>

#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/wave.h"
#include "core/model/model_types.h"
#include "core/qstretch/quick_stretch.h"
#include "samples/scene_maker.h"

constexpr int frames = 96;

// ---- Waves. Their profile is a spline, as drawn by users

static void drawProfile(wave_list_struct *wave, double length, double height, int humps)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = VN_SPLINETYPE_CARDINAL;
    spline->tension = 0.5f;
    // A hump is one full swing, up and down, drawn with four steps.
    const int last = 4 * humps;
    // Runs one key beyond each end, because a cardinal spline needs a neighbour on both sides of
    // each piece. One hump gives 7 keys, i = -1 to 5, with heights of -1, 0, 1, 0, -1, 0 and 1
    // times the height.
    for (int i = -1; i <= last + 1; ++i) {
        const VN_Vector point = vector(length * i / last, height * sin(M_PI * i / 2), 0);
        // Keys are numbered from 0, hence i + 1.
        VN_splineAddPoint(spline, i + 1, &point);
    }
    VN_splineUpdateMatrix(spline);

    // The amplitude is created from a model, so the spline is wrapped in one that is never shown
    // and is disposed of once the amplitude exists.
    __VN_Model *drawing = newModel("profile", VN_MODELTYPE_SPLINE, spline, {});
    if (!vn_waveAmpCreate(&wave->amplitude, drawing))
        throw std::runtime_error("a profile doesn't run on");
    VN_modelDispose(&drawing, VN_WITHOUT_BROTHERS);
}

struct Placement {
    VN_Vector scaling, angles, position; // angles in degrees
};

static wave_list_struct *addWave(const char *name, VN_WaveType type, const Placement &at)
{
    wave_list_struct *wave = vn_waveAllocate();
    // The function takes the address of a writable string, so it gets a copy of the constant name.
    // What the pointer holds afterwards is freed.
    char *wanted = strdup(name);
    VN_edElementChangeName(vn_elementOf(wave), chapters::waves, nullptr, &wanted);
    free(wanted);
    wave->type = type;
    wave->frame_start = -200; // early enough that the wave is everywhere at frame 1
    wave->frame_end = 200;
    vn_waveInitHorizProf(wave);
    vn_waveCreateIconMdl(wave);
    // Placement has degrees, while the state of a model takes radians: 90 becomes about 1.57.
    const VN_Vector angles = at.angles * float(M_PI / 180);
    // The icon carries the place and direction of the wave, so it has to be created before this.
    VN_modelSetState(wave->icon, &at.scaling, &angles, &at.position);
    VN_graflistAddData(vn_currentGrafList(), wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    return wave;
}

// Call it after the wave's times are set.
static void startWave(wave_list_struct *wave, __VN_Model *model, bool branch)
{
    // These steps use the wave's settings, so callers set times, velocity and profile first. The
    // model is added last, when the wave is complete.
    VN_waveInitDecay(wave);
    VN_waveInitSpread(wave);
    vn_waveFitIcon(wave);
    VN_waveAddMdl(wave, model, branch, /*fromFile=*/0);
}

static void addPond()
{
    // A cell is 12 / 160 = 0.075 units wide. One ring of the profile is 1.2 long and so spans 16
    // cells, enough to look round.
    const auto water = [](double x, double y) { return vector(12 * x - 6, 0, 6 - 12 * y); };
    __VN_Model *pond =
        show(newModel("pond", VN_MODELTYPE_MESH, meshOver(160, 160, /*round=*/false, water), {}),
             newMaterial("water", vector(0.1, 0.3, 0.45), 0.9f, 0.25f));
    wave_list_struct *rings = addWave("rings", VN_WAVE_CIRCULAR, {{1, 1, 1}, {}, {-2, 0, 0.5f}});
    // Replaces the early start from addWave: the rings are to be seen spreading from their centre
    // from frame 1 on.
    rings->frame_start = 1;
    rings->frame_end = frames;
    rings->velocity = 2.5f;
    // The amplitude isn't set to repeat here, unlike for the flag and the beads, so the pond gets
    // just these two rings.
    drawProfile(rings, 2.4, 0.25, 2);
    startWave(rings, pond, /*branch=*/false);
}

static void addFlag()
{
    // The origin is the lower corner at the pole, so the cloth's edge at x = 2 meets the pole,
    // which reaches from 1.89 to 2.01.
    const auto cloth = [](double x, double y) { return vector(3 * x, 1.8 * y, 0); };
    __VN_Model *flag =
        show(newModel("flag", VN_MODELTYPE_MESH, meshOver(60, 36, /*round=*/false, cloth), vector(2, 3, -2)),
             newMaterial("cloth", vector(0.8, 0.2, 0.15), 0.2f));
    const auto pole = [](double round, double up) { return turned(round, 0.06, 5 * up); };
    show(newModel("pole", VN_MODELTYPE_MESH, meshOver(16, 1, /*round=*/true, pole), vector(1.95, 0, -2)),
         newMaterial("steel", vector(0.6, 0.6, 0.65), 0.8f));

    // Rotated so that the wave moves the cloth out of its plane.
    wave_list_struct *wind = addWave("wind", VN_WAVE_PLANAR, {{1, 1, 10}, {90, 0, 0}, {2, 3.9f, -2}});
    wind->velocity = 2;
    // The profile is 2 long and the cloth 3, so one swing wouldn't cover it. Repeating it keeps
    // the whole flag moving.
    wind->amplitude.extrapolation = VN_WAVEGRAPH_REPEATS;
    drawProfile(wind, 2, 0.22, 1);
    startWave(wind, flag, /*branch=*/false);
}

static void addBeads()
{
    __VN_Material *glass = newMaterial("pearl", vector(0.85, 0.8, 0.7), 0.9f);
    const auto bead = [](double round, double up) { return onSphere(round, up, 0.2); };
    __VN_Model *string =
        newModel("beads", VN_MODELTYPE_MESH, meshOver(24, 16, /*round=*/true, bead), vector(-5, 3.5, -2));
    // Eleven beads are children of the first, which makes twelve. Their positions are relative to
    // it, and steps of 0.45 leave 0.05 between beads of 0.4 across.
    for (int i = 1; i < 12; ++i)
        newModel(("bead" + std::to_string(i)).c_str(), VN_MODELTYPE_MESH,
                 meshOver(24, 16, /*round=*/true, bead), vector(0.45 * i, 0, 0), {}, string);
    show(string);
    // Starts with the first bead itself and then goes through its children, so that all share one
    // material.
    for (__VN_Model *each = string; each; each = VN_modelNextSon(string, each))
        VN_materialAssociate(each, glass);

    wave_list_struct *swing = addWave("swing", VN_WAVE_PLANAR, {{1, 1, 5}, {}, {-5, 3.5f, -2}});
    swing->velocity = 1.5f;
    swing->amplitude.extrapolation = VN_WAVEGRAPH_REPEATS;
    drawProfile(swing, 3, 0.5, 1);
    // The branch has to be included, or the wave would be given to the first bead alone.
    startWave(swing, string, /*branch=*/true);
}

// ---- Jelly

static VN_RelQSData *addQuickStretch(__VN_Model *model)
{
    VN_RelQSData *data = VN_QuickStretchCreateData(nullptr);
    const int index = vn_elementOf(model)->index;
    // The relation links the model to itself, hence the same index twice; the data hangs on the
    // relation.
    VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_QUICK_STRETCH, /*rule=*/1,
                                   /*position=*/0, data);
    return data;
}

static void addJelly()
{
    const auto ball = [](double round, double up) { return onSphere(round, up, 0.7); };
    const auto small = [](double round, double up) { return onSphere(round, up, 0.18); };
    // The cherry below is a child of the jelly and moves along with it. Its lowest point is at
    // 0.85 - 0.18 = 0.67, slightly inside the jelly's top at 0.7.
    __VN_Model *jelly = newModel("jelly", VN_MODELTYPE_MESH, meshOver(48, 32, /*round=*/true, ball), {});
    __VN_Model *cherry = newModel("cherry", VN_MODELTYPE_MESH, meshOver(24, 16, /*round=*/true, small),
                                  vector(0, 0.85, 0), {}, jelly);
    show(jelly, newMaterial("lime", vector(0.35, 0.7, 0.15), 0.8f));
    VN_materialAssociate(cherry, newMaterial("cherry", vector(0.7, 0.05, 0.1), 0.9f));

    constexpr int hop = 24;
    std::vector<Key> heights, distances;
    // Four hops of 24 frames fill the 96 frames. The additional key at 97 is the last landing, so
    // the motion also continues past the final frame.
    for (int frame = 1; frame <= frames + 1; ++frame) {
        const double fraction = double((frame - 1) % hop) / hop;
        // A parabola, as for a body in free fall: 0.9 at the landings and 0.9 + 10 * 0.25 = 3.4 at
        // the top, which is first reached at frame 13.
        heights.push_back({frame, float(0.9 + 10 * fraction * (1 - fraction))});
        distances.push_back({frame, float(-3.5 + 7.0 * (frame - 1) / frames)});
    }
    // With a key on every frame linear pieces suffice, and the sharp turn at each landing isn't
    // rounded off.
    animate(jelly, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, heights);
    animate(jelly, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, distances);
    animate(jelly, VN_FCV_MODEL_TRANSLATION_Z, VN_INTERP_LINEAR, {{1, 3.5f}});

    // Stretches the jelly in flight and flattens it where it lands. The cherry keeps its shape and stays on top.
    VN_RelQSData *data = addQuickStretch(jelly);
    // The entries are picked by the kind of motion and its effect. The factor for speed is
    // positive and the one for acceleration negative, so the two change the shape in opposite
    // ways.
    data->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)] = {1, 0, {}, 0.05f, 12};
    data->effect[vn_qsEffect(VN_QS_LINEAR_ACCEL, VN_QS_STRETCHING)] = {1, 0, {}, -0.003f, 150};
    // The cherry gets data of its own with every effect turned off.
    for (VN_QSEffect &effect : addQuickStretch(cherry)->effect)
        effect.mode = 0;
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);
    addPond();
    addFlag();
    addBeads();
    addJelly();

    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.6, 0.8), vector(0.35, 0.36, 0.4), /*shadow=*/false);
    addLight("sun", VN_LIGHT_INFINITE, vector(-0.6, 0.8, 0.5), vector(0.75, 0.7, 0.62), /*shadow=*/true);
    aim(vector(9, 6, 14), vector(0.3, 1.7, 0));
    VN_frameCurrent = 1;
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "ripples");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "ripples DATABASE\nMakes a database with a scene of waves and of jelly that hops.",
                      [](int database, const fs::path &) { makeScene(database); });
}
