/*
 * Computes 64-bit digests of what a save would write, so that two states of a scene can be
 * compared without their files. vn_sceneDigest first sets aside what doesn't count as a change,
 * then digests the curves and settings (`ties`), the influences on each file (`causes`) and
 * finally the elements, because the first two decide which values changed by time are left out.
 * Models are digested from their records and geometry, with meshes cut into pieces for all cores.
 * Most other elements pass through the normal writers, whose output is caught in memory. A digest
 * of 0 stands for a slot without content.
 */
#include "core/database/scenefile/scene_digest.h"

#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist/update_node.h"
#include "core/channel/setup.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/model_record.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/description.h"
#include "core/database/scenefile/merged_materials.h"
#include "core/database/scenefile/without_animation.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/geometry/digest.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/particle.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/caught_files.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

static void addText(vn_Digest &digest, const std::string &text)
{
    // The size comes first so that neighbouring texts can't merge: "ab" and "c" would otherwise
    // give the same bytes as "a" and "bc".
    digest.add(text.size());
    digest.add(text.data(), text.size());
}

// Returns the text that write(file) writes
template <class Write>
static std::string textOf(Write write)
{
    char *text = nullptr;
    size_t size = 0;
    if (FILE *file = open_memstream(&text, &size)) {
        write(file);
        // The buffer and its size are only final after the stream is closed, so they are read
        // after this. The buffer then belongs to the caller, hence the free() below. If the stream
        // can't be opened, the result is an empty text.
        fclose(file);
    }
    const std::string written(text ? text : "", size);
    free(text);
    return written;
}

// ---- Geometry

namespace
{

// Computing the digest of a piece with so many polygons, vertices and edges takes a tenth of a millisecond.
constexpr int pieceSize = 1 << 14;

// A range of up to 16384 vertices, polygons and edges, all starting at the same index. The digest
// of the edges is kept apart because digestModels sums it over all pieces of a mesh.
struct MeshPiece {
    VN_Mesh *mesh;
    int first;
    uint64_t value, edges;
};

} // namespace

static void addPosition(vn_Digest &digest, const VN_Vector &point)
{
    // -0.0 and 0.0 are equal as numbers but differ in their bytes, and the digest sees only bytes.
    const VN_Vector position = point + VN_Vector{0, 0, 0}; // makes zeros positive
    digest.add(&position, sizeof position);
}

static void addPolygon(vn_Digest &digest, const VN_Polygon &polygon)
{
    // The count lies above the 16 bits of the material: 4 corners with material 2 give 4 * 65536 +
    // 2 = 262146. The unsigned casts keep a negative material from filling the upper bits.
    digest.add(uint64_t(uint32_t(polygon.nbNodes)) << 16 | uint16_t(polygon.material));
    for (int n = 0; n < polygon.nbNodes; ++n) {
        const VN_Node &corner = polygon.nodes[n];
        digest.add(uint64_t(uint32_t(corner.vertex)) << 32 | corner.color);
        // Reads two floats from `u` on, so this depends on the second coordinate following it
        // directly in VN_Node.
        digest.add(&corner.u, 2 * sizeof(float));
    }
}

static void addSettings(vn_Digest &digest, const VN_Mesh &mesh)
{
    // Other flags of the mesh can change without changing the digest. A new flag that the user can
    // set must be added here. The counts are needed as well, since digestPiece doesn't add them.
    constexpr int settings = VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS | VN_MESH_CREASED | VN_MESH_SPARSE_WIRE;
    for (const int number : {mesh.nbVertices, mesh.nbPolygons, mesh.flags & settings})
        digest.add(number);
    digest.add(mesh.creaseAngle);
}

// Leaves out the selection and computed normals, which are slightly different after an undo
static void digestPiece(MeshPiece &piece)
{
    VN_Mesh &mesh = *piece.mesh;
    // A piece may start behind the end of a shorter array. With 20000 vertices and 40000 polygons,
    // the third piece starts at 32768, `last` gives 20000 for the vertices, and their loop doesn't
    // run. The functions for normals and edges receive such reversed ranges, too.
    const auto last = [&](int count) { return std::min(piece.first + pieceSize, count); };
    vn_Digest digest;
    for (int i = piece.first; i < last(mesh.nbVertices); ++i)
        addPosition(digest, mesh.vertices[i].position);
    digest.add(vn_givenNormalsDigest(&mesh, piece.first, last(mesh.nbVertices)));
    for (int i = piece.first; i < last(mesh.nbPolygons); ++i)
        addPolygon(digest, mesh.polygons[i]);
    piece.value = digest.value();
    piece.edges = vn_edgesDigest(mesh, piece.first, last(mesh.nbEdges));
}

