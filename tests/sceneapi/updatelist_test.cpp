/*
 * Evaluates a scene that isn't current at chosen times and checks where its models end up. A car
 * follows a linear curve and carries a wheel, so expected positions are plain multiples of the
 * time. Tests that need the update list build it with QLN_updatelistGet(), then evaluate the scene
 * or query the entries. Further tests change the scene after the list was built, by destroying
 * elements or by adding a cycle, and check what the list does then.
 */
#include "sceneapi/updatelist.h"

#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "sceneapi/element.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

class UpdateLists : public Scenes
{
  protected:
    // Makes a car that moves by 10 units per second along X, with a wheel on it, in the scene that isn't the current
    // one.
    void SetUp() override
    {
        Scenes::SetUp();
        models = chapters::models;
        car = VN_modelAllocate("car");
        wheel = VN_modelAllocate("wheel");
        // The wheel isn't added to the scene by itself. It comes in with its parent, so the link
        // must exist before the car is added.
        VN_modelCreateParentship(car, wheel);
        addMoving(car);
    }

    void addMoving(__VN_Model *model)
    {
        // The model has to be in the scene first, because the curve is attached to the model's
        // element there.
        add(other, model);
        qln_inScene(&other, [&] {
            fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, model);
            // Keys at 0 s with value 0 and at 1 s with value 10, joined by a straight line: 0.5 s
            // gives 5 and 0.2 s gives 2.
            for (const float seconds : {0.0f, 1.0f})
                VN_fcurveAddKey(curve, VN_fkeyCreate(seconds, 10 * seconds, /*slope=*/0, /*slopeFlags=*/0,
                                                     VN_INTERP_LINEAR));
            VN_edFcvAdd(curve, vn_elementOf(model), models, model->elem);
            return 0;
        });
    }

    int count()
    {
        // Starts at -1, so that a failed query can't be mistaken for an empty list.
        int nb = -1;
        EXPECT_EQ(0, QLN_updatelistGetNbElements(&other, &nb));
        return nb;
    }

    int models;
    __VN_Model *car, *wheel;
};

TEST_F(UpdateLists, ASceneIsEvaluatedAtATimeAndNothingElseMoves)
{
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    const int frame = VN_frameCurrent;
    // The length of the list kept in the dictionary of `other`. Evaluating the scene or a single
    // element must not add or remove entries.
    const int ownCount = VN_elemDicts[other.dictIndex]->updList.count;

    EXPECT_EQ(0, QLN_updatelistEvalScene(&other, 0.5f));
    // Row 3 of the matrix contains the position. The wheel has no curve and gets its 5 units from
    // the car.
    EXPECT_FLOAT_EQ(5, wheel->gmat[3][0]);

    const QLN_Elem el = {other.dictIndex, models, car->elem, -1, 0};
    // Evaluates the car alone at another time: 10 * 0.2 = 2.
    EXPECT_EQ(0, QLN_updatelistEvalElement(&other, &el, 0.2f));
    EXPECT_FLOAT_EQ(2, car->gmat[3][0]);

    // Evaluation uses a time of its own. The current frame, the flag for a running evaluation and
    // the current scene must be as before.
    EXPECT_EQ(frame, VN_frameCurrent);
    EXPECT_EQ(0, VN_glbAnim.evaluating);
    EXPECT_EQ(ownCount, VN_elemDicts[other.dictIndex]->updList.count);
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(UpdateLists, AHiddenModelIsEvaluatedWhenItIsAskedFor)
{
    __VN_Model *marker = VN_modelAllocate("marker");
    addMoving(marker);
    const QLN_Elem el = {other.dictIndex, models, marker->elem, -1, 0};
    ASSERT_EQ(0, QLN_modelSetNodeVisibility(&other, &el, 0));
    // The caller needn't build the update list before evaluating one element. Being hidden must
    // not keep the marker from moving to 10 * 0.2 = 2.
    EXPECT_EQ(0, QLN_updatelistEvalElement(&other, &el, 0.2f));
    EXPECT_FLOAT_EQ(2, marker->gmat[3][0]);
}

// A quick stretch depends on the frames before, not on the time evaluated last.
TEST_F(UpdateLists, WhatSpeedStretchesLooksAsInItsSequence)
{
    qln_inScene(&other, [&] {
        // The car needs a mesh, because the stretch is measured on vertices.
        VN_modelAddDefinition(car, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
        VN_RelQSData *data = VN_QuickStretchCreateData(nullptr);
        data->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)].mode = 1;
        // The car is at both ends of the relation: its own speed stretches its own mesh.
        VN_elemdictAddUnCompleteRelation(vn_currentDict(), &VN_RD, models, models, car->elem, car->elem,
                                         VN_REL_QUICK_STRETCH, /*rule=*/1, /*position=*/0, data,
                                         /*active=*/1);
        return 0;
    });
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    // Evaluates the scene at a frame, converted to seconds, and returns the extent of the car's
    // mesh along X, the direction in which it moves.
    const auto lengthAt = [&](int frame) {
        EXPECT_EQ(0, QLN_updatelistEvalScene(&other, float(frame) / VN_frameRate));
        const auto *mesh = static_cast<const VN_Mesh *>(car->definition);
        const auto [least, most] = std::minmax_element(
            mesh->vertices, mesh->vertices + mesh->nbVertices,
            [](const VN_Vertex &a, const VN_Vertex &b) { return a.position.x < b.position.x; });
        return most->position.x - least->position.x;
    };
    float inSequence = 0;
    // Plays frames 1 to 12 in order and keeps the length at frame 12 as the reference.
    for (int frame = 1; frame <= 12; ++frame)
        inSequence = lengthAt(frame);
    // Without a visible stretch, the equal lengths below would prove nothing.
    EXPECT_GT(inSequence, 1.01f);
    // Reaches frame 12 from far ahead, from an earlier frame with a gap, and backwards from the
    // next one. None of these may affect the length.
    for (const int before : {100, 2, 13}) {
        lengthAt(before);
        EXPECT_FLOAT_EQ(inSequence, lengthAt(12)) << "after " << before;
    }
}

