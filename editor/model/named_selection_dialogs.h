#pragma once

struct __VN_GrafNode;

void VN_dialogSetNamedSelection();                  // gives the selection a name
void VN_dialogNamedSelections(__VN_GrafNode *node); // shows the contents of a named selection
