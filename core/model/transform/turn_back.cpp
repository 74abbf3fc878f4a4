/*
 * Turns a model's surface the right way out by reversing its meshes or its parametric surface.
 * Mesh models are reversed without conditions; faces, patches and NURBS surfaces only after a
 * check that no UV texture and no dependent element relies on their parameters. Other model types
 * are left untouched.
 */
#include "core/model/transform/turn_back.h"

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"

static bool isPlacedByUv(const __VN_LclMap *texture)
{
    // Stops at the first map placed by UV, or at null if the chain is empty or has none; the
    // return turns that pointer into true or false.
    while (texture && texture->method != VN_T2D_UV)
        texture = texture->next;
    return texture;
}

// Whether other objects refer to parameters of the surface: positions, curves and pictures on it, and surfaces made
// from its contours. Inverting it would move them.
static bool othersUseItsParameters(__VN_Model *model)
{
    if (isPlacedByUv(model->txt) ||
        std::any_of(model->mtrl, model->mtrl + model->nbMtrl, [](const __VN_Material *material) {
            return material && isPlacedByUv(material->texture2D);
        }))
        return true;
    const __VN_Elem *elem = vn_elementOf(model);
    // A model without an element has no relations to look through, so only its textures can block
    // the inversion.
    if (elem)
        for (VN_ARelation &relation : vn_relations(elem->backward))
            switch (relation.id) {
            case VN_REL_NORMAL_CONSTRAINT:
            case VN_REL_NODE_SURFACE_FITTING:
            case VN_REL_BRANCH_SURFACE_FITTING:
            case VN_REL_EXTRUDED_SURFACE:
            case VN_REL_REVOLVED_SURFACE:
            case VN_REL_SKINNED_SURFACE:
            case VN_REL_EXTRACTED_CURVE:
            case VN_REL_TRIM_OR_PROJECTION:
                return true;
            default:
                break;
            }
    return false;
}

void vn_modelTurnOutwards(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_MESH) {
        int next = 0;
        while (void *mesh = VN_modelNextDefGet(model, &next))
            vn_meshInverse(static_cast<VN_Mesh *>(mesh));
        // The model is touched once, after the last of its meshes has been reversed.
        VN_modelTouchGeometry(model);
    } else if (model->type == VN_MODELTYPE_FACE || model->type == VN_MODELTYPE_PATCH ||
               model->type == VN_MODELTYPE_NURBS_SURFACE) {
        if (!othersUseItsParameters(model))
            VN_modelInverse(model);
    }
}
