// Bevels, rounds and cleans the selected meshes, and computes new normals for all selected models.

#include <stdio.h>

#include <algorithm>
#include <cmath>

#include "core/deform/lattice.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/digest.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/bevel.h"
#include "dialogs/rounding.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

namespace
{
using enum dialogs::rounding::Item; // the dialog of the bevel has the same items

bool worksOnTags()
{
    return VN_glbManip.target == VN_MANIP_TAG;
}

// The casts of data[0] to VN_Mesh in mayCut and cleanUp rely on this test: the type has to fit,
// and there has to be at least one definition.
bool isMesh(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    return model->type == VN_MODELTYPE_MESH && model->nbdef > 0;
}

// The transformations to the world and back, for points and normals
struct Space {
    float matrix[4][4], normals[4][4], back[4][4], backNormals[4][4];
    bool mirrors;

    // Returns false if the model is scaled to 0 along an axis.
    bool setFrom(const __VN_Model *model)
    {
        VN_matrixCopy(model->gmat, matrix);
        // On failure, matrix is already overwritten while normals and mirrors still belong to an
        // earlier model or are unset. A caller must then skip the model, as mayCut and cutCorners
        // do.
        if (!vn_placementInverse(matrix, back))
            return false;
        // Normals need the transposed inverse to stay perpendicular under uneven scaling. With a
        // scaling of (2, 1, 1), the normal (1, 1, 0) must become (0.5, 1, 0) before it is brought
        // to unit length, not (2, 1, 0).
        VN_matrixTransposeInverse(matrix, normals);
        VN_matrixTransposeInverse(back, backNormals);
        // A scaling of (-1, 1, 1) has the determinant -1: it mirrors. Scaling two axes by -1 gives
        // +1, which is only a turn.
        mirrors = VN_matrixDeterminant3(matrix) < 0;
        return true;
    }
    void enter(VN_Mesh *mesh) const { transform(mesh, matrix, normals); }
    void leave(VN_Mesh *mesh) const { transform(mesh, back, backNormals); }

