/*
 * Checks that deleting an object updates all that refers to it: the node list with its counts, the
 * models' links, cameras, lights, manipulation modes and relations. A deleted object normally
 * passes to the undo history, which frees it when the history is disposed. The tests therefore
 * look at the scene before and after VN_historyDispose(). Expected strings from order() give each
 * node with the number of nodes below it.
 */
#include "core/database/relation_types.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/schematic.h"
#include "core/system/manipulation.h"
#include "tests/database/current_scene.h"

namespace
{

// Deletes nodes of a scene. In names(), objects that only the undo history still holds stand in brackets.
struct Deletion : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_uniqueNameFlag = 0;
    }
    void TearDown() override
    {
        // Compared with null, this passes only when no fault is found, and otherwise prints its
        // text.
        EXPECT_STREQ(VN_graflistFault(list), nullptr);
        // Frees the deleted objects that the history holds while the scene still exists.
        VN_historyDispose();
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }

    // Makes a model in the scene. Roots that tests don't delete are freed at the end.
    __VN_Model *make(const char *name, __VN_Model *father = nullptr)
    {
        // The model isn't entered in models here. A test must add a root that survives, and a
        // child goes with its root.
        __VN_Model *model = VN_modelAllocate(name);
        if (father)
            VN_modelCreateParentship(father, model);
        return model;
    }
    // Adding a root also adds nodes for the models below it.
    __VN_GrafNode *show(__VN_Model *root)
    {
        return VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    __VN_GrafNode *nodeOf(void *object, VN_GrafType type = VN_GRAF_ANY)
    {
        return VN_findGlData(list, object, type);
    }
};

} // namespace

TEST_F(Deletion, OfASubModelLeavesTheRestInPlace)
{
    __VN_Model *root = make("root"), *group = make("group", root);
    make("leaf", group);
    make("twig", group);
    make("other", root);
    models.push_back(root);
    show(root);

    // A model selected without its branch isn't deleted while it has children.
    VN_graflistDeleteSelection(list, nodeOf(group));
    // The number counts all descendants, not only sons: group, leaf, twig and other make 4 for
    // root.
    EXPECT_EQ(order(), "root4 group2 leaf0 twig0 other0 ");
    EXPECT_EQ(names(VN_CHAP_MODELS), "root group leaf twig other");

    VN_graflistDeleteSelection(list, nodeOf(group->son));
    EXPECT_EQ(order(), "root3 group1 twig0 other0 ");
    // Selected as head, the group stands for its branch, so its remaining child goes with it. The
    // count of root falls from 3 to 1.
    nodeOf(group)->selected = VN_SELECTED_HEAD;
    VN_graflistDeleteSelection(list, nodeOf(group));
    EXPECT_EQ(order(), "root1 other0 ");
    EXPECT_EQ(names(VN_CHAP_MODELS), "root (group) (leaf) (twig) other");
    VN_historyDispose();
    // A dash marks the place of a freed object. The entries behind it keep their positions.
    EXPECT_EQ(names(VN_CHAP_MODELS), "root - - - other");
}

TEST_F(Deletion, OfANodeStillCountedAboveKeepsTheCounts)
{
    __VN_Model *root = make("root"), *group = make("group", root), *icon = make("icon", group);
    make("below", icon);
    make("other", root);
    models.push_back(root);
    show(root);
    // Two nodes disappear, icon and below, so root goes from 4 to 2 and group from 2 to 0.
    VN_graflistDeleteGrafnode(list, nodeOf(icon));
    EXPECT_EQ(order(), "root2 group0 other0 ");
    EXPECT_EQ(group->son, nullptr);
}

TEST_F(Deletion, TakesALightWithItsInterest)
{
    for (const bool throughInterest : {false, true}) {
        light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
        strcpy(spot->name, "spot");
        // A spot light gets two nodes, and the call returns the first one, that of the interest.
        // The light itself follows as next. Deleting either must remove both.
        __VN_GrafNode *interest = VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
        VN_graflistDeleteNode(list, throughInterest ? interest : interest->next, /*deleteBranch=*/0);
        EXPECT_EQ(order(), "");
        EXPECT_EQ(names(VN_CHAP_LIGHTS), "(spot1) (spot1_int1)");
        VN_historyDispose(); // frees each object once
        // The second round expects the same names without dashes in front, so the freed places
        // must be taken again.
        EXPECT_EQ(names(VN_CHAP_LIGHTS), "- -");
    }
}

