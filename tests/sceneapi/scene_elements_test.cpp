/*
 * Tests how a client counts and lists the elements of a scene, and how scenes are named. The
 * content is made in the scene `other` while `own` is the current one, so the functions must work
 * on the scene they are given. A client asks for a number first and then passes it with an array
 * to the matching list function, which answers QLN_ERR_COUNT when the number is wrong. expectList
 * checks this rule for many list functions, with arrays that are too short, right and too long.
 */
#include <string.h>

#include <vector>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/matter/light_types.h"
#include "core/model/model.h"
#include "sceneapi/cluster.h"
#include "sceneapi/element.h"
#include "sceneapi/light.h"
#include "sceneapi/material.h"
#include "sceneapi/shape.h"
#include "sceneapi/texture.h"
#include "tests/sceneapi/models.h"

namespace
{

TEST_F(Scenes, ListTheirElementsWithoutBecomingCurrent)
{
    for (const char *name : {"cube", "ball", "cone"})
        add(other, VN_modelAllocate(name));
    // The ball is marked as deleted but its slot stays, so the living models have the element
    // numbers 0 and 2. A list that took the position for the element number would give 1 for the
    // cone.
    VN_ElemDict *dict = VN_elemDicts[other.dictIndex];
    VN_elemdictElementSetDeleteFlag(dict, dict->chapters[chapters::models].elems[1], chapters::models,
                                    /*index=*/1, /*del=*/1, nullptr, nullptr, /*freeSlot=*/0);

    int nb = 0;
    EXPECT_EQ(0, QLN_sceneGetNbModels(&other, &nb));
    EXPECT_EQ(2, nb);

    // No element has -7, so a handle that still shows it was not written.
    QLN_Elem els[4];
    for (QLN_Elem &el : els)
        QLN_elemInit(&el, -7, -7, -7, -7);
    // There is room for one of two models: the call reports the wrong number, yet fills the one
    // handle and leaves the next alone.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneGetModels(&other, 1, els));
    EXPECT_EQ(0, els[0].elemid);
    EXPECT_EQ(-7, els[1].elemid);
    EXPECT_EQ(0, QLN_sceneGetModels(&other, 2, els));
    EXPECT_EQ(2, els[1].elemid);
    // Four handles are announced but only two models are left, so the third handle must stay as it
    // was.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneGetModels(&other, 4, els));
    EXPECT_EQ(-7, els[2].elemid);
    EXPECT_TRUE(isCurrent(own));

    const QLN_Scene wrong = {99999, 198, 199, {}};
    said().clear();
    EXPECT_EQ(QLN_ERR_SCENE, QLN_sceneGetNbModels(&wrong, &nb));
    EXPECT_EQ("71 QLN_sceneGetNbModels(): Invalid Scene referenced|", said());
}

TEST_F(Models, AreListedApartFromElementsOfOtherKinds)
{
    const QLN_Elem box = cube();
    const int corners[] = {0, 1};
    // The kinds get from one to six elements, and the waves none. As no two numbers are equal, a
    // function that looks into the chapter of another kind shows up by its count.
    std::vector<QLN_Elem> models = {box}, lights(2), materials(3), textures(4), solids(5), clusters(6);
    for (QLN_Elem &made : lights)
        ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_SPOT, &made)) << said();
    for (QLN_Elem &made : materials)
        ASSERT_EQ(0, QLN_materialCreate(&other, &made)) << said();
    for (QLN_Elem &made : textures)
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &made)) << said();
    for (QLN_Elem &made : solids)
        ASSERT_EQ(0, QLN_texture3DCreate(&other, &made)) << said();
    for (QLN_Elem &made : clusters)
        ASSERT_EQ(0, QLN_modelAddCluster(&other, &box, 2, corners, &made)) << said();

    const struct {
        const char *what;
        int (*count)(const QLN_Scene *, int *);
        int (*list)(const QLN_Scene *, int, QLN_Elem *);
        std::vector<QLN_Elem> made;
    } kinds[] = {{"models", QLN_sceneGetNbModels, QLN_sceneGetModels, models},
                 {"lights", QLN_sceneGetNbLights, QLN_sceneGetLights, lights},
                 {"materials", QLN_sceneGetNbMaterials, QLN_sceneGetMaterials, materials},
                 {"textures", QLN_sceneGetNbTexture2D, QLN_sceneGetTexture2D, textures},
                 {"solid textures", QLN_sceneGetNbTexture3D, QLN_sceneGetTexture3D, solids},
                 {"clusters", QLN_sceneGetNbClusters, QLN_sceneGetClusters, clusters},
                 {"waves", QLN_sceneGetNbWaves, QLN_sceneGetWaves, {}}};
    for (const auto &kind : kinds) {
        // For the waves 0 is right, so the count must start with something else.
        int count = -1;
        EXPECT_EQ(0, kind.count(&other, &count)) << kind.what;
        EXPECT_EQ(int(kind.made.size()), count) << kind.what;
        // One handle more than needed keeps data() a valid pointer for the waves, whose list has
        // no items.
        std::vector<QLN_Elem> elements(kind.made.size() + 1);
        EXPECT_EQ(0, kind.list(&other, count, elements.data())) << kind.what << said();
        for (size_t i = 0; i < kind.made.size(); ++i) {
            EXPECT_EQ(kind.made[i].chapid, elements[i].chapid) << kind.what;
            EXPECT_EQ(kind.made[i].elemid, elements[i].elemid) << kind.what;
        }
    }
}

