#pragma once

// Functions that start a render, with the settings and frames of VN_defaultControl. 0: some frames are missing, and the
// user was told

int VN_sequenceRender(); // with the built-in renderer
// With the external tracer; only into its scene file if the settings ask for that. batch 1: without view and window
int VN_sequenceRenderMental(int batch);

// Renders one frame with the external tracer. `mode` is a vn_ModelChoice. The editors of materials and textures put
// the object that they show into VN_prevStruct before (core/matter/render/rencontrol.h)
void VN_mentalPreview(int mode);

// Renders into files, as the render type says, and shows nothing meanwhile. 0: done; types that need a screen give an
// error
int VN_callRender(); // for effects: no program of this project calls it
