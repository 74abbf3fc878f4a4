#pragma once

// Physical properties of what is selected: dialogs 6100, 6110 and 6120

int vn_dynadialogCheckValidity(int dialog); // before: may it be simulated? 0 no
void vn_doDialogDynamics(int dialog);