// Distributes the work on all cores, whether there is one large mesh or thousands of small ones
static void digestMeshes(std::vector<MeshPiece> &pieces)
{
    std::vector<size_t> starts;
    // Starts full, so that the first piece opens the first batch.
    int64_t load = pieceSize;
    for (size_t i = 0; i < pieces.size(); ++i) {
        // Gathers neighbouring pieces until a batch is worth a task. Meshes with 100 vertices
        // count as 164 each, so 100 of them (16400) fill a batch, while a full piece of a large
        // mesh fills one alone.
        if (load >= pieceSize) {
            starts.push_back(i);
            load = 0;
        }
        load += std::min(pieces[i].mesh->nbVertices - pieces[i].first, pieceSize) +
                64; // small meshes take time, too
    }
    // Batch i reaches from starts[i] to starts[i + 1], so a closing entry is needed. Without
    // pieces it is the only entry, and the number of batches is 0.
    starts.push_back(pieces.size());
    VN_parallelFor(int64_t(starts.size()) - 1, /*batchSize=*/1, [&](int64_t first, int64_t last) {
        for (size_t i = starts[size_t(first)]; i < starts[size_t(last)]; ++i)
            digestPiece(pieces[i]);
    });
}

// The sum of digestOf(first, last) for all pieces, computed on all cores
template <class DigestOf>
static uint64_t sumOfPieces(int count, const DigestOf &digestOf)
{
    // Threads finish in varying order, but a wrapping sum is the same in any order. For that
    // reason digestOf has to include the position of its range, or exchanged pieces would go
    // unnoticed.
    std::atomic<uint64_t> sum = 0;
    VN_parallelFor(count, pieceSize,
                   [&](int64_t first, int64_t last) { sum += digestOf(int(first), int(last)); });
    return sum;
}

static uint64_t digestFaces(const VN_Mesh &mesh)
{
    return sumOfPieces(mesh.nbPolygons,
                       [&](int first, int last) {
                           vn_Digest digest;
                           digest.add(first);
                           for (int i = first; i < last; ++i)
                               addPolygon(digest, mesh.polygons[i]);
                           return digest.value();
                       }) +
           sumOfPieces(mesh.nbEdges, [&](int first, int last) { return vn_edgesDigest(mesh, first, last); });
}

// A model may have hundreds of shapes. They share most of their data, of which the digest is computed only once.
static uint64_t digestShapes(const __VN_Model *model)
{
    vn_Digest digest;
    // -1 marks a model without an original definition, whose weight doesn't matter.
    digest.add(model->orgdef ? model->shapeWeight : -1);
    const VN_Mesh *faces = nullptr; // the mesh to which digestOfFaces belongs
    uint64_t digestOfFaces = 0;
    for (int i = 0; i < model->nbdef; ++i) {
        // Index 0 stands for the original definition and not for data[0], which changes with the
        // weights. Without an original, index 0 is skipped.
        auto *given = static_cast<VN_Mesh *>(i > 0 ? model->data[i] : model->orgdef);
        if (!given)
            continue;
        VN_Mesh *frame = vn_foldedSharedMesh(given);
        const vn_WholeMesh wholeMesh(frame ? frame : given);
        const VN_Mesh *mesh = wholeMesh.get();
        vn_meshNeedLinks(mesh);
        // Neighbouring shapes with the same shared mesh reuse the digest of its faces. A shape
        // that isn't folded always computes its own and sets `faces` to null, so the next folded
        // shape computes again.
        if (!frame || frame != faces)
            digestOfFaces = digestFaces(*mesh);
        faces = frame;
        addSettings(digest, *given);
        digest.add(digestOfFaces);
        digest.add(sumOfPieces(given->nbVertices, [&](int first, int last) {
            vn_Digest points;
            points.add(first);
            for (int k = first; k < last; ++k)
                addPosition(points, frame ? vn_foldedPoints(given)[k] : mesh->vertices[k].position);
            return points.value() + (frame ? 0 : vn_givenNormalsDigest(mesh, first, last));
        }));
    }
    return digest.value();
}

