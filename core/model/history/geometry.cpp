// Undo for the geometry of models, with their shapes and lattices.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/chunks.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/spline.h"
#include "core/geometry/triangles.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/history/moved_points.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/model/transform/edited_points.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/text.h"

using namespace history;

// Estimates the memory of a geometry from its counts, without walking through it. Unknown kinds
// and null count as 0.
static size_t bytesOf(VN_ModelType type, const void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(type);
    if (!kind || !geometry)
        return 0;
    if (type == VN_MODELTYPE_MESH) {
        const auto *mesh = static_cast<const VN_Mesh *>(geometry);
        // A folded mesh is counted by one vector per vertex.
        if (vn_meshIsFolded(mesh))
            return size_t(mesh->nbVertices) * sizeof(VN_Vector);
        constexpr size_t nodesOfPolygon = 4; // of most polygons
        // A cube counts as 8 vertices, 12 edges, 6 polygons and 24 nodes. The counts are widened
        // to size_t first, so that the products don't overflow an int.
        return size_t(mesh->nbVertices) * sizeof(VN_Vertex) + size_t(mesh->nbEdges) * sizeof(VN_Edge) +
               size_t(mesh->nbPolygons) * (sizeof(VN_Polygon) + nodesOfPolygon * sizeof(VN_Node));
    }
    constexpr size_t bytesOfPoint = 500; // including what curves and surfaces compute between their points
    // A spline of 100 points thus counts as 50,000 bytes.
    return size_t(kind->nbPoints(geometry)) * bytesOfPoint;
}

size_t history::geometryBytes(const __VN_Model *model)
{
    size_t sum = bytesOf(model->type, model->orgdef);
    for (int i = 0; model->data && i < model->nbdef; ++i)
        sum += bytesOf(model->type, model->data[i]);
    return sum;
}

static bool isSameVector(const VN_Vector &a, const VN_Vector &b)
{
    // Compares the bits, so 0 and -0 differ, while a NaN equals its own copy.
    return memcmp(&a, &b, sizeof a) == 0;
}

// Compares the edges of polygon corners by their flags, since edges get new numbers whenever a mesh is linked.
static bool isSameNode(const VN_Mesh *a, const VN_Mesh *b, VN_Node one, VN_Node other)
{
    const auto flags = [](const VN_Mesh *mesh, const VN_Node &node) {
        // Edge numbers start at 1 and may be negative; 0 means that the corner has no edge, which
        // counts like an edge without flags.
        return mesh->edges && node.edge ? vn_meshEdge(mesh, std::abs(node.edge)).flags : 0;
    };
    if (flags(a, one) != flags(b, other))
        return false;
    // Both nodes were passed by value, so this clears only the local copies. What is left, such as
    // the vertex and the normal, is compared as bytes.
    one.edge = other.edge = 0;
    return memcmp(&one, &other, sizeof one) == 0;
}

static bool isSameMesh(VN_Mesh *one, VN_Mesh *other)
{
    if (vn_areFoldedAlike(one, other))
        return true;
    // Only if the folded forms don't settle it are both meshes needed whole. The counts are
    // compared before the loops, which use one index for both.
    const vn_WholeMesh first(one), second(other);
    const VN_Mesh *a = first.get(), *b = second.get();
    if (a->nbVertices != b->nbVertices || a->nbPolygons != b->nbPolygons || a->nbEdges != b->nbEdges ||
        a->flags != b->flags || a->creaseAngle != b->creaseAngle)
        return false;
    for (int i = 0; i < a->nbVertices; ++i)
        if (!isSameVector(a->vertices[i].position, b->vertices[i].position) ||
            a->vertices[i].flags != b->vertices[i].flags)
            return false;
    for (int i = 0; i < a->nbPolygons; ++i) {
        const VN_Polygon &one = a->polygons[i], &other = b->polygons[i];
        // The number of nodes has to be compared first, since std::equal reads as many from the
        // other polygon.
        if (one.nbNodes != other.nbNodes || one.material != other.material || one.flags != other.flags ||
            !std::equal(one.nodes, one.nodes + one.nbNodes, other.nodes,
                        [=](const VN_Node &x, const VN_Node &y) { return isSameNode(a, b, x, y); }))
            return false;
    }
    return !a->edges == !b->edges;
}

