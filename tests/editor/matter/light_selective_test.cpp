/*
 * Checks how clicks change the set of models that a selective light shines on. The fixture
 * provides the models and a selected light, pick sends a click on a named node to the handler, and
 * set turns the light's flags into a string after comparing them with the relations in the scene.
 * Names in that string follow the order of the elements, not that of the clicks.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/database/relation_types.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "editor/matter/light.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/pointer.h"

namespace
{

// Models a1 and b1, a hierarchy of head1 and hand1, and a selected selective light
class SelectiveLight : public CurrentScene
{
  protected:
    void SetUp() override
    {
        CurrentScene::SetUp();
        __VN_Model *head = newModel("head");
        const std::vector<__VN_Model *> made = {newModel("a"), newModel("b"), head, newModel("hand", head)};
        // A son belongs to the hierarchy of its father, so only the roots are added.
        for (__VN_Model *model : made)
            if (!model->father)
                VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

        lamp = VN_newLight(VN_LIGHT_POINT);
        lamp->selective = 1;
        nodeOf(lamp)->selected = VN_SELECTED_NODE;
    }
    void TearDown() override
    {
        // The list is cleared first, so that no node refers to the light when it is disposed of.
        VN_graflistClear(list);
        VN_lightDispose(lamp);
        CurrentScene::TearDown();
    }

    __VN_GrafNode *nodeOf(void *data) { return VN_findGlData(list, data, VN_GRAF_ANY); }

    // The left button toggles a single model, the middle one a model with all below it.
    void pick(const char *name, int button = gl::LEFTMOUSE)
    {
        Pointer pointer;
        pointer.event.code = button;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (std::string(name) == VN_grafnodeGetName(node))
                Pointer::under = node;
        EXPECT_EQ(1, VN_selectiveLightHandler(&pointer.event));
    }

    // Returns the light's set of models by its flags, and checks that its relations agree.
    std::string set()
    {
        std::string flagged, related;
        for (int i = 0; i < lamp->selectiveCount; ++i)
            if (lamp->selectiveList[i])
                flagged += std::string(elem(VN_CHAP_MODELS, i)->listNode->name) + " ";

        __VN_Elem *lightElem = vn_elementOf(lamp);
        // This loop covers the whole chapter, not just selectiveCount models, so a relation
        // without a flag is noticed too.
        for (int i = 0; i < dict->chapters[chapter(VN_CHAP_MODELS)].nbElems; ++i)
            if (VN_elemdictGetRelationFromIds(dict, lightElem, VN_REL_SELECTIVE_MODELS,
                                              chapter(VN_CHAP_MODELS), i, /*serial=*/-1))
                related += std::string(elem(VN_CHAP_MODELS, i)->listNode->name) + " ";
        EXPECT_EQ(related, flagged);
        return flagged;
    }

    light *lamp = nullptr;
};

} // namespace

TEST_F(SelectiveLight, PicksToggleModelsAndBranches)
{
    pick("b1");
    EXPECT_EQ("b1 ", set());
    pick("a1");
    EXPECT_EQ("a1 b1 ", set());
    pick("b1");
    EXPECT_EQ("a1 ", set());

    // The first click adds head1 with its son, the second removes both. a1 was set before and must
    // stay.
    pick("head1", gl::MIDDLEMOUSE);
    EXPECT_EQ("a1 head1 hand1 ", set());
    pick("head1", gl::MIDDLEMOUSE);
    EXPECT_EQ("a1 ", set());
}

TEST_F(SelectiveLight, ASelectedModelEntersAnEmptySet)
{
    // A handler that took the selection for the set would remove b1 here instead of adding it.
    nodeOf(models[1])->selected = VN_SELECTED_NODE; // selected for something else before
    list->multiSelect = 1;
    pick("b1");
    EXPECT_EQ("b1 ", set());
}

TEST_F(SelectiveLight, OneClickTakesTheSelectedModels)
{
    Pointer pointer;
    Pointer::under = nodeOf(lamp);
    nodeOf(models[0])->selected = nodeOf(models[1])->selected = VN_SELECTED_NODE;
    models[0]->elem = -1; // without an element, it can't be in the set
    // With 1 the selected models enter the set of the light under the pointer, with 0 they leave
    // it.
    VN_selLightHandler(&pointer.event, 1);
    EXPECT_EQ(1, lamp->selectiveList[models[1]->elem]);
    VN_selLightHandler(&pointer.event, 0);
    EXPECT_EQ("", set());
}

TEST_F(SelectiveLight, TheModeNeedsASelectiveLightThatIsSelected)
{
    lamp->selective = 0;
    EXPECT_EQ(0, VN_setSelSelection());
    lamp->selective = 1;
    EXPECT_EQ(1, VN_setSelSelection());
    nodeOf(lamp)->selected = VN_SELECTED_NOT;
    EXPECT_EQ(0, VN_setSelSelection());
}

TEST_F(SelectiveLight, SwitchedOffItForgetsItsSet)
{
    pick("a1");
    lamp->include = 0;
    lamp->selective = 0;
    EXPECT_EQ(0, VN_lightValidateSelective(lamp));
    // The count must be reset along with the list, since set reads as many flags as selectiveCount
    // says.
    EXPECT_EQ("", set());
    EXPECT_EQ(nullptr, lamp->selectiveList);
    EXPECT_EQ(1, lamp->include);
}
