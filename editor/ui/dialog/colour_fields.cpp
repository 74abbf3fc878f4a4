/*
 * Lets a dialog's colour fields be filled from the palette, switches the RGB flags for a while,
 * and paints colour swatches. Picking reads the fields, runs the palette, redraws the dialog and
 * then writes the chosen colour back. The mode switch and the swatches share VN_rgbmode: a swatch
 * is painted only while it is set.
 */
#include "editor/ui/dialog/colour_fields.h"

#include "core/dialog/items.h"
#include "core/model/view.h"
#include "core/system/colour_models.h"
#include "draw/boxes.h"
#include "editor/palette/palette_dialog.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

void vn_colourFieldsPick(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    const VN_RGBA chosen = VN_dialogPalettes(vn_colourFieldsGet(dialog, fields, model), VN_COLOUR_RGB);
    // Colour sliders are a part of an open dialog, which is drawn again.
    VN_dialDraw(vn_dialogOfItem(dialog->items), VN_DIALOG_REDRAW);
    vn_colourFieldsSet(dialog, fields, model, chosen);
}

// Both flags are saved before the body overwrites them, so nested objects restore them in reverse
// order.
vn_UseRgbMode::vn_UseRgbMode() : active(VN_rgbActive), mode(VN_rgbmode)
{
    VN_rgbActive = VN_rgbmode = 1;
}

vn_UseRgbMode::~vn_UseRgbMode()
{
    VN_rgbActive = active;
    VN_rgbmode = mode;
}

void vn_swatchDraw(__VN_Dialog *dialog, int item, const VN_RGBA &colour)
{
    const VN_Scroll *swatch = vn_dialogItem(dialog, item);
    if (!swatch || !swatch->visible || !vn_dialogOfItem(swatch)) // the dialog isn't shown yet
        return;
    const vn_DialogDrawing drawing(swatch);
    if (!VN_rgbmode)
        return;
    gl::c3f(&colour.red);
    VN_sboxfi(swatch->x1 + 1, swatch->y1 + 1, swatch->x2 - 1, swatch->y2 - 1);
}
