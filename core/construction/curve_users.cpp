#include "core/construction/curve_users.h"

#include <stdlib.h>

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "core/anim/path.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/wave.h"
#include "core/geometry/curve_followers.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/check.h"
#include "core/system/thread.h"

static void dropFrames(VN_SplFitting *fitting, const void *curve)
{
    if (!fitting || !fitting->curve || fitting->curve->definition != curve)
        return;

    free(fitting->frames);
    fitting->frames = nullptr;
    fitting->nbFrames = 0;
}

namespace
{
// For all scenes. The key is a curve, for the models that show it, or a model that shows a curve, for the models that
// are bent along this curve. Entries stay when the use ends, so check each one.
struct CurveUsers {
    std::mutex lock;
    std::unordered_map<const void *, std::vector<__VN_Model *>> of;
};
} // namespace

// Never freed, because curves may still be freed while the process ends.
static CurveUsers &curveUsers()
{
    static auto *users = new CurveUsers;
    return *users;
}

static void noteUser(const void *used, __VN_Model *model)
{
    CurveUsers &users = curveUsers();
    const std::lock_guard guard(users.lock);
    std::vector<__VN_Model *> &models = users.of[used];
    if (std::find(models.begin(), models.end(), model) == models.end())
        models.push_back(model);
}

// Leaves out instances that are expanded for a frame: they are many, and in no list of the scene.
void vn_curveNoteShown(__VN_Model *model)
{
    if (model->definition && !(model->flags & VN_MARK_SHARES_GEOMETRY) &&
        (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE))
        noteUser(model->definition, model);
}

void vn_curveNoteBent(const __VN_Model *curve, const __VN_Model *model)
{
    noteUser(curve, const_cast<__VN_Model *>(model));
}

void vn_curveForgetUsers(const void *used)
{
    CurveUsers &users = curveUsers();
    const std::lock_guard guard(users.lock);
    users.of.erase(used);
}

static void addUsers(const void *used, std::vector<__VN_Model *> *models)
{
    CurveUsers &users = curveUsers();
    const std::lock_guard guard(users.lock);
    if (const auto entry = users.of.find(used); entry != users.of.end())
        models->insert(models->end(), entry->second.begin(), entry->second.end());
}

static bool uses(const VN_SplFitting *fitting, const void *curve)
{
    return fitting && fitting->frames && fitting->curve && fitting->curve->definition == curve;
}

// Whether `models` has all users of the curve. If a model got its curve without vn_curveNoteShown, its drawing
// wouldn't be updated after edits.
static bool hasAllUsers(const VN_GrafList *list, const void *curve, const std::vector<__VN_Model *> &models)
{
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        const __VN_Model *model = vn_modelOf(node);
        if (model &&
            (model->definition == curve || uses(model->nodeSplFit, curve) ||
             uses(model->branchSplFit, curve)) &&
            std::find(models.begin(), models.end(), model) == models.end())
            return false;
    }
    return true;
}

// After an edit of a curve of the current scene: marks the models that show it, and drops the frames of those that are
// bent along it.
static void touchUsers(const void *curve)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    std::vector<__VN_Model *> models;
    addUsers(curve, &models);
    for (size_t i = 0, nbShowing = models.size(); i < nbShowing; ++i)
        addUsers(models[i], &models);
    VN_CHECK(hasAllUsers(list, curve, models));

    for (__VN_Model *model : models) {
        if (!VN_findGlData(list, model, VN_GRAF_MODEL))
            continue; // in another scene, deleted, or no longer a model
        if (model->definition == curve)
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        dropFrames(model->nodeSplFit, curve);
        dropFrames(model->branchSplFit, curve);
    }
}

// Registers the callbacks for edits of geometry when the process starts.
static const bool areCallbacksSet = [] {
    vn_curveFollowers = {.touched = touchUsers,
                         .disposing = vn_curveForgetUsers,
                         .pointAdded = vn_pathPointAdded,
                         .pointDeleted = vn_pathPointDeleted,
                         .reversed = vn_pathReversed,
                         .pathChanged = vn_pathChanged};
    return true;
}();

// --- use as a path or for a deformation

static bool followsOrBends(const __VN_Model *model, const __VN_Model *curve)
{
    return model && (model->path == curve || (model->nodeSplFit && model->nodeSplFit->curve == curve) ||
                     (model->branchSplFit && model->branchSplFit->curve == curve));
}

static bool isUsedBy(const __VN_GrafNode *node, const __VN_Model *curve)
{
    switch (node->type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return followsOrBends(vn_modelOf(node), curve);
    case VN_GRAF_WAVE:
        return followsOrBends(VN_waveGetIconModel(vn_waveOf(node)), curve);
    case VN_GRAF_SPOT:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE: {
        const light *lit = vn_lightOf(node);
        return lit->positionPath == curve || lit->interestPath == curve;
    }
    default:
        return false;
    }
}

int VN_splineIsPath(__VN_Model *model)
{
    if (!model || (model->type != VN_MODELTYPE_SPLINE && model->type != VN_MODELTYPE_NURBS_CURVE))
        return 0;

    const VN_Camera *camera = VN_procData ? VN_procData->camera : nullptr;
    if (camera && (camera->positionPath == model || camera->interestPath == model))
        return 1;

    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (isUsedBy(node, model))
            return 1;
    return 0;
}

// An extrusion is linked to its profile first, then to its path.
int VN_splineIsInExtRel(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return 0;

    const auto firstRelated = [&](__VN_Elem *from, bool forward) {
        return VN_elemdictFindRelatedElem(dict, from, forward, VN_RELGR_GEOM, VN_REL_EXTRUDED_SURFACE,
                                          chapters::models, nullptr, nullptr);
    };
    for (__VN_Elem *surface = firstRelated(elem, false); surface;
         surface =
             VN_elemdictFindNextRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_GEOM, VN_REL_EXTRUDED_SURFACE,
                                            chapters::models, nullptr, nullptr))
        if (firstRelated(surface, true) != elem)
            return 1;
    return 0;
}
