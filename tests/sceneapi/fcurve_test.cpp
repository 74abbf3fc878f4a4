// F-curves of attributes, by handles

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// Checks that f-curves of a model, a camera, an effect and a shader can be made, found, evaluated
// and destroyed by handles. SetUp adds a model to the scene other, and cube is its handle, from
// which most tests create a curve and then pass the curve's handle to the functions under test.
// recordOf leads from such a handle to the record beneath, for adding keys directly. The tests for
// effects and shaders build their structures on the stack and hook them into the scene, so they
// must unhook or release them before they end.
class Curves : public Scenes
{
  protected:
    void SetUp() override
    {
        Scenes::SetUp();
        __VN_Model *model = VN_modelAllocate("cube");
        add(other, model);
        // The fields are scene, chapter, element and group, in this order. The group is -1 here;
        // the tests of effects and shaders use it to say which curve is meant.
        cube = {other.dictIndex, other.chapIds.id[VN_CHAP_MODELS], model->elem, -1, 0};
    }

    // Gives the curve's own record, so keys added to it are seen by later evaluations. It is null
    // if the handle can't be resolved, so check it before use.
    static fcurve *recordOf(const QLN_Elem &curve)
    {
        __VN_Elem *elem;
        fcurve *record = nullptr;
        EXPECT_EQ(0, fcurveQLN2VN(&curve, &elem, &record)) << said();
        return record;
    }

    QLN_Elem cube;
};

TEST_F(Curves, ExistOnceForAnAttribute)
{
    QLN_Elem result, made, again;
    // A missing curve is no error: the call succeeds and the element of the result is -1.
    EXPECT_EQ(0, QLN_fcurveGet(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &result));
    EXPECT_EQ(-1, result.elemid);

    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &made)) << said();
    EXPECT_EQ(0, QLN_fcurveGet(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &result));
    EXPECT_EQ(made.elemid, result.elemid);
    // The curve of Y must not be taken for one of its neighbour X.
    EXPECT_EQ(0, QLN_fcurveGet(&other, &cube, VN_FCV_MODEL_TRANSLATION_X, &result));
    EXPECT_EQ(-1, result.elemid);

    // Earlier messages would spoil the exact comparison below, which expects just those of the two
    // refused calls.
    said().clear();
    EXPECT_EQ(VN_ERR_ERROR, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &again));
    EXPECT_EQ(VN_ERR_FCURVE_EXISTS, QLN_fcurveCreate(&other, &cube, VN_FCV_CLUSTER_WEIGHTS, &again))
        << "of clusters, and it has none";
    EXPECT_EQ("4 QLN_fcurveCreate(): Fcurve already exists|87 QLN_fcurveCreate():: Fcurve already exists|",
              said());

    // Destroying resets the handle it is given to -1, so a copy is needed to try the old index
    // once more. It must be refused then.
    QLN_Elem copy = made;
    EXPECT_EQ(0, QLN_fcurveDestroy(&other, &made));
    EXPECT_EQ(std::tuple(-1, -1, -1, -1), std::tuple(made.ed, made.chapid, made.elemid, made.groupid));
    EXPECT_EQ(0, QLN_fcurveGet(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &result));
    EXPECT_EQ(-1, result.elemid);
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_fcurveDestroy(&other, &copy));
}

// Otherwise the curve would animate some element of another kind with the same index.
TEST_F(Curves, AreOfAttributesThatTheElementHas)
{
    constexpr int none = 9999;
    const VN_ElemDict &dict = *VN_elemDicts[other.dictIndex];
    // A refused curve must not leave an element behind in the animation chapter, so the number is
    // compared again after the loop.
    const int curves = dict.chapters[other.chapIds.id[VN_CHAP_ANIMATION]].nbElems;

    QLN_Elem made;
    for (int attribute : {int(VN_FCV_CAMERA_POSITION_X), int(VN_FCV_SHAPE_INTERPOLATION), none})
        EXPECT_EQ(VN_ERR_FCURVE_EXISTS, QLN_fcurveCreate(&other, &cube, attribute, &made)) << attribute;
    EXPECT_EQ(curves, dict.chapters[other.chapIds.id[VN_CHAP_ANIMATION]].nbElems);

    // The same camera attribute that the cube refused is accepted here, so the kind of element
    // decides.
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    EXPECT_EQ(0, QLN_fcurveCreate(&other, &camera, VN_FCV_CAMERA_POSITION_X, &made)) << said();
}

