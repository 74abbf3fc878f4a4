// Information about the whole scene for dialogs

#include <stdlib.h>

#include "core/anim/element_anim.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"

// Sums over the nodes of the current list; those for which vn_modelOf() gives null add nothing.
int VN_sceneTriangleSize()
{
    const VN_GrafList *list = vn_currentGrafList();
    int triangles = 0;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            triangles += VN_modelNbTriangles(model);
    return triangles;
}

// Clears a mark only where the element has a curve for it, so changes to transformations without
// curves stay marked.
void vn_forgetAnimatedChanges(__VN_Model *model)
{
    // Without marks the element isn't even looked up; without an element all marks stay.
    __VN_Elem *elem = model->changed ? vn_elementOf(model) : nullptr;
    if (!elem)
        return;

    // Translation has two rows, as a curve or a path can cause it: with only a path, the third row
    // finds nothing and the fourth clears the mark.
    static constexpr struct {
        int relation;
        VN_ModelChange change;
    } curves[] = {{VN_ATTR_MODEL_SCALING, VN_CHANGED_SCALING},
                  {VN_ATTR_MODEL_ROTATION, VN_CHANGED_ROTATION},
                  {VN_ATTR_MODEL_TRANSLATION, VN_CHANGED_TRANSLATION},
                  {VN_REL_MODEL_PATH, VN_CHANGED_TRANSLATION}};
    for (const auto &[relation, change] : curves)
        if (model->changed & change && VN_edFindFcv(elem, VN_RELGR_TRANSFO, relation))
            model->changed &= ~uint32_t(change);
}

int VN_sceneDirty()
{
    return vn_hasUnsavedWork();
}

char *VN_sceneFile = nullptr;

void VN_sceneFileReset()
{
    // Null is fine for free(), so repeated resets do no harm.
    free(VN_sceneFile);
    VN_sceneFile = nullptr;
}
