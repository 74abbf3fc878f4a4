#include "editor/matter/editors/preview_render.h"

#include <utility>

#include "core/matter/render/rencontrol.h"
#include "core/render/sequence.h"
#include "editor/matter/preview_settings.h"
#include "editor/render/frame_render.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"

void vn_renderEdited(const VN_PreviewStructure &what)
{
    enum : int { RAY_TRACER = 2 };
    const int16_t subregion = std::exchange(VN_defaultControl.prvsbfrm, int16_t(0));
    const int32_t onlySelected = std::exchange(VN_previewSelectionCall, 1);
    VN_dialogClosedTmp();
    if (vn_prevRenderer == RAY_TRACER) {
        VN_prevStruct = what;
        VN_mentalPreview(2);
        VN_prevStruct = {};
    } else {
        vn_frameRender(0, nullptr);
    }
    {
        const vn_UseRgbMode inRgb; // the dialog uses RGB mode, which the renderer has left
        VN_dialogOpenTmp();
    }
    VN_dialogStart();
    VN_previewSelectionCall = onlySelected;
    VN_defaultControl.prvsbfrm = subregion;
}