// Writes the geometry to memory the way a scene file stores it. An empty result means that the
// stream couldn't be opened.
static std::string contentInFile(VN_ModelType type, void *geometry)
{
    char *bytes = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&bytes, &size);
    if (!file)
        return "";
    RecordWriter out{{file, VN_versionOutput}};
    vn_geometryChunk(type)->write(out, geometry);
    // The buffer and its size are final only after the stream is closed, and the buffer then has
    // to be freed by the caller of open_memstream.
    fclose(file);
    std::string content(bytes, size);
    free(bytes);
    return content;
}

// Compares curves and other surfaces by what scene files store of them, since much in their records follows from the
// points.
static bool isSameGeometry(VN_ModelType type, void *a, void *b)
{
    if (type == VN_MODELTYPE_MESH)
        return isSameMesh(static_cast<VN_Mesh *>(a), static_cast<VN_Mesh *>(b));
    const std::string one = contentInFile(type, a);
    // If nothing could be written, the geometries count as different, so a failure doesn't make a
    // change look idle.
    return !one.empty() && one == contentInFile(type, b);
}

namespace
{

// Holds copies of a model's definitions and of its original, and trades them with the model's own
// at each exchange. Whatever the state holds at the end is disposed by the destructor, be it the
// first copies or geometry taken from the model.
class Geometry : public State
{
  public:
    Geometry(const __VN_GrafNode *node, bool withWeights = false) : object(node)
    {
        const __VN_Model *model = vn_modelOf(node);
        const vn_GeometryKind *kind = vn_geometryKind(model->type);
        // If this fails, count stays 0 and whole stays false, so there is nothing to dispose and
        // the caller can tell.
        data = static_cast<void **>(VN_calloc(model->nbdef, sizeof(void *)));
        if (!data)
            return;
        type = model->type;
        // Stops at the first copy that fails, so count is the number of copies owned. If the
        // second of three fails, count is 1, whole becomes false and the destructor disposes one.
        while (count < model->nbdef && (data[count] = copyOf(*kind, model->data[count])))
            ++count;
        if (model->orgdef)
            original = copyOf(*kind, model->orgdef);
        whole = count == model->nbdef && !original == !model->orgdef;

        __VN_Model *skin = withWeights && vn_modelIsSkin(model) ? vn_modelOf(node) : nullptr;
        // The weights are copied only if the caller asked for them and the model is a skin with a
        // skeleton.
        if (VN_envelopSkelRoot(skin))
            weights = std::make_unique<vn_WeightsCopy>(skin);
    }
    ~Geometry() override
    {
        const vn_GeometryKind *kind = vn_geometryKind(type);
        for (int i = 0; kind && i < count; ++i)
            kind->dispose(data[i]);
        if (kind && original)
            kind->dispose(original);
        free(data);
    }
    bool isWhole() const { return whole; } // false: there was not enough memory

    bool isIdle() const override
    {
        const __VN_Model *model = object.model();
        // The numbers of definitions have to agree before the loop uses one index for both arrays.
        if (!model || model->type != type || model->nbdef != count || !model->orgdef != !original)
            return false;
        for (int i = 0; i < count; ++i)
            if (!isSameGeometry(type, model->data[i], data[i]))
                return false;
        return !original || isSameGeometry(type, model->orgdef, original);
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;

        const uint32_t mark = VN_CHANGED_GEOMETRY | VN_CHANGED_TAGS;
        // Trades the geometry in place if the model allows it; otherwise apply() gives the saved
        // one to the model.
        const auto swap = [&] {
            if (!VN_modelSwapGeometry(model, &type, &count, &data, &original))
                apply(model);
        };
        // The swap is handed to the exchange of weights rather than run beforehand, so that the
        // weights and the points they belong to change together.
        if (weights && VN_envelopSkelRoot(model))
            weights->exchange(model, swap);
        else
            swap();
        // Comes after the swap on both paths, since the bounding has to be computed from the
        // points that are there now.
        VN_modelTouchGeometry(model);
        VN_modelComputeBounding(model);
        vn_modelMarkChanged(model, mark);
        VN_updateGnFunc(object.node());
        changes.geometry = true;
        return true;
    }
    size_t bytes() const override
    {
        size_t sum = bytesOf(type, original);
        for (int i = 0; i < count; ++i)
            sum += bytesOf(type, data[i]);
        return sum;
    }

