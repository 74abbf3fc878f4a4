// Resetting an element's animation removes its curves, and whatever only these curves kept alive.

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/kinematics/constraint.h"
#include "tests/anim/animated_scene.h"

// These tests build small scenes, take curves, expressions or constraints away from one element,
// and check which relations are left on it and on its neighbours. The two helpers look at the
// relations that lead from a model into the animation chapter: one counts them, the other searches
// for one kind. Before a test calls VN_elemdictResetElemAnim it sets the global table of curve
// types, because the reset takes only the types that are switched on there. The neighbours matter
// as much as the element itself, since a curve can be shared and numbers repeat between chapters.
class ElementReset : public AnimatedScene
{
  protected:
    // Counts relations rather than curves, so a curve that two elements share counts once for each
    // of them. The id is -1 because the curves of all parameters are wanted, not those of one
    // relation.
    int countCurves(__VN_Model *model)
    {
        return VN_elemdictRelationsCount(dict, vn_elementOf(model), VN_FORWARD, VN_RELGR_TRANSFO,
                                         VN_RELGR_PARAM, /*id=*/-1, chapter(VN_CHAP_ANIMATION));
    }

    // Curves hang on an element by relation, so the curve type is first turned into its relation.
    // Ask only for types whose relation is in the transformation group.
    bool has(__VN_Model *model, int type)
    {
        return VN_edFindFcv(vn_elementOf(model), VN_RELGR_TRANSFO, relationOf(type)) != nullptr;
    }
};

TEST_F(ElementReset, TakesTheTypesThatAreSwitchedOn)
{
    __VN_Model *ball = addModel("ball"), *box = addModel("box");
    for (__VN_Model *model : {ball, box})
        for (const int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_ROTATION_Y})
            animate(model, type);

    // The table is global, so it is emptied before the one type is switched on. Ball has two
    // curves, but only the translation is switched on, and the reset must therefore report 1 and
    // leave the rotation.
    VN_fcvTableSet(VN_NO_TYPES);
    VN_attdictSetFcurveFlag(&VN_ATD, VN_FCV_MODEL_TRANSLATION_X, /*flag=*/1);
    EXPECT_EQ(
        1, VN_elemdictResetElemAnim(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), 0, VN_DETACH_CURVES));
    EXPECT_FALSE(has(ball, VN_FCV_MODEL_TRANSLATION_X));
    EXPECT_TRUE(has(ball, VN_FCV_MODEL_ROTATION_Y));
    EXPECT_TRUE(has(box, VN_FCV_MODEL_TRANSLATION_X));

    // The rotation is still switched off in the table and goes nevertheless: this call doesn't
    // depend on the switches. Box has the same two curves and shows that only the given element is
    // touched.
    VN_edRemoveElemAnim(dict, chapter(VN_CHAP_MODELS), vn_elementOf(ball), 0, /*remove=*/0);
    EXPECT_FALSE(has(ball, VN_FCV_MODEL_ROTATION_Y));
    EXPECT_TRUE(has(box, VN_FCV_MODEL_ROTATION_Y));
}

// An expression joins three elements: its own, the one that it drives and the one that it reads.
TEST_F(ElementReset, ExpressionsGoWithWhatTheyDriveOrRead)
{
    const int models = chapter(VN_CHAP_MODELS), expressions = chapter(VN_CHAP_EXPRESSIONS);
    // The same expression is built twice, and removed once from the driven side and once from the
    // side that it reads. Both ways must end with no link at either element.
    for (const bool drivenGoes : {true, false}) {
        SCOPED_TRACE(drivenGoes);
        __VN_Model *driven = addModel("driven"), *read = addModel("read");
        const int from = vn_elementOf(driven)->index, source = vn_elementOf(read)->index;
        add(VN_CHAP_EXPRESSIONS, "expr", nullptr);
        // The new expression is the last element of its chapter, so its index has to be taken
        // before anything else is added there. The serial number is drawn once, because the two
        // relations that follow belong to one expression and must carry the same number.
        const int serial = VN_elemdictGetRelSerialNumber(), own = dict->chapters[expressions].nbElems - 1;
        for (const auto &[to, index] : {std::pair{expressions, own}, {models, source}})
            ASSERT_EQ(1, VN_elemdictAddSerialRelation(dict, &VN_RD, models, to, VN_RELGR_TRANSFO,
                                                      VN_RELGR_TRANSFO, from, index, VN_REL_EXPRESSION_LINK,
                                                      serial, /*rule=*/1, /*position=*/0, nullptr,
                                                      /*active=*/1, /*checkFanout=*/0));
        // Makes sure that the link can be seen from the element that is read. Without this, the
        // checks after the removal would also pass if nothing had been linked.
        ASSERT_TRUE(VN_elemdictRelationCheck(dict, vn_elementOf(read), VN_BACKWARD, VN_REL_EXPRESSION_LINK,
                                             /*chapter=*/-1));

        if (drivenGoes)
            VN_edRemoveElemExpressions(dict, vn_elementOf(driven), models, from);
        else
            VN_edRemoveExpressionsFromArg(dict, vn_elementOf(read));
        EXPECT_FALSE(VN_elemdictRelationCheck(dict, vn_elementOf(driven), VN_FORWARD, VN_REL_EXPRESSION_LINK,
                                              /*chapter=*/-1));
        EXPECT_FALSE(VN_elemdictRelationCheck(dict, vn_elementOf(read), VN_BACKWARD, VN_REL_EXPRESSION_LINK,
                                              /*chapter=*/-1));
    }
}

