/*
 * Builds small scenes of models and checks how relations between their elements are stored, found,
 * walked and removed. A test first adds rules, which give a relation type its rank, its limit and
 * the groups it is stored in, and then relations, which are accepted or refused by these rules. A
 * relation stands in the forward list of its source and in the backward list of its destination,
 * so many tests look at both ends. The rules and the dictionary belong to the fixture and are
 * shared by all its helpers.
 */
#include "scene_fixture.h"

#include <vector>

#include "core/database/relation_types.h"

// A mark for "any number" rather than a real maximum: NoLimitIsNoLimit adds 33000 relations under
// it and expects all of them to be kept.
static const int noLimit = 32767;

class Relations : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        // The six models get the indices 0 to 5, and the tests use these numbers directly. Index 9
        // therefore doesn't exist unless a test adds more models.
        for (const char *name : {"a", "b", "c", "d", "e", "f"})
            addModel(name);
    }

    // Returns 1 also for a relation that the rules refuse, and 0 only for invalid input. So a test
    // has to look at the stored lists to learn whether something was added. Positions count from
    // 1; with 0 the relation goes behind those of the same rank.
    int relate(int source, int dest, int id, int position = 0)
    {
        return VN_elemdictAddRelation(&dict, &rules, source, dest, id, 1, position);
    }

    // Uses the same group for both ends and passes it on unchecked, so that a test can also try
    // invalid groups.
    int relateNumbered(int source, int dest, int id, int serial, int group = VN_RELGR_TRANSFO)
    {
        const int models = chapter(VN_CHAP_MODELS);
        return VN_elemdictAddSerialRelation(&dict, &rules, models, models, group, group, source, dest, id,
                                            serial, 1, 0, nullptr, 1, 0);
    }

    // The elements at the other end of the relations, in stored order.
    std::vector<int> stored(int index, bool forward, int group = VN_RELGR_TRANSFO)
    {
        // The group is a plain array index here, so it must be a valid one.
        const VN_RelList &list = (forward ? model(index)->forward : model(index)->backward).groups[group];
        std::vector<int> others;
        for (int i = 0; i < list.nbRels; ++i)
            others.push_back(list.rels[i]->elem);
        return others;
    }

    std::vector<int> related(int index, int id)
    {
        std::vector<int> others;
        int other;
        // Searches through the dictionary's functions instead of reading the arrays as stored()
        // does. The variable that receives the other element's index is passed on unchanged to the
        // next call, and it is read only after a relation was found.
        for (auto *e = VN_elemdictFindRelatedElem(&dict, model(index), /*fwd=*/1, VN_RELGR_TRANSFO, id, -1,
                                                  nullptr, &other);
             e; e = VN_elemdictFindNextRelatedElem(&dict, model(index), /*fwd=*/1, VN_RELGR_TRANSFO, id, -1,
                                                   nullptr, &other))
            others.push_back(other);
        return others;
    }
};

using Others = std::vector<int>;

// The second argument of addRule is the rank. Rank 1 puts element 2 first although it came second,
// rank 3 gives 3 and 4 in the order they were added, and rank 5 puts element 1 last.
TEST_F(Relations, StandInOrderOfRankAtBothEnds)
{
    addRule(501, 5, noLimit);
    addRule(101, 1, noLimit);
    addRule(301, 3, noLimit);
    relate(0, 1, 501);
    relate(0, 2, 101);
    relate(0, 3, 301);
    relate(0, 4, 301);

    EXPECT_EQ(stored(0, true), (Others{2, 3, 4, 1}));
    EXPECT_EQ(stored(4, false), (Others{0}));
    EXPECT_EQ(related(0, 301), (Others{3, 4}));
}

