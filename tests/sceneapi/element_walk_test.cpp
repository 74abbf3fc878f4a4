/*
 * Checks the functions that go from one handle to another: through a chapter, up and down a
 * hierarchy, by name and along animation curves. The fixture fills a scene that isn't current, so
 * the functions must find their way by the numbers in the handle alone. Most return the handle
 * that they have filled, or null when there is nothing further, which is what ends the loops.
 * Names are used for comparison because they show the order of a walk in one string.
 */
#include "sceneapi/element.h"

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/model/model.h"
#include "tests/sceneapi/scenes.h"

namespace
{

class Walk : public Scenes
{
  protected:
    // Makes a car with two wheels, and a ball, in the scene that isn't the current one.
    void SetUp() override
    {
        Scenes::SetUp();
        models = chapters::models;
        __VN_Model *car = VN_modelAllocate("car");
        for (const char *name : {"left", "right"})
            VN_modelCreateParentship(car, VN_modelAllocate(name));
        // Adding the car brings in its wheels as well, left before right and both before the ball.
        // The walk below expects this order.
        add(other, car);
        add(other, VN_modelAllocate("ball"));
    }

    QLN_Elem get(const char *name, int chapter = -1)
    {
        // The handle starts with -1 everywhere, so a search that fills in nothing can't look like
        // element 0.
        QLN_Elem el = {-1, -1, -1, -1, 0};
        EXPECT_NE(nullptr, QLN_elemGet(other.dictIndex, chapter < 0 ? models : chapter, name, &el)) << name;
        return el;
    }

    static std::string nameOf(const QLN_Elem *el)
    {
        // A dash stands for a null handle or a name that can't be found, so a failed step shows up
        // in the compared text.
        const char *name = el ? QLN_elemGetName(el) : nullptr;
        return name ? name : "-";
    }