static std::string chunkText(const __VN_Model *model, void *geometry)
{
    // Types without a chunk give an empty text, so only the record tells their models apart.
    const GeometryChunk *chunk = vn_geometryChunk(model->type);
    return !chunk ? "" : textOf([=](FILE *file) {
        RecordWriter out{{file, VN_versionOutput}};
        chunk->write(out, geometry);
    });
}

// Calls visit(flags, marks) for each point in all shapes of the model, and for the polygons and edges of meshes.
// `marks` are the bits for the selection and for temporary states
template <class Visit>
static void eachFlags(__VN_Model *model, Visit visit)
{
    constexpr uint32_t nurbsMarks =
        VN_NURBSPT_TAGGED | VN_NURBSPT_MOVING | VN_NURBSPT_MODIFIED | VN_NURBSPT_ENVELOPE;
    // The zipped state of a patch point is part of the geometry, so it stays in the digest. For
    // the other types with 16-bit flags, all bits count as marks.
    const auto otherMarks = uint16_t(model->type == VN_MODELTYPE_PATCH ? ~VN_POINT_ZIPPED : ~0);
    int next = 0;
    while (void *geometry = vn_nextShapeAsItIs(model, &next)) {
        const auto *folded =
            model->type == VN_MODELTYPE_MESH ? static_cast<const VN_Mesh *>(geometry) : nullptr;
        if (folded && vn_meshIsFolded(folded) && !vn_foldedHasMarks(folded))
            continue;
        vn_PointRun points;
        for (int runIndex = 0; vn_pointRun(geometry, model->type, runIndex, &points); ++runIndex)
            for (int i = 0; points.flags && i < points.count; ++i) {
                // The stride is in bytes, since the flags lie inside points of different types.
                // Rational points have 32-bit flags, the others 16-bit flags.
                char *flags = points.flags + size_t(i) * points.flagStride;
                if (points.rational)
                    visit(*reinterpret_cast<uint32_t *>(flags), nurbsMarks);
                else
                    visit(*reinterpret_cast<uint16_t *>(flags), otherMarks);
            }
        auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(geometry) : nullptr;
        for (int i = 0; mesh && i < mesh->nbPolygons; ++i)
            visit(mesh->polygons[i].flags, uint16_t(~0));
        // Edges are numbered from 1, unlike polygons and points. Only these three bits are
        // cleared, so the others remain in the written text.
        for (int i = 1; mesh && mesh->edges && i <= mesh->nbEdges; ++i)
            visit(vn_meshEdge(mesh, i).flags, uint16_t(VN_EDGE_SELECTED | VN_EDGE_MODIFIED | VN_EDGE_MARKED));
    }
}

// Calls write() with all marks of the selection cleared. Files contain these marks, but they don't count as changes.
template <class Write>
static void withoutMarks(__VN_Model *model, Write write)
{
    // Wide enough for both sizes of flags. The second pass narrows each value again and takes them
    // in sequence, so it relies on eachFlags visiting the same flags in the same order both times.
    // write() must therefore not add or remove points, polygons, edges or shapes.
    std::vector<uint32_t> former;
    eachFlags(model, [&](auto &flags, auto marks) {
        former.push_back(flags);
        flags &= decltype(marks)(~marks);
    });
    write();
    auto next = former.begin();
    eachFlags(model, [&](auto &flags, auto) { flags = std::remove_reference_t<decltype(flags)>(*next++); });
}

// ---- Models

// Adds the values of the effect that belongs to an icon
static void addEffect(vn_Digest &digest, const __VN_Model *icon)
{
    addText(digest, textOf([=](FILE *file) {
                BinaryWriter out{file, VN_versionOutput};
                vn_userDataWrite(out, icon->userData, /*withoutCustom=*/0);
            }));
}

// The geometry that the user edits: weighted shapes change the first definition, and the original one is in `orgdef`.
// Clusters only move their own points, which WithoutAnimation leaves out.
static void *restGeometry(const __VN_Model *model)
{
    return model->orgdef && model->nbdef > 1 ? model->orgdef : model->nbdef > 0 ? model->data[0] : nullptr;
}

