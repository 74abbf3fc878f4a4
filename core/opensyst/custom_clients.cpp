// What clients of the scene API find in a running system: which release it is, and the scenes that it has already

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"

void *vn_cusInitData = nullptr;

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
