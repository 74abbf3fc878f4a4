/*
 * Turns the render triangles of a model into arrays of vertices and corners for drawing, one part
 * for each material, and rewrites pieces of these arrays when points of a mesh have moved. For a
 * full build, vn_displayParts groups the triangles by material and one ArrayMaker fills the arrays
 * group by group. For an update, vn_renewDisplayParts makes the triangles around the changed
 * points anew, TriangleIndexes finds their places in the arrays, and a PartRenewer for each part
 * overwrites them there. Both ways depend on the same order: within a part, triangles follow the
 * order of the model's triangles, and so that of its polygons.
 */
#include "core/model/graflist/display_arrays.h"

#include <algorithm>
#include <atomic>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "core/database/settings.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_texture.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/sum_by_batch.h"
#include "platform/gl/reach.h"

// All cores fill the arrays of one material together, so the length of each part is counted first.

static constexpr int64_t batchSize = 8192; // triangles or vertices in one task

namespace
{
// The triangles that go into one part. groupsOf makes no group without triangles, so an empty list
// is free to mean the whole model, and a model with one material needs no list of indexes. The
// fill functions rely on a count of at least 1.
struct Group {
    const __VN_Material *material;
    std::vector<int> triangles; // indexes; empty: all triangles of the model

    int64_t count(const __VN_Model *model) const
    {
        return triangles.empty() ? model->nbRenTri : int64_t(triangles.size());
    }
    const tn &triangle(const __VN_Model *model, int64_t i) const
    {
        return model->renTri[triangles.empty() ? i : triangles[size_t(i)]];
    }
};

// Starts inside out, so that the first point added sets all six limits. Adding a box that is still
// empty changes nothing, which lets tasks without any used vertex hand in theirs.
struct Box {
    float min[3] = {1e38f, 1e38f, 1e38f}, max[3] = {-1e38f, -1e38f, -1e38f};

    void add(const float (&low)[3], const float (&high)[3])
    {
        for (int i = 0; i < 3; ++i) {
            min[i] = std::min(min[i], low[i]);
            max[i] = std::max(max[i], high[i]);
        }
    }
};

// Serves all groups of a model one after the other, so that `isUsed` is allocated once. make()
// moves the vertices, corners and reaches out into the result; `boxes` stays, but each task
// overwrites its own entry.
class ArrayMaker
{
  public:
    ArrayMaker(const __VN_Model *model, bool tiled)
        : model(model), isTiled(tiled), isUsed(size_t(model->nbRenVrt))
    {
    }

    std::shared_ptr<VN_Tmesh::Rows> make(const Group &group, const vn_ShownTexture &look);

  private:
    using Vertex = gl::Arrays::Vertex;
    using Numbers = std::vector<uint32_t, VN_LargeAllocator<uint32_t>>;

    Vertex shown(const VN_RVertex &vertex, const VN_Vector &normal, const vn_ShownTexture &look) const;
    void fillFlat(const Group &group, const vn_ShownTexture &look);
    void fillShared(const Group &group, const vn_ShownTexture &look);
    std::pair<uint32_t, uint32_t> findCorners(const Group &group);

    const __VN_Model *const model;
    const bool isTiled;
    std::vector<uint8_t> isUsed; // by render vertex: used by the present group. All 0 between two groups

    std::vector<Vertex, VN_LargeAllocator<Vertex>> vertices;
    Numbers corners;
    std::vector<Box> boxes; // one for each task
    std::vector<gl::Reach> reaches;
};
} // namespace

// Returns 0 for small models, which are always drawn as a whole.
static size_t nbReaches(int64_t triangles)
{
    constexpr size_t FEWEST = 8;
    // Rounds up, so the last reach may hold fewer triangles than the others.
    const size_t count = (size_t(triangles) + gl::REACH_SIZE - 1) / gl::REACH_SIZE;
    return count < FEWEST ? 0 : count;
}

