/*
 * Reports a settable number as free disk space, whatever the arguments.
 */
#include "tests/database/scripted_dialogs.h"

#include "core/editors/db_dialog.h"

float DatabaseUser::megabytes = 100;

float vn_dbMShowSpaceLeft(const char *, __VN_Dialog *, int)
{
    return DatabaseUser::megabytes;
}
