/*
 * Records for each model, camera, light and wave where it stood when saved and which numbers of
 * its place time has moved since. vn_PassingTime copies the numbers before an evaluation and
 * compares them afterwards; what differs gets its bit in `moved` and its result in `left`. A
 * number is ascribed to time while its bit is set and it still equals `left` within rounding, so
 * an edit by the user takes it back without any call. vn_PlacesAsSaved uses this to put the saved
 * numbers into the objects for a while. The entries are found by kind and element index, and their
 * object pointer shows whether they still belong to the same object.
 */
#include "core/database/known_places.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/saved_state.h"
#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/model.h"

// The position in this list is the first index of vn_KnownPlaces::all, whose four entries must
// match it.
static constexpr VN_ChapKind kinds[] = {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES};

// visit(number of the first, values, count)
template <class Visit>
static void eachPart(VN_ChapKind kind, void *object, Visit visit)
{
    // The numbers index the arrays of vn_KnownPlace and are bit positions in its masks, so they
    // must stay below 20. The highest is 19, the last of the three values from 17 on.
    if (kind == VN_CHAP_CAMERAS) {
        auto *camera = static_cast<VN_Camera *>(object);
        visit(0, &camera->position.x, 3);
        visit(3, &camera->interest.x, 3);
        return visit(6, &camera->rotation.x, 3);
    }
    if (kind == VN_CHAP_LIGHTS) {
        auto *lamp = static_cast<light *>(object);
        visit(0, &lamp->position.x, 3);
        return visit(3, &lamp->interest.x, 3);
    }
    auto *model = kind == VN_CHAP_WAVES ? static_cast<wave_list_struct *>(object)->icon
                                        : static_cast<__VN_Model *>(object);
    if (!model)
        return;
    visit(0, &model->scal.x, 3);
    visit(3, &model->vrot.x, 3);
    visit(6, &model->trans.x, 3);
    visit(9, model->pathParam, 2);
    visit(11, &model->cComp[0].x, 3);
    visit(14, &model->cComp[1].x, 3);
    if (model->invKin)
        visit(17, &model->invKin->prot.x, 3);
}

template <class Visit>
static void eachNumber(VN_ChapKind kind, void *object, Visit visit)
{
    eachPart(kind, object, [&](int first, float *values, int count) {
        for (int i = 0; i < count; ++i)
            visit(size_t(first + i), values[i]);
    });
}

// Rounding isn't a move: constraints and chains come back a little differently.
static bool isSame(float a, float b)
{
    // The tolerance is absolute below 1 and relative above: 0.000002 near zero, but 0.002 at 1000.
    return std::fabs(a - b) <= 2e-6f * std::max({1.0f, std::fabs(a), std::fabs(b)});
}

static void *objectOf(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE ? static_cast<void *>(elem->data) : nullptr;
}

// visit(kind, object, its place), of all live objects
template <class Places, class Visit>
static void eachPlace(Places &all, const VN_ElemDict &dict, Visit visit)
{
    for (size_t k = 0; k < std::size(kinds); ++k) {
        const VN_ElemList &list = dict.chapters[VN_cid.id[kinds[k]]];
        // Elements may have been added since the last makeRoom, so the shorter of the two lists is
        // the limit.
        for (size_t i = 0; i < std::min(all[k].size(), size_t(list.nbElems)); ++i)
            if (void *object = objectOf(list.elems[i]))
                visit(kinds[k], object, all[k][i]);
    }
}

static void makeRoom(std::array<std::vector<vn_KnownPlace>, 4> &all, const VN_ElemDict &dict)
{
    // The lists only grow here, so an entry keeps its index and what is known of it.
    for (size_t k = 0; k < std::size(kinds); ++k)
        all[k].resize(std::max(all[k].size(), size_t(dict.chapters[VN_cid.id[kinds[k]]].nbElems)));
}

static void settle(VN_ChapKind kind, void *object, vn_KnownPlace &place)
{
    // This also clears both masks: from now on nothing counts as moved by time.
    place = {};
    place.object = object;
    eachNumber(kind, object, [&](size_t number, float value) { place.saved[number] = value; });
}

void vn_KnownPlaces::noteSaved(const VN_ElemDict &dict)
{
    // Without clearing, entries of the former scene would outlast makeRoom, which keeps what
    // exists.
    for (std::vector<vn_KnownPlace> &places : all)
        places.clear();
    makeRoom(all, dict);
    eachPlace(all, dict, settle);
    time = vn_evaluatedTime();
}

// A camera and its interest are two elements of one object, which is written once.
void vn_KnownPlaces::noteSaved(int chapter, const __VN_Elem *elem)
{
    for (size_t k = 0; k < std::size(kinds); ++k) {
        void *object = chapter == VN_cid.id[kinds[k]] ? objectOf(elem) : nullptr;
        // An entry that holds another object is left alone; the next evaluation settles it.
        const auto note = [&](vn_KnownPlace &place) {
            if (place.object == object)
                settle(kinds[k], object, place);
        };
        // The same camera can stand under two indices, so the whole list is searched for it. A
        // model is looked up directly by its index.
        if (object && kinds[k] != VN_CHAP_MODELS)
            std::ranges::for_each(all[k], note);
        else if (object && size_t(elem->index) < all[k].size())
            note(all[k][size_t(elem->index)]);
    }
}