// isTiled: the prepared picture already contains the repeats
static __VN_Tcoord coordinatesInPicture(__VN_LclMap *texture, __VN_Tcoord pair, bool isTiled)
{
    vn_txtIntoPicture(texture, &pair);
    if (isTiled)
        return pair;
    // Repeats belong to the directions of the picture, so they change places when u and v are
    // swapped. With uRepeat 2 and vRepeat 3, the pair (0.5, 0.25) becomes (1, 0.75), or (1.5, 0.5)
    // if swapped.
    const auto u = float(texture->uRepeat), v = float(texture->vRepeat);
    return texture->uvSwap ? __VN_Tcoord{pair.u * v, pair.v * u} : __VN_Tcoord{pair.u * u, pair.v * v};
}

ArrayMaker::Vertex ArrayMaker::shown(const VN_RVertex &vertex, const VN_Vector &normal,
                                     const vn_ShownTexture &look) const
{
    const VN_Vector &position = vertex.position;
    __VN_Tcoord pair = {0, 0};
    // Without a texture or without coordinates, the pair stays at 0, 0.
    if (look.texture && vertex.tcoords)
        pair = coordinatesInPicture(look.texture, vertex.tcoords[look.pair], isTiled);
    return {{position.x, position.y, position.z},
            {normal.x, normal.y, normal.z},
            {pair.u, pair.v},
            vertex.color | 0xff000000};
}

// Gives each triangle three vertices of its own, all with the normal of its first vertex.
void ArrayMaker::fillFlat(const Group &group, const vn_ShownTexture &look)
{
    const int64_t count = group.count(model);
    vertices.resize(size_t(3 * count));
    corners.resize(vertices.size());
    // One box for each task, rounded up: 8192 triangles need one, 8193 need two.
    boxes.resize(size_t((count - 1) / batchSize + 1));
    VN_parallelFor(count, batchSize, [&](int64_t from, int64_t to) {
        Box box;
        // `i` counts corners, while the limits of the task count triangles. Triangle 5 fills
        // places 15 to 17, and PartRenewer::set relies on this rule to find them again.
        for (int64_t i = 3 * from; i < 3 * to; ++i) {
            const tn &triangle = group.triangle(model, i / 3);
            const Vertex vertex = shown(*triangle.vertex[i % 3], triangle.vertex[0]->normal, look);
            vertices[size_t(i)] = vertex;
            corners[size_t(i)] = uint32_t(i);
            box.add(vertex.place, vertex.place);
        }
        boxes[size_t(from / batchSize)] = box;
    });
    reaches.assign(nbReaches(count), gl::EMPTY_REACH);
    for (size_t i = 0; i < reaches.size(); ++i) {
        const size_t from = i * gl::REACH_SIZE, to = std::min(from + gl::REACH_SIZE, size_t(count));
        reaches[i].first = uint32_t(3 * from);
        reaches[i].end = uint32_t(3 * to);
        // Takes the box of the whole batch in which the reach starts, which may be larger than
        // needed. This covers the reach only if it doesn't extend into the next batch, so
        // batchSize and REACH_SIZE have to be changed together.
        gl::extendTo(&reaches[i], boxes[from / batchSize].min);
        gl::extendTo(&reaches[i], boxes[from / batchSize].max);
    }
}

// Fills `corners` with the indexes of render vertices. Returns the range of indexes in use, without its end
std::pair<uint32_t, uint32_t> ArrayMaker::findCorners(const Group &group)
{
    const int64_t count = group.count(model);
    corners.resize(size_t(3 * count));
    constexpr auto SIZE = int64_t(gl::REACH_SIZE);
    std::vector<std::pair<uint32_t, uint32_t>> ranges(size_t((count - 1) / SIZE + 1));
    // The tasks have the size of a reach, so that the range found by each task is also the range
    // of vertices of the reach with the same number.
    VN_parallelFor(count, SIZE, [&](int64_t from, int64_t to) {
        uint32_t low = ~0u, high = 0, *corner = &corners[size_t(3 * from)];
        for (int64_t i = from; i < to; ++i)
            for (const VN_RVertex *vertex : group.triangle(model, i).vertex) {
                const auto number = uint32_t(vertex - model->renVrt);
                // Several tasks may mark the same vertex at once, so the write has to be atomic.
                // Relaxed order is enough: they all write 1, and the marks are read after the loop
                // has ended.
                std::atomic_ref(isUsed[number]).store(1, std::memory_order_relaxed);
                low = std::min(low, number);
                high = std::max(high, number);
                *corner++ = number;
            }
        ranges[size_t(from / SIZE)] = {low, high + 1};
    });
    reaches.assign(nbReaches(count), gl::EMPTY_REACH);
    for (size_t i = 0; i < reaches.size(); ++i)
        std::tie(reaches[i].first, reaches[i].end) = ranges[i];
    // Pairs are compared by their first number first, so the plain minimum has the lowest index.
    // The highest end may be in another pair and needs the projection.
    return {std::ranges::min(ranges).first,
            std::ranges::max(ranges, {}, &std::pair<uint32_t, uint32_t>::second).second};
}

