/*
 * Reads and changes the keys of a function curve through handles that carry a key's time instead
 * of its place in the array. Calls that take handles pass through eachKey, which makes the scene
 * current, checks the handles, finds each key by its time and gives it to a callback, then lets a
 * second callback finish the curve. Plain reads and writes use readKeys and writeKeys; deleting
 * and moving bring their own finish, because they disturb the array that is being searched.
 * Listing and creating keys work on the curve directly and fill in handles for later calls. After
 * a change noteChange has to run, once the keys are in their final state.
 */
#include "sceneapi/fcurve_key.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/subelement.h"

// Copies the curve's ids, so that verify can tell whose key it is, and the key's time. The time
// must be the very float that the key holds, since findKey compares without a tolerance.
static void setKeyHandle(const QLN_Elem *curve, float time, QLN_SubElem *handle)
{
    handle->ed = curve->ed;
    handle->chapid = curve->chapid;
    handle->elemid = curve->elemid;
    handle->status = 0;
    handle->kind = QLN_PART_KEY;
    handle->value = time;
}

// Returns 0 without looking at the handles when the check for curves is switched off. Otherwise a
// handle has to carry the ids of this very curve and be a handle of a key.
static int verify(const QLN_Elem *curve, int nbKeys, QLN_SubElem *keys)
{
    if (!qln_verifyFlagGet(QLN_VERIFY_FCURVES))
        return 0;

    return qln_subElementsVerify("fcurveKeyVerify():", nbKeys, keys, [&](const QLN_SubElem &key) {
        // The time isn't checked here. A handle whose key has gone passes this test and is
        // reported by eachKey, when findKey returns null.
        const bool belongs = key.ed == curve->ed && key.chapid == curve->chapid &&
                             key.elemid == curve->elemid && key.kind == QLN_PART_KEY;
        return belongs ? 0 : int(QLN_ERR_SUBELEMENT);
    });
}

// The first key with exactly this time. If the binary search fails, all keys are searched, since a move can leave
// some slightly out of order.
static VN_Fcvkey *findKey(fcurve *curve, float time)
{
    // The result points into the curve's own array, so it holds only until keys are added, removed
    // or reordered.
    VN_Fcvkey *const begin = curve->keys, *const end = begin + curve->nbKeys;
    // Gives the first key that isn't earlier than the sought time. With keys at 1, 2, 2 and 5, a
    // search for 2 ends at the second key, and a search for 3 ends at the key at 5, which the
    // comparison below then refuses.
    VN_Fcvkey *key =
        std::lower_bound(begin, end, time, [](const VN_Fcvkey &a, float sought) { return a.time < sought; });
    // The end has to be tested first, since there is no key behind it to read. A time that no key
    // has costs a pass over all keys before the answer is null.
    if (key == end || key->time != time)
        key = std::find_if(begin, end, [=](const VN_Fcvkey &a) { return a.time == time; });
    return key == end ? nullptr : key;
}

// Calls work(curve's record) for a handle, with the scene made current.
template <class Work>
static int withCurve(const QLN_Scene *scene, const QLN_Elem *handle, Work work)
{
    // The handle is verified before it is turned into a record, and work runs only if both steps
    // return 0. The status of work is then the result of the whole call.
    return qln_inScene(scene, [&] {
        if (const int status = qln_fcurveVerify(scene, handle))
            return status;
        __VN_Elem *elem;
        fcurve *curve;
        const int status = fcurveQLN2VN(handle, &elem, &curve);
        return status ? status : work(curve);
    });
}

namespace
{
// What all functions with an array of handles have in common, bundled so that readKeys and
// writeKeys can pass it on unchanged.
struct Keys {
    const char *function; // ends in "():"
    const QLN_Scene *scene;
    const QLN_Elem *fcurve;
    // With zero or less, the loop in eachKey doesn't run and no key counts as found.
    int count;
    // Not const: eachKey writes a status into the handles, a move also changes their value, and a
    // deletion their kind.
    QLN_SubElem *handles;
};
} // namespace

