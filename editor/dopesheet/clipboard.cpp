#include "editor/dopesheet/clipboard.h"

#include <algorithm>
#include <set>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/status.h"
#include "editor/dopesheet/each_curve.h"
#include "editor/dopesheet/keys.h"

namespace
{
struct CopiedCurve {
    const fcurve *source;          // only compared, as it may be gone
    std::string object, clusterName;
    int relation, attribute,
        type; // attribute: the relation to the curve itself; for a part, such as a cluster, it begins there
    int index;                     // among the curves of this type in the same relation
    std::vector<VN_Fcvkey> keys;   // without an owner; times from the start of the zone
};
struct Clipboard {
    int chapter = -1;
    std::string object; // the row's own one; the curves can also be those of its branch
    float length = 0;   // of the zone, in seconds, as the frame rate may change before the keys are pasted
    std::vector<CopiedCurve> curves;
};
} // namespace

static Clipboard clipboard;

static std::string nameOf(const vn_DopeItem &item)
{
    return vn_dopeName(item.chapter, item.elem);
}

static std::string partName(const vn_DopeRelation &relation)
{
    return relation.id == VN_REL_MODEL_CLUSTER ? vn_dopeName(relation) : "";
}

static int indexOf(const vn_DopeRelation &relation, const vn_DopeCurve &curve, int type)
{
    int index = 0;
    for (const vn_DopeCurve *before = relation.curves.data(); before != &curve; ++before)
        if (const fcurve *fcv = vn_dopeFcurve(*before))
            index += fcv->type == type;
    return index;
}

void vn_dopeCopy()
{
    const int start = VN_dopeSh.startFrame, end = VN_dopeSh.endFrame;
    const vn_DopeItem &shown = vn_itemOf(vn_dopeZoneRow);
    clipboard = {shown.chapter, nameOf(shown), VN_frameToSec(end - start), {}};
    vn_dopeEachCurve(vn_dopeZoneRow, [&](const vn_DopeItem &item, const vn_DopeRelation &relation,
                                         const vn_DopeCurve &curve) {
        const fcurve *fcv = vn_dopeFcurve(curve);
        if (!fcv)
            return;
        CopiedCurve copy = {fcv,
                            nameOf(item),
                            partName(relation),
                            relation.id,
                            curve.relation,
                            fcv->type,
                            indexOf(relation, curve, fcv->type),
                            {}};
        for (int i = 0; i < fcv->nbKeys; ++i) {
            VN_Fcvkey key = fcv->keys[i];
            if (VN_fkeyFrame(&key) < start || VN_fkeyFrame(&key) >= end)
                continue;
            vn_dopeSnapKey(&key);
            key.time -= VN_frameToSec(start);
            key.owner = nullptr;
            copy.keys.push_back(key);
        }
        clipboard.curves.push_back(std::move(copy));
    });
}

// ---- Paste

static bool isTranslation(int attribute)
{
    static constexpr int translations[] = {VN_ATTR_MODEL_TRANSLATION, VN_ATTR_WAVE_TRANSLATION,
                                           VN_ATTR_CAMERA_POSITION,   VN_ATTR_CAMERA_INTEREST,
                                           VN_ATTR_LIGHT_POSITION,    VN_ATTR_LIGHT_INTEREST};
    return std::find(std::begin(translations), std::end(translations), attribute) != std::end(translations);
}

// Returns whether the curve can't be made because it belongs to something else: a shape, a cluster, a lattice, or a
// path or deformation that the object lacks.
static bool lacksOwner(const __VN_Elem *elem, const CopiedCurve &copied)
{
    if (vn_dopeIsPart(copied.relation))
        return true;
    for (const VN_ARelation &relation : vn_relations(elem->forward))
        if (relation.id == copied.relation)
            return false;
    const bool isInDopeSheet = reldictGetRelDopeDisp(&VN_RD, copied.relation);
    return !isInDopeSheet; // such as paths and deforming curves, without which the object can't have the curve
}

// Makes the curve of a parameter that isn't animated yet.
static fcurve *newCurve(const vn_DopeItem &item, const CopiedCurve &copied)
{
    __VN_Elem *elem = vn_dopeElem(item.chapter, item.elem);
    if (!elem || copied.keys.empty())
        return nullptr;
    if (lacksOwner(elem, copied)) {
        const std::string message = std::string("Object state incompatible. Cannot copy ") +
                                    VN_reldictGetRelName(&VN_RD, copied.relation) + " animation";
        VN_displayStatusMessage(message.c_str());
        return nullptr;
    }
    if (isTranslation(copied.attribute) && elem->grafNode &&
        !vn_mayKeyTranslation(elem->data, elem->grafNode->type))
        return nullptr;
    return VN_fcurveCheckAdd(elem, copied.type);
}