// Triangles that share a vertex go on sharing it.
void ArrayMaker::fillShared(const Group &group, const vn_ShownTexture &look)
{
    const auto [first, end] = findCorners(group);
    const int64_t range = end - first;
    // Counts the used vertices before each batch, with the total as the last entry. If the corners
    // use vertices 10, 12 and 13, the range is 10 to 14, the marks are 1, 0, 1, 1 and the total is
    // 3.
    const std::vector<size_t> start =
        vn_sumByBatch(range, batchSize, [&](int64_t i) { return size_t(isUsed[first + size_t(i)]); });
    // When this holds, old and new indexes are equal, so `numbers` stays empty and must not be
    // read.
    const bool areAll = first == 0 && start.back() == end; // all vertices are used and keep their indexes
    Numbers numbers(areAll ? 0 : size_t(range));
    // Leaves room for vertices that are added when some points move
    if (!reaches.empty())
        vertices.reserve(start.back() + start.back() / 16);
    vertices.resize(start.back());
    boxes.resize(start.size() - 1);
    VN_parallelFor(range, batchSize, [&](int64_t from, int64_t to) {
        Box box;
        // Each task starts behind the vertices of the batches before it. So the tasks write to
        // separate stretches, and the vertices keep their order.
        size_t next = start[size_t(from / batchSize)];
        for (int64_t i = from; i < to; ++i) {
            const size_t number = first + size_t(i);
            if (!isUsed[number])
                continue;
            // Clears the mark for the next group. All marked vertices lie in the range, so none is
            // left over.
            isUsed[number] = 0;
            const VN_RVertex &vertex = model->renVrt[number];
            vertices[next] = shown(vertex, vertex.normal, look);
            box.add(vertices[next].place, vertices[next].place);
            // In the example above, vertices 10, 12 and 13 get the numbers 0, 1 and 2; the entry
            // of the unused vertex 11 is never looked up.
            if (!areAll)
                numbers[size_t(i)] = uint32_t(next);
            ++next;
        }
        boxes[size_t(from / batchSize)] = box;
    });
    for (gl::Reach &reach : reaches) {
        // Positions within the range, taken before `first` and `end` of the reach are renumbered
        // below. `high` is the last vertex, not the end, since both have to be used vertices for
        // `numbers` to hold their entries.
        const size_t low = reach.first - first, high = reach.end - 1 - first;
        // Joins the boxes of all vertex batches that the reach touches. The result may be too
        // large, but it contains every vertex of the reach.
        for (size_t i = low / batchSize; i <= high / batchSize; ++i) {
            gl::extendTo(&reach, boxes[i].min);
            gl::extendTo(&reach, boxes[i].max);
        }
        if (!areAll) {
            // The new numbers ascend like the old ones, so the lowest and highest vertex of a
            // reach remain its limits.
            reach.first = numbers[low];
            reach.end = numbers[high] + 1;
        }
    }
    // Replaces old indexes by new ones: corner 13 of the example becomes numbers[13 - 10] = 2. A
    // count of 0 skips the loop when the indexes stay as they are.
    VN_parallelFor(areAll ? 0 : int64_t(corners.size()), 4 * batchSize, [&](int64_t from, int64_t to) {
        for (int64_t i = from; i < to; ++i)
            corners[size_t(i)] = numbers[corners[size_t(i)] - first];
    });
}

