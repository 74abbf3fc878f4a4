// After a change of a deformer, its models go through all their deformers again.

#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/model/model.h"

// The shared path of all touch functions. The model itself is readjusted first, then, for a
// branch, the models that VN_modelNextSon returns. A null model is ignored.
static void deformAgain(__VN_Model *model, bool branch)
{
    if (!model)
        return;

    VN_modelReadjustDefinition(model);
    __VN_Model *below = nullptr;
    // Null starts the walk, the last model found continues it, and a null result ends it.
    while (branch && (below = VN_modelNextSon(model, below)))
        VN_modelReadjustDefinition(below);
}

void VN_latticeTouch(__VN_Model *model, int branch)
{
    deformAgain(model, branch);
}

void VN_splineFitTouch(__VN_Model *model, int branch)
{
    deformAgain(model, branch);
}

void VN_patchFitTouch(__VN_Model *model, int branch)
{
    deformAgain(model, branch);
}

void VN_postAnimTouch(__VN_Model *model, int branch)
{
    deformAgain(model, branch);
}

void vn_waveTouch(const wave_list_struct *wave)
{
    // A wave brings its own model and branch flag, so callers pass neither.
    deformAgain(wave->model, wave->isBranch);
}
