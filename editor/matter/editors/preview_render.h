#pragma once

struct VN_PreviewStructure;

// Renders the selected models with the unsaved changes of an editor, on top of its dialog, which is then shown again.
// Uses the renderer for previews
void vn_renderEdited(const VN_PreviewStructure &preview);
