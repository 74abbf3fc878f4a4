#pragma once

struct VN_Event;

// leaves the event that ended it in *event, VN_gotcha 1
void vn_splineFittingCreate(VN_Event **event, int branch);
void vn_patchFittingCreate(VN_Event **event, int branch);

// On the selected model
void vn_deactivateSplineFitting(int branch);
void vn_resetSplineFitting(int branch);
void vn_removeSplineFitting(int branch);
void vn_deactivatePatchFitting(int branch);
void vn_resetPatchFitting(int branch);
void vn_removePatchFitting(int branch);
