#pragma once

// Each enters a new limit, or changes that of a selected model.

int vn_positionLimitDialog(); // 1: a reference is to be picked
void vn_rotationLimitDialog();
