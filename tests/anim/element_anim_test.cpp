/*
 * Checks operations that work on the curves of whole elements: stretching the scene in time,
 * snapping and offsetting keys, listing curves for the editor, finding the nearest key and marking
 * objects that have one. Many of them look at the table of curve types switched on, which menu
 * commands and chapters fill and isOn reads. The Operations fixture supplies keys by frame number
 * and nodes in the scene list, because some operations reach elements through their nodes. Tests
 * that change globals such as VN_scngl or the current frame put them back.
 */
#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"

#include <limits.h>

#include "core/database/attdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "tests/anim/animated_scene.h"

namespace
{

class Operations : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        VN_animationInfoInit();
    }

    // The value is 0 throughout, as these tests care about the time and the type of a key.
    void key(fcurve *fcv, int frame, int keyType = VN_KEY_FREE)
    {
        VN_Fcvkey *entered = vn_newFrameKey(frame, 0, VN_INTERP_LINEAR);
        entered->keyType = int16_t(keyType);
        VN_fcurveAddKeyAfter(fcv, entered);
    }

    __VN_GrafNode *addNode(void *data, VN_GrafType type, __VN_Elem *elem)
    {
        // Not by VN_graflistAddData, which would also make elements
        auto *node = static_cast<__VN_GrafNode *>(calloc(1, sizeof(__VN_GrafNode)));
        node->type = type;
        // The node goes to the front of the list, so the one added last is list->first; the
        // stretch test relies on that to select the camera.
        node->next = list->first;
        if (list->first)
            list->first->prev = node;
        list->first = node;
        VN_grafnodeSetData(list, node, data);
        elem->grafNode = node;
        return node;
    }

    static bool isOn(int type) { return VN_attdictGetFcurveFlag(&VN_ATD, type); }
};

// ---- the type table

TEST_F(Operations, TheTypeTableIsFilledByChapterAndByCommand)
{
    // Each case gives a menu command with its choice, and types that must be on or off after it.
    // Command 999 switches on none of the listed types.
    const struct {
        int command, choice;
        std::vector<int> on, off;
    } cases[] = {
        {701, 5, {VN_FCV_SHAPE_INTERPOLATION}, {VN_FCV_SHAPE_WEIGHTS, VN_FCV_MODEL_SCALING_X}},
        {731, 5, {VN_FCV_SHAPE_INTERPOLATION, VN_FCV_SHAPE_WEIGHTS}, {VN_FCV_MODEL_SCALING_X}},
        {779, 0, {VN_FCV_CAMERA_PATH}, {VN_FCV_CAMERA_POSITION_X}},
        {779, 1, {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_POSITION_Z}, {VN_FCV_CAMERA_PATH}},
        {821, 0, {VN_FCV_MODEL_ALGORITHM}, {VN_FCV_MODEL_ELASTICITY}},
        {822, 0, {VN_FCV_MODEL_ALGORITHM, VN_FCV_ROOT_ATTACHED}, {}},
        {840, 1, {}, {VN_FCV_QUICK_STRETCH_DEFORM1, VN_FCV_QUICK_STRETCH_SENSITIVITY12}},
        {999, 0, {}, {VN_FCV_MODEL_SCALING_X, VN_FCV_CAMERA_PATH}},
        {702, 1, {}, {VN_FCV_CAMERA_PATH, VN_FCV_CAMERA_ROLL, VN_FCV_CAMERA_POSITION_X}},
    };
    for (const auto &c : cases) {
        // Cleared for each case, so that a type found on comes from this command and not from the
        // one before.
        VN_fcvTableSet(VN_NO_TYPES);
        vn_setFcvTableFromMenu(c.command, c.choice);
        for (int type : c.on)
            EXPECT_TRUE(isOn(type)) << c.command << " " << type;
        for (int type : c.off)
            EXPECT_FALSE(isOn(type)) << c.command << " " << type;
    }

    // There is no clearing between these calls: filling the table from a chapter must itself
    // switch off what the former chapter left on.
    VN_setFcvTableEntriesFromChap(chapter(VN_CHAP_MODELS));
    EXPECT_TRUE(isOn(VN_FCV_MODEL_SCALING_X) && isOn(VN_FCV_MATERIAL_AMBIENT_RED) &&
                isOn(VN_FCV_METABALL_WEIGHT));
    EXPECT_FALSE(isOn(VN_FCV_CAMERA_ROLL) || isOn(VN_FCV_LIGHT_COLOUR_RED));
    VN_setFcvTableEntriesFromChap(chapter(VN_CHAP_LATTICES));
    EXPECT_TRUE(isOn(VN_FCV_NODE_LATTICE_KEYS) && !isOn(VN_FCV_MODEL_SCALING_X));
    VN_setFcvTableEntriesFromChap(chapter(VN_CHAP_PICTURES));
    EXPECT_FALSE(isOn(VN_FCV_NODE_LATTICE_KEYS));
}

