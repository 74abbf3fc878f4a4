#pragma once

int vn_extrusion(); // of the selected models, by a dialog; 1 = done
