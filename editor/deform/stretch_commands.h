#pragma once

// Commands on the quick stretches of the selected models

void VN_dialogQuickStretchSetup(); // dialog: adds, sets and keys them
void VN_QuickStretchGetControl();  // makes missing controls again
void VN_QuickStretchRelax();       // removes the quick stretches
