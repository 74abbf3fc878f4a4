#pragma once

// Who starts a render. The settings, frames among them, are those of VN_defaultControl. 0: some frames are missing, which was
// told

int VN_sequenceRender(); // with the built-in renderer
int VN_sequenceRenderMental(
    int batch); // with the external tracer, or into its scene file; batch 1: no view, no window

// One frame with the tracer: 1 all shown models, 0 and 2 the selected ones. Editors fill VN_prevStruct first
void VN_mentalPreview(int mode);

// Into files, as the render type says, and shows nothing meanwhile. 0 done; an error for types that need the screen
int VN_callRender(); // for effects: no program here calls it