// ---- the animation stretch

TEST_F(Operations, TheWholeSceneIsStretchedOnce)
{
    // The red curve can be reached four times, through two models with two slots each. It must
    // still move once: a second stretch would take the key at 15 on from 20 to 30.
    __VN_Material material = {};
    __VN_Material *slots[] = {&material, &material};
    add(VN_CHAP_MATERIALS, "red", &material);
    fcurve *colour = animate(VN_CHAP_MATERIALS, 0, VN_FCV_MATERIAL_AMBIENT_RED);

    std::vector<fcurve *> moved;
    for (const char *name : {"a", "b"}) {
        __VN_Model *model = addModel(name);
        addNode(model, VN_GRAF_MODEL, vn_elementOf(model));
        moved.push_back(animate(model, VN_FCV_MODEL_TRANSLATION_X));
        model->mtrl = slots; // both models share the material, and have it twice
        model->nbMtrl = 2;
    }
    VN_Camera camera = {};
    add(VN_CHAP_CAMERAS, "cam", &camera);
    // The scene's camera is taken from here, as its element has no node yet.
    VN_procData->camera = &camera;
    fcurve *roll = animate(VN_CHAP_CAMERAS, 0, VN_FCV_CAMERA_ROLL),
           *off = animate(VN_CHAP_CAMERAS, 0, VN_FCV_ACTIVATION_CURVE);
    add(VN_CHAP_SCENES, "scene", nullptr);
    fcurve *fade = animate(VN_CHAP_SCENES, 0, VN_FCV_FADE_START);

    moved.insert(moved.end(), {colour, roll, off});
    for (fcurve *fcv : moved) {
        for (int frame : {5, 15, 25})
            key(fcv, frame);
        // The locked key lies inside the stretched range, where a free one would move.
        key(fcv, 17, VN_KEY_LOCKED);
    }
    key(fade, 15);

    // Curves of elements without a node also move, here those of the camera and of the scene
    vn_sequenceOffsetAndScale(/*all=*/1, /*start=*/10, /*pivot=*/10, /*end=*/20, /*offset=*/0, /*scale=*/2);
    for (fcurve *fcv : moved)
        EXPECT_EQ(frames(fcv), (std::vector<int>{5, 17, 20, 35})) << fcv->type;
    EXPECT_EQ(frames(fade), (std::vector<int>{20}));

    // An offset moves all keys by a number of seconds, whatever the range.
    addNode(&camera, VN_GRAF_CAMERA, elem(VN_CHAP_CAMERAS, 0));
    // One second is 30 frames: 5, 20 and 35 become 35, 50 and 65. The locked 17 stays and is now
    // the first key.
    vn_sequenceOffsetAndScale(/*all=*/1, /*start=*/10, /*pivot=*/10, /*end=*/20, /*offset=*/1, /*scale=*/1);
    for (fcurve *fcv : moved)
        EXPECT_EQ(frames(fcv), (std::vector<int>{17, 35, 50, 65})) << fcv->type;
    EXPECT_EQ(frames(fade), (std::vector<int>{50}));

    // Only the selected element moves
    list->first->selected = VN_SELECTED_NODE;
    // The node of the camera was added last and is therefore the selected one. Its two curves move
    // by another 30 frames and the first model's curve stays.
    vn_sequenceOffsetAndScale(/*all=*/0, /*start=*/0, /*pivot=*/0, /*end=*/0, /*offset=*/1, /*scale=*/1);
    for (fcurve *fcv : {roll, off})
        EXPECT_EQ(frames(fcv), (std::vector<int>{17, 65, 80, 95}));
    EXPECT_EQ(frames(moved[0]), (std::vector<int>{17, 35, 50, 65}));

    // The slots, the material and the camera are locals of this test, so the models and
    // VN_procData must let go of them before it ends.
    for (__VN_Model *model : models) {
        model->mtrl = nullptr;
        model->nbMtrl = 0;
    }
    VN_procData->camera = nullptr;
}