void vn_KnownPlaces::beginCommand(const VN_ElemDict &dict)
{
    // `moved` stays, since it counts from the last save and not from the command.
    makeRoom(all, dict);
    time = vn_evaluatedTime();
    for (std::vector<vn_KnownPlace> &places : all)
        for (vn_KnownPlace &place : places)
            place.movedNow = 0;
}

// Numbers of its place that time has moved, and nobody since
static uint32_t givenOf(VN_ChapKind kind, void *object, const vn_KnownPlace &place)
{
    uint32_t given = 0;
    if (place.object == object && place.moved)
        eachNumber(kind, object, [&](size_t number, float value) {
            // The shift binds before the `&`. With bit 3 set in `moved` and an unchanged value, 1
            // & 1 is shifted back to 8; if the user has changed the value, the result is 0.
            given |= (place.moved >> number & uint32_t(isSame(value, place.left[number]))) << number;
        });
    return given;
}

vn_KnownPlaces::Given vn_KnownPlaces::given(int chapter, const __VN_Elem *elem) const
{
    for (size_t k = 0; k < std::size(kinds); ++k)
        if (chapter == VN_cid.id[kinds[k]] && size_t(elem->index) < all[k].size() && elem->data.object) {
            const vn_KnownPlace &place = all[k][size_t(elem->index)];
            // movedNow is returned without comparing the present values, unlike the first mask.
            return {givenOf(kinds[k], elem->data.object, place),
                    place.object == elem->data.object ? place.movedNow : 0};
        }
    return {};
}

vn_PlacesAsSaved::vn_PlacesAsSaved(const VN_ElemDict *dict)
{
    const vn_KnownPlaces *places = vn_savedStateKnown(dict);
    if (!places)
        return;
    eachPlace(places->all, *dict, [this](VN_ChapKind kind, void *object, const vn_KnownPlace &place) {
        if (place.object != object)
            return;
        const uint32_t given = givenOf(kind, object, place);
        eachNumber(kind, object, [&](size_t number, float &value) {
            const float saved = place.saved[number];
            // Values that differ from the file merely by rounding are put back too, so they are
            // seen exactly as saved. Example: saved 5, left at 8 by time. A present 8 becomes 5
            // until the destructor runs, but a 9 set by the user stays.
            if (value != saved && (given >> number & 1 || isSame(value, saved)))
                now.push_back({&value, std::exchange(value, saved)});
        });
    });
}

vn_PlacesAsSaved::~vn_PlacesAsSaved()
{
    // The pointers lead into the objects, so none of these may be freed while this instance lives.
    for (const auto &[place, value] : now)
        *place = value;
}

// ---- Evaluations

vn_PassingTime::vn_PassingTime(float time) : dict(vn_currentDict())
{
    places = dict ? vn_savedStateKnown(dict) : nullptr;
    // With `places` null, the destructor does nothing either.
    if (!places || VN_glbAnim.simulating) { // what a run leaves is that of the command
        places = nullptr;
        return;
    }
    // The new time is stored at once, so a second evaluation at the same time finds isOther false.
    isOther = !isSame(std::exchange(places->time, time), time);
    makeRoom(places->all, *dict);
    eachPlace(places->all, *dict, [this](VN_ChapKind kind, void *object, vn_KnownPlace &place) {
        // An object that is new at this index counts as saved with the values it has before the
        // evaluation.
        if (place.object != object)
            settle(kind, object, place);
        // Otherwise the destructor compares nothing for this object, and the copy would be wasted.
        if (isOther || place.moved)
            eachNumber(kind, object, [&](size_t number, float value) { place.before[number] = value; });
    });
}

// At the same time only what time has moved before is brought along. All else follows from what the user does.
vn_PassingTime::~vn_PassingTime()
{
    // The evaluation may have switched to another dictionary or ended the tracking; the entries
    // would then not fit.
    if (!places || dict != vn_currentDict() || places != vn_savedStateKnown(dict))
        return;
    const vn_UsersValues values(dict); // what "+=" adds to is his
    eachPlace(places->all, *dict, [this](VN_ChapKind kind, void *object, vn_KnownPlace &place) {
        if (place.object != object || !(isOther || place.moved))
            return;
        uint32_t changed = 0;
        eachNumber(kind, object, [&](size_t number, float value) {
            // At the same time, a change of a number without a bit is the user's and is passed
            // over. If bit 0 alone is set, only number 0 can get a new `left`.
            if (isSame(value, place.before[number]) || !(isOther || place.moved >> number & 1))
                return;
            changed |= uint32_t(1) << number;
            place.left[number] = value;
        });
        place.moved |= changed;
        place.movedNow |= isOther ? changed : 0;
    });
}
