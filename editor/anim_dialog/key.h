#pragma once

struct fcurve;

// vn_fcurveSetKeyDialog. saves 0: the caller sees to the undo
int vn_editKeys(fcurve *fcv, int key, int saves);