static fcurve *targetCurve(const vn_DopeItem &item, const CopiedCurve &copied)
{
    for (const vn_DopeRelation &relation : item.relations)
        if (relation.id == copied.relation && partName(relation) == copied.clusterName)
            for (const vn_DopeCurve &curve : relation.curves) {
                fcurve *fcv = vn_dopeFcurve(curve);
                if (fcv && fcv->type == copied.type && indexOf(relation, curve, fcv->type) == copied.index)
                    return fcv;
            }
    return newCurve(item, copied);
}

static void insert(fcurve *fcv, const CopiedCurve &copied)
{
    const float start = VN_frameToSec(VN_dopeSh.startFrame);
    const int frames = VN_dopeSh.endFrame - VN_dopeSh.startFrame;
    float scale = 1;
    if (frames <= 0) {
        vn_dopeMoveLaterKeys(fcv, VN_dopeSh.startFrame, clipboard.length);
    } else {
        vn_dopeClearKeys(fcv, VN_dopeSh.startFrame, VN_dopeSh.endFrame,
                         /*onlyLinked=*/false); // also keys without the link of a structure
        if (clipboard.length > 0)
            scale = VN_frameToSec(frames) / clipboard.length;
    }
    for (VN_Fcvkey key : copied.keys) {
        key.time = start + key.time * scale;
        if (key.slopeFlags & VN_SLOPE_SET_BY_USER) {
            key.leftSlope /= scale;
            key.rightSlope /= scale;
        }
        if (copied.source != fcv && vn_fkeyType(key) == VN_KEY_PATH) { // linked to a point of another path
            vn_fkeySetType(key, VN_KEY_FREE);
            key.pathPoint = -1;
        }
        if (VN_glbAnim.dopeSnapKeys) {
            const int frame = VN_fkeyFrame(&key); // in a shorter zone it can be rounded to the frame behind the zone
            key.time = VN_frameToSec(frames > 0 ? std::min(frame, VN_dopeSh.endFrame - 1) : frame);
        }
        if (VN_Fcvkey *entered = VN_fkeyCopy(&key))
            VN_fcurveAddKeyAfter(fcv, entered); // takes the copy
    }
    vn_fcurveSetChanged(fcv);
}

// Returns the name of the copied object whose keys `item` gets. That is the object of the same name. If the keys of a
// single object were copied, and no object of the row has its name, the row's own object gets them.
static std::string sourceFor(const vn_DopeItem &item, const vn_DopeItem &shown)
{
    const auto isCopied = [](int member) { return nameOf(vn_dopeItems[size_t(member)]) == clipboard.object; };
    const auto isOfRow = [](const CopiedCurve &copied) { return copied.object == clipboard.object; };
    return &item == &shown && std::ranges::all_of(clipboard.curves, isOfRow) &&
                   std::ranges::none_of(shown.members, isCopied)
               ? clipboard.object
               : nameOf(item);
}

static bool fitsRow(const vn_DopeRow &row)
{
    if (row.relation < 0)
        return true;
    const vn_DopeItem &shown = vn_itemOf(row);
    const size_t chosen = row.curve >= 0 ? 1 : shown.relations[size_t(row.relation)].curves.size();
    const std::string source = sourceFor(shown, shown);
    const auto copied = std::ranges::count(clipboard.curves, source, &CopiedCurve::object);
    return size_t(copied) <= chosen;
}

void vn_dopePaste()
{
    const vn_DopeRow row = vn_dopeZoneRow;
    const vn_DopeItem &shown = vn_itemOf(row);
    if (clipboard.curves.empty() || clipboard.chapter != shown.chapter)
        return displayStatusWarning("No keys were copied that fit this object");
    if (!fitsRow(row))
        return VN_displayStatusError("Cannot match buffer content with selected fcurves");

    const bool single = clipboard.curves.size() == 1 && row.curve >= 0;
    bool hasMatch = false;
    std::set<const fcurve *> done;
    const auto paste = [&](fcurve *fcv, const CopiedCurve &copied) {
        hasMatch = true;
        if (!fcv || !done.insert(fcv).second)
            return;
        insert(fcv, copied);
    };
    if (single) {
        const CopiedCurve &copied = clipboard.curves[0];
        vn_dopeEachCurve(row,
                         [&](const vn_DopeItem &item, const vn_DopeRelation &, const vn_DopeCurve &curve) {
                             if (copied.object == sourceFor(item, shown))
                                 paste(vn_dopeFcurve(curve), copied);
                         });
    } else {
        for (const int member : shown.members) {
            const vn_DopeItem &item = vn_dopeItems[size_t(member)];
            const std::string source = sourceFor(item, shown);
            for (const CopiedCurve &copied : clipboard.curves)
                if (copied.object == source &&
                    (row.relation < 0 || shown.relations[size_t(row.relation)].id == copied.relation))
                    paste(targetCurve(item, copied), copied);
        }
    }
    if (!hasMatch)
        return displayStatusWarning("No keys were copied that fit this object");
    if (VN_dopeSh.endFrame <= VN_dopeSh.startFrame)
        VN_dopeSh.endFrame = VN_dopeSh.startFrame + VN_secToFrame(clipboard.length);
}
