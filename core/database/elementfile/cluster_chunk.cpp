/*
 * Reads and writes clusters, which are lists of point or polygon numbers, and removes numbers that
 * the geometry doesn't have. Named clusters are stored as records with field codes, while those
 * for points and polygons with user data have a fixed layout after a length. Both kinds share
 * readIndexes and writeIndexes, which take the number of indexes per point as a parameter. Reading
 * doesn't compare the numbers with the geometry; vn_clustersDropStrays does that, so it must run
 * once the model's geometry is there.
 */
#include <stdlib.h>

#include <algorithm>
#include <array>

#include "core/database/elementfile/chunks.h"
#include "core/deform/cluster.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/model/control_points.h"
#include "core/model/model.h"

// A point of a face has two indexes, contour and point.
static int indexesPerPoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_FACE ? 2 : 1;
}

// Reads only as many points as the file contains.
static void readIndexes(RecordReader &in, kluster *cluster, int perPoint)
{
    // nbPoints must hold the announced count on entry and is lowered to what was really read. The
    // division drops an incomplete pair: if a face cluster announces 5 points, 10 indexes are
    // expected, and if only 7 arrive, 3 points remain. The old array is freed first, so a repeated
    // field doesn't leak it.
    int64_t nbRead;
    free(cluster->indexes);
    cluster->indexes = in.block<int32_t>(int64_t(cluster->nbPoints) * perPoint, &nbRead);
    cluster->nbPoints = int32_t(nbRead / perPoint);
}

void vn_klusterBinaryRead(RecordReader &in, __VN_Model *model, int makesElement)
{
    // Field 1 creates the cluster that later fields fill. It stays null if there was no name field
    // or the cluster couldn't be added, and the other fields are then read without being stored.
    kluster *cluster = nullptr;
    int32_t count = 0;

    eachField(in, RECORD_CLUSTER, [&](int code) {
        switch (code) {
        case 1: {
            char *name = nullptr;
            storedText(in, name);
            cluster = VN_klusterAddToList(model, name, makesElement);
            // The name is freed here only if no cluster was made; otherwise the cluster keeps it.
            if (!cluster)
                free(name);
            return true;
        }
        case 2:
            // The count waits in a local variable because field 3 needs it even without a cluster,
            // to know how much to skip. A negative count becomes 0.
            count = std::max(in.next<int32_t>(), 0);
            return true;
        case 3:
            if (cluster) {
                cluster->nbPoints = count;
                readIndexes(in, cluster, indexesPerPoint(model));
            } else {
                // Each index takes 4 bytes, so 3 points of a face skip 3 * 2 * 4 = 24 bytes.
                in.skip(uint64_t(count) * indexesPerPoint(model) * 4);
            }
            return true;
        case 4: {
            const int32_t state = in.next<int32_t>();
            // If the file ended within the value, the cluster keeps the state it was created with.
            if (cluster && !in.ended)
                cluster->state = state;
            return true;
        }
        }
        return false;
    });
}

static void writeIndexes(RecordWriter &out, const kluster *cluster, int perPoint)
{
    out.write(cluster->indexes, size_t(cluster->nbPoints) * perPoint);
}

void vn_modelClustersBinaryWrite(RecordWriter &out, __VN_Model *model)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        eachField(out, RECORD_CLUSTER, [&](int code) {
            switch (code) {
            case 1:
                storedText(out, cluster->name);
                break;
            case 2:
                out.write<int32_t>(cluster->nbPoints);
                break;
            case 3:
                writeIndexes(out, cluster, indexesPerPoint(model));
                break;
            case 4:
                out.write<int32_t>(cluster->state);
                break;
            }
        });
}

int VN_clusterCount(__VN_Model *model)
{
    int count = 0;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        ++count;
    return count;
}

// --- points and polygons with user data

kluster *vn_subelementsBinaryRead(RecordReader &in, int indexesPerPoint)
{
    // The length only tells whether a cluster follows; the amount to read comes from the number of
    // points.
    if (in.next<int32_t>() <= 0) // length of the data
        return nullptr;

    kluster *cluster = VN_klusterAllocate();
    if (!cluster)
        return nullptr;

    storedText(in, cluster->name);
    cluster->nbPoints = std::max(in.next<int32_t>(), 0);
    readIndexes(in, cluster, indexesPerPoint);
    stored<int32_t>(in, cluster->state);
    return cluster;
}