TEST_F(Deletion, RecordsNothingWhileAStepIsReplayed)
{
    __VN_Model *model = make("model");
    __VN_GrafNode *node = show(model);
    // While this flag is set, the deletion isn't recorded. Disposing the history then finds
    // nothing to free, and the model stays in brackets instead of becoming a dash.
    VN_historyActive = 1;
    VN_graflistDeleteNode(list, node, /*deleteBranch=*/1);
    VN_historyActive = 0;
    VN_historyDispose();
    EXPECT_EQ(names(VN_CHAP_MODELS), "(model)");
    EXPECT_EQ(order(), "");
    VN_grafnodeDispose(&node); // it belongs to the caller
}

TEST_F(Deletion, EndsWhatAModelDidForOthers)
{
    // A model that is the reference of a manipulation mode, is listed by a light and has a speed control
    __VN_Model *model = make("model"), *control = make("control"), *second = make("second");
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    models = {control, second};
    for (__VN_Model *each : {model, control, second})
        show(each);
    VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    // The first node becomes the father of the second. As second is no longer a root, models is
    // reduced below so that it isn't freed twice.
    VN_modelCreateParent(nodeOf(control), nodeOf(second), VN_KEEP_SELECTION);
    models = {control};

    // Kept because the light's list is still examined under this index after the model has been
    // deleted.
    const int index = vn_elementOf(model)->index;
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(second)->index, index, VN_REL_VELOCITY_CONTROL);
    lamp->selective = 1;
    // The list is addressed by element index, so it needs one entry more than the index itself.
    lamp->selectiveCount = index + 1;
    lamp->selectiveList = static_cast<int32_t *>(calloc(size_t(index) + 1, sizeof(int32_t)));
    lamp->selectiveList[index] = 1;
    VN_edModelSetLigSelection(lamp, model);

    // The manipulation state is global. It is put back after the checks, which don't end the test
    // when they fail.
    const VN_Manipulation former = VN_glbManip;
    VN_glbManip.refNode = nodeOf(model);
    VN_glbManip.rotateMode = VN_glbManip.translateMode = VN_MANIP_REF;
    VN_graflistDeleteNode(list, nodeOf(model), /*deleteBranch=*/1);

    // Without its reference node the reference mode has no meaning, so both modes fall back to
    // ones that don't need it.
    EXPECT_EQ(VN_glbManip.refNode, nullptr);
    EXPECT_EQ(VN_glbManip.rotateMode, VN_MANIP_ADD);
    EXPECT_EQ(VN_glbManip.translateMode, VN_MANIP_DRG);
    VN_glbManip = former;
    EXPECT_EQ(lamp->selectiveList[index], 0);
    EXPECT_EQ(nodeOf(control)->nbSub, 0);
    // The relation makes second the speed control of the deleted model, so it is deleted along
    // with it and control loses its only child.
    EXPECT_EQ(names(VN_CHAP_MODELS), "(model) control (second)");
    VN_graflistDeleteNode(list, nodeOf(lamp), /*deleteBranch=*/1);
}

TEST_F(Deletion, OfASceneLeavesTheCamera)
{
    VN_Camera camera = {};
    // The name must be a writable array that lives as long as the camera, which just points to it.
    char name[] = "camera";
    camera.name = name;
    VN_procData->camera = &camera;
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);

    __VN_Model *root = make("root"), *path = make("path", root), *other = make("other");
    // The path is a child of a deleted root, so the camera must have let go of it afterwards.
    camera.positionPath = path;
    show(root);
    show(other);
    __VN_Material *material = VN_materialAllocate();
    VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, VN_lightAllocate(VN_LIGHT_SPOT), VN_GRAF_SPOT, VN_ADD_UNSELECTED);

    VN_schematicNoRefresh(1); // a pause begun by the caller must last
    VN_sceneDeleteAllNotInHistory();
    // Deleting a scene must not end a pause that it didn't begin.
    EXPECT_EQ(vn_schematicNoRefreshFlag, 1);
    VN_schematicNoRefresh(0);

    VN_historyDispose();
    // The camera has two nodes, one below the other. Both stay in the list but are hidden.
    EXPECT_EQ(order(), "camera1 camera0 ");
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        EXPECT_EQ(node->display, VN_SHOW_HIDDEN);
    EXPECT_EQ(camera.positionPath, nullptr);
    EXPECT_EQ(names(VN_CHAP_SCENES), "no_name");
    // A string of only dashes and spaces means that every object of the kind has been freed.
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_CHAP_LIGHTS})
        EXPECT_EQ(names(kind).find_first_not_of("- "), std::string::npos) << names(kind);
    // The camera is a local variable, so the global pointer is cleared before TearDown() runs.
    VN_procData->camera = nullptr;
}