TEST_F(Relations, ARefusedOneChangesNothingButIsNoError)
{
    addRule(VN_REL_PARENT_LINK, 1, 1);
    addRule(VN_REL_MODEL_MATERIAL, 2, noLimit);
    // The limit of 1 counts for the source, so the second parent is dropped while the call still
    // returns 1.
    EXPECT_EQ(relate(0, 1, VN_REL_PARENT_LINK), 1);
    EXPECT_EQ(relate(0, 2, VN_REL_PARENT_LINK), 1) << "the source has its one parent";
    EXPECT_EQ(relate(0, 3, VN_REL_MODEL_MATERIAL), 1);
    EXPECT_EQ(relate(0, 3, VN_REL_MODEL_MATERIAL), 1) << "there already";

    EXPECT_EQ(stored(0, true), (Others{1, 3}));
    EXPECT_EQ(stored(2, false), Others());
    // The backward list too must have a single entry after two calls for the same pair.
    EXPECT_EQ(stored(3, false), (Others{0}));

    // Invalid input gives 0, by which a caller can tell it from a refusal.
    EXPECT_EQ(relate(0, 9, VN_REL_MODEL_MATERIAL), 0) << "no such element";
    EXPECT_EQ(relate(0, 3, 999), 0) << "no such type";
}

TEST_F(Relations, APositionCountsAmongItsOwnType)
{
    addRule(VN_REL_TWO_POINT_CONSTRAINT, 1, 4);
    relate(0, 1, VN_REL_TWO_POINT_CONSTRAINT);
    relate(0, 2, VN_REL_TWO_POINT_CONSTRAINT);
    // Position 2 is between the two that are there: 1, 2 becomes 1, 3, 2.
    relate(0, 3, VN_REL_TWO_POINT_CONSTRAINT, 2);
    EXPECT_EQ(stored(0, true), (Others{1, 3, 2}));
    // The limit is 4 and only three are stored, so it is the existing pair that stops this one. A
    // position given for an existing relation doesn't move it.
    relate(0, 2, VN_REL_TWO_POINT_CONSTRAINT, 1);
    EXPECT_EQ(stored(0, true), (Others{1, 3, 2})) << "there already, though behind that position";
}

// Relations come from files: wrong chapters and groups must not lead to accesses outside the arrays.
TEST_F(Relations, BadChaptersAndGroupsAreRefused)
{
    addRule(VN_REL_POSITION_CONSTRAINT, chapter(VN_CHAP_MODELS), -10, VN_RELGR_TRANSFO, VN_RELGR_TRANSFO, 1,
            noLimit);
    EXPECT_EQ(relate(0, 1, VN_REL_POSITION_CONSTRAINT), 0) << "the destination's chapter is open";
    // The call leaves open the chapter that the rule states, and states the one that the rule
    // leaves open. Together both are known, so the relation is accepted.
    EXPECT_EQ(VN_elemdictAddUnCompleteRelation(&dict, &rules, -10, chapter(VN_CHAP_MODELS), 0, 1,
                                               VN_REL_POSITION_CONSTRAINT, 1, 0, nullptr, 1),
              1);
    // A group serves as an array index in the element, so 6 and -1 must be refused before any list
    // is touched.
    EXPECT_EQ(relateNumbered(0, 1, VN_REL_POSITION_CONSTRAINT, 1, 6), 0);
    EXPECT_EQ(relateNumbered(0, 1, VN_REL_POSITION_CONSTRAINT, 1, -1), 0);
}

// A type without limit must also work in a very large scene.
TEST_F(Relations, NoLimitIsNoLimit)
{
    addRule(VN_REL_SELECTIVE_MODELS, 1, noLimit);
    // 33000 is above noLimit and also above what a signed 16-bit counter can hold. A new model for
    // each relation makes sure that none is refused as a duplicate.
    for (int i = 0; i < 33000; ++i)
        relate(0, addModel("m"), VN_REL_SELECTIVE_MODELS);
    EXPECT_EQ(VN_elemdictRelationsCount(&dict, model(0), 1, VN_RELGR_TRANSFO, VN_RELGR_TRANSFO,
                                        VN_REL_SELECTIVE_MODELS, -1),
              33000);
}

