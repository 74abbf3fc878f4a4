#include "sceneapi/material.h"

#include "core/database/chapters.h"
#include "sceneapi/accessor.h"
#include "sceneapi/types.h"

int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("qln_materialVerify():", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_kindVerify(scene, element, QLN_VERIFY_MATERIALS, scene->chapIds.id[VN_CHAP_MATERIALS],
                          "Element is not a Material");
}