// Calls work(key, place in the arrays) for each handle that names a key, then finish(curve, status), where status tells
// whether all keys were found.
template <class Work, class Finish>
static int eachKey(const Keys &call, Work work, Finish finish)
{
    return withCurve(call.scene, call.fcurve, [&](fcurve *curve) {
        const int verified = verify(call.fcurve, call.count, call.handles);
        // QLN_ERR_SUBELEMENT means that some handles are bad, and the others are still served. Any
        // other error ends the call before a key is touched, and neither work nor finish is
        // called.
        if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
            return verified;

        int nbFound = 0;
        for (int i = 0; i < call.count; ++i) {
            QLN_SubElem &handle = call.handles[i];
            // Such a handle keeps its status and isn't counted as found, so it still shows in the
            // result.
            if (handle.kind == QLN_PART_NONE)
                continue;
            // The key is a reference into the array. While the loop runs, work must not add,
            // remove or reorder keys, nor change times, since the later handles are still searched
            // by time.
            VN_Fcvkey *key = findKey(curve, handle.value);
            handle.status = key ? 0 : VN_error(VN_ERR_ERROR, "fcurveKeyQLN2VN(): Key not found");
            if (key) {
                work(*key, i);
                ++nbFound;
            }
        }
        // If two of three handles find their key, nbFound is 2 and the others are reported as
        // QLN_ERR_SUBELEMENT; if none does, the status is VN_ERR_SUBELEMENTS.
        const int status = qln_subElementsResult(call.function, call.count, nbFound);
        // Called even if no key was found, so finish must look at the status or at its own list
        // before it treats the curve as changed.
        finish(curve, status);
        return status;
    });
}

template <class Work>
static int readKeys(const Keys &call, Work work)
{
    // A read leaves nothing to finish, so the curve isn't noted as changed.
    return eachKey(call, work, [](fcurve *, int) {});
}

// Called once for a whole batch, after the last key has its final time, value and place, not once
// for each key.
static void noteChange(fcurve *curve)
{
    VN_fcurveDefaultSlope(curve);
    VN_fcvMinMaxValue(curve);
    qln_fcurveNoteChange(curve);
}

template <class Work>
static int writeKeys(const Keys &call, Work work)
{
    return eachKey(call, work, [](fcurve *curve, int status) {
        // A partial failure still changed some keys: with one bad handle among three, two keys are
        // new and the curve has to be updated. Only if no key was found is the curve as it was.
        if (status != VN_ERR_SUBELEMENTS)
            noteChange(curve);
    });
}

// --- creating and deleting keys

int QLN_fcurveGetKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveGetKeys():", {{scene, "scene:"}, {fcurve, "fcurve:"}, {keys, "keys:"}}))
        return status;

    // The parameter hides the type of the same name, so the type is written ::fcurve here and
    // below.
    return withCurve(scene, fcurve, [&](const ::fcurve *curve) {
        // Bounded by both counts. With 3 keys and nbKeys 5, three handles are filled and the last
        // two stay untouched; with nbKeys 2, the first two keys are given. Both return
        // QLN_ERR_COUNT. An empty curve with nbKeys 0 is a success.
        for (int i = 0; i < std::min(nbKeys, curve->nbKeys); ++i)
            setKeyHandle(fcurve, curve->keys[i].time, &keys[i]);
        return nbKeys == curve->nbKeys ? 0
                                       : VN_error(QLN_ERR_COUNT, "QLN_fcurveGetKeys(): Incorrect key count");
    });
}

