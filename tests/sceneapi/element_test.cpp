/*
 * Checks how handles, which are plain numbers for scene, chapter and element, are turned into
 * database elements, and how wrong ones are reported. The fixture puts one element without data
 * into a scene that isn't current and keeps both its handle and its record, so that results can be
 * compared by pointer. Lookups, verification and argument tests differ in what they accept and
 * whether they leave a message, which is why the collected messages are compared along with the
 * return codes. The verification flags belong to no scene and outlive a test, so they have to be
 * cleared before each one.
 */
#include "sceneapi/element.h"

#include <stdlib.h>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// A model in the scene that isn't the current one
class Elements : public Scenes
{
  protected:
    void SetUp() override
    {
        Scenes::SetUp();
        // All bits are cleared because a test before may have left checks switched on, and several
        // tests here expect that nothing is checked until they ask.
        qln_verifyFlagClear(/*bits=*/-1);
        VN_DbListNode *node = VN_dbListNodeAllocate();
        node->name = strdup("cube");
        // The full name is formatted from the node, so the name has to be set first.
        node->fullName = VN_dbFormatFullName(node);
        dict = VN_elemDicts[other.dictIndex];
        const int models = other.chapIds.id[VN_CHAP_MODELS];
        // The element gets no model data. KnowTheirParts relies on this when it expects an error
        // for a mesh that isn't there yet.
        const int index = VN_elemdictAddElem(dict, models, node);
        QLN_elemInit(&cube, other.dictIndex, models, index, -1);
        elem = VN_elemdictGetElem(dict, models, index);
    }

    VN_ElemDict *dict;
    QLN_Elem cube;
    __VN_Elem *elem;
};

TEST_F(Elements, AreFoundByTheirHandles)
{
    __VN_Elem *result = nullptr;
    EXPECT_EQ(0, QLN_elemQLN2VANT(&cube, &result));
    EXPECT_EQ(elem, result);

    elem->deleteState = VN_ELEM_DELETED;
    // This lookup still finds elements marked as deleted, unlike QLN_elemTestArgument(), which
    // refuses them in a test below.
    EXPECT_EQ(0, QLN_elemQLN2VANT(&cube, &result)) << "deleted ones can be undone";
    elem->deleteState = VN_ELEM_LIVE;

    // Each of these differs from the right handle in a single number, so every part of a handle is
    // shown to be checked by itself.
    const QLN_Elem wrong[] = {{cube.ed, cube.chapid, cube.elemid + 1, -1, 0},
                              {cube.ed, cube.chapid, -1, -1, 0},
                              {cube.ed, 33, cube.elemid, -1, 0},
                              {cube.ed + 1000, cube.chapid, cube.elemid, -1, 0},
                              {-1, cube.chapid, cube.elemid, -1, 0}};
    for (const QLN_Elem &handle : wrong)
        EXPECT_EQ(VN_ERR_ELEMENT, QLN_elemQLN2VANT(&handle, &result));
    // The five failures leave no message, and the pointer found before isn't overwritten.
    EXPECT_EQ("", said());
    EXPECT_EQ(elem, result);
}

TEST_F(Elements, AreCheckedOnlyWhenAskedFor)
{
    const QLN_Elem outside = {cube.ed, cube.chapid, 99, -1, 0}, nowhere = {cube.ed, 40, 0, -1, 0};
    // With all flags cleared even a null element passes, whatever the scene. The same argument is
    // an error as soon as the flag is set.
    EXPECT_EQ(0, qln_elementVerify(&own, nullptr));

    EXPECT_EQ(0, QLN_verifyFlagSet(QLN_VERIFY_ELEMENTS, /*on=*/1));
    EXPECT_EQ(0, qln_elementVerify(&other, &cube));
    EXPECT_EQ(QLN_ERR_SCENE, qln_elementVerify(nullptr, &cube));
    EXPECT_EQ(VN_ERR_ELEMENT, qln_elementVerify(&other, nullptr));
    // Both the scene and the element exist, but the handle carries the dictionary number of
    // "other".
    EXPECT_EQ(QLN_ERR_OTHER_SCENE, qln_elementVerify(&own, &cube));
    EXPECT_EQ(VN_ERR_ELEMENT, qln_elementVerify(&other, &outside));
    EXPECT_EQ(VN_ERR_CHAPTER, qln_elementVerify(&other, &nowhere));
    EXPECT_EQ("71 Invalid scene referenced|13 Invalid element referenced Invalid element|"
              "72 Element doesn't belong to Scene|13 qln_elementVerify(): Invalid element|"
              "10 qln_elementVerify(): Invalid chapter 40|",
              said());
}

