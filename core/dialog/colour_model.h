#pragma once

// Three text edits of a dialog that hold a colour, in the model that the user counts it in, with their labels, a button
// that shows and changes the model, and an area that shows the colour.

enum vn_ColourModel { VN_COLOUR_RGB, VN_COLOUR_HLS, VN_COLOUR_HSV };
