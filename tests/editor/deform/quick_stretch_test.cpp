/*
 * Checks how meshes are bent, stretched or pressed by the motion of their models. Each model gets
 * a mesh of four points and a relation to itself that holds the settings of its effects. A test
 * switches effects on in these settings, animates the model or gives it curves or a control, goes
 * to a frame and compares the deformed points with positions worked out by hand. Points are one
 * unit from the centre and speeds are round numbers, so the expected values can be followed in the
 * head.
 */
#include "core/qstretch/quick_stretch.h"

#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/anim/plot.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/system/vector_operators.h"
#include "editor/anim/plot_commands.h"
#include "tests/anim/animated_scene.h"
#include "tests/anim/item_scene.h"

// Models that are deformed by their movement. All effects are off except those that a test switches on.
class QuickStretches : public ItemScene
{
  protected:
    // Adds a model with points on the axes, one unit from its centre.
    __VN_Model *addStretched(__VN_Model *father = nullptr)
    {
        __VN_Model *model = addModel("stretched", father);
        if (father)
            link(model, father);
        return stretched(model);
    }

    // Equips a model that exists already, so that models made elsewhere, as by shown(), can be
    // used too.
    __VN_Model *stretched(__VN_Model *model)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(4);
        mesh->nbVertices = 4;
        const VN_Vector corners[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}};
        for (int i = 0; i < 4; ++i)
            mesh->vertices[i].position = corners[i];
        mesh->polygons = VN_polygonAllocate(1);
        mesh->nbPolygons = 1;
        VN_polygonInitialize(mesh->polygons, 4, /*left=*/0, /*right=*/1, 3, 2);
        VN_meshUpdate(mesh);

        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        // The relation leads from the model to itself, so the same index stands at both ends.
        const int index = vn_elementOf(model)->index;
        VN_RelQSData *data = VN_QuickStretchCreateData(nullptr);
        for (VN_QSEffect &effect : data->effect)
            effect.mode = 0;
        relate(VN_CHAP_MODELS, index, VN_CHAP_MODELS, index, VN_REL_QUICK_STRETCH, 1, data);
        return model;
    }

    // Returns the settings in the relation itself, not a copy, so a change counts from the next
    // evaluation on.
    static VN_RelQSData *settings(__VN_Model *model)
    {
        VN_RelQSData *data;
        VN_QuickStretchGetElem(model, nullptr, &data);
        return data;
    }

    // Replaces the whole effect: mode, option, locked axes, sensitivity and a limit of 1000, far
    // above the deformations expected here. Other effects stay as they are, so a test has to set
    // the mode of those it no longer wants to 0.
    static VN_QSEffect *switchOn(__VN_Model *model, int motion, int kind, int option, float sensitivity)
    {
        VN_QSEffect *effect = &settings(model)->effect[vn_qsEffect(motion, kind)];
        *effect = {1, option, {0, 0, 0}, sensitivity, 1000};
        return effect;
    }

    // The point is in the model's own space, so the way that the model has travelled doesn't show.
    static VN_Vector corner(const __VN_Model *model, int i)
    {
        return static_cast<VN_Mesh *>(model->definition)->vertices[i].position;
    }
};

static void expectNear(VN_Vector wanted, VN_Vector actual, const std::string &what)
{
    EXPECT_NEAR(wanted.x, actual.x, 2e-3) << what;
    EXPECT_NEAR(wanted.y, actual.y, 2e-3) << what;
    EXPECT_NEAR(wanted.z, actual.z, 2e-3) << what;
}