// With the right number, a list is complete. Else the function tells it, gives as many items as there are and fit, and
// writes nothing behind them.
template <class Item, class Fill>
static void expectList(const char *what, int length, Fill fill)
{
    SCOPED_TRACE(what);
    Item untouched;
    memset(&untouched, 0x5a, sizeof untouched);
    const auto isUntouched = [&](const Item &item) { return memcmp(&item, &untouched, sizeof item) == 0; };
    for (const int room : {length - 1, length, length + 1}) {
        // Even with the largest room, length + 1, two items lie behind it. For a length of 3 there
        // are 6 items, and with room for 4 the last two must stay untouched.
        std::vector<Item> items(size_t(length) + 3, untouched);
        EXPECT_EQ(room == length ? 0 : int(QLN_ERR_COUNT), fill(room, items.data())) << room;
        // With length 3 and room 2, items 0 and 1 must be written and 2 to 5 untouched. With room
        // 4, item 3 is not checked, as it is within the room but there is no element for it.
        for (int i = 0; i < int(items.size()); ++i)
            if (i < std::min(room, length) || i >= room) {
                EXPECT_EQ(i >= room, isUntouched(items[size_t(i)])) << room << ", item " << i;
            }
    }
}

TEST_F(Models, FillListsAsFarAsTheCallerHasRoom)
{
    const QLN_Elem group = cube(), first = cube(), second = cube(), third = cube();
    for (const QLN_Elem *child : {&first, &second, &third})
        ASSERT_EQ(0, QLN_modelSetParent(&other, child, &group)) << said();
    QLN_Elem looks, textures[4], cluster;
    ASSERT_EQ(0, QLN_materialCreate(&other, &looks));
    ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &first, &looks)) << said();
    // The first two textures belong to the material and the others to the model itself, so both
    // lists have two.
    for (int i = 0; i < 4; ++i) {
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &textures[i]));
        ASSERT_EQ(0, i < 2 ? QLN_materialRelationCreateT2DLoc(&other, &looks, &textures[i])
                           : QLN_modelRelationCreateT2DGlb(&other, &first, &textures[i]))
            << said();
    }
    const int corners[] = {0, 2, 5};
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &first, 3, corners, &cluster)) << said();
    std::vector<QLN_DVector> points(8);
    // Three rounds give the second cube three shapes and the cluster three keys. A key takes only
    // the first three of the points, one for each corner of the cluster.
    for (const float time : {0, 1, 2}) {
        int number;
        points[0].y = time;
        ASSERT_EQ(0, QLN_modelAddShape(&other, &second, time, 8, points.data(), &number)) << said();
        ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &first, &cluster, time, 3, points.data(), &number))
            << said();
    }

    const QLN_Scene *scene = &other;
    expectList<QLN_Elem>("models", 4, [=](int n, auto *list) { return QLN_sceneGetModels(scene, n, list); });
    expectList<QLN_Elem>("children", 3,
                         [&](int n, auto *list) { return QLN_modelGetChildren(scene, &group, n, list); });
    // A model is not its own sibling, which leaves two of the three children.
    expectList<QLN_Elem>("siblings", 2,
                         [&](int n, auto *list) { return QLN_modelGetSiblings(scene, &first, n, list); });
    expectList<QLN_Elem>("textures of a material", 2, [&](int n, auto *list) {
        return QLN_materialRelationGetT2DLocElements(scene, &looks, n, list);
    });
    expectList<QLN_Elem>("textures of a model", 2, [&](int n, auto *list) {
        return QLN_modelRelationGetT2DGlbElements(scene, &first, n, list);
    });
    expectList<QLN_Elem>("weights of shapes", 3, [&](int n, auto *list) {
        return QLN_modelFcurveGetShapeWeights(scene, &second, n, list);
    });
    expectList<QLN_Elem>("weights of cluster keys", 3, [&](int n, auto *list) {
        return QLN_modelFcurveGetClusterWeights(scene, &first, &cluster, n, list);
    });
    expectList<int>("points of a cluster", 3, [&](int n, auto *list) {
        return QLN_modelGetClusterVertexIndices(scene, &first, &cluster, n, list);
    });
    expectList<QLN_DVector>("points of a cluster key", 3, [&](int n, auto *list) {
        return QLN_modelGetClusterKeyVertices(scene, &first, &cluster, 1, n, list);
    });
    expectList<QLN_DVector>("points", 8, [&](int n, auto *list) {
        return QLN_modelGetVertices(scene, &first, QLN_GEOM_ORIGINAL, 0, n, list);
    });
    expectList<int>("tags", 8,
                    [&](int n, auto *list) { return QLN_modelGetVerticesTagged(scene, &first, n, list); });
    // A cube has 8 points, 6 polygons, 12 edges and, with two triangles for each polygon, 12
    // triangles.
    expectList<QLN_SubElem>("handles of points", 8, [&](int n, auto *list) {
        return QLN_modelGetCtrlVertices(scene, &first, QLN_GEOM_ORIGINAL, 0, n, list);
    });
    expectList<QLN_SubElem>("polygons", 6, [&](int n, auto *list) {
        return QLN_meshGetPolygons(scene, &first, QLN_GEOM_ORIGINAL, 0, n, list);
    });
    expectList<QLN_SubElem>("edges", 12, [&](int n, auto *list) {
        return QLN_meshGetEdges(scene, &first, QLN_GEOM_ORIGINAL, 0, n, list);
    });
    expectList<QLN_SubElem>("triangles", 12, [&](int n, auto *list) {
        return QLN_modelGetTriangles(scene, &first, QLN_GEOM_ORIGINAL, 0, n, list);
    });
    // The 24 corners are four for each of the 6 polygons, and not three for each of the 12
    // triangles, which would be 36.
    expectList<QLN_DVector>("corners of triangles", 24, [&](int n, auto *list) {
        return QLN_modelGetTriVertices(scene, &first, n, list);
    });
}

