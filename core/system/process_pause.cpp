/*
 * Scales pauses by a factor: 2 seconds at 0.5 take 1.
 */
#include "core/system/process.h"

#include "platform/irix/clock.h"

float VN_pauseFactor = 1;

void VN_pause(float seconds)
{
    if (!VN_standaloneRenderer && seconds * VN_pauseFactor > 0)
        irix::pause(seconds * VN_pauseFactor);
}