// Adds what the user has set of the goal of a chain's end. The joints bend in each frame to reach the goal, which isn't
// stored elsewhere. Rounding errors don't count
static void addGoal(vn_Digest &digest, __VN_Model *end)
{
    const int axes = vn_invKinUsersAxes(end);
    // The tolerance grows with the distance: for a length of 10 the step is 0.001, and the goals
    // 2.0001 and 2.0004 both round to 2000. A step of 0, without axes set by the user or with a
    // zero translation, adds nothing and avoids a division by zero.
    const float step = axes ? 1e-4f * length(end->trans) : 0;
    VN_Vector goal = vn_goalOf(end);
    for (int axis = 0; axis < 3 && step > 0; ++axis)
        if (axes & 1 << axis)
            digest.add(std::round(vn_axis(goal, axis) / step));
}

static void digestModels(const VN_ElemList &list, const WithoutAnimation &withoutAnimation,
                         std::vector<uint64_t> &digests)
{
    std::vector<__VN_Model *> models;
    std::vector<size_t> elemIndexes; // indexes of their elements
    for (__VN_Elem *elem : vn_liveElements(list)) {
        if (elem->data) {
            models.push_back(vn_modelOf(elem));
            elemIndexes.push_back(size_t(elem->index));
            // Must happen before vn_modelRecordsOf below, which would otherwise miss these values.
            if (models.back()->role == VN_ALGO_CUS_ICON)
                VN_cusAddUserData(models.back()); // records contain some values of effects, too
        }
    }
    const std::vector<vn_ModelRecord> records = vn_modelRecordsOf(models);

    std::vector<MeshPiece> pieces;
    for (size_t i = 0; i < models.size(); ++i) {
        __VN_Model *model = models[i];
        vn_Digest digest;
        addText(digest, records[i].bytes);
        // The sons are added in their order, so a son that is added, removed or moved among its
        // brothers changes the digest of the father.
        for (const __VN_Model *son = model->son; son; son = son->brother)
            digest.add(son->elem);
        if (model->role == VN_ALGO_CUS_ICON)
            addEffect(digest, model);
        addGoal(digest, model);

        void *geometry = restGeometry(model);
        // A shape that is computed from something else doesn't count as the model's own. Such a
        // model is only represented by its record, sons, effect and goal.
        const bool isOwn = geometry && !withoutAnimation.hasComputedShape(model);
        if (isOwn && model->type == VN_MODELTYPE_MESH) {
            auto *mesh = static_cast<VN_Mesh *>(geometry);
            vn_meshNeedLinks(mesh);
            addSettings(digest, *mesh);
            // The pieces must cover the longest of the three arrays. With 20000 vertices, 19000
            // polygons and 39000 edges there are three pieces, and the last one has only edges. An
            // empty mesh gets no piece, but its settings are already in the digest.
            const int longest = std::max({mesh->nbVertices, mesh->nbPolygons, mesh->nbEdges});
            for (int first = 0; first < longest; first += pieceSize)
                pieces.push_back({mesh, first, 0, 0});
        } else if (isOwn) {
            withoutMarks(model, [&] { addText(digest, chunkText(model, geometry)); });
        }
        // Final for models without pieces. For meshes, the loop below combines it with the digests
        // of their pieces.
        digests[elemIndexes[i]] = digest.value();
    }

    digestMeshes(pieces);
    size_t next = 0;
    for (size_t i = 0; i < models.size(); ++i) {
        vn_Digest whole;
        uint64_t edges = 0;
        const size_t first = next;
        // The pieces were added in the order of the models, so one running index finds them all.
        // Changing the order of either list would assign pieces to the wrong model or to none.
        for (; next < pieces.size() && pieces[next].mesh == restGeometry(models[i]); ++next) {
            whole.add(pieces[next].value);
            edges += pieces[next].edges;
        }
        if (next == first)
            continue;
        whole.add(edges);
        whole.add(digests[elemIndexes[i]]);
        digests[elemIndexes[i]] = whole.value();
    }
}

// ---- Other elements

static bool hasRecord(VN_ChapKind kind)
{
    switch (kind) {
    case VN_CHAP_CAMERAS:
    case VN_CHAP_LIGHTS:
    case VN_CHAP_LATTICES:
    case VN_CHAP_MATERIALS:
    case VN_CHAP_TEXTURES2D:
    case VN_CHAP_TEXTURES3D:
    case VN_CHAP_WAVES:
    case VN_CHAP_SHAPES:
    case VN_CHAP_CLUSTERS:
    case VN_CHAP_SPREADSHEET_SETUP:
        return true;
    default:
        return vn_isShaderChapter(kind);
    }
}

