// The settings of limits. One macro makes the functions that differ only in a field

#include <algorithm>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint.h"
#include "core/model/model_types.h"
#include "sceneapi/constraint.h"
#include "sceneapi/model/with_model.h"

namespace
{
// Reads and writes the settings of position and rotation limits between a model and its reference.
// The public functions go through shared templates that refuse null pointers, refuse infinite
// numbers when setting, find the relation and then run a small lambda on its data. Pointers to
// members choose the field, and the settings type chooses between the two withSettings overloads.
// Function names are kept here without punctuation, because the macros produce them from their
// arguments; the helpers add "(): " when they build a message.
struct Call {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *reference, *element;
};

// The type of position limit that a setting belongs to
enum Area { RADIUS, BOX, ANY };
} // namespace

// Returns 0 if the three handles and all receivers are set. Setters pass an empty list, for which
// all_of is true, so for them only the handles count.
static int refuseNull(const Call &call, std::initializer_list<qln_Argument> receivers)
{
    const bool isGood = call.scene && call.reference && call.element;
    // The usual case leaves here, before a string has to be built for the message.
    if (isGood && std::ranges::all_of(receivers, [](const qln_Argument &each) { return each.pointer; }))
        return 0;

    const std::string function = std::string(call.function) + "(): ";
    // Handles are reported before receivers: with both scene and a receiver null, the message is
    // about the handles.
    if (const int status = qln_refuseNull(
            function.c_str(),
            {{call.scene, "scene:"}, {call.reference, "reference:"}, {call.element, "model:"}}))
        return status;
    // Reached only with good handles, so at least one receiver is null and this call reports it.
    return qln_refuseNull(function.c_str(), receivers);
}

static int refuseInfinite(const Call &call, std::initializer_list<float> numbers)
{
    // The elements of an initializer_list lie next to each other, so begin() and the size describe
    // a plain array. It lives only as long as the caller's full expression, so the pointer must
    // not be kept.
    return qln_refuseInfinite((std::string(call.function) + "(): ").c_str(), int64_t(numbers.size()),
                              numbers.begin());
}

// Calls work(settings) for the limit between a model and its reference.
template <class Settings, class Work>
static int withLimit(const Call &call, int relation, Work work)
{
    // The model's element is the one that is searched for the relation; the reference only
    // supplies the ids to look for.
    return qln_withModel(call.scene, call.element, [&](__VN_Elem *elem, __VN_Model *) {
        // The lookup uses the current dictionary, so it belongs inside qln_withModel, which makes
        // the scene current.
        const VN_ARelation *rel = VN_elemdictGetRelationFromIds(
            vn_currentDict(), elem, relation, call.reference->chapid, call.reference->elemid, /*serial=*/-1);
        // A relation without data is treated like a missing one. The cast is unchecked: Settings
        // must be the type that goes with the relation constant, and the two withSettings
        // overloads are where those pairs are fixed.
        return rel && rel->data
                   ? work(elem, static_cast<Settings *>(rel->data))
                   : VN_error(VN_ERR_RELATION_INDEX, (std::string(call.function) + "():").c_str());
    });
}

// Checks that a setting belongs to the limit's type, then reads or writes it. The third argument is always null: its
// type selects the function for the kind of limit.
template <class Work>
static int withSettings(const Call &call, Area area, VN_RelPosLimData *, Work work)
{
    // The relation constant and the data type must be changed together, since withLimit casts on
    // the strength of this pair.
    return withLimit<VN_RelPosLimData>(
        call, VN_REL_POSITION_LIMIT, [&](__VN_Elem *elem, VN_RelPosLimData *limit) {
            // The stored type decides which settings can be reached. With isAreaBox at 1, a call
            // for RADIUS is refused and one for BOX passes; ANY skips the comparison. Work hasn't
            // run yet, so a refusal leaves the limit and the caller's receivers as they were.
            if (area != ANY && area != (limit->isAreaBox ? BOX : RADIUS))
                return VN_error(VN_ERR_ERROR, (std::string(call.function) +
                                               "(): Invalid operation for this CnsPosLim relation type")
                                                  .c_str());
            work(limit);
            elem->dirty = 1;
            return 0;
        });
}

// Rotation limits have no choice between radius and box, so the area is left unnamed and ignored.
// That lets getAxes and setAxes pass BOX for both kinds of limit.
template <class Work>
static int withSettings(const Call &call, Area, VN_RelRotLimData *, Work work)
{
    return withLimit<VN_RelRotLimData>(call, VN_REL_ROTATION_LIMIT,
                                       [&](__VN_Elem *elem, VN_RelRotLimData *limit) {
                                           work(limit);
                                           // Runs after work so that the radians follow the newly
                                           // written settings, and before validation so that this
                                           // sees both in step.
                                           vn_rotlimUpdateRadians(limit);
                                           vn_rotlimValidate(limit);
                                           elem->dirty = 1;
                                           return 0;
                                       });
}

