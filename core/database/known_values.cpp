/*
 * Tells apart, for object places and animated settings, what time has changed since the last save
 * or within a command and what the user has. vn_PassingTime stands around an evaluation, notes the
 * numbers before it and records afterwards which ones changed and to what. A number belongs to
 * time while its bit is set and it still equals the last result within rounding. vn_WithoutTime
 * relies on this to put former values into memory while it lives, and undo carries the bits along
 * through movedInCommand and noteRestored. Places and settings offer the same eachNumber, so the
 * visitors passed to eachKnown treat both alike.
 */
#include "core/database/known_values.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
#include <utility>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/saved_state.h"
#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/model.h"
#include "core/system/check.h"

// The position in this list is also the index into `transformations`, so both must keep the same
// order.
static constexpr VN_ChapKind kinds[] = {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES};

// ---- The numbers of an object's place, and the size of the values from which they are computed

static constexpr float ANGLE = 1; // size of angles and of fractions

static float largest(const float *values, int count)
{
    float greatest = 0;
    for (int i = 0; i < count; ++i)
        greatest = std::max(greatest, std::fabs(values[i]));
    return greatest;
}

// The size of a child's world coordinates in units of its parent. Constraints compute in world space and convert the
// result back, so its rounding errors have this scale.
static float reachOf(const __VN_Model &model)
{
    if (!model.father)
        return 0;
    // The largest entry of the father's matrix stands for its scale. With a scale of 0.01 and a
    // distance of 50, the reach is 5000, and isSame then tolerates 0.01.
    float unit = 0;
    for (int row = 0; row < 3; ++row)
        unit = std::max(unit, largest(model.father->gmat[row], 3));
    const float farthest = std::max(largest(&model.gtrs.x, 3), largest(&model.father->gtrs.x, 3));
    // A father scaled to zero has no usable unit; 0 avoids the division and leaves the tolerance
    // to the values themselves.
    return unit > 0 ? farthest / unit : 0;
}

namespace
{

// A view of an object's numbers that owns nothing. `kind` decides to which type `record` is cast,
// so the two must fit together.
struct KnownRecord {
    VN_ChapKind kind;
    void *record;

    // Calls visit(number of the first value, values, count, size of other values from which they are computed)
    template <class Visit>
    void eachPart(Visit visit) const
    {
        // The first argument of visit is an index into the known values and a bit position in
        // 32-bit masks. The numbers of a kind mustn't overlap or reach 32; the highest is 20.
        if (kind == VN_CHAP_CAMERAS) {
            auto *camera = static_cast<VN_Camera *>(record);
            // Position and interest lend each other their size: with the interest at 1000, a
            // position near zero may still be off by 0.002.
            visit(0, &camera->position.x, 3, largest(&camera->interest.x, 3));
            visit(3, &camera->interest.x, 3, largest(&camera->position.x, 3));
            visit(6, &camera->rotation.x, 3, ANGLE);
            visit(9, &camera->fov, 1, ANGLE); // a curve of one of these two changes both
            return visit(10, &camera->projPlaneDistance, 1, 0);
        }
        if (kind == VN_CHAP_LIGHTS) {
            auto *lamp = static_cast<light *>(record);
            visit(0, &lamp->position.x, 3, largest(&lamp->interest.x, 3));
            visit(3, &lamp->interest.x, 3, largest(&lamp->position.x, 3));
            visit(6, &lamp->areaRotation.x, 3, ANGLE);
            for (int row = 0; row < 3; ++row) // angles and matrix are computed from each other in each frame
                visit(9 + 3 * row, lamp->areaMatrix[row], 3, ANGLE);
            return;
        }
        auto *model = kind == VN_CHAP_WAVES ? static_cast<wave_list_struct *>(record)->icon
                                            : static_cast<__VN_Model *>(record);
        // A wave without an icon has no place, so nothing is visited.
        if (!model)
            return;
        // Visited together, a width of 1000 would allow 0.002 on a thickness of 0.001, and a
        // change of the thickness would go unnoticed.
        for (int axis = 0; axis < 3; ++axis) // a flat object may be very wide
            visit(axis, &model->scal.x + axis, 1, 0);
        visit(3, &model->vrot.x, 3, ANGLE);
        // The axes are separate for a root, or an x of 10000 would hide a step of 0.01 in y.
        for (int axis = 0; !model->father && axis < 3; ++axis) // small steps count on each axis
            visit(6 + axis, &model->trans.x + axis, 1, 0);
        // Below a father the axes share one tolerance, since converting from world space mixes
        // them. The numbers 6 to 8 are the same as for a root, so the bits keep their meaning when
        // the father changes.
        if (model->father)
            visit(6, &model->trans.x, 3, reachOf(*model));
        visit(9, model->pathParam, 2, ANGLE);
        visit(11, &model->cComp[0].x, 3, ANGLE);
        visit(14, &model->cComp[1].x, 3, ANGLE);
        visit(17, &model->matte, 1, ANGLE); // the value of a branch is passed on to its descendants
        if (model->invKin)
            visit(18, &model->invKin->prot.x, 3, ANGLE);
    }

