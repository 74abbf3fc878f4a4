/*
 * Answers null for any pair of numbers, so callers must expect null.
 */
#include "core/ui/canvas/groups.h"
const PanelValue *panelValue(int, int)
{
    return nullptr;
}
