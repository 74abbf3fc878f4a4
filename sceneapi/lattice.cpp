/*
 * Lets a client add, remove, read and edit the lattices that deform a model, together with their
 * keys. The functions refuse null pointers before any work, then run a lambda inside
 * qln_withModel. Those that take an existing lattice go through withLattice, which matches the
 * handle against the model's own records, and those that take a key number go on through withKey.
 * Both hand over a LatticeAndKeys, a short-lived view of the model's arrays that goes stale once a
 * lattice or key is added or removed. Points are copied by readPoints and writePoints, which share
 * one rule for wrong counts.
 */
#include "sceneapi/lattice.h"

#include <algorithm>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/lattice.h"
#include "core/model/model.h"
#include "sceneapi/model/with_model.h"

namespace
{
// One of a model's lattices, with its keys
struct LatticeAndKeys {
    __VN_Model *model;
    // 1 selects the model's branchLat array, 0 its nodeLat array. The same number goes to the core
    // functions along with the model.
    int branch;
    VN_Lattice **lattices; // first the lattice itself, then its keys
    // The length of the array less the lattice itself: 3 entries mean 2 keys, 1 entry means none,
    // and an empty array gives -1, which stands for no lattice at all.
    int nbKeys;

    VN_Lattice *working() const { return lattices[0]; }
    // Keys count from 0 and sit one place further on in the array, so key 0 is lattices[1]. Null
    // for a number outside 0 to nbKeys - 1.
    VN_Lattice *key(int number) const
    {
        return number >= 0 && number < nbKeys ? lattices[number + 1] : nullptr;
    }
    // To be called after a change to the working lattice, so that what depends on the model and
    // the lattice's own result are brought up to date.
    void touch() const
    {
        VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
        VN_latticeTouch(model, branch);
    }
};
} // namespace

// Does not check that there is a lattice. Callers test nbKeys >= 0 before they use working(),
// which reads the first entry of the array.
static LatticeAndKeys latticeAndKeysOf(__VN_Model *model, bool branch)
{
    return branch ? LatticeAndKeys{model, 1, model->branchLat, model->nbBranchLat - 1}
                  : LatticeAndKeys{model, 0, model->nodeLat, model->nbNodeLat - 1};
}

static int complain(int code, const char *function, const char *text)
{
    return VN_error(code, (std::string(function) + text).c_str());
}

// Returns VN_ERR_BAD_ARGUMENT and prints a message for the first of these pointers that is null, else returns 0.
// Functions without a further argument pass the scene again
static int refuseNull(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                      const QLN_Elem *lattice, const void *argument, const char *name)
{
    return qln_refuseNull(function,
                          {{scene, "scn:"}, {element, "mdl:"}, {lattice, "lat:"}, {argument, name}});
}

// Calls work(lattice and keys) for the handles of a model and one of its lattices, with the scene made current.
template <class Work>
static int withLattice(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *handle, Work work)
{
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        __VN_Elem *elem = nullptr;
        // A handle carries the scene's index and a chapter. Both are compared first, so a handle
        // from another scene or of another kind is refused before it is looked up.
        if (handle->ed != scene->dictIndex || handle->chapid != scene->chapIds.id[VN_CHAP_LATTICES])
            return VN_error(QLN_ERR_ELEMENT_KIND, "modelVerifyLattice(): Element is not a Lattice");
        // The lookup returns nonzero on failure. An element that is found may still be without
        // data or be deleted, and is refused too.
        if (QLN_elemQLN2VANT(handle, &elem) || !elem->data || elem->deleteState != VN_ELEM_LIVE)
            return VN_error(VN_ERR_ELEMENT, "modelVerifyLattice(): Invalid Lattice");

        // The handle does not tell which of the two arrays holds the lattice, so both are tried.
        // Only the working lattice is compared, never a key.
        for (const int branch : {0, 1}) {
            const LatticeAndKeys record = latticeAndKeysOf(model, branch);
            // The count has to be tested first, because working() must not read an empty array.
            if (record.nbKeys >= 0 && record.working() == elem->data)
                return work(record);
        }
        return VN_error(VN_ERR_ERROR, "modelVerifyLattice(): Lattice does not belong to Model");
    });
}

// --- adding and removing lattices

