#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

void vn_dialogModelReadWavefront();
void vn_dialogModelReadVertigo();
void vn_dialogModelReadMovie();
void vn_dialogModelWriteWavefront();
void vn_dialogModelWriteVertigo();
