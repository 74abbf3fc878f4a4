/*
 * Holds the current channel setup, null until one is set.
 */
#include "core/channel/channel.h"

_vn_Chns *vn_vantChn = nullptr;

_vn_Chns *VN_chnGetChannelSetup()
{
    return vn_vantChn;
}

void VN_chnSetChannelSetup(_vn_Chns *setup)
{
    vn_vantChn = setup;
}