static const char *whyNoLattice(__VN_Model *model, bool branch, int nx, int ny, int nz)
{
    if (model->type == VN_MODELTYPE_NULL)
        return "Can't apply lattice deformation to Null models";
    if (model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL)
        return "Can't apply lattice deformation to meta clay elements";
    // Only the chosen array counts: a model with a node lattice can still get a branch lattice,
    // and the other way round.
    if (latticeAndKeysOf(model, branch).nbKeys >= 0)
        return "Model already has lattice deformation";
    // The smallest of the three decides: 4, 0, 2 gives 0 and is refused, while 1, 1, 1 passes.
    // Null means that the lattice may be added.
    return std::min({nx, ny, nz}) < 1 ? "Number of subdivisions must be greater than zero" : nullptr;
}

int QLN_modelAddLattice(const QLN_Scene *scene, const QLN_Elem *element, int branch, int nx, int ny, int nz,
                        QLN_Elem *lattice)
{
    const char *function = "QLN_modelAddLattice(): ";
    if (const int status = refuseNull(function, scene, element, lattice, scene, ""))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        // Any nonzero value becomes 1, the form in which the core functions get it elsewhere here.
        branch = branch != 0;
        // Emptied before the checks below, so a refused request leaves no old handle that looks
        // valid.
        QLN_elemInit(lattice, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
        if (const char *why = whyNoLattice(model, branch, nx, ny, nz))
            return complain(VN_ERR_ERROR, function, why);
        const int cells[3] = {nx, ny, nz};
        constexpr VN_LatInterp linear[3] = {};
        VN_Lattice *record = vn_latticeAround(model, branch, cells, linear);
        if (!record)
            return VN_error(VN_ERR_MEMORY, "QLN_modelAddLattice()");

        vn_modelPutIntoLattice(model, branch, record);
        // The element is looked up through the model and branch, so this can only follow
        // vn_modelPutIntoLattice.
        const __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
        if (!elem)
            return VN_error(VN_ERR_INTERNAL, "build/lattice", __LINE__);
        // The index and chapter written here are the ones withLattice later compares.
        QLN_elemInit(lattice, scene->dictIndex, scene->chapIds.id[VN_CHAP_LATTICES], elem->index,
                     /*groupid=*/-1);
        return 0;
    });
}

int QLN_modelRemoveLattice(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *lattice)
{
    if (const int status = refuseNull("QLN_modelRemoveLattice(): ", scene, element, lattice, scene, ""))
        return status;

    return withLattice(scene, element, lattice, [&](const LatticeAndKeys &record) {
        if (!VN_modelRemoveLattice(record.model, record.branch, /*updateDependents=*/1))
            return VN_error(VN_ERR_INTERNAL, "build/lattice", __LINE__);
        // The record's array and count are out of date after the removal, so only its model and
        // branch are used from here on.
        VN_latticeTouch(record.model, record.branch);
        // The handle is emptied only on success. After an error it stays as it was.
        QLN_elemInit(lattice, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
        return 0;
    });
}

// --- settings

int QLN_modelGetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *active)
{
    if (const int status =
            refuseNull("QLN_modelGetLatticeActive(): ", scene, element, lattice, active, "active:"))
        return status;
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        *active = record.working()->active;
        return 0;
    });
}

int QLN_modelSetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int active)
{
    if (const int status = refuseNull("QLN_modelSetLatticeActive(): ", scene, element, lattice, scene, ""))
        return status;
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        // Stored as 0 or 1, so a client that sets 5 reads back 1. Points and keys are left alone.
        record.working()->active = active != 0;
        record.touch();
        return 0;
    });
}

// Calls work(lattice and keys) for a caller that has a pointer for each axis.
template <class Work>
static int readAxes(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                    const QLN_Elem *lattice, const qln_Argument (&receivers)[3], Work work)
{
    // All three receivers are checked before the lattice is read, so a null one leaves the other
    // two unwritten.
    for (const qln_Argument &receiver : receivers)
        if (const int status = refuseNull(function, scene, element, lattice, receiver.pointer, receiver.name))
            return status;
    return withLattice(scene, element, lattice, [&](const LatticeAndKeys &record) {
        work(*record.working());
        return 0;
    });
}

int QLN_modelGetLatticeSubdivisions(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                    int *nx, int *ny, int *nz)
{
    // The record counts points along each axis, and the client counts the cells between them: 4
    // points are 3 subdivisions.
    return readAxes("QLN_modelGetLatticeSubdivisions(): ", scene, element, lattice,
                    {{nx, "nbx:"}, {ny, "nby:"}, {nz, "nbz:"}}, [=](const VN_Lattice &record) {
                        *nx = record.nx - 1;
                        *ny = record.ny - 1;
                        *nz = record.nz - 1;
                    });
}

