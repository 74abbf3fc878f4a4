/*
 * Answers picks and button queries from two globals instead of a real mouse.
 */
#include "tests/matter/pointer.h"

#include "core/graphic/pick.h"
#include "core/ui/event.h"

__VN_GrafNode *underPointer;
int heldButton;

__VN_GrafNode *VN_gLSelect(__VN_Grafport *)
{
    return underPointer;
}

int VN_mouseDown(int button)
{
    return button == heldButton;
}
