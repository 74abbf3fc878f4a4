/*
 * Creates, removes and edits clusters, which are groups of a model's points, together with the
 * keys that hold positions for those points and the handles of the curves that belong to them.
 * Calls check their pointers, then reach the model and the cluster's record through
 * qln_withModel() or qln_withCluster(); withKey() and withAnimation() add a further condition on
 * top. Callers number points as the model does while records have a numbering of their own, so
 * pointsForRecord() converts on the way in and modelPoint() on the way out. A key's entries lie in
 * the order of the record's points, and placesInOrder() leads from the callers' order to that one.
 */
#include "sceneapi/cluster.h"

#include <stdlib.h>

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "core/database/sceneelem.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/key_series.h"
#include "core/deform/shape.h"
#include "core/system/alloc.h"
#include "sceneapi/cluster_record.h"
#include "sceneapi/key_weights.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/vertices.h"

// The text is appended as it is, so it brings its own leading space. An empty text leaves just the
// function's name as the message.
static int complain(int code, const char *function, const char *text)
{
    return VN_error(code, (std::string(function) + text).c_str());
}

// Returns VN_ERR_BAD_ARGUMENT and a message for the first of these pointers that is null, else 0. Functions without a
// further argument pass the scene again
static int refuseNull(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                      const QLN_Elem *cluster, const void *argument, const char *name)
{
    return qln_refuseNull(function,
                          {{scene, "scn:"}, {element, "mdl:"}, {cluster, "cls:"}, {argument, name}});
}

// Has no status: a null cluster, or one without an index, gives a handle of -1 throughout. That
// lets QLN_modelGetCurrentCluster() answer that there is none, while QLN_modelAddCluster() tests
// elemid and treats it as an error.
static void setClusterHandle(const QLN_Scene *scene, kluster *cluster, QLN_Elem *handle)
{
    const int index = cluster ? vn_indexOf(vn_elementOf(cluster)) : -1;
    const bool known = index >= 0;
    // Dictionary and chapter turn to -1 together with the index, so a handle is never half filled.
    QLN_elemInit(handle, known ? scene->dictIndex : -1, known ? scene->chapIds.id[VN_CHAP_CLUSTERS] : -1,
                 index, /*groupid=*/-1);
}

// ---- Points of clusters

static int checkPoints(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *points)
{
    // Accepts between one and all of the model's points, in strictly ascending order. With 8
    // vertices, 1 4 7 passes, while 1 4 4 is a duplicate, 4 1 is out of order and 8 is out of
    // range.
    int nbVertices = 0;
    if (const int status = QLN_modelGetNbVertices(scene, element, &nbVertices))
        return status;
    // Distinct points cannot outnumber the vertices, so a larger count is refused before the array
    // is read.
    if (count < 1 || count > nbVertices)
        return VN_error(VN_ERR_BAD_ARGUMENT, "modelVerifyClusterIndices: nbvert:");

    for (int i = 0; i < count; ++i) {
        // The range is tested before the order, so a point that fails both is reported as out of
        // range.
        if (points[i] < 0 || points[i] >= nbVertices)
            return VN_error(QLN_ERR_POINT_ORDER,
                            "modelVerifyClusterIndices: Cluster vertex index out of range");
        // Comparing neighbours is enough: if each point is above the one before it, no two in the
        // whole list are equal. The equal case is left to the next test, which has its own
        // message.
        if (i > 0 && points[i] < points[i - 1])
            return VN_error(QLN_ERR_POINT_ORDER,
                            "modelVerifyClusterIndices: Cluster vertex indices must be in ascending order");
        if (i > 0 && points[i] == points[i - 1])
            return VN_error(QLN_ERR_POINT_ORDER, "modelVerifyClusterIndices: Duplicate cluster vertex index");
    }
    return 0;
}

