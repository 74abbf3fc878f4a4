// Merges all selected surfaces into a new mesh.

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>

#include "core/construction/model_mesh.h"
#include "core/database/reldata.h"
#include "core/dialog/dialog.h"
#include "core/geometry/boolean.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/own_looks.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/long_work.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/merge_options.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
// The flags are of type int because VN_getStateItem writes through an int pointer. The distance
// has an effect only together with isUnion.
struct MergeOptions {
    int isUnion = 0, reorders = 0;
    float distance = 0;
};
} // namespace

// Adds the materials of the model to those of all models, each only once. Returns their indexes there.
static std::vector<int16_t> addLooks(std::vector<vn_Look> *allLooks, __VN_Model *model)
{
    std::vector<int16_t> numbers;
    for (const vn_Look &look : vn_looksOf(model)) {
        const auto match = std::find(allLooks->begin(), allLooks->end(), look);
        // The index is taken before push_back, which may invalidate match. For a new material, it
        // equals the old size, the place it is about to get. With A, B in the list, a model with
        // B, C gets the numbers 1, 2 and the list becomes A, B, C.
        numbers.push_back(int16_t(match - allLooks->begin()));
        if (match == allLooks->end())
            allLooks->push_back(look);
    }
    return numbers;
}

static bool askForSettings(MergeOptions *options)
{
    using enum dialogs::merge_options::Item;
    // Holds the choices of the last accepted dialog for as long as the program runs.
    static MergeOptions accepted;
    static bool isKnown = false;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    // The first time, the defaults come from the dialog itself, so they needn't be repeated in the
    // code.
    if (!isKnown) {
        VN_getStateItem(dialog, UNION, &accepted.isUnion);
        VN_getStateItem(dialog, REORDER, &accepted.reorders);
        accepted.distance = VN_getTexedFloat(dialog, DISTANCE);
        isKnown = true;
    }

    MergeOptions chosen = accepted;
    // Large enough for any finite float: a sign, 39 digits, the point, 6 decimals and the final
    // zero make 48.
    char text[48];
    snprintf(text, sizeof text, "%f", double(chosen.distance));
    VN_setTexed(dialog, DISTANCE, text);
    // Captures nothing, since it has to convert to a plain function pointer. Its state comes in
    // through data.
    const vn_ItemHandler click = [](__VN_Dialog *shown, int item, void *data) {
        auto *options = static_cast<MergeOptions *>(data);
        if (item == UNION)
            options->isUnion = !options->isUnion;
        else if (item == DISTANCE) // the distance is only used for a union
            options->isUnion = 1;
        else if (item == REORDER)
            options->reorders = !options->reorders;
        VN_setStateItem(shown, UNION, options->isUnion);
        VN_setStateItem(shown, REORDER, options->reorders);
    };
    // Shows the starting states by the same code that runs after a click.
    click(dialog, /*item=*/0, &chosen);
    if (!vn_askDialog(dialog, OK, CANCEL, click, &chosen))
        return false;
    // The text is read only now, after OK. The remembered choices change here too, so a cancelled
    // dialog leaves them alone.
    chosen.distance = VN_getTexedFloat(dialog, DISTANCE);
    *options = accepted = chosen;
    return true;
}

// Returns the model as a mesh in the world. materials: new indexes of its materials
static vn_MeshPtr placedMesh(__VN_Model *model, const std::vector<int16_t> &materials)
{
    vn_MeshPtr mesh(VN_modelConvertToMesh(model));
    if (!mesh)
        return nullptr;
    vn_meshTakeProjections(mesh.get(), model, model);
    float normals[4][4];
    VN_matrixTransposeInverse(model->gmat, normals);
    VN_meshTransform(mesh.get(), model->gmat, normals);
    // A mirrored model would otherwise arrive with its polygons facing the wrong way among the
    // others.
    if (VN_matrixDeterminant3(model->gmat) < 0)
        vn_meshInverse(mesh.get());
    const int last = int(materials.size()) - 1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        int16_t &material = mesh->polygons[i].material;
        // Numbers out of range go to the nearest valid one. With the new indexes {4, 7}, material
        // 0 becomes 4 and material 5 becomes 7. The list must have at least one entry.
        material = materials[std::clamp(int(material), 0, last)];
    }
    return mesh;
}