static void referToRows(VN_Tmesh::Rows *rows)
{
    // Has to be repeated whenever the vectors have been replaced or have grown, or `arrays` no
    // longer matches them.
    rows->arrays.vertices = rows->vertices;
    rows->arrays.corners = rows->corners;
}

std::shared_ptr<VN_Tmesh::Rows> ArrayMaker::make(const Group &group, const vn_ShownTexture &look)
{
    if (group.material->shadingModel == VN_SHADING_FACE_DIFFUSE)
        fillFlat(group, look);
    else
        fillShared(group, look);
    Box box;
    for (const Box &part : boxes)
        box.add(part.min, part.max);

    // The exchange leaves empty vectors behind, so the next group starts afresh and this one owns
    // its memory.
    const auto rows =
        std::make_shared<VN_Tmesh::Rows>(std::exchange(vertices, {}), std::exchange(corners, {}));
    referToRows(rows.get());
    std::ranges::copy(box.min, rows->arrays.min);
    std::ranges::copy(box.max, rows->arrays.max);
    rows->arrays.reaches = std::exchange(reaches, {});
    return rows;
}

static const __VN_Material *materialOf(const tn &triangle)
{
    // partOf puts the same default material in place of a missing one; the two have to agree, or
    // an update wouldn't find the part.
    return triangle.material ? triangle.material : &VN_defaultMaterial;
}

// Returns the group of a material, and adds it if the material is new.
static Group &groupOf(std::vector<Group> &groups, const __VN_Material *material)
{
    // Compares addresses, so two materials with equal contents make two groups. The returned
    // reference holds until another group is added.
    const auto group = std::ranges::find(groups, material, &Group::material);
    return group != groups.end() ? *group : groups.emplace_back(Group{material, {}});
}

static std::vector<Group> groupsOf(const __VN_Model *model)
{
    if (model->nbRenTri <= 0)
        return {};
    if (vn_hasOneMaterial(model))
        return {{materialOf(model->renTri[0]), {}}};

    // Each task collects groups of its own, so no locks are needed.
    std::vector<std::vector<Group>> parts(size_t((model->nbRenTri - 1) / batchSize + 1));
    VN_parallelFor(model->nbRenTri, batchSize, [&](int64_t first, int64_t last) {
        std::vector<Group> &groupsOfPart = parts[size_t(first / batchSize)];
        Group *current = nullptr;
        for (int64_t i = first; i < last; ++i) {
            const __VN_Material *material = materialOf(model->renTri[i]);
            // Searches only where the material changes. Adding a group may move the others in
            // memory, but `current` is replaced by that very call, so no old pointer is used.
            if (!current || current->material != material)
                current = &groupOf(groupsOfPart, material);
            current->triangles.push_back(int(i));
        }
    });
    // Joining the batches in order keeps the triangles of each group ascending: 0 and 1 from the
    // first batch, then 8192 from the second. TriangleIndexes counts on this.
    std::vector<Group> groups;
    for (const std::vector<Group> &part : parts)
        for (const auto &[material, triangles] : part) {
            std::vector<int> &collected = groupOf(groups, material).triangles;
            collected.insert(collected.end(), triangles.begin(), triangles.end());
        }
    return groups;
}

std::vector<VN_Tmesh::Part> vn_displayParts(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    std::vector<VN_Tmesh::Part> parts;
    ArrayMaker maker(model, shared.tiling);
    for (const Group &group : groupsOf(model)) {
        if (group.material->shadingModel == VN_SHADING_SHADOW_ONLY)
            continue;
        const vn_ShownTexture look = vn_shownTexture(model, *group.material, shared);
        const std::shared_ptr<VN_Tmesh::Rows> rows = maker.make(group, look);
        // The pointer to `arrays` shares ownership of the whole Rows, so whoever holds it also
        // keeps the vectors alive. The plain pointer beside it owns nothing and is valid as long
        // as the part holds `arrays`.
        parts.push_back({group.material, look.texture, {rows, &rows->arrays}, rows.get()});
    }
    return parts;
}

// ---- Updating a mesh where it has changed

