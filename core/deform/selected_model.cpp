#include "core/deform/selected_model.h"

#include "core/graphic/graflist.h"
#include "core/model/current_scene.h"
#include "core/ui/dialog.h"

__VN_GrafNode *vn_nodeToDeform(const char *purpose)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return nullptr;
    if (list->multiSelect) {
        VN_systemNotice(purpose, "you must be in single selection mode.", "");
        return nullptr;
    }
    return list->lastSelected && vn_grafnodeModel(list->lastSelected) ? list->lastSelected : nullptr;
}

__VN_Model *vn_modelToDeform(const char *purpose)
{
    const __VN_GrafNode *node = vn_nodeToDeform(purpose);
    return node ? vn_grafnodeModel(node) : nullptr;
}
