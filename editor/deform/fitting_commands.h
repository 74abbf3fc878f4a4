#pragma once

struct VN_Event;

// Models are put on a curve or over a patch. branch: with all below them

// Leaves the event that ended it in *event, VN_gotcha 1
void vn_splineFittingCreate(VN_Event **event, int branch);
void vn_patchFittingCreate(VN_Event **event, int branch);

// The selected model: for a while as if it weren't fitted, back to where it was put at first, and taken off
void vn_deactivateSplineFitting(int branch);
void vn_resetSplineFitting(int branch);
void vn_removeSplineFitting(int branch);
void vn_deactivatePatchFitting(int branch);
void vn_resetPatchFitting(int branch);
void vn_removePatchFitting(int branch);
