#pragma once

// Each dialog adds a limit, or changes that of a selected model.

bool vn_positionLimitDialog(); // true: the user must pick a reference now
void vn_rotationLimitDialog();
