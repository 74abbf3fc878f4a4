/*
 * Entry points of the quick stretch commands, which work on the selected models.
 */
#pragma once

void VN_dialogQuickStretchSetup(); // commands
void VN_QuickStretchGetControl();
void VN_QuickStretchRelax();
