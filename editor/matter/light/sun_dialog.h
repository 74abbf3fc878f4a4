#pragma once

struct light;

// VN_displaySunPositionDialog, which answers 0 when it was cancelled
int vn_askSunPosition(light *sun, int location);