// Long groups aren't searched for each new relation. Still no relation may be in a group twice, and a removed one can
// be added again.
TEST_F(Relations, OfManyWithManyStandOnce)
{
    const int id = VN_REL_MODEL_MATERIAL, count = 60;
    addRule(id, 1, noLimit);
    // Indices grow by one from the fixture's six models, so this stops when the last model has
    // index 59.
    while (addModel("m") < count - 1)
        ;
    // Both orders make the same 3600 pairs. By source, the forward list of one element is filled
    // before the next; otherwise it is the backward list. So the check for duplicates meets a long
    // list at either end.
    const auto joinAll = [&](bool bySource) {
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < count; ++j)
                bySource ? relate(i, j, id) : relate(j, i, id);
    };
    // Only the first pass adds new pairs. The other two repeat them in both orders, and the lists
    // must stay at 60.
    for (const bool bySource : {true, false, true}) {
        joinAll(bySource);
        for (int i = 0; i < count; ++i) {
            EXPECT_EQ(stored(i, true).size(), size_t(count)) << i;
            EXPECT_EQ(stored(i, false).size(), size_t(count)) << i;
        }
        // These two exist already. They make element 3 the latest source before one of its
        // relations is removed, so anything remembered about it must be brought up to date by the
        // removal.
        relate(3, 8, id);
        relate(3, 9, id);
        VN_elemdictRemoveRelationPair(&dict, &rules, 3, 7, id, 1, 0);
        EXPECT_EQ(stored(3, true).size(), size_t(count - 1));
        // The first call must add the pair again, at the end of its rank, and the second must find
        // it there.
        relate(3, 7, id);
        relate(3, 7, id);
        EXPECT_EQ(stored(3, true).back(), 7);
        EXPECT_EQ(stored(3, true).size(), size_t(count));
    }
}

TEST_F(Relations, WalksNestWithTheirOwnCursors)
{
    int objects[3];
    addRule(VN_REL_PARENT_LINK, 1, 1);
    for (int i = 1; i <= 3; ++i) {
        // The walk returns the data of the elements and ends at null, so elements without data
        // would stop it. Only the addresses matter; the integers are never read.
        model(i)->data = &objects[i - 1];
        relate(i, 0, VN_REL_PARENT_LINK);
    }

    int pairs = 0, outer, inner;
    auto first = [&](int *cursor) {
        return VN_elemdictGetFirstRelatedElem(&dict, model(0), /*fwd=*/0, VN_RELGR_TRANSFO,
                                              VN_REL_PARENT_LINK, -1, /*related=*/nullptr, cursor);
    };
    auto next = [&](int *cursor) {
        return VN_elemdictGetNextRelatedElem(&dict, model(0), /*fwd=*/0, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK,
                                             -1, /*related=*/nullptr, cursor);
    };
    // Three children in both loops give 3 * 3 = 9 pairs. With one cursor for both, the inner walk
    // would also bring the outer one to its end.
    for (void *a = first(&outer); a; a = next(&outer))
        for (void *b = first(&inner); b; b = next(&inner))
            ++pairs;
    EXPECT_EQ(pairs, 9);
}

