#pragma once

// Dialogs for the physical properties of the selection: chain_settings, matter and joint

int vn_dynadialogCheckValidity(int dialog); // call it first; 0: can't be simulated
void vn_doDialogDynamics(int dialog);