TEST_F(ElementReset, ConstraintsGoWithEitherSide)
{
    __VN_Model *dog = addModel("dog"), *cat = addModel("cat"), *post = addModel("post");
    relate(dog, post, VN_REL_POSITION_CONSTRAINT);
    relate(dog, post, VN_REL_ORIENTATION_CONSTRAINT);
    relate(dog, post, VN_REL_TWO_POINT_CONSTRAINT);
    relate(cat, post, VN_REL_TWO_POINT_CONSTRAINT);
    // Gives a plain bool, so that the answers for two models can be compared with each other.
    const auto held = [&](__VN_Model *model, int id) {
        return VN_elemdictRelationCheck(dict, vn_elementOf(model), VN_FORWARD, id, chapter(VN_CHAP_MODELS)) !=
               0;
    };

    VN_constraintRelaxFromData(post, VN_GRAF_MODEL);
    // Both models had this constraint, so different answers mean that exactly one has lost it.
    // Which one goes first is left open.
    EXPECT_NE(held(dog, VN_REL_TWO_POINT_CONSTRAINT), held(cat, VN_REL_TWO_POINT_CONSTRAINT))
        << "it lets go of one at a time";
    EXPECT_TRUE(held(dog, VN_REL_POSITION_CONSTRAINT));

    // Called on the constrained side, it removes constraints of all three kinds at once. Dog's
    // two-point constraint may already be gone by now, and that must not matter.
    VN_itemRelaxConstraint(dog, VN_GRAF_MODEL);
    EXPECT_FALSE(held(dog, VN_REL_POSITION_CONSTRAINT) || held(dog, VN_REL_ORIENTATION_CONSTRAINT) ||
                 held(dog, VN_REL_TWO_POINT_CONSTRAINT));
}

// Otherwise the next curve that gets the number would switch the relation.
TEST_F(ElementReset, ARelationForgetsTheCurveThatSwitchedIt)
{
    __VN_Model *dog = addModel("dog"), *post = addModel("post");
    relate(dog, post, VN_REL_POSITION_CONSTRAINT);
    VN_ARelation *held =
        VN_elemdictGetRelation(dict, vn_elementOf(dog), VN_REL_POSITION_CONSTRAINT, /*chapter=*/-1, 0);
    // A key that makes the constraint inactive needs a curve to be stored in, and this is how the
    // relation gets one.
    vn_relationActiveRangeSetKey(held, vn_elementOf(dog), chapter(VN_CHAP_MODELS), 1, 2, /*active=*/0);
    fcurve *fcv = VN_edGetFcvFromRelation(held);
    ASSERT_TRUE(fcv);

    const int curves = chapter(VN_CHAP_ANIMATION);
    // The index is read from the relation before the call, so it doesn't matter when the relation
    // is told to forget it. The element is taken out of the chapter first, then the curve itself
    // is freed.
    VN_elemdictSetDeleteElem(dict, curves, VN_elemdictGetElem(dict, curves, held->fcvElem), held->fcvElem);
    VN_fcurveRemove(&fcv);
    // The relation must say -1 for "no curve", as 0 is the index of a real element.
    EXPECT_EQ(held->fcvElem, -1);
}

