/*
 * Closes the dialog for the time of a render by the ray tracer or the frame renderer, under
 * settings that last only for this call, and then opens and starts it again.
 */
#include "editor/matter/editors/preview_render.h"

#include "core/matter/render/rencontrol.h"
#include "core/render/sequence.h"
#include "core/system/temporary_value.h"
#include "editor/matter/preview_settings.h"
#include "editor/render/frame_render.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"

void vn_renderEdited(const VN_PreviewStructure &preview)
{
    const TemporaryValue wholeFrame(VN_defaultControl.prvsbfrm, 0);
    const TemporaryValue onlySelected(VN_previewSelectionCall, 1);
    VN_dialogClosedTmp();
    if (vn_prevRenderer == VN_PREVIEW_RAY_TRACER) {
        // Only the ray tracer is given `preview`; the other branch doesn't use it.
        const TemporaryValue edited(VN_prevStruct, preview);
        VN_mentalPreview(VN_PREVIEW_SELECTED_MODELS);
    } else {
        vn_frameRender(/*allVisible=*/0);
    }
    {
        const vn_UseRgbMode inRgb; // the dialog uses RGB mode, which the renderer has left
        VN_dialogOpenTmp();
    }
    VN_dialogStart();
}