// The length before the data must match what is written after it: 3 points of a face give 9 + 4 *
// 3 * 2 = 33. For a null cluster the length is 0, which the reader takes as no cluster.
void vn_subelementsBinaryWrite(RecordWriter &out, kluster *cluster, int indexesPerPoint)
{
    if (!cluster) {
        out.write<int32_t>(0);
        return;
    }
    // An empty name, the number of points and the state take 9 bytes.
    stored<int32_t>(out, 9 + 4 * int64_t(cluster->nbPoints) * indexesPerPoint);
    storedText(out, nullptr);
    out.write<int32_t>(cluster->nbPoints);
    writeIndexes(out, cluster, indexesPerPoint);
    out.write<int32_t>(cluster->state);
}

// --- points and polygons that don't exist, as in damaged files

static bool hasPoint(const __VN_Model *model, const int32_t *index)
{
    // Faces number their contours from -1 if they have an outer one, but runs of points count from
    // 0. Contour -1 thus becomes run 0 and contour 0 becomes run 1; without an outer contour the
    // numbers stay as they are.
    int runIndex = 0, point = index[0];
    if (model->type == VN_MODELTYPE_FACE) {
        const bool hasOuterContour =
            model->definition && static_cast<const VN_Face *>(model->definition)->isSpline;
        // Adding 1 to this value below would overflow.
        if (hasOuterContour && index[0] == INT32_MAX)
            return false;
        runIndex = index[0] + (hasOuterContour ? 1 : 0); // the outer contour is -1
        point = index[1];
    }

    vn_PointRun points;
    return vn_pointRun(model->definition, model->type, runIndex, &points) && point >= 0 &&
           point < points.count;
}

static bool hasPolygon(const __VN_Model *model, const int32_t *index)
{
    // Only meshes have polygons to check against, so for other types every number is kept.
    return model->type != VN_MODELTYPE_MESH ||
           (*index >= 0 && *index < static_cast<const VN_Mesh *>(model->definition)->nbPolygons);
}

// Points with user data have a list of entries each, which must be removed with the point.
static void removeMissing(bool (*exists)(const __VN_Model *, const int32_t *), const __VN_Model *model,
                          int perPoint, kluster *cluster, __VN_UserNode **chains)
{
    // Moves the remaining points to the front in their old order. If the second of the points 5,
    // 900, 7 is missing, the list becomes 5, 7 and nbPoints 2. The array isn't made smaller.
    int kept = 0;
    for (int i = 0; cluster && i < cluster->nbPoints; ++i) {
        const int32_t *index = cluster->indexes + size_t(i) * perPoint;
        if (!exists(model, index)) {
            if (chains)
                VN_userDataDispose(&chains[i]);
            continue;
        }
        std::copy_n(index, perPoint, cluster->indexes + size_t(kept) * perPoint);
        // chains[i] belongs to point i, so it must move along with it. The swap leaves the slots
        // of removed points at the end.
        if (chains)
            std::swap(chains[kept], chains[i]);
        ++kept;
    }
    if (cluster)
        cluster->nbPoints = kept;
}

// Clusters use binary search, so their points must be sorted.
template <class Point>
static void sortUnique(kluster *cluster, Point *points)
{
    // std::unique only finds duplicates that are neighbours, so sorting comes first: 4, 2, 4
    // becomes 2, 4. Pairs are ordered by contour, then by point.
    std::sort(points, points + cluster->nbPoints);
    cluster->nbPoints = int32_t(std::unique(points, points + cluster->nbPoints) - points);
}

void vn_clustersDropStrays(__VN_Model *model)
{
    const int perPoint = indexesPerPoint(model);
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        removeMissing(hasPoint, model, perPoint, cluster, nullptr);
        if (perPoint == 2)
            sortUnique(cluster, reinterpret_cast<std::array<int32_t, 2> *>(cluster->indexes));
        else
            sortUnique(cluster, cluster->indexes);
    }
    // These two lists aren't sorted, because their order must match that of the user data chains.
    // Polygons have one index each, even where points have two.
    removeMissing(hasPoint, model, perPoint, model->vrtUserKl, model->vrtUserData);
    removeMissing(hasPolygon, model, /*perPoint=*/1, model->polUserKl, model->polUserData);
}
