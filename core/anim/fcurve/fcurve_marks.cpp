#include "core/anim/fcurve.h"

// Marks of keys: tags select them in the curve editor, and structure marks are used by the dope sheet.

int vn_fcvCheckTagIndex(const fcurve *fcv, int *first, int *last)
{
    *first = *last = -1;
    for (int i = 0; fcv && i < fcv->nbKeys; ++i)
        if (fcv->keys[i].tag)
            (*first < 0 ? *first : *last) = i;
    return *first >= 0;
}

int vn_fcvCheckStructKey(const fcurve *fcv, float from, float to)
{
    for (int i = 0; fcv && i < fcv->nbKeys; ++i) {
        const VN_Fcvkey &key = fcv->keys[i];
        if (key.time >= from && key.time <= to && key.keyType & VN_KEY_STRUCTURE)
            return 1;
    }
    return 0;
}

int vn_fcvSetStructKeyState(fcurve *fcv, float from, float to, int state)
{
    int result = 0;
    for (int i = 0; fcv && i < fcv->nbKeys && fcv->keys[i].time <= to; ++i) {
        VN_Fcvkey &key = fcv->keys[i];
        if (key.time < from)
            continue;
        key.keyType = int16_t(state ? key.keyType | VN_KEY_STRUCTURE : vn_fkeyType(key));
        result = 1;
    }
    return result;
}
