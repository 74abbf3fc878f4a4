// Random edits: models are built, linked, cut, copied, instanced, bent, moved and deleted in any order. Models, nodes
// and elements must always agree about the hierarchy, and only moved models may have moved.

#include <cmath>
#include <map>
#include <random>

#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/model/duplicate.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "editor/model/instance_edit.h"
#include "tests/database/current_scene.h"

namespace
{

// Subjects a scene to random edits and checks after each one that it is still whole. The test
// seeds the generator, then alternates edit() and expectWhole(). For most commands edit() records
// the matrices first and requires that the surviving models keep them, while place() does its own
// comparison because it moves a model on purpose. The choices made here all come from the one
// generator through randomBelow(), so a seed repeats its sequence of edits. Pointers to models are
// only good until the next edit, which may delete them.
struct RandomEdits : CurrentScene {
    using Positions = std::map<__VN_Model *, std::vector<float>>;

    // A node that survives the deletion of the scene fails the test here. The saved settings must
    // come back because copy() changes the global ones, which later tests in the same process
    // would otherwise inherit.
    void TearDown() override
    {
        VN_sceneDeleteAllNotInHistory();
        EXPECT_EQ(list->first, nullptr);
        VN_historyDispose();
        CurrentScene::TearDown();
        VN_glbDuplic = settings;
    }

    // The count must be above zero. A plain remainder gives the same numbers with every standard
    // library, which std::uniform_int_distribution does not promise.
    int randomBelow(int count) { return int(random() % unsigned(count)); }
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }

