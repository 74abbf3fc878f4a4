/*
 * Holds the shared drawing state and fills, copies, prints and changes the records that say how a
 * view is drawn. A record reaches the shared state through glbVar, which VN_GpropsInit points to
 * VN_GPROPS. The wire background and palette setters write straight into VN_GPROPS, so a change
 * there shows in the records that still point to it. VN_setPatchLod and the dump work on whichever
 * shared state they are given.
 */
#include "core/model/graflist/gprops.h"

#include <cstdlib>

#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/tokens.h"
#include "platform/irix/clock.h"

// Defaults for VN_GPROPS, and for code that keeps a record of its own.
static constexpr VN_GpropsGbl globalDefaults = {
    .blending = 0,
    .tiling = 0,
    .patch_lod = 0,
    .curMatId = -1,
    .curTxtId = -1,
    .do_optimize = 0,
    .glbTextures = 1,
    .lclTextures = 1,
    .lclOverGlobal = 1,
    .lclCurrentOnly = 0,
    .topTexture = nullptr,
    .wireBgOn = 0,
    .wireBg = {0.502f, 0.502f, 0.44f, 1.0f},
    .palette = nullptr,
};

VN_GpropsGbl VN_GPROPS = globalDefaults;
const VN_GpropsGbl VN_gpropsGblDef = globalDefaults;
int32_t VN_useHiddenForMatte = 0;
int32_t VN_currentDisplayType = VN_DISPLAY_WIRE;

// Leaves fogColor, showAxis, txtCacheCount and txtCache as they are, so a record that wasn't
// zeroed first keeps garbage in them.
void VN_GpropsInit(VN_GraphicProps *props)
{
    if (!props)
        return;

    props->icons = 0;
    props->antialias = 0;
    props->showGmatte = 0;
    props->dispType = VN_DRAW_WIRE;
    props->anti_lev = 1;
    props->optimize = 0;
    props->texture = {0, 1, 0};
    props->material = {1, 0};
    props->stereo = 0;
    props->eyeSeparation = 0.5f;
    props->camera = nullptr;
    props->headLight = 0;
    props->stopFct = nullptr;
    props->glbVar = &VN_GPROPS;
    props->inViewer = 0;
    props->fog = 0;
    props->fogStart = 20.0f;
    props->fogEnd = 100.0f;
    props->clearColor = {0.0f, 0.0f, 0.0f, 0.0f};
    props->showGrid = 0;
    props->gridStepU = 1.0f;
    props->gridStepV = 1.0f;
    props->paintMode = 0;

    // VN_OVERLOAD_HIDDEN counts if it is set, whatever its value.
    const char *width = getenv("VN_SHADE_HIGHLIGHT_WIDTH");
    props->highlightWidth = width ? vn_textToFloat(width) : 2.0f;
    // Read again at each call and stored globally as well, so the latest initialisation decides
    // for code that looks at the global.
    VN_useHiddenForMatte = getenv("VN_OVERLOAD_HIDDEN") != nullptr;
    props->useHiddenForMatte = VN_useHiddenForMatte;
}

// Copies the pointers and not what they point to: afterwards both records share camera, txtCache
// and glbVar.
void VN_GpropsCopy(const VN_GraphicProps *from, VN_GraphicProps *to)
{
    if (from && to)
        *to = *from;
}