// The points as cluster records hold them: in ascending order, and with their contour for a face. The caller frees the
// array; null without memory
static int32_t *pointsForRecord(const __VN_Model *model, int count, const int *points)
{
    const bool isFace = model->type == VN_MODELTYPE_FACE;
    // A face stores two numbers for each point, its contour and its index, so 3 points need 6
    // integers there and 3 elsewhere.
    auto *indexes = static_cast<int32_t *>(VN_malloc(size_t(count) * (isFace ? 2 : 1) * sizeof(int32_t)));
    // Serves two cases: without memory the null is passed on, and a model that is no face is
    // finished here.
    if (!indexes || !isFace) {
        if (indexes) {
            std::transform(points, points + count, indexes, [=](int point) {
                return qln_pointInRecord(model->definition, model->type, point);
            });
            // The caller's points are ascending, but converting them to the record's numbering can
            // change their order, so they are sorted again afterwards.
            std::sort(indexes, indexes + count);
        }
        return indexes;
    }

    // Faces keep the caller's order. Point i fills places 2 * i and 2 * i + 1, so sorting the
    // single numbers here would tear the pairs apart.
    for (int i = 0; i < count; ++i) {
        vn_PointRun run;
        int index = points[i];
        // index goes in by address as the model's number for the point. What is stored below is
        // its value after the call, so the call must come first.
        const int number = vn_findPointRun(model->definition, model->type, &index, &run);
        indexes[2 * i] = vn_clusterContour(model->type, run, number);
        indexes[2 * i + 1] = index;
    }
    return indexes;
}

// Replaces the points of a cluster, which owns its array. The caller must have checked the points,
// since nothing is checked here.
static int setPoints(const __VN_Model *model, kluster *cluster, int count, const int *points,
                     const char *function)
{
    // The new array is made before the old one is freed, so a lack of memory leaves the cluster
    // with the points it had.
    int32_t *indexes = pointsForRecord(model, count, points);
    if (!indexes)
        return complain(VN_ERR_MEMORY, function, "");
    free(cluster->indexes);
    cluster->indexes = indexes;
    // Counts points, not integers: for a face the array is twice as long as this number.
    cluster->nbPoints = count;
    return 0;
}

// The number that a cluster's point has in its model
static int modelPoint(const __VN_Model *model, const kluster *cluster, int i)
{
    // Undoes pointsForRecord() in two steps, first from the place i to the record's number and
    // then to the model's.
    const int index = vn_clusterPointNumber(cluster, model->type, model->definition, i);
    return qln_pointFromRecord(model->definition, model->type, index);
}

// For each point of a cluster, in the order in which callers count them, its place in the cluster's arrays and in its
// keys
static std::vector<int> placesInOrder(const __VN_Model *model, const kluster *cluster)
{
    // A negative count would turn into a huge size, so it is raised to 0 and gives an empty list.
    std::vector<int> indexes(size_t(std::max(cluster->nbPoints, 0)));
    std::iota(indexes.begin(), indexes.end(), 0);
    // In a patch the record's order differs from the callers', so the places are sorted by the
    // model's numbers. If places 0, 1 and 2 hold the points 5, 2 and 9, the result is 1, 0, 2. For
    // other types the places stay as they are.
    if (model->type == VN_MODELTYPE_PATCH)
        std::sort(indexes.begin(), indexes.end(), [=](int a, int b) {
            return modelPoint(model, cluster, a) < modelPoint(model, cluster, b);
        });
    return indexes;
}

// ---- Creating, removing and choosing clusters

