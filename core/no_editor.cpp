// Stands in for the editor in programs that have none: the functions of core/editor_calls.h, which show nothing here.

#include "core/editor_calls.h"

void VN_statusDisplayMouse(const char *, const char *, const char *) {}
bool vn_isPressed(int)
{
    return false;
}
void VN_refreshSystem(__VN_Grafport *, VN_GrafList *, int) {}
void vn_refreshAll() {}
