// Fatal signals of the interactive program: the scene is saved before they end it.

#include <signal.h>

#include <initializer_list>

#include "core/system/process.h"

static void leaveInOrder(int number)
{
    signal(number, SIG_DFL);
    if (const VN_CrashFunction save = VN_emergencySaveFunc())
        save();
    raise(number);
}

void VN_signalInit(int mode)
{
    static int standing;
    if (mode != -1)
        standing = mode;
    if (VN_standaloneRenderer)
        return; // a host has its own

    signal(SIGQUIT, SIG_DFL);
    for (const int number : {SIGBUS, SIGSEGV, SIGFPE, SIGTERM})
        signal(number, standing == 0 ? leaveInOrder : SIG_DFL);
}
