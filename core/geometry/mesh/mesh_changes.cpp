/*
 * Keeps a side record for each mesh, found by the mesh's address, so that later work can reuse or
 * extend earlier results. State numbers tie this together: a result is stored with the state for
 * which it was made and is compared with the mesh's present state before reuse. A
 * vn_OverrideMeshChange around an edit records the moved vertices when it ends.
 * vn_meshChangedSince joins these entries for a reader that knows an older state, as the boxes of
 * the display lines do. Lists of marks are reused only while a vn_MeshMarksStay lives on the
 * calling thread.
 */
#include "core/geometry/mesh_changes.h"

#include <string.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/system/check.h"

// The recorded changes of a mesh, in order. Each entry starts at the state to which the one before has led.
struct vn_MeshChanges {
    // The entry leads from `before` to the `before` of the next entry, or to `state` if it is the
    // last one.
    struct Entry {
        uint64_t before;
        vn_MeshChange change;
    };
    std::vector<Entry> entries;
    uint64_t state = 0;    // the state after the last entry
    uint64_t upToDate = 0; // the last state in which vn_meshIsUpToDate holds

    VN_Bound bound = vn_emptyBound; // the result of vn_meshBound
    uint64_t boundState = 0;        // the state of the mesh for which it was made

    // Both are filled together: a part in `lines` covers CELLS consecutive entries of `lineCells`.
    std::vector<gl::Reach> lines, lineCells; // results of vn_meshLineReaches and vn_meshLineCells
    uint64_t linesState = 0;                 // the state of the mesh for which they were made

    vn_Numbers tagged, marked; // of vn_meshTaggedVertices and vn_meshMarkedPolygons
    std::pair<uint64_t, uint64_t> taggedIn,
        markedIn; // keeperNumber and vn_meshStateWithoutPoints when these were made
};

// The records of all meshes. This map is never destroyed, since some meshes live until the process ends
static std::unordered_map<const VN_Mesh *, vn_MeshChanges> &allChanges =
    *new std::unordered_map<const VN_Mesh *, vn_MeshChanges>;
// Guards the map, not the contents of the records. References to a record outlive the lock because
// an unordered_map doesn't move its elements when others are added or erased.
static std::mutex allChangesLock;

static thread_local uint64_t keeperNumber = 0; // number of the outermost vn_MeshMarksStay that lives; 0: none

// Must run before the address of the mesh can be used again, or a new mesh there would find the
// old record. References and spans into the record are invalid afterwards.
void vn_meshForgetChanges(const VN_Mesh *mesh)
{
    const std::lock_guard guard(allChangesLock);
    allChanges.erase(mesh);
}

// Adds an empty record if the mesh has none.
static vn_MeshChanges &changesOf(const VN_Mesh *mesh)
{
    const std::lock_guard guard(allChangesLock);
    return allChanges[mesh];
}

// Returns null if there is no record for the mesh
static vn_MeshChanges *knownChanges(const VN_Mesh *mesh)
{
    const std::lock_guard guard(allChangesLock);
    const auto entry = allChanges.find(mesh);
    return entry != allChanges.end() ? &entry->second : nullptr;
}

template <class Item>
static void makeUnique(std::vector<Item> &items)
{
    std::ranges::sort(items);
    items.erase(std::unique(items.begin(), items.end()), items.end());
}

// ---- Marks

vn_MeshMarksStay::vn_MeshMarksStay() : before(keeperNumber)
{
    // Shared by all threads, so that two outermost objects never get the same number. The first
    // number is 1, since 0 means that there is none. Nested objects keep the number of the
    // outermost one.
    static std::atomic<uint64_t> last = 0;
    if (!before)
        keeperNumber = ++last;
}

vn_MeshMarksStay::~vn_MeshMarksStay()
{
    keeperNumber = before;
}

