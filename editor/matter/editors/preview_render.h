#pragma once

struct VN_PreviewStructure;

// Renders the selected models as an editor has changed them for now, over its dialog, which is shown again afterwards. The
// renderer is the one of previews
void vn_renderEdited(const VN_PreviewStructure &what);
