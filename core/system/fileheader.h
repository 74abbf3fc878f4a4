#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

// The header of element files, which tells the kind of file and the version of the program that wrote it.

// The header of all binary files, including pictures and line files. In the file it has 88 bytes in this order.
struct VN_FileChunk {
    uint32_t magic;
    float version;
    char comment[80]; // = "No comment..."; filled up with 0, but a full one has no 0 at its end
};
static_assert(offsetof(VN_FileChunk, version) == 4 && offsetof(VN_FileChunk, comment) == 8);
static_assert(sizeof(VN_FileChunk) == 88);

// Magic numbers of binary files begin with 0x5380F6. Tags of text files are their first four letters: "SCHN" is
// 0x5343484E. `fileKinds` in fileheader.cpp lists both. SEXP and SKEY aren't in this list, so their readers check the
// first word themselves.

constexpr uint32_t vn_fileTag(const char (&letters)[5])
{
    return uint32_t(letters[0]) << 24 | uint32_t(letters[1]) << 16 | uint32_t(letters[2]) << 8 |
           uint32_t(letters[3]);
}

extern const float VN_versionOutput; // = 3.7f
extern float VN_versionInput;        // = 3.7f; of the last header read
extern float vn_chunkReadVersion;    // of the model, shape or cluster file being read

// The magic number, or -1 if there is no header: the version is -1 then, and the stream is back where it was. `comment`
// is null or has 80 bytes, and may come back without a 0 at its end.
int VN_dbfileReadBinHeader(FILE *file, float *version, char *comment);

// The tag of a text file, or -1 if there is none: the stream is back where it was then. The version is -1 if there is
// no tag, or if no version follows it.
int VN_dbfileReadAscHeader(FILE *file, float *version, int unused = 0);

// Write headers. 1: done, 0: failed. A null comment is "No comment...".
int VN_headerBinaryWrite(FILE *file, const char *comment); // general magic, output version
int vn_newheaderBinaryWrite(FILE *file, int magic, float version, const char *comment);
int VN_dbfileWriteBinHeader(FILE *file, float version, int magic);

// Returns the number of characters of the version, below 0 on error
int VN_dbfileWriteAscHeader(FILE *file, float version, int tag);

const char *VN_dbfileMagicType(int magic); // describes a magic number or tag, or returns "Unknown"; constant

// Returns the magic number or text tag, or -1 for an unknown file, and puts the stream back where it was then. Also
// tells the kind of header and the version
int VN_dbFileReadMagic(FILE *file, int *isAscii, float *version);

int vn_dbfileIsOldUdfVersion(float version); // 1: shader instances have their old layout in the file

// ---- Scenes of a newer version

using VN_VersionCheckHook = int (*)(); // returning 0 refuses the scene

void VN_sceneversioncheckInstall(VN_VersionCheckHook hook); // null removes the hook
int VN_sceneversioncheckExists();
int VN_sceneversioncheckExec(); // returns the hook's answer, or 0 without a hook
