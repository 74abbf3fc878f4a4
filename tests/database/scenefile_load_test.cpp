/*
 * Saves small scenes and loads them again, from a database, through a stream or element by
 * element. The tests build a town of models, curves and relations, save it, clear the scene and
 * load it. They then compare names, relations and files, since the objects themselves are new
 * after loading. The failing loads check the reverse, that the scene in memory stays as it was.
 */
#include <stdio.h>

#include "core/database/relation.h"
#include "core/database/reldata.h"
#include "core/system/alloc.h"
#include "tests/database/saved_scene.h"

namespace
{

class SceneLoad : public SavedScene
{
  protected:
    // Adding does not hand out the relation, so it is looked up again by its ends and id. The
    // caller can then attach a curve to it.
    VN_ARelation *relate(__VN_Model *from, __VN_Model *to, int id, void *data = nullptr)
    {
        const int inModels = chapter(VN_CHAP_MODELS);
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, inModels, inModels, elemOf(from)->index,
                                         elemOf(to)->index, id, 1, 0, data, 1);
        return VN_elemdictGetRelationFromIds(dict, elemOf(from), id, inModels, elemOf(to)->index, -1);
    }

    // A car that drives on a road until a curve lets it go.
    void makeTown()
    {
        __VN_Model *car = show("car"), *road = show("road");
        show("pond");
        animate(car, translationX, 5);
        car->trans = {1, 2, 3};
        // The record passes to the relation, so it is allocated and not freed here.
        auto *limits = static_cast<VN_RelPosLimData *>(VN_calloc(1, sizeof(VN_RelPosLimData)));
        relate(car, road, 102, limits);
        relate(car, road, 111)->fcvElem = elemOf(animate(car, 196, 1));
        nameScene("town");
    }

    // A function of this name in the class hides the inherited ones, so the using line below is
    // needed to keep elemOf for models.
    int elemOf(fcurve *curve) { return VN_elemdictFindElemByData(dict, chapter(VN_CHAP_ANIMATION), curve); }
    using CurrentScene::elemOf;
};

TEST_F(SceneLoad, GivesTheSceneThatWasSaved)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    clearScene();
    // Switched off on purpose, to see that loading switches it on again.
    VN_addInDictionary = 0;
    ASSERT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ(1, VN_addInDictionary);
    EXPECT_EQ("town", names(VN_CHAP_SCENES)); // no longer "no_name"
    EXPECT_EQ(db, dict->db);

    __VN_Elem *car = elem(VN_CHAP_MODELS, 0);
    EXPECT_EQ(0, car->isNew);
    EXPECT_EQ(3, static_cast<__VN_Model *>(car->data)->trans.z);
    EXPECT_EQ("15000 car1, 11000 activ, 113 etrnx, 111 road1, 102 road1", relations(car));
    const VN_ARelation *drives =
        VN_elemdictGetRelationFromIds(dict, car, 111, chapter(VN_CHAP_MODELS), 2, -1);
    ASSERT_NE(nullptr, drives);
    // An index in the loaded dictionary: the third curve, activ. A reference stored as an index
    // has to fit the new order after loading.
    EXPECT_EQ(2, drives->fcvElem);

    // Nothing in it needs saving, but another database gets the same scene.
    vn_edGetDirtyFlags(dict);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(0, elem(VN_CHAP_MODELS, i)->dirty) << i;
    ASSERT_EQ(1, save(makeDatabase("copy")));
    EXPECT_EQ(read("db/SCENES/town.1-0.dsc"), read("copy/SCENES/town.1-0.dsc"));
    EXPECT_EQ(read("db/ANIMATION/town-car1.1-0.ani"), read("copy/ANIMATION/town-car1.1-0.ani"));
    EXPECT_EQ(read("db/MODELS/town-car1.1-0.hrc"), read("copy/MODELS/town-car1.1-0.hrc"));
}

TEST_F(SceneLoad, ThatFailsLeavesTheSceneAsItWas)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    EXPECT_EQ(0, load(db, "nowhere.1-0"));
    // The "-" is the slot of the scene that could not be loaded. It is emptied again, and the town
    // keeps its place.
    EXPECT_EQ("town -", names(VN_CHAP_SCENES));
    EXPECT_EQ("car1 road1 pond1", names(VN_CHAP_MODELS));
    EXPECT_EQ(1, VN_addInDictionary);

    // An empty scene stays one, and loads the next.
    clearScene();
    EXPECT_EQ(0, load(db, "nowhere.1-0"));
    EXPECT_EQ("no_name", names(VN_CHAP_SCENES));
    EXPECT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ("town", names(VN_CHAP_SCENES));
}

TEST_F(SceneLoad, TakesAStreamAsItWasWritten)
{
    makeTown();
    VN_pDbiout = VN_pDbiin = db;
    const std::string before = names(VN_CHAP_MODELS) + ", " + names(VN_CHAP_ANIMATION);
    for (const bool selectedOnly : {false, true}) {
        // The selection is made in both rounds. In the first one it must make no difference, so
        // the pond is still saved.
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (static_cast<__VN_Model *>(node->data) != models[2]) // the pond
                node->selected = VN_SELECTED_NODE;
        VN_pipe = tmpfile();
        EXPECT_EQ(1, VN_dbSaveScenePIPE(dict, selectedOnly));
        EXPECT_EQ(0, VN_pipedFiles);
        // The models go into the stream, and no file may appear in the database.
        EXPECT_EQ("", filesOf("db/MODELS"));

        // The stream is read from the place where writing ended unless it is wound back.
        rewind(VN_pipe);
        clearScene();
        EXPECT_EQ(1, VN_dbLoadScenePIPE(dict));
        // Loading must use up exactly what was written; a byte left over would mean that the two
        // sides disagree.
        EXPECT_EQ(EOF, getc(VN_pipe));
        fclose(VN_pipe);
        VN_pipe = nullptr;
        EXPECT_EQ("test", names(VN_CHAP_SCENES));
        EXPECT_EQ(selectedOnly ? "car1 road1" : "car1 road1 pond1", names(VN_CHAP_MODELS));
        EXPECT_EQ("car1 etrnx activ", names(VN_CHAP_ANIMATION));
        // The loaded models are new objects. The next round compares with models[2], so the
        // fixture has to take over the new pointers first.
        takeModels();
    }
}

// Elements that the user picks in a database join the scene.
TEST_F(SceneLoad, OfSingleElementsAddsToTheScene)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    clearScene();
    show("tree");
    const int index =
        VN_elemdictAddElem(dict, chapter(VN_CHAP_MODELS), VN_dbScnGetListNode("town-road1.1-0", nullptr, 0),
                           nullptr, nullptr, 0, -1);
    elem(VN_CHAP_MODELS, index)->isNew = 1;
    EXPECT_EQ(1, VN_dbLoadElementsFromDict(dict, db, 0, 0));
    EXPECT_EQ("tree1 road1", names(VN_CHAP_MODELS));
    EXPECT_EQ("no_name", names(VN_CHAP_SCENES));
    auto *road = static_cast<__VN_Model *>(elem(VN_CHAP_MODELS, index)->data);
    ASSERT_NE(nullptr, road);
    // A loaded model must get into the object list as well as the dictionary.
    EXPECT_NE(nullptr, VN_findGlData(list, road, VN_GRAF_MODEL));
    models.push_back(road);
}

} // namespace