int QLN_modelGetLatticeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                     int *x, int *y, int *z)
{
    return readAxes("QLN_modelGetLatticeInterpolation(): ", scene, element, lattice,
                    {{x, "interpx:"}, {y, "interpy:"}, {z, "interpz:"}}, [=](const VN_Lattice &record) {
                        *x = record.interpX;
                        *y = record.interpY;
                        *z = record.interpZ;
                    });
}

int QLN_modelSetLatticeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                     int x, int y, int z)
{
    const char *function = "QLN_modelSetLatticeInterpolation(): ";
    if (const int status = refuseNull(function, scene, element, lattice, scene, ""))
        return status;

    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        // All axes are checked before one is stored, so a bad z does not leave x and y changed.
        for (const int interpolation : {x, y, z})
            if (interpolation != VN_LATINTERP_LINEAR && interpolation != VN_LATINTERP_BSPLINE)
                return complain(VN_ERR_NOT_SUPPORTED, function,
                                "Lattice interpolation type other than LINEAR or CARDINAL");
        record.working()->interpX = VN_LatInterp(x);
        record.working()->interpY = VN_LatInterp(y);
        record.working()->interpZ = VN_LatInterp(z);
        record.touch();
        return 0;
    });
}

// --- points of a lattice or of a key

static int nbPoints(const VN_Lattice *lattice)
{
    // The points of the whole grid, inner ones included: 2 subdivisions on each axis make 3 * 3 *
    // 3 = 27.
    return int(lattice->nx) * lattice->ny * lattice->nz;
}

// Called after the copying, so a wrong count is an error but does not undo or prevent the
// transfer.
static int checkCount(const VN_Lattice *lattice, int count)
{
    return count == nbPoints(lattice)
               ? 0
               : VN_error(QLN_ERR_COUNT, "modelGetSetLatticeVertices(): Incorrect vertex count given");
}

static int readPoints(const VN_Lattice *lattice, int count, QLN_DVector *vertices)
{
    // The smaller count limits the copy. For 27 points, a count of 10 copies 10 and a count of 30
    // copies 27, leaving the last 3 vertices untouched. Both then return QLN_ERR_COUNT.
    for (int i = 0; i < std::min(count, nbPoints(lattice)); ++i) {
        const VN_Vector &point = lattice->points[i];
        // Clients use four coordinates, the lattice three, so the fourth is set to 1 here and
        // ignored by writePoints.
        vertices[i] = {point.x, point.y, point.z, 1};
    }
    return checkCount(lattice, count);
}

static int writePoints(VN_Lattice *lattice, int count, const QLN_DVector *vertices)
{
    constexpr uint16_t moved = 0x2;
    for (int i = 0; i < std::min(count, nbPoints(lattice)); ++i) {
        // The client's doubles are rounded to float, so reading a point back may give a slightly
        // different value.
        lattice->points[i] = {float(vertices[i].x), float(vertices[i].y), float(vertices[i].z)};
        // Added with "or" to keep the point's other flags.
        lattice->flags[i] |= moved;
    }
    return checkCount(lattice, count);
}

int QLN_modelGetNbLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                  int *count)
{
    if (const int status =
            refuseNull("QLN_modelGetNbLatticeVertices(): ", scene, element, lattice, count, "nbvert:"))
        return status;
    // Gives the count that the functions for vertices expect, both for the lattice and for its
    // keys.
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        *count = nbPoints(record.working());
        return 0;
    });
}

int QLN_modelGetLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                int count, QLN_DVector *vertices)
{
    if (const int status =
            refuseNull("QLN_modelGetLatticeVertices(): ", scene, element, lattice, vertices, "verts:"))
        return status;
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        return readPoints(record.working(), count, vertices);
    });
}

int QLN_modelSetLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                int count, const QLN_DVector *vertices)
{
    if (const int status =
            refuseNull("QLN_modelSetLatticeVertices(): ", scene, element, lattice, vertices, "verts:"))
        return status;
    // Checked before the scene is entered, so a refused array has changed no point. The check gets
    // the client's full count, so the array must really hold that many vertices, even beyond the
    // lattice's own.
    if (const int status = qln_refuseInfinite("QLN_modelSetLatticeVertices(): ", count, vertices))
        return status;
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        const int status = writePoints(record.working(), count, vertices);
        // Needed even when the status is an error, because a wrong count has still moved the
        // points that fit.
        record.touch();
        return status;
    });
}

// --- keys

int QLN_modelGetNbLatticeKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *count)
{
    if (const int status =
            refuseNull("QLN_modelGetNbLatticeKeys(): ", scene, element, lattice, count, "nbkeys:"))
        return status;
    // withLattice only passes on records with a lattice, so this is 0 or more, never -1.
    return withLattice(scene, element, lattice, [=](const LatticeAndKeys &record) {
        *count = record.nbKeys;
        return 0;
    });
}