    const void *geometryOwner() const override { return object.record(); }

  private:
    // The copy of a spline gets a new name, but undo has to bring back the old one.
    static void *copyOf(const vn_GeometryKind &kind, void *geometry)
    {
        void *copy = kind.copy(geometry);
        // Skipped if the copy failed; the caller then sees the null.
        if (copy && kind.type == VN_MODELTYPE_SPLINE)
            VN_strSet(&static_cast<VN_Spline *>(copy)->name, static_cast<VN_Spline *>(geometry)->name);
        return copy;
    }

    // The model has no geometry when this is called
    void apply(__VN_Model *model)
    {
        for (int i = 0; i < count; ++i)
            VN_modelAddIDefinition(model, i, type, data[i]);
        std::swap(model->orgdef, original);
        // The model owns the definitions from here on, so only the array that listed them is
        // freed. With count 0 and no type, this state now stands for a model without geometry, and
        // the destructor won't dispose what was handed over.
        free(std::exchange(data, nullptr));
        count = 0;
        type = VN_MODELTYPE_NULL;
        VN_modelReadjustDefinition(model);
    }

    Object object;
    VN_ModelType type = VN_MODELTYPE_NULL;
    int count = 0;
    void **data = nullptr;
    void *original = nullptr;
    bool whole = false;
    std::unique_ptr<vn_WeightsCopy> weights; // of the joints that hold the points
};

// The positions of a mesh's points, with the normals and marks that depend on them; polygons and edges don't change.
// After the command only the differences are kept.
class MovedPoints : public State
{
  public:
    // moving: the only vertices that will move; empty: any may
    MovedPoints(const __VN_GrafNode *node, std::span<const int32_t> moving) : object(node)
    {
        // The node's model has to pass holds(), as the caller checks.
        VN_Mesh *mesh = meshOf(*vn_modelOf(node));
        // markAround() goes from vertices to polygons through these links.
        vn_meshNeedLinks(mesh);
        counts = {mesh->nbVertices, mesh->nbPolygons, mesh->nbEdges};
        flags = mesh->flags;
        // Normals are current only if they were computed for the present state of the mesh.
        haveNormals = mesh->normalsState == vn_meshState(mesh);
        if (!moving.empty())
            vn_meshNoteIfUpToDate(mesh);
        followPoints = vn_meshIsUpToDate(mesh);
        // Piece n covers the vertices, polygons and edges from n * PIECE on, so the largest count
        // decides. With 20,000 vertices, 18,000 polygons and 38,000 edges there are 38,000 / 8192
        // + 1 = 5 pieces.
        pieces.resize(size_t(std::max({mesh->nbVertices, mesh->nbPolygons, mesh->nbEdges}) / PIECE) + 1);
        // With 10,000 vertices, up to 1250 + 64 = 1314 moving ones are few. Beyond that, marking
        // their surroundings isn't tried.
        const bool areFew = !moving.empty() && moving.size() <= size_t(mesh->nbVertices) / 8 + 64;
        // Pieces can be left out only if the normals already follow the points. Otherwise an
        // update may change normals far from the moving vertices, and undo would miss them.
        const bool staysElsewhere = followPoints && areFew;
        for (Piece &piece : pieces)
            piece.mayChange = !staysElsewhere;
        if (staysElsewhere)
            markAround(mesh, moving);
        eachPiece([mesh](Piece &piece, int first) {
            if (!piece.mayChange)
                return;
            // Room for a position, a polygon normal and four corner normals per number. Marks need
            // at most three: of a vertex, a polygon and an edge.
            piece.vectors.values.reserve(6 * PIECE);
            piece.marks.values.reserve(4 * PIECE);
            eachValue(
                mesh, first, [&](const VN_Vector &value, int) { piece.vectors.values.push_back(value); },
                [&](uint16_t value, int) { piece.marks.values.push_back(value); });
        });
    }

    // Only a plain mesh with a single definition qualifies. Models with an original and skins are
    // saved as Geometry.
    static bool holds(const __VN_Model &model)
    {
        return model.type == VN_MODELTYPE_MESH && model.nbdef == 1 && !model.orgdef &&
               !vn_modelIsSkin(&model);
    }