static constexpr int NOT_SHOWN = -1;

// The part in which a polygon is drawn, found in the same way as for its triangles (VN_makeVertices)
static int partOf(const __VN_Model *model, const std::vector<VN_Tmesh::Part> &parts,
                  const VN_Polygon &polygon)
{
    // A number outside the model's materials falls back to the first one: with 3 materials, a
    // polygon with number 5 is drawn with material 0.
    const bool hasOwn = polygon.material >= 0 && polygon.material < model->nbMtrl;
    const __VN_Material *material =
        !model->mtrl || model->nbMtrl <= 0 ? nullptr : model->mtrl[hasOwn ? polygon.material : 0];
    const auto part =
        std::ranges::find(parts, material ? material : &VN_defaultMaterial, &VN_Tmesh::Part::material);
    // Materials that only receive shadows have no part, so their polygons end here as NOT_SHOWN.
    return part != parts.end() ? int(part - parts.begin()) : NOT_SHOWN;
}

// Finds the triangles of polygons in the arrays of their parts. Only the start of every 1024th polygon is stored
namespace
{
class TriangleIndexes
{
  public:
    // `keptStarts` belongs to the caller and outlives this object, so that later updates needn't
    // count again. It has to be empty or come from these same parts. The model's definition must
    // be a mesh.
    TriangleIndexes(const __VN_Model *model, const std::vector<VN_Tmesh::Part> &parts,
                    std::vector<int32_t> *keptStarts)
        : model(model), mesh(static_cast<const VN_Mesh *>(model->definition)), parts(parts),
          starts(*keptStarts), next(parts.size())
    {
        if (starts.empty())
            findStarts();
    }

    // False: some polygon has fewer triangles than expected, so that the indexes are unknown
    bool areKnown() const { return !starts.empty(); }

    // To be called with ascending polygons. `partIndex` may be NOT_SHOWN
    size_t indexOf(int polygon, int partIndex)
    {
        const int first = polygon / PIECE * PIECE;
        // For polygon 2500, the starts stored for 2048 are copied and 452 polygons are counted
        // from there. Polygon 2600 then goes on from 2500. Equality has to copy too, since `next`
        // holds no valid starts before the first call.
        if (reached <= first) {
            reached = first;
            std::copy_n(&starts[size_t(first / PIECE) * parts.size()], parts.size(), next.data());
        }
        count(reached, polygon, next.data());
        reached = polygon;
        return partIndex == NOT_SHOWN ? 0 : size_t(next[size_t(partIndex)]);
    }

  private:
    static constexpr int PIECE = 1024; // polygons

    void count(int first, int last, int32_t *sums) const
    {
        for (int i = first; i < last; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            // A polygon of 5 nodes gives 3 triangles in a plain mesh. For other meshes this is the
            // greatest possible number, which findStarts checks against the real arrays.
            if (const int partIndex = partOf(model, parts, polygon); partIndex != NOT_SHOWN)
                sums[partIndex] += mesh->isPlain ? polygon.nbNodes - 2 : vn_polygonMostTriangles(polygon);
        }
    }

    void findStarts()
    {
        const size_t nbParts = parts.size(), nbPieces = size_t((mesh->nbPolygons + PIECE - 1) / PIECE);
        // One row for each piece and one more. A task writes the counts of its piece into the row
        // after it, so row 0 stays 0 and no two tasks share a row.
        starts.resize((nbPieces + 1) * nbParts);
        VN_parallelFor(int64_t(nbPieces), /*batchSize=*/8, [&](int64_t from, int64_t to) {
            for (; from < to; ++from)
                count(int(from) * PIECE, std::min(int(from + 1) * PIECE, mesh->nbPolygons),
                      &starts[size_t(from + 1) * nbParts]);
        });
        // Turns counts into starts by adding the row before. With two parts and the counts (3, 1)
        // and (2, 4), the rows become (0, 0), (3, 1) and (5, 5); the last one holds the totals.
        for (size_t i = nbParts; i < starts.size(); ++i)
            starts[i] += starts[i - nbParts];
        // If a total differs from the triangles in the arrays, some polygon gave fewer than
        // counted and all places behind it would be wrong. The empty vector then reports this
        // through areKnown, as it also does for a model without parts.
        for (size_t partIndex = 0; partIndex < nbParts; ++partIndex)
            if (size_t(starts[nbPieces * nbParts + partIndex]) != parts[partIndex].rows->corners.size() / 3)
                return starts.clear();
    }