TEST_F(ElementReset, SharedCurvesStayWithTheOtherElement)
{
    __VN_Model *dog = addModel("dog"), *cat = addModel("cat");
    fcurve *fcv = animate(dog, VN_FCV_MODEL_ROTATION_Y, {{0, 5}});
    const int curve = vn_elementOf(fcv)->index;
    // Cat gets a relation of the same kind to dog's curve, which makes it a second owner. No curve
    // is copied.
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(VN_CHAP_MODELS), chapter(VN_CHAP_ANIMATION),
                                     vn_elementOf(cat)->index, curve, relationOf(fcv->type), /*rule=*/1, 2);

    VN_fcvTableSet(VN_ALL_TYPES);
    // One curve is reported although it isn't freed: dog has lost it, and that is what counts
    // here.
    EXPECT_EQ(1, VN_elemdictResetElemAnim(dict, vn_elementOf(dog), chapter(VN_CHAP_MODELS),
                                          vn_elementOf(dog)->index, VN_FREE_CURVES));
    // The same pointer must come back, not an equal copy. This has to be an assertion, since the
    // next line reads a key through it.
    ASSERT_EQ(fcv, VN_edFindFcv(vn_elementOf(cat), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION));
    EXPECT_EQ(5, fcv->keys[0].value);
}

// Elements of different chapters may have the same number.
TEST_F(ElementReset, ACurveStaysWithTheLightThatHasTheModelsNumber)
{
    __VN_Model *dog = addModel("dog");
    const int curve = vn_elementOf(animate(dog, VN_FCV_MODEL_ROTATION_Y, {{0, 5}}))->index;
    const int lamp = add(VN_CHAP_LIGHTS, "lamp", nullptr);
    // The test is worth something only if both numbers are equal. A search for other owners that
    // compared numbers without chapters would take the lamp for the dog and free the curve.
    ASSERT_EQ(lamp, vn_elementOf(dog)->index);
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(VN_CHAP_LIGHTS), chapter(VN_CHAP_ANIMATION), lamp,
                                     curve, relationOf(VN_FCV_LIGHT_START), /*rule=*/1, 2);
    ASSERT_TRUE(VN_elemdictRelationCheck(dict, elem(VN_CHAP_LIGHTS, lamp), VN_FORWARD,
                                         relationOf(VN_FCV_LIGHT_START), /*chapter=*/-1));
    VN_fcvTableSet(VN_ALL_TYPES);
    VN_elemdictResetElemAnim(dict, vn_elementOf(dog), chapter(VN_CHAP_MODELS), vn_elementOf(dog)->index,
                             VN_FREE_CURVES);
    // The dog must lose its relation even though the curve lives on for the lamp.
    EXPECT_EQ(0, countCurves(dog));
    EXPECT_TRUE(VN_elemdictRelationCheck(dict, elem(VN_CHAP_LIGHTS, lamp), VN_FORWARD,
                                         relationOf(VN_FCV_LIGHT_START), /*chapter=*/-1));
}

// A curve that is only in a named selection moves nothing, and can't be saved.
TEST_F(ElementReset, ANamedSelectionKeepsNoCurveAlive)
{
    __VN_Model *dog = addModel("dog");
    animate(dog, VN_FCV_MODEL_TRANSLATION_Y);
    const int curve = vn_elementOf(animate(dog, VN_FCV_MODEL_TRANSLATION_X))->index;
    const int selection = add(VN_CHAP_NSELECTIONS, "picked", nullptr);
    // Only one of the two curves is selected, so the reset meets a curve with a further relation
    // and one without.
    relate(VN_CHAP_NSELECTIONS, selection, VN_CHAP_ANIMATION, curve, VN_REL_SELECTION_MEMBER);

    VN_fcvTableSet(VN_ALL_TYPES);
    EXPECT_EQ(2, VN_elemdictResetElemAnim(dict, vn_elementOf(dog), chapter(VN_CHAP_MODELS),
                                          vn_elementOf(dog)->index, VN_FREE_CURVES));
    EXPECT_EQ(0, countCurves(dog));
    // Each slot is looked up, because the number of slots need not shrink when elements are
    // removed.
    for (int i = 0; i < dict->chapters[chapter(VN_CHAP_ANIMATION)].nbElems; ++i)
        EXPECT_EQ(nullptr, elem(VN_CHAP_ANIMATION, i)) << "the curves, and their file";
    EXPECT_FALSE(VN_elemdictRelationCheck(dict, elem(VN_CHAP_NSELECTIONS, selection), VN_FORWARD,
                                          VN_REL_SELECTION_MEMBER, /*chapter=*/-1));
}
