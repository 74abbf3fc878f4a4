#pragma once

// Dialogs for the physical properties of the selection: chain_settings, matter and joint

int vn_dynadialogCheckValidity(int dialog); // to be called first; returns 0 if the selection can't be simulated
void vn_doDialogDynamics(int dialog);
