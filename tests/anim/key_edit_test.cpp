// Keys that a change carries along, and keys of symmetric characters.

#include <math.h>

#include "core/anim/dopesheet.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/construction/curve_users.h"
#include "core/database/attdict.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "tests/anim/item_scene.h"
#include "tests/heard.h"

namespace
{
// Fixture for tests that change models or their relations and then compare whole curves as text.
// The relation switches and the dope mode are global, so TearDown puts them back; otherwise one
// test would decide what a later one can key.
class KeyEdit : public ItemScene
{
  protected:
    void TearDown() override
    {
        VN_reldictActiveSet(/*id=*/-1, /*on=*/1, /*dependent=*/0);
        VN_dopeMode = {.scaling = 0, .rotation = 1, .translation = 0, .constraints = 0, .symmetry = 0};
        ItemScene::TearDown();
    }

    // Returns the model's curve of this type, or null if there is none. The callback answers true
    // as soon as it has a match.
    fcurve *curve(__VN_Model *model, int type)
    {
        fcurve *result = nullptr;
        vn_anyCurve(dict, vn_elementOf(model), [&](fcurve *fcv) {
            if (fcv->type == type)
                result = fcv;
            return result != nullptr;
        });
        return result;
    }

    // The keys as "frame:value", with a * for those that were propagated
    std::string keys(__VN_Model *model, int type)
    {
        std::string text;
        // A missing curve gives the same empty text as one without keys, so a test that has to
        // tell them apart asks curve() for null.
        const fcurve *fcv = curve(model, type);
        for (int i = 0; fcv && i < fcv->nbKeys; ++i) {
            const VN_Fcvkey &key = fcv->keys[i];
            text += (i ? " " : "") + std::to_string(VN_fkeyFrame(&key)) + ":" +
                    std::to_string(int(lroundf(key.value))) + (key.keyType & VN_KEY_PROPAGATED ? "*" : "");
        }
        return text;
    }

    // Makes the models symmetric to the YZ plane, in half cycles of 10 frames from 0 to 40
    void walkWith(__VN_Model *right, __VN_Model *left)
    {
        // Partners are half a cycle apart: frame 12 is 2 frames into the second half cycle, so it
        // goes with 32 on the same side and with 2 and 22 on the other. Frames 42 and 45 lie
        // behind the walk and have no partner.
        VN_edModelSetSymmetry(right, left,
                              VN_symmetryCreateData(/*plane=*/2, /*hcLen=*/10, /*fStrt=*/0, /*fDurn=*/3,
                                                    nullptr, nullptr, nullptr));
    }
};
} // namespace

TEST_F(KeyEdit, GivesTheKeysOfTheFrameTheNewValues)
{
    __VN_Model *model = shown("model"), *other = shown("other");
    for (__VN_Model *each : {model, other}) {
        // The second key lies 0.012 s, about a third of a frame, behind frame 20. It still counts
        // as a key of that frame.
        animate(each, VN_FCV_MODEL_ROTATION_X, {{10 / 30.0f, 1}, {20 / 30.0f + 0.012f, 2}, {1, 3}});
        animate(each, VN_FCV_MODEL_SCALING_X, {{20 / 30.0f, 1}});
    }
    selectOnly(nodeOf(model));
    // The model holds its rotation in radians, its curve in degrees: a quarter turn arrives as 90.
    model->vrot.x = float(M_PI / 2);
    model->scal.x = 4;

    EXPECT_EQ(1, VN_sceneKeyEdit(VN_CNSMODE_ROTATION, 20, /*update=*/0));
    EXPECT_EQ("10:1 20:90 30:3", keys(model, VN_FCV_MODEL_ROTATION_X));
    EXPECT_EQ("20:1", keys(model, VN_FCV_MODEL_SCALING_X)) << "another transformation";
    EXPECT_EQ("10:1 20:2 30:3", keys(other, VN_FCV_MODEL_ROTATION_X)) << "not selected";
    EXPECT_EQ(0, VN_sceneKeyEdit(VN_CNSMODE_ROTATION, 21, /*update=*/0)) << "no key there";

    VN_reldictActiveSet(VN_ATTR_MODEL_SCALING, /*on=*/0, /*dependent=*/0);
    EXPECT_EQ(0, VN_sceneKeyEdit(VN_CNSMODE_SCALING, 20, /*update=*/0)) << "switched off";
}