// Speed times sensitivity gives the strength. Stretching by 3 * 1 makes a length of 1 + 3 = 4, and
// to keep the volume the sides shrink to 1 / sqrt(4) = 0.5. With -1/3 the sides widen to 2 and the
// length falls to 1 / (2 * 2) = 0.25. Bending takes the point aside back by 3 * 0.1 = 0.3, and
// with option 1 by 0.3 * 0.5773 = 0.173. The yielding point ends at 1.0245, a little outside.
TEST_F(QuickStretches, EffectsAnswerToTheMotion)
{
    // The model moves along X at 3 units per second.
    const struct {
        const char *what;
        int kind, option;
        float sensitivity;
        VN_Vector ahead, aside; // where (1, 0, 0) and (0, 1, 0) are moved
    } cases[] = {
        {"bent back", VN_QS_FLEXING, 0, 0.1f, {1, 0, 0}, {-0.3f, 1, 0}},
        {"bent back by the distance", VN_QS_FLEXING, 1, 0.1f, {1, 0, 0}, {-0.3f * 0.5773f, 1, 0}},
        {"longer, with its volume", VN_QS_STRETCHING, 0, 1, {4, 0, 0}, {0, 0.5f, 0}},
        {"only longer", VN_QS_STRETCHING, 1, 1, {4, 0, 0}, {0, 1, 0}},
        {"shorter, with its volume", VN_QS_STRETCHING, 0, -1.0f / 3, {0.25f, 0, 0}, {0, 2, 0}},
        {"only wider", VN_QS_STRETCHING, 1, -1.0f / 3, {1, 0, 0}, {0, 2, 0}},
        {"yielding aside", VN_QS_YIELDING, 1, 0.1f, {1, 0, 0}, {0, 1 - 0.3f * (1 - std::sqrt(1.17f)), 0}},
        {"without an answer", VN_QS_STRETCHING, 0, 0, {1, 0, 0}, {0, 1, 0}},
        {"by no known formula", VN_QS_STRETCHING, 2, 1, {1, 0, 0}, {0, 1, 0}},
    };

    __VN_Model *model = addStretched();
    animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100, 300}});
    for (const auto &each : cases) {
        // Each kind has an effect of its own, so the one of the case before would otherwise stay
        // on and mix in.
        for (VN_QSEffect &effect : settings(model)->effect)
            effect.mode = 0;
        switchOn(model, VN_QS_LINEAR_VELOCITY, each.kind, each.option, each.sensitivity);
        at(10), at(11);
        expectNear(each.ahead, corner(model, 0), std::string(each.what) + ", ahead");
        expectNear(each.aside, corner(model, 1), std::string(each.what) + ", aside");
        // Evaluating a frame twice must not deform the points that are already deformed.
        at(11); // the same frame again
        expectNear(each.aside, corner(model, 1), std::string(each.what) + ", once more");
    }

    // The strength of 3 is cut to the limit of 2, so the corner reaches 1 + 2 = 3 instead of 4.
    // The motion is along X alone, so a lock on X leaves no deformation.
    VN_QSEffect *effect = switchOn(model, VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING, 1, 1);
    effect->maxDeform = 2;
    at(12);
    expectNear({3, 0, 0}, corner(model, 0), "no faster than its limit");
    effect->constraint[0] = 1;
    at(13);
    expectNear({1, 0, 0}, corner(model, 0), "with X locked");
    effect->constraint[0] = 0;
    // With this setting just the tagged points follow: corner 3 stays at -1, where it would
    // otherwise go to -3. The flag is set both in the mesh in data[0] and in the one in
    // definition, which corner() reads.
    settings(model)->autoSwing = 1;
    static_cast<VN_Mesh *>(model->data[0])->vertices[0].flags |= VN_VERTEX_TAGGED;
    static_cast<VN_Mesh *>(model->definition)->vertices[0].flags |= VN_VERTEX_TAGGED;
    at(14);
    expectNear({3, 0, 0}, corner(model, 0), "tagged");
    expectNear({-1, 0, 0}, corner(model, 3), "not tagged");
}

TEST_F(QuickStretches, FramesAreTheSameAloneAndInTheirSequence)
{
    __VN_Model *model = addStretched();
    animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100, 300}});
    switchOn(model, VN_QS_LINEAR_VELOCITY, VN_QS_FLEXING, 0, 0.1f);
    const auto cornerAt = [&](int frame) {
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
        return corner(model, 1);
    };
    VN_Vector sequence[30];
    for (int frame = 0; frame < 30; ++frame)
        sequence[frame] = cornerAt(frame);
    // Jumping to frame 100 first takes the neighbouring frames away, so each frame has to find its
    // motion by itself, and the result must be exactly equal. Frames 0 and 1 are left to the loop
    // below, which also steps back by one frame.
    for (int frame = 2; frame < 30; ++frame) {
        cornerAt(100);
        EXPECT_EQ(0, length(sequence[frame] - cornerAt(frame))) << frame;
    }
    for (int frame = 0; frame < 5; ++frame) {
        cornerAt(100);
        const VN_Vector alone = cornerAt(frame);
        cornerAt(frame + 1);
        EXPECT_EQ(0, length(alone - cornerAt(frame))) << "a step back to " << frame;
    }
}

