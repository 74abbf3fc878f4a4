#pragma once

#include <new>

#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/memory_refusals.h"
#include "platform/irix/plain_floats.h"
#include "sceneapi/scene.h"

// Calls `work` with the scene made current, then makes the former scene current again. Returns the first failure:
//
//     return qln_inScene(scene, [&] {
//         if (const int status = qln_elementVerify(scene, el))
//             return status;
//         ...
//         return 0;
//     });
template <class Work>
int qln_inScene(const QLN_Scene *scene, Work work)
{
    const irix::PlainFloats plain;
    QLN_Scene saved;
    int swapped = 0;
    int status = QLN_sceneSwap(scene, &saved, &swapped);
    try {
        if (status == 0)
            status = work();
    } catch (const std::bad_alloc &) {
        vn_noteMemoryRefusal(); // the render may be the caller, through an effect, and has to know
        status = VN_error(VN_ERR_MEMORY, "the scene API");
    }
    if (status == 0)
        vn_checkScene();

    if (swapped) {
        const int back = QLN_sceneSwap(&saved, nullptr, &swapped);
        if (status == 0)
            status = back;
    }
    return status;
}
