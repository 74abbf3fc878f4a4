#pragma once

// Lets the user drag the sub-region of VN_defaultControl, for a picture of this size; 0: cancelled
int VN_doSubregion(int width, int height);