TEST_F(Curves, GiveValuesBetweenAndOutsideTheirKeys)
{
    QLN_Elem curve;
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_X, &curve));
    // This comes before the keys are made, because they copy the interpolation from the record.
    EXPECT_EQ(0, QLN_fcurveSetInterpolation(&other, &curve, VN_INTERP_LINEAR));
    fcurve *record = recordOf(curve);
    ASSERT_TRUE(record);
    // The keys are (1, 10) and (3, 30), a line that rises by 10 per unit of time.
    for (float time : {1.0f, 3.0f})
        VN_fcurveAddKey(record,
                        VN_fkeyCreate(time, 10 * time, /*slope=*/0, /*slopeFlags=*/0, record->interp));

    int count = 0;
    EXPECT_EQ(0, QLN_fcurveGetNbKeys(&other, &curve, &count));
    EXPECT_EQ(2, count);

    float value = 0;
    // Halfway between the keys: 10 + 20 / 2 = 20.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 2, &value));
    EXPECT_FLOAT_EQ(20, value);
    // Behind the last key its value 30 is held at first. With linear extrapolation the line goes
    // on for one more unit, to 40.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 4, &value));
    EXPECT_FLOAT_EQ(30, value);
    EXPECT_EQ(0, QLN_fcurveSetPostExtrapolation(&other, &curve, VN_EXTRAP_LINEAR));
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 4, &value));
    EXPECT_FLOAT_EQ(40, value);

    // The setting also reaches keys that exist already: at 2 the curve now keeps the value 10 of
    // the key at 1.
    EXPECT_EQ(0, QLN_fcurveSetInterpolation(&other, &curve, VN_INTERP_CONSTANT));
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 2, &value));
    EXPECT_FLOAT_EQ(10, value);
}

TEST_F(Curves, KeepTheirSettingsApart)
{
    QLN_Elem curve;
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_X, &curve));
    const struct {
        int (*set)(const QLN_Scene *, const QLN_Elem *, short);
        int (*get)(const QLN_Scene *, const QLN_Elem *, int *);
        short value;
    } settings[] = {{QLN_fcurveSetInterpolation, QLN_fcurveGetInterpolation, VN_INTERP_LINEAR},
                    {QLN_fcurveSetPreExtrapolation, QLN_fcurveGetPreExtrapolation, VN_EXTRAP_LINEAR},
                    {QLN_fcurveSetPostExtrapolation, QLN_fcurveGetPostExtrapolation, VN_EXTRAP_CYCLE}};
    // Reading starts only after everything is written, so a setter that touches the field of
    // another is noticed. The extrapolations before and behind the keys get different values for
    // the same reason.
    for (const auto &setting : settings)
        EXPECT_EQ(0, setting.set(&other, &curve, setting.value)) << said();
    for (const auto &setting : settings) {
        int value = -1;
        EXPECT_EQ(0, setting.get(&other, &curve, &value)) << said();
        EXPECT_EQ(setting.value, value);
    }
}

TEST_F(Curves, AreSwitchedByOthers)
{
    // Only the second component of the vector is animated.
    QLN_Elem curve, switching, result;
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &curve));
    EXPECT_EQ(0, QLN_fcurveGetActivation(&other, &curve, &result));
    EXPECT_EQ(-1, result.elemid);

    ASSERT_EQ(0, QLN_fcurveCreateActivation(&other, &curve, &switching)) << said();
    float value = 0;
    // A new switching curve is 1, so the switched curve stays on until someone adds other keys.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &switching, 12, &value));
    EXPECT_EQ(1, value);
    EXPECT_EQ(0, QLN_fcurveGetActivation(&other, &curve, &result));
    EXPECT_EQ(switching.elemid, result.elemid);
    // There can be only one switching curve. The refused call also resets the result, which still
    // held the handle of the first.
    EXPECT_EQ(VN_ERR_FCURVE_EXISTS, QLN_fcurveCreateActivation(&other, &curve, &result));
    EXPECT_EQ(-1, result.elemid);

    // The switched curve must forget the destroyed one and not keep a reference to it.
    EXPECT_EQ(0, QLN_fcurveDestroy(&other, &switching)) << said();
    EXPECT_EQ(0, QLN_fcurveGetActivation(&other, &curve, &result));
    EXPECT_EQ(-1, result.elemid);
}

