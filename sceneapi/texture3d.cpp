/*
 * Adds a new 3D texture to a scene as an element, and checks whether a handle names such an
 * element.
 */
#include "core/matter/texture3d.h"
#include "core/database/chapters.h"
#include "core/model/graflist.h"
#include "sceneapi/accessor.h"
#include "sceneapi/new_element.h"
#include "sceneapi/texture.h"
#include "sceneapi/types.h"

int qln_texture3DVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    // A null scene has no chapter numbers to read, so -1 stands in for the number and the pointer
    // isn't followed.
    return qln_kindVerify(scene, element, QLN_VERIFY_TEXTURES3D,
                          scene ? scene->chapIds.id[VN_CHAP_TEXTURES3D] : -1,
                          "qln_texture3DVerify(): Element is not a 3D Texture");
}

int QLN_texture3DCreate(const QLN_Scene *scene, QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_texture3DCreate():", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_inScene(scene, [&] {
        __VN_Texture3D *texture = VN_texture3DAllocate();
        // This returns before qln_addToScene(), so a failed allocation adds no element.
        if (!texture)
            return VN_error(VN_ERR_MEMORY, "Insufficient memory for Texture3D allocation");
        VN_updTxt3dTurb(texture);
        return qln_addToScene(scene, texture, VN_GRAF_TEXTURE3D, "t3d", element);
    });
}
