#pragma once

void VN_fbWrite(int line); // shows the output row as this line of VN_ren's picture
