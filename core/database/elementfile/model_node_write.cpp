/*
 * Writes models to an element file field by field, in the order that the record layout gives for
 * the output version. vn_hierarchyWrite walks the nodes with its own stack and handles the fields
 * for children and siblings itself, while writeField writes the content of all others. The type
 * field (code 2) has to come before the geometry and everything that refers to its points: it
 * chooses what is written and leaves the choice in NodeWriter, where later fields look it up.
 * Conversions and copies made on the way are disposed of as soon as the geometry is written.
 * vn_modelFieldWrite writes a single field with the same code.
 */
#include <stdlib.h>
#include <string.h>

#include "core/construction/model_mesh.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/model_node.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

// --- geometry

namespace
{
// What is written for a model. If it has no geometry, its type becomes one without geometry, since a reader would
// expect some.
struct Outgoing {
    // The defaults describe a node without geometry, so returning {} is enough to write a null
    // model.
    VN_ModelType type = VN_MODELTYPE_NULL;
    void *geometry = nullptr;
    // If set, writeGeometry disposes of the geometry; otherwise it is the model's own data and
    // must stay as it is.
    bool isTemporary = false;
    bool isCut = false; // polygons of a mesh were divided into triangles
};
} // namespace

// The result belongs to the caller, even for a mesh: that is copied, because the caller
// triangulates it in place. Types that aren't listed give null, which the caller turns into a node
// without geometry.
static VN_Mesh *surfaceAsMesh(__VN_Model *model, void *geometry)
{
    switch (model->type) {
    case VN_MODELTYPE_FACE:
        return VN_faceConvertToMesh(static_cast<VN_Face *>(geometry), /*cleanup=*/1);
    case VN_MODELTYPE_PATCH:
        return VN_patchConvertToMesh(model, static_cast<VN_Patch *>(geometry));
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbsConvertToMesh(model, static_cast<VN_NurbsSrf *>(geometry));
    case VN_MODELTYPE_MESH:
        return VN_meshCopy(static_cast<VN_Mesh *>(geometry));
    case VN_MODELTYPE_META_SYSTEM:
        return VN_meta2Mesh(static_cast<VN_MetaSystem *>(geometry));
    default:
        return nullptr;
    }
}

static Outgoing outgoingGeometry(__VN_Model *model, HierarchyWriting options)
{
    // The deformed shape is in `definition`. The undeformed one is the first entry of `data`,
    // which may only be read if nbdef is above 0.
    void *source = options.deformed ? model->definition : model->nbdef > 0 ? model->data[0] : nullptr;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    const bool isCurve = model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE;

    // Types without a geometry chunk keep their type. Only those for which a reader expects
    // geometry become null models below.
    if (!vn_geometryChunk(model->type))
        return {model->type};
    if (!source)
        return {};

    Outgoing out = {model->type, source};
    // Curves have no polygons, so with both options set a curve is copied by the second branch
    // instead of being converted.
    if (options.triangles && !isCurve) {
        out = {VN_MODELTYPE_MESH, surfaceAsMesh(model, source), /*isTemporary=*/true};
    } else if (options.deformed && kind) {
        // The step to the model's own space works on the geometry itself, so it needs a copy and
        // not the model's definition.
        out.geometry = kind->copy(source);
        out.isTemporary = true;
    }
    if (!out.geometry)
        return {};

    // If the type has no kind there is no copy, and the definition is then written as it is.
    if (options.deformed && out.isTemporary)
        vn_modelToOwnSpace(model, out.type, out.geometry);
    if (options.triangles && !isCurve && model->type != VN_MODELTYPE_META_SYSTEM) {
        auto *mesh = static_cast<VN_Mesh *>(out.geometry);
        const int polygons = mesh->nbPolygons;
        VN_meshTriangulate(mesh);
        // A changed count means that the old polygon indexes no longer fit. For example a single
        // quad goes from 1 polygon to 2 and counts as cut, while a mesh of 3 triangles stays at 3
        // and keeps its polygon clusters.
        out.isCut = mesh->nbPolygons != polygons;
    }
    return out;
}

static int writeGeometry(RecordWriter &out, Outgoing &outgoing)
{
    const GeometryChunk *chunk = vn_geometryChunk(outgoing.type);
    if (!chunk)
        return 1;

    const int isComplete = chunk->write(out, outgoing.geometry);
    // The pointer in `outgoing` is invalid after this if the geometry was temporary. Later fields
    // use only the type and isCut.
    if (outgoing.isTemporary)
        vn_geometryKind(outgoing.type)->dispose(outgoing.geometry);
    if (!isComplete && outgoing.type == VN_MODELTYPE_NURBS_CURVE)
        VN_statusDisplayMessage("Error in writing the Nurbs Curve !", VN_SEVERITY_ERROR);
    else if (!isComplete)
        VN_statusDisplayMessage("Error in writing the Nurbs Surface !", VN_SEVERITY_ERROR);
    return isComplete;
}

