/*
 * Declares the entry points of the two dialogs about named selections.
 */
#pragma once

struct __VN_GrafNode;

void VN_dialogSetNamedSelection();
void VN_dialogNamedSelections(__VN_GrafNode *node);
