#pragma once

// 1: nobody has built this function yet. What offers it to the user is grey until somebody does.
int vn_isPending(const void *function);