// --- appearance. A 0 before each record means that the record follows, and not only the name of an element.

static void writeMaterials(RecordWriter &out, const __VN_Model *model)
{
    stored<int16_t>(out, model->nbMtrl);
    for (int i = 0; i < model->nbMtrl; ++i) {
        out.write<int16_t>(0);
        // An empty slot is written as the default material, so that the number of records agrees
        // with the count and the slots after it keep their places.
        vn_materialBinaryWrite(out, model->mtrl[i] ? model->mtrl[i] : &VN_defaultMaterial,
                               /*withTextures=*/1);
    }
}

// --- user data. There are two blocks, and the newer one has the tags with an underscore. Before 3.5 short tags were
// written to the older block, without the underscore.

static bool isInShortBlock(const __VN_UserNode *node, float version)
{
    // A node without a tag is in neither block. For example `_AB` goes to the short block for
    // version 3.5 and to the long one for 3.6, while `AB` goes to the short block for both.
    return node->tag && (node->tag[0] != '_' || (double(version) < 3.50009 && strlen(node->tag) <= 5));
}

static void writeShortUserData(RecordWriter &out, const __VN_Model *model)
{
    // The count comes before the entries, so the list is walked twice, with the same test both
    // times.
    int count = 0;
    for (const __VN_UserNode *node = model->userData; node; node = node->next)
        count += isInShortBlock(node, out.version);

    stored<int16_t>(out, count);
    for (const __VN_UserNode *node = model->userData; node; node = node->next) {
        if (!isInShortBlock(node, out.version))
            continue;
        // Four bytes are written whatever the length: `AB` becomes A, B, 0, 0, and `ABCDE` is cut
        // to ABCD without a terminator.
        char tag[4] = {};
        const char *text = node->tag[0] == '_' ? node->tag + 1 : node->tag;
        memcpy(tag, text, strnlen(text, sizeof(tag)));
        out.write(tag, sizeof(tag));
        out.write<int32_t>(node->size);
        out.write(static_cast<const char *>(node->data), node->size);
    }
}

static void writeLongUserData(RecordWriter &out, const __VN_Model *model)
{
    // A list of the nodes for this block, which share the data of the original ones.
    std::vector<__VN_UserNode> nodes;
    for (const __VN_UserNode *node = model->userData; node; node = node->next)
        if (node->tag && !isInShortBlock(node, out.version))
            nodes.push_back(*node);
    // The links are set only when the vector is complete, because it may move its nodes while
    // growing. The last link becomes null, since the copied one may still lead into the model's
    // own list.
    for (size_t i = 0; i < nodes.size(); ++i)
        nodes[i].next = i + 1 < nodes.size() ? &nodes[i + 1] : nullptr;

    vn_userDataBlockWrite(out, nodes.data());
}

static void writeSubelementData(RecordWriter &out, const kluster *cluster, __VN_UserNode **chains)
{
    const int count = cluster && chains ? cluster->nbPoints : 0;
    // The 4 bytes are for the count of points. A cluster without points therefore gives size 4 and
    // count 0, but a missing cluster gives size 0 and nothing after it.
    int64_t bytes = chains && cluster ? 4 : 0;
    int32_t entries;
    for (int i = 0; i < count; ++i)
        bytes += vn_userDataSize(chains[i], /*withoutCustom=*/0, &entries);

    stored<int32_t>(out, bytes);
    if (bytes == 0)
        return;
    out.write<int32_t>(count);
    for (int i = 0; i < count; ++i) {
        // Called again only for the number of entries; the sizes were added up before, as they
        // precede the data.
        vn_userDataSize(chains[i], /*withoutCustom=*/0, &entries);
        out.write<int32_t>(entries);
        vn_userDataWrite(out, chains[i], /*withoutCustom=*/0);
    }
}

// --- the record

// Simulated models are written with the role that they have without the simulation.
int vn_roleWithoutSimulation(int role)
{
    return role == VN_ALGO_DYN_CHAIN   ? int(VN_ALGO_CHAIN)
           : role == VN_ALGO_DYN_MODEL ? int(VN_ALGO_NONE)
                                       : role;
}