TEST_F(Elements, TellQuietlyWhetherTheyExist)
{
    const QLN_Elem outside = {cube.ed, cube.chapid, 99, -1, 0};
    // 5 is no possible answer, so a call that doesn't write its result is noticed.
    int valid = 5;
    EXPECT_EQ(0, QLN_elementIsValid(&other, &cube, &valid));
    EXPECT_EQ(1, valid);
    // An element that doesn't exist is an answer and not an error: the call returns 0 and tells
    // the result through the last argument. The same holds for an element of another scene.
    EXPECT_EQ(0, QLN_elementIsValid(&other, &outside, &valid));
    EXPECT_EQ(0, valid);
    EXPECT_EQ(0, QLN_elementIsValid(&own, &cube, &valid));
    EXPECT_EQ(0, valid);

    EXPECT_EQ("", said());
    // The question must leave no trace for later calls, neither in the error filter nor in the
    // verification flags.
    EXPECT_EQ(0, VN_errorGetFilter());
    EXPECT_EQ(0, qln_verifyFlagGet(/*bits=*/-1));
}

// The function looks up only what the caller asks for, and stops at the first error.
TEST_F(Elements, AreTakenApartForCallers)
{
    VN_ElemDict *foundDict = nullptr;
    VN_ElemList *chapter = nullptr;
    __VN_Elem *result = nullptr;
    // An ed or chapid of -1 means that the caller doesn't ask for a certain one. The three results
    // are shared by all calls below.
    const auto test = [&](const QLN_Elem *el, int ed, int chapid) {
        return QLN_elemTestArgument(el, ed, &foundDict, &chapter, &result, chapid, "caller:", /*report=*/1);
    };

    EXPECT_EQ(0, test(&cube, -1, cube.chapid));
    EXPECT_EQ(elem, result);
    EXPECT_EQ(&dict->chapters[cube.chapid], chapter);
    // Without an element the dictionary is found by its number alone.
    EXPECT_EQ(0, test(nullptr, own.dictIndex, -1));
    EXPECT_EQ(VN_elemDicts[own.dictIndex], foundDict);
    EXPECT_EQ("", said());

    EXPECT_EQ(VN_ERR_ELEMENT, test(nullptr, -1, -1));
    // The chapter asked for is one too high. The message names the chapter of the handle, not the
    // one expected.
    EXPECT_EQ(VN_ERR_CHAPTER, test(&cube, -1, cube.chapid + 1));
    elem->deleteState = VN_ELEM_DELETED;
    EXPECT_EQ(VN_ERR_ELEMENT, test(&cube, -1, -1));
    EXPECT_EQ("13 caller: Invalid element|10 caller: Invalid chapter " + std::to_string(cube.chapid) +
                  "|13 caller: Invalid element|",
              said());
}

TEST_F(Elements, HaveRelationGroups)
{
    VN_Relations *relations;
    VN_RelList *list;
    // Group 5 exists and is taken from the backward relations, as forward is 0. Group 6 is past
    // the end and gives -1.
    EXPECT_EQ(0, qln_elemTestRelation(elem, /*forward=*/0, 5, &relations, &list, "caller:", /*report=*/1));
    EXPECT_EQ(&elem->backward.groups[5], list);
    EXPECT_EQ(-1, qln_elemTestRelation(elem, /*forward=*/1, 6, &relations, &list, "caller:", /*report=*/1));
    EXPECT_EQ("11 caller: Invalid group id 6|", said());
}

TEST_F(Elements, KnowTheirParts)
{
    const auto belongs = [&](int kind, int index, int index2) {
        QLN_SubElem sub = {};
        sub.ed = cube.ed;
        sub.chapid = cube.chapid;
        sub.elemid = cube.elemid;
        sub.kind = kind;
        sub.index = index;
        sub.index2 = index2;
        // 0 and 2 are the bounds, both included. For polygons they apply to index, so 2 passes and
        // 3 doesn't, while for corners of triangles they apply to index2 and an index of 9 doesn't
        // matter.
        return QLN_subElemBelongs(&cube, 0, 2, &sub, kind, "not of it");
    };

    EXPECT_EQ(0, belongs(QLN_PART_POLYGON, 2, 9));
    EXPECT_EQ(QLN_ERR_SUBELEMENT, belongs(QLN_PART_POLYGON, 3, 0));
    EXPECT_EQ(0, belongs(QLN_PART_TRIANGLE_CORNER, 9, 2));
    EXPECT_EQ(QLN_ERR_SUBELEMENT, belongs(QLN_PART_TRIANGLE_CORNER, 0, 3));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, belongs(QLN_PART_KEY, 0, 0));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, belongs(QLN_PART_CORNER, -1, 0)) << "there is no mesh yet";
    EXPECT_EQ("78 not of it|78 not of it|16 Subelement type is  Null or Invalid argument|"
              "16 Subelement type is  Null or Invalid argument|",
              said());

    // Vertices without a polygon are numbered within the whole mesh.
    __VN_Model *model = VN_modelAllocate("cube");
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(8);
    mesh->nbVertices = 8;
    model->type = VN_MODELTYPE_MESH;
    model->definition = mesh;
    // From here on the number of vertices can be found. With an index of -1 the 8 vertices set the
    // limit instead of the bounds, so 7 passes and 8 doesn't. With polygon 0 the bounds 0 to 2
    // apply again and 7 is refused.
    elem->data = model;
    EXPECT_EQ(0, belongs(QLN_PART_CORNER, -1, 7));
    EXPECT_EQ(QLN_ERR_SUBELEMENT, belongs(QLN_PART_CORNER, -1, 8));
    EXPECT_EQ(QLN_ERR_SUBELEMENT, belongs(QLN_PART_CORNER, 0, 7)) << "a corner of its polygon";

    // The element stays in the dictionary after this test, so it must not point to the model that
    // is about to be freed. The mesh is freed by itself, and the model has to forget it before its
    // own turn.
    elem->data = nullptr;
    VN_meshDispose(&mesh);
    model->definition = nullptr;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(Elements, GetAHandleOfTheirOwnWhenNoneIsGiven)
{
    // For a null handle one is allocated, which the caller has to release with free(). Its
    // user_data starts at 0, but filling an existing handle again leaves user_data alone.
    QLN_Elem *handle = QLN_elemInit(nullptr, 1, 2, 3, 4);
    ASSERT_TRUE(handle);
    EXPECT_EQ(0, handle->user_data);
    handle->user_data = 7;
    QLN_elemInit(handle, 5, 6, 7, 8);
    EXPECT_EQ(7, handle->user_data);
    free(handle);
}