int QLN_modelAddCluster(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *points,
                        QLN_Elem *cluster)
{
    // This cannot use the shared refuseNull(), whose cluster is an input; the points and the
    // output handle need names of their own here.
    if (const int status =
            qln_refuseNull("QLN_modelAddCluster():",
                           {{scene, "scn:"}, {element, "mdl:"}, {points, "vertindices:"}, {cluster, "cls:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        // Checked before anything is made, so bad points leave the model as it was.
        if (const int status = checkPoints(scene, element, count, points))
            return status;

        // The name belongs to this function until VN_klusterAddToList() has made a record with it.
        // Only if that fails is it freed here.
        char *name = vn_klusterNewName(model);
        kluster *record = VN_klusterAddToList(model, name, /*makesElement=*/1);
        if (!record) {
            free(name);
            return VN_error(VN_ERR_MEMORY, "QLN_modelAddCluster()");
        }
        // The record is already in the model's list at this point. On failure it is therefore
        // flagged and disposed of in the same way as in QLN_modelRemoveCluster(), so no cluster
        // without points stays behind.
        if (const int status = setPoints(model, record, count, points, "QLN_modelAddCluster():")) {
            record->state = VN_CLUSTERSTATE_DELETE;
            VN_klusterDisposeFlagged(model);
            return status;
        }

        // The new cluster becomes the current one.
        VN_klusterActivate(model, record, /*tag=*/0, /*saveHistory=*/0);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        setClusterHandle(scene, record, cluster);
        return cluster->elemid >= 0 ? 0 : VN_error(VN_ERR_INTERNAL, "build/cluster", __LINE__);
    });
}

// The handle is not const because it is cleared on success. Callers can then see from it that the
// cluster is gone.
int QLN_modelRemoveCluster(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *cluster)
{
    if (const int status = refuseNull("QLN_modelRemoveCluster():", scene, element, cluster, scene, ""))
        return status;

    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        // Removal takes two steps: the state marks the record, and the next call disposes of what
        // is marked. The record must not be used after that.
        record->state = VN_CLUSTERSTATE_DELETE;
        VN_klusterDisposeFlagged(model);
        // Comes after the disposal, so that the removed cluster is already off the model when this
        // looks for what is still needed.
        vn_dropUnusedRestGeometry(model);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        QLN_elemInit(cluster, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
        return 0;
    });
}

// Having no current cluster is not an error: the status is 0 and the handle holds -1.
int QLN_modelGetCurrentCluster(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *cluster)
{
    if (const int status = refuseNull("QLN_modelGetCurrentCluster():", scene, element, cluster, scene, ""))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        setClusterHandle(scene, VN_klusterGetActive(model), cluster);
        return 0;
    });
}

int QLN_modelSetCurrentCluster(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster)
{
    if (const int status = refuseNull("QLN_modelSetCurrentCluster():", scene, element, cluster, scene, ""))
        return status;

    // Only the choice changes here, so the geometry is not marked as changed, unlike after adding
    // or removing a cluster.
    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        VN_klusterActivate(model, record, /*tag=*/0, /*saveHistory=*/0);
        return 0;
    });
}

int QLN_modelGetNbClusterVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                  int *count)
{
    if (const int status =
            refuseNull("QLN_modelGetNbClusterVertices():", scene, element, cluster, count, "nbvert:"))
        return status;

    // A face's point counts once, though its record holds two integers for it. This is the count
    // that QLN_modelGetClusterVertexIndices() expects.
    return qln_withCluster(scene, element, cluster, [&](const __VN_Model *, const kluster *record) {
        *count = record->nbPoints;
        return 0;
    });
}

int QLN_modelGetClusterVertexIndices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, int *points)
{
    const char *function = "QLN_modelGetClusterVertexIndices():";
    if (const int status = refuseNull(function, scene, element, cluster, points, "vertindices:"))
        return status;

    return qln_withCluster(scene, element, cluster, [&](const __VN_Model *model, const kluster *record) {
        // Yields the points in the order in which checkPoints() wants them, so what is read here
        // can be passed to QLN_modelSetClusterVertexIndices().
        const std::vector<int> indexes = placesInOrder(model, record);
        // Bounded by both counts, so neither the caller's array nor the record is overrun.
        for (int i = 0; i < std::min(count, record->nbPoints); ++i)
            points[i] = modelPoint(model, record, indexes[size_t(i)]);
        // A wrong count is reported after the copy, not instead of it. For a cluster of 4 points,
        // a count of 6 fills 4 places and a count of 2 fills 2, and both return QLN_ERR_COUNT.
        return count == record->nbPoints
                   ? 0
                   : complain(QLN_ERR_COUNT, function, " Incorrect number of vertices requested");
    });
}

int QLN_modelSetClusterVertexIndices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, const int *points)
{
    const char *function = "QLN_modelSetClusterVertexIndices():";
    if (const int status = refuseNull(function, scene, element, cluster, points, "vertindices:"))
        return status;

    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        if (const int status = checkPoints(scene, element, count, points))
            return status;
        // Keys hold an entry for each point, by its place in the record. Other points would leave
        // those entries attached to the wrong ones, so an animated cluster keeps its points.
        if (record->anim)
            return complain(VN_ERR_ERROR, function,
                            " Can't set cluster vertex indices if the cluster has animation");
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        return setPoints(model, record, count, points, function);
    });
}

// ---- Keys

