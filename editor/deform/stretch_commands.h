#pragma once

// Quick stretches of the selected models

void VN_dialogQuickStretchSetup(); // given, set and keyed
void VN_QuickStretchGetControl();  // their controls come back
void VN_QuickStretchRelax();       // all goes