    // Calls visit(index, number, size) for each number
    template <class Visit>
    void eachNumber(Visit visit) const
    {
        eachPart([&](int first, float *values, int count, float size) {
            // The largest value of the part raises the size for all its values, so a small one
            // gets the tolerance of its neighbours.
            size = std::max(size, largest(values, count));
            for (int i = 0; i < count; ++i)
                visit(size_t(first + i), values[i], size);
        });
    }

    uint32_t *marks() const
    {
        // Null tells the callers that this kind has no marks to keep.
        return kind == VN_CHAP_MODELS ? &static_cast<__VN_Model *>(record)->changed : nullptr;
    }

    // Compares addresses, not values. isOfPlace uses it to find out whether a setting is one of
    // the numbers visited here.
    bool has(const void *number) const
    {
        bool isFound = false;
        eachPart([&](int, const float *values, int count, float) {
            isFound |= number >= values && number < values + count;
        });
        return isFound;
    }
};

// Gives a single field the interface of KnownRecord, with the one number 0.
struct Setting {
    void *record;
    vn_Field field;

    // Reads the field anew at each conversion. A visitor that has written to the field therefore
    // sees the new value, as with the float references of KnownRecord.
    operator double() const { return vn_fieldNumber(record, field, /*index=*/0); }
    static uint32_t *marks() { return nullptr; }
    template <class Visit>
    void eachNumber(Visit visit) const
    {
        // With a size of 0.0, the values themselves set the tolerance.
        visit(size_t(0), *this, 0.0);
    }
};

} // namespace

static void *objectOf(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE ? static_cast<void *>(elem->data) : nullptr;
}

static void *recordOf(int chapter, const __VN_Elem *elem, const vn_CurveTarget &target)
{
    // Elements of the scenes chapter aren't asked for an object: their settings are those of the
    // one VN_defaultControl.
    void *object = chapter == chapters::scenes ? &VN_defaultControl : objectOf(elem);
    return object ? target.table->recordOf(object) : nullptr;
}

// Calls visit(known values, their place in memory, chapter, element) for all existing objects
template <class Values, class Visit>
void vn_KnownValues::eachKnown(Values &values, const VN_ElemDict &dict, Visit visit)
{
    for (size_t k = 0; k < std::size(kinds); ++k) {
        const int chapter = VN_cid.id[kinds[k]];
        const VN_ElemList &list = dict.chapters[chapter];
        // Elements created after the last updateLists have no entry yet and are passed over.
        // Entries of deleted elements are skipped but stay in the list.
        for (size_t i = 0; i < std::min(values.transformations[k].size(), size_t(list.nbElems)); ++i)
            if (void *object = objectOf(list.elems[i]))
                visit(values.transformations[k][i], KnownRecord{kinds[k], object}, chapter, list.elems[i]);
    }
    for (auto &setting : values.settings) {
        const VN_ElemList &list = dict.chapters[setting.chapter];
        // The element of a kept setting may be gone, so its index is checked against the present
        // list.
        const __VN_Elem *elem = setting.element < list.nbElems ? list.elems[setting.element] : nullptr;
        if (void *record = elem ? recordOf(setting.chapter, elem, *setting.target) : nullptr)
            visit(setting, Setting{record, setting.target->field}, setting.chapter, elem);
    }
}

// ---- Animated settings