static bool isNurbs(VN_ModelType type)
{
    // These are the types whose entries hold coordinates multiplied by the weight. writeEntry()
    // and readEntry() must agree on them.
    return type == VN_MODELTYPE_NURBS_CURVE || type == VN_MODELTYPE_NURBS_SURFACE;
}

// A key's entry holds a NURBS point multiplied by its weight, and a point of a curve as three points.
static void writeEntry(float *entry, VN_ModelType type, const QLN_DVector &vertex)
{
    // The floor keeps the weight above zero, since a weight of 0 would wipe out the coordinates
    // and they could not be divided back. An x of 3 with weight 2 is stored as 6, and the 2 goes
    // into the fourth float.
    const double weight = isNurbs(type) ? std::max(vertex.w, 0.00001) : 1;
    const double point[] = {vertex.x * weight, vertex.y * weight, vertex.z * weight};
    const int floats = vn_clusterKeyFloats(type);
    // The remainder repeats x, y, z for as many floats as the type has, so 9 floats get the point
    // three times. With 4 floats the last one briefly holds x and is replaced below.
    for (int i = 0; i < floats; ++i)
        entry[i] = float(point[i % 3]);
    // NURBS store the weight that was actually used, after the floor. Other types with four floats
    // store w unchanged.
    if (floats == 4)
        entry[3] = float(isNurbs(type) ? weight : vertex.w);
}

static QLN_DVector readEntry(const float *entry, VN_ModelType type)
{
    const int floats = vn_clusterKeyFloats(type);
    // Of the three points in an entry of 9 floats, the middle one starts at 3 and is the one
    // callers get. After writeEntry() all three are equal, so what was written is read back.
    const float *point = floats == 9 ? entry + 3 : entry;
    // A stored weight of 0 counts as 1, which avoids a division by zero. A stored 6 with weight 2
    // gives 3 again.
    const double weight = isNurbs(type) && entry[3] != 0 ? entry[3] : 1;
    // Types that do not have four floats report 1 for w.
    return {point[0] / weight, point[1] / weight, point[2] / weight, floats == 4 ? entry[3] : 1.0};
}

// Calls work(entry, number) for the first `count` points.
template <class Work>
static void eachEntry(const __VN_Model *model, const kluster *cluster, const VN_ClusterKey *key, int count,
                      Work work)
{
    // Counts the entries handed out, not the places looked at. A place that the key has no entry
    // for is skipped without using up a number, so the caller's array is used without gaps.
    int number = 0;
    // Goes through the points in the callers' order and jumps to each one's entry. With the places
    // 1, 0, 2, the caller's vertex 0 belongs to entry 1.
    for (const int index : placesInOrder(model, cluster))
        if (index < key->nbEntries && number < count)
            work(key->entries + size_t(index) * vn_clusterKeyFloats(model->type), number++);
}

static void writeKey(const __VN_Model *model, const kluster *cluster, const VN_ClusterKey *key, int count,
                     const QLN_DVector *vertices)
{
    // Reads at most count vertices. If there are fewer than the key has entries, the remaining
    // entries keep their values.
    eachEntry(model, cluster, key, count,
              [=](float *entry, int i) { writeEntry(entry, model->type, vertices[i]); });
}

// Calls work(model, cluster, key) for the number of a key.
template <class Work>
static int withKey(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                   const QLN_Elem *cluster, int number, Work work)
{
    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        // A cluster without animation has its own message, and is sorted out before a key is
        // looked up in it.
        if (!record->anim)
            return complain(VN_ERR_ERROR, function, " Cluster does not have animation");
        // A number without a key gives null, which is reported as a bad argument, so work() always
        // receives a key.
        VN_ClusterKey *key = vn_clusterKey(record, number);
        return key ? work(model, record, key) : complain(VN_ERR_BAD_ARGUMENT, function, " keyid: ");
    });
}

int QLN_modelGetNbClusterKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int *count)
{
    if (const int status =
            refuseNull("QLN_modelGetNbClusterKeys():", scene, element, cluster, count, "nbkeys:"))
        return status;

    // A cluster without animation simply has 0 keys. This makes the call usable as a test before
    // those that go through withKey(), which refuse such a cluster.
    return qln_withCluster(scene, element, cluster, [&](const __VN_Model *, const kluster *record) {
        *count = record->anim ? record->anim->nbKeys : 0;
        return 0;
    });
}

