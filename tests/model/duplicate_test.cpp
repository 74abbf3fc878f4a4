/*
 * Checks copying of whole branches, of transformations and of user data. The trees are built from
 * empty models, and each copy is compared by names, matrices or contents. Copies must be
 * independent of their source, because both are disposed separately.
 */
#include "core/model/duplicate.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"

namespace
{

__VN_Model *add(const char *name, __VN_Model *father)
{
    __VN_Model *model = VN_modelAllocate(name);
    if (father)
        VN_modelCreateParentship(father, model);
    return model;
}

// Follows VN_modelNextNode from the given model and puts a space behind each name, the last one
// included. The walk is depth first, so the string shows the structure of a tree as well as its
// members.
std::string names(__VN_Model *model)
{
    std::string all;
    for (; model; model = VN_modelNextNode(model))
        all += model->name + std::string(" ");
    return all;
}

// Both strings are allocated, so the node owns them. The size counts the closing zero, which makes
// it 4 for "red". As next is passed in, nested calls build a list from front to back.
__VN_UserNode *note(const char *tag, const char *text, __VN_UserNode *next)
{
    auto *node = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    node->tag = strdup(tag);
    node->size = int32_t(strlen(text) + 1);
    node->data = strdup(text);
    node->next = next;
    return node;
}

} // namespace

TEST(Duplicate, ARootGoesAloneAndAChildTakesItsLaterBrothersAlong)
{
    __VN_Model *root = add("root", nullptr), *other = add("other", nullptr);
    __VN_Model *a = add("a", root), *b = add("b", root);
    add("a1", a);
    add("a2", a);
    add("b1", b);
    // The brother is linked by hand to show that copying a root leaves it out.
    root->brother = other;

    __VN_Model *copy = VN_modelCopy(root, nullptr);
    EXPECT_EQ(names(copy), "root a a1 a2 b b1 ");
    EXPECT_EQ(VN_modelHierarchyFault(copy), nullptr);

    __VN_Model *father = add("father", nullptr);
    // The copy is only returned, not linked, so the caller has to store it as the son. Since a has
    // a father, its later brother b comes along with its own branch.
    father->son = VN_modelCopy(a, father);
    EXPECT_EQ(names(father), "father a a1 a2 b b1 ");
    EXPECT_EQ(VN_modelHierarchyFault(father), nullptr);

    // The first root takes its brother with it, so that one isn't listed. The loop variable is a
    // copy, and the original pointers are stale afterwards.
    for (__VN_Model *gone : {root, copy, father})
        VN_modelDispose(&gone, VN_WITH_BROTHERS);
}

TEST(Duplicate, ATransformationKeepsItsPlaceUnderAnyFather)
{
    __VN_Model *root = add("root", nullptr), *from = add("from", root);
    __VN_Model *stranger = add("stranger", nullptr), *to = add("to", stranger), *free = add("free", nullptr);
    const VN_Vector twice = {2, 2, 2}, turn = {0, 0.5f, 0}, there = {1, 2, 3};
    // The child is set before its father, so its global state must follow when the root changes.
    // Its global scale is then 2 * 2 = 4.
    VN_modelSetState(from, &twice, &turn, &there);
    VN_modelSetState(root, &twice, &turn, &there);
    VN_modelSetState(stranger, &twice, &there, &turn);

    // One target has a scaled and turned father, the other has none. The same global matrix thus
    // needs different local values; without a father the local scale is the global one, 4.
    for (__VN_Model *model : {to, free}) {
        VN_modelCopyTransformation(from, model);
        EXPECT_NEAR(model->gscl.x, 4, 1e-4f);
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 3; ++column)
                EXPECT_NEAR(model->gmat[row][column], from->gmat[row][column], 1e-4f);
    }
    EXPECT_NEAR(free->scal.x, 4, 1e-4f);

    for (__VN_Model *gone : {root, stranger, free})
        VN_modelDispose(&gone, VN_WITHOUT_BROTHERS);
}

TEST(Duplicate, UserDataIsCopiedNodeByNode)
{
    __VN_Model *from = add("from", nullptr), *to = add("to", nullptr);
    from->userData = note("colour", "red", note("size", "10", /*next=*/nullptr));
    from->vrtUserKl = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    from->vrtUserKl->nbPoints = 2;
    // The type must be set before the copy, because it decides how many indexes a point has. Two
    // points with two indexes each make four entries, and the values at 1 and 3 lie in different
    // pairs.
    from->type = VN_MODELTYPE_FACE; // its points are named by contour and point
    from->vrtUserKl->indexes = static_cast<int32_t *>(VN_calloc(4, sizeof(int32_t)));
    from->vrtUserKl->indexes[1] = 42;
    from->vrtUserKl->indexes[3] = 7;
    // This array has one list for each point. The first stays null to show that a point without
    // data is copied as such.
    from->vrtUserData = static_cast<__VN_UserNode **>(VN_calloc(2, sizeof(__VN_UserNode *)));
    from->vrtUserData[1] = note("weight", "heavy", /*next=*/nullptr);

    VN_userDataCopyFromSetup(from->userData, &to->userData);
    VN_vrtPolUserDataCopyFromSetup(from, to);
    VN_modelDispose(&from, VN_WITHOUT_BROTHERS); // the copy shares nothing with the source

    EXPECT_STREQ(to->userData->tag, "colour");
    EXPECT_STREQ(static_cast<char *>(to->userData->next->data), "10");
    EXPECT_EQ(to->userData->next->next, nullptr);
    // Takes the address of the list head and clears it, so that disposing the model later doesn't
    // free the list again.
    VN_userDataDispose(&to->userData);
    EXPECT_EQ(to->userData, nullptr);
    ASSERT_EQ(to->vrtUserKl->nbPoints, 2);
    EXPECT_EQ(to->vrtUserKl->indexes[1], 42);
    EXPECT_EQ(to->vrtUserKl->indexes[3], 7);
    EXPECT_EQ(to->vrtUserData[0], nullptr);
    EXPECT_STREQ(static_cast<char *>(to->vrtUserData[1]->data), "heavy");
    EXPECT_EQ(to->polUserKl, nullptr);
    VN_modelDispose(&to, VN_WITHOUT_BROTHERS);
}