TEST_F(QuickStretches, AnswerToAChangedCurveInTheSameFrame)
{
    __VN_Model *model = addStretched();
    fcurve *curve = animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100, 300}});
    switchOn(model, VN_QS_LINEAR_VELOCITY, VN_QS_FLEXING, 0, 0.1f);
    at(10), at(11);
    expectNear({-0.3f, 1, 0}, corner(model, 1), "3 units a second");
    // The speed falls to 100 / 100 = 1 unit a second while the frame stays the same, so a motion
    // remembered for this frame must not be used again.
    curve->keys[1].value = 100;
    at(11);
    expectNear({-0.1f, 1, 0}, corner(model, 1), "1 unit a second");
}

TEST_F(QuickStretches, SpinsWindModelsUpAndPressThemFlat)
{
    __VN_Model *model = addStretched();
    animate(model, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {100, float(100 * 180 / M_PI)}}); // 1 radian per second
    // One radian per second widens the model across its axis to 1 + 1 = 2 and flattens it along
    // the axis to 1 / (2 * 2) = 0.25, which keeps the volume.
    switchOn(model, VN_QS_ANGULAR_VELOCITY, VN_QS_STRETCHING, 0, 1);
    at(10), at(11);
    expectNear({2, 0, 0}, corner(model, 0), "wider");
    expectNear({0, 0.25f, 0}, corner(model, 1), "flatter");

    // Stretching and flexing are separate effects, so the first has to go before the second is
    // seen alone.
    settings(model)->effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_STRETCHING)].mode = 0;
    switchOn(model, VN_QS_ANGULAR_VELOCITY, VN_QS_FLEXING, 0, 0.5f);
    at(12);
    // The point on X falls a quarter turn behind the spin about Y; a point on the axis stays where
    // it is.
    expectNear({0, 0, 1}, corner(model, 0), "a quarter back");
    expectNear({0, 1, 0}, corner(model, 1), "on the axis");
}

TEST_F(QuickStretches, CurvesAndControlsSpeakForTheMotion)
{
    __VN_Model *model = addStretched();
    switchOn(model, VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING, 1, 1);
    __VN_Model *control = addModel("vctrl");
    control->role = VN_ALGO_LIN_CONTROL;
    control->scal = {1, 2, 1};
    // The model has no curves yet, so the stretch along Y comes from the control alone.
    relate(model, control, VN_REL_QUICK_STRETCH);
    at(1);
    expectNear({0, 5, 0}, corner(model, 1), "a resting model, by its control");

    // With a size of 0 along Y the control adds nothing, which leaves the curves to give the
    // motion.
    control->scal.y = 0;
    // The speed of 2 is along Z, so corner 2 goes to 1 + 2 = 3 although the model itself doesn't
    // move.
    const float speeds[] = {0, 0, 2};
    for (int axis = 0; axis < 3; ++axis) {
        animate(model, VN_FCV_LINEAR_VELOCITY_X + axis, {{0, speeds[axis]}});
        animate(model, VN_FCV_LINEAR_ACCEL_X + axis, {{0, 0}});
    }
    // The check fails for want of rotation curves, yet the linear ones must still be used.
    EXPECT_EQ(0, vn_fcurveKinStateCheckAll(model)); // there are no curves for its rotation
    at(2);
    expectNear({0, 0, 3}, corner(model, 2), "by the curves");

    // The curve counts 0.005 per unit. With a sensitivity of 0 the model must stay unchanged, whatever the limit.
    const int k = vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING);
    // At frame 0 the curve gives 100 * 0.005 = 0.5, and times the speed of 2 this stretches by 1,
    // so the corner is at 2. At frame 100 it gives 0. The limit of 1000 plays no part in either.
    animate(model, VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k, {{0, 100}, {100.0f / VN_frameRate, 0}});
    animate(model, VN_FCV_QUICK_STRETCH_DEFORM1 + k, {{0, 1000}});
    at(0);
    expectNear({0, 0, 2}, corner(model, 2), "half as strong");
    at(100);
    expectNear({0, 0, 1}, corner(model, 2), "without an answer");
}

