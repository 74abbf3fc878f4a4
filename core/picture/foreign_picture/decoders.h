#pragma once

class ByteReader;
struct VN_Picture;

// What imports take of the formats that have some. False: that is no such file.
bool decodeAlias(ByteReader &in, VN_Picture *picture);
bool decodeArtisan(ByteReader &in, VN_Picture *picture);
bool decodeAurora(ByteReader &in, VN_Picture *picture);
bool decodeEverest(ByteReader &in, VN_Picture *picture);
int writeAurora(const char *name, const VN_Picture *picture, int alpha); // alpha of pictures without one
