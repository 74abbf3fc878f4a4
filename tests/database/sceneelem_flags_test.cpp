/*
 * Checks the flags that scene elements carry beside their data: whether they need saving, whether
 * they are selected, and whether a constraint holds them. The fixture puts models into the object
 * list and clears their change bits, so a test starts from a quiet scene and sets bits, selections
 * or relations by hand. A call over the whole dictionary then carries that state from the objects
 * to their elements, or back once the elements are written. The constraint test asks about one
 * model at a time instead, first without any relation and then with one that is switched off in
 * different ways.
 */
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/spreadsheet.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "tests/database/current_scene.h"

namespace
{

class ElementFlags : public CurrentScene
{
  protected:
    // Clears the change bits of the whole list after adding, so that only what a test sets
    // afterwards counts as a change. The loop takes each node for a model, so nothing else may be
    // in the list when this is called.
    __VN_GrafNode *show(__VN_Model *model)
    {
        __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        for (__VN_GrafNode *shown = list->first; shown; shown = shown->next)
            vn_modelOf(shown)->changed = 0;
        return node;
    }

    // Element 0 is the owning end, so the model to be related must be the first of its chapter.
    // The assertion reads the relation back from the far end; when it fails, it leaves only this
    // helper, and the test goes on.
    void relate(VN_ChapKind kind, int index, int id)
    {
        VN_elemdictAddRelation(dict, &VN_RD, 0, index, id, 1, 0);
        ASSERT_NE("", relations(elem(kind, index), false));
    }
};

TEST_F(ElementFlags, AChangeReachesTheElementWhoseFileHoldsIt)
{
    __VN_Model *car = newModel("car"), *door = newModel("door", car);
    // Only the car is put into the list. The door is its child, so its changes have to be found
    // through the hierarchy.
    show(car);
    __VN_Material red = {};
    __VN_LclMap rust = {};
    __VN_Material *materials[] = {&red};
    red.texture2D = &rust;
    add(VN_CHAP_MATERIALS, "red", &red);
    add(VN_CHAP_TEXTURES2D, "rust", &rust);
    add(VN_CHAP_CAMERAS, "camera", &red);
    const int gloss = add(VN_CHAP_MATERIAL_SHADERS, "gloss", &red);
    // Set once and not cleared in the loop below: the call must leave this flag alone in all four
    // cases.
    elem(VN_CHAP_MATERIAL_SHADERS, gloss)->dirty = 1;
    door->mtrl = materials;
    door->nbMtrl = 1;

    // The car only learns that something below it changed and gets 1, while the door gets the bits
    // themselves. A material or a texture is marked just for its own kind of change:
    // VN_CHANGED_TEXTURES on the door marks rust but not red.
    const struct {
        uint32_t changes;
        int car, door, material, texture;
    } cases[] = {{0, 0, 0, 0, 0},
                 {VN_CHANGED_GEOMETRY, 1, VN_CHANGED_GEOMETRY, 0, 0},
                 {VN_CHANGED_MATERIALS, 1, VN_CHANGED_MATERIALS, vn_dirtySinceLoad, 0},
                 {VN_CHANGED_TEXTURES, 1, VN_CHANGED_TEXTURES, 0, vn_dirtySinceLoad}};
    for (const auto &given : cases) {
        // Without this, a case could pass on the flags left by the one before it.
        for (__VN_Elem *written :
             {vn_elementOf(car), vn_elementOf(door), elem(VN_CHAP_MATERIALS, 0), elem(VN_CHAP_TEXTURES2D, 0)})
            written->dirty = 0;
        door->changed = given.changes;
        vn_edGetDirtyFlags(dict);
        EXPECT_EQ(given.car, vn_elementOf(car)->dirty) << given.changes;
        EXPECT_EQ(given.door, vn_elementOf(door)->dirty);
        EXPECT_EQ(given.material, elem(VN_CHAP_MATERIALS, 0)->dirty);
        EXPECT_EQ(given.texture, elem(VN_CHAP_TEXTURES2D, 0)->dirty);
        EXPECT_EQ(1, elem(VN_CHAP_CAMERAS, 0)->dirty);              // cameras always count as changed
        EXPECT_EQ(1, elem(VN_CHAP_MATERIAL_SHADERS, gloss)->dirty); // has a flag of its own
    }
    // The array is a local of this test, so the model must let go of it before the test returns.
    door->mtrl = nullptr;
    door->nbMtrl = 0;
}

TEST_F(ElementFlags, ObjectsStayChangedUntilTheirElementsAreWritten)
{
    __VN_Model *car = newModel("car"), *ship = newModel("ship");
    show(car);
    show(ship);
    car->changed = ship->changed = VN_CHANGED_NAME;
    VN_SprdSetup setup = {};
    setup.modified = 1;
    add(VN_CHAP_SPREADSHEET_SETUP, "setup", &setup);

    vn_elementOf(car)->dirty = 0; // as after writing its file
    // The reset goes by the element: the car's is clean, so its bits are dropped, while the ship
    // and the setup still wait to be written and must keep theirs.
    vn_edResetDirtyFlags();
    EXPECT_EQ(0u, car->changed);
    EXPECT_EQ(VN_CHANGED_NAME, ship->changed);
    EXPECT_EQ(1, setup.modified);

    vn_elementOf(ship)->dirty = elem(VN_CHAP_SPREADSHEET_SETUP, 0)->dirty = 0;
    vn_edResetDirtyFlags();
    EXPECT_EQ(0u, ship->changed);
    EXPECT_EQ(0, setup.modified);
    EXPECT_EQ(1, setup.saved);
}

TEST_F(ElementFlags, PartsAreSelectedWithTheirModel)
{
    __VN_Model *car = newModel("car");
    __VN_GrafNode *node = show(car);
    node->selected = VN_SELECTED_HEAD;
    node->colour = 7;
    car->trans = {1, 2, 3};
    for (const VN_ChapKind kind : {VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES})
        add(kind, "part", car);
    add(VN_CHAP_SHAPES, "nobody's", car);
    // A value that the selection of the car cannot produce, so that overwriting it would show.
    elem(VN_CHAP_SHAPES, 1)->selected = 5;
    relate(VN_CHAP_SHAPES, 0, VN_REL_SHAPE_ANIMATION);
    relate(VN_CHAP_CLUSTERS, 0, VN_REL_MODEL_CLUSTER);
    relate(VN_CHAP_LATTICES, 0, VN_REL_BRANCH_LATTICE);

    // The selection travels from the list node to the element of the model, and from there over
    // the three relations to its parts.
    VN_edGetSelectedElements(dict);
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES}) {
        EXPECT_EQ(VN_SELECTED_HEAD, elem(kind, 0)->selected);
        EXPECT_EQ(1, VN_edCountSelectedElemInChap(dict, chapter(kind)));
    }
    EXPECT_EQ(5, elem(VN_CHAP_SHAPES, 1)->selected); // unknown, so the flag stays

    VN_edGetElementsGrafNodeInfo(dict);
    EXPECT_EQ(VN_SELECTED_HEAD, vn_elementOf(car)->selState);
    EXPECT_EQ(7, vn_elementOf(car)->colour);
    EXPECT_EQ(1, vn_elementOf(car)->hasSrt);
    EXPECT_EQ(1, vn_elementOf(car)->srt[0]); // the first three values are the scaling
    EXPECT_EQ(3, vn_elementOf(car)->srt[8]);
    VN_dictUnselectAllChapterElems(dict, chapter(VN_CHAP_MODELS));
    EXPECT_EQ(0, vn_elementOf(car)->selState);
}