    // Replaces the full rows by the values that differ from the present mesh. This works once, and
    // if the mesh has gone or its counts have changed, the full rows stay.
    void shrink() override
    {
        VN_Mesh *mesh = present();
        if (!mesh || isShrunk)
            return;
        isShrunk = true;
        eachPiece([mesh](Piece &piece, int first) {
            if (!piece.mayChange)
                return;
            Row<VN_Vector> vectors;
            Row<uint16_t> marks;
            // These numbers count the values in the order of eachValue(), the same in which the
            // constructor stored them, so equal numbers mean the same place in the mesh.
            uint32_t vector = 0, mark = 0;
            eachValue(
                mesh, first,
                [&](const VN_Vector &value, int) { vectors.addChanged(piece.vectors, vector++, value); },
                [&](uint16_t value, int) { marks.addChanged(piece.marks, mark++, value); });
            piece.vectors.keep(std::move(vectors));
            piece.marks.keep(std::move(marks));
        });
    }

    // Before shrinking the rows are full whether or not anything moved, so nothing can be said
    // yet.
    bool isIdle() const override { return isShrunk && std::ranges::all_of(pieces, &Piece::isEmpty); }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        VN_Mesh *mesh = present();
        if (!mesh)
            return true;
        // The differences have to be taken while the mesh still has the values from after the
        // command. A state that was shrunk before isn't touched.
        shrink();
        // Read before the values are exchanged, since it is kept for the exchange in the other
        // direction.
        const bool hadNormals = mesh->normalsState == vn_meshState(mesh);
        {
            vn_OverrideMeshChange meshChange(mesh);
            // Whether the normals follow the points is traded like the values: the mesh gets back
            // what was true when these values were current.
            meshChange.isUpToDate = std::exchange(followPoints, meshChange.isUpToDate);
            exchangeValues(mesh, &meshChange);
            std::swap(mesh->flags, flags);
            mesh->isPlain = false; // has to be found out anew
            delete std::exchange(mesh->made, nullptr);
        }
        VN_meshUpdatePolygonLists(mesh);
        vn_meshPointsMoved(model);
        // The former normals came back with the points, so if they were current then, they are
        // declared current for the new state of the mesh. Has to follow vn_meshPointsMoved(), so
        // that the state is read after the move.
        mesh->normalsState = std::exchange(haveNormals, hadNormals) ? vn_meshState(mesh) : 0;
        model->changed |= VN_CHANGED_TAGS;
        VN_modelComputeBounding(model);
        VN_updateGnFunc(object.node());
        changes.geometry = true;
        return true;
    }

    size_t bytes() const override
    {
        size_t sum = pieces.size() * sizeof(Piece);
        for (const Piece &piece : pieces)
            sum += piece.vectors.bytes() + piece.marks.bytes();
        return sum;
    }
    const void *geometryOwner() const override { return object.record(); }

  private:
    // The number of vertices, polygons and edges in a piece, which is the unit both for parallel
    // work and for leaving out what can't change.
    static constexpr int PIECE = 1 << 13;

    // A row of saved values in one of two forms: complete, with no numbers, or reduced, where
    // numbers[i] is the place that values[i] had in the complete row, in ascending order.
    template <class Value>
    struct Row {
        std::vector<Value> values;
        std::vector<uint32_t> numbers; // numbers of the kept values; empty: all values are kept

        void addChanged(const Row &all, uint32_t number, const Value &now)
        {
            const Value &was = all.values[number];
            // Gives up once more than a quarter has changed, since the numbers cost memory too. Of
            // 1000 values the 251st change is still added, which is how keep() can tell that there
            // were too many.
            if (values.size() > all.values.size() / 4 || memcmp(&was, &now, sizeof was) == 0)
                return;
            values.push_back(was);
            numbers.push_back(number);
        }
        void keep(Row &&changed)
        {
            // Of 1000 values, 250 changed ones replace the complete row, but 251 don't.
            if (changed.values.size() <= values.size() / 4)
                *this = std::move(changed);
        }
        // Returns false if the value stays the same
        bool exchange(Value &value, uint32_t number, size_t &next)
        {
            // `next` is the first kept value not used yet, so calls have to come in ascending
            // order of number. With numbers 2 and 5, calls for 0 and 1 return here, 2 takes the
            // first value and 5 the second.
            if (next == values.size() || (!numbers.empty() && numbers[next] != number))
                return false;
            std::swap(value, values[next++]);
            // A complete row also holds values that didn't change; they are swapped but not
            // reported.
            return memcmp(&value, &values[next - 1], sizeof value) != 0;
        }
        size_t bytes() const { return values.size() * sizeof(Value) + numbers.size() * sizeof(uint32_t); }
    };
    struct Piece {
        bool mayChange = true;
        Row<VN_Vector> vectors;
        Row<uint16_t> marks;
        // True for pieces that were left out from the start, and for those in which shrinking
        // found no difference.
        bool isEmpty() const { return vectors.values.empty() && marks.values.empty(); }
    };

