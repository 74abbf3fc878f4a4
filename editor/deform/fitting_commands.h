#pragma once

struct VN_Event;

// Commands that fit the selected model to a curve or a surface. branch 1: with all its descendants

// The user picks the curve or surface. Another event ends the command: it is left in *event, with VN_gotcha 1
void vn_splineFittingCreate(VN_Event **event, int branch);
void vn_patchFittingCreate(VN_Event **event, int branch);

// Switch the fitting off for a while, move the model back to its first place on the curve or surface, and remove the
// fitting
void vn_deactivateSplineFitting(int branch);
void vn_resetSplineFitting(int branch);
void vn_removeSplineFitting(int branch);
void vn_deactivatePatchFitting(int branch);
void vn_resetPatchFitting(int branch);
void vn_removePatchFitting(int branch);