// Appends a mesh without connecting it.
static bool append(VN_Mesh *merged, VN_Mesh *part)
{
    // Gives the number of the first new vertex, or a negative one on failure; the polygons are
    // then not tried. After a failure merged may be half filled, and joinParts discards it.
    const int vertex = vn_meshAppendVertices(merged, part->nbVertices);
    const int polygon = vertex < 0 ? -1 : vn_meshAppendPolygons(merged, part->nbPolygons);
    if (polygon < 0)
        return false;
    for (int i = 0; i < part->nbVertices; ++i) {
        merged->vertices[vertex + i].position = part->vertices[i].position;
        // Of the flags of a vertex, only the tag is carried over.
        merged->vertices[vertex + i].flags = part->vertices[i].flags & VN_VERTEX_TAGGED;
    }
    for (int i = 0; i < part->nbPolygons; ++i) {
        const VN_Polygon &from = part->polygons[i];
        VN_Polygon &copy = merged->polygons[polygon + i];
        copy.nodes = VN_polygonNodeAllocate(from.nbNodes);
        // A null pointer is a failure only if the polygon has corners at all.
        if (!copy.nodes && from.nbNodes)
            return false;
        copy.nbNodes = from.nbNodes;
        copy.material = from.material;
        copy.flags = from.flags;
        for (int k = 0; k < from.nbNodes; ++k) {
            copy.nodes[k] = from.nodes[k];
            // The edge numbers of the part mean nothing in the merged mesh. 0 stands for no edge
            // until joinParts has the edges built again.
            copy.nodes[k].edge = 0;
            // If merged had 100 vertices before, vertex 5 of the part is now 105. Negative numbers
            // are kept as they are.
            if (copy.nodes[k].vertex >= 0)
                copy.nodes[k].vertex += vertex;
        }
    }
    return true;
}

static bool unite(vn_MeshPtr &merged, VN_Mesh *part, int materials)
{
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_UNION;
    setup.materialMode = VN_BOOLEAN_MATERIAL_RESPECTIVE;
    setup.materialLimit = materials;
    // The parts are already in the world and need no further placement, so both matrices are the
    // identity.
    VN_matrixCopy(VN_identite, setup.matrix);
    VN_matrixCopy(VN_identite, setup.normalMatrix);
    VN_Mesh *result = nullptr, *other = nullptr;
    const int answer = VN_computeBoolean(&setup, merged.get(), part, &result, &other);
    // A negative answer is a failure. A positive one still comes with a usable mesh, so the user
    // is only warned.
    if (answer < 0 || !result)
        return false;
    if (answer > 0)
        displayStatusWarning(VN_BOOLEAN_GAPS);
    // Frees the previous mesh and puts the result in its place for the caller, because merged is a
    // reference. The part still belongs to the caller's list.
    merged.reset(result);
    return true;
}

// The flags that the user has set for an edge, which starts at this corner
struct MergedEdge {
    // An edge is remembered by polygon and corner, because its number doesn't survive the
    // rebuilding of the edges.
    int polygon, corner;
    uint16_t flags;
};

// An edge between two polygons is noted once from each side. That does no harm, as joinParts only
// adds flags.
static void noteEdges(const VN_Mesh *mesh, int firstPolygon, std::vector<MergedEdge> *edges)
{
    constexpr uint16_t derived = VN_EDGE_BORDER | VN_EDGE_HARD | VN_EDGE_MARKED; // these are found again
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (const int edge = mesh->polygons[i].nodes[k].edge)
                if (const auto flags = uint16_t(vn_meshEdge(mesh, edge).flags & ~derived))
                    edges->push_back({firstPolygon + i, k, flags});
}

static vn_MeshPtr joinParts(std::vector<vn_MeshPtr> &parts)
{
    std::vector<MergedEdge> edges;
    noteEdges(parts[0].get(), /*firstPolygon=*/0, &edges);
    // From here on parts[0] is null, so its edges had to be noted first.
    vn_MeshPtr merged = std::move(parts[0]);
    for (size_t i = 1; i < parts.size(); ++i) {
        vn_throwIfStopped();
        // Must come before append, while nbPolygons is still the number that the first polygon of
        // this part will get. After 6 polygons, polygon 2 of the part becomes 8.
        noteEdges(parts[i].get(), merged->nbPolygons, &edges);
        if (!append(merged.get(), parts[i].get()))
            return nullptr;
    }
    vn_throwIfStopped();
    // The links of the first part go as well, so that the edges are built anew for the whole mesh.
    // Only after that do the corners have edge numbers to which the noted flags can be given back.
    vn_meshFreeLinks(merged.get());
    VN_meshUpdateNodes(merged.get(), VN_KEEP_CORNER_NORMALS);
    for (const MergedEdge &edge : edges)
        if (const int number = merged->polygons[edge.polygon].nodes[edge.corner].edge)
            vn_meshEdge(merged.get(), number).flags |= edge.flags;
    return merged;
}

static vn_MeshPtr uniteAll(std::vector<vn_MeshPtr> &parts, int materials, float distance)
{
    vn_MeshPtr merged = std::move(parts[0]);
    // Each part is united with the result so far: first A with B, then that with C. One failure
    // gives up the whole merge.
    for (size_t i = 1; i < parts.size(); ++i)
        if (!unite(merged, parts[i].get(), materials))
            return nullptr;
    // With a distance of 0 there is no cleanup at all. Otherwise close vertices are joined, while
    // polygons are not.
    if (distance > 0)
        VN_newMeshCleanup(merged.get(), distance, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0,
                          /*neighboursOnly=*/0);
    return merged;
}

