#pragma once

// Dialogs for the physical properties of the selection. dialog: the DIALOG of dialogs/chain_settings.h, matter.h or
// joint.h

// Call it first: it asks the user what to do if the selected items differ. 0: don't open the dialog, the user knows why
int vn_dynadialogCheckValidity(int dialog);
void vn_doDialogDynamics(int dialog);