TEST_F(Operations, OneElementIsWorkedOnByTheTypesSwitchedOn)
{
    __VN_Model *model = addModel("box");
    fcurve *x = animate(model, VN_FCV_MODEL_TRANSLATION_X), *y = animate(model, VN_FCV_MODEL_TRANSLATION_Y);
    // Frame 10.3 lies between two frames, so a snap to 10 shows.
    for (fcurve *fcv : {x, y})
        VN_fcurveAddKey(fcv, vn_newKey(10.3f / 30, 0, VN_INTERP_LINEAR));
    const auto run = [&](int oper, VN_FcurveOper function, float v1, float v2) {
        return VN_elemdictActiveFcvOper(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 0, oper, function,
                                        v1, v2);
    };

    // With no type switched on the operation finds no curve to work on and returns 0.
    VN_fcvTableSet(VN_NO_TYPES);
    EXPECT_EQ(run(VN_FCVOPER_KEYS_ON_FRAMES, nullptr, 0, 9), 0);
    // This command switches on the x translation but not the y, so only the key of x is snapped.
    vn_setFcvTableFromMenu(787, 1);
    EXPECT_EQ(run(VN_FCVOPER_KEYS_ON_FRAMES, nullptr, 0, 9), 1);
    EXPECT_FLOAT_EQ(x->keys[0].time, 10 / 30.0f);
    EXPECT_FLOAT_EQ(y->keys[0].time, 10.3f / 30);

    // The range is in seconds. The key is at 10 / 30 = 0.33, so it is found from 0 to 9 but not
    // from 1 to 9.
    EXPECT_EQ(run(VN_FCVOPER_HAS_STRUCTURE_KEY, nullptr, 0, 9), 0);
    x->keys[0].keyType = VN_KEY_STRUCTURE;
    EXPECT_EQ(run(VN_FCVOPER_HAS_STRUCTURE_KEY, nullptr, 0, 9), 1);
    EXPECT_EQ(run(VN_FCVOPER_HAS_STRUCTURE_KEY, nullptr, 1, 9), 0);

    VN_modelAFunction(VN_fcurveOffset, model, 1);
    EXPECT_FLOAT_EQ(y->keys[0].time, 1 + 10.3f / 30) << "a given function reaches all types of the chapter";
}

TEST_F(Operations, AnElementIsKeyedWhenSomethingOfItIs)
{
    __VN_Model *model = addModel("box");
    int cluster = 0;
    add(VN_CHAP_CLUSTERS, "boxc", &cluster);
    // Ties the cluster to the model, so that keys of the cluster count for the model too.
    VN_elemdictAddRelation(dict, &VN_RD, 0, 0, VN_REL_MODEL_CLUSTER);
    fcurve *own = animate(model, VN_FCV_MODEL_TRANSLATION_X),
           *weight = animate(VN_CHAP_CLUSTERS, 0, VN_FCV_CLUSTER_INTERPOLATION);
    const auto isKeyed = [&] {
        return vn_elemdictValidFcurve(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS));
    };

    // Both curves exist but are empty, and a curve without keys does not make its element keyed.
    EXPECT_EQ(isKeyed(), 0);
    EXPECT_FALSE(isOn(VN_FCV_MODEL_TRANSLATION_X) || isOn(VN_FCV_CLUSTER_INTERPOLATION));
    key(own, 1);
    EXPECT_EQ(isKeyed(), 1);
    EXPECT_TRUE(isOn(VN_FCV_MODEL_TRANSLATION_X));
    // Now both have a key. The answer stays 1, but the table holds the type of the cluster's curve
    // and no longer that of the model's own.
    key(weight, 1);
    EXPECT_EQ(isKeyed(), 1);
    EXPECT_TRUE(isOn(VN_FCV_CLUSTER_INTERPOLATION) && !isOn(VN_FCV_MODEL_TRANSLATION_X))
        << "the table tells where the keys are";
}

TEST_F(Operations, TheEditorGetsTheCurvesOfAModelAndItsParts)
{
    __VN_Model *model = addModel("box");
    // The shape is a separate element, and its curve must come along with those of the model
    // through the relation added next.
    add(VN_CHAP_SHAPES, "boxShp", model);
    VN_elemdictAddRelation(dict, &VN_RD, 0, 0, VN_REL_SHAPE_ANIMATION);
    for (int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Y})
        animate(model, type);
    animate(VN_CHAP_SHAPES, 0, VN_FCV_SHAPE_INTERPOLATION);

    VN_fcvTableSet(VN_ALL_TYPES);
    // The curves are listed in the scene list, so a new list stands in for it until the checks are
    // done; the former one must be put back.
    VN_GrafList *former = VN_scngl;
    VN_scngl = &VN_grafLists[size_t(VN_grafListAdd())];
    EXPECT_EQ(vn_elemdictSelectElemAnim(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 0), 3);
    std::string listed; // the curve added last comes first
    for (const __VN_GrafNode *node = VN_scngl->first; node; node = node->next)
        if (node->type == VN_GRAF_FCURVE) {
            const fcurve *fcv = vn_curveOf(node);
            const std::string name = fcv->name;
            listed += name.substr(0, name.find('.')) + " " + std::to_string(fcv->type) + " ";
        }
    // Read backwards, this is the order of adding: the shape's curve first, then the x translation
    // (139) and the y translation (140).
    EXPECT_EQ(listed, "box 140 box 139 boxShp 8 ");
    VN_graflistClear(VN_scngl);
    VN_scngl = former;
    VN_fcvTableSet(VN_NO_TYPES);
    EXPECT_EQ(vn_elemdictSelectElemAnim(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 0), 0);
}