// Shear counts only if the model is flagged for it. Keys are then enough, even if the current
// shear is zero.
static bool isSheared(const __VN_Model *model)
{
    const auto isNonzero = [](const VN_Vector &delta) {
        return delta.x != 0 || delta.y != 0 || delta.z != 0;
    };
    return (model->flags & VN_MARK_COMPENSATED) &&
           (model->cCompList || isNonzero(model->cComp[0]) || isNonzero(model->cComp[1]));
}

// Writes the current shear and then that of the keys: each as a frame and two vectors, all as floats
static void writeShear(RecordWriter &out, const __VN_Model *model)
{
    std::vector<float> numbers;
    const auto add = [&](const VN_CompInfoItem &item) {
        numbers.push_back(float(item.frame));
        for (const VN_Vector &delta : {item.deltaY, item.deltaZ})
            numbers.insert(numbers.end(), {delta.x, delta.y, delta.z});
    };

    // Each item gives 7 floats, so the current shear and two keys make 21 floats, or 84 bytes. A
    // model without shear has only the size 0.
    if (isSheared(model)) {
        add({0, model->cComp[0], model->cComp[1]});
        for (int i = 0; model->cCompList && i < model->cCompList->count; ++i)
            add(model->cCompList->items[i]);
    }
    stored<int32_t>(out, numbers.size() * sizeof(float));
    out.write(numbers.data(), numbers.size());
}

static void writeRestPose(RecordWriter &out, const envsrt *rest)
{
    out.write<int16_t>(rest != nullptr);
    if (!rest)
        return;
    out.write<VN_Vector>(rest->scaling);
    out.write<VN_Vector>(rest->rotation);
    out.write<VN_Vector>(rest->translation);
}

// One writer serves all nodes. `geometry` holds the choice made by the type field written last,
// and isComplete collects failures over the whole hierarchy.
struct NodeWriter {
    RecordWriter &out;
    HierarchyWriting options;
    Outgoing geometry = {}; // the geometry for the type that was written
    int isComplete = 1;
};

// Evaluating a scene may change the sign of zeros, which would count as a change.
static VN_Vector unsignedZeros(const VN_Vector &vector)
{
    // Adding 0 turns -0.0 into +0.0 and leaves other numbers as they are.
    return vector + VN_Vector{0, 0, 0};
}

// Writes the content of a field without its code. An unknown code writes nothing.
static void writeField(NodeWriter &writer, int code, __VN_Model *model)
{
    RecordWriter &out = writer.out;
    // Returns what it has written, so that a record follows exactly if the flag is 1.
    const auto writePresence = [&](const void *record) {
        out.write<int16_t>(record != nullptr);
        return record != nullptr;
    };

    // If the geometry was converted to triangles, the points or polygons in clusters don't match any more.
    const bool samePoints = writer.geometry.type == model->type;
    // Polygons need a stricter test than points: a divided mesh is still a mesh, so its type alone
    // doesn't show that its polygons were renumbered. Null makes the fields below write an empty
    // cluster and no data.
    kluster *points = samePoints ? model->vrtUserKl : nullptr,
            *polygons = samePoints && !writer.geometry.isCut ? model->polUserKl : nullptr;

    switch (code) {
    case 1:
        storedText(out, model->name);
        break;
    case 2:
        // The choice can't wait until code 3, since the type written here must already be the
        // final one: a face that is written as triangles has the type of a mesh.
        writer.geometry = outgoingGeometry(model, writer.options);
        out.write<int16_t>(writer.geometry.type);
        break;
    case 3:
        // A failure is remembered, but the remaining fields and nodes are still written.
        writer.isComplete &= writeGeometry(out, writer.geometry);
        break;
    case 4:
        out.write<VN_Vector>(unsignedZeros(model->scal));
        break;
    case 5:
        out.write<VN_Vector>(unsignedZeros(model->vrot));
        break;
    case 6:
        out.write<VN_Vector>(unsignedZeros(model->trans));
        break;
    case 7:
        writeMaterials(out, model);
        break;
    case 8:
        vn_texturesBinaryWrite(out, model->txt);
        break;
    case 9:
        vn_textures3DBinaryWrite(out, model->txt3D);
        break;
    case 12:
        out.write<int16_t>(model->shapeInterp);
        break;
    case 14:
        if (writePresence(model->phyProps)) {
            out.write<int16_t>(0);
            vn_dynamatterBinaryWrite(out, model->phyProps);
        }
        break;
    case 16:
        stored<int16_t>(out, vn_roleWithoutSimulation(model->role));
        break;
    case 17:
        stored<int16_t>(out, model->envRole);
        if (writePresence(model->envInfo))
            vn_envelopBinaryWrite(out, model->envInfo);
        break;
    case 18:
        // Files contain only whether there are chain variables, and not their values.
        writePresence(model->chnVars);
        break;
    case 19:
        if (writePresence(model->jntInfo))
            vn_dynajntpropBinaryWrite(out, model);
        break;
    case 20:
        if (writePresence(model->invKin))
            VN_invKinWriteBinaryChunk(out.file, model->invKin);
        break;
    case 21:
        stored<int16_t>(out, samePoints ? VN_clusterCount(model) : 0);
        if (samePoints)
            vn_modelClustersBinaryWrite(out, model);
        break;
    case 22:
        writeShortUserData(out, model);
        break;
    case 23:
        stored<int16_t>(out, model->renderFlags);
        break;
    case 24:
        stored<int16_t>(out, model->renderMode);
        break;
    case 25:
        writeRestPose(out, model->envRest);
        break;
    case 0x041A:
        out.write<float>(model->matte);
        break;
    case 0x021B:
        stored<int16_t>(out, model->matteMode);
        break;
    case 0xFF1C:
        writeLongUserData(out, model);
        break;
    case 0xFF1D:
        // A point of a face takes two indexes, and a point of other types takes one.
        vn_subelementsBinaryWrite(out, points, model->type == VN_MODELTYPE_FACE ? 2 : 1);
        break;
    case 0xFF1E:
        writeSubelementData(out, points, model->vrtUserData);
        break;
    case 0xFF1F:
        vn_subelementsBinaryWrite(out, polygons, /*indexesPerPoint=*/1);
        break;
    case 0xFF20:
        writeSubelementData(out, polygons, model->polUserData);
        break;
    case 0x0821:
        out.write(model->pathParam, 2);
        break;
    case 0xFF22:
        writeShear(out, model);
        break;
    }
}