// The time between new keys: long enough that they differ as floats and as frames
static float stepAfter(float time)
{
    // Floats lie further apart the larger they are, so the step grows with the time: at 1000
    // seconds it is at least 0.01.
    const float smallest = std::abs(time) * 0.00001f;
    // keyTolerance is divided by the frame rate to get seconds. If it were 0.01 at 25 frames per
    // second, the step near time 0 would be 2 * 0.01 / 25 = 0.0008, while at 1000 seconds the 0.01
    // from above is larger and wins. Without a positive frame rate there is nothing to divide by.
    return VN_frameRate > 0 ? std::max(smallest, 2 * VN_glbAnim.keyTolerance / float(VN_frameRate))
                            : smallest;
}

int QLN_fcurveKeyCreate(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys)
{
    if (const int status = qln_refuseNull("QLN_fcurveKeyCreate():",
                                          {{scene, "scene:"}, {fcurve, "fcurve:"}, {keys, "keys:"}}))
        return status;

    return withCurve(scene, fcurve, [&](::fcurve *curve) {
        // Asking for no keys is a success that leaves the curve alone and notes no change.
        if (nbKeys <= 0)
            return 0;

        // The pattern for all new keys. On an empty curve its time and value stay 0, so the first
        // new key lies one step after 0.
        VN_Fcvkey key = {};
        if (curve->nbKeys > 0) {
            key.time = curve->keys[curve->nbKeys - 1].time;
            key.value = curve->keys[curve->nbKeys - 1].value;
        }
        // Taken from the curve's setting, not from the last key, which may have an interpolation
        // of its own.
        key.interp = curve->interp;
        key.keyType = VN_keyTypePropagMode ? VN_KEY_PROPAGATED : 0;
        key.pathPoint = key.spare = -1;

        // The complete list is built aside and handed over in one call, so the curve's own array
        // isn't touched while the new keys are made.
        std::vector<VN_Fcvkey> allKeys(curve->keys, curve->keys + curve->nbKeys);
        // One step serves all new keys. Each time is computed from the last old one, as last +
        // step, last + 2 * step and so on, so rounding errors don't add up from key to key.
        const float last = key.time, step = stepAfter(last);
        for (int i = 1; i <= nbKeys; ++i) {
            key.time = last + float(i) * step;
            allKeys.push_back(key);
        }
        if (!vn_fcurveSetKeys(curve, allKeys.data(), int(allKeys.size())))
            return VN_error(VN_ERR_MEMORY, "fcurve key array");

        // The new keys are the tail of the list. With 3 old and 2 new keys its size is 5, so i = 0
        // reads index 3 and i = 1 reads index 4. The handles are written only after the curve has
        // accepted the keys.
        for (int i = 0; i < nbKeys; ++i)
            setKeyHandle(fcurve, allKeys[allKeys.size() - size_t(nbKeys - i)].time, &keys[i]);
        noteChange(curve);
        return 0;
    });
}

int QLN_fcurveKeyDestroy(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys)
{
    if (const int status = qln_refuseNull("QLN_fcurveKeyDestroy():",
                                          {{scene, "scene:"}, {fcurve, "fcurve:"}, {keys, "keys:"}}))
        return status;

    // Keys are removed only after all handles have found theirs, since two handles may name the same key.
    std::vector<const VN_Fcvkey *> deletedKeys;
    return eachKey(
        {"QLN_fcurveKeyDestroy():", scene, fcurve, nbKeys, keys},
        [&](const VN_Fcvkey &key, int i) {
            // An address identifies the key even if others share its time, and it holds until
            // finish, because nothing moves during the loop.
            deletedKeys.push_back(&key);
            // The handle no longer stands for a key. Its value stays, and a second handle with the
            // same time still finds the key, since the array is unchanged so far.
            keys[i].kind = 0;
        },
        [&](::fcurve *curve, int) {
            // No key was found, so there is nothing to remove and no change to note.
            if (deletedKeys.empty())
                return;
            // The binary search below needs sorted addresses. A key that was named twice is in the
            // list twice, which does no harm there.
            std::sort(deletedKeys.begin(), deletedKeys.end());
            VN_Fcvkey *const end = curve->keys + curve->nbKeys;
            // Closes the gaps in place and keeps the order. With keys at 1, 2, 3 and 4, of which
            // the second goes, 3 and 4 each move down one place and nbKeys becomes 3. The write
            // position never overtakes the key being read, and deletedKeys is compared by address
            // only, so overwriting keys doesn't disturb it.
            VN_Fcvkey *kept = curve->keys;
            for (const VN_Fcvkey *key = curve->keys; key != end; ++key)
                if (!std::binary_search(deletedKeys.begin(), deletedKeys.end(), key))
                    *kept++ = *key;
            curve->nbKeys = int(kept - curve->keys);
            noteChange(curve);
        });
}

