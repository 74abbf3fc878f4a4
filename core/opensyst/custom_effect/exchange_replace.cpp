// Replaces points, geometry, materials or user data of models by those that the program returns.

#include <span>
#include <utility>
#include <vector>

#include "core/deform/move_points.h"
#include "core/geometry/mesh.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/system/text.h"

// Puts what a program returns into the command's models: moved points, whole geometry, looks,
// placements or user data. vn_cusEachPair walks the read hierarchy and the scene's in step, so
// models are matched by their place, not by name. vn_cusTakePoints keeps the shapes and only moves
// their points, and shape keys use it as well. vn_cusReplaceParts swaps geometry and copies the
// rest. The read models are deleted afterwards, except for one that joins the scene because the
// command has no select command.
static void replaceUserData(const __VN_Model *from, __VN_Model *to)
{
    __VN_UserNode *copies = nullptr;
    VN_userDataCopyFromSetup(from->userData, &copies);
    while (copies) {
        __VN_UserNode *copy = std::exchange(copies, copies->next);
        copy->next = nullptr;
        // A pointer to the link instead of the node lets the first node be replaced like any
        // other. It ends at the node with the same tag, or at the end of the list, where the copy
        // is added.
        __VN_UserNode **link = &to->userData;
        while (*link && !vn_textsEqual((*link)->tag, copy->tag))
            link = &(*link)->next;
        if (*link) {
            // Cuts the old node out before it is disposed of, so that the rest of the list
            // survives: A, B, C with a new B becomes A, new B, C. Tags that the program didn't
            // return stay.
            copy->next = std::exchange((*link)->next, nullptr);
            VN_userDataDispose(link);
        }
        *link = copy;
    }
}

// Calls work for the polygons of all shapes.
template <class Work>
static void forEachPolygon(__VN_Model *model, Work work)
{
    if (model->type != VN_MODELTYPE_MESH)
        return;
    int next = 0;
    while (void *shape = VN_modelNextDefGet(model, &next))
        for (VN_Polygon &polygon : std::span(static_cast<VN_Mesh *>(shape)->polygons,
                                             size_t(static_cast<VN_Mesh *>(shape)->nbPolygons)))
            work(polygon);
}

// Replaces materials and textures. Polygons keep their material numbers if the number of materials is the same; else
// they all get the first one.
static void replaceLooks(__VN_Model *from, __VN_Model *to)
{
    const int before = to->nbMtrl;
    // The numbers are saved first, since taking off the materials can change them.
    std::vector<int16_t> numbers;
    forEachPolygon(to, [&](const VN_Polygon &polygon) { numbers.push_back(polygon.material); });

    // Takes materials off from the end of the list, and stops if one can't be removed.
    while (to->nbMtrl > 0 &&
           VN_materialDisassociate(to, to->mtrl[to->nbMtrl - 1], /*relax=*/1, /*askReset=*/0))
        ;
    while (to->txt && VN_texture2Dgdisassociate(to, to->txt, VN_ACCEPT_MISSING))
        ;
    if (to->txt3D)
        VN_texture3Dgdisassociate(to, to->txt3D, VN_END_RELATION);
    vn_modelCopyLooks(from, to);

    // Both the sent and the resulting number must equal the former one. With 2 materials before
    // and 3 sent, the old numbers would point to unrelated materials.
    if (before != from->nbMtrl || before != to->nbMtrl)
        return;
    // Nothing has changed the geometry since the numbers were saved, so the same walk meets the
    // same polygons in the same order.
    auto number = numbers.begin();
    forEachPolygon(to, [&](VN_Polygon &polygon) { polygon.material = *number++; });
    VN_modelTouchDefinition(to);
}

// A metaball system and its balls refer to each other's geometry.
static bool isOfMetaballs(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL;
}

// `from` gets the former geometry of `to`.
static bool swapGeometry(__VN_Model *from, __VN_Model *to)
{
    // Only a model whose current shape is its own first one can be swapped, because a separate
    // working shape wouldn't go along.
    if (!from->data || from->definition != from->data[0] ||
        !VN_modelSwapGeometry(to, &from->type, &from->nbdef, &from->data, &from->orgdef))
        return false;
    // These still refer to the geometry that was given away. They must point into the received one
    // before `from` is used or deleted.
    from->curdef = 0;
    from->definition = from->nbdef ? from->data[0] : nullptr;
    if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), to, VN_GRAF_MODEL))
        VN_updateGnFunc(node);
    return true;
}

void vn_cusPrepareDeformation(const vn_CusRun &run, const custom_command_list_struct *command)
{
    __VN_Model *model = vn_cusSourceOf(command);
    // Evaluations with the scene come here again and again, but the model must be counted only
    // once, when the effect is applied.
    if (run.update || !run.effect->icon || !model)
        return;
    ++model->nbCus;
    VN_cusMakeDefinition(model, vn_cusIsHierarchy(command));
}