// The setting that a curve or expression at the other end of a relation writes; null: none
static const vn_CurveTarget *targetOf(const VN_ElemDict &dict, const VN_ARelation &relation)
{
    int id = relation.id, type = 0, group, rule, component;
    if (id == VN_REL_EXPRESSION_LINK && relation.chapter != chapters::expressions)
        return nullptr; // leads to something that the expression reads
    if (id == VN_REL_EXPRESSION_LINK && relation.data) {
        type = static_cast<const VN_ExprRelData *>(relation.data)->fcvType;
        // The relation to an expression has the same id whatever it writes, so the id that
        // vn_curveTarget needs is derived from the curve type. The last three results are unused.
        VN_attdictGetInfoFromFcurve(&VN_ATD, type, &id, &group, &rule, &component);
    } else if (relation.chapter == chapters::animation && !vn_isAnimFileRelation(id)) {
        // A relation to an animation file leads to no curve of its own and is left out. For a
        // curve, the relation's own id already fits, and the curve gives the type.
        const VN_ElemList &curves = dict.chapters[relation.chapter];
        const auto *curve = relation.elem >= 0 && relation.elem < curves.nbElems
                                ? vn_curveOf(curves.elems[relation.elem])
                                : nullptr;
        type = curve ? curve->type : 0;
    }
    const vn_CurveTarget *target = type > 0 ? vn_curveTarget(id, type) : nullptr;
    // A target without a table gives no way to a record, so it can't be tracked.
    return target && target->table ? target : nullptr;
}

static bool isOfPlace(int chapter, const __VN_Elem *elem, const vn_CurveTarget &target)
{
    const auto kind = std::ranges::find(kinds, chapter, [](VN_ChapKind kind) { return VN_cid.id[kind]; });
    void *object = kind != std::end(kinds) ? objectOf(elem) : nullptr;
    const auto *record = object ? static_cast<const char *>(target.table->recordOf(object)) : nullptr;
    // Numbers of a place are already tracked in `transformations`. As settings too, they would
    // have two entries with separate bits and tolerances.
    return record && KnownRecord{*kind, object}.has(record + target.field.offset);
}

// Settings that aren't animated any more are kept, since undo may restore their curves.
void vn_KnownValues::updateLists(const VN_ElemDict &dict)
{
    // The lists never shrink here, so indices stay valid and entries of vanished elements survive.
    for (size_t k = 0; k < std::size(kinds); ++k)
        transformations[k].resize(
            std::max(transformations[k].size(), size_t(dict.chapters[VN_cid.id[kinds[k]]].nbElems)));
    // The search through all relations runs only if the dictionary's change count differs from
    // that of the last search.
    if (std::exchange(changes, dict.changes) == dict.changes)
        return;

    const auto order = [](const vn_KnownSetting &setting) {
        // The known values are left out of the key, so two relations that write the same setting
        // count as one.
        return std::tuple(setting.chapter, setting.element, setting.target);
    };
    std::vector<vn_KnownSetting> ownSettings;
    for (int chapter = 0; chapter < dict.nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict.chapters[chapter]))
            for (VN_ARelation &relation : vn_relations(elem->forward))
                if (const auto *target = targetOf(dict, relation);
                    target && !isOfPlace(chapter, elem, *target))
                    ownSettings.push_back({{}, chapter, elem->index, target});
    // Both `unique` and `set_union` need sorted input. `settings` is sorted already, being the
    // result of an earlier union.
    std::ranges::sort(ownSettings, {}, order);
    // `unique` returns the leftover tail, whose beginning is the end of the useful part.
    const auto last = std::ranges::unique(ownSettings, {}, order).begin();
    std::vector<vn_KnownSetting> merged;
    std::ranges::set_union(settings, std::ranges::subrange(ownSettings.begin(), last),
                           std::back_inserter(merged), {}, order,
                           order); // if equal, the first range counts, whose values are known
    settings = std::move(merged);
}

// ---- The values in files

// Differences from rounding don't count, since constraints and chains don't give exactly the same values again.
template <class Number>
static bool isSame(std::type_identity_t<Number> a, Number b, Number size)
{
    // Example: 0.0005 and 0 are the same at a size of 500, where the tolerance is 0.001, but not
    // at a size of 0, where it is a billionth.
    return std::fabs(a - b) <= Number(2e-6) * std::max({size, std::fabs(a), std::fabs(b)});
}

