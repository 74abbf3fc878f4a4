// Models that stay the boolean of two others while these move, change their shape and are edited.

#include <algorithm>
#include <string.h>

#include "core/anim/updlist.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/model_mesh.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/geometry/boolean.h"
#include "core/geometry/digest.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

VN_RelAnimBoolData *VN_animBoolAllocate()
{
    // The zeroed memory matters: copiedMode 0 means that no copy of materials is known yet.
    auto *data = static_cast<VN_RelAnimBoolData *>(VN_calloc(1, sizeof(VN_RelAnimBoolData)));
    if (data) {
        data->active = 1;
        data->operation = VN_BOOLEAN_UNION;
    }
    return data;
}

// ---- Materials

__VN_Model *vn_booleanMaterialSource(__VN_Model *operand, __VN_Model *first, __VN_Model *second, int mode)
{
    return mode == VN_BOOLEAN_MATERIAL_MASTER ? first : mode == VN_BOOLEAN_MATERIAL_SLAVE ? second : operand;
}

// Keeps the looks of the first model before those of the second, the order on which materialOffset
// in setupOf relies. Only the respective mode takes from both models. Plain looks are included
// here, so the number of looks can be used to count materials.
static std::vector<vn_Look> looksOfBoth(__VN_Model *first, __VN_Model *second, int mode, bool inherits)
{
    std::vector<vn_Look> looks;
    for (__VN_Model *model : {first, second})
        if (mode == VN_BOOLEAN_MATERIAL_RESPECTIVE ||
            mode == (model == first ? VN_BOOLEAN_MATERIAL_MASTER : VN_BOOLEAN_MATERIAL_SLAVE))
            for (const vn_Look &look : vn_looksOf(model))
                if (inherits || look.owner == model)
                    looks.push_back(look);
    return looks;
}

std::vector<vn_Look> vn_booleanLooks(__VN_Model *first, __VN_Model *second, int mode, bool inherits)
{
    std::vector<vn_Look> looks = looksOfBoth(first, second, mode, inherits);
    const auto isPlain = [](const vn_Look &look) {
        return !look.material && !look.pictureOwner && !look.solidOwner;
    };
    // One look with a material or texture is enough to keep them all, plain ones too, since
    // materials are matched by their position in the list.
    if (std::ranges::all_of(looks, isPlain))
        looks.clear();
    return looks;
}

static void copyLooks(__VN_Model *result, const std::vector<vn_Look> &looks, VN_RelAnimBoolData *data)
{
    if (data->carriesTextures) {
        // The textures are placed by the corners of a mesh, but the result may have no geometry at the moment, and so
        // no type.
        const TemporaryValue type(result->type, VN_MODELTYPE_MESH);
        vn_copyLooks(looks, result, VN_LOOKS_BY_CORNERS);
    } else {
        // A look without a copy adds nothing, so the result can end up with fewer materials than
        // copiedCount says.
        for (const vn_Look &look : looks)
            if (__VN_Material *copy = vn_materialCopyInScene(look.material))
                vn_modelAddMaterial(result, copy);
    }
    // The mode is stored plus one, which leaves 0 free for "not known".
    data->copiedMode = data->materialMode + 1;
    data->copiedCount = int(looks.size());
}

// The result's copies keep their names, textures and shaders until other materials are needed. They also stay if the
// user has removed or added materials, or if an operand inherits its materials from the result, since the result
// would copy its own ones.
static void followLooks(__VN_Model *result, const std::vector<vn_Look> &looks, VN_RelAnimBoolData *data)
{
    if (std::ranges::any_of(looks, [=](const vn_Look &look) { return look.owner == result; }))
        return;
    const int count = int(looks.size());
    const bool isCounted = data->copiedMode && data->copiedCount >= 0; // false: just loaded
    // The operands were plain, and the user has coloured the result: these materials stay, also in another mode.
    const bool isColouredByUser = isCounted && data->copiedCount == 0 && result->nbMtrl > 0;
    // The new mode is noted as done, so that the change of mode alone does not remove the user's
    // materials below.
    if (isColouredByUser && count == 0)
        data->copiedMode = data->materialMode + 1;
    const bool isNewMode = data->copiedMode && data->copiedMode != data->materialMode + 1;
    // The number copied last time is compared, not what the result has now. If 2 were copied and
    // the operands now have 3, the copies are replaced; if the user removed one of the 2, nothing
    // happens. Without a known number, only a shortage of materials counts.
    const bool needsOthers =
        count > 0 && !isColouredByUser && (isCounted ? data->copiedCount != count : result->nbMtrl < count);
    // After loading, the present number is taken as the one copied, and later updates compare with
    // it.
    if (!isNewMode && !needsOthers && !isCounted)
        data->copiedCount = count;
    if (isNewMode || needsOthers) {
        // Removes from the end of the list, and stops when a material cannot be removed, which
        // would otherwise loop forever.
        while (result->nbMtrl > 0 && VN_materialDisassociate(result, result->mtrl[result->nbMtrl - 1],
                                                             /*relax=*/1, /*askReset=*/0)) {
        }
        copyLooks(result, looks, data);
    }
    // Source and copy are paired by index, which only makes sense while their numbers agree.
    if (isColouredByUser || result->nbMtrl != count)
        return;
    for (int i = 0; i < result->nbMtrl; ++i)
        if (const __VN_Material *source = looks[size_t(i)].material)
            vn_materialTakeLook(source, result->mtrl[i]);
}