TEST_F(Relations, NumberedOnesAreWalkedRunByRun)
{
    addRule(VN_REL_SHADER_REFERENCE, 1, noLimit);
    relateNumbered(0, 1, VN_REL_SHADER_REFERENCE, 7);
    relateNumbered(0, 2, VN_REL_SHADER_REFERENCE, 8);
    relateNumbered(0, 3, VN_REL_SHADER_REFERENCE, 7);
    // Elements 0 and 1 are joined already under 7. Another serial makes this a relation of its
    // own, not a duplicate.
    relateNumbered(0, 1, VN_REL_SHADER_REFERENCE, 9);
    EXPECT_EQ(stored(0, true), (Others{1, 3, 2, 1})) << "a run stays together";

    int group = 0;
    // Steps to another run, which is a row of relations with the same serial. 0 stands for "no
    // more runs", so the serials used here must not be 0.
    auto next = [&](bool forward, bool restart) {
        const VN_ARelation *rel = VN_elemdictFindSerialRelation(&dict, model(0), VN_REL_SHADER_REFERENCE,
                                                                &group, -1, forward, restart);
        return rel ? rel->serial : 0;
    };
    EXPECT_EQ(next(true, true), 7);
    EXPECT_EQ(next(true, false), 8);
    EXPECT_EQ(next(true, false), 9);
    EXPECT_EQ(next(false, false), 8);
    EXPECT_EQ(next(false, false), 7);
    // The run of 7 holds the elements 1 and 3. Walking backwards reaches 3 first, but the current
    // relation must be the start of the run.
    EXPECT_EQ(VN_elemdictGetCurRelation(&dict, model(0), 1, VN_RELGR_TRANSFO)->elem, 1)
        << "the run's first one";
    EXPECT_EQ(next(false, false), 0);

    int index;
    VN_ARelation *rel = VN_elemdictSetRelToSerialid(&dict, model(0), VN_REL_SHADER_REFERENCE, 8, /*fwd=*/1);
    // Counts runs, not relations: 7, 8 and 9 make 3, though four relations are stored. The index
    // counts from 1, so serial 8 is number 2.
    EXPECT_EQ(VN_elemdictSerialRelCount(&dict, model(0), VN_REL_SHADER_REFERENCE, rel, &index), 3);
    EXPECT_EQ(index, 2);

    // Both relations of run 7 go. Element 1 keeps its backward entry because serial 9 also leads
    // to it.
    VN_elemdictRemoveSerialRelId(&dict, &rules, chapter(VN_CHAP_MODELS), 0, VN_REL_SHADER_REFERENCE, 7);
    EXPECT_EQ(stored(0, true), (Others{2, 1}));
    EXPECT_EQ(stored(3, false), Others());
    EXPECT_EQ(stored(1, false), (Others{0}));
}

// Some links are stored under two rules with different groups. One call must remove both.
TEST_F(Relations, APairIsRemovedUnderAllItsRules)
{
    const int models = chapter(VN_CHAP_MODELS);
    addRule(VN_REL_NODE_CURVE_FITTING, models, models, VN_RELGR_GEOM, VN_RELGR_GEOM, 1, 1);
    addRule(VN_REL_NODE_CURVE_FITTING, models, models, VN_RELGR_GEOM, VN_RELGR_TRANSFO, 1, 1);
    VN_elemdictAddRelation(&dict, &rules, 0, 1, VN_REL_NODE_CURVE_FITTING, 1, 0);
    VN_elemdictAddRelation(&dict, &rules, 0, 1, VN_REL_NODE_CURVE_FITTING, 2, 0);
    // Both rules have the same group at the source and differ only at the destination, so element
    // 1 stands twice in this list.
    ASSERT_EQ(stored(0, true, VN_RELGR_GEOM), (Others{1, 1}));

    EXPECT_EQ(VN_elemdictRemoveRelationPair(&dict, &rules, 0, 1, VN_REL_NODE_CURVE_FITTING, 1, 0), 1);
    EXPECT_EQ(stored(0, true, VN_RELGR_GEOM), Others());
    EXPECT_FALSE(VN_elemdictIsElemUsed(model(1), 0));
}

TEST_F(Relations, AFreedElementLeavesNoneBehind)
{
    addRule(VN_REL_PARENT_LINK, 1, 1);
    addRule(VN_REL_MODEL_DYNAMICS, 2, 1);
    relate(1, 0, VN_REL_PARENT_LINK);
    relate(2, 0, VN_REL_PARENT_LINK);
    relate(0, 3, VN_REL_PARENT_LINK);
    // It stands in the forward and the backward list of the same element, so removing it at one
    // end changes the other list of the element that is being freed.
    relate(0, 0, VN_REL_MODEL_DYNAMICS); // a relation of the element with itself
    free(VN_CHAP_MODELS, 0);

    for (int i = 1; i <= 3; ++i) {
        EXPECT_EQ(stored(i, true), Others());
        EXPECT_EQ(stored(i, false), Others());
    }
    // The freed slot is used again. Relations left in it would now belong to the new element.
    EXPECT_EQ(addModel("new"), 0);
    EXPECT_EQ(stored(0, true), Others());
}