// Makes the present numbers the saved ones and drops the bits. lastResults may stay as they are,
// since they count only together with a bit.
template <class Known, class Numbers>
static void markSaved(Known &known, const Numbers &numbers)
{
    known.record = numbers.record;
    known.timedSinceSave = known.timedInCommand = 0;
    numbers.eachNumber([&](size_t i, const auto &number, auto) { known.saved[i] = number; });
}

void vn_KnownValues::noteSaved(const VN_ElemDict &dict, const vn_ElemChoice &written)
{
    // The user's values must be in place, or a result that "+=" has added to would be recorded as
    // saved.
    VN_CHECK(vn_hasUsersValues(&dict));
    // Later on vn_PassingTime keeps the time. Setting it again here could hide that the next
    // evaluation is at another time.
    if (!isInUse())
        time = vn_evaluatedTime();
    updateLists(dict);
    eachKnown(*this, dict, [&](auto &known, const auto &numbers, int chapter, const __VN_Elem *elem) {
        // An empty choice means that everything was written.
        if (!written || written(chapter, elem))
            markSaved(known, numbers);
    });
}

void vn_KnownValues::noteUsersSaved(const VN_ElemDict &dict, const vn_ElemChoice &written)
{
    eachKnown(*this, dict, [&](auto &known, const auto &numbers, int chapter, const __VN_Elem *elem) {
        // Here the choice must be given, and an entry that belonged to another object is left
        // alone.
        if (known.record != numbers.record || !written(chapter, elem))
            return;
        numbers.eachNumber([&](size_t i, const auto &number, auto size) {
            // A number given by time keeps its former saved value and its bit. Example: with 2
            // saved and 7 given by time, `saved` stays 2; if the user has then set 4, it becomes
            // 4.
            if (!(known.timedSinceSave >> i & 1 && isSame(number, known.lastResults[i], size)))
                known.saved[i] = number;
        });
    });
}

// Starts afresh: what is in memory now counts as saved, and settings that were kept merely for
// undo are dropped.
void vn_KnownValues::noteSaved(const VN_ElemDict &dict)
{
    *this = {};
    noteSaved(dict, nullptr);
}

// Needed because comparing can't reveal an edit that happens to give the same value as time did.
// Without the bits, such a value counts as the user's.
void vn_KnownValues::noteSetByUser(const VN_ElemDict &dict, const __VN_Elem *elem)
{
    eachKnown(*this, dict, [&](auto &known, const auto &, int, const __VN_Elem *owner) {
        if (owner == elem)
            known.timedSinceSave = known.timedInCommand = 0;
    });
}

void vn_KnownValues::beginCommand(const VN_ElemDict &dict)
{
    if (!isInUse())
        noteSaved(dict);
    // The new number alone makes the command data of all entries outdated, as they hold an older
    // one. They are cleared when time first changes something in this command.
    ++command;
}

// ---- Undo and redo

template <class Known>
static const vn_CurveTarget *settingOf(const Known &known)
{
    // Entries of places have no `target` and give null. Together with the record, this makes a key
    // that separates the settings of one record from each other and from its place.
    if constexpr (requires { known.target; })
        return known.target;
    else
        return nullptr;
}

std::vector<vn_MovedNumbers> vn_KnownValues::movedInCommand(const VN_ElemDict &dict) const
{
    std::vector<vn_MovedNumbers> moved;
    // Saves the walk over all objects when time has moved nothing in this command.
    if (lastMoving != command)
        return moved;
    eachKnown(*this, dict, [&](const auto &known, const auto &numbers, int, const __VN_Elem *) {
        if (known.command != command || known.record != numbers.record)
            return;
        // Collects the bits of numbers that time moved in this command and that nobody has changed
        // since, for use after a redo.
        uint32_t after = 0;
        numbers.eachNumber([&](size_t i, const auto &number, auto size) {
            if (isSame(number, known.lastResults[i], size))
                after |= known.timedInCommand & uint32_t(1) << i;
        });
        // The third member covers the state before the command: numbers that time moved in it and
        // that already belonged to time when it began.
        moved.push_back({known.record, settingOf(known), known.timedAtStart & known.timedInCommand, after});
    });
    // noteRestored searches with the same key by lower_bound, which needs this order.
    std::ranges::sort(moved, {},
                      [](const vn_MovedNumbers &one) { return std::pair(one.record, one.setting); });
    return moved;
}

