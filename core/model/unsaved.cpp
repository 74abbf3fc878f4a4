#include "core/model/unsaved.h"

static bool isUnsaved = false;

void vn_noteUnsavedWork()
{
    isUnsaved = true;
}

void vn_noteAllSaved()
{
    isUnsaved = false;
}

bool vn_hasUnsavedWork()
{
    return isUnsaved;
}
