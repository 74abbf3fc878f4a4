#pragma once

// Physical properties of what is selected: the dialogs chain_settings, matter and joint

int vn_dynadialogCheckValidity(int dialog); // before: may it be simulated? 0 no
void vn_doDialogDynamics(int dialog);