int QLN_modelAddClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                           float time, int count, const QLN_DVector *vertices, int *key)
{
    const char *function = "QLN_modelAddClusterKey():";
    if (const int status = qln_refuseNull(
            "QLN_modelAddClusterKey():",
            {{scene, "scn:"}, {element, "mdl:"}, {cluster, "cls:"}, {vertices, "verts:"}, {key, "keyid:"}}))
        return status;
    // The time can be checked at once, while the vertices must wait until the model's type is
    // known.
    if (const int status = qln_refuseInfinite(function, 1, &time))
        return status;

    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        // How the vertices are checked depends on the model's type. It still happens before the
        // key is inserted, so bad numbers leave no key behind.
        if (const int status = qln_refuseInfinite(function, count, vertices, model->type))
            return status;
        // With no floats for a point, a model of this type has nothing to store in a key.
        if (vn_clusterKeyFloats(model->type) == 0)
            return VN_error(VN_ERR_MODEL_TYPE, "QLN_modelAddClusterKey():", model->type);
        const int newKey = vn_clusterInsertKey(model, record, time);
        // -2 must be tested first, as the general test for negative numbers below would report it
        // as a lack of memory.
        if (newKey == -2)
            return complain(VN_ERR_ERROR, function,
                            " Key already exists at given time.  Must first remove existing key");
        if (newKey < 0)
            return complain(VN_ERR_MEMORY, function, "");

        *key = newKey;
        // Inserting gives only a number, so the key is looked up by it before its entries are
        // written.
        writeKey(model, record, vn_clusterKey(record, newKey), count, vertices);
        // A wrong count does not undo the key. For a cluster of 4 points, 3 vertices write 3
        // entries, the key stays, its number is in *key and the status is QLN_ERR_COUNT.
        return count == record->nbPoints
                   ? 0
                   : complain(QLN_ERR_COUNT, function, " Incorrect number of vertices given");
    });
}

int QLN_modelRemoveClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int key)
{
    const char *function = "QLN_modelRemoveClusterKey():";
    if (const int status = refuseNull(function, scene, element, cluster, scene, ""))
        return status;

    // withKey() serves only to prove that the key exists. The lambda ignores the key itself,
    // because vn_clusterRemoveKey() takes its number.
    return withKey(function, scene, element, cluster, key,
                   [=](__VN_Model *model, kluster *record, VN_ClusterKey *) {
                       // This result is true for success, the reverse of a status, and is
                       // translated here.
                       return vn_clusterRemoveKey(model, record, key)
                                  ? 0
                                  : VN_error(VN_ERR_INTERNAL, "build/cluster", __LINE__);
                   });
}

int QLN_modelGetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, QLN_DVector *vertices)
{
    const char *function = "QLN_modelGetClusterKeyVertices():";
    if (const int status = refuseNull(function, scene, element, cluster, vertices, "verts:"))
        return status;

    return withKey(function, scene, element, cluster, key,
                   [=](const __VN_Model *model, const kluster *record, const VN_ClusterKey *clusterKey) {
                       // Entries become vertices again through readEntry(), with the weight
                       // divided out, and arrive in the same order as the points from
                       // QLN_modelGetClusterVertexIndices().
                       eachEntry(model, record, clusterKey, count, [=](const float *entry, int i) {
                           vertices[i] = readEntry(entry, model->type);
                       });
                       // Compared with the key's own number of entries, after the vertices have
                       // been filled in as far as both counts reach.
                       return count == clusterKey->nbEntries
                                  ? 0
                                  : complain(QLN_ERR_COUNT, function, " Incorrect number of vertices given");
                   });
}

int QLN_modelSetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, const QLN_DVector *vertices)
{
    const char *function = "QLN_modelSetClusterKeyVertices():";
    if (const int status = refuseNull(function, scene, element, cluster, vertices, "verts:"))
        return status;

    return withKey(function, scene, element, cluster, key,
                   [=](__VN_Model *model, const kluster *record, const VN_ClusterKey *clusterKey) {
                       // Refuses the whole call before the first entry is written, so a number
                       // that is not finite never leaves a key half changed.
                       if (const int status = qln_refuseInfinite(function, count, vertices, model->type))
                           return status;
                       writeKey(model, record, clusterKey, count, vertices);
                       // Marks the model before the counts are compared, because entries have been
                       // written even when the count turns out wrong.
                       vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
                       return count == clusterKey->nbEntries
                                  ? 0
                                  : complain(QLN_ERR_COUNT, function, " Incorrect number of vertices given");
                   });
}