// Calls work(lattice and keys, key) for the number of a key.
template <class Work>
static int withKey(const char *function, const QLN_Scene *scene, const QLN_Elem *element,
                   const QLN_Elem *lattice, int number, Work work)
{
    return withLattice(scene, element, lattice, [&](const LatticeAndKeys &record) {
        // Told apart from a wrong number, so that the client learns there are no keys to choose
        // from.
        if (record.nbKeys == 0)
            return complain(VN_ERR_ERROR, function, "Lattice does not have animation");
        // With 2 keys, 0 and 1 are found, and -1 or 2 gives null and so VN_ERR_BAD_ARGUMENT.
        VN_Lattice *key = record.key(number);
        return key ? work(record, key) : complain(VN_ERR_BAD_ARGUMENT, function, "keyid:");
    });
}

int QLN_modelAddLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                           float time, int count, const QLN_DVector *vertices, int *key)
{
    const char *function = "QLN_modelAddLatticeKey(): ";
    if (const int status = qln_refuseNull(
            "QLN_modelAddLatticeKey(): ",
            {{scene, "scn:"}, {element, "mdl:"}, {lattice, "lat:"}, {vertices, "verts:"}, {key, "keyid:"}}))
        return status;
    // The time is checked as an array of one number.
    if (const int status = qln_refuseInfinite(function, 1, &time))
        return status;
    if (const int status = qln_refuseInfinite(function, count, vertices))
        return status;

    return withLattice(scene, element, lattice, [&](const LatticeAndKeys &record) {
        // Returns the number of the new key, or a negative value: -2 for a time that is taken,
        // anything else below 0 is treated as lack of memory.
        const int newKey = vn_latticeInsertKey(record.model, record.branch, time);
        if (newKey == -2) // there is already a key
            return complain(VN_ERR_ERROR, function,
                            "Key already exists at given time.  Must first remove existing key");
        if (newKey < 0)
            return VN_error(VN_ERR_MEMORY, "QLN_modelAddLatticeKey()");

        *key = newKey;
        // The view is built anew because the insertion changed the array. With 2 keys before and
        // new number 2, the old view would still have nbKeys 2 and return null. If the count is
        // wrong, the key stays and its number has already been given to the client.
        return writePoints(latticeAndKeysOf(record.model, record.branch).key(newKey), count, vertices);
    });
}

int QLN_modelRemoveLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int key)
{
    const char *function = "QLN_modelRemoveLatticeKey(): ";
    if (const int status = refuseNull(function, scene, element, lattice, scene, ""))
        return status;
    // withKey has already checked the number, so a failure to remove the key counts as an internal
    // error. The key's own pointer is not needed.
    return withKey(function, scene, element, lattice, key, [=](const LatticeAndKeys &record, VN_Lattice *) {
        return vn_latticeRemoveKeyNumber(record.model, record.branch, key)
                   ? 0
                   : VN_error(VN_ERR_INTERNAL, "build/lattice", __LINE__);
    });
}

int QLN_modelGetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, QLN_DVector *vertices)
{
    const char *function = "QLN_modelGetLatticeKeyVertices(): ";
    if (const int status = refuseNull(function, scene, element, lattice, vertices, "verts:"))
        return status;
    // The count follows the same rule as for the lattice itself: what fits is copied, then a
    // mismatch is reported.
    return withKey(function, scene, element, lattice, key,
                   [=](const LatticeAndKeys &, const VN_Lattice *keyLattice) {
                       return readPoints(keyLattice, count, vertices);
                   });
}

int QLN_modelSetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, const QLN_DVector *vertices)
{
    const char *function = "QLN_modelSetLatticeKeyVertices(): ";
    if (const int status = refuseNull(function, scene, element, lattice, vertices, "verts:"))
        return status;
    if (const int status = qln_refuseInfinite("QLN_modelSetLatticeKeyVertices(): ", count, vertices))
        return status;
    return withKey(function, scene, element, lattice, key,
                   [=](const LatticeAndKeys &record, VN_Lattice *keyLattice) {
                       // Marks the model instead of calling touch(), since the points written
                       // belong to the key and the working lattice is not edited here. The mark is
                       // set even if the count turns out wrong, as some points may have changed by
                       // then.
                       vn_modelMarkChanged(record.model, VN_CHANGED_GEOMETRY);
                       return writePoints(keyLattice, count, vertices);
                   });
}