TEST_F(KeyEdit, ReachesAllHalfCyclesOfAWalk)
{
    __VN_Model *right = shown("right"), *left = shown("left");
    walkWith(right, left);
    for (__VN_Model *each : {right, left})
        animate(each, VN_FCV_MODEL_TRANSLATION_X,
                {{2 / 30.0f, 1}, {12 / 30.0f, 1}, {22 / 30.0f, 1}, {32 / 30.0f, 1}, {42 / 30.0f, 1}});

    selectOnly(nodeOf(right));
    right->trans = {5, 0, 0};
    // Both models have keys at the five frames, so one edit at 12 reaches 12 and 32 on this side
    // with 5, and 2 and 22 of the partner with the mirrored -5. The keys at 42 stay.
    EXPECT_EQ(1, VN_sceneKeyEdit(VN_CNSMODE_TRANSLATION, 12, /*update=*/0));
    EXPECT_EQ("2:1 12:5 22:1 32:5 42:1", keys(right, VN_FCV_MODEL_TRANSLATION_X));
    EXPECT_EQ("2:-5 12:1 22:-5 32:1 42:1", keys(left, VN_FCV_MODEL_TRANSLATION_X));
}

TEST_F(KeyEdit, CharactersAreKeyedWithTheirPartners)
{
    __VN_Model *right = shown("right"), *left = shown("left");
    walkWith(right, left);
    VN_setRelDictFromDopeMode();
    // The key at 12 is the one asked for; those at 32 and on the partner at 2 and 22 follow from
    // it and carry the mark for propagated keys.
    VN_mdlCharDefineKey(right, 12, VN_SET_KEYS);
    EXPECT_EQ("12:0 32:0*", keys(right, VN_FCV_MODEL_ROTATION_X));
    EXPECT_EQ("2:0* 22:0*", keys(left, VN_FCV_MODEL_ROTATION_Z));
    EXPECT_EQ("", keys(right, VN_FCV_MODEL_SCALING_X)) << "only rotations are switched on";

    VN_mdlCharDefineKey(right, 45, VN_SET_KEYS);
    EXPECT_EQ("12:0 32:0* 45:0", keys(right, VN_FCV_MODEL_ROTATION_X)) << "behind the walk: alone";
    // Removal spreads the same way from the other side: frame 2 of the left model takes its 22
    // along, and 12 and 32 of the right one. The lone key at 45 stays.
    VN_mdlCharDefineKey(left, 2, VN_REMOVE_KEYS);
    EXPECT_EQ("45:0", keys(right, VN_FCV_MODEL_ROTATION_X));
    EXPECT_EQ(nullptr, curve(left, VN_FCV_MODEL_ROTATION_Z)) << "curves without keys go";

    std::string said;
    {
        const TemporaryValue heardHere(VN_standaloneRenderer, 1);
        const Heard heard([&](const vn_Message &message) { said += message.text; });
        VN_mdlCharDefineKey(right, 46, VN_SET_KEYS);
        EXPECT_EQ("", said);
        VN_reldictActiveSet(/*id=*/-1, /*on=*/0, /*dependent=*/0);
        VN_mdlCharDefineKey(right, 47, VN_SET_KEYS);
        EXPECT_EQ("No active relation. Nothing keyed.", said);
    }

    VN_setDopFcvTableFromDopeMode();
    int on = 0;
    // A dope mode with rotation alone flags three curve types, one for each axis.
    for (int type = 0; type < int(std::size(VN_dopeFcvTable)); ++type)
        on += VN_attdictGetFcurveFlag(&VN_ATD, type);
    EXPECT_EQ(3, on);
    EXPECT_EQ(1, VN_attdictGetFcurveFlag(&VN_ATD, VN_FCV_MODEL_ROTATION_Y));
}

