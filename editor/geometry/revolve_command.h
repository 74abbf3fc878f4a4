#pragma once

void vn_revolution(); // of the selected curves round an axis, by a dialog