// Returns the numbers that pass the test in ascending order, however the batches are spread over
// threads.
template <class Test>
static vn_Numbers numbersOf(int count, const Test &test)
{
    constexpr int64_t batchSize = 1 << 14;
    // Each batch has its own list and so needs no lock. For a count of 40000 there are 40000 /
    // 16384 + 1 = 3 lists; a count of 16384 gives 2, the second of which stays empty.
    std::vector<std::vector<int32_t>> byBatch(size_t(count / batchSize) + 1);
    VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            if (test(i))
                byBatch[size_t(first / batchSize)].push_back(int32_t(i));
    });
    // Running totals tell each batch where its numbers go: sizes 3, 0 and 2 give the starts 0, 3,
    // 3 and 5, and the last one is the total size. The copies below therefore never overlap.
    std::vector<size_t> starts = {0};
    for (const std::vector<int32_t> &numbers : byBatch)
        starts.push_back(starts.back() + numbers.size());
    std::vector<int32_t, VN_LargeAllocator<int32_t>> all(starts.back());
    VN_parallelFor(all.empty() ? 0 : int64_t(byBatch.size()), /*batchSize=*/1, [&](int64_t i, int64_t) {
        std::ranges::copy(byBatch[size_t(i)], all.begin() + ptrdiff_t(starts[size_t(i)]));
    });
    return std::make_shared<const decltype(all)>(std::move(all));
}

// Returns whether the marks can't have changed since the last call. If polygons or edges were changed, they may have.
static bool marksStayedSince(std::pair<uint64_t, uint64_t> *lastState, VN_Mesh *mesh)
{
    const std::pair now(keeperNumber, vn_meshStateWithoutPoints(mesh));
    // The new pair is stored even if the answer is false, so the caller must then renew its list.
    // Without a keeper the number is 0 and the answer is always false.
    return std::exchange(*lastState, now) == now && keeperNumber;
}

vn_Numbers vn_meshTaggedVertices(VN_Mesh *mesh)
{
    vn_MeshChanges &changes = changesOf(mesh);
    if (!marksStayedSince(&changes.taggedIn, mesh))
        changes.tagged = numbersOf(mesh->nbVertices,
                                   [=](int64_t i) { return mesh->vertices[i].flags & VN_VERTEX_TAGGED; });
    // A later renewal replaces this shared pointer and not the list itself, so a caller's older
    // list stays unchanged.
    return changes.tagged;
}

vn_Numbers vn_meshMarkedPolygons(VN_Mesh *mesh)
{
    constexpr int MARKS = VN_POLYGON_SELECTED | VN_POLYGON_HIGHLIGHTED;
    vn_MeshChanges &changes = changesOf(mesh);
    if (!marksStayedSince(&changes.markedIn, mesh))
        changes.marked =
            numbersOf(mesh->nbPolygons, [=](int64_t i) { return mesh->polygons[i].flags & MARKS; });
    return changes.marked;
}

// ---- Recording changes

vn_KeepMeshState::vn_KeepMeshState(VN_Mesh *mesh)
    : mesh(mesh), state(vn_meshState(mesh)), stateWithoutPoints(vn_meshStateWithoutPoints(mesh))
{
}

// Sets back both numbers, so that results stored for the earlier state count as valid again. Edits
// made in between must therefore not affect such results.
vn_KeepMeshState::~vn_KeepMeshState()
{
    mesh->state = state;
    mesh->stateWithoutPoints = stateWithoutPoints;
}

vn_OverrideMeshChange::vn_OverrideMeshChange(VN_Mesh *mesh)
    : isUpToDate(vn_meshIsUpToDate(mesh)), mesh(mesh), before(vn_meshState(mesh)),
      withoutPointsBefore(vn_meshStateWithoutPoints(mesh))
{
}