// Leaves out the version, since each save changes it
static void addNames(vn_Digest &digest, const __VN_Elem *elem)
{
    for (const char *name :
         {elem->listNode ? elem->listNode->prefix : nullptr, elem->listNode ? elem->listNode->name : nullptr})
        addText(digest, name ? name : "");
}

// The model whose shapes are also written to the element's file; null: none
static __VN_Model *shapedBy(VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    if (vn_chapterKind(chapter) == VN_CHAP_SHAPES)
        return vn_modelOf(elem);
    if (vn_chapterKind(chapter) != VN_CHAP_CLUSTERS)
        return nullptr;
    const std::vector<__VN_Elem *> owners =
        vn_relationSources(dict, elem, VN_RELGR_PARAM, VN_REL_MODEL_CLUSTER, chapters::models);
    // If several models have a relation to the cluster, the first one is taken.
    return owners.empty() ? nullptr : vn_modelOf(owners[0]);
}

static uint64_t digestElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    const __VN_Model *shaped = vn_chapterKind(chapter) == VN_CHAP_SHAPES ? vn_modelOf(elem) : nullptr;
    // Shapes of meshes are digested directly from memory, which avoids writing data that many
    // shapes share. Other types of shapes go through the writer below.
    if (shaped && shaped->type == VN_MODELTYPE_MESH) {
        vn_Digest digest;
        digest.add(digestShapes(shaped));
        addNames(digest, elem);
        return digest.value();
    }

    __VN_UDF *shader = vn_isShaderChapter(vn_chapterKind(chapter)) ? vn_shaderOf(elem) : nullptr;
    const int32_t dirty = elem->dirty, dirtyShader = shader ? shader->dirty : 0;

    CaughtFiles written;
    const auto write = [&] { vn_elemdictWriteElement(dict, chapter, elem, ""); };
    // The written shapes contain the selection, so it is cleared while writing. This applies to
    // clusters, too, which have the shapes of their model in their file.
    if (__VN_Model *model = shapedBy(dict, chapter, elem))
        withoutMarks(model, write);
    else
        write();

    elem->dirty = dirty; // writing has changed the marks, although no file was written
    if (shader)
        shader->dirty = dirtyShader;
    vn_Digest digest;
    addText(digest, written.bytes);
    addNames(digest, elem);
    return digest.value();
}

// ---- Relations, curves and settings

static uint64_t digestCurve(const VN_ElemDict *dict, int index)
{
    const VN_ElemList &curves = dict->chapters[chapters::animation];
    // 0 stands for no curve. Callers may therefore pass the negative index of a relation without
    // one.
    if (index < 0 || index >= curves.nbElems || !curves.elems[index]->data)
        return 0;
    const auto &curve = *vn_curveOf(curves.elems[index]);
    vn_Digest digest;
    for (const int setting : {curve.type, int(curve.preExtrap), int(curve.postExtrap), int(curve.flags),
                              int(curve.interp), curve.active, curve.nbKeys})
        digest.add(setting);
    digest.add(curve.rangeStart);
    digest.add(curve.rangeEnd);
    for (int i = 0; i < curve.nbKeys; ++i) {
        const VN_Fcvkey &key = curve.keys[i];
        // The key is added as two ranges of bytes, which depend on the order of its members. A new
        // member outside these ranges wouldn't be noticed as a change.
        digest.add(&key, offsetof(VN_Fcvkey, interp) + sizeof key.interp); // unused bytes follow
        digest.add(&key.keyType, 3 * sizeof(int16_t));                     // keyType, pathPoint, spare
    }
    return digest.value();
}

// Independent of the order of curves, which may change by an undo.
uint64_t vn_curvesDigest(const VN_ElemDict *dict, const __VN_Elem *elem)
{
    if (!elem)
        return 0;
    uint64_t sum = 0;
    for (const VN_ARelation &relation : vn_relations(elem->forward)) {
        const bool isCurve = relation.chapter == chapters::animation && !vn_isAnimFileRelation(relation.id);
        // Counts relations that lead to a curve and those that have one of their own in `fcvElem`.
        // All others are left to digestCauses.
        if (!isCurve && relation.fcvElem < 0)
            continue;
        // Each relation gets a digest of its id together with its curves before it enters the sum.
        // If the curves were summed alone, exchanging them between two relations would go
        // unnoticed.
        vn_Digest digest;
        for (const int number : {relation.id, int(relation.active)})
            digest.add(number);
        digest.add(isCurve ? digestCurve(dict, relation.elem) : 0);
        digest.add(digestCurve(dict, relation.fcvElem));
        sum += digest.value();
    }
    return sum;
}