    static VN_Mesh *meshOf(const __VN_Model &model) { return static_cast<VN_Mesh *>(model.data[0]); }

    // Returns null if the model is gone, is of another kind now or has other counts, since the
    // saved values would then fall on the wrong places.
    VN_Mesh *present() const
    {
        const __VN_Model *model = object.model();
        VN_Mesh *mesh = model && holds(*model) ? meshOf(*model) : nullptr;
        const bool hasSameCounts =
            mesh && counts == std::array{mesh->nbVertices, mesh->nbPolygons, mesh->nbEdges};
        return hasSameCounts ? mesh : nullptr;
    }

    template <class Work>
    void eachPiece(const Work &work)
    {
        // Pieces run in parallel, so the work may write only to its own piece and to the part of
        // the mesh that belongs to it. Piece 3 starts at 24,576.
        VN_parallelFor(int64_t(pieces.size()), /*batchSize=*/1, [&](int64_t first, int64_t last) {
            for (; first < last; ++first)
                work(pieces[size_t(first)], int(first) * PIECE);
        });
    }

    // Marks all places where normals may change: those of the polygons round a moving point, of the corners of these
    // polygons, and of other polygons' corners at the same vertices.
    void markAround(const VN_Mesh *mesh, std::span<const int32_t> moving)
    {
        const auto mark = [this](int number) { pieces[size_t(number / PIECE)].mayChange = true; };
        const auto eachPolygon = [mesh](int vertex, const auto &visit) {
            const VN_Vertex &centre = mesh->vertices[vertex];
            // A neighbor with polygon -1 has no polygon to visit.
            for (int i = 0; i < centre.nbNeighbors; ++i)
                if (centre.neighbors[i].polygon != -1)
                    visit(centre.neighbors[i].polygon);
        };
        for (const int32_t vertex : moving) {
            mark(vertex);
            eachPolygon(vertex, [&](int polygon) {
                for (int i = 0; i < mesh->polygons[polygon].nbNodes; ++i) {
                    const VN_Node &corner = mesh->polygons[polygon].nodes[i];
                    if (corner.vertex < 0)
                        continue;
                    // Turns the edge number, which starts at 1 and may be negative, into an index
                    // from 0. A corner without an edge gives 0, which at most marks the first
                    // piece needlessly.
                    mark(std::max(std::abs(corner.edge) - 1, 0));
                    // Corner normals are stored with their polygon, so marking the polygon covers
                    // them, even if its vertices lie in other pieces.
                    eachPolygon(corner.vertex, mark);
                }
            });
        }
    }

