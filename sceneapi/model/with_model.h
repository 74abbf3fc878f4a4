#pragma once

#include "sceneapi/accessor.h"
#include "sceneapi/model.h"

// Calls work(element's record, model) for a handle, with the scene made current.
template <class Work>
int qln_withModel(const QLN_Scene *scene, const QLN_Elem *element, Work work)
{
    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_Model *model;
        const int status = qln_elemGetModel(scene, element, &elem, &model);
        return status ? status : work(elem, model);
    });
}