static std::string dataOf(const VN_ElemDict *dict, int chapter, VN_ARelation &relation)
{
    if (relation.chapter == chapters::expressions) {
        const __VN_Elem *elem = dict->chapters[relation.chapter].elems[relation.elem];
        VN_Expression *formula = vn_expressionOf(elem);
        return formula ? textOf([=](FILE *file) { VN_expressionWrite(file, formula); }) : "";
    }
    // The data of custom effects contain indexes of the dictionary
    const bool isOwn = relation.data && relation.id != VN_REL_CUSTOM_EFFECT;
    return isOwn ? textOf([&](FILE *file) { VN_elemdictWriteRelationData(file, chapter, &relation); }) : "";
}

// Everything that may move an element or change its settings
static uint64_t digestCauses(const VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    uint64_t sum = vn_curvesDigest(dict, elem);
    for (VN_ARelation &relation : vn_relations(elem->forward)) {
        // The curves are already counted by vn_curvesDigest above.
        if (relation.chapter == chapters::animation)
            continue;
        vn_Digest digest;
        for (const int number : {relation.id, int(relation.chapter), relation.elem, int(relation.active)})
            digest.add(number);
        addText(digest, dataOf(dict, chapter, relation));
        sum += digest.value();
    }
    return sum;
}

// Included in the causes of every element, since effects may move any of them.
static uint64_t digestEffects()
{
    vn_Digest digest;
    for (const __VN_CustomStatus *module :
         {&VN_cusModel, &VN_cusMotion, &VN_cusActor, &VN_cusMatter, &VN_cusTools})
        for (const auto *effect = vn_firstSceneEffect(module); effect; effect = effect->next)
            for (const int number : {vn_edModelIndex(effect->icon), effect->active, effect->disabled})
                digest.add(number);
    return digest.value();
}

static void writeDevices()
{
    // The default setup writes nothing, so it gives the same digest as no setup at all.
    if (vn_vantChn && !VN_chnSetupDefault())
        vn_chnWriteSetup("", *vn_vantChn);
}

static void writeParticles()
{
    if (!VN_particleSetupDefault())
        VN_particleSetupSave("");
}

static void writeRenderSettings(FILE *file)
{
    vn_pictureFormatWrite(file);
    vn_renderAsciiWrite(file, &VN_defaultControl);
}

static uint64_t digestTies(VN_ElemDict *dict)
{
    vn_Digest digest;
    uint64_t sumOfCurves = 0; // a sum doesn't depend on the order
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (const uint64_t curves = vn_curvesDigest(dict, elem)) {
                // The index of the element is left out, because an undo may restore it at another
                // one. Chapter and names identify it instead.
                vn_Digest elemDigest;
                elemDigest.add(chapter);
                elemDigest.add(curves);
                if (chapter != chapters::scenes) // each save changes the name of the scene's element
                    addNames(elemDigest, elem);
                sumOfCurves += elemDigest.value();
            }
    digest.add(sumOfCurves);
    // Collects the output of all writers down to the loose animation files, so their order here is
    // part of the digest.
    CaughtFiles written;
    VN_elemdictWriteExpressions("", dict);
    writeDevices();
    writeParticles();
    for (__VN_Elem *file : vn_looseAnimFiles(dict))
        vn_elemdictWriteAnimFile(dict, "", file);
    addText(digest, written.bytes);
    addText(digest, textOf([=](FILE *file) {
                vn_describeTies(file, dict);
                writeRenderSettings(file);
            }));
    for (const int frame : {VN_frameStart, VN_frameEnd, VN_frameStep, VN_framePause})
        digest.add(frame);
    digest.add(VN_frameRate);
    return digest.value();
}

// ---- The whole

static uint64_t &slotIn(std::vector<std::vector<uint64_t>> &digests, int chapter, int index)
{
    // Grows both levels as needed, and new slots are 0. The reference is valid only until the next
    // call, which may move the vectors.
    digests.resize(std::max(digests.size(), size_t(chapter) + 1));
    std::vector<uint64_t> &slots = digests[size_t(chapter)];
    slots.resize(std::max(slots.size(), size_t(index) + 1));
    return slots[size_t(index)];
}

