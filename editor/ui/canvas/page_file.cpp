// The text that defines the screen page of a module: places in pixels of a screen of 1280 x 1024, the groups of both
// panels, and the dialogs that it brings along. On larger screens the parts keep to their edges, and the views grow

#include <algorithm>
#include <errno.h>
#include <stdlib.h>
#include <string.h>

#include "core/dialog/dialog.h"
#include "core/dialog/resource_text.h"
#include "core/system/alloc.h"
#include "core/system/hardware.h"
#include "core/system/tokens.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/menu.h"

VN_Canvas VN_template = {};
VN_Canvas *VN_activeCanvas = nullptr;

VN_Canvas *VN_canvasNew()
{
    auto *canvas = static_cast<VN_Canvas *>(VN_calloc(1, sizeof(VN_Canvas)));
    if (canvas)
        canvas->number = canvas->currentWindow = -1;
    return canvas;
}

// Which edges of a part move with the right and the upper edge of the screen
struct Edges {
    bool left, right, bottom, top;
    int inset; // on a screen with small letters
};
static constexpr Edges title = {false, true, true, true, 0}, panel1 = {false, false, false, true, 1},
                       panel2 = {true, true, false, true, 1}, views = {false, true, false, true, 0},
                       status = {false, true, false, false, 0};

static void moveEdges(VN_Irect *zone, const Edges &edges, int right, int up)
{
    zone->xmin += edges.left * right;
    zone->xmax += edges.right * right;
    zone->ymin += edges.bottom * up;
    zone->ymax += edges.top * up;
}

static VN_Irect readZone(FILE *file, const Edges &edges)
{
    VN_Irect zone;
    zone.xmin = nextNumber(file);
    zone.ymin = nextNumber(file);
    zone.xmax = nextNumber(file);
    zone.ymax = nextNumber(file);
    if (VN_screenRes == 1)
        zone = {int(zone.xmin * 0.8) + edges.inset, int(zone.xmax * 0.8) + edges.inset,
                int(zone.ymin * 0.75) + edges.inset, int(zone.ymax * 0.75) + edges.inset};
    const vn_ScreenGrowth larger = vn_screenGrowth();
    moveEdges(&zone, edges, larger.x, larger.y);
    return zone;
}

static VN_Group *readGroups(FILE *file, const VN_Irect &zone, int32_t *count, __VN_CustomStatus **lists,
                            int listCount, int module)
{
    const int wanted = std::clamp(nextNumber(file), 0, 32767);
    auto *groups = static_cast<VN_Group *>(VN_calloc(size_t(wanted), sizeof(VN_Group)));
    *count = 0;
    vn_lastPlaceGrp = zone.ymax;
    while (groups && *count < wanted && !feof(file))
        vn_groupRead(file, zone.xmin, zone.xmax, &groups[(*count)++], lists, listCount, module);
    return groups;
}

VN_Canvas *VN_canvasRead(const char *path, int verbose, __VN_CustomStatus **lists, int listCount, int module)
{
    FILE *file = path ? fopen(path, "r") : nullptr;
    if (!file) {
        if (verbose)
            fprintf(stderr, "Cannot open %s file...(%s)\n", path ? path : "", strerror(errno));
        return nullptr;
    }
    VN_Canvas *canvas = VN_canvasNew();
    if (!canvas) {
        fclose(file);
        return nullptr;
    }

    skipRemarks(file);
    canvas->number = nextNumber(file);
    nextNumber(file);
    canvas->name = vn_stringReading(file);
    canvas->titleZone = readZone(file, title);
    nextNumber(file);
    free(vn_stringReading(file));
    canvas->panelZone1 = readZone(file, panel1);
    canvas->groups1 = readGroups(file, canvas->panelZone1, &canvas->groupCount1, lists, listCount, module);
    canvas->panelZone2 = readZone(file, panel2);
    canvas->groups2 = readGroups(file, canvas->panelZone2, &canvas->groupCount2, lists, listCount, module);
    canvas->viewArea = readZone(file, views);
    canvas->statusZone = readZone(file, status);
    vn_menuPutWaitingMarks(canvas, module);

    for (int left = nextNumber(file); left > 0 && !feof(file); --left) {
        vn_dialogRead(file, &VN_systemDialog.emplace_back());
        ++VN_systemNbdial;
    }
    fclose(file);
    return canvas;
}

void vn_pageFollow(VN_Canvas *canvas, int right, int up)
{
    const struct {
        VN_Irect *zone;
        const Edges &edges;
    } zones[] = {{&canvas->titleZone, title},
                 {&canvas->panelZone1, panel1},
                 {&canvas->panelZone2, panel2},
                 {&canvas->viewArea, views},
                 {&canvas->statusZone, status}};
    for (const auto &each : zones)
        moveEdges(each.zone, each.edges, right, up);
    for (int i = 0; i < canvas->groupCount1; ++i)
        vn_groupMove(&canvas->groups1[i], canvas->panelZone1, 0, up);
    for (int i = 0; i < canvas->groupCount2; ++i)
        vn_groupMove(&canvas->groups2[i], canvas->panelZone2, right, up);
}
