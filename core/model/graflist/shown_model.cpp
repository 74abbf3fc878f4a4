// The appearance of a model that has no material or texture of its own

#include <initializer_list>

#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/instance.h"
#include "core/model/model.h"

void VN_findMatInfo(__VN_Model *model, __VN_Material ***materials, int *count, __VN_LclMap **texture)
{
    static __VN_Material *standard[] = {&VN_defaultMaterial};
    *materials = standard;
    *count = 1;
    if (texture)
        *texture = nullptr;

    for (; model; model = model->father) {
        __VN_Model *master = model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : nullptr;
        for (const __VN_Model *wearer : {model, master}) {
            if (!wearer)
                continue;
            if (texture && !*texture)
                *texture = wearer->txt;
            if (wearer->mtrl && wearer->nbMtrl > 0) {
                *materials = wearer->mtrl;
                *count = wearer->nbMtrl;
                return;
            }
        }
    }
}
