#pragma once

class ByteReader;
struct VN_Picture;

// Decoders of the formats that can also be imported. False: the file has another format.
bool decodeAlias(ByteReader &in, VN_Picture *picture);
bool decodeArtisan(ByteReader &in, VN_Picture *picture);
bool decodeAurora(ByteReader &in, VN_Picture *picture);
bool decodeEverest(ByteReader &in, VN_Picture *picture);
int writeAurora(const char *name, const VN_Picture *picture, int alpha); // alpha: for pictures without alpha
