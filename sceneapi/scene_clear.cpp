// Removes all elements of a scene, or only its animation and deformations

#include <deque>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/scene_info.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/own_looks.h"
#include "core/matter/render/rendertri.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/opensyst/custom_effect.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/unseen_work.h"
#include "sceneapi/updatelist.h"

// Empties a scene, or freezes it so that the shapes shown now become the models' own geometry.
// Both make the scene current first, since the core functions that they call work on the current
// scene. Freezing depends on its order: deformed shapes are copied, materials and textures lose
// their motion, pictures are carried over, the other chapters lose motion and deformations, the
// copies are written back, and the effects go last. ShownGeometry keeps what belongs to one model
// through these steps.
int QLN_sceneClear(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneClear():scn:");

    const UnseenWork unseen(scene);
    return qln_inScene(scene, [=] {
        VN_deleteAll();
        // The update list stays in the scene's slot and isn't part of the core's globals, so it is
        // cleared separately.
        QLN_updatelistClear(scene);
        // A scene without a database takes on the one that it is next saved to.
        if (VN_standaloneRenderer) // in the editor "Undo" may bring the elements back
            vn_currentDict()->db = nullptr;
        return 0;
    });
}

// --- freezing

namespace
{

// The shape that a model's deformations give it now, in the model's own axes
class ShownGeometry
{
  public:
    // For an effect's icon, or a type without geometry functions, kind is null. Then there is no
    // copy, and keepPictures and freeze do nothing.
    explicit ShownGeometry(__VN_Model *model)
        : model(model), kind(model->role == VN_ALGO_CUS_ICON ? nullptr : vn_geometryKind(model->type))
    {
        // data[0] is the model's own geometry and definition the one in use. If they are the same
        // object, there is no other shape to take over.
        const bool deformed = model->data && model->definition && model->definition != model->data[0];
        if (!kind || !deformed)
            return;

        // With latdep set, the points are taken to lie in the axes of that model, so they go
        // through its matrix and then back through the inverse of this model's. If latdep is moved
        // by 5 along x and this model by 2, a point at 1 is at 6 in the world and comes out at 4.
        // Without latdep the two matrices cancel out.
        const __VN_Model *carrier = model->latdep ? model->latdep : model;
        float inverse[4][4], matrix[4][4], normals[4][4];
        vn_placementInverse(model->gmat, inverse);
        VN_matrixMultiply(carrier->gmat, inverse, matrix);
        // Normals need the inverse transpose, or uneven scaling would tilt them away from the
        // surface.
        VN_matrixTransposeInverse(matrix, normals);

        // The copy is owned here until the destructor, as the deformations may change or free the
        // definition before freeze() needs it. If no copy can be made, freeze() leaves the points
        // alone.
        copy = kind->copy(model->definition);
        if (copy)
            kind->transform(copy, matrix, normals);
    }
    ~ShownGeometry()
    {
        if (copy)
            kind->dispose(copy);
    }
    // Two objects with the same copy would dispose of it twice.
    ShownGeometry(const ShownGeometry &) = delete;
    ShownGeometry &operator=(const ShownGeometry &) = delete;

    // Pictures are projected on the points as they were before deformations moved them. Those points are known only
    // until the deformations go, so this comes first.
    void keepPictures()
    {
        // If the rest geometry is the definition itself, no deformation has moved the points and
        // the pictures already fit.
        if (kind && model->definition && vn_restGeometry(model) != model->definition)
            vn_carryLooks(model, /*change=*/nullptr);
    }

    void freeze()
    {
        if (kind && model->orgdef) { // nothing is based on it any more
            vn_modelSaveHistoryShapes(model);
            // The field is null before the geometry is freed, so the model never names freed
            // memory. The history shapes are saved earlier, while orgdef still exists.
            kind->dispose(std::exchange(model->orgdef, nullptr));
        }
        if (!copy)
            return;
        // If the points don't go over, the updates below are left out as well.
        if (!kind->transferPoints(copy, model->data[0]))
            return;
        // The definition can still be a separate object after the deformations have gone. It gets
        // the same points, so that both agree.
        if (model->definition != model->data[0])
            kind->transferPoints(copy, model->definition);

        // The points were written directly, so what the geometry derives from them has to be
        // brought up to date, in a way that depends on the type.
        if (model->type == VN_MODELTYPE_MESH)
            VN_meshComputesPolygonNormal(static_cast<VN_Mesh *>(model->data[0]), VN_MESH_ALL);
        else if (model->type == VN_MODELTYPE_PATCH)
            VN_patchUpdateSurface(static_cast<VN_Patch *>(model->data[0]));
        else if (model->type == VN_MODELTYPE_SPLINE)
            VN_splineTouch(static_cast<VN_Spline *>(model->data[0]));
        VN_modelTouchGeometry(model);
    }