vn_OverrideMeshChange::~vn_OverrideMeshChange()
{
    // Has to be read before vn_meshChanged, since it compares with the state that this call
    // replaces.
    const bool haveNormals = mesh->normalsState != 0 && mesh->normalsState == vn_meshState(mesh);
    vn_meshChanged(mesh);
    // Only points have moved, so lists of marks that depend on this number can still be reused.
    mesh->stateWithoutPoints = withoutPointsBefore;
    if (haveNormals)
        mesh->normalsState = vn_meshState(mesh);

    vn_MeshChanges &changes = changesOf(mesh);
    constexpr size_t MOST_ENTRIES = 64;
    // For 8000 vertices this is 1064. Duplicates are removed before the comparison, so a vertex
    // that was moved repeatedly counts once.
    const size_t most = size_t(mesh->nbVertices) / 8 + 64; // with more changes, a full update is as fast
    makeUnique(change.vertices);
    // If the states differ, the mesh has changed without an entry. The older entries then no
    // longer lead to the present state and would give readers an incomplete list.
    if (changes.state != before || isEverywhere || change.vertices.size() > most)
        changes.entries.clear();
    // Drops the oldest 32 entries at once. Readers that still hold one of those states get false
    // from vn_meshChangedSince and must start afresh.
    if (changes.entries.size() == MOST_ENTRIES)
        changes.entries.erase(changes.entries.begin(), changes.entries.begin() + MOST_ENTRIES / 2);
    if (!isEverywhere && change.vertices.size() <= most)
        changes.entries.push_back({before, std::move(change)});
    // Set even if no entry was added, so that the next change can start a new chain here.
    changes.state = vn_meshState(mesh);
    // Whoever moves points while isUpToDate is set must have updated the normals by now. The check
    // in vn_meshUpdateNormals tests this claim.
    if (isUpToDate)
        changes.upToDate = changes.state;
}

// ---- Reading changes

bool vn_meshChangedSince(VN_Mesh *mesh, uint64_t state, vn_MeshChange *change)
{
    *change = {};
    const vn_MeshChanges *changes = knownChanges(mesh);
    // After a change that wasn't recorded, the entries end at an older state and can't be used.
    if (!changes || changes->state != vn_meshState(mesh))
        return false;
    const std::vector<vn_MeshChanges::Entry> &entries = changes->entries;
    // With entries that start at 5, 8 and 9, state 8 joins the last two, while state 6 gives
    // false. The present state gives false too, as no entry starts there, so callers compare it
    // first.
    auto entry = std::ranges::find(entries, state, &vn_MeshChanges::Entry::before);
    if (entry == entries.end())
        return false;
    *change = entry->change;
    if (++entry == entries.end())
        return true;
    for (; entry != entries.end(); ++entry) {
        const auto &[vertices, positions] = entry->change;
        change->vertices.insert(change->vertices.end(), vertices.begin(), vertices.end());
        // Former positions are only strung together, while the vertices are sorted and made
        // unique. The two lists therefore can't be matched by index.
        change->formerPositions.insert(change->formerPositions.end(), positions.begin(), positions.end());
    }
    makeUnique(change->vertices);
    return true;
}

// ---- Normals that are up to date

bool vn_meshIsUpToDate(VN_Mesh *mesh)
{
    const vn_MeshChanges *changes = knownChanges(mesh);
    // Zero means that no state has been noted yet.
    return changes && changes->upToDate != 0 && changes->upToDate == vn_meshState(mesh);
}

// Doesn't look at the normals themselves: the caller must have just computed or compared them.
// Nothing is noted while some of them are still to be updated.
void vn_meshNoteUpToDate(VN_Mesh *mesh)
{
    // Corners of changed polygons keep their normals until VN_POLYGON_CHANGED is cleared.
    if (!(mesh->flags & (VN_MESH_POSTPONES_NORMALS | VN_MESH_CORNERS_WAIT)) &&
        !vn_meshHasChangedPolygons(mesh))
        changesOf(mesh).upToDate = vn_meshState(mesh);
}

void vn_meshNoteIfUpToDate(VN_Mesh *mesh)
{
    if (!vn_meshIsUpToDate(mesh) && vn_meshIsAsComputed(mesh))
        vn_meshNoteUpToDate(mesh);
}

