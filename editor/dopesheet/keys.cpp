// Edits the keys in the zone of the dope sheet.

#include "editor/dopesheet/keys.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "editor/dopesheet.h"
#include "editor/dopesheet/clipboard.h"
#include "editor/dopesheet/each_curve.h"
#include "editor/ui/canvas.h"

// Calls work(curve) once for each curve of the zone's row, as a curve can animate several objects.
template <class Work>
static void eachFcurve(Work work)
{
    // Without this set, a curve shared by two objects would get each edit twice: a move by 5
    // frames would shift its keys by 10.
    std::set<const fcurve *> visited;
    vn_dopeEachCurve(vn_dopeZoneRow,
                     [&](const vn_DopeItem &, const vn_DopeRelation &, const vn_DopeCurve &curve) {
                         fcurve *fcv = vn_dopeFcurve(curve);
                         if (fcv && visited.insert(fcv).second)
                             work(fcv);
                     });
}

// Calls work(curve) for the curves of the same parameters in the rest of the hierarchy, where linked keys follow.
template <class Work>
static void eachLinkedFcurve(Work work)
{
    // Only models have a hierarchy to search here. For a zone on another chapter, or an element
    // that can't be found, no work is done.
    const vn_DopeItem &shown = vn_itemOf(vn_dopeZoneRow);
    const __VN_Elem *elem = vn_dopeElem(shown.chapter, shown.elem);
    if (shown.chapter != chapters::models || !elem)
        return;

    // The curves of the zone's row go in first. vn_dopeMoveKeys and VN_DOPE_CLEAR treat them
    // through eachFcurve, so they must not come up again as linked ones.
    std::set<const fcurve *> visited;
    std::set<std::pair<int, int>> kinds; // relation and type of curve
    vn_dopeEachCurve(vn_dopeZoneRow,
                     [&](const vn_DopeItem &, const vn_DopeRelation &, const vn_DopeCurve &curve) {
                         if (const fcurve *fcv = vn_dopeFcurve(curve)) {
                             visited.insert(fcv);
                             kinds.insert({curve.relation, fcv->type});
                         }
                     });

    for (const __VN_Elem *other : vn_liveElements(vn_currentDict()->chapters[chapters::models])) {
        // The zone's own element passes this test too; `visited` then holds back the curves that
        // belong to the row.
        if (other->hierRoot != elem->hierRoot)
            continue;
        for (const VN_ARelation &rel : vn_relations(other->forward)) {
            fcurve *fcv = vn_dopeFcurve({rel.id, rel.chapter, rel.elem, rel.serial});
            // The insertion has to stay the last test, because it has a side effect: only curves
            // that pass all the others are recorded as visited. A curve with the same relation but
            // another type isn't in `kinds` and is skipped.
            if (!fcv || vn_isAnimFileRelation(rel.id) || !kinds.count({rel.id, fcv->type}) ||
                !visited.insert(fcv).second)
                continue;
            work(fcv);
        }
    }
}

// ---- New times

void vn_dopeSnapKey(VN_Fcvkey *key)
{
    // The way to the frame and back drops the part of the time that lies between frames. Without
    // the setting, the key keeps its exact time.
    if (VN_glbAnim.dopeSnapKeys)
        key->time = VN_frameToSec(VN_fkeyFrame(key));
}

namespace
{
// How the times of keys change; times are in seconds
struct TimeChange {
    // `end` itself is outside: a zone from 10 to 20 holds the keys of frames 10 to 19.
    int start, end;     // frames of the zone
    float pivot, scale; // times are scaled by `scale`, with the pivot fixed
    float offset;       // added to the times of keys that aren't scaled
    bool scales, pushesBefore, pushesAfter;

    bool isInside(const VN_Fcvkey &key) const
    {
        // The test uses the frame that shows the key, not its time, so a key between frames
        // belongs to the same frame here as in the other edits.
        const int frame = VN_fkeyFrame(&key);
        return frame >= start && frame < end;
    }
    // Outside the zone, only the push flags decide. Inside, every key follows a plain move, but
    // scaling leaves locked keys and path keys at their times.
    bool moves(const VN_Fcvkey &key) const
    {
        // In an empty zone (start equal to end) no key is inside, and all keys from `start` on
        // count as being after it. vn_dopeMoveLaterKeys relies on this.
        if (!isInside(key))
            return VN_fkeyFrame(&key) < start ? pushesBefore : pushesAfter;
        const int type = vn_fkeyType(key);
        return !scales || (type != VN_KEY_LOCKED && type != VN_KEY_PATH);
    }
};
struct MovedKey {
    VN_Fcvkey key;
    bool moved;
};
} // namespace