    // The result is a snapshot, so a caller may change the list while it walks through the models,
    // but must not use a model that was deleted meanwhile.
    std::vector<__VN_Model *> all() const
    {
        std::vector<__VN_Model *> result;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL || node->type == VN_GRAF_SUBMODEL)
                result.push_back(vn_modelOf(node));
        return result;
    }

    // --- The edits

    __VN_Model *make()
    {
        __VN_Model *model = VN_modelAllocate(/*name=*/nullptr);
        // About half of the models stay without a definition. Their pointOf() is the origin, so
        // for them the comparisons of points hold trivially and only the matrices count.
        if (randomBelow(2)) {
            VN_Spline *spline = VN_splineAllocate();
            spline->nbKey = 2;
            spline->keys = VN_splineKeyAllocate(2);
            // A point away from the origin shows rotations and scalings, which one at the origin
            // would hide.
            spline->keys[1].position = {2, 1, 0};
            VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
        }
        return model;
    }

    // Makes a tree of one to five models, of which only the root is handed to the list.
    void build()
    {
        std::vector<__VN_Model *> made{make()};
        for (int i = randomBelow(5); i > 0; --i) {
            made.push_back(make());
            // The bound leaves out the model that was just added, so its father is an older one
            // and no cycle can arise. With three models made, the index is 0 or 1.
            VN_modelCreateParentship(made[randomBelow(int(made.size()) - 1)], made.back());
        }
        VN_graflistAddData(list, made[0], VN_GRAF_MODEL, randomBelow(2));
    }

    void link(__VN_Model *father, __VN_Model *model)
    {
        // edit() draws both models independently, so they may be the same one or already related.
        // A model that has a father is left alone, as it can only have one.
        if (!model->father && !vn_instanceCheckCycle(father, model, nullptr))
            VN_modelCreateParent(nodeOf(father), nodeOf(model), randomBelow(2));
    }

    void copy(__VN_Model *model)
    {
        VN_glbDuplic.deformAnim = randomBelow(2); // otherwise the deformed points are copied
        __VN_Model *copy = VN_modelCopy(model, /*father=*/nullptr);
        VN_modelCopyTransformation(model, copy);
        // The copy is compared before it enters the list and gets its relations, so a difference
        // here comes from the copying itself.
        expectNear(copy, pointOf(copy), pointOf(model));
        VN_graflistAddData(list, copy, VN_GRAF_MODEL, randomBelow(2));
        VN_copyInstanceRelation(model, copy, /*siblings=*/0);
        VN_modelCopyFromSetup(model, copy);
    }

    void show(__VN_Model *master)
    {
        __VN_Model *instance = VN_modelAllocate(/*name=*/nullptr);
        VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // This role is what edit() looks at before it expands an instance.
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(instance, master);
    }

    // Deforms the whole branch, or ends that. There is no curve, so nothing is bent: only the set of affected models is
    // tested.
    void bend(__VN_Model *model)
    {
        // Repeated calls on the same model therefore switch the deformation on and off.
        if (model->branchSplFit)
            VN_fittingDispose(model, &model->branchSplFit, /*branch=*/1);
        else
            model->branchSplFit = VN_fittingAllocate();
        // Starting at the root or at the model itself must lead to the same state, which
        // expectUpToDate() then compares with the deformer that the father prescribes.
        VN_modelUpdateDependency(randomBelow(2) ? VN_modelRoot(model) : model, nullptr);
    }

    void paint(__VN_Model *model)
    {
        __VN_GrafNode *node = list->first;
        while (node && node->type != VN_GRAF_MATERIAL)
            node = node->next;
        // The first material of the list is taken in two of three cases, so that models come to
        // share one. Otherwise, or when there is none, a new one is made.
        if (!node || randomBelow(3) == 0)
            node = VN_graflistAddData(list, VN_materialAllocate(), VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, vn_materialOf(node), /*force=*/1, /*askProjection=*/0, /*projection=*/0);
    }

    // Moves the model with its branch, without its sons, or without its points.
    void place(__VN_Model *model)
    {
        // The sizes include a mirroring and, by the repeated 1, often no change. Zero is left out,
        // as a matrix with such a scale has no inverse.
        const float sizes[] = {1, 1, 2, 0.5f, -1, 3};
        // Gives -10 to 9.99 in steps of 0.01: a draw of 0 becomes -1000 / 100 and one of 1999
        // becomes 999 / 100.
        auto number = [this] { return float(randomBelow(2000) - 1000) / 100; };
        // Braced values are evaluated from left to right, so a seed always gives the same vector.
        // As arguments of a function they could be drawn in any order.
        const VN_Vector size = {sizes[randomBelow(6)], sizes[randomBelow(6)], sizes[randomBelow(6)]};
        const VN_Vector vector = {number(), number(), number()};
        const VN_SelectMode mode = randomBelow(2) ? VN_ONLY_NODE : VN_WHOLE_BRANCH;
        const int compensate = randomBelow(2);

        // The moved model itself is taken out, and its sons stay in. They are compared only if the
        // node moves alone, as they go along with a whole branch.
        Positions others = positions();
        others.erase(model);
        const VN_Vector point = pointOf(model);
        switch (randomBelow(6)) {
        case 0:
            VN_modelSetScaling(model, &size, mode, compensate);
            break;
        case 1:
            VN_modelSetGlobalScaling(model, &size, mode, compensate);
            break;
        case 2:
            VN_modelSetRotation(model, &vector, mode, compensate);
            break;
        case 3:
            VN_modelSetGlobalRotation(model, &vector, mode, compensate);
            break;
        case 4:
            VN_modelSetTranslation(model, &vector, mode, compensate);
            break;
        default:
            VN_modelSetGlobalTranslation(model, &vector, mode, compensate);
            break;
        }

        if (mode == VN_ONLY_NODE)
            expectPlaces(others);
        // Compensation moves the node but not its points. When latdep is another model, a deformer
        // acts on this one and the point isn't compared.
        if (compensate && model->latdep == model)
            expectNear(model, pointOf(model), point);
    }

    void edit()
    {
        const std::vector<__VN_Model *> models = all();
        if (models.empty())
            return build();

        __VN_Model *model = models[randomBelow(int(models.size()))],
                   *other = models[randomBelow(int(models.size()))];
        // The values 0 to 10 are edits that must move nothing. The values 11 to 13 go to place(),
        // so about three in fourteen edits move a model.
        const int command = randomBelow(14);
        if (command > 10)
            return place(model);

        const Positions before = positions();
        char reason[256];
        switch (command) {
        case 0:
            build();
            break;
        case 1:
        case 2:
            link(other, model);
            break;
        case 3:
            VN_modelCut(nodeOf(model), reason);
            break;
        case 4:
            VN_graflistDeleteNode(list, nodeOf(model), randomBelow(2));
            break;
        case 5:
            copy(model);
            break;
        case 6:
            show(model);
            break;
        case 7:
            if (model->role == VN_ALGO_INSTANCE)
                VN_modelExpandInstance(model, randomBelow(2));
            break;
        case 8: {
            // The expansion never enters the list. It is checked and disposed of here, and the
            // scene must be the same as before.
            __VN_Model *expansion =
                VN_modelExpandAllWithoutGeometry(model, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
            EXPECT_STREQ(VN_modelHierarchyFault(expansion), nullptr);
            VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
            break;
        }
        case 9:
            bend(model);
            break;
        default:
            paint(model);
            break;
        }
        // This also holds for linking and cutting, which change the father but not the place in
        // the scene.
        expectPlaces(before);
    }

    // --- What must hold

    Positions positions() const
    {
        Positions result;
        // Keeps the sixteen numbers of the matrix in one run, so that row r starts at 4 * r, as
        // expectPlaces() assumes.
        for (__VN_Model *model : all())
            result[model].assign(&model->gmat[0][0], &model->gmat[0][0] + 16);
        return result;
    }

    static VN_Vector pointOf(__VN_Model *model)
    {
        VN_Vector point = {};
        if (model->type != VN_MODELTYPE_NULL)
            VN_modelGetPnt(model, /*index=*/1, &point);
        return point;
    }

    static void expectNear(const __VN_Model *model, const VN_Vector &a, const VN_Vector &b)
    {
        // The tolerance grows with the second point, which is the reference. For (2, 1, 0) it is
        // 0.002 * 4 = 0.008, and the added 1 keeps it above zero at the origin.
        const float tolerance = 2e-3f * (1 + std::fabs(b.x) + std::fabs(b.y) + std::fabs(b.z));
        EXPECT_NEAR(a.x, b.x, tolerance) << model->name;
        EXPECT_NEAR(a.y, b.y, tolerance) << model->name;
        EXPECT_NEAR(a.z, b.z, tolerance) << model->name;
    }

    // Checks the models that still exist.
    void expectPlaces(const Positions &before)
    {
        const Positions now = positions();
        // The models in the map may be deleted by now. They are looked up by address first, and
        // only those found are dereferenced for their name.
        for (const auto &[model, matrix] : before)
            for (int row = 0; now.count(model) && row < 4; ++row) {
                const float *a = &now.at(model)[row * 4], *b = &matrix[row * 4];
                expectNear(model, {a[0], a[1], a[2]}, {b[0], b[1], b[2]});
            }
    }

    void expectOneHierarchy(__VN_Model *model)
    {
        const __VN_Elem *elem = vn_elementOf(model);
        // The element is used below, so a failure must leave this method at once.
        ASSERT_TRUE(elem && elem->data == model && elem->grafNode == nodeOf(model)) << model->name;
        EXPECT_EQ(elem->hierRoot, vn_elementOf(VN_modelRoot(model))->index) << model->name;

        // The relations must tell the same as the father pointer: exactly one parent, or none for
        // a root.
        const std::vector<__VN_Elem *> above =
            vn_relationTargets(dict, elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapter(VN_CHAP_MODELS));
        ASSERT_EQ(above.size(), model->father ? 1 : 0) << model->name;
        if (model->father) {
            EXPECT_EQ(above[0]->data, model->father) << model->name;
        }
    }

    void expectUpToDate(__VN_Model *model)
    {
        __VN_Model *deformer = model->father ? vn_deformerOfSons(model->father) : nullptr;
        EXPECT_EQ(model->latdep, deformer ? deformer : model) << model->name;
        const VN_Vector point = pointOf(model);
        // A definition that is up to date doesn't change when it is readjusted. If the point
        // moves, an edit has left it stale.
        VN_modelReadjustDefinition(model);
        expectNear(model, pointOf(model), point);

        const Positions before = positions();
        // One pass from a root covers its whole branch, so the sons need none of their own.
        if (!model->father)
            VN_modelUpdateSonState(/*father=*/nullptr, model, VN_WITH_SUBTREE);
        // Compared without a tolerance: computing the same state again must give the very same
        // numbers.
        EXPECT_EQ(positions(), before);
    }

    void expectWhole()
    {
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        for (__VN_Model *model : all()) {
            expectOneHierarchy(model);
            expectUpToDate(model);
        }
    }

    std::mt19937 random;
    // Copied when the fixture is constructed, so before any edit can change the global settings.
    const VN_DuplicSettings settings = VN_glbDuplic;
};

} // namespace

TEST_F(RandomEdits, LeaveTheSceneWhole)
{
    // Both loops stop at the first failure, so the trace names the seed that broke the scene and
    // no edits run on a broken one.
    for (unsigned seed = 1; seed <= 40 && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        random.seed(seed);
        for (int i = 0; i < 50 && !HasFailure(); ++i) {
            edit();
            expectWhole();
        }
        // The next seed starts with an empty scene, where its first edit can only be build().
        VN_sceneDeleteAllNotInHistory();
    }
}
