#pragma once

#include "core/geometry/mesh.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"

// Calls visit(mesh) for all shapes of a model and for its deformed copy. The selection and the materials of polygons
// are the same in all of them; the undeformed copy is left out.
template <class Visit>
void vn_forShownMeshes(const __VN_Model *model, Visit visit)
{
    for (int i = 0; i < model->nbdef; ++i)
        visit(static_cast<VN_Mesh *>(vn_wholeShape(model, i)));
    if (model->nbdef > 0 && model->definition != model->data[model->curdef])
        visit(static_cast<VN_Mesh *>(model->definition));
}

inline bool vn_modelIsMesh(const __VN_Model *model)
{
    return model && model->type == VN_MODELTYPE_MESH && model->nbdef > 0;
}

// select(polygon) returns whether a polygon is selected from now on
template <class Select>
void vn_selectPolygons(__VN_Model *model, Select select)
{
    vn_forShownMeshes(model, [&](VN_Mesh *mesh) {
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            uint16_t &flags = mesh->polygons[i].flags;
            flags = uint16_t((flags & ~VN_POLYGON_SELECTED) |
                             (select(mesh->polygons[i]) ? VN_POLYGON_SELECTED : 0));
        }
        VN_meshUpdatePolygonLists(mesh);
    });
    vn_modelMarkChanged(model, VN_CHANGED_TAGS);
}
