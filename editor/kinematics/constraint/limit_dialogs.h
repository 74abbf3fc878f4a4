#pragma once

// Each dialog adds a limit, or changes that of a selected model.

int vn_positionLimitDialog(); // 1: the user must pick a reference now
void vn_rotationLimitDialog();