// Computes everything on a copy and compares exactly, without a tolerance. Normals that were
// updated only in part must thus equal those of a full computation.
static bool isAsComputedAnew(VN_Mesh *mesh)
{
    const vn_MeshPtr copy(VN_meshCopy(mesh));
    VN_meshComputesPolygonNormal(copy.get(), VN_MESH_ALL);
    VN_meshComputeHardEdge(copy.get(), VN_MESH_ALL);
    VN_meshComputesVertexNormal(copy.get(), VN_MESH_ALL);
    // Edges are numbered from 1, unlike polygons and vertices.
    for (int i = 1; i <= mesh->nbEdges; ++i)
        if (vn_meshEdge(mesh, i).flags != vn_meshEdge(copy.get(), i).flags)
            return false;
    const auto isSame = [](const VN_Vector &a, const VN_Vector &b) {
        return a.x == b.x && a.y == b.y && a.z == b.z;
    };
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &a = mesh->polygons[i], &b = copy->polygons[i];
        if (!isSame(a.normal, b.normal) ||
            !std::equal(a.nodes, a.nodes + a.nbNodes, b.nodes,
                        [&](const VN_Node &x, const VN_Node &y) { return isSame(x.normal, y.normal); }))
            return false;
    }
    return true;
}

void vn_meshUpdateNormals(VN_Mesh *mesh)
{
    if (vn_meshIsUpToDate(mesh)) {
        VN_CHECK(isAsComputedAnew(mesh));
        return;
    }
    // isAsComputedAnew repeats these three steps in the same order. Change both together, or its
    // comparison loses its meaning.
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    vn_meshNoteUpToDate(mesh);
}

// ---- Bounding boxes

static VN_Bound boundOf(const VN_Mesh *mesh)
{
    VN_Bound bound = vn_emptyBound;
    for (int i = 0; i < mesh->nbVertices; ++i)
        vn_include(&bound, mesh->vertices[i].position);
    return bound;
}

static bool areEqual(const VN_Bound &a, const VN_Bound &b)
{
    // Compares bits, so 0 and -0 differ. Both boxes come from boundOf, which visits the vertices
    // in the same order each time.
    return memcmp(&a, &b, sizeof a) == 0;
}

VN_Bound vn_meshBound(VN_Mesh *mesh)
{
    vn_MeshChanges &changes = changesOf(mesh);
    const uint64_t state = vn_meshState(mesh);
    if (std::exchange(changes.boundState, state) != state)
        changes.bound = boundOf(mesh);
    // Fails if points were moved while the mesh kept its state, for example within a
    // vn_KeepMeshState.
    VN_CHECK(areEqual(changes.bound, boundOf(mesh)));
    return changes.bound;
}

// ---- Bounding boxes of the display lines

static constexpr int64_t CELLS = gl::REACH_SIZE / gl::CELL_SIZE; // number of cells in a part

// Visits the cells of one part, with the place of each cell's first display index. The last part
// may have fewer cells: if CELLS were 4, part 2 of 10 cells would have only cells 8 and 9.
template <class Visit>
static void eachCellOf(std::vector<gl::Reach> &cells, int64_t index, const Visit &visit)
{
    for (int64_t i = index * CELLS; i < std::min((index + 1) * CELLS, int64_t(cells.size())); ++i)
        visit(cells[size_t(i)], i * int64_t(gl::CELL_SIZE));
}