// The models of a hierarchy have a common file, and so has a camera or spot light with its interest.
static int fileOf(int chapter, const __VN_Elem *elem)
{
    if (chapter == chapters::models)
        return elem->hierRoot >= 0 ? elem->hierRoot : elem->index;
    // The partner with the pair relation takes the index of the other one, which has no such
    // relation and uses its own. So both get the same slot.
    if (chapter == chapters::cameras || chapter == chapters::lights)
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.id == VN_REL_CAMERA_PAIR || relation.id == VN_REL_LIGHT_PAIR)
                return relation.elem;
    return elem->index;
}

uint64_t vn_SceneDigest::causesOf(int chapter, const __VN_Elem *elem) const
{
    return at(causes, chapter, fileOf(chapter, elem));
}

// The causes belong to a whole file, so copying one model also replaces the causes for the rest of
// its hierarchy.
void vn_SceneDigest::copyElement(const vn_SceneDigest &other, int chapter, const __VN_Elem *elem)
{
    slotIn(elements, chapter, elem->index) = other.of(chapter, elem->index);
    slotIn(causes, chapter, fileOf(chapter, elem)) = other.causesOf(chapter, elem);
}

static void digestAllCauses(const VN_ElemDict *dict, vn_SceneDigest *scene)
{
    const uint64_t effects = digestEffects();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            slotIn(scene->causes, chapter, fileOf(chapter, elem)) +=
                digestCauses(dict, chapter, elem) ^ effects;
}

// Adds the user's placement of models that rest on a plane. The evaluation moves them from there onto the plane.
static void addPlacesBeforePlanes(VN_ElemDict *dict, std::vector<uint64_t> &digests)
{
    const vn_Rests &rests = vn_savedState(dict).rests;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
        if (const auto rest = rests.find(vn_modelOf(elem)); rest != rests.end()) {
            vn_Digest digest;
            digest.add(rest->second.own);
            // Adds to the digest that digestModels has assigned, so this must run after it.
            digests[size_t(elem->index)] += digest.value();
        }
}

vn_SceneDigest vn_sceneDigest(VN_ElemDict *dict)
{
    const vn_WithoutMergedMaterials unmerged(dict);
    const vn_WithUsersValues values(dict);
    std::optional<vn_WithoutTime> asSaved(std::in_place, dict, vn_WithoutTime::SAVE);
    const WithoutAnimation withoutAnimation(dict);
    vn_SceneDigest scene;
    // Ties and causes come before the elements, since the test below needs them to choose the
    // values that are left out.
    scene.ties = digestTies(dict);
    digestAllCauses(dict, &scene);
    // Values that time has changed are left out only if their causes are unchanged. Otherwise it is uncertain whether
    // they would be computed again.
    if (const std::optional<vn_SceneDigest> &saved = vn_savedState(dict).digest;
        saved && saved->ties != scene.ties) {
        asSaved.reset();
        asSaved.emplace(dict, vn_WithoutTime::SAVE, [&](int chapter, const __VN_Elem *elem) {
            return saved->causesOf(chapter, elem) == scene.causesOf(chapter, elem);
        });
    }
    // Saves write all animation files. Only if the load found incomplete files are they compared, since an incomplete
    // animation must not replace such a file.
    const int animation = vn_savedState(dict).hasCutFiles ? chapters::animation : -1;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        // One entry per chapter, also for those that aren't digested, so that the position equals
        // the number of the chapter. Elements without a digest keep 0.
        std::vector<uint64_t> &digests = scene.elements.emplace_back(size_t(list.nbElems));
        if (chapter == chapters::models) {
            digestModels(list, withoutAnimation, digests);
            addPlacesBeforePlanes(dict, digests);
        } else if (chapter == animation || hasRecord(vn_chapterKind(chapter)))
            for (__VN_Elem *elem : vn_liveElements(list))
                if (elem->data && elem->hierLevel == 0)
                    digests[size_t(elem->index)] = digestElement(dict, chapter, elem);
    }
    return scene;
}