    int models;
};

TEST_F(Walk, ThroughAChapterAndItsHierarchies)
{
    std::string allNames, rootNames;
    QLN_Elem el;
    // The same variable is both the position to go on from and the place for the result, so the
    // function has to read it before it writes.
    for (QLN_Elem *handle = QLN_elemGetFirstInChap(other.dictIndex, models, /*rootsOnly=*/0, &el); handle;
         handle = QLN_elemGetNextInChap(handle, /*rootsOnly=*/0, &el))
        allNames += nameOf(handle) + " ";
    for (QLN_Elem *handle = QLN_elemGetFirstInChap(other.dictIndex, models, /*rootsOnly=*/1, &el); handle;
         handle = QLN_elemGetNextInChap(handle, /*rootsOnly=*/1, &el))
        rootNames += nameOf(handle) + " ";
    EXPECT_EQ("car.1-0 left.1-0 right.1-0 ball.1-0 ", allNames);
    EXPECT_EQ("car.1-0 ball.1-0 ", rootNames);

    const QLN_Elem car = get("car"), left = get("left"), right = get("right");
    EXPECT_EQ("car.1-0", nameOf(QLN_elemGetRoot(&right, &el)));
    EXPECT_EQ("car.1-0", nameOf(QLN_elemGetParent(&right, &el)));
    EXPECT_EQ("left.1-0", nameOf(QLN_elemGetChild(&car, &el)));
    EXPECT_EQ("right.1-0", nameOf(QLN_elemGetSibling(&left, &el)));
    // A root has no father. This gives null without a message, as it is no error.
    EXPECT_EQ(nullptr, QLN_elemGetParent(&car, &el));
    EXPECT_EQ("", said());
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(Walk, SeveralVersionsAreToldApartByTheFullName)
{
    VN_ElemDict *dict = VN_elemDicts[other.dictIndex];
    // The chapter is empty before, so the three get the numbers 0, 1 and 2.
    for (const char *name : {"lib-red.1-0", "lib-red.2-0", "blue.1-0"})
        VN_elemdictAddElem(dict, chapters::materials,
                           VN_dbScnGetListNode(name, /*extra=*/nullptr, /*cutSuffix=*/0), nullptr, nullptr, 0,
                           -1);

    EXPECT_EQ(1, get("lib-red.2-0", chapters::materials).elemid);
    // With two versions of the name and neither of them 5-0, there is no match. The call still
    // returns a handle, which get() checks, but elemid is -1.
    EXPECT_EQ(-1, get("lib-red.5-0", chapters::materials).elemid);
    EXPECT_EQ(2, get("blue.5-0", chapters::materials).elemid); // the only one
    QLN_Elem el;
    // The part before the dash belongs to the name, so "red" alone doesn't find "lib-red".
    EXPECT_EQ(nullptr, QLN_elemGet(other.dictIndex, chapters::materials, "red", &el));
    EXPECT_EQ("36 QLN_elemGet() Element red not found in dictionary|", said());
}

TEST_F(Walk, OtherHandlesAreRefused)
{
    const QLN_Elem scene = {other.dictIndex, chapters::scenes, 0, -1, 0}, wrong = {99999, 1, 0, -1, 0};
    QLN_Elem el;
    // Scenes stand in no hierarchy, so their chapter is refused with a message. The other calls
    // below fail on a dictionary number that is out of range or on a null handle.
    EXPECT_EQ(nullptr, QLN_elemGetParent(&scene, &el));
    EXPECT_EQ("10 QLN_elemGetParent(): Invalid chapter " + std::to_string(scene.chapid) + "|", said());
    EXPECT_EQ(nullptr, QLN_elemGetName(&wrong));
    EXPECT_EQ(nullptr, QLN_elemGetFirstInChap(99999, models, /*rootsOnly=*/0, &el));
    EXPECT_EQ(nullptr, QLN_elemGetRoot(nullptr, &el));
}

// The name is free in the current scene, but not in the scene of the element.
TEST_F(Walk, RenamingIsJudgedInTheElementsScene)
{
    const QLN_Elem ball = get("ball");
    char *proposal = nullptr;
    EXPECT_EQ(VN_ERR_DUPLICATE_NAME, QLN_elemChangeName(&ball, "car", &proposal));
    EXPECT_EQ("ball.1-0", nameOf(&ball));
    ASSERT_NE(nullptr, proposal);
    EXPECT_STRNE("car", proposal);
    // A proposal is allocated for the caller, who has to free it.
    free(proposal);

    EXPECT_EQ(0, QLN_elemChangeName(&ball, "lib-globe", &proposal));
    // On success the pointer must be reset, else the caller would be left with the proposal freed
    // above.
    EXPECT_EQ(nullptr, proposal);
    EXPECT_EQ("lib-globe.1-0", nameOf(&ball));

    // A space isn't allowed in a name. The proposal has an underscore in its place.
    EXPECT_EQ(VN_ERR_NAME_FORMAT, QLN_elemChangeName(&ball, "my globe", &proposal));
    EXPECT_STREQ("my_globe", proposal);
    free(proposal);
}

// x and z of a translation are two curves of one relation.
TEST_F(Walk, ThroughCurves)
{
    constexpr int group = VN_RELGR_TRANSFO;
    const QLN_Elem ball = get("ball");
    qln_inScene(&other, [&] {
        __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), models, ball.elemid);
        // Curves need the element's model, so they are made from the element record while "other"
        // is the current scene.
        for (const int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Z})
            VN_edFcvAdd(VN_fcurveAllocate(type, elem->data), elem, models, ball.elemid);
        return 0;
    });

    QLN_Elem first, second;
    ASSERT_NE(nullptr, QLN_elemGetFirstFcurve(&ball, group, -1, &first));
    // Nothing passed in says which curve came before, as "second" isn't filled yet. The place is
    // remembered from the call for the first curve, so the two must follow each other without
    // another walk in between.
    ASSERT_NE(nullptr, QLN_elemGetNextFcurve(&ball, group, -1, &second));
    EXPECT_EQ(nullptr, QLN_elemGetNextFcurve(&ball, group, -1, &second));
    EXPECT_EQ(chapters::animation, first.chapid);
    EXPECT_EQ(group, first.groupid);
    EXPECT_NE(first.elemid, second.elemid);

    QLN_Elem same;
    // An attribute narrows the search, while -1 takes any. The ball has curves for translation and
    // none for rotation.
    ASSERT_NE(nullptr, QLN_elemGetFirstFcurve(&ball, group, VN_ATTR_MODEL_TRANSLATION, &same));
    EXPECT_EQ(first.elemid, same.elemid);
    EXPECT_EQ(nullptr, QLN_elemGetFirstFcurve(&ball, group, VN_ATTR_MODEL_ROTATION, &same));
}

} // namespace