static void findLineReaches(const VN_Mesh *mesh, vn_MeshChanges *changes)
{
    // Rounds up, so that a remainder gets a box of its own: 600 indices in groups of 256 need 3.
    const auto nbOf = [mesh](size_t size) { return (size_t(mesh->nbDisplayIndices) + size - 1) / size; };
    changes->lines.assign(nbOf(gl::REACH_SIZE), gl::EMPTY_REACH);
    changes->lineCells.assign(nbOf(gl::CELL_SIZE), gl::EMPTY_REACH);
    VN_parallelFor(int64_t(changes->lines.size()), /*batchSize=*/1, [&](int64_t index, int64_t) {
        gl::Reach &reach = changes->lines[size_t(index)];
        eachCellOf(changes->lineCells, index, [&](gl::Reach &cell, int64_t first) {
            const int64_t last = std::min<int64_t>(first + int64_t(gl::CELL_SIZE), mesh->nbDisplayIndices);
            // Starts one index early, because a line may run from the last point of the previous
            // cell to the first of this one. Negative entries name no vertex and are skipped.
            for (int64_t i = std::max<int64_t>(first - 1, 0); i < last; ++i)
                if (const int32_t number = mesh->displayIndices[i]; number >= 0)
                    gl::addPoint(&cell, &mesh->vertices[number].position.x, uint32_t(number));
            gl::extendTo(&reach, cell.min);
            gl::extendTo(&reach, cell.max);
            reach.first = std::min(reach.first, cell.first);
            reach.end = std::max(reach.end, cell.end);
        });
    });
}

// Extends the boxes by the moved points. A cell knows only the range of its vertex numbers, so it may also be extended
// by a point that isn't in it.
static void extendLineReaches(const VN_Mesh *mesh, const std::vector<int32_t> &moved, vn_MeshChanges *changes)
{
    VN_parallelFor(int64_t(changes->lines.size()), /*batchSize=*/8, [&](int64_t index, int64_t last) {
        for (; index < last; ++index)
            eachCellOf(changes->lineCells, index, [&](gl::Reach &cell, int64_t) {
                // Needs `moved` in ascending order, as vn_meshChangedSince returns it. For a cell
                // with first 30 and end 80, the moved vertices 3, 40 and 90 give just 40.
                auto vertex = std::ranges::lower_bound(moved, int32_t(cell.first));
                for (; vertex != moved.end() && uint32_t(*vertex) < cell.end; ++vertex) {
                    const float *position = &mesh->vertices[*vertex].position.x;
                    // Boxes only grow here. They still enclose the lines but may become larger
                    // than necessary until findLineReaches makes them anew.
                    gl::extendTo(&cell, position);
                    gl::extendTo(&changes->lines[size_t(index)], position);
                }
            });
    });
}

void vn_meshForgetLineReaches(const VN_Mesh *mesh)
{
    // Empty `lines` make vn_meshLineReaches start afresh even if the state is the same. This
    // matters if the display indices change without a new state.
    if (vn_MeshChanges *changes = knownChanges(mesh))
        changes->lines.clear();
}

std::span<const gl::Reach> vn_meshLineReaches(VN_Mesh *mesh)
{
    constexpr size_t LARGE = 8 * gl::REACH_SIZE;
    // The maximum keeps a negative count from turning into a huge unsigned number.
    if (size_t(std::max(mesh->nbDisplayIndices, 0)) < LARGE)
        return {};

    vn_MeshChanges &changes = changesOf(mesh);
    const uint64_t state = vn_meshState(mesh);
    if (changes.linesState == state && !changes.lines.empty())
        return changes.lines;
    // The boxes can be extended only if each change since linesState is recorded; otherwise they
    // are made anew. linesState must keep its old value until this has been asked.
    if (vn_MeshChange change;
        !changes.lines.empty() && vn_meshChangedSince(mesh, changes.linesState, &change)) {
        extendLineReaches(mesh, change.vertices, &changes);
    } else {
        findLineReaches(mesh, &changes);
    }
    changes.linesState = state;
    return changes.lines;
}

std::span<const gl::Reach> vn_meshLineCells(VN_Mesh *mesh)
{
    // The call comes first because it also brings the cells up to date. The span points into the
    // record, so it ends with the next rebuild or when the record is forgotten.
    return vn_meshLineReaches(mesh).empty() ? std::span<const gl::Reach>() : changesOf(mesh).lineCells;
}