__VN_Model *vn_modelMakeBoolean(__VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *result =
        first && second && first != second && data && list ? VN_modelAllocate("Boolean") : nullptr;
    // `data` belongs to this function from the call on, so it is freed on refusal as well.
    if (!result) {
        free(data);
        return nullptr;
    }

    VN_graflistAddData(list, result, VN_GRAF_MODEL, VN_ADD_SELECTED);
    // Must be set before copyLooks, which chooses by it how the looks are copied. It also agrees
    // with the inherited looks that vn_booleanLooks includes by default.
    data->carriesTextures = 1;
    copyLooks(result, vn_booleanLooks(first, second, data->materialMode), data);
    VN_edModelSetBoolean(result, first, second, data);
    return result;
}

// ---- Following the operands

struct BooleanOperand {
    __VN_Model *model = nullptr;
    vn_MeshPtr converted;
    VN_Mesh *mesh = nullptr; // null: no polygons

    // Each operand is linked twice: operand i is the input 2i of the node.
    explicit BooleanOperand(const VN_UpdNode *node, int number)
    {
        // An absent or inactive input leaves `model` null, and VN_animBooleanUpdate then does
        // nothing. A model without geometry is different: `model` is set and only `mesh` stays
        // null, so it takes part as an empty solid.
        if (2 * number >= node->nbInputs || !node->inputs[2 * number].active)
            return;
        model = vn_modelOf(node->inputs[2 * number]);
        if (!model || !model->definition)
            return;
        // The mesh of a mesh model is only borrowed, while other types are converted to a mesh
        // that this object owns.
        if (model->type == VN_MODELTYPE_MESH) {
            mesh = static_cast<VN_Mesh *>(model->definition);
        } else {
            converted.reset(vn_modelShownMesh(model));
            mesh = converted.get();
        }
        if (mesh && mesh->nbPolygons == 0)
            mesh = nullptr;
    }

    // Stores the texture projections of the model `shown` as coordinates of the corners, which the result's materials
    // use.
    void storeProjections(__VN_Model *shown)
    {
        if (!mesh)
            return;
        // The operand's own mesh must not be changed, so a borrowed one is copied first. A
        // converted mesh is already private.
        if (!converted)
            converted.reset(VN_meshCopy(mesh));
        mesh = converted.get();
        vn_meshTakeProjections(mesh, model, shown);
    }

    void addTo(vn_Digest &digest) const
    {
        digest.add(model->nbMtrl);
        digest.add(int(mesh != nullptr));
        // A borrowed mesh is represented by its state, a converted one by its vertex positions, as
        // it is made anew for each update. This has to run before storeProjections, which sets
        // `converted` for mesh models too and so would change the kind of digest.
        if (mesh && !converted)
            digest.add(vn_meshState(mesh));
        for (int i = 0; converted && mesh && i < mesh->nbVertices; ++i)
            digest.add(&mesh->vertices[i].position, sizeof(VN_Vector));
    }
};

// Computes the matrix from the space of one model's geometry to that of another.
static void matrixBetween(const float from[4][4], const float to[4][4], float matrix[4][4])
{
    float inverse[4][4];
    vn_worldToPlacement(to, inverse);
    VN_matrixMultiply(from, inverse, matrix);
}

static VN_BoolSetup setupOf(const VN_RelAnimBoolData &data, const __VN_Model &result,
                            const BooleanOperand &first, const BooleanOperand &second)
{
    // The whole struct goes into the digest as raw bytes, so fields that are not set below must
    // have a fixed value.
    VN_BoolSetup setup = {};
    setup.operation = data.operation;
    setup.materialMode = data.materialMode;
    setup.facesCleanup = data.removeEdges;
    setup.edgesCleanup = data.removeVertices;
    // The boolean is computed in the space of the first operand's latdep, and this matrix brings
    // the second operand there.
    matrixBetween(second.model->latdep->gmat, first.model->latdep->gmat, setup.matrix);
    VN_matrixTransposeInverse(setup.matrix, setup.normalMatrix);
    const auto count = [&](int mode) {
        return int32_t(looksOfBoth(first.model, second.model, mode, data.carriesTextures).size());
    };
    if (data.materialMode == VN_BOOLEAN_MATERIAL_RESPECTIVE)
        setup.materialOffset = count(VN_BOOLEAN_MATERIAL_MASTER);
    // The first material that the user gives a plain result covers all of it.
    int32_t shown = count(data.materialMode);
    if (vn_booleanLooks(first.model, second.model, data.materialMode, data.carriesTextures).empty())
        shown = std::min(shown, result.nbMtrl);
    // The limit is the highest material index. With 2 materials on the first operand and 3 on the
    // second, the respective mode gives offset 2 and limit 4. If all looks are plain and the user
    // gave the result one material, the limit is 0.
    setup.materialLimit = std::max(shown - 1, 0);
    return setup;
}

