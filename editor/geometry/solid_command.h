#pragma once

int vn_extrusion();                      // 1 = done
void vn_revolution();