TEST_F(QuickStretches, PlottedMotionsAreThoseThatWereMeasured)
{
    __VN_Model *model = stretched(shown("ball"));
    animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {0.5f, 3}, {1, 0}});
    animate(model, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {0.5f, 0}, {0.7f, 20}, {1, 90}});
    // Each motion in turn is the only one that shows
    const struct {
        int motion, kind;
        float sensitivity;
    } effects[] = {{VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING, 0.1f},
                   {VN_QS_LINEAR_ACCEL, VN_QS_FLEXING, 0.001f},
                   {VN_QS_ANGULAR_VELOCITY, VN_QS_FLEXING, 0.1f},
                   {VN_QS_ANGULAR_ACCEL, VN_QS_FLEXING, 0.01f}};
    const int frames[] = {12, 16, 19, 25};
    // Switches one effect on at a time and returns 4 * 4 = 16 corners, ordered by motion and then
    // by frame: index 6 is motion 1 at frame 19.
    const auto cornersAtFrames = [&] {
        std::vector<VN_Vector> corners;
        for (const auto &[motion, kind, sensitivity] : effects) {
            for (VN_QSEffect &effect : settings(model)->effect)
                effect.mode = 0;
            switchOn(model, motion, kind, 0, sensitivity);
            for (const int frame : frames)
                at(frame), corners.push_back(corner(model, 1));
        }
        return corners;
    };
    // Taken while the motions still have to be measured from the position and rotation curves.
    // Plotting adds velocity and acceleration curves, which the check confirms, and the second run
    // must give the same corners from those. All the frames lie in the plotted range of 10 to 28.
    const std::vector<VN_Vector> measured = cornersAtFrames();
    selectOnly(nodeOf(model));
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_VELOCITY, 10, 28));
    EXPECT_EQ(1, vn_fcurveKinStateCheckAll(model));
    const std::vector<VN_Vector> plotted = cornersAtFrames();
    for (size_t i = 0; i < measured.size(); ++i)
        expectNear(measured[i], plotted[i],
                   "motion " + std::to_string(i / 4) + ", frame " + std::to_string(frames[i % 4]));
}

// The father moves at 2 units a second, so its points go to 1 + 2 = 3 times their distance. The
// centre of the son goes from 1 to 3 and takes the whole son along by 2: its corner at 1 is then
// at 3 in its own space, and its shape is kept.
TEST_F(QuickStretches, SonsAreCarriedByTheirFather)
{
    __VN_Model *father = addStretched(), *son = addStretched(father);
    son->trans = {1, 0, 0};
    animate(father, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100, 200}});
    switchOn(father, VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING, 1, 1);
    at(10), at(11);
    expectNear({3, 0, 0}, corner(father, 0), "father");
    expectNear({3, 0, 0}, corner(son, 0), "son, from 2 to 4 in its father");
    expectNear({2, 1, 0}, corner(son, 1), "son, which keeps its shape");

    // The speed is constant, so the time between two frames must give the same place, although the
    // father is not updated by this call.
    VN_modelUpdate(son, 20.5f / VN_frameRate, nullptr); // alone, as for motion blur
    expectNear({3, 0, 0}, corner(son, 0), "son, by itself");

    // Now each point of the son is stretched as if it belonged to the father: the corner at 2 in
    // the father goes to 2 * 3 = 6, which is 5 from the centre of the son at 1.
    settings(son)->parentOver = 0;
    at(12);
    expectNear({5, 0, 0}, corner(son, 0), "as a part of its father: from 2 to 6");
}

TEST_F(QuickStretches, StandFromTheStartAsTheyDoInFiles)
{
    const VN_RelQSData *data = settings(addStretched());
    VN_RelQSData *copy = VN_QuickStretchCreateData(data);
    EXPECT_TRUE(*copy == *data);
    // One changed field is enough to make the settings differ, so the comparison above is not true
    // for just any pair.
    copy->windSensitive = 1;
    EXPECT_FALSE(*copy == *data);
    ::free(copy);

    __VN_Model *other = addModel("other");
    // The pointer starts at a real object, so the test notices if the call leaves it untouched
    // instead of setting it to null for a model without the relation.
    VN_RelQSData sentinel, *none = &sentinel;
    EXPECT_EQ(0, VN_quickStretchActive(other));
    EXPECT_EQ(nullptr, VN_QuickStretchGetElem(other, nullptr, &none));
    EXPECT_EQ(nullptr, none);
}
