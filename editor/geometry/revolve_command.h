#pragma once

void vn_revolution(); // revolves the selected curves round an axis, after a dialog