TEST_F(Elements, TellAboutThemselves)
{
    __VN_Model *tree = VN_modelAllocate("tree"), *leaf = VN_modelAllocate("leaf");
    VN_modelCreateParentship(tree, leaf);
    add(other, tree);
    const QLN_Elem root = {other.dictIndex, chapters::models, tree->elem, -1, 0},
                   child = {other.dictIndex, chapters::models, leaf->elem, -1, 0};
    // The old text makes it visible if the prefix isn't written.
    char prefix[8] = "before";
    int length = -1;
    EXPECT_EQ(0, QLN_elementSetPrefix(&other, &root, "oak")) << said();
    EXPECT_EQ(0, QLN_elementGetPrefixLength(&other, &root, &length));
    EXPECT_EQ(3, length);
    EXPECT_EQ(0, QLN_elementGetPrefix(&other, &root, sizeof prefix, prefix));
    EXPECT_STREQ("oak", prefix);

    EXPECT_EQ(0, QLN_elementSetWireColor(&other, &child, 3)) << said();
    EXPECT_EQ(0, QLN_elementSetWireType(&other, &child, VN_SHOW_GHOSTED)) << said();
    __VN_GrafNode *node = VN_elemdictGetElem(dict, chapters::models, leaf->elem)->grafNode;
    // Selection is set directly in the graph node, so the getter must read it from there.
    node->selected = VN_SELECTED_NODE;
    // The getters share one signature, so a single loop can call them all. The first column says
    // which one failed.
    const struct {
        const char *what;
        int (*get)(const QLN_Scene *, const QLN_Elem *, int *);
        int expected;
    } values[] = {{"chapter", QLN_elementGetChapter, chapters::models},
                  {"level", QLN_elementGetHierarchyLevel, 1},
                  {"selection", QLN_elementGetSelectionType, VN_SELECTED_NODE},
                  {"revision", QLN_elementGetRevision, 1},
                  {"colour", QLN_elementGetWireColor, 3},
                  {"display", QLN_elementGetWireType, VN_SHOW_GHOSTED},
                  {"collapsed", QLN_elementGetSchematicCollapsed, 0}};
    for (const auto &value : values) {
        int result = -1;
        EXPECT_EQ(0, value.get(&other, &child, &result)) << value.what << said();
        EXPECT_EQ(value.expected, result) << value.what;
    }
    EXPECT_EQ(VN_SHOW_GHOSTED, node->display);
}

TEST_F(Elements, TheEnvironmentTurnsChecksOn)
{
    // 33 is 32 + 1, so two bits are set. They switch on the checks for models and elements, and
    // not those for materials.
    setenv("QLN_VERIFY_OPTIONS", "33", 1);
    QLN_verifyFlagInitialize();
    EXPECT_TRUE(qln_verifyFlagGet(QLN_VERIFY_MODELS) && qln_verifyFlagGet(QLN_VERIFY_ELEMENTS));
    EXPECT_FALSE(qln_verifyFlagGet(QLN_VERIFY_MATERIALS));

    setenv("QLN_VERIFY_OPTIONS", "all", 1);
    QLN_verifyFlagInitialize();
    // A value that isn't a number gives a message and leaves the flags from before in force.
    EXPECT_EQ("4 Bad value for verification environment variable|", said());
    EXPECT_TRUE(qln_verifyFlagGet(QLN_VERIFY_MODELS));
    unsetenv("QLN_VERIFY_OPTIONS");
}

} // namespace
