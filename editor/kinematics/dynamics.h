#pragma once

int vn_dynadialogCheckValidity(int dialog);      // 1 go on; 6100, 6110, 6120
void vn_doDialogDynamics(int dialog);            // only after the check, which fills its buffer