TEST_F(ElementFlags, AConstraintHoldsUnlessItIsSwitchedOff)
{
    __VN_Model *car = addModel("car"), *road = addModel("road");
    const int models = chapter(VN_CHAP_MODELS);
    auto isHeld = [&](bool atTime, float time) {
        return VN_edIsItemConstrained(dict, car, models, VN_REL_POSITION_CONSTRAINT, atTime, time);
    };
    EXPECT_EQ(0, isHeld(false, 0));
    EXPECT_EQ(0, VN_edCheckGroupRelations(vn_elementOf(car), 0, VN_RELGR_TRANSFO));

    // The car was added first, so its index is 0; the road's is looked up.
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, models, models, 0, vn_elementOf(road)->index,
                                     VN_REL_POSITION_CONSTRAINT, 1, 0, nullptr, 1);
    EXPECT_EQ(1, VN_edCheckGroupRelations(vn_elementOf(car), 0, VN_RELGR_TRANSFO));
    EXPECT_EQ(1, isHeld(false, 0));
    EXPECT_EQ(1, isHeld(true, 5));
    EXPECT_EQ(
        0, VN_edIsItemConstrained(dict, car, chapter(VN_CHAP_MATERIALS), VN_REL_POSITION_CONSTRAINT, 0, 0));

    VN_ARelation *relation = VN_elemdictGetRelationFromIds(
        dict, vn_elementOf(car), VN_REL_POSITION_CONSTRAINT, models, 1, /*serial=*/-1);
    relation->active = 0;
    // Without a time the existence of the relation is enough; with a time it must be active as
    // well.
    EXPECT_EQ(1, isHeld(false, 0));
    EXPECT_EQ(0, isHeld(true, 5));
    relation->active = 1;

    // The curve is 0 from time 0 and 1 from time 2, with constant interpolation. At time 1 it
    // still gives 0, which outweighs the active flag set above.
    fcurve *onOff = VN_fcurveAllocate(VN_FCV_ACTIVATION_CURVE, nullptr);
    VN_fcurveAddKeyAfter(onOff, VN_fkeyCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_CONSTANT), 0,
                         /*ask=*/0, /*setTime=*/1);
    VN_fcurveAddKeyAfter(onOff, VN_fkeyCreate(2, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_CONSTANT), 0,
                         /*ask=*/0, /*setTime=*/1);
    relation->fcvElem = add(VN_CHAP_ANIMATION, "onOff", onOff);
    EXPECT_EQ(0, isHeld(true, 1));
    float switchTime;
    EXPECT_EQ(VN_activationFcvCheckTime(onOff, 3, &switchTime, 1), isHeld(true, 3));
    // An index without an element counts as no curve, so the active flag decides again.
    relation->fcvElem = 77; // there is no such element any more
    EXPECT_EQ(1, isHeld(true, 1));
    relation->fcvElem = -1;
    VN_fcurveDispose(&onOff);
}

} // namespace