// Saves the geometry for undo. This isn't necessary for evaluations, which can be repeated.
static void saveGeometry(const vn_CusRun &run, __VN_Model *model)
{
    if (!run.update && vn_geometryKind(model->type))
        vn_modelSaveHistoryShapes(model);
}

bool vn_cusTakePoints(const vn_CusRun &run, const custom_command_list_struct *command, __VN_Model *from,
                      __VN_Model *to)
{
    const bool changesOwnShape = command->type == VN_CUS_REPLACE_ORIGINAL;
    // A pair that doesn't match makes the result false, but the walk goes on, so the other models
    // still get their points.
    const bool isTransferred = vn_cusEachPair(from, to, [=, &run](__VN_Model *read, __VN_Model *model) {
        if (read->type != model->type)
            return false;
        // A model without shapes, such as a null, has nothing to move and counts as matching.
        if (!model->nbdef)
            return true;
        if (!changesOwnShape && run.update) // don't change the user's own shape
            VN_modelCheckCreateDefinition(model);
        // data[0] is the model's own shape, and `definition` the one in use. They are the same if
        // there is no working copy, and then the own shape is changed and must be saved for undo
        // first.
        void *geometry = changesOwnShape ? model->data[0] : model->definition;
        if (geometry == model->data[0])
            saveGeometry(run, model);
        if (!vn_cusTransferPoints(model->type, read->definition, geometry))
            return false;
        if (command->type != VN_CUS_REPLACE_KEEP_NORMALS)
            vn_finishMove(model->type, geometry);
        // If the own shape has changed, the geometry as a whole is touched; otherwise only the
        // working shape is.
        if (changesOwnShape || model->definition == model->data[0])
            VN_modelTouchGeometry(model);
        else
            VN_modelTouchDefinition(model);
        return true;
    });
    // Needed even after a mismatch, because some of the models may have moved.
    vn_modelMarkChanged(to, VN_CHANGED_GEOMETRY);
    return isTransferred;
}

int vn_cusReplacePoints(const vn_CusRun &run, const custom_command_list_struct *command)
{
    vn_cusPrepareDeformation(run, command);
    vn_CusOwnModel read = vn_cusReadModel(Incoming(command, ".hrc").file());
    if (!read)
        return vn_cusFail("Cannot read custom model file.");
    *run.changed = 1;
    // Only a command without a select command adds a new object. If there is one but nothing was
    // picked, it fails, unlike vn_cusKeyShapes, which adds the model in both cases.
    if (!command->modelCommand) {
        vn_cusJoinScene(std::move(read));
        return 1;
    }
    __VN_Model *model = vn_cusSourceOf(command);
    if (!model)
        return vn_cusFail("Invalid model reference!");
    return vn_cusTakePoints(run, command, read.get(), model) ? 1 : vn_cusFail("Cannot transfer CV's");
}

int vn_cusReplaceParts(const vn_CusRun &run, const custom_command_list_struct *command)
{
    // Read even if there is no model to change, so that the data doesn't stay in the stream.
    const vn_CusOwnModel read = vn_cusReadModel(Incoming(command, ".hrc").file());
    __VN_Model *model = vn_cusSourceOf(command);
    if (!read)
        return vn_cusFail("Cannot read custom model file.");
    if (!model)
        return vn_cusFail("Invalid model reference!");

    const int type = command->type;
    const bool all = type == VN_CUS_REPLACE_ALL || type == VN_CUS_REPLACE_ALL_NORMALS;
    const bool geometry = all || type == VN_CUS_REPLACE_GEOMETRY || type == VN_CUS_REPLACE_GEOMETRY_NORMALS;
    const auto canBeReplaced = [](const __VN_Model *from, const __VN_Model *to) {
        return !isOfMetaballs(from) && !isOfMetaballs(to);
    };
    // The whole hierarchy is checked before the first change, so a refusal leaves no model half
    // replaced.
    if (geometry && !vn_cusEachPair(read.get(), model, canBeReplaced))
        return vn_cusFail("The geometry of metaballs can't be replaced.");
    vn_cusEachPair(read.get(), model, [=, &run](__VN_Model *from, __VN_Model *to) {
        // Must come before swapGeometry, which gives the former shapes to the read model, and they
        // are deleted with it.
        if (geometry)
            saveGeometry(run, to);
        if (type == VN_CUS_REPLACE_ALL_SRT)
            VN_modelSetState(to, &from->scal, &from->vrot, &from->trans);
        if (type == VN_CUS_REPLACE_USER_DATA)
            replaceUserData(from, to);
        if (all || type == VN_CUS_REPLACE_MATERIAL)
            replaceLooks(from, to);
        // The swap comes after the looks: replaceLooks puts the old material numbers back into the
        // old polygons, and the new geometry must keep the numbers it came with.
        return !geometry || swapGeometry(from, to);
    });
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    *run.changed = 1;
    return 1;
}
