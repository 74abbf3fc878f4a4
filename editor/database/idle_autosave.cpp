/*
 * Saves when a backup is due, unless backups are off, a save is running, input is waiting or a
 * mouse button is pressed.
 */
#include "editor/database/idle_autosave.h"

#include <time.h>

#include "core/database/autosave.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"
#include "platform/gl/wake.h"

void vn_autosaveWhileIdle()
{
    if (!VN_backupActive || vn_saveUnderWay() || gl::qtest())
        return;
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (vn_isPressed(button))
            return;
    vn_autosaveWhenDue();
    VN_stopActivity();
    // With times 1000 + 300 and now 1200, this wakes after 100.1 seconds; the extra tenth avoids
    // waking just too early.
    gl::wakeAfter(double(VN_autosavetime + VN_autosaveperiode - time(nullptr)) + 0.1);
}