static vn_MeshPtr merge(const std::vector<__VN_Model *> &models, const MergeOptions &options,
                        std::vector<vn_Look> *looks)
{
    const vn_LongWork work("Merging the objects");
    std::vector<vn_MeshPtr> parts;
    // allFlags keeps the faceted bit only if every part has it, while anyFlags collects what at
    // least one part has. With two faceted parts and a smooth one, allFlags ends as 0 and the two
    // lose the bit below.
    uint16_t allFlags = VN_MESH_FACETED, anyFlags = 0;
    for (__VN_Model *model : models) {
        vn_throwIfStopped();
        // Checked before the conversion, so that no mesh is made for a model that is too large.
        if (vn_exceedsPolygonLimit(model)) {
            VN_maxNbPolWarning();
            return nullptr;
        }
        // addLooks extends the common list and returns where the materials of this model are in
        // it; placedMesh then writes those numbers into the polygons.
        parts.push_back(placedMesh(model, addLooks(looks, model)));
        if (!parts.back()) {
            vn_warnUser("An object without polygons can't be merged.");
            return nullptr;
        }
        allFlags &= parts.back()->flags;
        anyFlags |= parts.back()->flags;
    }
    // If only some meshes are faceted, these keep their look by the normals of their corners.
    for (const vn_MeshPtr &part : parts)
        if (part->flags & ~allFlags & VN_MESH_FACETED)
            VN_removeFaceted(part.get());

    // Must be read now: both ways of merging move parts[0] away and leave a null pointer.
    const float crease = parts[0]->creaseAngle;
    const auto look = uint16_t(allFlags | (anyFlags & VN_MESH_KEEPS_NORMALS));
    vn_MeshPtr merged =
        options.isUnion ? uniteAll(parts, int(looks->size()), options.distance) : joinParts(parts);
    if (!merged) {
        displayStatusWarning("The objects could not be merged.");
        return nullptr;
    }
    vn_meshSetLook(merged.get(), crease, look);
    // If no ordered mesh can be made, the merged one is kept in its present order.
    if (options.reorders)
        if (VN_Mesh *ordered = vn_orderedMesh(merged.get()))
            merged.reset(ordered);
    return merged;
}

// Returns 0 only if the options dialog is not accepted. Refusals and failures return 1, as a
// finished merge does.
int VN_mergePerform()
{
    std::vector<__VN_Model *> models;
    bool hasInstance = false;
    for (const __VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        __VN_Model *model = vn_modelOf(node);
        hasInstance |= model->role == VN_ALGO_INSTANCE;
        if (vn_modelIsSurface(model))
            models.push_back(model);
    }
    const char *const instanceWarning = "Instances need \"Duplicate, Expand Instances\" first.";
    // With too few models, an instance in the selection is the more helpful explanation. With
    // enough of them, the merge goes on and the same advice follows at the end.
    if (models.size() < 2) {
        vn_warnUser(hasInstance ? instanceWarning : "At least two valid items must be selected.");
        return 1;
    }
    MergeOptions options;
    if (!askForSettings(&options))
        return 0;
    std::vector<vn_Look> looks;
    vn_MeshPtr mesh = merge(models, options, &looks);
    if (!mesh)
        return 1;
    // Has to be tested before the box is used, because without vertices it would stay empty and
    // have no middle.
    if (!mesh->nbVertices) {
        vn_warnUser("Nothing is left: the merge distance is too large.");
        return 1;
    }

    // Put the origin in the middle, so that the model turns about its centre.
    VN_Bound box = vn_emptyBound;
    for (const VN_Vector &position : vn_verticesOf(mesh.get()))
        vn_include(&box, position);
    // The centre is taken off the vertices and given back as the position of the model, so nothing
    // moves in the world. If x runs from 2 to 6, the vertices get -2 to 2 and the model stands at
    // 4.
    const VN_Vector centre = vn_middleOf(box), unitScaling = {1, 1, 1};
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position -= centre;
    vn_meshChanged(mesh.get());

    __VN_Model *merged = VN_modelGetNode(mesh.get(), VN_MODELTYPE_MESH, "bmerge");
    if (!merged)
        return 1;
    // Only now does the model own the mesh. Releasing it earlier would lose it if no model was
    // made, and not releasing it would free it while the model uses it.
    mesh.release();
    VN_modelSetState(merged, &unitScaling, &VN_origin, &centre);
    vn_addNewModel(merged);

    // The polygons hold indexes into this list, so its order must not change between merge and
    // here.
    vn_copyLooks(looks, merged, VN_LOOKS_BY_CORNERS);
    vn_checkScene();
    if (hasInstance)
        vn_warnUser(instanceWarning);
    return 1;
}
