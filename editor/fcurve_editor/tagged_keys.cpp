/*
 * Changes the interpolation of the selected curves and deletes their tagged keys. Both commands
 * announce a change with vn_curvesWillChange() before they touch a curve.
 */
#include "core/anim/fcurve.h"
#include "core/system/question.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"

void VN_setSelectedFcurveInterp(int interp)
{
    const std::vector<fcurve *> curves = vn_curvesToChange();
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves)
        VN_fcurveSetInterp(fcv, interp);
    vn_showCurves();
}

static void deleteTaggedKeys(fcurve *fcv)
{
    int tagged = 0, locked = 0;
    for (int i = 0; i < fcv->nbKeys; ++i)
        if (fcv->keys[i].tag) {
            ++tagged;
            locked += vn_fkeyType(fcv->keys[i]) == VN_KEY_LOCKED;
        }
    if (tagged == 0)
        return;

    // Asked separately for each curve, and only if a locked key is tagged there.
    const bool withLocked = locked > 0 && VN_dialogRequest2("Some tagged keys are locked.", "",
                                                            "Do you want to delete them?", "No", "Yes") == 1;
    // With only locked keys tagged and the answer No, nothing would go, so no change is announced.
    if (tagged == locked && !withLocked)
        return;

    vn_curvesWillChange({fcv});
    // Runs from the last key to the first, as a removal moves up the keys behind it. Key numbers
    // start at 1, array indexes at 0.
    for (int number = fcv->nbKeys; number >= 1; --number) {
        const VN_Fcvkey &key = fcv->keys[number - 1];
        if (key.tag && (withLocked || vn_fkeyType(key) != VN_KEY_LOCKED))
            VN_fcurveRemoveKeyIndex(fcv, number);
    }
}

void vn_fcvDeleteTaggedKeys()
{
    for (fcurve *fcv : vn_curvesToChange())
        deleteTaggedKeys(fcv);
}
