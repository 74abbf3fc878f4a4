#pragma once

// The pictures of VN_ren that the user sees while they are rendered

void vn_fbBegin(const char *title); // null: a title follows with the first picture
void VN_fbWrite(int line); // shows the output row as this line of VN_ren's picture
