// Reads the text file that defines the screen page of a module: positions in pixels for a screen of 1280 x 1024, the
// groups of both panels, and the page's dialogs. On larger screens the parts stay at their edges, and the views grow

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

// Builds a VN_Canvas from a page file and refits it later when the screen changes. VN_canvasRead
// takes its values by their place in the file, so the reads must stay in the file's order. Each
// zone is kept twice: as written, in canvas->defined, and fitted to the screen, in the canvas's
// own zone fields. fitZone derives the second from the first, so vn_pageFit can run repeatedly
// without the file and without adding up growth or rounding.
VN_Canvas *VN_activeCanvas = nullptr;

VN_Canvas *VN_canvasNew()
{
    // The zeroed memory gives a page without name or groups. Only the number and the window need
    // -1, because 0 could be a real one. Returns null if memory is short.
    auto *canvas = static_cast<VN_Canvas *>(VN_calloc(1, sizeof(VN_Canvas)));
    if (canvas)
        canvas->number = canvas->currentWindow = -1;
    return canvas;
}

// The edges of a part that move with the right or upper edge of the screen
struct Edges {
    bool left, right, bottom, top;
    int inset; // on screens with the small font
};
// The rows must stay in the order of Zone, which indexes both this table and canvas->defined. An
// edge marked true moves by the full growth: panel 2 moves right as a whole because both its sides
// are marked, while the views get wider because only their right side is.
static constexpr struct {
    VN_Irect VN_Canvas::*zone;
    Edges edges;
} zones[] = {{&VN_Canvas::titleZone, {false, true, true, true, 0}},
             {&VN_Canvas::panelZone1, {false, false, false, true, 1}},
             {&VN_Canvas::panelZone2, {true, true, false, true, 1}},
             {&VN_Canvas::viewArea, {false, true, false, true, 0}},
             {&VN_Canvas::statusZone, {false, true, false, false, 0}}};
enum Zone { TITLE, PANEL1, PANEL2, VIEWS, STATUS };

static void fitZone(VN_Canvas *canvas, Zone zoneIndex)
{
    VN_Irect zone = canvas->defined[zoneIndex];
    const Edges &edges = zones[zoneIndex].edges;
    // Scaling comes before the growth, which is added in pixels of the real screen. With the small
    // font, an xmin of 1160 in panel 2 becomes 928, then 929 with the inset.
    if (VN_screenRes == VN_SCREEN_SMALL)
        zone = {int(zone.xmin * 0.8) + edges.inset, int(zone.xmax * 0.8) + edges.inset,
                int(zone.ymin * 0.75) + edges.inset, int(zone.ymax * 0.75) + edges.inset};
    const vn_ScreenGrowth larger = vn_screenGrowth();
    zone.xmin += edges.left * larger.x;
    zone.xmax += edges.right * larger.x;
    zone.ymin += edges.bottom * larger.y;
    zone.ymax += edges.top * larger.y;
    canvas->*zones[zoneIndex].zone = zone;
}

static void readZone(FILE *file, VN_Canvas *canvas, Zone zoneIndex)
{
    VN_Irect &zone = canvas->defined[zoneIndex];
    // The file gives both minimums before the maximums, unlike the order of the fields in
    // VN_Irect, so the four can't be read as one initializer.
    zone.xmin = nextNumber(file);
    zone.ymin = nextNumber(file);
    zone.xmax = nextNumber(file);
    zone.ymax = nextNumber(file);
    fitZone(canvas, zoneIndex);
}

static VN_Group *readGroups(FILE *file, const VN_Irect &zone, int32_t *count, __VN_CustomStatus **lists,
                            int listCount, int module)
{
    // The clamp turns a negative count into 0 and bounds the allocation.
    const int wanted = std::clamp(nextNumber(file), 0, 32767);
    auto *groups = static_cast<VN_Group *>(VN_calloc(size_t(wanted), sizeof(VN_Group)));
    *count = 0;
    // Has to be set before the first vn_groupRead, as it is before vn_groupPlace in vn_pageFit.
    vn_groupsBottom = zone.ymax;
    // The count grows with each group read, so it stays below the wanted number if the file ends
    // early.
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
    nextNumber(file); // unused, like the number and the text after the title zone
    canvas->name = vn_stringReading(file);
    readZone(file, canvas, TITLE);
    nextNumber(file);
    // The string has to be read to get past it, and freed because no field keeps it.
    free(vn_stringReading(file));
    readZone(file, canvas, PANEL1);
    // Needs the zone from the line before, already fitted, as the groups are laid out between its
    // edges.
    canvas->groups1 = readGroups(file, canvas->panelZone1, &canvas->groupCount1, lists, listCount, module);
    readZone(file, canvas, PANEL2);
    canvas->groups2 = readGroups(file, canvas->panelZone2, &canvas->groupCount2, lists, listCount, module);
    readZone(file, canvas, VIEWS);
    readZone(file, canvas, STATUS);
    vn_menuPutWaitingMarks(canvas, module);

    // The dialogs go to the global list, not into the canvas, and VN_systemNbdial has to grow
    // along with it. A count of zero or less adds none.
    for (int remaining = nextNumber(file); remaining > 0 && !feof(file); --remaining) {
        vn_dialogRead(file, &VN_systemDialog.emplace_back());
        ++VN_systemNbdial;
    }
    fclose(file);
    return canvas;
}

void vn_pageFit(VN_Canvas *canvas)
{
    // All zones come first, because the groups below are placed within the new panel zones.
    for (const Zone which : {TITLE, PANEL1, PANEL2, VIEWS, STATUS})
        fitZone(canvas, which);
    const auto fit = [](VN_Group *groups, int count, const VN_Irect &zone) {
        vn_groupsBottom = zone.ymax;
        for (int i = 0; i < count; ++i)
            vn_groupPlace(&groups[i], zone.xmin, zone.xmax);
    };
    fit(canvas->groups1, canvas->groupCount1, canvas->panelZone1);
    fit(canvas->groups2, canvas->groupCount2, canvas->panelZone2);
}