// ---- How the keys are blended

// Calls work(model, cluster) for a cluster that has keys.
template <class Work>
static int withAnimation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster, Work work)
{
    return qln_withCluster(scene, element, cluster, [&](__VN_Model *model, kluster *record) {
        // The interpolation is kept with the cluster and the mode with the model. One test covers
        // both, so the functions below can read either without asking again.
        if (!record->anim || !model->clusterAnim)
            return VN_error(QLN_ERR_NO_CLUSTER_KEYS,
                            "No animation mode nor interpolation if model has no cluster animation.");
        // work() returns nothing: once the animation exists, these reads and writes cannot fail.
        work(model, record);
        return 0;
    });
}

int QLN_modelGetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int *interpolation)
{
    if (const int status = refuseNull("QLN_modelGetClusterInterpolation():", scene, element, cluster,
                                      interpolation, "interp:"))
        return status;
    // The interpolation belongs to this one cluster, unlike the mode further down.
    return withAnimation(scene, element, cluster, [=](const __VN_Model *, const kluster *record) {
        *interpolation = record->anim->kind;
    });
}

int QLN_modelSetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int interpolation)
{
    if (const int status =
            refuseNull("QLN_modelSetClusterInterpolation():", scene, element, cluster, scene, ""))
        return status;
    return withAnimation(scene, element, cluster, [=](__VN_Model *model, const kluster *record) {
        // The record is const, but that covers only the pointer to the animation and not what it
        // points to, so the kind can be written.
        record->anim->kind = int16_t(interpolation);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    });
}

int QLN_modelGetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int *mode)
{
    if (const int status =
            refuseNull("QLN_modelGetClusterAnimMode():", scene, element, cluster, mode, "animMode:"))
        return status;
    // The cluster only proves that there is animation. The value comes from the model, so its
    // animated clusters all report the same mode.
    return withAnimation(scene, element, cluster,
                         [=](const __VN_Model *model, const kluster *) { *mode = model->clusterAnim->mode; });
}

int QLN_modelSetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int mode)
{
    if (const int status = refuseNull("QLN_modelSetClusterAnimMode():", scene, element, cluster, scene, ""))
        return status;
    return withAnimation(scene, element, cluster, [=](__VN_Model *model, const kluster *) {
        // Set through one cluster, the mode changes for the whole model.
        model->clusterAnim->mode = int16_t(mode);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    });
}

// ---- Curves

int QLN_modelFcurveGetCluster(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              QLN_Elem *fcurve)
{
    const char *function = "QLN_modelFcurveGetCluster():";
    if (const int status = refuseNull(function, scene, element, cluster, fcurve, "clustr:"))
        return status;

    // Goes from the cluster to its series of keys and from there to the curve.
    return qln_withCluster(scene, element, cluster, [&](const __VN_Model *, kluster *record) {
        ::fcurve *curve = vn_seriesCurve(vn_clusterSeries(record));
        // Called before the curve is tested, so it receives a null curve too; the next line turns
        // that into the error.
        qln_fcurveHandle(scene, curve, fcurve);
        return curve ? 0 : complain(VN_ERR_ERROR, function, " Error getting fcurve element id");
    });
}

int QLN_modelFcurveGetClusterWeights(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, QLN_Elem *fcurves)
{
    if (const int status =
            refuseNull("QLN_modelFcurveGetClusterWeights():", scene, element, cluster, fcurves, "wcls:"))
        return status;

    return qln_withCluster(scene, element, cluster, [&](const __VN_Model *, kluster *record) {
        // Without animation the number of keys goes in as 0, so that case needs no branch of its
        // own. The key count and the caller's count are passed side by side, in this order.
        return qln_weightFcurves("QLN_modelFcurveGetClusterWeights():", scene, vn_clusterSeries(record),
                                 record->anim ? record->anim->nbKeys : 0, count, fcurves);
    });
}