// The three setups have no data of an element to write, so the kind alone decides which settings
// are digested.
static uint64_t digestSetup(VN_ChapKind kind)
{
    vn_Digest digest;
    if (kind == VN_CHAP_SETUP_VANT) {
        addText(digest, textOf(writeRenderSettings));
    } else {
        CaughtFiles written;
        kind == VN_CHAP_SETUP_CHANNELS ? writeDevices() : writeParticles();
        addText(digest, written.bytes);
    }
    return digest.value();
}

// digests[i] belongs to elems[i]. It stays 0 for elements without data and for chapters that
// hasRecord excludes, such as models.
std::vector<uint64_t> vn_elementDigests(VN_ElemDict *dict, const std::vector<vn_ElemOfChapter> &elems)
{
    std::vector<uint64_t> digests(elems.size());
    if (elems.empty())
        return digests;
    const vn_WithUsersValues values(dict);
    const vn_WithoutTime asSaved(dict, vn_WithoutTime::SAVE);
    const WithoutAnimation withoutAnimation(dict);
    for (size_t i = 0; i < elems.size(); ++i) {
        const auto [chapter, elem] = elems[i];
        const VN_ChapKind kind = vn_chapterKind(chapter);
        if (kind == VN_CHAP_SETUP_VANT || kind == VN_CHAP_SETUP_CHANNELS || kind == VN_CHAP_SETUP_FLOCK)
            digests[i] = digestSetup(kind);
        else if (hasRecord(kind) && elem->data)
            digests[i] = digestElement(dict, chapter, elem);
    }
    return digests;
}

// Sorts the digests of a chapter, since undo may restore elements with another index, except models.
static std::vector<uint64_t> inAnyOrder(const vn_SceneDigest &scene, int chapter)
{
    if (chapter >= int(scene.elements.size()))
        return {};
    std::vector<uint64_t> digests = scene.elements[size_t(chapter)];
    // The descending order moves the zeros to the end, where they are removed: {0, 7, 3} becomes
    // {7, 3}. Models keep their places, so only zeros behind the last model go: {7, 0, 3, 0}
    // becomes {7, 0, 3}.
    if (chapter != chapters::models)
        std::ranges::sort(digests, std::greater());
    while (!digests.empty() && digests.back() == 0) // indexes without an element
        digests.pop_back();
    return digests;
}

bool vn_sceneDigestsEqual(const vn_SceneDigest &a, const vn_SceneDigest &b)
{
    if (a.ties != b.ties)
        return false;
    const int animation = chapters::animation; // its curves are included in `ties`
    // Goes up to the larger count, since a chapter that one scene lacks equals an empty one in the
    // other.
    for (int chapter = 0; chapter < int(std::max(a.elements.size(), b.elements.size())); ++chapter)
        if (chapter != animation && inAnyOrder(a, chapter) != inAnyOrder(b, chapter))
            return false;
    return true;
}

// Whether a model is made from another one that differs, so that its own shape differs, too. generations: limits the
// search through models that were made from others in turn
static bool isMadeFrom(VN_ElemDict *dict, const __VN_Elem *elem, const auto &differs, int generations = 8)
{
    if (generations > 0)
        for (const VN_ARelation &relation : vn_relations(elem->forward)) {
            const bool isFollowed =
                std::ranges::count(vn_madeFromOthers, relation.id) > 0 || relation.id == VN_REL_SURFACE_ZIP;
            const __VN_Elem *source = isFollowed ? vn_elementAt(dict, relation) : nullptr;
            // The source itself is tested first, then its own sources with one generation less.
            if (source && (differs(source) || isMadeFrom(dict, source, differs, generations - 1)))
                return true;
        }
    return false;
}

bool vn_elementDiffers(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const vn_SceneDigest &a,
                       const vn_SceneDigest &b)
{
    const auto isOther = [&](const __VN_Elem *node) {
        // Compares by index, so the element must have the same index in both digests.
        return a.of(chapter, node->index) != b.of(chapter, node->index);
    };
    if (chapter != chapters::models)
        return isOther(elem);
    const auto differs = [&](const __VN_Elem *node) {
        // Passes isOther and not `differs`, because isMadeFrom already follows the sources. With
        // `differs`, each source would start another search with the full number of generations.
        return isOther(node) || isMadeFrom(dict, node, isOther);
    };
    const std::vector<VN_TreeElem> tree = vn_elemdictTree(dict, elem);
    // A hierarchy is written to one file, so one differing node is enough.
    return std::any_of(tree.begin(), tree.end(), [&](const VN_TreeElem &node) { return differs(node.elem); });
}