TEST_F(Relations, ASharedElementOnlyLosesTheGivenParent)
{
    addRule(VN_REL_MODEL_MATERIAL, 1, noLimit);
    relate(0, 2, VN_REL_MODEL_MATERIAL);
    relate(1, 2, VN_REL_MODEL_MATERIAL);

    // Cleared by hand, since the relations were added before; the 1 below must come from the
    // deletion.
    dict.updList.dirty = 0;
    VN_elemdictSetDeleteElem(&dict, chapter(VN_CHAP_MODELS), model(2), 2, 0, /*keepIfShared=*/1,
                             /*freeSlot=*/1);
    EXPECT_EQ(dict.updList.dirty, 1) << "a relation less to evaluate";
    EXPECT_EQ(model(2)->deleteState, VN_ELEM_LIVE);
    EXPECT_EQ(stored(2, false), (Others{1}));
    EXPECT_EQ(stored(0, true), Others());

    // Element 1 was the last one to use it, so now the element itself goes, even with
    // keepIfShared.
    VN_elemdictSetDeleteElem(&dict, chapter(VN_CHAP_MODELS), model(2), 2, 1, /*keepIfShared=*/1,
                             /*freeSlot=*/1);
    EXPECT_EQ(model(2)->deleteState, VN_ELEM_FREE) << "nobody else needs it";
}

// The curve that switches a relation is deleted together with the relation.
TEST_F(Relations, TheActivationCurveGoesWithItsRelation)
{
    addRule(VN_REL_MODEL_MATERIAL, 1, noLimit);
    relate(0, 1, VN_REL_MODEL_MATERIAL);
    const int curve = add(VN_CHAP_ANIMATION, "activ");
    // The two ends have records of their own, so the curve is entered in both.
    model(0)->forward.groups[VN_RELGR_TRANSFO].rels[0]->fcvElem = curve;
    model(1)->backward.groups[VN_RELGR_TRANSFO].rels[0]->fcvElem = curve;

    VN_elemdictRemoveRelationId(&dict, &rules, 0, VN_REL_MODEL_MATERIAL);
    EXPECT_EQ(elem(VN_CHAP_ANIMATION, curve)->deleteState, VN_ELEM_FREE);
    EXPECT_EQ(stored(1, false), Others());
}

// A dictionary for renders contains the same elements, but only those relations that affect the picture.
TEST_F(Relations, OnlyRenderRelationsAreCopied)
{
    const int models = chapter(VN_CHAP_MODELS);
    char name[] = "type";
    // The rule is stated in full here, while the next one goes through addRule. Only the relation
    // of this first rule is expected in the copy.
    VN_reldictAddRelation(&rules, name, VN_REL_MODEL_MATERIAL, models, models, 3, 3, 1, noLimit, 0, 0, 0, 1,
                          nullptr, 1);
    addRule(VN_REL_POSITION_CONSTRAINT, 2, noLimit, 3);
    relate(0, 1, VN_REL_MODEL_MATERIAL);
    relate(0, 2, VN_REL_POSITION_CONSTRAINT);

    VN_ElemDict copy;
    VN_elemdictInit(&copy);
    VN_elemdictLoadChapters(&copy, &VN_cid, /*isScene=*/1);
    // Relations name their elements by index, so the copy needs elements at the same six indices.
    // They can do without names and data.
    for (int i = 0; i < 6; ++i)
        VN_elemdictAddElem(&copy, models, nullptr, nullptr, nullptr, 0, -1);
    VN_elemdictCopyRenderRelations(&dict, &copy, &rules);
    const VN_RelList &copied = VN_elemdictGetElem(&copy, models, 0)->forward.groups[3];
    ASSERT_EQ(copied.nbRels, 1);
    EXPECT_EQ(copied.rels[0]->elem, 1);
    VN_elemdictDispose(&copy, /*keepSelectedNodes=*/0);
}