  private:
    void transform(VN_Mesh *mesh, const float to[4][4], const float normalsTo[4][4]) const
    {
        // A mirroring matrix reverses the sense in which the corners run around a polygon, so the
        // mesh is inverted after it. This happens on entering and again on leaving, because the
        // inverse of a mirroring matrix mirrors too.
        VN_meshTransform(mesh, to, normalsTo);
        if (mirrors)
            vn_meshInverse(mesh);
    }
};

// Reaches bevel and roundOff through the untyped data pointer of vn_remakeMeshes. For a bevel,
// amount is a width in the world and space must be set for the current model. For rounding, amount
// is 1 minus what the user typed, and space stays unset.
struct Cut {
    float amount;
    Space space;
};

// The new polygons are behind the others, first the strips along edges, then the corners. They take the material beside
// them; between two materials, the one with the lower number.
VN_Mesh *cutMesh(VN_Mesh *mesh, float amount, bool byDistance)
{
    VN_Mesh *made = VN_bevelMesh(mesh, /*unused=*/nullptr, amount, worksOnTags(), byDistance);
    // The loop relies on the old polygons keeping their places at the front. If no mesh was made,
    // it is skipped and null goes back to the caller.
    for (int i = mesh->nbPolygons; made && i < made->nbPolygons; ++i) {
        VN_Polygon &added = made->polygons[i];
        // INT16_MAX means that no neighbour has been found yet.
        int16_t lowest = INT16_MAX;
        for (int k = 0; k < added.nbNodes; ++k) {
            const VN_Edge &edge = vn_meshEdge(made, added.nodes[k].edge);
            // Only polygons before this one count, since their materials are final. A strip
            // between materials 3 and 1 gets 1, and a corner polygon behind it can then take that
            // 1 from the strip. A negative number means that there is no polygon on that side.
            for (const int beside : {edge.polygon1, edge.polygon2})
                if (beside >= 0 && beside < i)
                    lowest = std::min(lowest, made->polygons[beside].material);
        }
        if (lowest != INT16_MAX)
            added.material = lowest;
    }
    return made;
}

// Bevels a mesh. The width is measured in the world, whatever the scaling of the model is.
VN_Mesh *bevel(VN_Mesh *mesh, void *data)
{
    const Cut &cut = *static_cast<Cut *>(data);
    // The work is done on a copy, because the mesh passed in must keep its own coordinates. The
    // copy is freed on every way out.
    const vn_MeshPtr placed(VN_meshCopy(mesh));
    if (!placed)
        return nullptr;
    cut.space.enter(placed.get());
    VN_Mesh *made = cutMesh(placed.get(), cut.amount, /*byDistance=*/true);
    if (made)
        cut.space.leave(made);
    return made;
}

// Needs no Space, because the amount is a proportion and not a length. The address of this
// function also serves as the mark by which mayCut and cutCorners tell rounding from a bevel.
VN_Mesh *roundOff(VN_Mesh *mesh, void *data)
{
    return cutMesh(mesh, static_cast<Cut *>(data)->amount, /*byDistance=*/false);
}

// Returns whether the meshes allow this amount. If not, tells the user the largest one.
bool mayCut(const std::vector<__VN_GrafNode *> &nodes, vn_MeshMaker make, float amount)
{
    // Rounding has the fixed limit 1. For a bevel, the limit starts at infinity and each mesh can
    // only lower it, so the tightest mesh decides for the whole selection.
    double most = make == roundOff ? 1 : HUGE_VAL;
    Space space;
    for (__VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_modelOf(node);
        // For rounding, this stays null and the loop measures nothing. Models scaled to 0 along an
        // axis set no limit either; cutCorners leaves them out of the bevel as well.
        const vn_MeshPtr placed(make == bevel && space.setFrom(model)
                                    ? VN_meshCopy(static_cast<VN_Mesh *>(model->data[0]))
                                    : nullptr);
        if (!placed)
            continue;
        space.enter(placed.get());
        most = std::min(most, vn_bevelLimit(placed.get(), worksOnTags()));
    }
    // The message shows the limit with six digits, and typing that number must be accepted. A
    // limit of 2/3 is shown as 0.666667, which is slightly more than 2/3 but well within this
    // tolerance.
    constexpr double ROUNDING = 1e-5;
    if (amount >= 0 && double(amount) <= most * (1 + ROUNDING))
        return true;
    char text[80];
    snprintf(text, sizeof text,
             make == roundOff ? "Rounding goes from 0 to %g." : "The bevel can go from 0 to %g here.", most);
    vn_warnUser(text);
    return false;
}

void cutCorners(int dialogNumber, vn_MeshMaker make)
{
    std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ALL);
    nodes.erase(std::remove_if(nodes.begin(), nodes.end(), [](auto *node) { return !isMesh(node); }),
                nodes.end());
    if (nodes.empty())
        return vn_warnUser("A polygon must be selected.");
    if (worksOnTags() && std::none_of(nodes.begin(), nodes.end(), [](const __VN_GrafNode *node) {
            return VN_objectIsTagged(vn_modelOf(node));
        }))
        return vn_warnUser("There are no tagged points...");

    __VN_Dialog *dialog = VN_dialogOpen(dialogNumber);
    if (!vn_askDialog(dialog, OK, CANCEL))
        return;
    Cut cut;
    cut.amount = VN_getTexedFloat(dialog, AMOUNT);
    if (cut.amount == 0)
        return displayStatusWarning("0 leaves the corners as they are.");
    // Lives outside the block, so that the warning appears once, after the history step and the
    // long work have ended.
    bool isTooMuch = false;
    {
        const vn_LongWork work("Cutting the corners");
        // All meshes are checked before the history step begins, so one mesh that is too tight
        // stops the command before any model has changed.
        if (!mayCut(nodes, make, cut.amount))
            return;
        // Must follow mayCut, whose range of 0 to 1 is meant for the typed value. A typed 0.25 is
        // passed on as 0.75.
        if (make == roundOff)
            cut.amount = float(1.0 - double(cut.amount));
        const vn_HistoryStep step;
        for (__VN_GrafNode *node : nodes) {
            // The space has to be set again for each model, right before vn_remakeMeshes hands it
            // to bevel.
            if (make != roundOff && !cut.space.setFrom(vn_modelOf(node)))
                continue;
            // A failure doesn't end the loop: the remaining models are still cut.
            if (vn_remakeMeshes(node, make, &cut))
                vn_finishModelEdit(vn_modelOf(node));
            else
                isTooMuch = true;
        }
    }
    if (isTooMuch)
        VN_maxNbPolWarning();
    VN_mdlStatusMessages();
    vn_checkScene();
}
} // namespace

void vn_bevelPerform()
{
    cutCorners(dialogs::bevel::DIALOG, bevel);
}

