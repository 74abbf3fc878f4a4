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
    // Static, because the caller keeps a pointer to this array after the return.
    static __VN_Material *standard[] = {&VN_defaultMaterial};
    *materials = standard;
    *count = 1;
    if (texture)
        *texture = nullptr;

    // The nearest owner wins: first the model, then its master if it is an instance, then the same
    // for each father.
    for (; model; model = model->father) {
        __VN_Model *master = model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : nullptr;
        for (const __VN_Model *owner : {model, master}) {
            if (!owner)
                continue;
            if (texture && !*texture)
                *texture = owner->txt;
            if (owner->mtrl && owner->nbMtrl > 0) {
                *materials = owner->mtrl;
                *count = owner->nbMtrl;
                // Ends the search for a texture too, so one further up isn't used once materials
                // are found.
                return;
            }
        }
    }
}