// ---- One value

template <class Item>
static int get(const Call &call, Area area, Item VN_RelPosLimData::*field, const char *name, Item *value)
{
    // The receiver is checked before the relation is looked up, since the lambda below writes
    // through it without a test.
    if (const int status = refuseNull(call, {{value, name}}))
        return status;
    // The null pointer carries only a type, which picks the position overload. The lambda copies
    // the pointer to the receiver, not the value behind it.
    return withSettings(call, area, (VN_RelPosLimData *)nullptr,
                        [=](const VN_RelPosLimData *limit) { *value = limit->*field; });
}

// Item is deduced from both the field and the value, so the two types must match exactly. This is
// why callers with a flag convert the result of a comparison to int32_t first.
template <class Item>
static int set(const Call &call, Area area, Item VN_RelPosLimData::*field, Item value)
{
    if (const int status = refuseNull(call, {}))
        return status;
    // Integer settings pass through the same test as floats. Their conversion to float is always
    // finite, so it never refuses them.
    if (const int status = refuseInfinite(call, {float(value)}))
        return status;
    return withSettings(call, area, (VN_RelPosLimData *)nullptr,
                        [=](VN_RelPosLimData *limit) { limit->*field = value; });
}

int QLN_modelRelationGetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int *type)
{
    // The type must be readable whichever type is stored, so no area is demanded. The result is
    // the raw isAreaBox field: 1 for a box, 0 for a radius.
    return get({"QLN_modelRelationGetCnsPosLimType", scene, reference, model}, ANY,
               &VN_RelPosLimData::isAreaBox, "type:", type);
}

int QLN_modelRelationSetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int type)
{
    // The argument is reduced to a flag: 1 stores 1, while 0, 2 or -1 store 0 and so select the
    // radius. From then on the functions for the other area are refused, so the type has to be set
    // before the radius or the bounds.
    return set({"QLN_modelRelationSetCnsPosLimType", scene, reference, model}, ANY,
               &VN_RelPosLimData::isAreaBox, int32_t(type == 1));
}

int QLN_modelRelationGetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int *coordSys)
{
    return get({"QLN_modelRelationGetCnsPosLimCoordSys", scene, reference, model}, ANY,
               &VN_RelPosLimData::isRefWorld, "coordsys:", coordSys);
}

int QLN_modelRelationSetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int coordSys)
{
    // Just the global constant gives 1; any other value, even an unknown one, stores 0 and is not
    // reported.
    return set({"QLN_modelRelationSetCnsPosLimCoordSys", scene, reference, model}, ANY,
               &VN_RelPosLimData::isRefWorld, int32_t(coordSys == QLN_COORDSYS_GLOBAL));
}

int QLN_modelRelationGetCnsPosLimRadius(const QLN_Scene *scene, const QLN_Elem *reference,
                                        const QLN_Elem *model, float *radius)
{
    return get({"QLN_modelRelationGetCnsPosLimRadius", scene, reference, model}, RADIUS,
               &VN_RelPosLimData::limitRadius, "radius:", radius);
}

int QLN_modelRelationSetCnsPosLimRadius(const QLN_Scene *scene, const QLN_Elem *reference,
                                        const QLN_Elem *model, float radius)
{
    // Works only while the limit has the radius type; on a box it is refused and the stored radius
    // stays as it is.
    return set({"QLN_modelRelationSetCnsPosLimRadius", scene, reference, model}, RADIUS,
               &VN_RelPosLimData::limitRadius, radius);
}

// ---- Of each axis

template <class Settings, class Item>
static int getAxes(const Call &call, Item (Settings::*field)[3], std::initializer_list<const char *> names,
                   Item *x, Item *y, Item *z)
{
    // Three names are read without looking at the size of the list, so each use of AXES has to
    // supply three, in the order x, y, z.
    const char *const *name = names.begin();
    if (const int status = refuseNull(call, {{x, name[0]}, {y, name[1]}, {z, name[2]}}))
        return status;
    // All three receivers are written together after every check has passed, so the caller never
    // gets a partly filled result. The parentheses around limit->*field are needed because
    // indexing binds more tightly than ->*.
    return withSettings(call, BOX, (Settings *)nullptr, [=](const Settings *limit) {
        *x = (limit->*field)[0];
        *y = (limit->*field)[1];
        *z = (limit->*field)[2];
    });
}

