#include "core/geometry/trim/composite.h"

#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/trim_line.h"

static void disposeTrimLine(VN_trimLine *line)
{
    if (!line)
        return;
    for (VN_trimData *point = line->first; point;) {
        VN_trimData *next = point->next;
        free(point);
        point = next;
    }
    free(line);
}

void VN_nurbsCompDispose(VN_NurbsCompCrv **composite)
{
    if (!composite || !*composite)
        return;

    VN_NurbsCompCrv *curve = *composite;
    for (int i = 0; i < curve->count; ++i)
        VN_nurbsCrvDispose(&curve->curves[i]);
    free(curve->curves);
    disposeTrimLine(curve->trimLine);
    free(curve->aux);
    free(curve);
    *composite = nullptr;
}
