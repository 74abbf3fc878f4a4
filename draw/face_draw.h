/*
 * Declares drawing of a face's curves, whole or just their modified parts.
 */
#pragma once

struct VN_Face;

void VN_faceDraw(VN_Face *face);
void VN_faceDrawModif(VN_Face *face);