TEST_F(KeyEdit, RelationsAreSwitchedOffForAWhile)
{
    __VN_Model *model = shown("model"), *target = shown("target");
    VN_ARelation *relation = relate(model, target, VN_REL_POSITION_CONSTRAINT);
    const int models = chapter(VN_CHAP_MODELS);
    const auto actsAt = [&](float time) {
        return VN_edIsItemConstrained(dict, model, models, VN_REL_POSITION_CONSTRAINT, /*atTime=*/1, time);
    };

    // A relation without an activation curve acts at any time, so switching it on for 2 to 4 s
    // needs no curve and fcvElem stays -1.
    vn_relationActiveRangeSetKey(relation, vn_elementOf(model), models, 2, 4, /*active=*/1);
    EXPECT_EQ(-1, relation->fcvElem) << "it acts already";
    vn_relationActiveRangeSetKey(relation, vn_elementOf(model), models, 2, 4, /*active=*/0);
    // The times lie just inside and just outside both ends of the gap, so a shifted edge would
    // show.
    EXPECT_TRUE(actsAt(-5) && actsAt(1.9f) && !actsAt(2.1f) && !actsAt(3.9f) && actsAt(4.1f));
    // Filling the gap leaves the relation active throughout, so the curve is no longer needed and
    // goes.
    vn_relationActiveRangeSetKey(relation, vn_elementOf(model), models, 2, 4, /*active=*/1);
    EXPECT_EQ(-1, relation->fcvElem);
    EXPECT_TRUE(actsAt(3));
    EXPECT_EQ(nullptr, curve(model, VN_FCV_ACTIVATION_CURVE));
}

// --- the mirror

TEST_F(KeyEdit, SymmetricModelsMirrorAcrossThePlaneOfTheirData)
{
    __VN_Model *body = shown("body"), *right = shown("right", body), *left = shown("left", body);
    const auto mirrored = [&](int transfo, int plane, bool byFather, int local) {
        VN_RelSymmData data = {};
        data.plane = plane;
        data.ref = byFather;
        VN_Vector result;
        vn_symmetryVector(right, left, transfo, &data, local, &result);
        return result;
    };
    left->trans = {3, 1, 2};
    left->vrot = {0.3f, 0.2f, 0.1f};
    // Assigning vrot leaves the matrix as it was, so mrot is rebuilt before the branch is updated.
    VN_matrixXyzRotation(&left->vrot, left->mrot);
    vn_modelUpdateBranch(nullptr, body);
    // Plane 2 is YZ: a position changes the sign of x. A rotation does the opposite, keeping the
    // part about the normal and reversing the other two, so (0.3, 0.2, 0.1) becomes (0.3, -0.2,
    // -0.1).
    EXPECT_LT(length(mirrored(VN_CNSMODE_TRANSLATION, 2, /*byFather=*/false, VN_MIRROR_GLOBAL) -
                     VN_Vector{-3, 1, 2}),
              1e-5f);
    EXPECT_LT(length(mirrored(VN_CNSMODE_ROTATION, 2, /*byFather=*/false, VN_MIRROR_GLOBAL) -
                     VN_Vector{0.3f, -0.2f, -0.1f}),
              1e-5f);
    EXPECT_LT(length(mirrored(VN_CNSMODE_ROTATION, 0, /*byFather=*/false, VN_MIRROR_LOCAL) -
                     VN_Vector{-0.3f, -0.2f, 0.1f}),
              1e-5f);

    // With the common father as reference, the models stay symmetric in its axes wherever it goes.
    body->vrot = {0.5f, 1, 0};
    body->trans = {10, 20, 30};
    VN_matrixXyzRotation(&body->vrot, body->mrot);
    vn_modelUpdateBranch(nullptr, body);
    EXPECT_LT(
        length(mirrored(VN_CNSMODE_TRANSLATION, 2, /*byFather=*/true, VN_MIRROR_LOCAL) - VN_Vector{-3, 1, 2}),
        1e-4f);
    EXPECT_LT(length(mirrored(VN_CNSMODE_ROTATION, 2, /*byFather=*/true, VN_MIRROR_LOCAL) -
                     VN_Vector{0.3f, -0.2f, -0.1f}),
              1e-4f);
}

