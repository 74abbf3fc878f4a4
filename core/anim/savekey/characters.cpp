// The kinds of animation on which the character tools work, and keys for a character's models.

#include <algorithm>
#include <iterator>

#include "core/anim/dopesheet.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/savekey/symmetric_cycle.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

// At the start only rotation is on, so both functions below would leave just the rotation types
// active.
VN_DopeMode VN_dopeMode = {.scaling = 0, .rotation = 1, .translation = 0, .constraints = 0, .symmetry = 0};
int16_t VN_dopeFcvTable[568];

// --- the dope mode

static constexpr struct {
    // A pointer to a member lets one table serve both functions below. A setting can have several
    // rows: translation switches the curves as well as the path, and constraints switches eight
    // relations.
    int32_t VN_DopeMode::*setting;
    int relation;
} kinds[] = {
    {&VN_DopeMode::translation, VN_ATTR_MODEL_TRANSLATION},
    {&VN_DopeMode::translation, VN_REL_EXPLICIT_PATH},
    {&VN_DopeMode::rotation, VN_ATTR_MODEL_ROTATION},
    {&VN_DopeMode::scaling, VN_ATTR_MODEL_SCALING},
    {&VN_DopeMode::constraints, VN_REL_POSITION_LIMIT},
    {&VN_DopeMode::constraints, VN_REL_ROTATION_LIMIT},
    {&VN_DopeMode::constraints, VN_REL_POSITION_CONSTRAINT},
    {&VN_DopeMode::constraints, VN_REL_ORIENTATION_CONSTRAINT},
    {&VN_DopeMode::constraints, VN_REL_SCALING_CONSTRAINT},
    {&VN_DopeMode::constraints, VN_REL_DIRECTION_CONSTRAINT},
    {&VN_DopeMode::constraints, VN_REL_BOUND_PLANE},
    {&VN_DopeMode::constraints, VN_REL_PIVOT_PLANE},
    {&VN_DopeMode::constraints, VN_REL_UP_VECTOR_CONSTRAINT},
    {&VN_DopeMode::symmetry, VN_REL_SYMMETRY_CONSTRAINT},
};

// Not called by the program: the types that it switches off stay off, also for keys.
void VN_setRelDictFromDopeMode()
{
    // Everything is switched off first, so that only the kinds whose setting isn't 0 are on after
    // the loop.
    VN_reldictActiveSet(/*id=*/-1, /*on=*/0, /*dependent=*/0);
    for (const auto &kind : kinds)
        if (VN_dopeMode.*kind.setting)
            VN_reldictActiveSet(kind.relation, /*on=*/1, /*dependent=*/0);
}

void VN_dopeFcvTableSet(int value)
{
    // Sets each entry to the same value, narrowed to 16 bits.
    std::fill(std::begin(VN_dopeFcvTable), std::end(VN_dopeFcvTable), int16_t(value));
}

void VN_setDopFcvTableFromDopeMode()
{
    // VN_dopeFcvTable and the table of the attribute dictionary get the same types.
    VN_dopeFcvTableSet(0);
    // Both tables are cleared before the loop, so types from an earlier mode don't stay marked.
    VN_fcvTableSet(VN_NO_TYPES);
    for (const auto &kind : kinds) {
        // A kind that is off gets -1, as if it had no curve type, and the loop below then does
        // nothing.
        const int first = VN_dopeMode.*kind.setting ? VN_relGetFcvType(kind.relation) : -1;
        // The components have consecutive types, so a first type of 40 would mark 40, 41 and 42.
        for (int type = first; first >= 0 && type < first + 3; ++type) {
            VN_dopeFcvTable[type] = 1;
            VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
        }
    }
}

// Callers set workFlag on the elements they mean before calling this. The operation and its three
// values are passed on unchanged, and a null dictionary does nothing.
void dopePerformOperOnKeyInterval(VN_ElemDict *dict, int oper, float v1, float v2, float v3)
{
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        for (__VN_Elem *elem : vn_liveElements(list))
            if (elem->data && elem->workFlag)
                VN_elemdictActiveFcvOper(dict, elem, chapter, elem->index, oper, nullptr, v1, v2, v3);
    }
}

// --- the keys of a character

static void setOrRemoveKeys(__VN_Model *model, int frame, bool remove)
{
    // vn_keyPlacement isn't given a frame and keys at the current one, so that is changed until
    // this method returns.
    const TemporaryValue now(VN_frameCurrent, frame);
    bool hasActiveRelation = false;
    for (const int attribute : {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION, VN_ATTR_MODEL_TRANSLATION}) {
        // A kind has to be active in the relation dictionary. While the zone of the dope sheet is
        // shown, it has to be active there too.
        if (!VN_reldictIsRelActive(&VN_RD, attribute, /*dependent=*/0) ||
            (VN_dopeSh.zoneShown && !VN_dopeIsRelActive(attribute)))
            continue;

        hasActiveRelation = true;
        // Removing works by time and keying by frame. At 25 frames per second, frame 50 is looked
        // for at 2 s.
        if (remove)
            VN_relationRemoveKeys(vn_elementOf(model), attribute, VN_frameToSec(frame));
        else
            vn_keyPlacement(model, attribute);
    }

    // Appears only if all three kinds were passed over, and also when keys were to be removed.
    if (!hasActiveRelation)
        VN_displayStatusMessage("No active relation. Nothing keyed.");
}

void VN_mdlCharDefineKey(__VN_Model *model, int frame, int remove)
{
    const __VN_Elem *elem = vn_elementOf(model);
    // A model without an element, or one that isn't active in the shown zone, is passed over
    // without a message.
    if (!elem || (VN_dopeSh.zoneShown && !VN_dopeIsElemActive(chapters::models, elem->index)))
        return;

    const vn_SymmetricCycle cycle(model, frame);
    // Outside a symmetric cycle only this model is changed, and only on the given frame.
    if (!cycle.holdsFrame()) {
        setOrRemoveKeys(model, frame, remove);
        return;
    }

    cycle.eachFrame([&](int cycleFrame, bool byPartner) {
        // Keys that are made on the other frames of the cycle are marked as propagated. The key on
        // the frame that the caller gave is not, so the two can be told apart later.
        const TemporaryValue marksAsPropagated(VN_keyTypePropagMode, cycleFrame != frame);
        // In the partner's half cycles the partner gets the keys, with its own placement and not
        // that of the model.
        setOrRemoveKeys(byPartner ? cycle.partner : model, cycleFrame, remove);
    });
}
