/*
 * Checks how elements are marked as deleted, freed and brought back, both directly and through
 * graph nodes. Deletion has two stages: the first call marks an element and cuts its relations,
 * and a later one may free its slot. Bringing back works on marked elements and has to restore
 * names, relations, levels and the links to graph nodes. In the compared strings, parentheses
 * surround a marked element and a dash is a freed slot.
 */
#include "core/database/elemdict/elemhierarchy.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "tests/database/current_scene.h"

namespace
{

class DeleteElement : public CurrentScene
{
  protected:
    // The element is taken from the slot given by the model's index, so a second call reaches the
    // same element after the first has marked it.
    void setFlag(__VN_Model *model, bool del, bool freeSlot)
    {
        __VN_Elem *element = dict->chapters[chapter(VN_CHAP_MODELS)].elems[model->elem];
        VN_edElementSetDeleteFlag(element, chapter(VN_CHAP_MODELS), model->elem, del, model, /*node=*/nullptr,
                                  freeSlot);
    }
};

TEST_F(DeleteElement, GoesInTwoSteps)
{
    __VN_Model *car = addModel("car"), *wheel = addModel("wheel", car), *tyre = addModel("tyre", wheel);
    VN_elemdictUpdateModelHierarchy(dict);
    ASSERT_EQ(2, vn_elementOf(tyre)->hierLevel);

    // Had this freed the slot, the next call could not bring the car back.
    setFlag(car, /*del=*/true, /*freeSlot=*/true); // a live element isn't freed but only marked as deleted
    setFlag(car, /*del=*/false, /*freeSlot=*/false);
    EXPECT_EQ("car wheel tyre", names(VN_CHAP_MODELS));

    setFlag(car, /*del=*/true, /*freeSlot=*/false);
    EXPECT_EQ("(car) wheel tyre", names(VN_CHAP_MODELS));
    // Without its father the wheel becomes a root: it moves from level 1 to 0, and the tyre with
    // it from 2 to 1.
    EXPECT_EQ("", relations(vn_elementOf(wheel)));
    for (__VN_Model *model : {wheel, tyre})
        EXPECT_EQ(wheel->elem, vn_elementOf(model)->hierRoot);
    EXPECT_EQ(1, vn_elementOf(tyre)->hierLevel);

    setFlag(car, /*del=*/true, /*freeSlot=*/true);
    // The freed slot stays in the chapter, so wheel and tyre keep their indices 1 and 2. The next
    // element added fills the gap at 0.
    EXPECT_EQ("- wheel tyre", names(VN_CHAP_MODELS));
    EXPECT_EQ("", relations(dict->chapters[chapter(VN_CHAP_MODELS)].elems[0]));
    EXPECT_EQ(0, add(VN_CHAP_MODELS, "next", nullptr));
}

TEST_F(DeleteElement, ComesBackUnderAFreeName)
{
    __VN_Model *old = addModel("box");
    setFlag(old, /*del=*/true, /*freeSlot=*/false);
    addModel("box");
    setFlag(old, /*del=*/false, /*freeSlot=*/false);
    // A marked element doesn't reserve its name, so the second box could take it. The old one must
    // give way when it returns, and its full name changes as well.
    EXPECT_EQ("box1 box", names(VN_CHAP_MODELS));
    EXPECT_STREQ("box1.1-0", vn_elementOf(old)->listNode->fullName);
}

// While undo replays a step, elements aren't freed. But an element must not keep a pointer to an object that is freed.
TEST_F(DeleteElement, StaysWithoutItsObjectWhileNothingMayGo)
{
    __VN_Model *model = addModel("box");
    VN_addInDictionary = 0;
    // With the flag off, the element stays in place and loses just its pointer to the object.
    vn_elemdictFreeElement(dict, chapter(VN_CHAP_MODELS), model->elem);
    VN_addInDictionary = 1;
    EXPECT_EQ("box", names(VN_CHAP_MODELS));
    EXPECT_EQ(nullptr, elem(VN_CHAP_MODELS, 0)->data);
}

TEST_F(DeleteElement, AGraphNodeBringsItsPairBack)
{
    light spot = {};
    spot.type = VN_LIGHT_SPOT;
    strcpy(spot.name, "lamp");
    // The node returned is that of the interest. The light's own node follows it in the list.
    __VN_GrafNode *interest = VN_graflistAddData(list, &spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    ASSERT_EQ("lamp1 lamp1_int1", names(VN_CHAP_LIGHTS));

    // As when the interest of the scene's only light is deleted: the light's own node comes after it.
    VN_edDisposeLight(&spot);
    EXPECT_EQ("(lamp1) (lamp1_int1)", names(VN_CHAP_LIGHTS));
    // Bringing back the interest alone must restore both elements and their relation. It must also
    // tie the light's element to its own node, the next one, and not to the node passed here.
    VN_edGrafNodeSetDeleteFlag(interest, /*del=*/0, interest, /*freeSlot=*/0);
    EXPECT_EQ("lamp1 lamp1_int1", names(VN_CHAP_LIGHTS));
    EXPECT_EQ("2110 lamp1_int1", relations(elem(VN_CHAP_LIGHTS, 0)));
    EXPECT_EQ(interest->next, elem(VN_CHAP_LIGHTS, 0)->grafNode);
    EXPECT_EQ(1, elem(VN_CHAP_LIGHTS, 0)->hierLevel);
}

TEST_F(DeleteElement, AGraphNodeBringsItsBranchBack)
{
    __VN_Model *car = newModel("car"), *wheel = newModel("wheel", car);
    newModel("tyre", wheel);
    __VN_GrafNode *node = VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The list holds the father and its descendants one after the other, so each of the three
    // models is marked by a call of its own.
    for (__VN_GrafNode *member = node; member; member = member->next)
        VN_edGrafNodeSetDeleteFlag(member, /*del=*/1, member, /*freeSlot=*/0);
    ASSERT_EQ("(car1) (wheel1) (tyre1)", names(VN_CHAP_MODELS));

    // One call on the father's node is enough to bring back the children too.
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/0, node, /*freeSlot=*/0);
    EXPECT_EQ("car1 wheel1 tyre1", names(VN_CHAP_MODELS));
}

TEST_F(DeleteElement, TheSceneKeepsItsCamera)
{
    VN_Camera camera = {};
    camera.name = strdup("eye");
    // The protection goes by this pointer: neither the camera nor its interest may end up in
    // parentheses, whichever node is deleted.
    VN_procData->camera = &camera;
    __VN_GrafNode *node = VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/1, /*other=*/nullptr, /*freeSlot=*/0);
    VN_edGrafNodeSetDeleteFlag(node->next, /*del=*/1, /*other=*/nullptr, /*freeSlot=*/0);
    EXPECT_EQ(std::string::npos, names(VN_CHAP_CAMERAS).find('('));
    free(camera.name);
}

TEST_F(DeleteElement, RelaxedNodesLiveOnAlone)
{
    __VN_Model *car = newModel("car");
    newModel("wheel", car);
    // The car's node comes first, so the next one belongs to the wheel.
    __VN_GrafNode *node = VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->next;
    ASSERT_EQ("110 car1", relations(elem(VN_CHAP_MODELS, 1)));
    // The wheel loses its relation to the car, but both elements stay alive.
    edElementRelaxRelations(node);
    EXPECT_EQ("car1 wheel1", names(VN_CHAP_MODELS));
    EXPECT_EQ("", relations(elem(VN_CHAP_MODELS, 1)));
}

} // namespace