    // Exchanges all kept values and reports the vertices at which something changes.
    void exchangeValues(VN_Mesh *mesh, vn_OverrideMeshChange *meshChange)
    {
        size_t nbKept = 0;
        for (const Piece &piece : pieces)
            nbKept += piece.vectors.values.size() + piece.marks.values.size();
        // With 10,000 vertices, more than 5000 kept values are reported as a change everywhere
        // instead of listing vertices.
        meshChange->isEverywhere = nbKept > size_t(mesh->nbVertices) / 2;
        // Each piece has a list of its own, so that parallel pieces don't write to the same one.
        std::vector<vn_MeshChange> changed(meshChange->isEverywhere ? 0 : pieces.size());
        eachPiece([&](Piece &piece, int first) {
            if (piece.isEmpty())
                return;
            // The first two count all values passed, the next two only the kept ones already used.
            uint32_t vector = 0, mark = 0;
            size_t nextVector = 0, nextMark = 0;
            vn_MeshChange *const change =
                meshChange->isEverywhere ? nullptr : &changed[size_t(first / PIECE)];
            eachValue(
                mesh, first,
                [&](VN_Vector &value, int vertex) {
                    // Taken before the exchange overwrites it, for the list of former positions.
                    const VN_Vector before = value;
                    // The exchange stands first in the condition, since it has to happen even when
                    // no vertices are listed.
                    if (!piece.vectors.exchange(value, vector++, nextVector) || !change)
                        return;
                    // A corner normal is reported at its vertex. A negative number stands for
                    // polygon -1 - vertex, whose normal concerns all its corners.
                    if (vertex >= 0)
                        change->vertices.push_back(vertex);
                    else
                        addCorners(mesh->polygons[-1 - vertex], &change->vertices);
                    // Corner normals come with a vertex number too, so the address tells whether
                    // this is the position itself. A vertex can therefore be listed several times,
                    // and there can be fewer former positions than vertices.
                    if (vertex >= 0 && &value == &mesh->vertices[vertex].position)
                        change->formerPositions.push_back(before);
                },
                [&](uint16_t &value, int edge) {
                    // Here too the exchange comes first. Marks of vertices and polygons come with
                    // edge 0 and are exchanged without being reported.
                    if (piece.marks.exchange(value, mark++, nextMark) && change && edge > 0)
                        for (const int vertex :
                             {vn_meshEdge(mesh, edge).vertex1, vn_meshEdge(mesh, edge).vertex2})
                            if (vertex >= 0)
                                change->vertices.push_back(vertex);
                });
        });
        // Joined after the parallel part and in the order of the pieces, so the result doesn't
        // depend on which piece finished first.
        for (const auto &[vertices, positions] : changed) {
            meshChange->change.vertices.insert(meshChange->change.vertices.end(), vertices.begin(),
                                               vertices.end());
            meshChange->change.formerPositions.insert(meshChange->change.formerPositions.end(),
                                                      positions.begin(), positions.end());
        }
    }

    static void addCorners(const VN_Polygon &polygon, std::vector<int32_t> *vertices)
    {
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (polygon.nodes[i].vertex >= 0)
                vertices->push_back(polygon.nodes[i].vertex);
    }

    // Calls onVector(value, vertex), with -1 - its number for a polygon, and onMark(value, edge), with 0 for marks of
    // vertices and polygons
    template <class OnVector, class OnMark>
    static void eachValue(VN_Mesh *mesh, int first, const OnVector &onVector, const OnMark &onMark)
    {
        // Saving, shrinking and exchanging all count on this order. The ranges end at each count,
        // so a piece can lack some kinds: with 9000 vertices and 7000 polygons, piece 1 has
        // vertices 8192 to 8999 and no polygons.
        for (int i = first; i < std::min(first + PIECE, mesh->nbVertices); ++i) {
            onVector(mesh->vertices[i].position, i);
            onMark(mesh->vertices[i].flags, 0);
        }
        for (int i = first; i < std::min(first + PIECE, mesh->nbPolygons); ++i) {
            VN_Polygon &polygon = mesh->polygons[i];
            onVector(polygon.normal, -1 - i);
            onMark(polygon.flags, 0);
            for (int k = 0; k < polygon.nbNodes; ++k)
                onVector(polygon.nodes[k].normal,
                         polygon.nodes[k].vertex >= 0 ? polygon.nodes[k].vertex : -1 - i);
        }
        // Edges are numbered from 1, and without an edge array none are visited.
        for (int i = first; mesh->edges && i < std::min(first + PIECE, mesh->nbEdges); ++i)
            onMark(vn_meshEdge(mesh, i + 1).flags, i + 1);
    }

    Object object;
    std::array<int32_t, 3> counts;
    uint16_t flags;
    bool haveNormals, followPoints, isShrunk = false; // followPoints: vn_meshIsUpToDate
    std::vector<Piece> pieces;
};