    const __VN_Model *const model;
    const VN_Mesh *const mesh;
    const std::vector<VN_Tmesh::Part> &parts;
    std::vector<int32_t> &starts; // for each piece of polygons, its first triangle in each part
    std::vector<int32_t> next;    // next triangle in each part
    int reached = 0;              // the polygon to which `next` belongs
};
} // namespace

namespace
{
// Gives new vertices to corners of a part. Corners that shared a vertex may need different ones now, for example where
// an edge turns hard: then some get a new vertex at the end of the array. Corners that could share a vertex again keep
// two equal ones.
class PartRenewer
{
  public:
    // `made` points to the new render vertices, which must stay where they are while this object
    // is in use: numberOf identifies each by its distance from the first.
    PartRenewer(const VN_Tmesh::Part &part, bool tiled, const VN_RVertex *made, size_t count)
        : rows(*part.rows), texture(part.texture), isTiled(tiled),
          isFlat(part.material->shadingModel == VN_SHADING_FACE_DIFFUSE), first(made), added(count, NONE)
    {
    }

    // `index` is the place of the triangle within the part. The number of triangles doesn't
    // change, so the starts kept by TriangleIndexes stay valid.
    void set(size_t index, const tn &triangle)
    {
        for (size_t i = 0; i < 3; ++i) {
            const VN_RVertex &vertex = *triangle.vertex[i];
            const uint32_t number = isFlat ? uint32_t(3 * index + i)
                                           : numberOf(rows.corners[3 * index + i], uint32_t(&vertex - first));
            rows.corners[3 * index + i] = number;
            const VN_Vector &position = vertex.position,
                            &normal = isFlat ? triangle.vertex[0]->normal : vertex.normal;
            const __VN_Tcoord pair =
                texture ? coordinatesInPicture(texture, vn_uvOfVertex(vertex), isTiled) : __VN_Tcoord{0, 0};
            // Taken after numberOf, which may enlarge the vector and so move its contents.
            gl::Arrays::Vertex &shown = rows.vertices[number];
            shown = {{position.x, position.y, position.z},
                     {normal.x, normal.y, normal.z},
                     {pair.u, pair.v},
                     vertex.color | 0xff000000};
            // The limits only grow here. When points move inwards, the boxes stay larger than
            // needed, but no vertex is left outside.
            for (int k = 0; k < 3; ++k) {
                rows.arrays.min[k] = std::min(rows.arrays.min[k], shown.place[k]);
                rows.arrays.max[k] = std::max(rows.arrays.max[k], shown.place[k]);
            }
            if (!rows.arrays.reaches.empty())
                gl::extendTo(&rows.arrays.reaches[index / gl::REACH_SIZE], shown.place);
            if (!rows.arrays.cells.empty())
                gl::extendTo(&rows.arrays.cells[index / gl::CELL_SIZE], shown.place);
        }
    }

    void finish() { referToRows(&rows); }

  private:
    static constexpr uint32_t NONE = ~0u;

    uint32_t numberOf(uint32_t before, uint32_t made)
    {
        // The first render vertex that asks for an old vertex takes it over. If two corners shared
        // vertex 7 and now need render vertices 0 and 1, the first keeps 7 and the second gets a
        // vertex at the end, which further corners with render vertex 1 and a taken vertex then
        // share.
        if (takenBy.try_emplace(before, made).first->second == made)
            return before;
        if (added[made] == NONE) {
            added[made] = uint32_t(rows.vertices.size());
            rows.vertices.emplace_back();
            if (!rows.arrays.reaches.empty())
                noteAdded();
            takenBy.emplace(added[made], made);
        }
        return added[made];
    }

