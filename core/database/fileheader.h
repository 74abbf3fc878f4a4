#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_FileChunk;
struct vn_Prototypes;

// header of all binary files, pictures and line files too. File order, 88 bytes, big-endian; moved
// by VN_FileChunk_fread, _fwrite
struct VN_FileChunk {
    uint32_t magic;
    float version;
    char comment[80]; // = "No comment..."; padded with 0, may lack the last one
};

// Magic numbers, 0x5380F6..: 34 general (models, pictures, line files), 35 animation, 36 camera, 37
// cluster keys, 38 lattice, 39 light, 40 material, 41 model (never written), 42 shape keys, 43 2D
// texture, 44 3D texture, 46 structure keys; SEXP and SKEY are in no list, their readers look for
// their own first word.
extern const float VN_versionOutput; // = 3.7f
extern float VN_versionInput;        // = 3.7f; of the last header read
extern float vn_chunkReadVersion;    // of the model, shape or cluster file being read
extern int32_t VN_saveTriMesh;
extern int32_t VN_saveCurrGeom; // writes
extern char *VN_objectPath;     // cut from names of models read and written, or null

// field codes of a file's records
struct vn_Prototypes {
    uint16_t *codes[32]; // by record kind, null = not in the file
};

// Record kinds: 3 spline, 5 model, 6 patch, 7 face, 8 mesh, 9 edge, 10 polygon, 11 polygon corner,
// 12 vertex, 13 material, 14 2D texture, 15 3D texture, 18 spline key, 19 dynamic matter, 20 joint
// dynamics, 21 envelope joint, 22 envelope vertex, 23 cluster, 24 metaball, 25 metaball system, 26
// metaball group, 27 metaball blend, 28 shader instance, 29 NURBS curve, 30 NURBS surface, 31
// composite curve. Field code, uint16_t: low byte field, high byte size (0 unknown, 1 to 254 bytes,
// 255 a 4-byte length follows); 0 ends.

using VN_VersionCheckHook = int (*)(); // 0 refuses a scene of a newer version

// magic, or -1: rewound, version -1; comment null or 80 bytes, perhaps without end
int VN_dbfileReadBinHeader(FILE *file, float *version, char *comment);
int VN_dbfileReadAscHeader(FILE *file, float *version, int unused); // tag, or -1: rewound, version -1
int VN_dbfileWriteBinHeader(FILE *file, float version, int magic);  // headers written; VERSION FIRST

// characters written, below 0 on error; tag "SCHN" = 0x5343484E
int VN_dbfileWriteAscHeader(FILE *file, float version, int tag);

// general magic, output version; comment may be null
int VN_headerBinaryWrite(FILE *file, const char *comment);
const char *VN_dbfileMagicType(int magic); // description of a magic number or tag, or "Unknown"; constant
void VN_prototypeBinaryWrite(FILE *file);  // "PROT" block behind the header
void VN_sceneversioncheckInstall(VN_VersionCheckHook hook); // null removes it
int VN_sceneversioncheckExists();
int VN_sceneversioncheckExec(); // the hook's answer, 0 without one

// magic number or ASCII tag; -1 unknown, rewound; two outs beside the result
int VN_dbFileReadMagic(FILE *file, int *isAscii, float *version);