void vn_roundSelection()
{
    cutCorners(DIALOG, roundOff);
}

// ---- Cleanup

static bool mayClean(const __VN_Model *model)
{
    // cleanUp replaces only data[0]. The other definitions of a model with shape keys would keep
    // their old vertices and no longer match it.
    if (vn_modelIsSkin(model))
        VN_systemNotice("You can't change the geometry", "of an envelope.", "");
    else if (model->nbdef > 1)
        VN_systemNotice("You have defined shape keys for this model.",
                        "Because of that, you can't clean it up.", "");
    else
        return true;
    return false;
}

static void cleanUp(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    const vn_MeshPtr cleaned(VN_meshCopy(mesh));
    // Cancelling, or a cleanup that changes nothing, leaves before anything is saved to the
    // history or the model is touched.
    if (!cleaned || !VN_dialogMeshCleanup(cleaned.get()) || vn_isSameMesh(*mesh, *cleaned))
        return;
    const vn_LongWork work("Cleaning up");

    // Joined vertices are at the place of the first one of them.
    const std::vector<VN_Vector> old = vn_verticesOf(mesh);
    const vn_FreeIndexTables tables;
    // Has to run before the swap below, while the model still holds the old geometry.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_REMOVED);
    // The cleanup doesn't report which vertices it removed, so old and new ones are matched by
    // their positions.
    vn_matchVertices(old, cleaned.get(), /*reach=*/0.0001f);
    VN_modelDeleteDefinition(model, VN_WORKING_COPY);
    // Exchanges the contents and not the pointers, so data[0] keeps its address. The old contents
    // are now in cleaned and are freed on return.
    std::swap(*mesh, *cleaned);
    vn_meshChanged(mesh);
    if (model->orgdef)
        VN_modelCopyOrgDef(model, mesh);
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    vn_renumberPolygons(model, {nullptr, 0}); // as if all were gone: their new numbers are unknown
    vn_finishModelEdit(model);
}

void vn_cleanupSelection()
{
    const vn_HistoryStep step;
    bool hasMesh = false, hasOther = false;
    // A model that mayClean refuses counts neither as a mesh nor as something else, because the
    // user has already had a notice about it.
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        if (!mayClean(vn_modelOf(node)))
            continue;
        (isMesh(node) ? hasMesh : hasOther) = true;
        if (isMesh(node))
            cleanUp(node);
    }
    // In a mixed selection, the other models are passed over silently. The notice appears only if
    // no mesh was accepted.
    if (hasOther && !hasMesh)
        VN_systemNotice("A cleanup can only be performed on a mesh.", "", "");
    vn_checkScene();
}

// ---- Normals

static void recompute(VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        // The order matters: hard edges are found from the polygon normals, and the vertex normals
        // depend on both.
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        vn_meshChanged(mesh);
    } else if (type == VN_MODELTYPE_PATCH) {
        VN_patchComputeSurface(static_cast<VN_Patch *>(geometry));
    } else if (type == VN_MODELTYPE_FACE) {
        VN_faceTouch(static_cast<VN_Face *>(geometry));
    } else if (type == VN_MODELTYPE_SPLINE) {
        VN_splineTouch(static_cast<VN_Spline *>(geometry));
    }
}

void vn_recomputeNormal()
{
    if (vn_selectedModels(VN_WALK_ONCE).empty())
        return displayStatusWarning("An object must be selected.");

    const vn_LongWork work("Recomputing normals");
    {
        const vn_HistoryStep step;
        for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
            // Stopping leaves by an exception. The destructors end the history step and the long
            // work, but the calls after the loop are not reached.
            vn_throwIfStopped();
            __VN_Model *model = vn_modelOf(node);
            if (VN_modelHasRegenModellingRel(model))
                continue; // it gets new normals each time it is computed
            int branch = 0;
            // The lattice is only touched here, so no geometry is saved or recomputed for such a
            // model.
            if (VN_modelLattice(model, &branch)) {
                VN_latticeTouch(model, branch);
                continue;
            }
            VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
            VN_modelTouchGeometry(model);
            int next = 0;
            // next is the cursor of the walk and must start at 0. All definitions are visited, so
            // shape keys get new normals too.
            while (void *geometry = VN_modelNextDefGet(model, &next))
                recompute(model->type, geometry);
        }
    }
    VN_mdlStatusMessages();
    vn_checkScene();
}
