/*
 * Declares the command that lets the user change undo settings.
 */
#pragma once

void VN_historySetup();               // dialog