// --- times

int QLN_fcurveKeyGetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         float *time)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveKeyGetTime():",
                           {{scene, "scene:"}, {fcurve, "fcurve:"}, {time, "time:"}, {keys, "keys:"}}))
        return status;

    // A found key has exactly the time in its handle, so this mainly tells whether the key still
    // exists. For a handle that finds none, time[i] stays untouched.
    return readKeys({"QLN_fcurveKeyGetTime():", scene, fcurve, nbKeys, keys},
                    [=](const VN_Fcvkey &key, int i) { time[i] = key.time; });
}

int QLN_fcurveKeySetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         const float *time)
{
    if (const int status =
            qln_refuseNull("QLN_fcurveKeySetTime():",
                           {{scene, "scene:"}, {fcurve, "fcurve:"}, {time, "time:"}, {keys, "keys:"}}))
        return status;
    // All times are tested before any key moves: a NaN has no place in an order, and both the sort
    // and the binary search depend on one. The max keeps a negative count from putting the end
    // before the beginning.
    if (!std::all_of(time, time + std::max(nbKeys, 0), [](float t) { return std::isfinite(t); }))
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_fcurveKeySetTime():time:");

    // Keys move only after all handles have found theirs, since a moved key could be taken for another one.
    std::vector<std::pair<VN_Fcvkey *, int>> moving;
    return eachKey(
        {"QLN_fcurveKeySetTime():", scene, fcurve, nbKeys, keys},
        [&](VN_Fcvkey &key, int i) { moving.emplace_back(&key, i); },
        [&](::fcurve *curve, int) {
            if (moving.empty())
                return;
            // Takes swaps too: with keys at 1 and 2 and new times 2 and 1, both keys were found at
            // their old times, so each gets its own new one. The handle takes the same float as
            // its key, so that the next call finds it.
            for (const auto &[key, i] : moving)
                key->time = keys[i].value = time[i];
            // Restores the order that findKey relies on. Keys with equal times keep their order
            // among themselves, and a handle with that time then finds the first of them. The
            // pointers in moving may stand for other keys after this, so they mustn't be used any
            // more.
            std::stable_sort(curve->keys, curve->keys + curve->nbKeys,
                             [](const VN_Fcvkey &a, const VN_Fcvkey &b) { return a.time < b.time; });
            noteChange(curve);
        });
}

// --- slopes

int QLN_fcurveKeyGetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          float *lslope, float *rslope)
{
    if (const int status = qln_refuseNull("QLN_fcurveKeyGetSlope():", {{scene, "scene:"},
                                                                       {fcurve, "fcurve:"},
                                                                       {lslope, "lslope:"},
                                                                       {rslope, "rslope:"},
                                                                       {keys, "keys:"}}))
        return status;

    return readKeys({"QLN_fcurveKeyGetSlope():", scene, fcurve, nbKeys, keys},
                    [=](const VN_Fcvkey &key, int i) {
                        lslope[i] = key.leftSlope;
                        rslope[i] = key.rightSlope;
                    });
}