// A metaball is saved by its values, since its group points to its record.
class Ball : public State
{
  public:
    Ball(const __VN_GrafNode *node) : object(node)
    {
        // Stays in effect until the constructor ends, so the ball is copied while it applies.
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        saved = *ballOf(vn_modelOf(node));
    }

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        const VN_Metaball *ball = model && model->type == VN_MODELTYPE_METABALL ? ballOf(model) : nullptr;
        // Compares just the four values that an exchange swaps. A ball that is gone is a change.
        return ball && memcmp(&ball->matrix, &saved.matrix, sizeof saved.matrix) == 0 &&
               ball->ratio == saved.ratio && ball->weight == saved.weight &&
               memcmp(&ball->exponents, &saved.exponents, sizeof saved.exponents) == 0;
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        VN_Metaball *ball = model && model->type == VN_MODELTYPE_METABALL ? ballOf(model) : nullptr;
        // Nothing can be done if neither side has a ball, or if the model has none but holds other
        // definitions.
        if (!model || (!ball && (!isThere || model->nbdef > 0)))
            return true;
        changes.geometry = true;
        // The saved side has no ball, so the present one is kept and removed. It is copied and
        // touched first, since its record is gone after the deletion.
        if (!isThere) {
            saved = *ball;
            isThere = true;
            VN_metaballTouch(ball, /*system=*/nullptr);
            VN_modelDeleteDefinition(model, VN_ALL_DEFINITIONS);
            VN_updateGnFunc(object.node());
            return true;
        }
        // Brings back a deleted ball: a new record is added to the model and gets the saved values
        // below. isThere then becomes false, so the next exchange removes the ball again. If no
        // record can be had, isThere stays true and a later exchange can try once more.
        if (!ball) {
            ball = VN_metaballAllocate(model);
            if (!ball)
                return true;
            VN_modelAddDefinition(model, VN_MODELTYPE_METABALL, ball);
            isThere = false;
            VN_updateGnFunc(object.node());
        }
        // Swaps single values rather than the record, so that its other fields stay as they are.
        std::swap(ball->matrix, saved.matrix);
        std::swap(ball->ratio, saved.ratio);
        std::swap(ball->weight, saved.weight);
        std::swap(ball->exponents, saved.exponents);
        VN_metaballTouch(ball, /*system=*/nullptr);
        VN_modelTouchGeometry(model);
        return true;
    }

  private:
    static VN_Metaball *ballOf(__VN_Model *model) { return static_cast<VN_Metaball *>(model->data[0]); }

    Object object;
    VN_Metaball saved;
    bool isThere = true; // false: the model has no ball, like a deleted one that stays for its sons
};

// A system of metaballs is saved by its settings, since its surface follows from them.
class BallSystem : public State
{
  public:
    BallSystem(const __VN_GrafNode *node) : object(node), saved(valuesOf(*systemOf(object))) {}

    bool isIdle() const override
    {
        const VN_MetaSystem *system = systemOf(object);
        // A system that is gone counts as unchanged, as there is nothing to exchange with.
        return !system || valuesOf(*system) == saved;
    }

    bool exchange(Changes &changes) override
    {
        VN_MetaSystem *system = systemOf(object);
        if (!system)
            return true;
        const auto former = std::exchange(saved, valuesOf(*system));
        // The order has to be that of valuesOf(), since two of the values have the same type and a
        // mix-up would compile.
        std::tie(system->step, system->fineStep, system->shown) = former;
        VN_metaballTouch(/*ball=*/nullptr, system);
        changes.geometry = true;
        return true;
    }

  private:
    using Values = std::tuple<float, float, int16_t>;
    static Values valuesOf(const VN_MetaSystem &system)
    {
        return {system.step, system.fineStep, system.shown};
    }
    static VN_MetaSystem *systemOf(const Object &object)
    {
        const __VN_Model *model = object.model();
        return model && model->type == VN_MODELTYPE_META_SYSTEM
                   ? static_cast<VN_MetaSystem *>(model->definition)
                   : nullptr;
    }

    Object object;
    Values saved;
};

class Lattices : public State
{
  public:
    Lattices(const __VN_GrafNode *node, int ofBranch) : object(node), branch(ofBranch)
    {
        __VN_Model *model = vn_modelOf(node);
        // `branch` chooses between two separate lists of the model, each with its own count; later
        // calls use the same choice.
        VN_Lattice **own = branch ? model->branchLat : model->nodeLat;
        for (int i = 0; i < (branch ? model->nbBranchLat : model->nbNodeLat); ++i)
            copies.push_back(VN_latticeCopy(own[i]));
    }
    ~Lattices() override
    {
        for (void *copy : copies) {
            auto *lattice = static_cast<VN_Lattice *>(copy);
            VN_latticeDispose(&lattice);
        }
    }