template <class Settings, class Item>
static int setAxes(const Call &call, Item (Settings::*field)[3], Item x, Item y, Item z)
{
    if (const int status = refuseNull(call, {}))
        return status;
    // The three numbers are tested before the first is stored: with x at 1 and y infinite, the old
    // x stays too.
    if (const int status = refuseInfinite(call, {float(x), float(y), float(z)}))
        return status;
    return withSettings(call, BOX, (Settings *)nullptr, [=](Settings *limit) {
        (limit->*field)[0] = x;
        (limit->*field)[1] = y;
        (limit->*field)[2] = z;
    });
}

// The functions for a bound: names of getter and setter, type of the settings, field, its type, arguments in messages
#define AXES(Get, Set, Settings, field, Item, ...)                                                           \
    int Get(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model, Item *x, Item *y,      \
            Item *z)                                                                                         \
    {                                                                                                        \
        return getAxes({#Get, scene, reference, model}, &Settings::field, {__VA_ARGS__}, x, y, z);           \
    }                                                                                                        \
    int Set(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model, Item x, Item y,        \
            Item z)                                                                                          \
    {                                                                                                        \
        return setAxes({#Set, scene, reference, model}, &Settings::field, x, y, z);                          \
    }

// Getter and setter names are both spelled out because one can't be derived from the other: here
// the setter has no "Relation" in its name. The trailing strings label the receivers, so a null y
// in this getter is reported with "miny:". The bounds and their active flags are separate arrays,
// so setting a bound doesn't switch it on.
AXES(QLN_modelRelationGetCnsPosLimMin, QLN_modelSetCnsPosLimMin, VN_RelPosLimData, minLimit, float,
     "minx:", "miny:", "minz:")
AXES(QLN_modelRelationGetCnsPosLimMinActive, QLN_modelRelationSetCnsPosLimMinActive, VN_RelPosLimData,
     minActive, int, "minxActive:", "minyActive:", "minzActive:")
AXES(QLN_modelRelationGetCnsPosLimMax, QLN_modelRelationSetCnsPosLimMax, VN_RelPosLimData, maxLimit, float,
     "maxx:", "maxy:", "maxz:")
AXES(QLN_modelRelationGetCnsPosLimMaxActive, QLN_modelRelationSetCnsPosLimMaxActive, VN_RelPosLimData,
     maxActive, int, "maxxActive:", "maxyActive:", "maxzActive:")

AXES(QLN_modelRelationGetCnsRotLimMin, QLN_modelSetCnsRotLimMin, VN_RelRotLimData, minLimit, float,
     "minx:", "miny:", "minz:")
AXES(QLN_modelRelationGetCnsRotLimMinActive, QLN_modelSetCnsRotLimMinActive, VN_RelRotLimData, minActive, int,
     "minxActive:", "minyActive:", "minzActive:")
AXES(QLN_modelRelationGetCnsRotLimMax, QLN_modelSetCnsRotLimMax, VN_RelRotLimData, maxLimit, float,
     "maxx:", "maxy:", "maxz:")
AXES(QLN_modelRelationGetCnsRotLimMaxActive, QLN_modelSetCnsRotLimMaxActive, VN_RelRotLimData, maxActive, int,
     "maxxActive:", "maxyActive:", "maxzActive:")

// ---- The damping band before the bounds

#define DAMPING(Get, Set, Settings)                                                                          \
    int Get(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model, float *width,          \
            float *strength)                                                                                 \
    {                                                                                                        \
        const Call call = {#Get, scene, reference, model};                                                   \
        if (const int status = refuseNull(call, {{width, "width:"}, {strength, "strength:"}}))               \
            return status;                                                                                   \
        return withSettings(call, ANY, (Settings *)nullptr, [=](const Settings *limit) {                     \
            *width = limit->dampingWidth;                                                                    \
            *strength = limit->dampingStrength;                                                              \
        });                                                                                                  \
    }                                                                                                        \
    int Set(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model, float width,           \
            float strength)                                                                                  \
    {                                                                                                        \
        const Call call = {#Set, scene, reference, model};                                                   \
        if (const int status = refuseNull(call, {}))                                                         \
            return status;                                                                                   \
        if (const int status = refuseInfinite(call, {width, strength}))                                      \
            return status;                                                                                   \
        return withSettings(call, ANY, (Settings *)nullptr, [=](Settings *limit) {                           \
            limit->dampingWidth = width;                                                                     \
            limit->dampingStrength = strength;                                                               \
        });                                                                                                  \
    }

DAMPING(QLN_modelRelationGetCnsPosLimDamping, QLN_modelRelationSetCnsPosLimDamping, VN_RelPosLimData)
DAMPING(QLN_modelRelationGetCnsRotLimDamping, QLN_modelSetCnsRotLimDamping, VN_RelRotLimData)