// Without a type field before it, the writer is given the model's own type. Otherwise the geometry
// would seem converted, and clusters and their data would be left out. Code 3 can't be written
// this way, since only the type is set and no geometry.
void vn_modelFieldWrite(RecordWriter &out, int code, __VN_Model *model)
{
    NodeWriter writer{out, {}, {model->type}};
    writeField(writer, code, model);
}

// --- the hierarchy

struct NodeToWrite {
    __VN_Model *model;
    size_t field; // the next field
    // Only the top node takes these from the options. All nodes below it are written with both.
    bool children, siblings;
};

int vn_hierarchyWrite(RecordWriter &out, __VN_Model *top, HierarchyWriting options)
{
    constexpr uint16_t childrenField = 10, siblingsField = 11;
    const std::vector<uint16_t> codes = recordCodes(recordLayout(RECORD_MODEL), out.version);
    NodeWriter writer{out, options};

    // The stack replaces recursion, so long rows of siblings don't use up the call stack. If A has
    // a child B, the whole record of B is written between A's flag for children and A's next
    // field.
    std::vector<NodeToWrite> pending = {{top, /*field=*/0, options.children, options.siblings}};
    while (!pending.empty()) {
        NodeToWrite &node = pending.back();
        __VN_Model *model = node.model;
        // In tagged files a code of 0 ends the record. The node below on the stack then goes on
        // where it stopped.
        if (node.field == codes.size()) {
            if (out.tagged)
                out.write<uint16_t>(0);
            pending.pop_back();
            continue;
        }
        // Done before the first field, so that the data is added once for each node and in time
        // for the fields with user data.
        if (node.field == 0 && model->role == VN_ALGO_CUS_ICON)
            VN_cusAddUserData(model);

        // The index moves on before a node is pushed, because push_back may move the elements and
        // make `node` invalid.
        const uint16_t code = codes[node.field++];
        if (out.tagged)
            out.write<uint16_t>(code);
        if (code != childrenField && code != siblingsField) {
            writeField(writer, code, model);
            continue;
        }
        const bool isChild = code == childrenField;
        const bool isWanted = isChild ? node.children : node.siblings;
        __VN_Model *next = nullptr;
        if (isWanted)
            next = isChild ? model->son : model->brother;
        // The flag is written even if the options exclude these nodes, so that a reader knows that
        // none follows.
        out.write<int16_t>(next != nullptr);
        if (next)
            pending.push_back({next, /*field=*/0, /*children=*/true, /*siblings=*/true});
    }
    return writer.isComplete;
}