  private:
    __VN_Model *model;
    const vn_GeometryKind *kind;
    void *copy = nullptr;
};

} // namespace

// Dependents aren't updated after each removal, since the shapes in between don't last: freeze()
// writes the final points later.
static void removeDeformations(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    if (model->envRole >= VN_ENV_LOCAL && model->envRole <= VN_ENV_FLEXIBLE) // any kind of skin
        VN_envelopRelax(model, nullptr, /*keepRelation=*/0, /*recursive=*/1);
    for (const int branch : {1, 0})
        VN_modelRemoveLattice(model, branch, /*updateDependents=*/0);
    for (const VN_FittingKind kind : {VN_FITTED_TO_CURVE, VN_FITTED_TO_SURFACE})
        for (const int branch : {1, 0})
            VN_modelRemoveFitting(model, kind, branch, /*updateDependents=*/0);
    VN_RelQSData *stretch;
    // Serves as a test for a quick stretch; the data that it finds isn't used.
    if (VN_QuickStretchGetElem(model, nullptr, &stretch))
        vn_removeQuickStretch(model);
    VN_edRemoveExpressionsFromArg(dict, elem);
}

// The curves go for an element of whatever chapter. The steps after that read the element's data,
// so they are left out if it has none.
static void removeMotion(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    VN_edRemoveElemAnim(dict, chapter, elem, elem->index, VN_FREE_CURVES);

    if (chapter == chapters::models && elem->data)
        removeDeformations(dict, elem, vn_modelOf(elem));
    if (chapter == chapters::waves && elem->data) {
        wave_list_struct *wave = vn_waveOf(elem);
        // A wave may have no model, and then there is nothing to detach.
        if (wave->model)
            VN_waveDetachMdl(wave, wave->model, /*update=*/0);
    }
}

// Each icon stands for an effect that changes the scene. Without its icon the effect goes, too.
static void removeEffects()
{
    // The icons are gathered first, because deleting a node can remove its effect from the very
    // list that is being walked. The walk begins at next, past the head of the list.
    std::vector<__VN_Model *> icons;
    for (const __VN_CustomStatus *module :
         {&VN_cusMotion, &VN_cusModel, &VN_cusMatter, &VN_cusTools, &VN_cusActor})
        if (module->sceneEffects)
            for (const auto *effect = module->sceneEffects->next; effect; effect = effect->next)
                icons.push_back(effect->icon);

    VN_GrafList *list = vn_currentGrafList();
    // Effects without an icon, and icons that have no node in the current scene's list, are passed
    // over.
    for (__VN_Model *icon : icons)
        if (__VN_GrafNode *node = icon ? VN_findGlData(list, icon, VN_GRAF_MODEL) : nullptr)
            VN_graflistDeleteGrafnode(list, node);
}

template <class Visit>
static void eachElement(const VN_ElemList &list, Visit visit)
{
    for (__VN_Elem *elem : vn_liveElements(list))
        visit(elem);
}

int QLN_sceneFreeze(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneFreeze()scn:");

    return qln_inScene(scene, [] {
        VN_ElemDict *dict = vn_currentDict();

        // All shapes are taken before any element is removed, since one model may be deformed by another one.
        std::deque<ShownGeometry> shown;
        // A deque builds its entries in place and never moves them when it grows at the end, which
        // suits a class that can't be copied.
        eachElement(dict->chapters[chapters::models], [&](__VN_Elem *elem) {
            if (elem->data)
                shown.emplace_back(vn_modelOf(elem));
        });

        // Has to run while the expressions are still there, as removeMotion takes them off.
        vn_exprKeepShown();
        const auto removeAllMotion = [=](int chapter) {
            eachElement(dict->chapters[chapter], [=](__VN_Elem *elem) { removeMotion(dict, chapter, elem); });
        };
        // Materials and textures come before the models, because keepPictures needs models that
        // are still deformed.
        for (const VN_ChapKind looks : {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
            removeAllMotion(VN_cid.id[looks]);
        {
            const vn_ScopedLookSharing shared;
            for (ShownGeometry &geometry : shown)
                geometry.keepPictures();
        }
        // The animation chapter isn't walked itself: curves are removed by way of the elements
        // that they belong to.
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            if (chapter != chapters::animation)
                removeAllMotion(chapter);

        // Waits until all chapters are done, since a wave is detached from its model in the wave's
        // chapter and not in the model's.
        for (ShownGeometry &geometry : shown)
            geometry.freeze();
        removeEffects();
        return 0;
    });
}
