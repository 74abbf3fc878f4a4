// What clients of the scene API ask a running system for: its release, its scenes, and the effect that is calling

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/progress.h"

void *vn_cusInitData = nullptr;
custom_effect_list_struct *vn_cusRunningDso = nullptr;

const char *VN_cusGetReleaseTitle()
{
    return "3Dv3.70.2";
}

void *VN_customInitDataGet()
{
    return vn_cusInitData;
}

void VN_customInitDataSet(void *data)
{
    vn_cusInitData = data;
}

custom_effect_list_struct *VN_cusGetCurrentDsoEffect()
{
    return vn_cusRunningDso;
}

int VN_cusDsoGetRefreshFlag()
{
    return vn_cusRefreshFlags;
}

void VN_cusDsoSetRefreshFlag(int flags)
{
    vn_cusRefreshFlags = flags;
}