void VN_gpropsDump(VN_GraphicProps *props)
{
    printf("VN_GraphicProps Dump:\n");
    if (!props) {
        printf("   NULL\n");
        return;
    }

    printf("   icons:              %d \n", props->icons);
    printf("   antialias:          %d \n", props->antialias);
    printf("   dispType:           %d \n", props->dispType);
    printf("   anti_lev:           %d \n", props->anti_lev);
    printf("   optimize:           %d \n", props->optimize);
    printf("   texture.active:     %d \n", props->texture.active);
    printf("   texture.selected:   %d \n", props->texture.selected);
    printf("   texture.video:      %d \n", props->texture.video);
    printf("   material.shade:     %d \n", props->material.shade);
    printf("   material.matte:     %d \n", props->material.matte);
    printf("   stopFct:            %zx \n", reinterpret_cast<size_t>(props->stopFct));
    printf("   useHiddenForMatte:  %x \n", unsigned(props->useHiddenForMatte));
    printf("   inViewer:           %x \n", unsigned(props->inViewer));
    printf("   glbVar:             %zx \n", reinterpret_cast<size_t>(props->glbVar));

    const VN_GpropsGbl *shared = props->glbVar;
    if (!shared)
        return;
    printf("   glbVar->blending    %d \n", shared->blending);
    printf("   glbVar->tiling      %d \n", shared->tiling);
    printf("   glbVar->patch_lod   %d \n", shared->patch_lod);
    printf("   glbVar->curMatId    %d \n", shared->curMatId);
    printf("   glbVar->curTxtId    %d \n", shared->curTxtId);
    printf("   glbVar->do_optimize:           %d \n", shared->do_optimize);
}

// Looks for an exact match in the table and changes nothing if there is none. SHADED with MATTE
// (0x88) finds the fifth row, which sets matte to 1 and keeps type, shading and texture. WIRE with
// MATTE (0x84) has no row and gives VN_DRAW_BAD_MODE.
int VN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode)
{
    static constexpr int KEEP = -1;
    static const struct {
        int mode, type, shade, textured, matte;
    } modes[] = {
        {VN_DRAW_WIRE, VN_DRAW_WIRE, 0, 0, 0},
        {VN_DRAW_SHADED, VN_DRAW_SHADED, 1, 0, 0},
        {VN_DRAW_WIRE | VN_DRAW_SHADED, VN_DRAW_WIRE | VN_DRAW_SHADED, 1, 0, 0},
        {VN_DRAW_TEXTURED, VN_DRAW_TEXTURED, 1, 1, 0},
        {VN_DRAW_SHADED | VN_DRAW_MATTE, KEEP, KEEP, KEEP, 1},
        {VN_DRAW_BY_ELEMENT, VN_DRAW_BY_ELEMENT, KEEP, KEEP, 0},
    };

    for (const auto &entry : modes) {
        // A null record skips each row, so it ends in VN_DRAW_BAD_MODE, too.
        if (!props || entry.mode != mode)
            continue;
        if (entry.type != KEEP)
            props->dispType = entry.type;
        // Rows that keep the shading keep the texture as well, so one test serves both.
        if (entry.shade != KEEP) {
            props->material.shade = entry.shade;
            props->texture.active = entry.textured;
        }
        props->material.matte = entry.matte;
        return VN_DRAW_DONE;
    }
    return VN_DRAW_BAD_MODE;
}

// Scales 0 to 255 down to 0 to 1, for example 128 to about 0.502. Alpha isn't touched and keeps
// the 1 of the defaults.
void VN_gpropsSetWireBackground(int red, int green, int blue, int on)
{
    VN_GPROPS.wireBgOn = on;
    VN_GPROPS.wireBg.red = float(red / 255.0);
    VN_GPROPS.wireBg.green = float(green / 255.0);
    VN_GPROPS.wireBg.blue = float(blue / 255.0);
}

void VN_gpropsSetPaletteEntries(const int16_t (*entries)[3], int on)
{
    if (!entries)
        return;

    // Only the pointer is stored, so the array must live as long as it is set here, and must reach
    // at least to the entry VN_windowViewport.
    VN_GPROPS.palette = entries;
    const int16_t *background = entries[VN_windowViewport];
    VN_gpropsSetWireBackground(background[0], background[1], background[2], on);
}

void VN_setPatchLod(int lod, VN_GpropsGbl *shared)
{
    if (shared)
        shared->patch_lod = lod;
}
