#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/picture/picture.h"

// Every frame reaches its host as a picture file that is read into words, so the usual files go straight from their
// chunks to the words.

// Whether the colours lie together in the file, perhaps with alpha behind them: so VN_pictureWrite and the renderer
// write them.
bool vn_hasUsualPackets(FILE *file, const chanals *list);

// The scanlines of such a file as pixels of a VN_PictureRGBA; rows that it lacks are 0. New, or null without memory.
// The file's position is lost.
uint32_t *vn_readWords(FILE *file, bool hasAlpha, int width, int height);
