// Finds the mode that the held keys switch on.

#include "editor/ui/canvas.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode/keys.h"

VN_TSupraMode VN_supraMode = VN_KEYMODE_NIL;

// Sequences with the key that was just pressed come before all others; among these, the longest one is used.
VN_TSupraMode vn_findCurrentMode(int pressed, const int keys[4], int *count)
{
    if (vn_supraDisabled)
        return VN_KEYMODE_ESCAPEMODE; // ends the loop of a command

    const VN_HeldMode *modes = VN_getSupraKeyStruct();
    const _VN_supraKeysequence *best = nullptr;
    VN_TSupraMode bestMode = VN_KEYMODE_NIL;
    int bestLength = 0;
    bool bestHasPressed = false;
    for (int mode = 0; modes && mode < VN_KEYMODE_COUNT; ++mode) {
        for (const _VN_supraKeysequence &sequence : modes[mode].sequences) {
            const int length = vn_lengthIfHeld(sequence, keys);
            const bool hasPressed = length > 0 && pressed != 0 && vn_hasKey(sequence.keys, pressed);
            const bool isBetter = hasPressed == bestHasPressed ? length > bestLength : hasPressed;
            if (!isBetter)
                continue;
            best = &sequence;
            bestMode = static_cast<VN_TSupraMode>(mode);
            bestLength = length;
            bestHasPressed = hasPressed;
        }
    }

    if (best && vn_hasCtrlOrAlt(keys) && !vn_hasCtrlOrAlt(best->keys)) {
        bestMode = VN_KEYMODE_NIL;
        bestLength = 0;
    }
    *count = bestLength;
    return bestMode;
}

int vn_deactivateSupraMode(VN_TSupraMode mode)
{
    if (mode == VN_KEYMODE_NIL || mode == VN_KEYMODE_COLORBOX)
        return 0;
    int held[VN_KEYS_OF_SEQUENCE], count = 0;
    vn_getKeySequence(held);
    if (vn_isModeHeld(mode, held))
        return 1;

    // Also clears VN_supraMode, so vn_leaveSupraMode has nothing to do for modes with a panel group.
    if (VN_getSupraKeyStruct() && VN_getSupraIdKey(mode) != -1)
        VN_deactiveSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    vn_leaveSupraMode(VN_supraMode);

    VN_supraMode = vn_findCurrentMode(/*pressed=*/0, held, &count);
    vn_enterSupraMode(VN_supraMode);
    return 0;
}