    // Any triangle may use the added vertices, so the last reach, which has no triangles, covers all space.
    void noteAdded()
    {
        std::vector<gl::Reach> &reaches = rows.arrays.reaches;
        // Equal sizes mean that the extra reach doesn't exist yet. It starts at the vertex just
        // appended, and later additions, also those of further updates, only move its end.
        if (reaches.size() == nbReaches(int64_t(rows.corners.size() / 3)))
            reaches.push_back(
                {{-1e38f, -1e38f, -1e38f}, {1e38f, 1e38f, 1e38f}, uint32_t(rows.vertices.size()) - 1, 0});
        reaches.back().end = uint32_t(rows.vertices.size());
    }

    VN_Tmesh::Rows &rows;
    __VN_LclMap *const texture; // texture of the part, or null
    const bool isTiled, isFlat;
    const VN_RVertex *const first;
    std::unordered_map<uint32_t, uint32_t> takenBy; // by vertex: the new render vertex that took its place
    std::vector<uint32_t> added;                    // for each new render vertex its index, if it was added
};
} // namespace

static std::vector<int32_t> polygonsAround(const VN_Mesh *mesh, const std::vector<int32_t> &vertices)
{
    std::vector<int32_t> polygons;
    for (const int32_t vertex : vertices)
        for (int i = 0; i < mesh->vertices[vertex].nbNeighbors; ++i)
            if (const int polygon = mesh->vertices[vertex].neighbors[i].polygon; polygon != -1)
                polygons.push_back(polygon);
    // Sorted because indexOf needs ascending polygons, and without duplicates because a polygon
    // with several moved points would otherwise be handled more than once.
    std::ranges::sort(polygons);
    polygons.erase(std::unique(polygons.begin(), polygons.end()), polygons.end());
    return polygons;
}

// Whether other records use the arrays too, like a recorded drawing.
static bool isShared(const VN_Tmesh::Part &part)
{
    // The part itself accounts for one use.
    return part.arrays.use_count() > 1;
}

// Whether the picture moves on the surface when points move.
static bool isProjected(const VN_Tmesh::Part &part)
{
    return part.texture && part.texture->method != VN_T2D_UV;
}

// Returns false before any array is changed, so the old arrays are still whole and the caller can
// have them built anew by vn_displayParts.
bool vn_renewDisplayParts(const __VN_Model *model, const VN_GpropsGbl &shared, const vn_MeshChange &change,
                          VN_Tmesh::Look *look)
{
    const std::vector<VN_Tmesh::Part> &parts = look->parts;
    if (!VN_rightHand || std::ranges::any_of(parts, isShared) || std::ranges::any_of(parts, isProjected))
        return false;
    TriangleIndexes indexes(model, parts, &look->places);
    if (!indexes.areKnown())
        return false;

    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    const std::vector<int32_t> polygons = polygonsAround(mesh, change.vertices);
    std::vector<VN_RVertex> vertices;
    std::vector<tn> triangles;
    if (!vn_meshTrianglesOf(mesh, polygons, model->nbMtrl, model->mtrl, model->txt, &vertices, &triangles))
        return false;
    vn_orientTriangles(model, triangles);

    // The renewers keep pointers into `vertices`, so nothing may be added to it from here on.
    std::vector<PartRenewer> renewers;
    for (const VN_Tmesh::Part &part : parts)
        renewers.emplace_back(part, shared.tiling, vertices.data(), vertices.size());
    // `next` runs through the new triangles of all polygons in turn. It has to advance for
    // polygons that aren't shown too, or the following ones would get wrong triangles.
    size_t next = 0;
    for (const int32_t polygon : polygons) {
        const int partIndex = partOf(model, parts, mesh->polygons[polygon]),
                  count = vn_polygonMostTriangles(mesh->polygons[polygon]);
        const size_t index = indexes.indexOf(polygon, partIndex);
        for (int i = 0; i < count; ++i, ++next)
            if (partIndex != NOT_SHOWN)
                renewers[size_t(partIndex)].set(index + size_t(i), triangles[next]);
    }
    // Comes after all triangles, since any of them may have added vertices to its part.
    for (PartRenewer &renewer : renewers)
        renewer.finish();
    return true;
}