static VN_Mesh *computeResult(VN_BoolSetup &setup, const BooleanOperand &first, const BooleanOperand &second,
                              VN_RelAnimBoolData *data)
{
    // An operand without polygons counts as an empty solid.
    const vn_MeshPtr none(VN_meshAllocate());
    VN_Mesh *result, *other;
    const int answer = VN_computeBoolean(&setup, first.mesh ? first.mesh : none.get(),
                                         second.mesh ? second.mesh : none.get(), &result, &other);
    if (answer < 0)
        VN_statusDisplayMessage("A fatal error has occurred. Operation aborted !!!", VN_SEVERITY_WARNING);
    if (answer > 0 && !data->hasGaps) // reported once, not for each frame
        VN_statusDisplayMessage(VN_BOOLEAN_GAPS, VN_SEVERITY_WARNING);
    // Cleared as soon as the gaps are gone, so that new ones are reported again.
    data->hasGaps = answer > 0;

    float toOwnSpace[4][4], normals[4][4];
    // The result has the transformation of the first operand itself, so its mesh must leave the
    // space of latdep if that is another model.
    if (result && first.model->latdep != first.model) {
        matrixBetween(first.model->latdep->gmat, first.model->gmat, toOwnSpace);
        VN_matrixTransposeInverse(toOwnSpace, normals);
        VN_meshTransform(result, toOwnSpace, normals);
    }
    return result;
}

// Brings the result up to date with its operands. Materials and transformation are followed on
// each active update, but the costly boolean is only computed when the digest of the operands, the
// setup and the result's geometry differs from the stored one.
void VN_animBooleanUpdate(VN_UpdNode *node, float)
{
    __VN_Model *result = vn_modelOf(node);
    auto *data = static_cast<VN_RelAnimBoolData *>(node->data);
    if (!result || !data || !data->active)
        return;
    BooleanOperand first(node, 0), second(node, 1);
    if (!first.model || !second.model)
        return;

    // Comes before setupOf, which reads the result's number of materials for the limit.
    if (data->materialAnimated)
        followLooks(result,
                    vn_booleanLooks(first.model, second.model, data->materialMode, data->carriesTextures),
                    data);
    VN_modelCopyTransformation(first.model, result);

    VN_BoolSetup setup = setupOf(*data, *result, first, second);
    vn_Digest sources;
    first.addTo(sources);
    second.addTo(sources);
    sources.add(&setup, sizeof setup);
    sources.add(first.model->latdep == first.model ? 0.0f : first.model->gmat[3][0]);
    // The address of the result's geometry is part of the digest, so geometry that was replaced or
    // removed from outside leads to a new computation.
    const auto digestWith = [&](const __VN_Model *model) {
        vn_Digest digest = sources;
        digest.add(model->nbdef > 0 ? model->data[0] : nullptr);
        return digest.value();
    };
    // An empty result is compared directly, so a boolean that leaves nothing is not computed again
    // at each update.
    if (result->nbdef == 0 ? data->madeFrom == digestWith(result)
                           : vn_surfaceIsUpToDate(result, data->madeFrom, digestWith(result)))
        return;

    // Done only now, so that meshes are not copied when nothing has changed, and after the digests
    // were taken from the unchanged operands.
    if (data->carriesTextures) {
        for (BooleanOperand *operand : {&first, &second})
            operand->storeProjections(
                vn_booleanMaterialSource(operand->model, first.model, second.model, data->materialMode));
    }
    // Without a mesh the old geometry is removed, since it would no longer match the operands.
    if (VN_Mesh *mesh = computeResult(setup, first, second, data))
        vn_modelTakeSurface(&result, "", VN_MODELTYPE_MESH, mesh);
    else
        VN_modelDeleteDefinition(result, VN_ALL_DEFINITIONS);
    // Computed again after the geometry was exchanged, because its address has changed; the digest
    // from before would never match.
    data->madeFrom = digestWith(result);
    vn_surfaceChanged(result);
}