    bool isIdle() const override
    {
        const __VN_Model *model = object.model();
        // Has to come before std::equal, which reads as many lattices from the model as there are
        // copies.
        if (!model || (branch ? model->nbBranchLat : model->nbNodeLat) != int(copies.size()))
            return false;
        return std::equal(copies.begin(), copies.end(), branch ? model->branchLat : model->nodeLat,
                          [](const void *copy, const VN_Lattice *own) {
                              // A copy that is null counts as a difference.
                              return copy && vn_latticesEqual(*static_cast<const VN_Lattice *>(copy), *own);
                          });
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        // The swap leaves the model's former lattices in `copies`, for the next exchange and for
        // the destructor. If it is refused, nothing is marked as changed.
        if (model && VN_modelSwapLattice(model, branch, int(copies.size()), copies.data())) {
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
            changes.geometry = true;
        }
        return true;
    }

  private:
    Object object;
    int branch;
    std::vector<void *> copies;
};

} // namespace

std::unique_ptr<State> history::copyGeometry(const __VN_GrafNode *node)
{
    // The state goes to the caller and isn't added to the history here.
    return std::make_unique<Geometry>(node);
}

static bool saveGeometry(const __VN_GrafNode *node, bool withWeights)
{
    const __VN_Model *model = vn_modelOf(node);
    if (!model->data || !model->data[0])
        return false;
    // Metaballs and their systems have states of their own, so they are handled before the general
    // kinds.
    if (model->type == VN_MODELTYPE_METABALL) {
        save(std::make_unique<Ball>(node));
        return true;
    }
    if (model->type == VN_MODELTYPE_META_SYSTEM) {
        save(std::make_unique<BallSystem>(node));
        return true;
    }
    if (!vn_geometryKind(model->type))
        return false;

    auto geometry = std::make_unique<Geometry>(node, withWeights);
    // An incomplete copy is dropped, since undo with it would lose definitions. The caller learns
    // from the result that nothing was saved.
    if (!geometry->isWhole())
        return false;
    save(std::move(geometry));
    return true;
}

int vn_modelSaveHistoryVertices(__VN_GrafNode *node, std::span<const int32_t> moving)
{
    const __VN_Model *model = records() ? vn_modelOf(node) : nullptr;
    // Whatever MovedPoints can't hold is saved as full geometry, and so is a call while nothing is
    // recorded, which returns 0 there.
    if (!model || !model->data || !model->data[0] || !MovedPoints::holds(*model))
        return VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    save(std::make_unique<MovedPoints>(node, moving));
    return 1;
}

int vn_modelSaveHistoryPoints(__VN_GrafNode *node)
{
    return vn_modelSaveHistoryVertices(node, {});
}

static bool saveLattices(const __VN_GrafNode *node, int branch)
{
    __VN_Model *model = vn_modelOf(node);
    // Without a lattice there is nothing to save, and no empty state is made.
    if (!(branch ? VN_modelTreeLattice(model) : VN_modelNodeLattice(model)))
        return false;
    save(std::make_unique<Lattices>(node, branch));
    return true;
}

int VN_modelSaveHistoryGeometry(__VN_GrafNode *node, VN_GeoTarget target)
{
    const __VN_Model *model = records() ? vn_modelOf(node) : nullptr;
    if (!model)
        return 0;

    switch (target) {
    case VN_GEOTARGET_GEOMETRY:
        return saveGeometry(node, /*withWeights=*/false);
    case VN_GEOTARGET_WITH_CLUSTERS: {
        // Puts both states into one cluster. They are joined with | rather than ||, so the
        // geometry is saved even if the clusters were.
        const int opened = VN_historyOpenCluster();
        // Clusters are saved first, so that undo restores them last, when the points are there.
        const int saved = saveClusters(node) | saveGeometry(node, /*withWeights=*/true);
        // Closed only if it was opened here; one that was already open is left to whoever opened
        // it.
        if (opened)
            VN_historyCloseCluster();
        return saved;
    }
    case VN_GEOTARGET_NODE_LATTICES:
    case VN_GEOTARGET_BRANCH_LATTICES:
        return saveLattices(node, target == VN_GEOTARGET_BRANCH_LATTICES);
    case VN_GEOTARGET_CLUSTERS:
        return saveClusters(node);
    }
    return 0;
}