static void move(VN_Fcvkey *key, const TimeChange &change)
{
    // Decided before the time changes, since the new time could lie on the other side of a zone
    // limit.
    const bool isScaled = change.isInside(*key) && change.scales;
    // With snapping on, the key first goes to its whole frame, so that the distance to the pivot
    // is measured from there.
    vn_dopeSnapKey(key);
    if (isScaled) {
        // Example: the right edge of a zone from 10 to 20 is dragged to 30, so the scale is 2 with
        // the pivot at 10. A key at frame 15 comes to 10 + 5 * 2 = 20.
        key->time = change.pivot + (key->time - change.pivot) * change.scale;
        // A slope is a change of value per time, so it shrinks as the time grows: at scale 2, a
        // slope of 4 becomes 2 and the curve keeps its form. The test for a scale above 0 also
        // prevents a division by zero when the zone is squeezed to nothing.
        if (change.scale > 0 && key->slopeFlags & VN_SLOPE_SET_BY_USER) {
            key->leftSlope /= change.scale;
            key->rightSlope /= change.scale;
        }
    } else {
        // Pushed keys outside a scaled zone come here as well: they shift as a block and keep
        // their distances.
        key->time += change.offset;
    }
    // Scaling can end between frames, as 3 frames * 1.5 = 4.5, so the key is snapped once more.
    vn_dopeSnapKey(key);
}

// Changes the times of a curve's keys. If two keys come to the same frame, the moved one replaces the other. Returns
// true if keys were lost.
static bool retime(fcurve *fcv, const TimeChange &change, bool onlyLinked)
{
    if (fcv->nbKeys <= 0)
        return false;

    // With onlyLinked, keys without the structure flag stay where they are, even inside the zone.
    const auto moves = [&](const VN_Fcvkey &key) {
        return (!onlyLinked || key.keyType & VN_KEY_STRUCTURE) && change.moves(key);
    };
    // The work is done on copies that remember whether they moved, because the merge below needs
    // this; the curve's own keys stay unchanged until vn_fcurveSetKeys.
    std::vector<MovedKey> keys;
    for (int i = 0; i < fcv->nbKeys; ++i) {
        keys.push_back({fcv->keys[i], moves(fcv->keys[i])});
        if (keys.back().moved)
            move(&keys.back().key, change);
    }
    // These keys are shifted by the same rule, but they take no part in the merge below.
    for (int i = 0; i < fcv->nbDisplaced; ++i) // by simulated keys
        if (moves(fcv->displaced[i]))
            move(&fcv->displaced[i], change);

    // Moved keys may have passed others. The sort is stable, so keys with equal times stay in
    // their former order, and of two moved ones the later in the curve wins.
    std::stable_sort(keys.begin(), keys.end(),
                     [](const MovedKey &a, const MovedKey &b) { return a.key.time < b.key.time; });
    const auto areTogether = [](const VN_Fcvkey &a, const VN_Fcvkey &b) {
        // The keys are sorted, so `b` is never earlier than `a` and the difference needs no
        // absolute value.
        return VN_glbAnim.dopeSnapKeys ? VN_fkeyFrame(&a) == VN_fkeyFrame(&b) : b.time - a.time <= 1e-4f;
    };
    std::vector<VN_Fcvkey> kept;
    bool lastMoved = false;
    for (const MovedKey &each : keys) {
        // Two keys that are together both stay if neither has moved, so an edit elsewhere in the
        // curve doesn't thin them out. If one has moved, it wins in either order: it overwrites a
        // resting key before it, and a resting key after it is dropped.
        if (kept.empty() || !areTogether(kept.back(), each.key) || !(lastMoved || each.moved))
            kept.push_back(each.key);
        else if (each.moved)
            kept.back() = each.key;
        else
            continue;
        // A dropped key doesn't get here, so this flag always describes the last key in `kept`.
        lastMoved = each.moved;
    }

    const bool lost = kept.size() < keys.size();
    vn_fcurveSetKeys(fcv, kept.data(), int(kept.size()));
    VN_fcurveSortKeys(fcv);
    vn_fcurveSetChanged(fcv);
    return lost;
}

void vn_dopeMoveLaterKeys(fcurve *fcv, int first, float offset)
{
    // An empty zone at `first` with only pushesAfter set: keys before `first` rest, all others
    // shift by the offset. The pivot and scale aren't used.
    const TimeChange change = {first,
                               first,
                               /*pivot=*/0,
                               /*scale=*/0,
                               offset,
                               /*scales=*/false,
                               /*pushesBefore=*/false,
                               /*pushesAfter=*/true};
    retime(fcv, change, /*onlyLinked=*/false);
}