// The scene's camera has an element, and so has its interest.
TEST_F(Scenes, CountACameraAndItsInterestAsOne)
{
    ASSERT_EQ(2, VN_elemDicts[own.dictIndex]->chapters[chapters::cameras].nbElems);
    int nb = 0;
    EXPECT_EQ(0, QLN_sceneGetNbCameras(&own, &nb));
    EXPECT_EQ(1, nb);
    QLN_Elem el;
    EXPECT_EQ(0, QLN_sceneGetCameras(&own, 1, &el));
    EXPECT_EQ(1, el.elemid) << "the interest heads the pair";
    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneGetCameras(&own, 0, &el));
}

TEST_F(Scenes, HaveNames)
{
    // Both variables start with other contents, so a call that returns 0 without writing is
    // noticed.
    int length = 7;
    char text[8] = "before";
    EXPECT_EQ(0, QLN_sceneGetPrefixLength(&other, &length));
    EXPECT_EQ(0, length);
    EXPECT_EQ(0, QLN_sceneGetPrefix(&other, sizeof text, text));
    EXPECT_STREQ("", text);

    ASSERT_EQ(0, QLN_sceneSetName(&other, "opening"));
    // The second call finds the name in use by the scene itself, which must not count as a clash.
    ASSERT_EQ(0, QLN_sceneSetName(&other, "opening")); // as tools do after loading
    ASSERT_EQ(0, QLN_sceneSetPrefix(&other, "first"));
    EXPECT_EQ(0, QLN_sceneGetNameLength(&other, &length));
    EXPECT_EQ(7, length);
    // The name has 7 letters and needs 8 bytes with its final zero, so 7 are refused. The prefix
    // with its 5 letters fits exactly into 6.
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneGetName(&other, 7, text));
    EXPECT_STREQ("", text);
    EXPECT_EQ(0, QLN_sceneGetName(&other, 8, text));
    EXPECT_STREQ("opening", text);
    EXPECT_EQ(0, QLN_sceneGetPrefix(&other, 6, text));
    EXPECT_STREQ("first", text);

    // Without any room, not even a final zero may be written.
    char untouched = 'x';
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneGetPrefix(&other, 0, &untouched));
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneGetPrefix(&other, -5, &untouched));
    EXPECT_EQ('x', untouched);

    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSetName(&other, ""));
    EXPECT_TRUE(isCurrent(own));
}

// Scenes included by a scene are in the same chapter.
TEST_F(Scenes, KeepTheirNameWhenTheNewOneIsTaken)
{
    // The new entry is just a list node with a name, which is enough to take that name.
    VN_elemdictAddElem(VN_elemDicts[other.dictIndex], chapters::scenes, vn_dbListNodeNamed(nullptr, "street"),
                       nullptr, nullptr, 0, -1);
    ASSERT_EQ(0, QLN_sceneSetName(&other, "opening"));
    said().clear();
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSetName(&other, "street"));
    EXPECT_EQ("4 Given name is already in use.|", said());
    char name[20];
    QLN_sceneGetName(&other, sizeof name, name);
    EXPECT_STREQ("opening", name);
}

} // namespace