// The update list contains the curve, the car that it moves, and the wheel that follows.
TEST_F(UpdateLists, WhatIsDestroyedTakesNoPartAnyMore)
{
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    const int before = count();
    const QLN_Elem el = {other.dictIndex, models, car->elem, -1, 0};
    QLN_Elem curve;
    ASSERT_EQ(0, QLN_fcurveGet(&other, &el, VN_FCV_MODEL_TRANSLATION_X, &curve));
    ASSERT_EQ(0, QLN_fcurveDestroy(&other, &curve));
    // The list was built while the curve existed. The evaluation must cope with that, and the list
    // must be shorter afterwards without another QLN_updatelistGet().
    EXPECT_EQ(0, QLN_updatelistEvalScene(&other, 0.5f));
    EXPECT_LT(count(), before);

    QLN_Elem son = {other.dictIndex, models, wheel->elem, -1, 0};
    // The same for a model: the wheel was in the list and is gone before the next evaluation.
    ASSERT_EQ(0, QLN_elementDestroy(&other, &son));
    EXPECT_EQ(0, QLN_updatelistEvalScene(&other, 1));
}

TEST_F(UpdateLists, QueriesFillWhatFits)
{
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    const int nb = count();
    ASSERT_GT(nb, 1);

    // -7 is the index of no dictionary, so it marks places that have not been written.
    const QLN_Elem untouched = {-7, -7, -7, -7, -7};
    std::vector<QLN_Elem> els(size_t(nb), untouched);
    // With room for one entry too few, the call reports the wrong count and must not write past
    // the room it was told of.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_updatelistGetElements(&other, nb - 1, els.data()));
    EXPECT_EQ(-7, els.back().ed);
    EXPECT_EQ(0, QLN_updatelistGetElements(&other, nb, els.data()));
    EXPECT_EQ(other.dictIndex, els.back().ed);

    // The inputs of each entry are written at the places that the caller has reserved, even if it has reserved too
    // many.
    std::vector<int> inputs(static_cast<size_t>(nb));
    ASSERT_EQ(0, QLN_updatelistGetNbActiveElements(&other, nb, inputs.data()));
    int total = 0;
    // Reserves one place more than each entry needs. Needs of 0, 2 and 1 would become capacities
    // of 1, 3 and 2, so 6 places in total.
    for (int &capacity : inputs)
        total += ++capacity;
    els.assign(size_t(total), untouched);
    // The capacities don't match the real numbers, which is reported, but the inputs are written
    // all the same.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_updatelistGetActiveElements(&other, nb, inputs.data(), els.data()));
    size_t index = 0;
    // Walks through the blocks by their capacity. With capacities of 1, 3 and 2 they start at 0, 1
    // and 4. The last place of each block is the spare one and must still contain -7.
    for (const int capacity : inputs) {
        for (int i = 0; i < capacity - 1; ++i)
            EXPECT_EQ(other.dictIndex, els[index + size_t(i)].ed);
        index += size_t(capacity);
        EXPECT_EQ(-7, els[index - 1].ed);
    }
}

// The wheel follows the car. Making the car depend on the wheel would be a cycle.
TEST_F(UpdateLists, ACycleLeavesTheFormerList)
{
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    const int nb = count();

    VN_ElemDict *dict = VN_elemDicts[other.dictIndex];
    constexpr int order = 121;
    // The relation goes straight into the dictionary. The cycle is reported when the list is
    // built, and the entries from before must survive that failure.
    VN_elemdictAddRelation(dict, &VN_RD, car->elem, wheel->elem, order, /*rule=*/1, /*position=*/0);
    EXPECT_EQ(VN_ERR_CYCLE, QLN_updatelistGet(&other));
    EXPECT_EQ(nb, count());

    EXPECT_EQ(0, QLN_updatelistClear(&other));
    EXPECT_EQ(0, count());
}

TEST_F(UpdateLists, ScenesThatAreGoneAreRefused)
{
    // The indices in this handle belong to no scene. The call must refuse it before it writes to
    // `nb`, which keeps its 5.
    const QLN_Scene gone = {99999, 198, 199, {}};
    int nb = 5;
    EXPECT_EQ(QLN_ERR_SCENE, QLN_updatelistGetNbElements(&gone, &nb));
    EXPECT_EQ(5, nb);
    EXPECT_EQ(QLN_ERR_SCENE, QLN_updatelistEvalScene(&gone, 0));
    // Here the scene is valid and the missing output array is the reason for the refusal.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_updatelistGetRelations(&other, 1, nullptr));
    EXPECT_EQ("71 Invalid Scene referenced|71 Invalid Scene referenced|16 QLN_updatelistGetRelations(): "
              "rels: Null or "
              "Invalid argument|",
              said());
}

} // namespace