TEST_F(KeyEdit, ASymmetricModelFollowsItsPartnerInEachFrame)
{
    __VN_Model *right = shown("right"), *left = shown("left");
    right->vrot = {0, float(M_PI / 2), 0}; // the mirrored rotation of the partner is added to this one
    VN_matrixXyzRotation(&right->vrot, right->mrot);
    vn_modelUpdateBranch(nullptr, right);
    VN_edModelSetSymmetry(right, left,
                          VN_symmetryCreateData(/*plane=*/2, /*hcLen=*/0, /*fStrt=*/0, /*fDurn=*/0,
                                                &right->vrot, &right->vrot, nullptr));

    // Frame 30 is 1 s, halfway between the keys: the partner is at x = 10 and turned by 100
    // degrees about Y.
    animate(left, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {2, 20}});
    animate(left, VN_FCV_MODEL_ROTATION_Y, {{0, 90}, {2, 110}});
    at(30);
    EXPECT_LT(length(right->gtrs - VN_Vector{-10, 0, 0}), 1e-4f);
    // Turned by a about Y, the Z axis becomes (sin a, 0, cos a). With the 90 degrees passed twice
    // above, a is 90 + 90 - 100 = 80.
    VN_Vector axis = {0, 0, 1}, turned;
    VN_vectorMultiplyMatrix(&axis, right->grot, &turned, 1);
    const float angle = float(M_PI * 80 / 180);
    EXPECT_LT(length(turned - VN_Vector{sinf(angle), 0, cosf(angle)}), 1e-4f);
}

TEST_F(KeyEdit, SymmetricLimbsAreMirroredInPairs)
{
    __VN_Model *right = shown("right"), *left = shown("left");
    __VN_Model *rightFoot = shown("right foot", right), *leftFoot = shown("left foot", left);
    walkWith(right, left);
    walkWith(rightFoot, leftFoot);
    for (__VN_Model *each : {right, left, leftFoot})
        animate(each, VN_FCV_MODEL_TRANSLATION_X, {{2 / 30.0f, 1}, {12 / 30.0f, 1}});

    selectOnly(nodeOf(right));
    right->trans = {5, 0, 0};
    rightFoot->trans = {7, 0, 0};
    // Lets the edit reach the feet below the selected model. The right foot has no curve itself,
    // yet its position 7 goes to the left foot's key at 12, mirrored to -7. TearDown doesn't reset
    // this switch, so the test does.
    VN_glbManip.hierarchyManip = 1;
    EXPECT_EQ(1, VN_sceneKeyEdit(VN_CNSMODE_TRANSLATION, 2, /*update=*/0));
    VN_glbManip.hierarchyManip = 0;
    EXPECT_EQ("2:1 12:-5", keys(left, VN_FCV_MODEL_TRANSLATION_X));
    EXPECT_EQ("2:1 12:-7", keys(leftFoot, VN_FCV_MODEL_TRANSLATION_X));
}

TEST_F(KeyEdit, ACurveKnowsWhetherItIsInUse)
{
    __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR), *model = shown("model");
    EXPECT_EQ(0, VN_splineIsPath(path));
    // Use is judged by the objects that point to the curve: first a model's path, then the
    // camera's interest path.
    model->path = path;
    EXPECT_EQ(1, VN_splineIsPath(path));
    EXPECT_EQ(0, VN_splineIsPath(model));
    model->path = nullptr;
    VN_procData->camera->interestPath = path;
    EXPECT_EQ(1, VN_splineIsPath(path));
    VN_procData->camera->interestPath = nullptr;
}
