#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

// What every element file begins with: the header, which tells the kind of file and the version of its writer.

// The header of all binary files, pictures and line files too. In the file 88 bytes in this order.
struct VN_FileChunk {
    uint32_t magic;
    float version;
    char comment[80]; // = "No comment..."; padded with 0, may lack the last one
};
static_assert(offsetof(VN_FileChunk, version) == 4 && offsetof(VN_FileChunk, comment) == 8);
static_assert(sizeof(VN_FileChunk) == 88);

// Magic numbers, 0x5380F6..: 34 general (models, pictures, line files), 35 animation, 36 camera, 37 cluster
// keys, 38 lattice, 39 light, 40 material, 41 model (never written), 42 shape keys, 43 2D texture, 44 3D
// texture, 46 structure keys. Tags of text files are their four letters: "SCHN" is 0x5343484E. SEXP and SKEY
// are in no list: their readers get a refusal and look for their own first word.

constexpr uint32_t vn_fileTag(const char (&letters)[5])
{
    return uint32_t(letters[0]) << 24 | uint32_t(letters[1]) << 16 | uint32_t(letters[2]) << 8 |
           uint32_t(letters[3]);
}

extern const float VN_versionOutput; // = 3.7f
extern float VN_versionInput;        // = 3.7f; of the last header read
extern float vn_chunkReadVersion;    // of the model, shape or cluster file being read

// The magic number, or -1: version -1, and the stream stands again where the header began. `comment` is null or
// 80 bytes, which may come back without an end.
int VN_dbfileReadBinHeader(FILE *file, float *version, char *comment);

// The tag of a text file, or -1: then the stream stands again where the header began. The version is -1 then, and when
// none follows the tag.
int VN_dbfileReadAscHeader(FILE *file, float *version, int unused);

// Headers written: 1 or 0. A null comment is "No comment...".
int VN_headerBinaryWrite(FILE *file, const char *comment); // general magic, output version
int vn_newheaderBinaryWrite(FILE *file, int magic, float version, const char *comment);
int VN_dbfileWriteBinHeader(FILE *file, float version, int magic);

int VN_dbfileWriteAscHeader(FILE *file, float version,
                            int tag); // characters of the version, below 0 on error

const char *VN_dbfileMagicType(int magic); // description of a magic number or tag, or "Unknown"; constant

// magic number or ASCII tag; -1 unknown, rewound; two outs beside the result
int VN_dbFileReadMagic(FILE *file, int *isAscii, float *version);

int vn_dbfileIsOldUdfVersion(float version); // 1: shader instances have their old layout

// --- scenes of a newer version

using VN_VersionCheckHook = int (*)(); // 0 refuses the scene

void VN_sceneversioncheckInstall(VN_VersionCheckHook hook); // null removes it
int VN_sceneversioncheckExists();
int VN_sceneversioncheckExec(); // the hook's answer, 0 without one