static TimeChange changeOf(vn_DopePart dragged, int newStart, int newEnd, bool push)
{
    const int start = VN_dopeSh.startFrame, end = VN_dopeSh.endFrame;
    TimeChange change = {};
    change.start = start;
    change.end = end;
    change.scales = dragged != vn_DopePart::INSIDE;
    // The edge opposite to the dragged one stays fixed.
    change.pivot = VN_frameToSec(dragged == vn_DopePart::LEFT_EDGE ? end : start);
    // A zone from 10 to 20 whose right edge goes to 25 gives 15 / 10 = 1.5. An empty zone would
    // divide by zero, so it gets 0.
    change.scale = end > start ? float(newEnd - newStart) / float(end - start) : 0;
    // Pushed keys follow the edge that moves: in the same example, those after the zone shift by 5
    // frames.
    const int offset = dragged == vn_DopePart::RIGHT_EDGE ? newEnd - end : newStart - start;
    change.offset = float(offset) / VN_frameRate;
    // Keys beyond a dragged edge follow it both ways, so they also close up when the zone shrinks.
    // If the whole zone is moved, only the keys on the side it moves towards give way.
    change.pushesAfter =
        push && (dragged == vn_DopePart::RIGHT_EDGE || (dragged == vn_DopePart::INSIDE && offset > 0));
    change.pushesBefore =
        push && (dragged == vn_DopePart::LEFT_EDGE || (dragged == vn_DopePart::INSIDE && offset < 0));
    return change;
}

void vn_dopeMoveKeys(vn_DopePart dragged, int newStart, int newEnd, bool push)
{
    if (!VN_dopeSh.zoneShown || dragged == vn_DopePart::NONE ||
        (newStart == VN_dopeSh.startFrame && newEnd == VN_dopeSh.endFrame))
        return;

    // The change, and both loops below, depend on the zone's old frames and row, so
    // vn_dopeShowZone may set the new frames only after them.
    const TimeChange change = changeOf(dragged, newStart, newEnd, push);
    // The cluster is closed below only if it was opened here; otherwise the edit stays part of the
    // one already open.
    const int opened = VN_historyOpenCluster();
    vn_historySaveDopeZone();
    bool lost = false;
    // `|=` calls retime for every curve. With `||`, the first loss would stop the remaining curves
    // from moving.
    eachFcurve([&](fcurve *fcv) { lost |= retime(fcv, change, /*onlyLinked=*/false); });
    eachLinkedFcurve([&](fcurve *fcv) { lost |= retime(fcv, change, /*onlyLinked=*/true); });
    if (opened)
        VN_historyCloseCluster();
    if (lost)
        displayStatusWarning("Moved keys have replaced others at the same frame");
    vn_dopeShowZone(vn_dopeZoneRow, newStart, newEnd);
    vn_dopeRequest(VN_DOPE_NEW_KEYS);
    vn_evaluatePresentFrame();
}

// ---- Operations

// Returns a time that separates the keys shown before the frame from all later ones.
static float startOf(int frame, const fcurve *fcv)
{
    const VN_Fcvkey *keys = fcv->keys, *end = keys + fcv->nbKeys;
    // The search halves the range each time, so the keys must be in order of time.
    const VN_Fcvkey *first =
        std::partition_point(keys, end, [=](const VN_Fcvkey &key) { return VN_fkeyFrame(&key) < frame; });
    // The aim is half a frame before the frame. The nearest keys then limit it: it is put just
    // above the last key shown earlier and just below the first one shown at the frame or later,
    // so a key between frames can't fall on the wrong side.
    float time = (float(frame) - 0.5f) / VN_frameRate;
    if (first != keys)
        time = std::max(time, std::nextafter(first[-1].time, HUGE_VALF));
    if (first != end)
        time = std::min(time, std::nextafter(first->time, -HUGE_VALF));
    return time;
}

void vn_dopeClearKeys(fcurve *fcv, int first, int end, bool onlyLinked)
{
    // Both limits come from startOf, so clearing 10 to 20 removes the keys shown at frames 10 to
    // 19 and keeps those at 20.
    VN_fcurveRemoveKeyBetweenTimes(fcv, /*start=*/0, startOf(first, fcv), startOf(end, fcv), onlyLinked);
    vn_fcurveSetChanged(fcv);
}

