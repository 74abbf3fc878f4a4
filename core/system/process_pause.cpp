#include "core/system/process.h"

#include <chrono>
#include <thread>

float VN_pauseFactor = 1;

void VN_pause(float seconds)
{
    const float wanted = seconds * VN_pauseFactor;
    if (!VN_standaloneRenderer && wanted > 0)
        std::this_thread::sleep_for(std::chrono::duration<float>(wanted));
}
