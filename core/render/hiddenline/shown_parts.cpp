#include "core/render/hiddenline/shown_parts.h"

#include "core/kinematics/algo_type.h"
#include "core/model/bare_model.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"

// Moves a master to the place of its instance while the object lives.
class MasterInPlace
{
  public:
    MasterInPlace(__VN_Model *m, const __VN_Model *instance)
        : master(m), former(VN_instanceSetMasterDependency(m, m)), scaling(m->scal), rotation(m->vrot),
          translation(m->trans)
    {
        VN_Vector angles = {0, 0, 0};
        VN_matrixExtractXyzRotation(instance->grot, &angles);
        float toMaster[4][4];
        VN_matrixInverse(master->gmat, toMaster);
        VN_modelSetMasterTransfoFromInstance(master, &instance->gscl, &angles, &instance->gtrs);
        if (!former || former == master)
            return;
        // Below a deformed branch, the geometry is in the space of the model that deforms it, so a copy of that model
        // moves along. The model itself stays, since the master may contain instances of other parts of the branch.
        deformer = vn_bareModel(*former);
        VN_matrixMultiply(former->gmat, toMaster, deformer.gmat);
        VN_matrixMultiply(deformer.gmat, master->gmat, deformer.gmat);
        VN_instanceSetMasterDependency(master, &deformer);
    }
    ~MasterInPlace()
    {
        VN_instanceSetMasterDependency(master, former);
        const TemporaryValue role(master->role, VN_ALGO_RESTORING);
        VN_modelSetState(master, &scaling, &rotation, &translation);
    }
    MasterInPlace(const MasterInPlace &) = delete;

  private:
    __VN_Model *master, *former;
    const VN_Vector scaling, rotation, translation;
    __VN_Model deformer = {};
};

namespace
{
// The masters that are being visited, from the innermost instance outwards
struct Entered {
    const __VN_Model *master;
    const Entered *outer;
};
} // namespace

static void eachShownPart(__VN_Model *model, const std::function<void(__VN_Model *)> &visit,
                          const Entered *outer);

static void visitInstance(const __VN_Model *instance, __VN_Model *master,
                          const std::function<void(__VN_Model *)> &visit, const Entered *outer)
{
    // A scene can contain an instance inside its own master, which is already being visited then.
    for (const Entered *visited = outer; visited; visited = visited->outer)
        if (visited->master == master)
            return;

    const MasterInPlace masterInPlace(master, instance);
    const Entered entered = {master, outer};
    VN_GrafList *list = vn_currentGrafList();
    const __VN_GrafNode *node = list ? VN_findGlData(list, master, VN_GRAF_MODEL) : nullptr;
    const vn_InstanceSight sight = {true, node && node->display == VN_SHOW_HIDDEN ? master : nullptr};
    for (int nbLeft = node ? node->nbSub : 0; node; node = nbLeft-- > 0 ? node->next : nullptr)
        if (__VN_Model *part = vn_modelOf(node); sight.shows(part, node->display != VN_SHOW_HIDDEN))
            eachShownPart(part, visit, &entered);
}

static void eachShownPart(__VN_Model *model, const std::function<void(__VN_Model *)> &visit,
                          const Entered *outer)
{
    if (model->role == VN_ALGO_INSTANCE) {
        if (__VN_Model *master = VN_modelMasterFromInstance(model))
            return visitInstance(model, master, visit, outer);
        model->role = VN_ALGO_NONE; // its master has been deleted for good
    }
    visit(model);
}

void vn_eachShownPart(__VN_Model *model, const std::function<void(__VN_Model *)> &visit)
{
    eachShownPart(model, visit, /*outer=*/nullptr);
}
