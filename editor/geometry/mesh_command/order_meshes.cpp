/*
 * Puts the parts of meshes into a new order, for one mesh or for each selected mesh model. The
 * ordered mesh is a separate one that takes the place of the old definition only if it differs, so
 * a mesh already in order causes no history entry.
 */
#include "core/system/long_work.h"
#include "editor/geometry/mesh_command.h"
#include "editor/model/commands.h"

#include "core/geometry/digest.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/question.h"
#include "core/system/status.h"

// The caller owns the result. Null means that there is nothing to replace: the ordering failed or
// changed nothing.
VN_Mesh *vn_orderedMesh(VN_Mesh *mesh)
{
    VN_Mesh *ordered = vn_orderMeshWithLook(mesh);
    if (!ordered)
        return nullptr;
    if (vn_isSameMesh(*mesh, *ordered)) {
        VN_meshDispose(&ordered);
        return nullptr;
    }
    // Faceted meshes get no warning. A digest of 0 stands for a mesh without normals of its own.
    if (!(mesh->flags & VN_MESH_FACETED) && vn_givenNormalsDigest(mesh, /*first=*/0, mesh->nbVertices))
        displayStatusWarning("The mesh's own normals were replaced: its shading changes.");
    return ordered;
}

// Orders the mesh of a model, whose deformers are kept.
static void order(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    vn_MeshPtr ordered(model->nbdef > 0 ? vn_orderedMesh(static_cast<VN_Mesh *>(model->data[0])) : nullptr);
    if (!ordered)
        return;
    // The last point at which the user can stop: nothing has been changed yet, and the pointer
    // frees the ordered mesh.
    vn_throwIfStopped();
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    if (model->orgdef) // the undeformed copy must have the same points
        VN_modelCopyOrgDef(model, ordered.get());
    // The model takes over the mesh here, so the copy above has to be made first.
    VN_modelSubstituteIDefinition(model, /*index=*/0, ordered.release());
    vn_finishModelEdit(model);
}

void VN_orderPerform()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    // Counted so that one message at the end covers all models of the wrong type.
    int refused = 0;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!node->selected || !vn_graftypeIsModel(node->type))
            continue;

        __VN_Model *model = vn_modelOf(node);
        if (model->type != VN_MODELTYPE_MESH) {
            ++refused;
            continue;
        }
        if (model->nbdef >= 2) {
            VN_dialogRequest("Can not perform the ordering on a model", "with shape animation !!!", "", "Ok");
            continue;
        }

        const vn_LongWork work("Ordering the polygons");
        order(node);
    }

    if (refused)
        VN_dialogRequest(refused == 1 ? "Can not perform the ordering on this model !!!"
                                      : "Can not perform the ordering on these models !!!",
                         "", "", "Ok");
}