TEST_F(Curves, CanBeOff)
{
    QLN_Elem curve;
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_X, &curve));
    // Starts at a value that is neither on nor off, so the 1 must come from the call.
    short active = -1;
    EXPECT_EQ(0, QLN_fcurveGetActive(&other, &curve, &active)) << said();
    EXPECT_EQ(1, active);
    EXPECT_EQ(0, QLN_fcurveSetActive(&other, &curve, 0)) << said();
    EXPECT_EQ(0, QLN_fcurveGetActive(&other, &curve, &active));
    EXPECT_EQ(0, active);
}

// The curves of an effect belong to its values. The handle names the effect's icon and the attribute.
TEST_F(Curves, OfEffectsAreReachedByTheirIcon)
{
    __VN_Elem *elem;
    __VN_Model *icon;
    ASSERT_EQ(0, qln_elemGetModel(&other, &cube, &elem, &icon));
    // This role makes the cube count as the icon of an effect.
    icon->role = VN_ALGO_CUS_ICON;

    constexpr int attribute = 3;
    custom_value_struct speed = {};
    // The handle holds only the number of the attribute. The name from the attribute table
    // connects that number with this value.
    speed.name = VN_ATD.attribs[attribute].name;
    speed.type = VN_CUSTOM_FLOAT;
    speed.fcv[0] = VN_fcurveAllocate(VN_FCV_CUSTOM_VALUE, nullptr);
    VN_fcurveAddKey(speed.fcv[0], VN_fkeyCreate(0, 12, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_CONSTANT));
    custom_effect_list_struct effect = {};
    effect.icon = icon;
    // The list begins with a head in the dialog, and the first real value comes after it.
    effect.dialog.values.next = &speed;
    QLN_Scene before;
    ASSERT_EQ(0, QLN_sceneGetCurrent(&before));
    // The list of effects is reached through the current scene, so other must be current while the
    // effect is put into it. Afterwards the former scene returns, and the calls below have to find
    // the effect from the handle.
    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    const TemporaryValue instance(VN_cusTools.sceneEffects->next, &effect);
    ASSERT_EQ(0, QLN_sceneSetCurrent(&before));

    QLN_Elem curve = {other.dictIndex, 200, cube.elemid, attribute, 0};
    float value = 0;
    // Time 1 is behind the only key, at 0, so its value 12 holds.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 1, &value)) << said();
    EXPECT_EQ(12, value);
    short active;
    // Such a curve can be evaluated, but switching it and destroying it by this handle are
    // refused, each with its own code.
    EXPECT_EQ(VN_ERR_NOT_SUPPORTED, QLN_fcurveGetActive(&other, &curve, &active));
    EXPECT_EQ(VN_ERR_CHAPTER, QLN_fcurveDestroy(&other, &curve));

    curve.groupid = attribute + 1;
    EXPECT_EQ(VN_ERR_INTERNAL, QLN_fcurveEval(&other, &curve, 1, &value)) << "no such value";
    // The cube becomes an ordinary model again, and the curve is released here because this test
    // allocated it.
    icon->role = VN_ALGO_NONE;
    VN_fcurveDispose(&speed.fcv[0]);
}