void vn_KnownValues::noteRestored(const VN_ElemDict &dict, const std::vector<vn_MovedNumbers> &moved,
                                  bool redo)
{
    if (moved.empty())
        return;
    eachKnown(*this, dict, [&](auto &known, const auto &numbers, int, const __VN_Elem *) {
        const auto key = std::pair<const void *, const vn_CurveTarget *>(numbers.record, settingOf(known));
        const auto match = std::ranges::lower_bound(
            moved, key, {}, [](const vn_MovedNumbers &one) { return std::pair(one.record, one.setting); });
        // lower_bound gives the first entry that isn't smaller, which may belong to another record
        // or setting. An entry whose object has been exchanged isn't touched either.
        if (match == moved.end() || match->record != key.first || match->setting != key.second ||
            known.record != key.first)
            return;
        // Example: time had brought a number to 3, and the command went on to a frame where it is
        // 5. Both masks have its bit, so the 3 after undo and the 5 after redo both count as given
        // by time.
        const uint32_t timed = redo ? match->after : match->before;
        known.timedSinceSave |= timed;
        numbers.eachNumber([&](size_t i, const auto &number, auto) {
            // The restored number becomes the last result. Otherwise it would differ from the
            // recorded one and look like an edit by the user.
            if (timed >> i & 1)
                known.lastResults[i] = number;
        });
    });
}

// ---- Former values

static vn_WithoutTime::Value valueAt(float &number)
{
    // Describes a plain float as a field at offset 0, so that the destructor can restore places
    // and settings in the same way.
    return {&number, {0, vn_FieldType::Float, 1}, number};
}

static vn_WithoutTime::Value valueAt(const Setting &setting)
{
    return {setting.record, setting.field, setting};
}

vn_WithoutTime::vn_WithoutTime(const VN_ElemDict *dict, Since since, const vn_ElemChoice &choice)
{
    const vn_KnownValues *values = vn_trackedValues(dict);
    // For a command in which time has moved nothing, there is nothing to put back.
    if (!values || (since == COMMAND && values->lastMoving != values->command))
        return;
    vn_KnownValues::eachKnown(
        *values, *dict, [&](const auto &known, const auto &numbers, int chapter, const __VN_Elem *elem) {
            if (known.record != numbers.record || (since == COMMAND && known.command != values->command) ||
                (choice && !choice(chapter, elem)))
                return;
            // The mask and the former values must be of the same kind: bits since the save go with
            // `saved`, bits of the command with commandStart.
            const uint32_t moved = since == SAVE ? known.timedSinceSave : known.timedInCommand;
            const auto &former = since == SAVE ? known.saved : known.commandStart;
            numbers.eachNumber([&](size_t i, auto &number, auto size) {
                // Against the file, rounding alone is also undone: 1.000001 becomes the saved 1
                // again, even without a bit. Against the start of the command, only what time has
                // moved is put back.
                const bool isGiven = moved >> i & 1 && isSame(number, known.lastResults[i], size),
                           isRounded = since == SAVE && isSame(number, former[i], size);
                if (number == former[i] || !(isGiven || isRounded))
                    return;
                // The present value must be recorded before the next statement overwrites it.
                currentValues.push_back(valueAt(number));
                vn_fieldSetNumber(currentValues.back().record, currentValues.back().field, /*index=*/0,
                                  former[i]);
            });
        });
}

vn_WithoutTime::~vn_WithoutTime()
{
    // Goes backwards, so that if the same field was recorded twice, its oldest value is written
    // last.
    for (size_t i = currentValues.size(); i-- > 0;)
        vn_fieldSetNumber(currentValues[i].record, currentValues[i].field, /*index=*/0,
                          currentValues[i].number);
}

// ---- Evaluations

bool vn_PassingTime::isUnderWay = false;

