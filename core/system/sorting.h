#pragma once

// Sort in ascending order, in place, from `first` to `last` included. With `record` each exchange of two positions is
// recorded: repeating the exchanges in order sorts another array alike. Only one thread at a time may record.

// `data` moves with the keys, and may be null
void VN_quicksort(int *keys, void **data, int first, int last, int record);
void VN_fquicksort(float *keys, int first, int last, int record); // NaNs come last
void VN_squicksort(char **keys, int first, int last, int record); // compares byte by byte

int VN_swapGet(int *a, int *b); // the next recorded exchange; 0 after the last one, then it begins again
void VN_swapDispose();          // deletes the record

// The random numbers of POSIX srand48 and drand48, with a state of their own. The noise of textures depends on them.
void VN_srand48(int seed);
double VN_drand48(); // 0 <= x < 1