int QLN_fcurveKeySetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          const float *lslope, const float *rslope)
{
    if (const int status = qln_refuseNull("QLN_fcurveKeySetSlope():", {{scene, "scene:"},
                                                                       {fcurve, "fcurve:"},
                                                                       {lslope, "lslope:"},
                                                                       {rslope, "rslope:"},
                                                                       {keys, "keys:"}}))
        return status;
    // Both arrays are tested before any key is written, so a bad number in the second can't leave
    // half of the slopes changed.
    for (const float *slopes : {lslope, rslope})
        if (const int status = qln_refuseInfinite("QLN_fcurveKeySetSlope():", nbKeys, slopes))
            return status;

    return writeKeys({"QLN_fcurveKeySetSlope():", scene, fcurve, nbKeys, keys}, [=](VN_Fcvkey &key, int i) {
        // Writing back slopes that were just read must not turn them into slopes set by the user,
        // so an equal pair leaves the flags alone.
        if (key.leftSlope == lslope[i] && key.rightSlope == rslope[i])
            return;
        key.leftSlope = lslope[i];
        key.rightSlope = rslope[i];
        // Replaces all earlier flags. Slopes 1 and 1 give only VN_SLOPE_SET_BY_USER, while 1 and 2
        // add VN_SLOPE_SIDES_DIFFER. The flags must be in place before noteChange runs, since
        // slopes that aren't set follow the neighbouring keys.
        key.slopeFlags = int16_t(VN_SLOPE_SET_BY_USER | (lslope[i] != rslope[i] ? VN_SLOPE_SIDES_DIFFER : 0));
    });
}

// --- settings of each key. Each row has a name, the member of the record, and the argument with its type

static int refuseInfinite(const char *function, int count, const float *values)
{
    // The two overloads let FIELD use one name for both types of argument; the compiler picks by
    // the type of the array.
    return qln_refuseInfinite(function, count, values);
}
static int refuseInfinite(const char *, int, const int *)
{
    // An int can't be infinite or NaN, so there is nothing to refuse.
    return 0;
}

// Returns from the function it stands in and relies on that function having parameters named
// scene, fcurve and keys. The argument's name also becomes its label in the message.
#define REFUSE_NULL(function, argument)                                                                      \
    if (const int status = qln_refuseNull(                                                                   \
            "QLN_fcurveKey" #function "():",                                                                 \
            {{scene, "scene:"}, {fcurve, "fcurve:"}, {argument, #argument ":"}, {keys, "keys:"}}))           \
        return status;

// Makes one getter and one setter. The first row below gives QLN_fcurveKeyGetValue and
// QLN_fcurveKeySetValue, whose names must match the header. The setter converts the argument to
// the member's own type, which may be narrower than the int it comes from.
#define FIELD(name, member, Type, argument)                                                                  \
    int QLN_fcurveKeyGet##name(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,                   \
                               QLN_SubElem *keys, Type *argument)                                            \
    {                                                                                                        \
        REFUSE_NULL(Get##name, argument)                                                                     \
        return readKeys({"QLN_fcurveKeyGet" #name "():", scene, fcurve, nbKeys, keys},                       \
                        [=](const VN_Fcvkey &key, int i) { argument[i] = key.member; });                     \
    }                                                                                                        \
    int QLN_fcurveKeySet##name(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,                   \
                               QLN_SubElem *keys, const Type *argument)                                      \
    {                                                                                                        \
        REFUSE_NULL(Set##name, argument)                                                                     \
        if (const int status = refuseInfinite("QLN_fcurveKeySet" #name "():", nbKeys, argument))             \
            return status;                                                                                   \
        return writeKeys({"QLN_fcurveKeySet" #name "():", scene, fcurve, nbKeys, keys},                      \
                         [=](VN_Fcvkey &key, int i) { key.member = decltype(key.member)(argument[i]); });    \
    }

// Time and slopes have no row: a new time means sorting again, and slopes come as a pair that also
// sets flags. SlopeType stores slopeFlags as a whole and so replaces the flags that
// QLN_fcurveKeySetSlope has set.
FIELD(Value, value, float, value)
FIELD(Interpolation, interp, int, fkint)
FIELD(SlopeType, slopeFlags, int, fkSlopeType)
FIELD(Type, keyType, int, fkType)
