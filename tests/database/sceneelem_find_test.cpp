/*
 * Checks the ways from an object, a graph node or a part back to its element, and from a part to
 * its model. Elements are added by hand with chosen objects and relations, so that a search by the
 * object alone would often be ambiguous. The lookups return the element and write its chapter and
 * index through pointers. Where no element fits, the result is null or -1.
 */
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "tests/database/current_scene.h"

namespace
{

class FindElement : public CurrentScene
{
};

// A spot light or camera has two elements. Relations of the object belong to the element of the interest, whichever was
// added first.
TEST_F(FindElement, TheInterestSpeaksForThePair)
{
    VN_Camera camera = {};
    light spot = {};
    for (const bool interestFirst : {false, true}) {
        const struct {
            VN_ChapKind kind;
            VN_GrafType own, interest;
            int relation;
            void *object;
        } pairs[] = {{VN_CHAP_CAMERAS, VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST, VN_REL_CAMERA_PAIR, &camera},
                     {VN_CHAP_LIGHTS, VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST, VN_REL_LIGHT_PAIR, &spot}};
        for (const auto &pair : pairs) {
            // Both elements carry the same object, so a search by object finds two candidates. The
            // relation added below, from own to interest, is what tells them apart.
            const int first = add(pair.kind, "first", pair.object),
                      second = add(pair.kind, "second", pair.object);
            const int own = interestFirst ? second : first, interest = interestFirst ? first : second;
            VN_elemdictAddRelation(dict, &VN_RD, own, interest, pair.relation, 1, 0);

            int chapterIndex = -1, index = -1;
            __VN_GrafNode node = {};
            node.data = pair.object;
            for (const VN_GrafType type : {pair.own, pair.interest}) {
                node.type = type;
                EXPECT_EQ(elem(pair.kind, interest),
                          VN_elemdictFindElemFromGrafNode(&node, &chapterIndex, &index));
                EXPECT_EQ(interest, index);
                // The first lookup gives the interest for either node type. This second one
                // follows the type of the node and can give the object's own element.
                const int expected = type == pair.own ? own : interest;
                EXPECT_EQ(elem(pair.kind, expected),
                          VN_elemdictFindTrueElemFromGrafNode(&node, &chapterIndex, &index));
                EXPECT_EQ(expected, index);
                EXPECT_EQ(chapter(pair.kind), chapterIndex);
            }
            // The next round adds the same objects again, and leftovers would put four elements on
            // one object.
            VN_elemdictDeleteChapterElems(dict, chapter(pair.kind), -1);
        }
    }
}

TEST_F(FindElement, ALightWithoutInterestHasOne)
{
    light point = {};
    const int index = add(VN_CHAP_LIGHTS, "point", &point);
    int foundIndex = -1;
    EXPECT_EQ(elem(VN_CHAP_LIGHTS, index), VN_edGetElemFromLight(&point, &foundIndex));
    EXPECT_EQ(index, foundIndex);
    // Without a pair, the index is returned unchanged.
    EXPECT_EQ(index, VN_edGetLigFromLigInt(index));
}

TEST_F(FindElement, AModelNeverTakesTheElementOfAnother)
{
    __VN_Model *old = addModel("old");
    const int index = old->elem;
    vn_elemdictFreeElement(dict, chapter(VN_CHAP_MODELS), index);
    int foundIndex = -1;
    EXPECT_EQ(nullptr, VN_edGetElemFromModel(old, &foundIndex));

    __VN_Model *heir = addModel("heir");
    // The new model has taken over the freed slot. An index kept in the old model would now lead
    // to the heir, so a lookup has to compare the object as well.
    ASSERT_EQ(index, heir->elem);
    EXPECT_EQ(nullptr, VN_edGetElemFromModel(old, &foundIndex));
    EXPECT_EQ(-1, foundIndex);

    // The models by which an instance is drawn have the element of their master.
    __VN_Model *expansion = newModel("expansion");
    expansion->elem = index;
    // This flag makes the lookup accept an element whose object is another model, which it refused
    // for old above.
    expansion->flags |= VN_MARK_SHARES_GEOMETRY;
    EXPECT_EQ(vn_elementOf(heir), VN_edGetElemFromModel(expansion, &foundIndex));
    expansion->flags = 0;
}

TEST_F(FindElement, GraphNodesWithoutElementGiveNothing)
{
    __VN_GrafNode node = {};
    // The value 7 shows whether an output was written: a null node leaves the chapter as it is,
    // whereas a node type without an element sets both outputs to -1.
    int chapter = 7, index = 7;
    EXPECT_EQ(nullptr, VN_elemdictFindElemFromGrafNode(nullptr, &chapter, &index));
    EXPECT_EQ(7, chapter);
    for (const VN_GrafType type : {VN_GRAF_FCURVE, VN_GRAF_PICTURE}) {
        node.type = type;
        EXPECT_EQ(nullptr, VN_elemdictFindElemFromGrafNode(&node, &chapter, &index));
        EXPECT_EQ(-1, chapter);
        EXPECT_EQ(-1, index);
    }

    // A scene has an element, but no object.
    VN_elemdictCreateDefaultDsc(dict);
    node.type = VN_GRAF_SCENE;
    EXPECT_EQ(elem(VN_CHAP_SCENES, 0), VN_elemdictFindElemFromGrafNode(&node, &chapter, &index));
}

TEST_F(FindElement, PartsKnowTheirModel)
{
    __VN_Model *model = addModel("box"), *other = addModel("ball");
    int lattice = 0;
    // The two elements share one object, so the model can't be found through it. The relations
    // decide: n belongs to the box and b to the ball.
    const int node = add(VN_CHAP_LATTICES, "n", &lattice), branch = add(VN_CHAP_LATTICES, "b", &lattice);
    VN_elemdictAddRelation(dict, &VN_RD, model->elem, node, VN_REL_NODE_LATTICE, 1, 0);
    VN_elemdictAddRelation(dict, &VN_RD, other->elem, branch, VN_REL_BRANCH_LATTICE, 1, 0);
    EXPECT_EQ(model->elem, VN_edGetMdlFromLat(node));
    EXPECT_EQ(other->elem, VN_edGetMdlFromLat(branch));
    // The chapter has two lattices, so this index is out of range and gives -1.
    EXPECT_EQ(-1, VN_edGetMdlFromLat(99));

    kluster left = {}, right = {};
    left.next = &right;
    model->klusters = &left;
    const int index = add(VN_CHAP_CLUSTERS, "right", &right);
    // The cluster is second in the model's list, so the search must go on past left. The ball has
    // no clusters and gives null for the same valid index.
    EXPECT_EQ(&right, VN_edGetClusterFromModel(vn_elementOf(model), index));
    EXPECT_EQ(nullptr, VN_edGetClusterFromModel(vn_elementOf(other), index));
    // The clusters are local variables, so the model must let go of them before it is disposed of.
    model->klusters = nullptr;
}

} // namespace
