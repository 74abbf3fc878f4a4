/*
 * Compares the curve by address with each model's definition and both of its fittings, in one pass
 * over the current scene's list. Without a list, nothing happens.
 */
#include "core/geometry/curve_users.h"

#include <stdlib.h>

#include "core/deform/fitting.h"
#include "core/graphic/graflist.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

static void dropFrames(VN_SplFitting *fitting, const void *curve)
{
    if (!fitting || !fitting->curve || fitting->curve->definition != curve)
        return;

    free(fitting->frames);
    fitting->frames = nullptr;
    fitting->nbFrames = 0;
}

void vn_curveUsersTouch(const void *curve)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next) {
        if (!vn_graftypeIsModel(node->type))
            continue;

        auto *model = static_cast<__VN_Model *>(node->data);
        if (model->definition == curve)
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        // Not tied to the test above, since a model can be bent along a curve that it doesn't
        // show.
        dropFrames(model->nodeSplFit, curve);
        dropFrames(model->branchSplFit, curve);
    }
}