// Returns whether the relation has a switch. Expressions have it in the relation to their own element, not in those to
// elements that they read.
static bool hasSwitch(const VN_ARelation *rel)
{
    return rel->id != VN_REL_EXPRESSION_LINK || rel->chapter == chapters::expressions;
}

// Switches the relations on or off within the zone, by keys in the curve that each relation has for this. What is off
// up to an end of the film stays off if the film gets longer there.
static void setActive(bool active)
{
    const int first = VN_dopeSh.startFrame, last = VN_dopeSh.endFrame - 1;
    // In a film from 1 to 100, a zone with the frames 1 to 20 gives a range from minus infinity to
    // the time of frame 21.
    const float start = first > VN_frameStart ? VN_frameToSec(first) : -HUGE_VALF;
    const float end = last < VN_frameEnd ? VN_frameToSec(last + 1) : HUGE_VALF;
    vn_dopeEachCurve(
        vn_dopeZoneRow, [&](const vn_DopeItem &, const vn_DopeRelation &relation, const vn_DopeCurve &curve) {
            __VN_Elem *owner = vn_dopeElem(relation.chapter, relation.elem);
            vn_dopeEachRelation(owner, curve, [&](VN_ARelation *rel) {
                if (hasSwitch(rel))
                    vn_relationActiveRangeSetKey(rel, owner, relation.chapter, start, end, active);
            });
        });
    vn_elemdictSetChanged(vn_currentDict());
}

void VN_dopeItemOper(VN_DopeOper oper)
{
    if (!VN_dopeSh.zoneShown || !vn_currentDict())
        return displayStatusWarning("Mark the frames first: drag over a row of the sheet");
    // This relies on the order of the enum: each operation up to VN_DOPE_PASTE is refused for rows
    // that aren't single objects.
    if (oper <= VN_DOPE_PASTE && vn_itemOf(vn_dopeZoneRow).kind != vn_DopeKind::OBJECT)
        return displayStatusWarning("This works on the rows of single objects only.");

    // Opened only after the refusals above, which return without closing anything.
    const int opened = VN_historyOpenCluster();
    const int start = VN_dopeSh.startFrame, end = VN_dopeSh.endFrame;
    switch (oper) {
    case VN_DOPE_LINK:
    case VN_DOPE_UNLINK:
        eachFcurve([&](fcurve *fcv) {
            vn_fcvSetStructKeyState(fcv, startOf(start, fcv), startOf(end, fcv), oper == VN_DOPE_LINK);
        });
        break;
    case VN_DOPE_COPY:
        vn_dopeCopy();
        break;
    case VN_DOPE_CUT:
        // The copy has to come first, while the keys still exist.
        vn_dopeCopy();
        eachFcurve([&](fcurve *fcv) {
            // Clearing must precede the shift. With a zone from 10 to 20, a key at 25 moves to 15;
            // in the reverse order it would then be cleared with the zone.
            vn_dopeClearKeys(fcv, start, end, /*onlyLinked=*/false);
            vn_dopeMoveLaterKeys(fcv, end, VN_frameToSec(start - end));
        });
        break;
    case VN_DOPE_PASTE:
        vn_dopePaste();
        break;
    case VN_DOPE_CLEAR:
        eachFcurve([&](fcurve *fcv) { vn_dopeClearKeys(fcv, start, end, /*onlyLinked=*/false); });
        eachLinkedFcurve([&](fcurve *fcv) { vn_dopeClearKeys(fcv, start, end, /*onlyLinked=*/true); });
        break;
    case VN_DOPE_ACTIVATE:
    case VN_DOPE_DEACTIVATE:
        setActive(oper == VN_DOPE_ACTIVATE);
        break;
    }
    if (opened)
        VN_historyCloseCluster();

    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    vn_evaluatePresentFrame();
    vn_checkScene();
}

// ---- Switches

static vn_DopeState stateOf(int on, int all)
{
    // The test for ON comes first, so a row without any relations (0 of 0) counts as ON.
    return on == all ? vn_DopeState::ON : on == 0 ? vn_DopeState::OFF : vn_DopeState::MIXED;
}

// Calls visit(relation) for the relation from the model to its part, which switches the part as a whole.
static void eachToPart(const vn_DopeItem &item, const vn_DopeRelation &part,
                       const std::function<void(VN_ARelation *)> &visit)
{
    // A negative serial makes vn_dopeEachRelation compare the chapter and element too, as the
    // serial can't tell relations apart then.
    vn_dopeEachRelation(vn_dopeElem(item.chapter, item.elem),
                        {part.id, part.chapter, part.elem, /*serial=*/-1}, visit);
}