// ---- keys around the current frame

TEST_F(Operations, TheNearestKeyIsAheadOrElseAtTheOtherEnd)
{
    // Seen from frame 50. Forward with wrap, {10, 60} gives 60, while {10, 20} has nothing ahead
    // and starts again at 10. A key ahead in one curve wins over a wrapped one in another,
    // whatever their order. Without wrap, {30} gives nothing going forward.
    const struct {
        int forward, wrap;
        std::vector<std::vector<int>> curves;
        int best; // in frames; INT_MAX: none
    } cases[] = {
        {1, 1, {{10, 60}}, 60},          {1, 1, {{10, 20}}, 10},           {1, 1, {{10, 20}, {10, 60}}, 60},
        {1, 1, {{10, 60}, {5, 20}}, 60}, {1, 1, {{20}, {10}}, 10},         {1, 1, {{120}}, INT_MAX},
        {0, 1, {{40, 90}}, 40},          {0, 1, {{70, 90}}, 90},           {0, 1, {{70, 90}, {40, 90}}, 40},
        {0, 1, {{40, 90}, {95}}, 40},    {1, 0, {{30, 80}, {70}, {}}, 70}, {1, 0, {{30}}, INT_MAX},
        {0, 0, {{30, 80}, {45}}, 45},
    };
    VN_frameCurrent = 50;
    for (const auto &c : cases) {
        __VN_Model *model = addModel("box");
        // Each curve takes the next type, so that the curves of one model differ in type.
        int type = VN_FCV_MODEL_TRANSLATION_X;
        for (const std::vector<int> &curve : c.curves) {
            fcurve *fcv = animate(model, type++);
            for (int frame : curve)
                key(fcv, frame);
            // At one frame from the current one it would be the nearest of all, so the search
            // shows at once if it does not skip it.
            key(fcv, c.forward ? 51 : 49, VN_KEY_RAW); // raw keys are never found
        }

        // Goes in as the farthest frame in the direction of the search, so that any key found is
        // nearer. When none is found it must come back unchanged.
        int best = c.forward ? INT_MAX : INT_MIN + 2;
        const int start = best;
        const int found = VN_edNextKeyElemAnim(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 0,
                                               c.forward, c.wrap, /*dope=*/0, &best);
        EXPECT_EQ(best, c.best == INT_MAX ? start : c.best);
        EXPECT_EQ(found, c.best != INT_MAX);
    }
    VN_frameCurrent = 1;
}

TEST_F(Operations, ObjectsWithAKeyNowAreMarked)
{
    // A key counts when its time rounds to frame 10: 10.49 and 9.51 do, 10.51 goes to 11. A locked
    // key counts like a free one, but a raw key does not, even exactly on the frame.
    const struct {
        float frame;
        int keyType, marked;
    } cases[] = {
        {10.49f, VN_KEY_FREE, 1}, {10.51f, VN_KEY_FREE, 0}, {9.51f, VN_KEY_LOCKED, 1}, {10, VN_KEY_RAW, 0}};
    std::vector<__VN_GrafNode *> nodes;
    for (const auto &c : cases) {
        __VN_Model *model = addModel("box");
        VN_Fcvkey *entered = vn_newKey(c.frame / 30, 0, VN_INTERP_LINEAR);
        entered->keyType = int16_t(c.keyType);
        VN_fcurveAddKey(animate(model, VN_FCV_MODEL_SCALING_X), entered);
        nodes.push_back(addNode(model, VN_GRAF_MODEL, vn_elementOf(model)));
    }

    VN_glbAnim.highlightKey = 1;
    VN_sceneKeySetColor(10 / 30.0f, /*all=*/1, /*dope=*/0);
    for (size_t i = 0; i < nodes.size(); ++i)
        EXPECT_EQ(nodes[i]->keyColour, cases[i].marked) << cases[i].frame;

    // With the highlight off a visit takes the mark away. Only the third node is selected and
    // visited, so the first keeps its mark from before.
    VN_glbAnim.highlightKey = 0;
    nodes[2]->selected = VN_SELECTED_NODE;
    VN_sceneKeySetColor(10 / 30.0f, /*all=*/0, /*dope=*/0);
    EXPECT_EQ(nodes[0]->keyColour, 1) << "not selected, not visited";
    EXPECT_EQ(nodes[2]->keyColour, 0);
}

} // namespace