// A shader has four curves for each parameter. The handle contains their number.
TEST_F(Curves, OfShadersAreReachedByTheirPlace)
{
    const int shaders = other.chapIds.id[VN_CHAP_MATERIAL_SHADERS];
    custom_value_struct values[3] = {};
    // Three parameters in a chain. Only the third has a curve, in its second place.
    values[0].next = &values[1];
    values[1].next = &values[2];
    values[2].fcv[1] = VN_fcurveAllocate(0, nullptr);
    VN_fcurveAddKey(values[2].fcv[1],
                    VN_fkeyCreate(0, 0.5f, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_CONSTANT));
    __VN_UDF marble = {};
    marble.values = values;
    VN_ElemDict *dict = VN_elemDicts[other.dictIndex];
    VN_DbListNode *name = VN_dbScnGetListNode("marble", /*extra=*/nullptr, /*cutSuffix=*/0);
    const int index = VN_elemdictAddElem(dict, shaders, name, &marble);

    // Slot 9 is 4 * 2 + 1: two parameters with four curves each are skipped, then one curve of the
    // third.
    const QLN_Elem green = {other.dictIndex, shaders + 180, index, 9, 0};
    float value = 0;
    EXPECT_EQ(0, QLN_fcurveEval(&other, &green, 1, &value)) << said();
    EXPECT_EQ(0.5f, value);
    short active;
    EXPECT_EQ(VN_ERR_NOT_SUPPORTED, QLN_fcurveGetActive(&other, &green, &active));

    // 8 is the empty first curve of the third parameter, 12 would belong to a fourth parameter,
    // and -1 lies before the first.
    for (int slot : {8, 12, -1}) { // a missing curve and missing parameters
        const QLN_Elem wrong = {green.ed, green.chapid, green.elemid, slot, 0};
        EXPECT_EQ(VN_ERR_ELEMENT, QLN_fcurveEval(&other, &wrong, 1, &value)) << slot;
    }

    // When curves are verified, the shader of the handle must be checked, too.
    qln_verifyFlagSet(QLN_VERIFY_FCURVES);
    // The slot is the valid one and only the shader's index is too high, so the error must come
    // from checking the shader.
    const QLN_Elem gone = {green.ed, green.chapid, index + 1, 9, 0};
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_fcurveEval(&other, &gone, 1, &value));
    // Two copies, since destroying resets the one it gets. The second still names the slot, which
    // is empty by then.
    QLN_Elem handle = green, second = green;
    EXPECT_EQ(0, QLN_fcurveDestroy(&other, &handle)) << said();
    qln_verifyFlagClear(QLN_VERIFY_FCURVES);
    // The parameter must let go of the curve, or the shader would keep a pointer to a destroyed
    // one.
    EXPECT_EQ(nullptr, values[2].fcv[1]);
    EXPECT_EQ(std::tuple(-1, -1, -1, -1),
              std::tuple(handle.ed, handle.chapid, handle.elemid, handle.groupid));
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_fcurveDestroy(&other, &second));

    // The element stays in the dictionary, but marble and its values end with this test, so the
    // pointer to them has to go.
    VN_elemdictGetElem(dict, shaders, index)->data = nullptr;
}

// If a component fails, the curves before it are kept.
TEST_F(Curves, OfAVectorAreMadeInOrder)
{
    // -7 is neither a valid index nor the -1 of a reset handle, so it shows whether a handle was
    // written at all.
    QLN_Elem x = {-7, -7, -7, -7, 0}, y = x, z = x;
    // Y has its curve already, so the second of the three components will fail.
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &cube, VN_FCV_MODEL_TRANSLATION_Y, &y));
    // Accepts every element, so the failure can only come from making the curves.
    const auto anyElement = [](const QLN_Scene *, const QLN_Elem *) { return 0; };
    EXPECT_EQ(VN_ERR_ERROR,
              qln_attributesFcurves({"QLN_modelFcurveCreateTranslation(): ", anyElement, &other, &cube},
                                    QLN_fcurveCreate,
                                    {{VN_FCV_MODEL_TRANSLATION_X, &x, "x:"},
                                     {VN_FCV_MODEL_TRANSLATION_Y, &y, "y:"},
                                     {VN_FCV_MODEL_TRANSLATION_Z, &z, "z:"}}));
    // X was made before the failure and stays. Z was never tried, so its handle still has the
    // mark.
    EXPECT_GE(x.elemid, 0);
    EXPECT_EQ(-7, z.elemid);
    // The failure must not leave other as the current scene.
    EXPECT_TRUE(isCurrent(own));
}

} // namespace
