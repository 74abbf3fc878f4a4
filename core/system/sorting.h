#pragma once

// Ascending, in place, `last` included. With `record` every exchange of two positions is noted: who repeats them
// in order on another array sorts it alike. Not for two threads at a time when they record.
void VN_quicksort(int *keys, void **data, int first, int last,
                  int record);                                    // data move with the keys; may be null
void VN_fquicksort(float *keys, int first, int last, int record); // what is no number comes last
void VN_squicksort(char **keys, int first, int last, int record); // byte by byte

int VN_swapGet(int *a, int *b); // the next noted exchange; 0 when none is left, then from the first again
void VN_swapDispose();          // forgets them

// The numbers of POSIX srand48 and drand48, on which the textures' noise depends, from a state of its own.
void VN_srand48(int seed);
double VN_drand48(); // 0 <= x < 1