// An evaluation can start another one. Only the outermost keeps records, and its comparison
// includes what the inner ones have changed.
vn_PassingTime::vn_PassingTime(float time)
    : isOutermost(!std::exchange(isUnderWay, true)), dict(vn_currentDict())
{
    if (isOutermost && !VN_glbAnim.simulating) // the result of a simulation belongs to its command
        values = vn_trackedValues(dict);
    // Without `values`, the destructor merely resets isUnderWay.
    if (!values)
        return;
    // Stores the new time and compares it with the old one, at a size of at least 1 so that
    // rounding near frame 0 doesn't count.
    isOther = !isSame(std::exchange(values->time, time), time, 1.0f);
    values->updateLists(*dict);
    vn_KnownValues::eachKnown(
        *values, *dict, [this](auto &known, const auto &numbers, int, const __VN_Elem *) {
            // Another object has taken this entry. Its values before the evaluation count as
            // saved, so that time isn't credited with the difference between two objects.
            if (known.record != numbers.record)
                markSaved(known, numbers);
            // If the time is the same and no number belongs to time, the destructor compares
            // nothing and needs no copy.
            if (isOther || known.timedSinceSave)
                numbers.eachNumber([&](size_t i, const auto &number, auto) { known.before[i] = number; });
            if (const uint32_t *marks = numbers.marks())
                known.marks = *marks;
        });
}

// If the scene is evaluated again at the same time, only values that time had changed before can change by time. All
// other changes result from what the user does.
vn_PassingTime::~vn_PassingTime()
{
    // Must come before the returns, or no later evaluation would count as outermost. An inner one
    // leaves the flag set for the outer one.
    isUnderWay = !isOutermost;
    // The evaluation may have changed the current dictionary or its tracking, and the notes from
    // the constructor would then not fit.
    if (!values || dict != vn_currentDict() || values != vn_trackedValues(dict))
        return;
    const vn_WithUsersValues users(dict); // "+=" adds to the user's value
    vn_KnownValues::eachKnown(
        *values, *dict, [this](auto &known, const auto &numbers, int, const __VN_Elem *) {
            if (known.record != numbers.record)
                return;
            // Stands before the next return because the marks must be put back even if no number
            // can have been moved by time.
            if (uint32_t *marks = numbers.marks()) // evaluations also mark models, for example by their skins
                *marks = known.marks;
            if (!isOther && !known.timedSinceSave)
                return;
            numbers.eachNumber([&](size_t i, const auto &number, auto size) {
                const auto before = known.before[i];
                if (number == before)
                    return;
                const uint32_t bit = uint32_t(1) << i;
                // Tells whether the number stood as time had left it when this evaluation began.
                // If not, somebody has changed it since.
                const bool isAsLeft = isSame(before, known.lastResults[i], size);
                if (!isOther && !(known.timedSinceSave & bit && isAsLeft))
                    return;
                // The first change within a command replaces the old command number and clears the
                // bits that belonged to it.
                if (std::exchange(known.command, values->command) != values->command)
                    known.timedInCommand = known.timedAtStart = 0;
                // The start value is recorded at the first change and again after an edit in
                // between. When time moves a number from 1 to 3 to 5, the start stays 1; if the
                // user sets 4 after the 3, it becomes 4.
                if (!(known.timedInCommand & bit && isAsLeft)) {
                    known.commandStart[i] = before;
                    known.timedAtStart &= ~bit;
                    // Notes whether the start value itself came from time, so that after undo it
                    // isn't taken for the user's.
                    known.timedAtStart |= isAsLeft ? known.timedSinceSave & bit : 0;
                }
                known.lastResults[i] = number;
                // Commands are compared exactly, files only up to rounding. But many steps as small as rounding errors
                // can also lead away from the value in the file.
                const bool leavesFile =
                    isSame(before, known.saved[i], size) && !isSame(number, known.saved[i], size);
                // Example at a size of 1: saved 1, before 1.0000015, now 1.0000025. The step is
                // within the tolerance of 0.000002, but it leaves the range around the saved
                // value, so the bit is set.
                if (leavesFile || !isSame(number, before, size))
                    known.timedSinceSave |= bit;
                // Any exact difference counts here, even one that is only rounding for the file.
                known.timedInCommand |= bit;
                values->lastMoving = values->command;
            });
        });
}