vn_DopeState vn_dopeState(const vn_DopeRow &row)
{
    int on = 0, all = 0;
    const auto count = [&](const VN_ARelation *rel) {
        on += rel->active != 0;
        ++all;
    };
    const vn_DopeItem &item = vn_itemOf(row);
    for (size_t r = 0; r < item.relations.size(); ++r) {
        const vn_DopeRelation &relation = item.relations[r];
        if (row.relation >= 0 && size_t(row.relation) != r)
            continue;
        // The relation to the part as a whole counts only if the row isn't limited to one curve.
        if (vn_dopeIsPart(relation.id) && row.curve < 0)
            eachToPart(item, relation, count);
        for (size_t c = 0; c < relation.curves.size(); ++c)
            if (row.curve < 0 || size_t(row.curve) == c)
                vn_dopeEachRelation(vn_dopeElem(relation.chapter, relation.elem), relation.curves[c], count);
    }
    return stateOf(on, all);
}

// Computes the model's shape again, as the last effect of a relation would stay after it is switched off.
static void updateShape(const vn_DopeRelation &relation)
{
    const __VN_Elem *elem = vn_dopeElem(relation.chapter, relation.elem);
    __VN_Model *model = vn_modelOf(elem, relation.chapter);
    constexpr int shaping[] = {VN_REL_QUICK_STRETCH, VN_REL_MODEL_ENVELOPE, VN_REL_CLUSTER_CENTRE,
                               VN_REL_CLUSTER_CENTRE_MATRIX};
    if (model && std::ranges::count(shaping, relation.id)) {
        VN_sceneUpdateTopolist();
        VN_modelReadjustDefinition(model);
    }
}

static void switchOne(const __VN_Elem *owner, VN_ARelation *rel, bool on)
{
    vn_relationSetActive(owner, rel, on);
    // The curve gets the same state as its relation, so the two don't disagree.
    if (fcurve *fcv = vn_dopeFcurve({rel->id, rel->chapter, rel->elem, rel->serial}))
        fcv->active = fcv->shown = on;
}

void vn_dopeSwitch(const vn_DopeRow &row)
{
    const vn_DopeItem &shown = vn_itemOf(row);
    const vn_DopeRelation *chosen = row.relation < 0 ? nullptr : &shown.relations[size_t(row.relation)];
    if (shown.kind != vn_DopeKind::OBJECT)
        return;
    if (chosen && chosen->id == VN_REL_MODEL_CLUSTER)
        return displayStatusWarning("To deactivate a cluster, use the Cluster dialogue");
    if (chosen && vn_dopeIsPart(chosen->id) && row.curve >= 0)
        return displayStatusWarning(chosen->id == VN_REL_SHAPE_ANIMATION
                                        ? "Deactivate shapes in the row of the relation type."
                                        : "Deactivate lattices in the row of the relation type.");

    // MIXED if only clusters are on, since this doesn't switch them
    const bool on = vn_dopeState(row) != vn_DopeState::ON;
    vn_dopeEachCurve(
        row, [&](const vn_DopeItem &, const vn_DopeRelation &relation, const vn_DopeCurve &curve) {
            if (relation.id == VN_REL_MODEL_CLUSTER)
                return;
            const __VN_Elem *owner = vn_dopeElem(relation.chapter, relation.elem);
            vn_dopeEachRelation(owner, curve, [&](VN_ARelation *rel) { switchOne(owner, rel, on); });
        });
    // The loop above reaches only relations with curves in the rows. The one that switches a part
    // as a whole belongs to the model, so it is switched here, for each member of the group.
    for (const int member : shown.members) {
        const vn_DopeItem &item = vn_dopeItems[size_t(member)];
        for (const vn_DopeRelation &part : item.relations)
            if (vn_dopeIsPart(part.id) && part.id != VN_REL_MODEL_CLUSTER &&
                (!chosen || vn_dopeIsLike(part, *chosen)))
                eachToPart(item, part, [&](VN_ARelation *rel) {
                    // The owner is the model's element, not the part, because eachToPart finds the
                    // relation in the model's list.
                    switchOne(vn_dopeElem(item.chapter, item.elem), rel, on);
                });
    }
    vn_elemdictSetChanged(vn_currentDict());
    if (!on) // in a loop of its own, so that the scene is sorted only once
        vn_dopeEachCurve(row, [](const vn_DopeItem &, const vn_DopeRelation &relation, const vn_DopeCurve &) {
            updateShape(relation);
        });
}
